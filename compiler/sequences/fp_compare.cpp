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

// The forms of the compare: by what is popped, and where the result goes.
struct Forms {
    int (*keep)(inst_attr *ia, int i, int st0);
    int (*pop)(inst_attr *ia, int i, int st0);
    int (*pop_both)(inst_attr *ia, int i, int st0);
};
constexpr Forms INTO_FLAGS = {_gen_fcomi_fr, _gen_fcomip_fr, _gen_fcomipp_fr},
                INTO_STATUS = {_gen_fcom_fr, _gen_fcomp_fr, _gen_fcompp};

// Compares `top` with `below`. What is on the stack and lives on stays there.
void compare(inst_attr *ia, const Forms &forms, const op_desc &below, const op_desc &top, cattr **slot) {
    const bool in_place = !memop_is_used(ia, below, slot) && query_fp_oprnd(ia, below) >= 0 &&
                          !is_same_op(below, top) && !is_op_ST(below);
    if (!in_place) {
        const FpPair p = get_fp_src_oprnds(ia, below, top, slot);
        UnscheduledCode here(ia);
        forms.pop_both(ia, FPR1, FPR0);
        return release(ia, p);
    }
    if (!memop_is_used(ia, top, slot) && is_fp_top_oprnd(ia, top) && dying_fp_oprnd(ia, top) < 0) {
        UnscheduledCode here(ia);
        forms.keep(ia, st_f86(ia, query_fp_oprnd(ia, below)), FPR0);
        return;
    }
    const int copy = get_fp_src_oprnd(ia, top, slot), other = query_fp_oprnd(ia, below);
    jit_assert(other >= 0);
    UnscheduledCode here(ia);
    forms.pop(ia, st_f86(ia, other), FPR0);
    _free_fp_reg(ia, copy);
}

// Sets the flags.
void compare_for_order(inst_attr *ia, const op_desc &below, const op_desc &top, cattr **slot) {
    if (IS_CMOV_SUPPORTED) return compare(ia, INTO_FLAGS, below, top, slot);
    const int status = _alloc_int_reg(ia, RM_EAX);
    compare(ia, INTO_STATUS, below, top, slot);
    UnscheduledCode here(ia);
    _gen_fnstsw_ax(ia);
    _gen_sahf(ia);
    _free_int_reg(ia, status);
}

// Equal operands: C3 alone is set.
void compare_for_equality(inst_attr *ia, const op_desc &below, const op_desc &top, cattr **slot) {
    constexpr int CONDITION = 0x4500, C3 = 0x4000;
    const int status = _alloc_int_reg(ia, RM_EAX);
    compare(ia, INTO_STATUS, below, top, slot);
    gen_fnstsw_ax(ia);
    gen_alu_gr_i4(ia, gen_and, EAX, CONDITION);
    gen_cmp_gr_i4(ia, EAX, C3);
    _free_int_reg(ia, status);
}

}  // namespace

int gen_fcmp2_jmp(inst_attr *ia, int unordered, int kind, const op_desc &src1, const op_desc &src2,
                  cattr **slot) {
    const bool for_equality = kind == JMP_EQ || kind == JMP_NE, exchanged = second_on_top(unordered);
    const bool by_status = for_equality && !IS_CMOV_SUPPORTED;
    (by_status ? compare_for_equality : compare_for_order)(ia, exchanged ? src1 : src2,
                                                           exchanged ? src2 : src1, slot);
    invalidate_lastuse_oprnd(ia, src1);  // keeps the flags
    invalidate_lastuse_oprnd(ia, src2);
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
            return by_status ? kind : kind == JMP_EQ ? JMP_FEQ : JMP_FNE;
    }
}

void gen_fcmp2(inst_attr *ia, int unordered, const op_desc &dst, const op_desc &src1, const op_desc &src2,
               cattr **slot) {
    if (!is_op_vacant(dst)) {
        const bool exchanged = second_on_top(unordered);
        const int result = _set_rd_int_oprnd(ia, dst, ANY_REG & ~RM_EAX, 0, true), reg = ireg_to_reg(result);
        compare_for_order(ia, exchanged ? src1 : src2, exchanged ? src2 : src1, slot);
        const int above = exchanged ? -1 : 1;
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
