// Code of 64-bit arithmetic, on pairs of registers.
//
// The halves of a long are locals of their own, the high word the first. A source without high word is an int,
// widened by its sign; one whose high word is the constant 0, an int without sign. A destination without high
// word wants the low one alone.

#include <bit>
#include <initializer_list>

#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/int_arithmetic.h"
#include "x86/moves.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"
#include "x86/throws.h"

struct RegPair {
    int low, high;
};
constexpr op_pair NOWHERE = {VACANT_OP, VACANT_OP};

static bool is_int(const op_pair &op) { return is_op_vacant(op.high); }
static bool is_constant(const op_pair &op) { return is_op_immediate(op.low); }
static bool is_unsigned(const op_pair &op) { return is_op_const(op.high) && get_int_immval(op.high) == 0; }
static bool is_same_pair(const op_pair &a, const op_pair &b) {
    return is_same_op(a.low, b.low) && is_same_op(a.high, b.high);
}

static int64_t constant_of(const op_pair &op) {
    const int32_t low = get_int_immval(op.low);
    return is_int(op) ? low : int64_t(uint64_t(get_int_immval(op.high)) << 32 | uint32_t(low));
}

static int sign_of(inst_attr *ia, int reg, uint32_t regs = ANY_REG) {
    const int sign = new_register(ia, regs);
    gen_move_gr_gr(ia, sign, reg);
    gen_shift_gr_i4(ia, SHIFT_SAR, sign, 31);
    return sign;
}

static void bind_result(inst_attr *ia, const op_pair &dst, const RegPair &pair) {
    bind_result(ia, dst.low, pair.low);
    bind_result(ia, dst.high, pair.high);
}

static void end_last_use(inst_attr *ia, const op_pair &src, const op_pair &dst) {
    for (const op_desc *word : {&src.low, &src.high})
        if (!is_same_op(*word, dst.low) && !is_same_op(*word, dst.high)) invalidate_lastuse_oprnd(ia, *word);
}

// ================ Taking both words

// A word of a source that is only read.
struct SourcePair {
    Source low, high;
};

static Source held_word(int reg) { return {Source::REGISTER, 0, reg, {}}; }

static RegPair load_folded(inst_attr *ia, const op_pair &src, cattr **slot, uint32_t regs) {
    memop m;
    memop_from_operand(ia, &m, src.low, slot);
    const int low = memop_to_registers(ia, &m, regs, true);
    return {low, m.reg_high};
}

static SourcePair take_pair(inst_attr *ia, const op_pair &src, cattr **slot) {
    if (is_unsigned(src)) return {take_source(ia, src.low, slot), {Source::CONSTANT, 0, 0, {}}};
    if (memop_is_used(ia, src.low, slot)) {
        const RegPair pair = load_folded(ia, src, slot, ANY_REG);
        return {held_word(pair.low), held_word(pair.high)};
    }
    if (!is_int(src)) {
        Source low = take_source(ia, src.low, slot);
        return {low, take_source(ia, src.high, slot)};
    }
    if (is_constant(src)) {
        const int32_t value = get_int_immval(src.low);
        return {{Source::CONSTANT, 0, value, {}}, {Source::CONSTANT, 0, value >> 31, {}}};
    }
    Source low = take_in_register(ia, src.low, slot);
    return {low, held_word(sign_of(ia, low.value))};
}

// Both words where a folded load would find them. The low one holds the address.
static SourcePair take_where_it_lies(inst_attr *ia, const op_pair &src, cattr **slot) {
    if (is_unsigned(src) || !memop_is_used(ia, src.low, slot)) return take_pair(ia, src, slot);
    SourcePair pair = {{Source::MEMORY, 0, 0, {}}, {Source::MEMORY, 0, 0, {}}};
    memop_from_operand(ia, &pair.low.memory, src.low, slot);
    if (pair.low.memory.size != SZ_QWORD) {
        const int low = memop_to_registers(ia, &pair.low.memory, ANY_REG, true);
        return {held_word(low), held_word(pair.low.memory.reg_high)};
    }
    pair.high = pair.low;
    memop &high = pair.high.memory;
    high.folded = false;
    (uint32_t(high.breg) > EDI ? high.breg : high.offset) += 4;
    return pair;
}

static void release_pair(inst_attr *ia, SourcePair *pair) {
    release_source(ia, &pair->low);
    release_source(ia, &pair->high);
}

