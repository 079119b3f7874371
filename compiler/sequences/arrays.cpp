// Elements and lengths of arrays. The checks before an access are operations of their own: array_checks.cpp.

#include <initializer_list>

#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// ================ Forms

static ElementForm form_of_type(int element_type) {
    switch (element_type) {
        case T_CHAR:
            return {SZ_WORD, false, true};
        case ELEMENT_UBYTE:
            return {SZ_BYTE, false, true};
        default:
            return {uint8_t(element_size(element_type)), true, true};
    }
}

static ElementForm form_of_kind(int kind) {
    switch (kind) {
        case IALOAD_OP_B:
            return {SZ_BYTE, true, false};
        case IALOAD_OP_UB:
            return {SZ_BYTE, false, false};
        case IALOAD_OP_S:
            return {SZ_WORD, true, false};
        case IALOAD_OP_C:
            return {SZ_WORD, false, false};
        default:
            return {SZ_DWORD, true, false};
    }
}

static ElementForm form_of_load(const cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_EALOAD:
            return form_of_type(Get_TYPE(c));
        case OPC_IALOAD:
            return form_of_kind(Get_TYPE(c));
        case OPC_LALOAD:
        case OPC_DALOAD:
            return {SZ_QWORD, true, false};
        default:
            return {SZ_DWORD, true, false};
    }
}

ElementForm form_of_element(const cattr *c) {
    ElementForm form = form_of_load(c);
    form.offset = Get_INDEX_OFFSET(c);
    return form;
}

// ================ Loads

static void load_element(inst_attr *ia, const op_pair &dst, const op_desc &array, const op_desc &index,
                         cattr **slot) {
    if (is_op_vacant(dst.low) && is_op_vacant(dst.high)) return;
    if (memop_will_be_used(ia, dst.low, slot) || throws_on_null(ia, array)) return;
    gen_load_value(ia, dst, element_memop(ia, array, index, form_of_element(*slot)), slot);
}

void gen_aload_int(inst_attr *ia, const op_desc &dst, const op_desc &array, const op_desc &index,
                   cattr **slot) {
    load_element(ia, {dst, VACANT_OP}, array, index, slot);
}
void gen_aload_long(inst_attr *ia, const op_pair &dst, const op_desc &array, const op_desc &index,
                    cattr **slot) {
    load_element(ia, dst, array, index, slot);
}
void gen_aload_fp(inst_attr *ia, const op_desc &dst, const op_desc &array, const op_desc &index,
                  cattr **slot) {
    load_element(ia, {dst, VACANT_OP}, array, index, slot);
}

void gen_arraylength(inst_attr *ia, const op_desc &dst, const op_desc &array, cattr **slot) {
    if (is_op_vacant(dst) || memop_will_be_used(ia, dst, slot) || throws_on_null(ia, array)) return;
    gen_load_value(ia, {dst, VACANT_OP}, length_memop(ia, array));
}

// ================ Stores

static void store_element(inst_attr *ia, const op_desc &array, const op_desc &index, const op_pair &value,
                          ElementForm form, cattr **slot) {
    if (throws_on_null(ia, array)) return;
    form.offset = Get_INDEX_OFFSET(*slot);
    const memop m = element_memop(ia, array, index, form);
    gen_store_value(ia, value, m, slot);
}

void gen_astore_int(inst_attr *ia, int kind, const op_desc &array, const op_desc &index, const op_desc &value,
                    cattr **slot) {
    ElementForm form = form_of_kind(kind & ~ELEMENT_BY_ADDRESS);
    form.by_address = kind & ELEMENT_BY_ADDRESS;
    store_element(ia, array, index, {value, VACANT_OP}, form, slot);
}
void gen_astore_long(inst_attr *ia, int kind, const op_desc &array, const op_desc &index,
                     const op_pair &value, cattr **slot) {
    store_element(ia, array, index, value, {SZ_QWORD, true, bool(kind & ELEMENT_BY_ADDRESS)}, slot);
}
void gen_astore_fp(inst_attr *ia, int kind, const op_desc &array, const op_desc &index, const op_desc &value,
                   cattr **slot) {
    const uint8_t size = is_op_double(value) ? SZ_QWORD : SZ_DWORD;
    store_element(ia, array, index, {value, VACANT_OP}, {size, true, bool(kind & ELEMENT_BY_ADDRESS)}, slot);
}

