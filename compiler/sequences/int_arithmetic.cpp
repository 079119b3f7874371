// Code of 32-bit arithmetic and moves.

#include <bit>
#include <utility>

#include "ir/processor.h"
#include "trace/trace.h"
#include "sequences/linkage.h"
#include "x86/moves.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"
#include "x86/throws.h"

static bool is_commutative(int op) {
    return op == OP_ADD || op == OP_MUL || op == OP_AND || op == OP_OR || op == OP_XOR || op == OP_MAX ||
           op == OP_MIN;
}

static int log2_of_pow2(int32_t v) {
    return v >= 1 && std::has_single_bit(uint32_t(v)) ? std::countr_zero(uint32_t(v)) : -1;
}

// ================ Moves

void gen_move_II(inst_attr *ia, const op_desc &dst, const op_desc &src, bool invalidate) {
    if (is_op_vacant(dst) || is_same_op(dst, src)) return;
    // A source that dies here hands over its register.
    const bool hands_over = invalidate && is_lastuse_oprnd(src);
    bind_result(ia, dst, hands_over ? read_operand(ia, src) : copy_operand(ia, src, dst));
    if (invalidate) invalidate_lastuse_oprnd(ia, src);
}

// ================ Multiplication by a constant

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

static void multiply_by_constant(inst_attr *ia, int reg, int32_t factor) {
    if (factor == 1) return;
    if (factor == 0) {
        gen_move_gr_i4(ia, reg, 0);
    } else if (factor == -1) {
        gen_neg(ia, reg);
    } else if (int shift = log2_of_pow2(factor); shift >= 0) {
        gen_shift_gr_i4(ia, SHIFT_SAL, reg, shift);
    } else if (processor_type == PENTIUM_PRO || !multiply_by_shifts(ia, reg, factor)) {
        gen_imul_gr_i4(ia, reg, factor);
    }
}

// ================ Binary operations but division and shifts

// reg = the greater (GT) or smaller (LT) of both.
static void keep_extreme(inst_attr *ia, int reg, Source *source, int cond) {
    move_to_register(ia, source);
    const int other = source->value;
    if (other == reg) return;
    if (IS_CMOV_SUPPORTED) {
        gen_cmp_gr_gr(ia, reg, other);
        gen_cmovcc(ia, negate_jmp_cond(cond), reg, other);
    } else {
        gen_move_reg_cond(ia, reg, other, cond, reg, other);
    }
}

static void apply(inst_attr *ia, int subop, int reg, Source *source) {
    switch (subop) {
        case OP_ADD:
            emit_alu(ia, gen_add, reg, source);
            break;
        case OP_SUB:
            emit_alu(ia, gen_sub, reg, source);
            break;
        case OP_AND:
            emit_alu(ia, gen_and, reg, source);
            break;
        case OP_OR:
            emit_alu(ia, gen_or, reg, source);
            break;
        case OP_XOR:
            emit_alu(ia, gen_xor, reg, source);
            break;
        case OP_MAX:
            keep_extreme(ia, reg, source, JMP_GT);
            break;
        case OP_MIN:
            keep_extreme(ia, reg, source, JMP_LT);
            break;
        case OP_MUL:
            if (source->form == Source::CONSTANT) {
                multiply_by_constant(ia, reg, source->value);
            } else if (source->form == Source::MEMORY) {
                memop &m = source->memory;
                memop_local_offset(ia, &m);
                gen_imul_gr_xmm(ia, reg, m.breg, m.ireg, m.scale, m.offset, m.mem_class);
            } else {
                gen_imul_gr_gr(ia, reg, source->value);
            }
            break;
        default:
            jit_assert(!"binary operation of ints");
    }
}

static bool takes_register(int subop) { return subop == OP_MAX || subop == OP_MIN; }

// Whether the operand is in the register that the result has wherever blocks of the loop meet.
static bool lies_at_home(const inst_attr *ia, const op_desc &op, const op_desc &result) {
    const int reg = query_int_oprnd(ia, op);
    return reg >= 0 && is_op_local(result) && reg == query_init_int_oprnd(ia, result);
}