// An int that takes the place of one of the long's words, or a long that lies a word beside it.
static bool is_shifted_place(const op_pair &dst, const op_pair &src) {
    return is_same_op(dst.high, src.low) || is_same_op(dst.low, src.high);
}

static bool may_change(const op_pair &src, const op_pair &dst) {
    return is_same_pair(src, dst) || is_lastuse_oprnd(src.low);
}

// Both words in registers that the sequence changes. `other`: a second source, which is read later.
static RegPair change_pair(inst_attr *ia, const op_pair &src, const op_pair &dst, const op_pair &other,
                           cattr **slot, uint32_t regs = ANY_REG) {
    if (!is_unsigned(src) && memop_is_used(ia, src.low, slot)) return load_folded(ia, src, slot, regs);
    const bool in_place = may_change(src, dst);
    const auto is_read_later = [&](const op_desc &word) {
        return !is_op_vacant(word) && (is_same_op(word, other.low) || is_same_op(word, other.high));
    };
    const bool is_free = !is_read_later(dst.low) && !is_read_later(dst.high) && !is_shifted_place(dst, src);
    const op_pair &home = is_free ? dst : NOWHERE;
    if (is_unsigned(src)) {
        const int low = change_source(ia, src.low, home.low, slot, regs);
        return {low, load_constant(ia, 0, regs)};
    }
    const int low = in_place ? read_operand(ia, src.low, regs) : copy_operand(ia, src.low, home.low, regs);
    if (is_int(src)) return {low, sign_of(ia, low, regs)};
    return {low, in_place ? read_operand(ia, src.high, regs) : copy_operand(ia, src.high, home.high, regs)};
}

// ================ Moves. Source and destination may overlap by a word.

static int word_to_move(inst_attr *ia, const op_desc &word) {
    return is_lastuse_oprnd(word) ? read_operand(ia, word) : copy_operand(ia, word, VACANT_OP);
}

void gen_move_LL(inst_attr *ia, const op_pair &dst, const op_pair &src) {
    if (is_same_pair(dst, src) || (is_op_vacant(dst.low) && is_op_vacant(dst.high))) return;
    if (is_int(src)) return gen_i2l(ia, dst, src.low);
    const int low = word_to_move(ia, src.low);
    bind_result(ia, dst, RegPair{low, word_to_move(ia, src.high)});
    end_last_use(ia, src, dst);
}

void gen_i2l(inst_attr *ia, const op_pair &dst, const op_desc &src) {
    const int low = word_to_move(ia, src);
    bind_result(ia, dst, RegPair{low, sign_of(ia, low)});
    end_last_use(ia, {src, VACANT_OP}, dst);
}

void gen_l2i(inst_attr *ia, const op_desc &dst, const op_pair &src) {
    gen_move_II(ia, dst, src.low, true);
    end_last_use(ia, src, {dst, VACANT_OP});
}

// ================ add, sub, and, or, xor, max, min

// In a register that may be changed; the source stays as it is.
static int copy_word(inst_attr *ia, const Source &word) {
    const int reg = new_register(ia);
    if (word.form == Source::CONSTANT) {
        gen_move_gr_i4(ia, reg, word.value);
    } else if (word.form == Source::REGISTER) {
        gen_move_gr_gr(ia, reg, word.value);
    } else {
        memop m = word.memory;
        m.size = SZ_DWORD;
        memop_local_offset(ia, &m);
        gen_move_gr_memop(ia, reg, m);
    }
    return reg;
}

// The flags of a - b for the conditions lt and ge.
static void compare_pairs(inst_attr *ia, SourcePair *a, SourcePair *b) {
    const int high = copy_word(ia, a->high);
    // `a[i] < i`: b may lie in a register of a's address, which is held until both have been compared.
    const bool is_held = a->low.form == Source::REGISTER;
    const int low = is_held ? a->low.value : copy_word(ia, a->low);
    emit_alu(ia, gen_cmp, low, &b->low);
    emit_alu(ia, gen_sbb, high, &b->high);
    if (!is_held) release(ia, low);
    release(ia, high);
}

