// Code of 32-bit arithmetic and moves.

#include <utility>

#include "ir/processor.h"
#include "trace/trace.h"
#include "sequences/int_arithmetic.h"
#include "x86/moves.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"

static bool is_commutative(int op) {
    return op == OP_ADD || op == OP_MUL || op == OP_AND || op == OP_OR || op == OP_XOR || op == OP_MAX ||
           op == OP_MIN;
}

// ================ Moves

void gen_move_II(inst_attr *ia, const op_desc &dst, const op_desc &src, bool invalidate) {
    if (is_op_vacant(dst) || is_same_op(dst, src)) return;
    // A source that dies here hands over its register.
    const bool hands_over = invalidate && is_lastuse_oprnd(src);
    bind_result(ia, dst, hands_over ? read_operand(ia, src) : copy_operand(ia, src, dst));
    if (invalidate) invalidate_lastuse_oprnd(ia, src);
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
                multiply_by_constant(ia, reg, reg, source->value);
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

// Sums, products and shifts need no copy of a source that lives on in its register.
static bool is_kept(inst_attr *ia, const op_desc &src, const op_desc &dst, cattr **slot) {
    return !is_same_op(src, dst) && !is_lastuse_oprnd(src) && query_int_oprnd(ia, src) >= 0 &&
           !memop_is_used(ia, src, slot);
}

// Whether the result does best where this source dies: there it is wherever blocks of the loop meet, or the
// other source lives on and would have to be copied.
static bool hands_over(inst_attr *ia, int subop, const op_desc &src, const op_desc &other,
                       const op_desc &result, cattr **slot) {
    const int reg = query_int_oprnd(ia, src), home = query_init_int_oprnd(ia, result);
    return reg >= 0 && is_lastuse_oprnd(src) &&
           (home >= 0 ? reg == home : subop != OP_ADD && is_kept(ia, other, result, slot));
}

static bool computes_beside(int subop, const Source &source) {
    return subop == OP_ADD ? source.form != Source::MEMORY
                           : (subop == OP_SUB || subop == OP_MUL) && source.form == Source::CONSTANT;
}

static int compute_beside(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1,
                          const Source &source) {
    const int kept = read_operand(ia, src1), reg = result_register(ia, dst);
    if (subop == OP_MUL)
        multiply_by_constant(ia, reg, kept, source.value);
    else if (source.form == Source::REGISTER)
        gen_lea_gr_mm(ia, reg, kept, source.value, 1, 0);
    else
        gen_lea_gr_mm(ia, reg, kept, 0, 0, subop == OP_SUB ? -uint32_t(source.value) : source.value);
    release(ia, kept);
    return reg;
}

// A byte or short that is masked needs no sign, and no mask that keeps all its bits.
static int load_masked(inst_attr *ia, const op_desc &src, int32_t mask, cattr **slot) {
    memop m;
    memop_from_operand(ia, &m, src, slot);
    const uint32_t bits = m.size < SZ_DWORD ? (1u << (8 * m.size)) - 1 : UINT32_MAX;
    if (!(mask & ~bits)) m.is_signed = false;
    const int reg = memop_to_registers(ia, &m, ANY_REG);
    if (uint32_t(mask) != bits) gen_alu_gr_i4(ia, gen_and, reg, mask);
    return reg;
}

// The first source becomes the result; the second may stay where it is.
static bool better_exchanged(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1,
                             const op_desc &src2, cattr **slot) {
    if (is_op_immediate(src2)) return false;
    if (memop_is_used(ia, src2, slot)) return is_kept(ia, src1, dst, slot);  // loading needs no copy
    if (is_op_immediate(src1) || memop_is_used(ia, src1, slot)) return true;
    return !is_same_op(src1, dst) && (is_same_op(src2, dst) || hands_over(ia, subop, src2, src1, dst, slot));
}

static void gen_plain_op2(inst_attr *ia, int subop, const op_desc &dst, op_desc src1, op_desc src2,
                          cattr **slot) {
    if (is_commutative(subop) && better_exchanged(ia, subop, dst, src1, src2, slot)) std::swap(src1, src2);

    int reg = NO_REG;
    if (memop_is_used(ia, src1, slot)) {
        if (subop == OP_AND && is_op_immediate(src2))
            return bind_result(ia, dst, load_masked(ia, src1, get_int_immval(src2), slot));
        reg = read_source(ia, src1, slot);
    }
    Source source = take_source(ia, src2, slot);
    // An address must not wait for a register that the result may share with it.
    if (source.form == Source::MEMORY && takes_register(subop)) move_to_register(ia, &source);
    if (!reg && computes_beside(subop, source) && is_kept(ia, src1, dst, slot)) {
        reg = compute_beside(ia, subop, dst, src1, source);
    } else {
        if (!reg) reg = change_operand(ia, src1, dst);
        apply(ia, subop, reg, &source);
    }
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
    if (is_op_immediate(count) && subop == OP_SHL && is_kept(ia, value, dst, slot)) {
        const int kept = read_operand(ia, value);
        reg = result_register(ia, dst);
        shift_left(ia, reg, kept, get_int_immval(count) & 31);
        release(ia, kept);
    } else if (is_op_immediate(count)) {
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

// What lies in memory is cut as it is loaded. False, and nothing changed: it has fewer bits than that.
static bool cut_load(memop *m, int subop) {
    const bool to_byte = subop == OP_I2B || subop == OP_I2UB, to_word = subop == OP_I2S || subop == OP_I2C;
    if (!(to_byte || (to_word && m->size >= SZ_WORD))) return false;
    m->size = to_byte ? SZ_BYTE : SZ_WORD;
    m->is_signed = subop == OP_I2B || subop == OP_I2S;
    return true;
}

void gen_iop1(inst_attr *ia, int subop, cattr **slot, const op_desc &dst, const op_desc &src) {
    memop m;
    const bool is_loaded = memop_from_operand(ia, &m, src, slot), is_done = is_loaded && cut_load(&m, subop);
    const int reg = is_loaded ? memop_to_registers(ia, &m, ANY_REG) : change_operand(ia, src, dst);
    if (!is_done) apply1(ia, subop, reg);
    bind_result(ia, dst, reg);
    end_last_use(ia, src, dst);
}

void gen_pindown(inst_attr *ia, const op_desc &dst, const op_desc &src) {
    const int reg = read_operand(ia, src);
    gen_move_local_ireg(ia, dst.value, reg_to_ireg(reg));
    release(ia, reg);
    end_last_use(ia, src, dst);
}
