// Float and double arithmetic, and moves between floating-point locals.

#include <cmath>
#include <cstring>

#include "memory/pool.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/fp_operands.h"
#include "sequences/joined.h"
#include "sequences/sequences.h"
#include "x86/data_table.h"
#include "x86/moves.h"

// A double takes the place of its float, too.
static bool is_overwritten(inst_attr *ia, const op_desc &src, const op_desc &dst, cattr **slot) {
    return is_op_local(src) && is_op_local(dst) && src.value == dst.value && !memop_is_used(ia, src, slot);
}

// What the result overwrites dies here, too. `old` has room for its mark.
static op_desc dying_if_overwritten(inst_attr *ia, op_desc src, const op_desc &dst, dunit *old,
                                    cattr **slot) {
    if (!is_overwritten(ia, src, dst, slot)) return src;
    *old = *src.origin;
    old->u.tag |= TAG_LASTUSE;
    src.origin = old;
    return src;
}

// ================ Moves. The store of a float rounds a double.

// What dies in a register on the x87 stack becomes the destination where it is.
static bool rename_value(inst_attr *ia, const op_desc &dst, const op_desc &src) {
    const int position = dying_fp_oprnd(ia, src);
    if (position < 0 || !is_op_local(dst) || is_cached_fp_oprnd(ia, dst)) return false;
    if (Is_intry_bbattr(ia->BB_tbl[ia->current_bb])) return false;
    make_bare_fp_reg(ia, position);
    forget_overlapped_fp_values(ia, dst);
    _assoc_fp_oprnd(ia, dst, position);
    return true;
}

// The top is copied into the register that the destination has.
static bool copy_top(inst_attr *ia, const op_desc &dst, const op_desc &src) {
    const int position = query_cached_fp_oprnd(ia, dst);
    if (position < 0 || !is_op_local(src) || !is_fp_top_oprnd(ia, src)) return false;
    if (Is_intry_bbattr(ia->BB_tbl[ia->current_bb])) return false;
    forget_overlapped_fp_values(ia, dst);
    gen_fmove_fr_fr(ia, position, ia->hw_fp_stack_top - 1, false);
    define_fp_value(ia, position);
    invalidate_lastuse_oprnd(ia, src);
    drop_dead_fp_values(ia);
    return true;
}

void gen_fmove(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot) {
    if (is_same_op(dst, src) || memop_will_be_used(ia, dst, slot)) return;
    const bool is_exact = is_op_double(dst) || is_op_float(src) || is_rounded_by_store(ia, slot);
    dunit old;
    const op_desc value = dying_if_overwritten(ia, src, dst, &old, slot);
    if (is_exact && rename_value(ia, dst, value)) return;
    if (is_exact && dying_fp_oprnd(ia, value) < 0 && copy_top(ia, dst, value)) return;
    const int top = get_fp_src_oprnd(ia, value, slot);
    invalidate_lastuse_oprnd(ia, value);
    gen_set_fp_result(ia, dst, top, is_exact);
}

// ================ Two operands