// pair = the greater or smaller of both.
static void keep_extreme(inst_attr *ia, int subop, const RegPair &pair, SourcePair *other) {
    SourcePair own = {held_word(pair.low), held_word(pair.high)};
    move_to_register(ia, &other->low);
    move_to_register(ia, &other->high);
    compare_pairs(ia, &own, other);
    UnscheduledCode here(ia);
    ForwardJump keep = gen_jcc_forward(ia, subop == OP_MAX ? JMP_GE : JMP_LT);
    gen_move_gr_gr(ia, pair.low, other->low.value);
    gen_move_gr_gr(ia, pair.high, other->high.value);
    gen_land_here(ia, keep);
}

// and, or, xor with a constant go word by word, and many constants leave a word as it is or settle it.
static int combine_word(inst_attr *ia, int alu_op, const op_pair &src, bool of_high, int32_t value,
                        const op_desc &dst) {
    if (value == (alu_op == gen_and ? 0 : -1) && alu_op != gen_xor) return load_constant(ia, value);
    int reg;
    if (of_high && is_int(src)) {
        const int low = read_operand(ia, src.low);
        reg = sign_of(ia, low);
        release(ia, low);
    } else {
        reg = change_operand(ia, of_high ? src.high : src.low, dst);
    }
    gen_alu_gr_i4(ia, alu_op, reg, value);
    return reg;
}

static void combine_with_constant(inst_attr *ia, int alu_op, const op_pair &dst, const op_pair &src,
                                  int64_t value) {
    const op_pair &home = is_shifted_place(dst, src) ? NOWHERE : dst;
    // The low word last: an int is still needed for its sign.
    const int high = combine_word(ia, alu_op, src, true, value >> 32, home.high);
    bind_result(ia, dst, RegPair{combine_word(ia, alu_op, src, false, value, home.low), high});
}

// The first source becomes the result; the second may stay where it is, in memory or in the instructions.
static bool better_exchanged(inst_attr *ia, const op_pair &dst, const op_pair &src1, const op_pair &src2,
                             cattr **slot) {
    if (is_constant(src1) || is_constant(src2)) return !is_constant(src2);
    if (memop_is_used(ia, src2.low, slot)) return false;
    if (memop_is_used(ia, src1.low, slot)) return true;
    const bool holds_both_words = !is_int(src2) && !is_unsigned(src2) && query_int_oprnd(ia, src2.low) >= 0;
    return holds_both_words && may_change(src2, dst) && !may_change(src1, dst);
}

static void gen_plain_op2(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src1,
                          const op_pair &src2, cattr **slot) {
    if (subop != OP_SUB && better_exchanged(ia, dst, src1, src2, slot))
        return gen_plain_op2(ia, subop, dst, src2, src1, slot);
    const bool is_bitwise = subop == OP_AND || subop == OP_OR || subop == OP_XOR;
    if (is_bitwise && is_constant(src2) && !is_constant(src1) && !memop_is_used(ia, src1.low, slot)) {
        const int alu_op = subop == OP_AND ? gen_and : subop == OP_OR ? gen_or : gen_xor;
        return combine_with_constant(ia, alu_op, dst, src1, constant_of(src2));
    }
    const bool is_extreme = subop == OP_MAX || subop == OP_MIN;
    const RegPair pair = change_pair(ia, src1, dst, src2, slot);
    SourcePair source = is_extreme ? take_pair(ia, src2, slot) : take_where_it_lies(ia, src2, slot);
    const auto apply = [&](int low_op, int high_op) {
        emit_alu(ia, low_op, pair.low, &source.low);
        emit_alu(ia, high_op, pair.high, &source.high);
    };
    switch (subop) {
        case OP_ADD:
            apply(gen_addc, gen_adc);
            break;
        case OP_SUB:
            apply(gen_subc, gen_sbb);
            break;
        case OP_AND:
            apply(gen_and, gen_and);
            break;
        case OP_OR:
            apply(gen_or, gen_or);
            break;
        case OP_XOR:
            apply(gen_xor, gen_xor);
            break;
        case OP_MAX:
        case OP_MIN:
            keep_extreme(ia, subop, pair, &source);
            break;
        default:
            jit_assert(!"binary operation of longs");
    }
    release_pair(ia, &source);
    bind_result(ia, dst, pair);
}

// ================ mul

constexpr uint32_t NOT_EAX_EDX = ANY_REG & ~(RM_EAX | RM_EDX);

static bool fits_int(const op_pair &op) {
    return is_constant(op) ? constant_of(op) == int32_t(constant_of(op)) : is_int(op);
}