static void gen_plain_op2(inst_attr *ia, int subop, const op_desc &dst, op_desc src1, op_desc src2,
                          cattr **slot) {
    // The second source may stay where it is; the first becomes the result.
    const bool first_is_folded = memop_is_used(ia, src1, slot);
    const bool better_exchanged =
        is_op_immediate(src1) || first_is_folded ||
        (!is_same_op(src1, dst) &&
         (is_same_op(src2, dst) || (is_lastuse_oprnd(src2) && lies_at_home(ia, src2, dst))));
    if (is_commutative(subop) && better_exchanged && !is_op_immediate(src2) && !memop_is_used(ia, src2, slot))
        std::swap(src1, src2);

    int reg = NO_REG;
    if (memop_is_used(ia, src1, slot)) reg = read_source(ia, src1, slot);
    Source source = take_source(ia, src2, slot);
    // An address must not wait for a register that the result may share with it.
    if (source.form == Source::MEMORY && takes_register(subop)) move_to_register(ia, &source);
    if (!reg) reg = change_operand(ia, src1, dst);
    apply(ia, subop, reg, &source);
    release_source(ia, &source, reg);
    bind_result(ia, dst, reg);
    end_last_use(ia, src1, dst);
    end_last_use(ia, src2, dst);
}

// ================ Shifts

static int shift_of(int subop) {
    return subop == OP_SHL ? SHIFT_SAL : subop == OP_SHR ? SHIFT_SAR : SHIFT_SHR;
}

static void gen_shift_II(inst_attr *ia, int subop, const op_desc &dst, const op_desc &value,
                         const op_desc &count, cattr **slot) {
    int reg;
    if (is_op_immediate(count)) {
        reg = change_source(ia, value, dst, slot);
        gen_shift_gr_i4(ia, shift_of(subop), reg, get_int_immval(count) & 31);
    } else {
        constexpr uint32_t NOT_ECX = ANY_REG & ~RM_ECX;
        const int cl = read_source(ia, count, slot, RM_ECX);
        const bool needs_copy =
            (is_same_op(value, count) || is_same_op(count, dst)) && !memop_is_used(ia, value, slot);
        reg = needs_copy ? copy_operand(ia, value, VACANT_OP, NOT_ECX)
                         : change_source(ia, value, dst, slot, NOT_ECX);
        gen_shift_cl(ia, shift_of(subop), reg);
        release(ia, cl);
    }
    bind_result(ia, dst, reg);
    end_last_use(ia, value, dst);
    end_last_use(ia, count, dst);
}

// ================ Division

// Quotients are rounded towards 0: a negative dividend gets 2^shift - 1 added before it is shifted. Answers
// the register with what was added.
static int add_bias(inst_attr *ia, int reg, int shift) {
    const int bias = new_register(ia);
    gen_move_gr_gr(ia, bias, reg);
    if (shift > 1) gen_shift_gr_i4(ia, SHIFT_SAR, bias, 31);
    gen_shift_gr_i4(ia, SHIFT_SHR, bias, 32 - shift);
    gen_alu_gr_gr(ia, gen_add, reg, bias);
    return bias;
}

static void divide_by_pow2(inst_attr *ia, int subop, int reg, int shift, bool is_natural) {
    const int bias = is_natural || shift == 0 ? int{NO_REG} : add_bias(ia, reg, shift);
    if (subop == OP_DIV) {
        gen_shift_gr_i4(ia, SHIFT_SAR, reg, shift);
    } else {
        gen_alu_gr_i4(ia, gen_and, reg, (1u << shift) - 1);
        if (bias) gen_alu_gr_gr(ia, gen_sub, reg, bias);
    }
    if (bias) release(ia, bias);
}

