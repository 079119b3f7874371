#include "sequences/joined.h"

#include <bit>

#include "ir/effects.h"
#include "sequences/accesses.h"
#include "sequences/int_arithmetic.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"

namespace {

// ================ Neighbours

cattr **neighbour(const inst_attr *ia, cattr **slot, int direction) {  // of the same block, or null
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    cattr **const end = bb->code + bb->n_code;
    do slot += direction;
    while (bb->code <= slot && slot < end && Get_REMOVED(*slot));
    return bb->code <= slot && slot < end ? slot : nullptr;
}

bool is_op2(const cattr *c, int subop) { return Get_OPC(c) == OPC_IOP2 && Get_SUBOP(c) == subop; }

op_desc int_source(const cattr *c, const dunit *source) { return set_operand_int(c, source); }

// `before` computes `source` for `c` alone, and from nothing that it would have to load.
bool feeds(const cattr *before, const cattr *c, const dunit *source) {
    const bool dies = Get_lastuse_tag(tag_dunit(source)) || is_same_value(source, dest_cattr(c));
    return is_local_dunit(source) && is_local_dunit(dest_cattr(before)) && dies &&
           is_same_value(dest_cattr(before), source) &&
           !((tag_dunit(src1_cattr(before)) | tag_dunit(src2_cattr(before)) | tag_dunit(dest_cattr(before))) &
             TAG_FROM_MEMORY);
}

// ================ Bits that are compared with 0

// Only this can be told from the flags that most operations leave, and quickly from any.
bool is_for_equality(const cattr *compare) {
    return Get_COMPARE(compare) == JMP_EQ || Get_COMPARE(compare) == JMP_NE;
}

// The sign alone is right even where a sum has wrapped.
bool asks_flags(const cattr *compare) {
    return is_for_equality(compare) || Get_COMPARE(compare) == JMP_LT || Get_COMPARE(compare) == JMP_GE;
}

// The bits that are set when the remainder by a power of two is not 0; 0 for other operations.
int32_t remaining_bits(const cattr *c) {
    if (Get_SUBOP(c) != OP_REM || !is_literal(src2_cattr(c))) return 0;
    const int32_t divisor = get_int_immval(int_source(c, src2_cattr(c)));
    return divisor > 1 && (divisor & (divisor - 1)) == 0 ? divisor - 1 : 0;
}

bool tests_bits(const cattr *bits, const cattr *compare) {
    if (Get_OPC(bits) != OPC_IOP2 || Get_OPC(compare) != OPC_ICMP1) return false;
    return is_for_equality(compare) && (Get_SUBOP(bits) == OP_AND || remaining_bits(bits)) &&
           feeds(bits, compare, src1_cattr(compare));
}

// ================ Sums and rotations

struct Joined {
    int n_before;  // operations that this one finishes, right before it; 0: it stands alone
    op_desc x;     // x * factor + other, or x rotated to the left
    int factor, rotation;
    op_desc other;
};

// x * 3 or x << 2: what an address can hold.
int factor_of(const cattr *c, op_desc *x) {
    const bool shifts = is_op2(c, OP_SHL);
    if (!shifts && !is_op2(c, OP_MUL)) return 0;
    const op_desc a = int_source(c, src1_cattr(c)), b = int_source(c, src2_cattr(c));
    const bool exchanged = !shifts && is_op_immediate(a);
    const op_desc &constant = exchanged ? a : b;
    *x = exchanged ? b : a;
    if (!is_op_immediate(constant) || is_op_immediate(*x)) return 0;
    const int value = get_int_immval(constant);
    if (shifts) return 1 <= value && value <= 3 ? 1 << value : 0;
    return value == 2 || value == 4 || value == 8 || value == 3 || value == 5 || value == 9 ? value : 0;
}

// The distance to the left, 0: none.
int rotation_of(const cattr *left, const cattr *right) {
    if (!is_op2(left, OP_SHL) || !is_op2(right, OP_USHR) || !is_literal(src2_cattr(left)) ||
        !is_literal(src2_cattr(right)) || !is_local_dunit(src1_cattr(left)) ||
        !is_same_value(src1_cattr(left), src1_cattr(right)))
        return 0;
    const int by = get_int_immval(int_source(left, src2_cattr(left))) & 31,
              back = get_int_immval(int_source(right, src2_cattr(right))) & 31;
    return by + back == 32 ? by : 0;
}

Joined find_rotation(const cattr *c, const cattr *first, const cattr *second) {
    const dunit *a = src1_cattr(c), *b = src2_cattr(c);
    if (!(feeds(first, c, a) && feeds(second, c, b)) && !(feeds(first, c, b) && feeds(second, c, a)))
        return {};
    if (words_of(dest_cattr(first)).overlap(words_of(src1_cattr(second)))) return {};
    const int left = rotation_of(first, second), right = rotation_of(second, first);
    if (!left && !right) return {};
    return {2, int_source(second, src1_cattr(second)), 0, left ? left : right, VACANT_OP};
}

Joined find_sum(const cattr *c, const cattr *before) {
    op_desc x;
    const int factor = factor_of(before, &x);
    if (!factor) return {};
    const bool first = feeds(before, c, src1_cattr(c));
    if (!first && (Get_SUBOP(c) == OP_SUB || !feeds(before, c, src2_cattr(c)))) return {};
    const dunit *added = first ? src2_cattr(c) : src1_cattr(c);
    if (is_same_value(dest_cattr(before), added) || tag_dunit(added) & TAG_FROM_MEMORY) return {};
    op_desc other = int_source(c, added);
    if (!is_op_immediate(other) && (Get_SUBOP(c) == OP_SUB || !std::has_single_bit(unsigned(factor))))
        return {};
    if (Get_SUBOP(c) == OP_SUB) other = int_constant(-uint32_t(get_int_immval(other)));
    return {1, x, factor, 0, other};
}

Joined find_joined(const inst_attr *ia, cattr **slot) {
    const cattr *c = *slot;
    const int subop = Get_SUBOP(c);
    const bool is_sum = subop == OP_ADD || subop == OP_SUB,
               rotates = subop == OP_OR || subop == OP_XOR || subop == OP_ADD;
    if (Get_OPC(c) != OPC_IOP2 || !(is_sum || rotates) || !is_local_dunit(dest_cattr(c)) ||
        tag_dunit(dest_cattr(c)) & TAG_FROM_MEMORY)
        return {};
    cattr **last = neighbour(ia, slot, -1), **first = last ? neighbour(ia, last, -1) : nullptr;
    if (rotates && first)
        if (const Joined rotation = find_rotation(c, *first, *last); rotation.n_before) return rotation;
    return is_sum && last ? find_sum(c, *last) : Joined{};
}

}  // namespace