// A factor or dividend whose words are wanted one after the other. A folded load comes with both.
struct Words {
    const op_pair &op;
    bool is_shared;  // the other source reads the high word, too
    int low;
    int high;  // of a folded load, else NO_REG
};

static Words read_low_word(inst_attr *ia, const op_pair &op, const op_pair &other, cattr **slot,
                           uint32_t regs) {
    if (is_unsigned(op)) return {op, false, read_source(ia, op.low, slot, regs), NO_REG};
    const bool is_shared = is_same_op(op.high, other.high) || is_same_op(op.high, other.low);
    if (!memop_is_used(ia, op.low, slot)) return {op, is_shared, read_operand(ia, op.low, regs), NO_REG};
    const RegPair pair = load_folded(ia, op, slot, regs);
    return {op, is_shared, pair.low, pair.high};
}

// In a register that may be changed.
static int take_high_word(inst_attr *ia, const Words &words, uint32_t regs) {
    if (!words.high && !is_int(words.op))
        return (words.is_shared ? copy_operand : change_operand)(ia, words.op.high, VACANT_OP, regs);
    if (!words.high) return sign_of(ia, words.low, regs);
    const int copy = new_register(ia, regs);
    gen_move_gr_gr(ia, copy, words.high);
    release(ia, words.high);
    return copy;
}

// edx:eax = the product of two ints, both with a sign or both without.
static RegPair multiply_ints(inst_attr *ia, const op_pair &dst, const op_pair &x, const op_pair &y,
                             cattr **slot) {
    if (memop_is_used(ia, x.low, slot)) return multiply_ints(ia, dst, y, x, slot);
    const int factor = read_source(ia, y.low, slot, NOT_EAX_EDX);
    const op_desc &home = is_same_op(x.low, dst.high) ? dst.high : dst.low;
    const int eax = (is_same_op(x.low, y.low) ? copy_operand : change_operand)(ia, x.low, home, RM_EAX),
              edx = new_register(ia, RM_EDX);
    (is_unsigned(x) && is_unsigned(y) ? gen_mul : gen_imul)(ia, factor);
    release(ia, factor);
    return {eax, edx};
}

static RegPair multiply_by_constant(inst_attr *ia, const op_pair &src, int64_t factor, cattr **slot) {
    const int32_t factor_low = factor, factor_high = factor >> 32;
    const Words x = read_low_word(ia, src, NOWHERE, slot, NOT_EAX_EDX);
    const int mixed = take_high_word(ia, x, NOT_EAX_EDX);
    const int eax = new_register(ia, RM_EAX), edx = new_register(ia, RM_EDX);
    multiply_by_constant(ia, mixed, mixed, factor_low);
    if (factor_high) {
        multiply_by_constant(ia, eax, x.low, factor_high);
        gen_alu_gr_gr(ia, gen_add, mixed, eax);
    }
    gen_move_gr_i4(ia, eax, factor_low);
    gen_mul(ia, x.low);
    gen_alu_gr_gr(ia, gen_add, edx, mixed);
    release(ia, mixed);
    release(ia, x.low);
    return {eax, edx};
}

// The low words give the product; the high word gets both mixed products besides. Only the second source may
// be unsigned.
static RegPair multiply(inst_attr *ia, const op_pair &src1, const op_pair &src2, cattr **slot) {
    const Words x = read_low_word(ia, src1, src2, slot, NOT_EAX_EDX);
    const Words y = read_low_word(ia, src2, src1, slot, NOT_EAX_EDX);
    const int mixed = take_high_word(ia, x, NOT_EAX_EDX);
    gen_imul_gr_gr(ia, mixed, y.low);
    const int eax = is_unsigned(src2) ? new_register(ia, RM_EAX) : take_high_word(ia, y, RM_EAX);
    if (!is_unsigned(src2)) {
        gen_imul_gr_gr(ia, eax, x.low);
        gen_alu_gr_gr(ia, gen_add, mixed, eax);
    }
    gen_move_gr_gr(ia, eax, x.low);
    const int edx = new_register(ia, RM_EDX);
    gen_mul(ia, y.low);
    gen_alu_gr_gr(ia, gen_add, edx, mixed);
    release(ia, mixed);
    release(ia, x.low);
    if (y.low != x.low) release(ia, y.low);
    return {eax, edx};
}