// idiv traps for a divisor of 0 and for the smallest int by -1. The runtime tells the cases by the divisor's
// register, which is neither eax nor edx, and by the sign extension in edx.
static void divide(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
                   cattr **slot, bool is_natural) {
    constexpr uint32_t DIVISORS = ANY_REG & ~(RM_EAX | RM_EDX);
    const int divisor = is_op_immediate(src2) ? load_constant(ia, get_int_immval(src2), DIVISORS)
                                              : read_source(ia, src2, slot, DIVISORS);
    const int eax = is_same_op(src1, src2) ? copy_operand(ia, src1, VACANT_OP, RM_EAX)
                                           : change_source(ia, src1, VACANT_OP, slot, RM_EAX);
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

static void gen_divrem_II(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1,
                          const op_desc &src2, cattr **slot) {
    const bool is_natural = (*slot)->attr & CATTR_NOT_NEGATIVE;
    const int shift = is_op_immediate(src2) ? log2_of_pow2(get_int_immval(src2)) : -1;
    if (is_op_immediate(src2) && get_int_immval(src2) == 0) {
        gen_throw_if(ia, JMP_UNCOND, EXC_ARITHMETIC);
    } else if (shift >= 0) {
        const int reg = change_source(ia, src1, dst, slot);
        divide_by_pow2(ia, subop, reg, shift, is_natural);
        bind_result(ia, dst, reg);
    } else {
        divide(ia, subop, dst, src1, src2, slot, is_natural);
    }
    end_last_use(ia, src1, dst);
    end_last_use(ia, src2, dst);
}

void gen_iop2(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
              cattr **slot) {
    switch (subop) {
        case OP_SHL:
        case OP_SHR:
        case OP_USHR:
            gen_shift_II(ia, subop, dst, src1, src2, slot);
            break;
        case OP_DIV:
        case OP_REM:
            gen_divrem_II(ia, subop, dst, src1, src2, slot);
            break;
        default:
            gen_plain_op2(ia, subop, dst, src1, src2, slot);
    }
}

// ================ Unary operations

static void gen_abs(inst_attr *ia, int reg) {
    const int sign = new_register(ia);
    gen_move_gr_gr(ia, sign, reg);
    gen_shift_gr_i4(ia, SHIFT_SAR, sign, 31);
    gen_alu_gr_gr(ia, gen_xor, reg, sign);
    gen_alu_gr_gr(ia, gen_sub, reg, sign);
    release(ia, sign);
}

static void narrow_signed(inst_attr *ia, int reg, int size) {
    if (processor_type == PENTIUM_PRO && (size == SZ_WORD || reg_mask(reg) & BYTE_REGS)) {
        gen_movsx_gr_gr(ia, reg, reg, size);
    } else {
        gen_shift_gr_i4(ia, SHIFT_SAL, reg, 32 - 8 * size);
        gen_shift_gr_i4(ia, SHIFT_SAR, reg, 32 - 8 * size);
    }
}

static void apply1(inst_attr *ia, int subop, int reg) {
    switch (subop) {
        case OP_NEG:
            gen_neg(ia, reg);
            break;
        case OP_I2B:
            narrow_signed(ia, reg, SZ_BYTE);
            break;
        case OP_I2S:
            narrow_signed(ia, reg, SZ_WORD);
            break;
        case OP_I2C:
            gen_alu_gr_i4(ia, gen_and, reg, 0xFFFF);
            break;
        case OP_I2UB:
            gen_alu_gr_i4(ia, gen_and, reg, 0xFF);
            break;
        case OP_ABS:
            gen_abs(ia, reg);
            break;
        case OP_BOOLNOT:
            gen_alu_gr_i4(ia, gen_xor, reg, 1);
            break;
        case OP_NOT:  // 1 for 0, else 0: reg - 1 borrows
            gen_cmp_gr_i4(ia, reg, 1);
            gen_alu_gr_gr(ia, gen_sbb, reg, reg);
            gen_neg(ia, reg);
            break;
        case OP_I2Z:  // 0 for 0, else 1: 0 - reg borrows
            gen_neg(ia, reg);
            gen_alu_gr_gr(ia, gen_sbb, reg, reg);
            gen_neg(ia, reg);
            break;
        default:
            jit_assert(!"operation of one int");
    }
}

void gen_iop1(inst_attr *ia, int subop, cattr **slot, cattr **, const op_desc &dst, const op_desc &src) {
    const int reg = change_source(ia, src, dst, slot);
    apply1(ia, subop, reg);
    bind_result(ia, dst, reg);
    end_last_use(ia, src, dst);
}

void gen_pindown(inst_attr *ia, const op_desc &dst, const op_desc &src) {
    const int reg = read_operand(ia, src);
    gen_move_local_ireg(ia, dst.value, reg_to_ireg(reg));
    release(ia, reg);
    end_last_use(ia, src, dst);
}
