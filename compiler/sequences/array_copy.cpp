// System.arraycopy between arrays whose elements are known to be of one type.
//
// The copy itself is made here. Whatever would raise an exception - null, a position out of range, references
// of another class - is left to the method, which is called as ever; so its exceptions and their traces are
// its own.

#include <algorithm>
#include <utility>

#include "machine/object.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "sequences/direct_calls.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

namespace {

constexpr int FROM = ESI, FROM_INDEX = EAX, TO = EDI, TO_INDEX = EDX, COUNT = EBX, REST = EBP;

struct Copy {
    inst_attr *ia;
    int log_size;
    ForwardJump to_method[8], to_end[4];
    int n_tests, n_ends;

    void leave_to_method_if(int cond) { to_method[n_tests++] = gen_jcc_forward(ia, cond, true); }
    void end() { to_end[n_ends++] = gen_jcc_forward(ia, JMP_UNCOND, true); }
};

// Both ranges are right when nothing here is negative: the positions, the count, what lies behind a position,
// and what lies behind the copied elements. The last can only wrap when the one before it is negative.
void test_ranges(Copy &c, bool from_is_valid) {
    inst_attr *ia = c.ia;
    for (int array : {FROM, TO}) {
        if (array == FROM && from_is_valid) continue;
        _gen_test_gr_gr(ia, array, array);
        c.leave_to_method_if(JMP_EQ);
    }
    _gen_move_gr_gr(ia, ECX, TO_INDEX);
    if (!from_is_valid) {
        _gen_ARITHMETIC_gr_gr(ia, gen_or, ECX, FROM_INDEX, SZ_DWORD);
        _gen_ARITHMETIC_gr_gr(ia, gen_or, ECX, COUNT, SZ_DWORD);
    }
    for (const auto &[array, index] : {std::pair(FROM, FROM_INDEX), std::pair(TO, TO_INDEX)}) {
        if (array == FROM && from_is_valid) continue;
        _gen_move_gr_mm(ia, REST, array, 0, 0, 0);
        for (int less : {index, COUNT}) {
            _gen_ARITHMETIC_gr_gr(ia, gen_sub, REST, less, SZ_DWORD);
            _gen_ARITHMETIC_gr_gr(ia, gen_or, ECX, REST, SZ_DWORD);
        }
    }
    c.leave_to_method_if(JMP_S);
}

// Behind the last element stands the class of all.
void test_element_classes(Copy &c) {
    inst_attr *ia = c.ia;
    _gen_move_gr_mm(ia, ECX, FROM, 0, 0, 0);
    _gen_move_gr_mm(ia, ECX, FROM, ECX, 4, OBJECT_HEADER);
    _gen_move_gr_mm(ia, REST, TO, 0, 0, 0);
    _gen_move_gr_mm(ia, REST, TO, REST, 4, OBJECT_HEADER);
    _gen_cmp_gr_gr(ia, ECX, REST);
    c.leave_to_method_if(JMP_NE);
}

// ecx: how far one block of memory begins behind another. Below edx, the bytes to be copied, when it lies in
// that one.
void measure_distance(inst_attr *ia, int block, int other) {
    _gen_move_gr_gr(ia, ECX, block);
    _gen_ARITHMETIC_gr_gr(ia, gen_sub, ECX, other, SZ_DWORD);
    _gen_cmp_gr_gr(ia, ECX, EDX);
}

// A few characters, ints or references are moved right here, the last ones first, a word at a time.
void copy_few(Copy &c) {
    constexpr int FEW = 24;
    inst_attr *ia = c.ia;
    const int size = 1 << c.log_size, in_a_word = 4 / size;
    _gen_cmp_gr_i4(ia, COUNT, FEW);
    const ForwardJump are_many = gen_jcc_forward(ia, JMP_AB);
    measure_distance(ia, FROM, TO);
    const ForwardJump overlap = gen_jcc_forward(ia, JMP_B);
    const auto move = [&](int disp, int bytes) {
        _gen_move_gr_mem(ia, EAX, FROM, COUNT, size, disp, bytes, SEG_NONE);
        _gen_move_mm_gr(ia, TO, COUNT, size, disp, EAX, bytes);
    };
    const auto count_down = [&](int by) { _gen_ARITHMETIC_gr_i4(ia, gen_sub, COUNT, by, SZ_DWORD); };
    if (size == SZ_WORD) {
        _gen_test_gr_i4(ia, COUNT, 1, SZ_BYTE);
        const ForwardJump is_even = gen_jcc_forward(ia, JMP_EQ);
        move(-2, SZ_WORD);
        count_down(1);
        gen_land_here(ia, is_even);
    }
    count_down(in_a_word);
    const ForwardJump is_done = gen_jcc_forward(ia, JMP_LT);
    const auto again = reinterpret_cast<uintptr_t>(ia->CP);
    move(0, SZ_DWORD);
    count_down(in_a_word);
    _gen_jcc(ia, JMP_GE, again, 1);
    gen_land_here(ia, is_done);
    c.end();
    gen_land_here(ia, are_many);
    gen_land_here(ia, overlap);
}

// Downward when the copy would overwrite what it still has to read.
void copy_elements(Copy &c) {
    inst_attr *ia = c.ia;
    const int size = 1 << c.log_size;
    _gen_lea_gr_mm(ia, FROM, FROM, FROM_INDEX, size, OBJECT_HEADER);
    _gen_lea_gr_mm(ia, TO, TO, TO_INDEX, size, OBJECT_HEADER);
    _gen_move_gr_gr(ia, EDX, COUNT);
    if (size > 1) _gen_SHIFT_gr_i4(ia, SHIFT_SAL, EDX, c.log_size);
    if (size == SZ_WORD || size == SZ_DWORD) copy_few(c);
    measure_distance(ia, TO, FROM);
    const ForwardJump downward = gen_jcc_forward(ia, JMP_B);
    _gen_call_runtime(ia, ofs_system_arraycopy_1byte + c.log_size);
    c.end();
    gen_land_here(ia, downward);
    _gen_ARITHMETIC_gr_gr(ia, gen_add, FROM, EDX, SZ_DWORD);
    _gen_ARITHMETIC_gr_gr(ia, gen_add, TO, EDX, SZ_DWORD);
    _gen_call_runtime(ia, ofs_system_arraycopy_1byte_r + c.log_size);
    c.end();
}

// The first three words travel in registers, with room for them on the stack.
void call_method(const Copy &c, const methodblock *arraycopy) {
    inst_attr *ia = c.ia;
    for (int i = 0; i < c.n_tests; ++i) gen_land_here(ia, c.to_method[i]);
    _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, 12, SZ_DWORD);
    _gen_push_gr(ia, TO_INDEX);
    _gen_push_gr(ia, COUNT);
    _gen_move_gr_gr(ia, EDX, FROM_INDEX);
    _gen_move_gr_gr(ia, EAX, FROM);
    _gen_move_gr_gr(ia, ECX, TO);
    gen_direct_call(ia, arraycopy);
    _gen_ARITHMETIC_gr_i4(ia, gen_add, ESP, 20, SZ_DWORD);
}

}  // namespace