static void gen_mul_LL(inst_attr *ia, const op_pair &dst, const op_pair &src1, const op_pair &src2,
                       cattr **slot) {
    const bool exchanged = is_constant(src1);
    const op_pair &x = exchanged ? src2 : src1, &y = exchanged ? src1 : src2;
    bind_result(ia, dst,
                (fits_int(x) && fits_int(y)) || (is_unsigned(x) && is_unsigned(y))
                    ? multiply_ints(ia, dst, x, y, slot)
                : is_constant(y) ? multiply_by_constant(ia, x, constant_of(y), slot)
                                 : multiply(ia, x, y, slot));
}

// ================ Shifts by constants

static int single_shift(int subop) {
    return subop == OP_SHL ? SHIFT_SAL : subop == OP_SHR ? SHIFT_SAR : SHIFT_SHR;
}

static void shift_by_constant(inst_attr *ia, int subop, const RegPair &pair, int count) {
    const int first = subop == OP_SHL ? pair.high : pair.low, second = subop == OP_SHL ? pair.low : pair.high;
    gen_shxd_i4(ia, subop == OP_SHL ? SHIFT_SHLD : SHIFT_SHRD, first, second, count);
    gen_shift_gr_i4(ia, single_shift(subop), second, count);
}

// ================ div and rem

// Divides edx:eax by the divisor: a long, or with `high` null the int in ecx.
static void call_division(inst_attr *ia, int subop, const Source *high, int ecx) {
    if (high && high->form == Source::CONSTANT)
        gen_push_i4(ia, high->value);
    else if (high)
        gen_push_gr(ia, high->value);
    gen_push_gr(ia, ecx);
    gen_push_gr(ia, EDX);
    gen_push_gr(ia, EAX);
    const int of_long = subop == OP_DIV ? ofs_ll_div : ofs_ll_rem,
              of_int = subop == OP_DIV ? ofs_li_div : ofs_li_rem;
    gen_call_runtime(ia, high ? of_long : of_int);
    gen_addsub_gr_i4(ia, gen_add, ESP, high ? 16 : 12);
}

// By 2^shift, shift from 1 to 31. A negative dividend gets 2^shift - 1 added before it is shifted.
static RegPair divide_by_pow2(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src, int shift,
                              cattr **slot) {
    const RegPair pair = change_pair(ia, src, dst, NOWHERE, slot);
    const int bias = new_register(ia);
    gen_move_gr_gr(ia, bias, pair.high);
    if (shift > 1) gen_shift_gr_i4(ia, SHIFT_SAR, bias, 31);
    gen_shift_gr_i4(ia, SHIFT_SHR, bias, 32 - shift);
    gen_alu_gr_gr(ia, gen_addc, pair.low, bias);
    if (subop == OP_DIV) {
        gen_alu_gr_i4(ia, gen_adc, pair.high, 0);
        shift_by_constant(ia, OP_SHR, pair, shift);
    } else {
        gen_alu_gr_i4(ia, gen_and, pair.low, (1u << shift) - 1);
        gen_alu_gr_gr(ia, gen_sub, pair.low, bias);
        gen_move_gr_gr(ia, pair.high, pair.low);
        gen_shift_gr_i4(ia, SHIFT_SAR, pair.high, 31);
    }
    release(ia, bias);
    return pair;
}

