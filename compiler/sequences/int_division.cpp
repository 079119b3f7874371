// Division of ints, and its remainder.
//
// By a constant, the dividend is multiplied by the reciprocal: n / d is the high word of n * m, shifted,
// where m is 2^p / d rounded up. Quotients are rounded towards 0, so one of a negative dividend is 1 more.

#include "ir/processor.h"
#include "sequences/int_arithmetic.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"
#include "x86/throws.h"

constexpr uint32_t NOT_EAX_EDX = ANY_REG & ~(RM_EAX | RM_EDX);

// ================ By a power of two

// A negative dividend gets 2^shift - 1 added before it is shifted. Answers the register with what was added.
static int add_bias(inst_attr *ia, int reg, int shift) {
    const int bias = new_register(ia);
    gen_move_gr_gr(ia, bias, reg);
    if (shift > 1) gen_shift_gr_i4(ia, SHIFT_SAR, bias, 31);
    gen_shift_gr_i4(ia, SHIFT_SHR, bias, 32 - shift);
    gen_alu_gr_gr(ia, gen_add, reg, bias);
    return bias;
}

static int divide_by_pow2(inst_attr *ia, const op_desc &dst, const op_desc &src, int shift, cattr **slot,
                          bool is_natural) {
    int reg;
    if (!is_natural && shift > 1 && IS_CMOV_SUPPORTED) {
        const int dividend = read_source(ia, src, slot);
        reg = result_register(ia, dst);
        gen_lea_gr_mm(ia, reg, dividend, 0, 0, (1u << shift) - 1);
        gen_test_gr_gr(ia, dividend, dividend);
        gen_cmovcc(ia, JMP_GE, reg, dividend);
        release(ia, dividend);
    } else {
        reg = change_source(ia, src, dst, slot);
        if (!is_natural && shift > 0) release(ia, add_bias(ia, reg, shift));
    }
    gen_shift_gr_i4(ia, SHIFT_SAR, reg, shift);
    return reg;
}

static int remainder_of_pow2(inst_attr *ia, const op_desc &dst, const op_desc &src, int shift, cattr **slot,
                             bool is_natural) {
    const int reg = change_source(ia, src, dst, slot);
    const int bias = is_natural || shift == 0 ? int{NO_REG} : add_bias(ia, reg, shift);
    gen_alu_gr_i4(ia, gen_and, reg, (1u << shift) - 1);
    if (bias) {
        gen_alu_gr_gr(ia, gen_sub, reg, bias);
        release(ia, bias);
    }
    return reg;
}

// ================ By other constants

struct Reciprocal {
    uint32_t factor;
    int shift;  // of the product's high word
};

// The smallest p will do for which 2^p / d, rounded up, is less than 2^(p - 31) / d too large: then the error
// stays below 1 / d for every int. Such a factor has at most 32 bits.
static Reciprocal reciprocal_of(uint32_t divisor) {
    int shift = 0;
    const auto error = [&] { return divisor - (uint64_t{1} << (32 + shift)) % divisor; };
    while (error() > uint64_t{2} << shift) ++shift;
    return {uint32_t((uint64_t{1} << (32 + shift)) / divisor + 1), shift};
}

static void divide_by_constant(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src,
                               int32_t divisor, cattr **slot, bool is_natural) {
    const uint32_t magnitude = divisor < 0 ? -uint32_t(divisor) : divisor;
    const Reciprocal m = reciprocal_of(magnitude);
    const bool was_loaded = memop_is_used(ia, src, slot);
    const int dividend = read_source(ia, src, slot, NOT_EAX_EDX);
    const int eax = new_register(ia, RM_EAX), edx = new_register(ia, RM_EDX);
    gen_move_gr_i4(ia, eax, m.factor);
    if (is_natural) {
        gen_mul(ia, dividend);
        gen_shift_gr_i4(ia, SHIFT_SHR, edx, m.shift);
    } else {
        gen_imul(ia, dividend);
        if (int32_t(m.factor) < 0) gen_alu_gr_gr(ia, gen_add, edx, dividend);  // it counted as factor - 2^32
        gen_shift_gr_i4(ia, SHIFT_SAR, edx, m.shift);
    }
    discard(ia, eax);

    int result = edx;
    if (subop == OP_REM) {
        if (!is_natural) {
            const int sign = new_register(ia, RM_EAX);
            gen_move_gr_gr(ia, sign, dividend);
            gen_shift_gr_i4(ia, SHIFT_SHR, sign, 31);
            gen_alu_gr_gr(ia, gen_add, edx, sign);
            discard(ia, sign);
        }
        if (is_same_op(src, dst)) {
            multiply_by_constant(ia, edx, edx, magnitude);
            gen_alu_gr_gr(ia, gen_sub, dividend, edx);
            result = dividend;
        } else {
            multiply_by_constant(ia, edx, edx, -magnitude);
            gen_alu_gr_gr(ia, gen_add, edx, dividend);
        }
    } else if (!is_natural) {
        result = was_loaded ? dividend : change_operand(ia, src, dst, ANY_REG & ~RM_EDX);
        gen_shift_gr_i4(ia, divisor < 0 ? SHIFT_SAR : SHIFT_SHR, result, 31);
        gen_alu_gr_gr(ia, divisor < 0 ? gen_sub : gen_add, result, edx);
    } else if (divisor < 0) {
        gen_neg(ia, edx);
    }
    if (result != edx) discard(ia, edx);
    if (result != dividend) release(ia, dividend);
    bind_result(ia, dst, result);
}

// ================ By a variable

// idiv traps for a divisor of 0 and for the smallest int by -1. The runtime tells the cases by the divisor's
// register, which is neither eax nor edx, and by the sign extension in edx.
static void divide(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
                   cattr **slot, bool is_natural) {
    const int divisor = read_source(ia, src2, slot, NOT_EAX_EDX);
    const op_desc &result = is_same_op(src1, dst) ? dst : VACANT_OP;
    const int eax = is_same_op(src1, src2) ? copy_operand(ia, src1, VACANT_OP, RM_EAX)
                                           : change_source(ia, src1, result, slot, RM_EAX);
    const int edx = new_register(ia, RM_EDX);
    if (is_natural)
        gen_move_gr_i4(ia, edx, 0);
    else
        gen_cdq(ia);
    gen_idiv(ia, divisor);
    release(ia, divisor);
    discard(ia, subop == OP_DIV ? edx : eax);
    bind_result(ia, dst, subop == OP_DIV ? eax : edx);
}

void gen_divrem_II(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
                   cattr **slot) {
    const bool is_natural = (*slot)->attr & CATTR_NOT_NEGATIVE;
    if (!is_op_immediate(src2)) {
        divide(ia, subop, dst, src1, src2, slot, is_natural);
    } else if (const int32_t divisor = get_int_immval(src2); divisor == 0) {
        if (memop_is_used(ia, src1, slot))
            release(ia, read_source(ia, src1, slot));  // it may find a null first
        gen_throw_if(ia, JMP_UNCOND, EXC_ARITHMETIC);
    } else if (const int shift = log2_of_pow2(divisor < 0 ? -uint32_t(divisor) : divisor); shift >= 0) {
        const int reg =
            (subop == OP_DIV ? divide_by_pow2 : remainder_of_pow2)(ia, dst, src1, shift, slot, is_natural);
        if (subop == OP_DIV && divisor < 0) gen_neg(ia, reg);
        bind_result(ia, dst, reg);
    } else {
        divide_by_constant(ia, subop, dst, src1, divisor, slot, is_natural);
    }
    end_last_use(ia, src1, dst);
    end_last_use(ia, src2, dst);
}
