// Compares of floats and doubles.
//
// A compare answers -1, 0 or 1; with an operand that is no number -1 when `unordered` is JMP_LT, 1 when it is
// JMP_GT. The processor's flags are those of an unsigned compare, all set for such an operand: then "below"
// is true and "above" false. So the first operand goes on top for JMP_LT, where "below" means -1, and the
// second one for JMP_GT, where "below" means 1.

#include "ir/processor.h"
#include "regs/regs.h"
#include "trace/trace.h"
#include "sequences/fp_operands.h"
#include "sequences/sequences.h"

namespace {

bool second_on_top(int unordered) { return unordered == JMP_GT; }

void release(inst_attr *ia, const FpPair &p) {
    _free_fp_reg(ia, p.top);
    _free_fp_reg(ia, p.below);
}

// Pops both into the status word.
void compare_and_pop(inst_attr *ia, const FpPair &p) {
    gen_fcompp(ia, p.below, p.top);
    gen_fnstsw_ax(ia);
    release(ia, p);
}

// Sets the flags.
void compare_for_order(inst_attr *ia, const FpPair &p) {
    if (IS_CMOV_SUPPORTED) {
        UnscheduledCode here(ia);
        _gen_fcomipp_fr(ia, FPR1, FPR0);
        return release(ia, p);
    }
    const int status = _alloc_int_reg(ia, RM_EAX);
    compare_and_pop(ia, p);
    UnscheduledCode here(ia);
    _gen_sahf(ia);
    _free_int_reg(ia, status);
}

// Equal operands: C3 alone is set.
void compare_for_equality(inst_attr *ia, const FpPair &p) {
    constexpr int CONDITION = 0x4500, C3 = 0x4000;
    const int status = _alloc_int_reg(ia, RM_EAX);
    compare_and_pop(ia, p);
    gen_alu_gr_i4(ia, gen_and, EAX, CONDITION);
    gen_cmp_gr_i4(ia, EAX, C3);
    _free_int_reg(ia, status);
}

FpPair load_both(inst_attr *ia, int unordered, const op_desc &src1, const op_desc &src2, cattr **slot) {
    return second_on_top(unordered) ? get_fp_src_oprnds(ia, src1, src2, slot)
                                    : get_fp_src_oprnds(ia, src2, src1, slot);
}

}  // namespace

int gen_fcmp2_jmp(inst_attr *ia, int unordered, int kind, const op_desc &src1, const op_desc &src2,
                  cattr **slot) {
    const FpPair p = load_both(ia, unordered, src1, src2, slot);
    const bool for_equality = kind == JMP_EQ || kind == JMP_NE;
    for_equality ? compare_for_equality(ia, p) : compare_for_order(ia, p);
    invalidate_lastuse_oprnd(ia, src1);  // keeps the flags
    invalidate_lastuse_oprnd(ia, src2);
    const bool exchanged = second_on_top(unordered);
    switch (kind) {
        case JMP_LT:
            return exchanged ? JMP_AB : JMP_B;
        case JMP_GE:
            return exchanged ? JMP_BE : JMP_AE;
        case JMP_LE:
            return exchanged ? JMP_AE : JMP_BE;
        case JMP_GT:
            return exchanged ? JMP_B : JMP_AB;
        default:
            jit_assert(for_equality);
            return kind;
    }
}

void gen_fcmp2(inst_attr *ia, int unordered, const op_desc &dst, const op_desc &src1, const op_desc &src2,
               cattr **slot) {
    if (!is_op_vacant(dst)) {
        const FpPair p = load_both(ia, unordered, src1, src2, slot);
        const int result = _set_rd_int_oprnd(ia, dst, ANY_REG & ~RM_EAX, 0, true), reg = ireg_to_reg(result);
        compare_for_order(ia, p);
        const int above = second_on_top(unordered) ? -1 : 1;
        {
            UnscheduledCode here(ia);
            _gen_move_gr_i4(ia, reg, above);
            const ForwardJump if_above = gen_jcc_forward(ia, JMP_AB);
            _gen_move_gr_i4(ia, reg, -above);
            const ForwardJump if_below = gen_jcc_forward(ia, JMP_B);
            _gen_move_gr_i4(ia, reg, 0);
            gen_land_here(ia, if_above);
            gen_land_here(ia, if_below);
        }
        _assoc_int_oprnd(ia, dst, result);
    }
    invalidate_lastuse_oprnd(ia, src1);
    invalidate_lastuse_oprnd(ia, src2);
}