// When neither is negative, and a divisor of one word is above the dividend's high word, the quotient has one
// word and the processor divides. The runtime does all others. A divisor of 0 is above nothing: it is tested
// on the way there.
static void gen_divrem_LL(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src1,
                          const op_pair &src2, cattr **slot) {
    const bool by_constant = is_constant(src2);
    const int64_t divisor = by_constant ? constant_of(src2) : 0;
    if (by_constant && divisor == 0) {
        SourcePair x = take_pair(ia, src1, slot);  // it may find a null first
        release_pair(ia, &x);
        return gen_throw_if(ia, JMP_UNCOND, EXC_ARITHMETIC);
    }
    if (divisor > 1 && divisor <= INT32_MAX && std::has_single_bit(uint32_t(divisor)))
        return bind_result(ia, dst,
                           divide_by_pow2(ia, subop, dst, src1, std::countr_zero(uint32_t(divisor)), slot));

    Source y_high = {Source::CONSTANT, 0, int32_t(divisor >> 32), {}};
    int ecx;
    if (by_constant) {
        ecx = load_constant(ia, divisor, RM_ECX);
    } else {
        const Words y = read_low_word(ia, src2, src1, slot, CALLEE_SAVED_REGS);
        y_high = held_word(take_high_word(ia, y, CALLEE_SAVED_REGS));
        ecx = new_register(ia, RM_ECX);
        gen_move_gr_gr(ia, ecx, y.low);
        release(ia, y.low);
    }
    const Words x = read_low_word(ia, src1, src2, slot, CALLEE_SAVED_REGS);
    const int edx = take_high_word(ia, x, RM_EDX), eax = new_register(ia, RM_EAX);
    gen_move_gr_gr(ia, eax, x.low);
    release(ia, x.low);
    {
        UnscheduledCode here(ia);
        const bool may_be_one_word = !by_constant || (divisor > 0 && divisor <= INT32_MAX);
        ForwardJump slow{}, large{}, negative{}, done{};
        if (may_be_one_word) {
            if (!by_constant) {
                gen_test_gr_gr(ia, y_high.value, y_high.value);
                slow = gen_jcc_forward(ia, JMP_NE);
            }
            gen_cmp_gr_gr(ia, edx, ecx);
            large = gen_jcc_forward(ia, JMP_AE);
            if (!by_constant) {  // below a divisor from 2^31 on
                gen_test_gr_gr(ia, edx, edx);
                negative = gen_jcc_forward(ia, JMP_LT);
            }
            _gen_div_gr(ia, ecx);
            if (subop == OP_REM) gen_move_gr_gr(ia, eax, edx);
            gen_move_gr_i4(ia, edx, 0);
            done = gen_jcc_forward(ia, JMP_UNCOND);
            gen_land_here(ia, large);
            if (!by_constant) {
                gen_test_gr_gr(ia, ecx, ecx);
                gen_throw_if(ia, JMP_EQ, EXC_ARITHMETIC);
                gen_land_here(ia, slow);
                gen_land_here(ia, negative);
            }
        }
        const bool is_int_divisor = by_constant && divisor == int32_t(divisor);
        call_division(ia, subop, is_int_divisor ? nullptr : &y_high, ecx);
        if (may_be_one_word) gen_land_here(ia, done);
    }
    release(ia, ecx);
    if (!by_constant) release(ia, y_high.value);
    bind_result(ia, dst, RegPair{eax, edx});
}

// Whose low word depends on the low words alone.
static bool works_by_words(int subop) {
    return subop == OP_ADD || subop == OP_SUB || subop == OP_MUL || subop == OP_AND || subop == OP_OR ||
           subop == OP_XOR;
}

void gen_long_op2(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src1, const op_pair &src2,
                  cattr **slot) {
    if (is_op_vacant(dst.high) && works_by_words(subop)) {
        gen_iop2(ia, subop, dst.low, src1.low, src2.low, slot);
        end_last_use(ia, {src1.high, VACANT_OP}, dst);
        return end_last_use(ia, {src2.high, VACANT_OP}, dst);
    }
    switch (subop) {
        case OP_MUL:
            gen_mul_LL(ia, dst, src1, src2, slot);
            break;
        case OP_DIV:
        case OP_REM:
            gen_divrem_LL(ia, subop, dst, src1, src2, slot);
            break;
        default:
            gen_plain_op2(ia, subop, dst, src1, src2, slot);
    }
    end_last_use(ia, src1, dst);
    end_last_use(ia, src2, dst);
}

// ================ Shifts

// By 32 to 63: the processor has shifted by the count less 32, now whole words move.
static void move_words(inst_attr *ia, int subop, const RegPair &pair) {
    if (subop == OP_SHL) {
        gen_move_gr_gr(ia, pair.high, pair.low);
        gen_move_gr_i4(ia, pair.low, 0);
        return;
    }
    gen_move_gr_gr(ia, pair.low, pair.high);
    if (subop == OP_SHR)
        gen_shift_gr_i4(ia, SHIFT_SAR, pair.high, 31);
    else
        gen_move_gr_i4(ia, pair.high, 0);
}