void gen_memcopy(inst_attr *ia, cattr **slot) {
    const cattr *c = *slot;
    op_desc ops[5];
    set_operand_list(c, ops, 5);
    _flush_fp_regs(ia);
    constexpr int places[] = {FROM, FROM_INDEX, TO, TO_INDEX, COUNT};  // with two more, these are all
    for (int i = 0; i < 5; ++i) {
        set_wt_int_oprnd(ia, ops[i], reg_mask(places[i]));
        const bool read_again =
            std::any_of(ops + i + 1, ops + 5, [&](const op_desc &op) { return is_same_op(op, ops[i]); });
        if (!read_again) invalidate_lastuse_oprnd(ia, ops[i]);
    }
    new_register(ia, RM_ECX);
    new_register(ia, RM_EBP);
    {
        UnscheduledCode here(ia);
        Copy copy = {ia, __builtin_ctz(element_size(Get_TYPE(c))), {}, {}, 0, 0};
        test_ranges(copy, c->attr & CATTR_NO_BOUNDSCHECK);
        if (Get_TYPE(c) == T_OBJECT) test_element_classes(copy);
        copy_elements(copy);
        call_method(copy, static_cast<const methodblock *>(c->resolved));
        for (int i = 0; i < copy.n_ends; ++i) gen_land_here(ia, copy.to_end[i]);
    }
    for (int reg : {FROM, FROM_INDEX, TO, TO_INDEX, COUNT, REST, int{ECX}}) discard(ia, reg);
}
