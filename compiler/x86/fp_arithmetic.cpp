// Float and double arithmetic, and moves between floating-point locals.

#include "regs/regs.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/fp_operands.h"
#include "x86/x86.h"

// ================ Moves. The store of a float rounds a double.

int gen_fmove(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot) {
    if (is_same_op(dst, src) || memop_will_be_used(ia, dst, slot)) return 0;
    const int top = get_fp_src_oprnd(ia, src, slot);
    gen_set_fp_result(ia, dst, top, is_op_double(dst) || is_op_float(src));
    invalidate_lastuse_oprnd(ia, src);
    return 0;
}

// ================ Two operands

namespace {

struct ArithmeticOp {
    int subop;
    int (*with_register)(inst_attr *ia, int reg_1, int reg_2, bool pop);
    int (*with_memory)(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
};
constexpr ArithmeticOp arithmetic_ops[] = {
    {OP_ADD, gen_fadd_fr_fr, gen_fadd_fr_mm},
    {OP_SUB, gen_fsub_fr_fr, gen_fsub_fr_mm},
    {OP_MUL, gen_fmul_fr_fr, gen_fmul_fr_mm},
    {OP_DIV, gen_fdiv_fr_fr, gen_fdiv_fr_mm},
};

// top op= operand
void combine(inst_attr *ia, const ArithmeticOp &f, int top, const op_desc &op, cattr **slot) {
    if (op.kind == OP_KIND_CONST_TABLE) {
        const int constant = get_wt_fp_oprnd(ia, op);
        f.with_register(ia, top, constant, true);
        return _free_fp_reg(ia, constant);
    }
    memop m;
    memop_from_operand(ia, &m, op, slot);
    if (is_opm_register(m)) {
        f.with_register(ia, top, m.reg, false);
    } else {
        memop_local_offset(ia, &m);
        f.with_memory(ia, top, m.breg, m.ireg, m.scale, m.offset, m.size);
    }
    memop_release(ia, 0, &m);
    memop_invalidate_sources(ia, op, VACANT_OP, &m);
}

// ST(0) = the remainder of ST(0) by ST(1). Each round takes up to 63 bits off the quotient.
void divide_for_remainder(inst_attr *ia, int top, int divisor) {
    constexpr int C2 = 0x0400;  // in ax: not done
    const int status = _alloc_int_reg(ia, RM_EAX);
    {
        UnscheduledCode here(ia);
        const auto again = reinterpret_cast<uintptr_t>(ia->CP);
        gen_fprem(ia, divisor, top);
        gen_fnstsw_ax(ia);
        _gen_test_gr_i4(ia, EAX, C2);
        _gen_jcc(ia, JMP_NE, again, 1);
    }
    _free_int_reg(ia, status);
}

// Their results are exact, those of the other operations only for doubles.
void gen_remainder(inst_attr *ia, const op_desc &dst, const op_desc &src1, const op_desc &src2,
                   cattr **slot) {
    const int divisor = get_fp_src_oprnd(ia, src2, slot), top = get_fp_src_oprnd(ia, src1, slot);
    divide_for_remainder(ia, top, divisor);
    gen_fmove_fr_fr(ia, divisor, top, true);
    _free_fp_reg(ia, top);
    gen_set_fp_result(ia, dst, divisor, true);
}

void gen_power(inst_attr *ia, const op_desc &dst, const op_desc &base, const op_desc &exponent,
               cattr **slot) {
    const int result = get_fp_src_oprnd(ia, base, slot), top = get_fp_src_oprnd(ia, exponent, slot);
    gen_call_runtime(ia, ofs_powerof);
    _free_fp_reg(ia, top);
    gen_set_fp_result(ia, dst, result, is_op_double(dst));
}

void gen_arithmetic(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
                    cattr **slot) {
    for (const ArithmeticOp &f : arithmetic_ops) {
        if (f.subop != subop) continue;
        const int top = get_fp_src_oprnd(ia, src1, slot);
        combine(ia, f, top, src2, slot);
        return gen_set_fp_result(ia, dst, top, is_op_double(dst));
    }
    jit_assert(0);
}

}  // namespace

int gen_fop2(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
             cattr **slot) {
    if (subop == OP_REM)
        gen_remainder(ia, dst, src1, src2, slot);
    else if (subop == OP_POW)
        gen_power(ia, dst, src1, src2, slot);
    else
        gen_arithmetic(ia, subop, dst, src1, src2, slot);
    if (!is_same_op(src1, dst)) invalidate_lastuse_oprnd(ia, src1);
    if (!is_same_op(src2, dst)) invalidate_lastuse_oprnd(ia, src2);
    return 0;
}

// ================ One operand

// What the unit computes must agree with the interpreter to the last bit; so the functions are the library's.
static void apply(inst_attr *ia, int subop, int top) {
    switch (subop) {
        case OP_NEG:
            gen_fchs(ia, top);
            return;
        case OP_ABS:
            gen_fabs(ia, top);
            return;
        case OP_SQRT:
            gen_fsqrt(ia, top);
            return;
        case OP_RINT:
            gen_frndint(ia, top);
            return;
        case OP_SIN:
            gen_call_rel32(ia, reinterpret_cast<uintptr_t>(sineof));
            return;
        case OP_COS:
            gen_call_rel32(ia, reinterpret_cast<uintptr_t>(cosineof));
            return;
        case OP_TAN:
            gen_call_rel32(ia, reinterpret_cast<uintptr_t>(tangentof));
            return;
        case OP_EXP:
            gen_call_runtime(ia, ofs_expof);
            return;
        case OP_LOG:
            gen_call_runtime(ia, ofs_logof);
            return;
        default:
            jit_assert(0);
    }
}

void gen_fop1(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src, cattr **slot) {
    const int top = get_fp_src_oprnd(ia, src, slot);
    apply(ia, subop, top);
    gen_set_fp_result(ia, dst, top, is_op_double(dst) || subop == OP_NEG || subop == OP_ABS);
    if (!is_same_op(src, dst)) invalidate_lastuse_oprnd(ia, src);
}