// By 32 and more, one word becomes the other.
static void shift_by_words(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src, int count) {
    const bool to_left = subop == OP_SHL;
    const int moved = to_left ? change_operand(ia, src.low, dst.high) : change_operand(ia, src.high, dst.low);
    gen_shift_gr_i4(ia, single_shift(subop), moved, count - 32);
    if (to_left) return bind_result(ia, dst, RegPair{load_constant(ia, 0), moved});
    const bool is_wanted = !is_op_vacant(dst.high);
    const int high = !is_wanted ? int{NO_REG} : subop == OP_SHR ? sign_of(ia, moved) : load_constant(ia, 0);
    bind_result(ia, dst.low, moved);
    if (is_wanted) bind_result(ia, dst.high, high);
}

static void shift_by_cl(inst_attr *ia, int subop, const RegPair &pair) {
    const int first = subop == OP_SHL ? pair.high : pair.low, second = subop == OP_SHL ? pair.low : pair.high;
    gen_shxd_cl(ia, subop == OP_SHL ? SHIFT_SHLD : SHIFT_SHRD, first, second);
    gen_shift_cl(ia, single_shift(subop), second);
    UnscheduledCode here(ia);
    _gen_test_gr_i4(ia, ECX, 32, SZ_BYTE);
    ForwardJump done = gen_jcc_forward(ia, JMP_EQ);
    move_words(ia, subop, pair);
    gen_land_here(ia, done);
}

void gen_long_shift(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src, const op_desc &count,
                    cattr **slot) {
    const int distance = is_op_immediate(count) ? get_int_immval(count) & 63 : 0;
    const bool lies_in_words = !is_int(src) && !memop_is_used(ia, src.low, slot);
    if (distance >= 32 && lies_in_words) {
        shift_by_words(ia, subop, dst, src, distance);
    } else if (is_op_immediate(count) && is_op_vacant(dst.high) && subop != OP_SHL && lies_in_words) {
        const int high = read_operand(ia, src.high), low = change_operand(ia, src.low, dst.low);
        gen_shxd_i4(ia, SHIFT_SHRD, low, high, distance);
        release(ia, high);
        bind_result(ia, dst.low, low);
    } else if (is_op_immediate(count)) {
        const RegPair pair = change_pair(ia, src, dst, NOWHERE, slot);
        if (distance >= 32) {
            move_words(ia, subop, pair);
            gen_shift_gr_i4(ia, single_shift(subop), subop == OP_SHL ? pair.high : pair.low, distance - 32);
        } else {
            shift_by_constant(ia, subop, pair, distance);
        }
        bind_result(ia, dst, pair);
    } else {
        const int cl = read_source(ia, count, slot, RM_ECX);
        const RegPair pair = change_pair(ia, src, dst, {count, count}, slot, ANY_REG & ~RM_ECX);
        shift_by_cl(ia, subop, pair);
        release(ia, cl);
        bind_result(ia, dst, pair);
    }
    end_last_use(ia, src, dst);
    end_last_use(ia, {count, VACANT_OP}, dst);
}

// ================ neg and abs

void gen_long_op1(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src, cattr **slot) {
    const RegPair pair = change_pair(ia, src, dst, NOWHERE, slot);
    if (subop == OP_NEG) {
        gen_neg(ia, pair.low);
        gen_alu_gr_i4(ia, gen_adc, pair.high, 0);
        gen_neg(ia, pair.high);
    } else {
        jit_assert(subop == OP_ABS);
        const int sign = sign_of(ia, pair.high);
        gen_alu_gr_gr(ia, gen_xor, pair.high, sign);
        gen_alu_gr_gr(ia, gen_xor, pair.low, sign);
        gen_alu_gr_gr(ia, gen_subc, pair.low, sign);
        gen_alu_gr_gr(ia, gen_sbb, pair.high, sign);
        release(ia, sign);
    }
    bind_result(ia, dst, pair);
    end_last_use(ia, src, dst);
}

// ================ Compares

// The flags for eq and ne: what differs in the low word, together with what differs in the high one.
static void compare_with_constant(inst_attr *ia, const op_pair &src, int64_t value, cattr **slot) {
    const int32_t low_value = value, high_value = value >> 32;
    SourcePair x = take_where_it_lies(ia, src, slot);
    const int low = copy_word(ia, x.low);
    gen_alu_gr_i4(ia, gen_xor, low, low_value);
    if (high_value == 0) {
        emit_alu(ia, gen_or, low, &x.high);
    } else {
        const int high = copy_word(ia, x.high);
        gen_alu_gr_i4(ia, gen_xor, high, high_value);
        gen_alu_gr_gr(ia, gen_or, low, high);
        release(ia, high);
    }
    release(ia, low);
    release_pair(ia, &x);
}

