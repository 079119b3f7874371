// Multiplication of an int by a constant.

#include "ir/processor.h"
#include "sequences/int_arithmetic.h"
#include "sequences/sources.h"

// The factors of one `lea`: 3, 5 and 9.
static bool is_lea_factor(uint32_t factor) { return factor == 3 || factor == 5 || factor == 9; }

static void multiply_by_lea(inst_attr *ia, int dst, int src, int factor) {
    gen_lea_gr_mm(ia, dst, src, src, factor - 1, 0);
}

void shift_left(inst_attr *ia, int dst, int src, int count) {
    if (dst != src && count == 1) {
        gen_lea_gr_mm(ia, dst, src, src, 1, 0);
    } else if (dst != src && count <= 3) {
        gen_lea_gr_mm(ia, dst, NO_REG, src, 1 << count, 0);
    } else {
        gen_move_gr_gr(ia, dst, src);
        gen_shift_gr_i4(ia, SHIFT_SAL, dst, count);
    }
}

// A step takes a cycle. Where the multiplication takes four instead of eleven, two steps are no gain: they
// take up the place of another instruction. False, and no code, for other factors.
static bool multiply_by_steps(inst_attr *ia, int dst, int src, uint32_t factor) {
    for (int first : {9, 5, 3}) {
        if (factor % first || (factor != uint32_t(first) && processor_type == PENTIUM_PRO)) continue;
        const uint32_t rest = factor / first;
        const int shift = log2_of_pow2(rest);
        if (shift < 0 && !is_lea_factor(rest)) continue;
        multiply_by_lea(ia, dst, src, first);
        if (shift < 0)
            multiply_by_lea(ia, dst, dst, rest);
        else
            shift_left(ia, dst, dst, shift);
        return true;
    }
    return false;
}

// On processors with a slow imul: sums of two or three shifts. False, and no code, for other factors.
static bool multiply_by_shifts(inst_attr *ia, int reg, int32_t factor) {
    const uint32_t magnitude = factor < 0 ? -uint32_t(factor) : factor;
    const uint32_t shifted = magnitude & ~1u;  // the bit of 1 is the register itself
    const int n_shifts = std::popcount(shifted);
    const bool is_odd = magnitude & 1;
    if (n_shifts > 2 || (!is_odd && n_shifts != 2) || !shifted || factor == INT32_MIN) return false;
    if (std::popcount(ia->curr_int_reg_status.in_use & ANY_REG) + n_shifts > NUMBER_OF_INT_WORK_REG)
        return false;

    const int low = std::countr_zero(shifted), high = 31 - std::countl_zero(shifted);
    const int sum = new_register(ia), other = is_odd && n_shifts == 2 ? new_register(ia) : int{NO_REG};
    gen_move_gr_gr(ia, sum, reg);
    if (other) gen_move_gr_gr(ia, other, reg);
    gen_shift_gr_i4(ia, SHIFT_SAL, reg, low);
    if (n_shifts == 2) gen_shift_gr_i4(ia, SHIFT_SAL, sum, high);
    if (other) gen_alu_gr_gr(ia, gen_add, reg, other), release(ia, other);
    gen_alu_gr_gr(ia, gen_add, reg, sum);
    release(ia, sum);
    if (factor < 0) gen_neg(ia, reg);
    return true;
}

void multiply_by_constant(inst_attr *ia, int dst, int src, int32_t factor) {
    const uint32_t magnitude = factor < 0 ? -uint32_t(factor) : factor;
    if (factor == 0) {
        gen_move_gr_i4(ia, dst, 0);
    } else if (int shift = log2_of_pow2(magnitude); shift >= 0) {
        shift_left(ia, dst, src, shift);
        if (factor < 0 && factor != INT32_MIN) gen_neg(ia, dst);
    } else if (factor < 0 || !multiply_by_steps(ia, dst, src, factor)) {
        if (processor_type != PENTIUM_PRO) {
            gen_move_gr_gr(ia, dst, src);
            if (multiply_by_shifts(ia, dst, factor)) return;
            src = dst;
        }
        gen_imul_gr_gr_i4(ia, dst, src, factor);
    }
}