namespace {

struct ArithmeticOp {
    int subop;
    int exchanged;  // the same with its operands exchanged
    int (*with_register)(inst_attr *ia, int reg_1, int reg_2, bool pop);
    int (*with_memory)(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
};
constexpr ArithmeticOp arithmetic_ops[] = {
    {OP_ADD, OP_ADD, gen_fadd_fr_fr, gen_fadd_fr_mm},    {OP_SUB, OP_SUBR, gen_fsub_fr_fr, gen_fsub_fr_mm},
    {OP_SUBR, OP_SUB, gen_fsubr_fr_fr, gen_fsubr_fr_mm}, {OP_MUL, OP_MUL, gen_fmul_fr_fr, gen_fmul_fr_mm},
    {OP_DIV, OP_DIVR, gen_fdiv_fr_fr, gen_fdiv_fr_mm},   {OP_DIVR, OP_DIV, gen_fdivr_fr_fr, gen_fdivr_fr_mm},
};
const ArithmeticOp &arithmetic_op(int subop) {
    for (const ArithmeticOp &f : arithmetic_ops)
        if (f.subop == subop) return f;
    jit_assert(0);
}

// The constant whose product is the quotient by `divisor`, to the last bit; vacant when there is none.
op_desc exact_reciprocal(const inst_attr *ia, const op_desc &divisor) {
    if (!is_op_immediate(divisor)) return VACANT_OP;
    double value = 0;
    float single = 0;
    std::memcpy(is_op_double(divisor) ? static_cast<void *>(&value) : &single, fp_constant(divisor),
                is_op_double(divisor) ? sizeof value : sizeof single);
    if (!is_op_double(divisor)) value = single;
    int exponent;
    if (std::fabs(std::frexp(value, &exponent)) != 0.5 || std::abs(exponent) > 100) return VACANT_OP;
    auto *reciprocal = wmem_new<double>(ia->minfo->wsid);
    *reciprocal = 1 / value;
    return {OP_KIND_CONST_TABLE, OP_TYPE_DOUBLE, 0, reinterpret_cast<intptr_t>(reciprocal), nullptr};
}

// top op= operand
void combine(inst_attr *ia, const ArithmeticOp &f, int top, const op_desc &op, cattr **slot) {
    if (f.subop == OP_DIV)
        if (const op_desc factor = exact_reciprocal(ia, op); !is_op_vacant(factor))
            return combine(ia, arithmetic_op(OP_MUL), top, factor, slot);
    if (const op_desc copied = folded_copy(ia, op, slot); !is_op_vacant(copied)) {
        combine(ia, f, top, copied, slot);
        return invalidate_lastuse_oprnd(ia, copied);
    }
    if (op.kind == OP_KIND_CONST_TABLE) {
        const int size = is_op_double(op) ? SZ_QWORD : SZ_DWORD;
        UnscheduledCode here(ia);
        f.with_memory(ia, top, ADDRESS_PATCHED_LATER, 0, 0, 0, size);
        return add_datatable_entry(ia, ia->CP, reinterpret_cast<const void *>(op.value), size);
    }
    memop m;
    memop_from_operand(ia, &m, op, slot);
    if (is_opm_register(m)) {
        f.with_register(ia, top, m.reg, false);
    } else {
        memop_local_offset(ia, &m);
        f.with_memory(ia, top, m.breg, m.ireg, m.scale, m.offset, m.size);
    }
    memop_release(ia, &m);
}

bool must_be_in_range(const inst_attr *ia, cattr **slot) {
    return (*slot)->quadruple.quad_flags2 & QF2_WITHIN_RANGE && !is_rounded_by_store(ia, slot);
}

// dst op= operand where dst lies on the stack: the sum of a loop.
bool accumulate(inst_attr *ia, const ArithmeticOp &f, const op_desc &dst, const op_desc &op, cattr **slot) {
    const int position = query_fp_oprnd(ia, dst);
    if (position < 0 || Is_intry_bbattr(ia->BB_tbl[ia->current_bb])) return false;
    // Other floats are better left in memory, where they are rounded, for the next operation.
    if (!is_op_double(dst) && (position >= ia->N_FP_CACHE_REG || !is_fp_top_oprnd(ia, dst))) return false;
    const bool in_range = must_be_in_range(ia, slot);
    if (in_range && !is_fp_top_oprnd(ia, dst)) return false;
    if (is_fp_top_oprnd(ia, dst)) {
        const int top = _get_rd_fp_oprnd(ia, dst);
        combine(ia, f, top, op, slot);
        if (in_range) gen_keep_in_range(ia, top);
        const bool is_exact = is_op_double(dst) || is_rounded_by_store(ia, slot);
        if (!is_exact) {  // rounded through its home
            gen_move_local_freg(ia, dst.value, top, false, true);
            gen_move_freg_local(ia, top, dst.value, false);
        }
        _assoc_fp_oprnd(ia, dst, top, !is_exact);
    } else {
        const int value = get_fp_src_oprnd(ia, op, slot);
        f.with_register(ia, position, value, true);
        _assoc_fp_oprnd(ia, dst, value);
    }
    return true;
}

// The value, on top: in a new register, or where an operand has died.
int compute(inst_attr *ia, const ArithmeticOp &f, const op_desc &src1, const op_desc &src2, cattr **slot) {
    const bool second_dies_on_top = dying_fp_oprnd(ia, src2) >= 0 && is_fp_top_oprnd(ia, src2);
    const op_desc &upper = second_dies_on_top ? src2 : src1, &other = second_dies_on_top ? src1 : src2;
    const ArithmeticOp &g = second_dies_on_top ? arithmetic_op(f.exchanged) : f;
    if (is_same_op(src1, src2)) {
        const int top = get_loaded_fp_oprnd(ia, dying_fp_oprnd(ia, src1) >= 0 ? src1 : src2);
        f.with_register(ia, top, top, false);
        return top;
    }
    const int top = get_fp_src_oprnd(ia, upper, slot), below = dying_fp_oprnd(ia, other);
    if (below < 0 || below != top - 1) {
        combine(ia, g, top, other, slot);
        return top;
    }
    make_bare_fp_reg(ia, below);
    arithmetic_op(g.exchanged).with_register(ia, below, top, true);
    _free_fp_reg(ia, top);
    return below;
}

// One operand is the top, the other dies below it: the result takes the place of that one. Who reads it at
// once wants it on top.
bool compute_below(inst_attr *ia, const ArithmeticOp &f, const op_desc &dst, const op_desc &src1,
                   const op_desc &src2, cattr **slot) {
    if (!is_op_local(dst) || !is_op_double(dst)) return false;
    if (is_same_op(src1, src2) || memop_is_used(ia, src1, slot) || memop_is_used(ia, src2, slot))
        return false;
    if (Is_intry_bbattr(ia->BB_tbl[ia->current_bb]) || must_be_in_range(ia, slot)) return false;
    const bool second_on_top = is_fp_top_oprnd(ia, src2);
    const op_desc &upper = second_on_top ? src2 : src1, &other = second_on_top ? src1 : src2;
    const bool overwrites = is_same_op(upper, dst);
    if (is_cached_fp_oprnd(ia, dst) && !overwrites) return false;
    const int top = ia->hw_fp_stack_top - 1, below = dying_fp_oprnd(ia, other);
    const bool pops = overwrites || dying_fp_oprnd(ia, upper) >= 0, becomes_top = pops && below == top - 1;
    if (below < 0 || !is_fp_top_oprnd(ia, upper) || (!becomes_top && is_read_soon(ia, slot))) return false;
    make_bare_fp_reg(ia, below);
    if (pops) make_bare_fp_reg(ia, top);
    (second_on_top ? f : arithmetic_op(f.exchanged)).with_register(ia, below, top, pops);
    if (pops) _free_fp_reg(ia, top);
    forget_overlapped_fp_values(ia, dst);
    _assoc_fp_oprnd(ia, dst, below);
    drop_dead_fp_values(ia);
    return true;
}

void gen_arithmetic(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
                    cattr **slot) {
    const ArithmeticOp &f = arithmetic_op(subop);
    if (compute_below(ia, f, dst, src1, src2, slot)) return;
    const auto is_sum = [&](const op_desc &src) { return is_overwritten(ia, src, dst, slot); };
    if (is_sum(src1) && accumulate(ia, f, dst, src2, slot)) return;
    if (is_sum(src2) && accumulate(ia, arithmetic_op(f.exchanged), dst, src1, slot)) return;
    dunit old;
    const auto dying = [&](const op_desc &src) {
        return is_same_op(src1, src2) ? src : dying_if_overwritten(ia, src, dst, &old, slot);
    };
    const int top = compute(ia, f, dying(src1), dying(src2), slot);
    invalidate_lastuse_oprnd(ia, src1);
    invalidate_lastuse_oprnd(ia, src2);
    if (must_be_in_range(ia, slot)) gen_keep_in_range(ia, top);
    gen_set_fp_result(ia, dst, top, is_op_double(dst) || is_rounded_by_store(ia, slot));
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

}  // namespace

void gen_fop2(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
              cattr **slot) {
    if (subop == OP_REM) {
        const FpPair p = get_fp_src_oprnds(ia, src2, src1, slot);
        divide_for_remainder(ia, p.top, p.below);
        gen_fmove_fr_fr(ia, p.below, p.top, true);
        _free_fp_reg(ia, p.top);
        gen_set_fp_result(ia, dst, p.below, true);
    } else if (subop == OP_POW) {
        const FpPair p = get_fp_src_oprnds(ia, src1, src2, slot);
        gen_call_runtime(ia, ofs_powerof);
        _free_fp_reg(ia, p.top);
        gen_set_fp_result(ia, dst, p.below, is_op_double(dst));
    } else {
        gen_arithmetic(ia, subop, dst, src1, src2, slot);
    }
    invalidate_lastuse_oprnd(ia, src1);
    invalidate_lastuse_oprnd(ia, src2);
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
        case OP_ROUND:
            return gen_keep_in_range(ia, top);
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
    // What lies in memory alone has the range of its type already.
    if (subop == OP_ROUND && is_same_op(src, dst) && !is_cached_fp_oprnd(ia, src)) return;
    dunit old;
    const int top = get_fp_src_oprnd(ia, dying_if_overwritten(ia, src, dst, &old, slot), slot);
    apply(ia, subop, top);
    invalidate_lastuse_oprnd(ia, src);
    const bool is_exact = subop == OP_NEG || subop == OP_ABS || is_op_double(dst);
    gen_set_fp_result(ia, dst, top, is_exact);
}