// ================ Addresses of elements

void gen_eaddr(inst_attr *ia, int element_type, const op_desc &dst, const op_desc &array,
               const op_desc &index, cattr **) {
    if (is_op_vacant(dst)) return;
    ElementForm form = form_of_type(element_type);
    form.by_address = false;
    const memop m = element_memop(ia, array, index, form);
    if (m.scale) release(ia, m.ireg);
    release(ia, m.breg);
    const int reg = ireg_to_reg(_get_rd_int_oprnd(ia, dst, true));
    gen_lea_gr_mm(ia, reg, m.breg, m.ireg, m.scale, m.offset);
    bind_result(ia, dst, reg);
    end_last_use(ia, array, dst);
    end_last_use(ia, index, dst);
}

// ================ Fills

constexpr int FEW_ELEMENTS = 16;  // are stored one by one: a repeated store takes longer to start

// `count` elements from `place` on; at least one.
static void store_one_by_one(inst_attr *ia, int place, int count, int pattern, int size) {
    const auto next = reinterpret_cast<uintptr_t>(ia->CP);
    _gen_move_mm_gr(ia, place, 0, 0, 0, pattern, size);
    _gen_ARITHMETIC_gr_i4(ia, gen_add, place, size, SZ_DWORD);
    _gen_ARITHMETIC_gr_i4(ia, gen_sub, count, 1, SZ_DWORD);
    _gen_jcc(ia, JMP_NE, next, 1);
}

// All whole words at once. Leaves in `count` how many elements are behind them; gives the jump for none.
static ForwardJump store_words(inst_attr *ia, int count, int rest, int size) {
    if (size == SZ_DWORD) {
        _gen_rep_stos(ia, SZ_DWORD);
        return gen_jcc_forward(ia, JMP_UNCOND);
    }
    const int in_a_word = size == SZ_WORD ? 1 : 2;  // elements, as a power of 2
    _gen_move_gr_gr(ia, rest, count);
    _gen_SHIFT_gr_i4(ia, SHIFT_SHR, count, in_a_word);
    _gen_rep_stos(ia, SZ_DWORD);
    _gen_move_gr_gr(ia, count, rest);
    _gen_ARITHMETIC_gr_i4(ia, gen_and, count, (1 << in_a_word) - 1, SZ_DWORD);
    return gen_jcc_forward(ia, JMP_EQ);
}

// Elements `start` to `end` - 1 get the constant in `op1`. An empty range is left alone.
void gen_array_fill(inst_attr *ia, const op_desc &array, const op_desc &start, const op_desc &end,
                    cattr **slot) {
    const int size = form_of_type(Get_TYPE(*slot)).size;
    jit_assert(size <= SZ_DWORD);
    static constexpr uint32_t REPEAT[] = {0, 0x01010101, 0x00010001, 0, 1};
    const uint32_t value = (*slot)->op1 & (size == SZ_DWORD ? -1 : (1 << 8 * size) - 1);

    const int count = copy_operand(ia, end, VACANT_OP, RM_ECX);
    const int place = copy_operand(ia, start, VACANT_OP, RM_EDI);
    const int pattern = load_constant(ia, value * REPEAT[size], RM_EAX);
    const int base = read_operand(ia, array), rest = new_register(ia);
    {
        UnscheduledCode here(ia);
        _gen_ARITHMETIC_gr_gr(ia, gen_sub, count, place, SZ_DWORD);
        const ForwardJump is_empty = gen_jcc_forward(ia, JMP_LE);
        _gen_lea_gr_mm(ia, place, base, place, size, OBJECT_HEADER);
        _gen_cmp_gr_i4(ia, count, FEW_ELEMENTS);
        const ForwardJump are_few = gen_jcc_forward(ia, JMP_LT);
        const ForwardJump is_done = store_words(ia, count, rest, size);
        gen_land_here(ia, are_few);
        store_one_by_one(ia, place, count, pattern, size);
        gen_land_here(ia, is_done);
        gen_land_here(ia, is_empty);
    }
    for (int reg : {rest, pattern, place, count}) discard(ia, reg);
    release(ia, base);
    for (const op_desc *op : {&array, &start, &end}) invalidate_lastuse_oprnd(ia, *op);
}