bool is_done_later(const inst_attr *ia, cattr **slot) {
    const int subop = Get_SUBOP(*slot);
    if (subop != OP_AND && subop != OP_REM && subop != OP_MUL && subop != OP_SHL && subop != OP_USHR)
        return false;
    cattr **next = neighbour(ia, slot, 1);
    if (!next) return false;
    if (tests_bits(*slot, *next) || find_joined(ia, next).n_before >= 1) return true;
    next = neighbour(ia, next, 1);
    return next && find_joined(ia, next).n_before == 2;
}

bool gen_joined_op2(inst_attr *ia, const op_desc &dst, cattr **slot) {
    const Joined j = find_joined(ia, slot);
    if (!j.n_before) return false;
    if (j.rotation) {
        const int reg = change_operand(ia, j.x, dst);
        gen_shift_gr_i4(ia, SHIFT_ROL, reg, j.rotation);
        bind_result(ia, dst, reg);
    } else {
        const bool adds_constant = is_op_immediate(j.other);
        const int x = read_operand(ia, j.x), other = adds_constant ? int{NO_REG} : read_operand(ia, j.other);
        const int reg = is_same_op(j.x, dst)                         ? x
                        : !adds_constant && is_same_op(j.other, dst) ? other
                        : is_lastuse_oprnd(j.x)                      ? x
                                                                     : result_register(ia, dst);
        const int disp = adds_constant ? get_int_immval(j.other) : 0;
        const bool adds_itself = !std::has_single_bit(unsigned(j.factor));
        if (adds_itself || (adds_constant && j.factor == 2))
            gen_lea_gr_mm(ia, reg, x, x, j.factor - 1, disp);
        else
            gen_lea_gr_mm(ia, reg, other, x, j.factor, disp);
        if (reg != x) release(ia, x);
        if (other && reg != other) release(ia, other);
        bind_result(ia, dst, reg);
        end_last_use(ia, j.other, dst);
    }
    end_last_use(ia, j.x, dst);
    return true;
}

bool gen_test_of_bits(inst_attr *ia, cattr **slot) {
    cattr **before = neighbour(ia, slot, -1);
    if (!before || !tests_bits(*before, *slot)) return false;
    const cattr *bits = *before;
    const int32_t mask = remaining_bits(bits);
    gen_test_II(ia, int_source(bits, src1_cattr(bits)),
                mask ? int_constant(mask) : int_source(bits, src2_cattr(bits)));
    return true;
}

// A store of the value in between keeps the flags.
static bool stores_value(const cattr *c, const dunit *value) {
    if (Get_OPC(c) != OPC_IPUTFIELD || Is_UnResolve(c) || memory_changed(c) == MEMORY_ALL || tests_object(c))
        return false;
    return is_same_value(src2_cattr(c), value) && !(tag_dunit(src1_cattr(c)) & TAG_FROM_MEMORY);
}

