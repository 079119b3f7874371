// System.arraycopy between arrays whose elements are known to be of one type.
//
// The copy itself is made here. Whatever would raise an exception - null, a position out of range, references
// of another class - is left to the method, which is called as ever; so its exceptions and their traces are
// its own.

#include <utility>

#include "machine/object.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "sequences/direct_calls.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

namespace {

constexpr int FROM = ESI, FROM_INDEX = EAX, TO = EDI, TO_INDEX = EDX, COUNT = EBX;

struct Copy {
    inst_attr *ia;
    int log_size;
    ForwardJump to_method[8];
    int n_tests;

    void leave_to_method_if(int cond) { to_method[n_tests++] = gen_jcc_forward(ia, cond, true); }
};

void test_ranges(Copy &c) {
    inst_attr *ia = c.ia;
    for (int array : {FROM, TO}) {
        _gen_test_gr_gr(ia, array, array);
        c.leave_to_method_if(JMP_EQ);
    }
    _gen_move_gr_gr(ia, ECX, FROM_INDEX);
    _gen_ARITHMETIC_gr_gr(ia, gen_or, ECX, TO_INDEX, SZ_DWORD);
    _gen_ARITHMETIC_gr_gr(ia, gen_or, ECX, COUNT, SZ_DWORD);
    c.leave_to_method_if(JMP_S);
    for (const auto &[array, index] : {std::pair(FROM, FROM_INDEX), std::pair(TO, TO_INDEX)}) {
        _gen_move_gr_mm(ia, ECX, array, 0, 0, 0);
        _gen_ARITHMETIC_gr_gr(ia, gen_sub, ECX, index, SZ_DWORD);
        _gen_cmp_gr_gr(ia, ECX, COUNT);
        c.leave_to_method_if(JMP_LT);
    }
}

// Behind the last element stands the class of all.
void test_element_classes(Copy &c) {
    inst_attr *ia = c.ia;
    _gen_move_gr_mm(ia, ECX, FROM, 0, 0, 0);
    _gen_move_gr_mm(ia, ECX, FROM, ECX, 4, OBJECT_HEADER);
    _gen_move_gr_mm(ia, EBP, TO, 0, 0, 0);
    _gen_move_gr_mm(ia, EBP, TO, EBP, 4, OBJECT_HEADER);
    _gen_cmp_gr_gr(ia, ECX, EBP);
    c.leave_to_method_if(JMP_NE);
}

// Downward when the copy would overwrite what it still has to read.
void copy_elements(const Copy &c) {
    inst_attr *ia = c.ia;
    const int size = 1 << c.log_size;
    _gen_lea_gr_mm(ia, FROM, FROM, FROM_INDEX, size, OBJECT_HEADER);
    _gen_lea_gr_mm(ia, TO, TO, TO_INDEX, size, OBJECT_HEADER);
    _gen_lea_gr_mm(ia, EDX, FROM, COUNT, size, 0);
    _gen_cmp_gr_gr(ia, TO, FROM);
    const ForwardJump upward = gen_jcc_forward(ia, JMP_BE);
    _gen_cmp_gr_gr(ia, TO, EDX);
    const ForwardJump upward_too = gen_jcc_forward(ia, JMP_AE);
    _gen_move_gr_gr(ia, FROM, EDX);
    _gen_lea_gr_mm(ia, TO, TO, COUNT, size, 0);
    _gen_call_runtime(ia, ofs_system_arraycopy_1byte_r + c.log_size);
    const ForwardJump done = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, upward);
    gen_land_here(ia, upward_too);
    _gen_call_runtime(ia, ofs_system_arraycopy_1byte + c.log_size);
    gen_land_here(ia, done);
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
    _flush_int_regs(ia, ANY_REG, ALL_REGS);
    _flush_fp_regs(ia);
    constexpr int places[] = {FROM, FROM_INDEX, TO, TO_INDEX, COUNT};
    for (int i = 0; i < 5; ++i) copy_operand(ia, ops[i], VACANT_OP, reg_mask(places[i]));
    new_register(ia, RM_ECX);
    const bool compares_classes = Get_TYPE(c) == T_OBJECT;
    if (compares_classes) new_register(ia, RM_EBP);
    {
        UnscheduledCode here(ia);
        Copy copy = {ia, __builtin_ctz(element_size(Get_TYPE(c))), {}, 0};
        test_ranges(copy);
        if (compares_classes) test_element_classes(copy);
        copy_elements(copy);
        const ForwardJump done = gen_jcc_forward(ia, JMP_UNCOND);
        call_method(copy, static_cast<const methodblock *>(c->resolved));
        gen_land_here(ia, done);
    }
    for (int reg : {FROM, FROM_INDEX, TO, TO_INDEX, COUNT, int{ECX}}) discard(ia, reg);
    if (compares_classes) discard(ia, EBP);
    for (const op_desc &op : ops) invalidate_lastuse_oprnd(ia, op);
}