int gen_long_compare_jump(inst_attr *ia, int compare_kind, const op_pair &src1, const op_pair &src2,
                          cattr **slot) {
    if (is_constant(src1) && !is_constant(src2))
        return gen_long_compare_jump(ia, mirror_jmp_cond(compare_kind), src2, src1, slot);
    const bool with_constant = is_constant(src2) && !is_constant(src1);
    if (with_constant && (compare_kind == JMP_EQ || compare_kind == JMP_NE)) {
        compare_with_constant(ia, src1, constant_of(src2), slot);
        end_last_use(ia, src1, NOWHERE);
        return compare_kind;
    }
    if (with_constant && (compare_kind == JMP_GT || compare_kind == JMP_LE) &&
        constant_of(src2) != INT64_MAX) {
        const int64_t next = constant_of(src2) + 1;
        return gen_long_compare_jump(ia, compare_kind == JMP_GT ? JMP_GE : JMP_LT, src1,
                                     {int_constant(next), int_constant(next >> 32)}, slot);
    }
    if (with_constant && constant_of(src2) == 0 && (compare_kind == JMP_LT || compare_kind == JMP_GE)) {
        SourcePair x = take_pair(ia, src1, slot);
        move_to_register(ia, &x.high);
        gen_cmp_gr_i4(ia, x.high.value, 0);
        release_pair(ia, &x);
        end_last_use(ia, src1, NOWHERE);
        return compare_kind;
    }
    // Greater is less with the operands exchanged.
    const bool exchanged = compare_kind == JMP_GT || compare_kind == JMP_LE;
    SourcePair x = take_where_it_lies(ia, exchanged ? src2 : src1, slot),
               y = take_where_it_lies(ia, exchanged ? src1 : src2, slot);
    if (compare_kind == JMP_EQ || compare_kind == JMP_NE) {
        const int low = copy_word(ia, x.low), high = copy_word(ia, x.high);
        emit_alu(ia, gen_xor, low, &y.low);
        emit_alu(ia, gen_xor, high, &y.high);
        gen_alu_gr_gr(ia, gen_or, low, high);
        release(ia, low);
        release(ia, high);
    } else {
        compare_pairs(ia, &x, &y);
    }
    release_pair(ia, &x);
    release_pair(ia, &y);
    end_last_use(ia, src1, NOWHERE);
    end_last_use(ia, src2, NOWHERE);
    return exchanged ? mirror_jmp_cond(compare_kind) : compare_kind;
}

void gen_long_compare(inst_attr *ia, const op_desc &dst, const op_pair &src1, const op_pair &src2) {
    cattr **const no_folding = nullptr;
    SourcePair x = take_pair(ia, src1, no_folding), y = take_pair(ia, src2, no_folding);
    for (Source *word : {&x.low, &x.high}) move_to_register(ia, word);
    const int sign = new_register(ia);
    {
        UnscheduledCode here(ia);
        emit_alu(ia, gen_cmp, x.high.value, &y.high);
        ForwardJump greater = gen_jcc_forward(ia, JMP_GT), less = gen_jcc_forward(ia, JMP_LT);
        emit_alu(ia, gen_cmp, x.low.value, &y.low);
        ForwardJump above = gen_jcc_forward(ia, JMP_AB), below = gen_jcc_forward(ia, JMP_B);
        gen_move_gr_i4(ia, sign, 0);
        ForwardJump equal = gen_jcc_forward(ia, JMP_UNCOND);
        gen_land_here(ia, greater);
        gen_land_here(ia, above);
        gen_move_gr_i4(ia, sign, 1);
        ForwardJump done = gen_jcc_forward(ia, JMP_UNCOND);
        gen_land_here(ia, less);
        gen_land_here(ia, below);
        gen_move_gr_i4(ia, sign, -1);
        gen_land_here(ia, equal);
        gen_land_here(ia, done);
    }
    release_pair(ia, &x);
    release_pair(ia, &y);
    bind_result(ia, dst, sign);
    end_last_use(ia, src1, {dst, VACANT_OP});
    end_last_use(ia, src2, {dst, VACANT_OP});
}