bool has_flags_of_operand(const inst_attr *ia, cattr **slot) {
    cattr **before = neighbour(ia, slot, -1);
    if (before && stores_value(*before, src1_cattr(*slot))) before = neighbour(ia, before, -1);
    if (!before || !asks_flags(*slot) || Get_OPC(*before) != OPC_IOP2 ||
        !is_local_dunit(dest_cattr(*before)) || !is_same_value(dest_cattr(*before), src1_cattr(*slot)))
        return false;
    const cattr *c = *before;
    const dunit *src1 = src1_cattr(c), *src2 = src2_cattr(c);
    const int value = is_literal(src2) ? get_int_immval(int_source(c, src2)) : 1;
    const auto is_loaded = [](const dunit *operand) { return tag_dunit(operand) & TAG_FROM_MEMORY; };
    if (is_loaded(dest_cattr(c)) || value == 0 || is_literal(src1) || find_joined(ia, before).n_before)
        return false;
    switch (Get_SUBOP(c)) {
        case OP_AND:  // the load of a byte or short may do what the mask wants
            if (is_loaded(src1) && (value == 0xFF || value == 0xFFFF)) return false;
            [[fallthrough]];
        case OP_OR:
        case OP_XOR:
            return value != -1;
        case OP_ADD:  // what is added to a loaded byte may go through an address
            if (is_loaded(src1) && !is_literal(src2)) return false;
            [[fallthrough]];
        case OP_SUB:  // in place: others may go through an address
            return is_same_value(dest_cattr(c), src1) ||
                   (is_literal(src2) && is_local_dunit(src1) && Get_lastuse_tag(tag_dunit(src1)));
        case OP_SHR:
        case OP_USHR:
            return is_literal(src2) && value & 31;
        default:
            return false;
    }
}

op_pair wanted_words(const inst_attr *ia, cattr **slot) {
    if (GET_TYPE_DEST(*slot) == QTYPE_INT) return {set_operand_int(*slot, dest_cattr(*slot)), VACANT_OP};
    op_pair dst = set_operand_long(*slot, dest_cattr(*slot));
    cattr **next = neighbour(ia, slot, 1);
    if (next && Get_OPC(*next) == OPC_L2I && is_same_value(dest_cattr(*slot), src1_cattr(*next)) &&
        Get_lastuse_tag(tag_dunit(src1_cattr(*next))))
        dst.high = VACANT_OP;
    return dst;
}

// The operation of this block that alone reads the result, as its last source; or null.
static const cattr *only_reader(const inst_attr *ia, cattr **slot) {
    const dunit *result = dest_cattr(*slot);
    if (Is_intry_bbattr(ia->BB_tbl[ia->current_bb]) || !is_local_dunit(result)) return nullptr;
    while ((slot = neighbour(ia, slot, 1))) {
        int n_readers = 0;
        const dunit *last = nullptr;
        for_each_source(*slot, [&](const dunit *source) {
            n_readers += words_of(source).overlap(words_of(result));
            last = source;
        });
        if (n_readers == 1 && is_same_value(result, last) && Get_lastuse_tag(tag_dunit(last))) return *slot;
        if (n_readers > 0 || words_of(dest_cattr(*slot)).overlap(words_of(result))) return nullptr;
    }
    return nullptr;
}

bool is_narrowed_by_store(const inst_attr *ia, cattr **slot) {
    const int subop = Get_SUBOP(*slot), width = subop == OP_I2B || subop == OP_I2UB  ? SZ_BYTE
                                                : subop == OP_I2S || subop == OP_I2C ? SZ_WORD
                                                                                     : 0;
    if (!width || tag_dunit(src1_cattr(*slot)) & TAG_FROM_MEMORY) return false;
    const cattr *store = only_reader(ia, slot);
    if (!store || Get_OPC(store) != OPC_IASTORE) return false;
    const int kind = Get_TYPE(store);
    return kind == IALOAD_OP_B || (width == SZ_WORD && (kind == IALOAD_OP_S || kind == IALOAD_OP_C));
}

bool is_only_copied(const inst_attr *ia, cattr **slot) {
    const cattr *c = only_reader(ia, slot);
    if (!c || (Get_OPC(c) != OPC_DARGCOPY && Get_OPC(c) != OPC_FARGCOPY && !memory_changed(c))) return false;
    return memory_changed(c) != MEMORY_ALL && memory_changed(*slot) != MEMORY_ALL;
}

bool is_rounded_by_store(const inst_attr *ia, cattr **slot) {
    const cattr *store = only_reader(ia, slot);
    switch (store ? Get_OPC(store) : OPC_OTHERS) {
        case OPC_FASTORE:
        case OPC_FPUTFIELD:
        case OPC_FPUTSTATIC:
        case OPC_DASTORE:
        case OPC_DPUTFIELD:
        case OPC_DPUTSTATIC:
            return true;
        default:
            return false;
    }
}

bool is_read_soon(const inst_attr *ia, cattr **slot) {
    const dunit *result = dest_cattr(*slot);
    bool is_read = false;
    for (int ahead = 0; ahead < 2 && !is_read && (slot = neighbour(ia, slot, 1)); ++ahead)
        for_each_source(*slot, [&](const dunit *source) { is_read |= is_same_value(result, source); });
    return is_read;
}
