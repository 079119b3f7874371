// Storing what registers hold, and dropping what nobody needs.

#include <algorithm>

#include "regs/reg_state.h"
#include "x86/moves.h"

// ================ Operand stacks

void push_int_entry(inst_attr *ia, const op_desc &op) {
    if (op.value < ia->INT_STACK_TOP) return;
    ia->INT_STACK_TOP = op.value + 1;
    ia->TRACE_STACK_TOP = std::max<int>(ia->TRACE_STACK_TOP, op.trace_index + 1);
}

void pop_int_entry(inst_attr *ia) {
    ia->INT_STACK_TOP = std::max(ia->INT_STACK_TOP - 1, 0);
    ia->TRACE_STACK_TOP = std::max(ia->TRACE_STACK_TOP - 1, 0);
}

void pop_stack(inst_attr *ia, int icount, int fcount) {
    print_codefile_ia(ia, "REG: pop_stack, INT_STACK_TOP=%d, FP_STACK_TOP=%d, icount=%d, fcount=%d\n",
                      ia->INT_STACK_TOP, ia->FP_STACK_TOP, icount, fcount);
    jit_assert(icount >= 0 && fcount >= 0);
    for (; icount > 0; --icount) {
        for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg) {
            const op_desc &op = ireg_op(ia, reg);
            if (is_op_ST(op) && op.value == ia->INT_STACK_TOP - 1) vacate_ireg(ia, reg);
        }
        pop_int_entry(ia);
    }
    for (; fcount > 0; --fcount) {
        for (int slot = 0; slot < NUMBER_OF_FP_WORK_REG; ++slot) {
            const op_desc &op = freg_op(ia, slot);
            if (!is_op_ST(op) || op.value != ia->FP_STACK_TOP - 1) continue;
            vacate_freg(ia, slot);
            --ia->hw_fp_stack_top;
        }
        pop_fp_entry(ia);
    }
}

// ================ Dropping

void _invalidate_int_cache_regs(inst_attr *ia, uint32_t keep) {
    print_codefile_ia(ia, "REG: _invalidate_int_cache_regs, reg_bit=0x%x\n", keep);
    for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg) {
        if (is_set(keep, reg) || !is_op_local(ireg_op(ia, reg))) continue;
        jit_assert(!is_ireg_hot(ia, reg));
        if (ia->lost && has_value(ia->curr_int_reg_status, reg) && is_set(ia->curr_int_reg_status.dirty, reg))
            ia->lost[ireg_op(ia, reg).value] = 1;
        vacate_ireg(ia, reg);
    }
}

void _invalidate_fp_cache_regs(inst_attr *ia, uint32_t keep) {
    print_codefile_ia(ia, "REG: _invalidate_fp_cache_regs, reg_bit=0x%x\n", keep);
    reg_status &s = ia->curr_fp_reg_status;
    for (int slot = 0; slot < NUMBER_OF_FP_WORK_REG; ++slot) {
        if (is_set(keep, slot) || !is_op_local(freg_op(ia, slot))) continue;
        jit_assert(!is_set(s.hot, slot));
        set_status(s, slot, get_status(s, slot) & (PS_U | PS_IN_USE));  // its place on the stack stays taken
    }
}

// ================ Storing

void _flush_int_regs(inst_attr *ia, uint32_t reg_bit, uint32_t non_escape_regs, bool force_spill,
                     uint32_t no_spill_regs) {
    print_codefile_ia(ia,
                      "REG: _flush_int_regs, reg_bit=0x%x, non_escape_regs=0x%x, force_spill=%d, "
                      "no_force_spill_regs=0x%x\n",
                      reg_bit, non_escape_regs, force_spill, no_spill_regs);
    for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg) {
        if (!is_set(reg_bit, reg) || !is_set(ia->curr_int_reg_status.in_use, reg)) continue;
        if (!is_set(no_spill_regs, reg)) {
            const int refuge =
                _search_free_ireg(ia, ANY_REG & ~(reg_bit | non_escape_regs), &ireg_op(ia, reg));
            if (refuge >= 0) {
                if (has_value(ia->curr_int_reg_status, reg)) gen_move_ireg_ireg(ia, refuge, reg);
                _move_ireg_assoc(ia, refuge, reg);
            } else {
                _spillout_ireg(ia, reg, force_spill);
            }
        }
        vacate_ireg(ia, reg);
    }
}

void _flush_fp_regs(inst_attr *ia, bool force_spill, bool at_bb_boundary) {
    print_codefile_ia(ia, "REG: _flush_fp_regs, force_spill=%d, at_bb_boundary=%d\n", force_spill,
                      at_bb_boundary);
    while (!IS_EMPTY_HW_FP_STACK(ia)) {
        const int slot = fp_slot(ia->hw_fp_stack_top - 1);
        const op_desc op = freg_op(ia, slot);
        if (at_bb_boundary && is_op_local(op) && !is_exit_live_local(ia, op.value)) {
            print_codefile_ia(
                ia, "    saving dead local op=[%c%c %2d] on freg[%2d] is supressed at BB boundary\n",
                OP_LETTERS(op), slot);
            gen_pop_hw_fp_stack(ia);
            vacate_freg(ia, slot);
        } else {
            _spillout_freg(ia, slot, force_spill);
        }
    }
    ia->N_FP_CACHE_REG = 0;  // the edges out of the block bring back what its loop keeps in registers
}

void BB_flush_registers(inst_attr *ia, bool force_spill) {
    print_codefile_ia(ia, "REG: BB_flush_registers, force_spill=%d\n", force_spill);
    _flush_int_regs(ia, ANY_REG, ALL_REGS, force_spill);
    _flush_fp_regs(ia, force_spill, false);
}

// ================ One operand

void _spillout_int_oprnd(inst_attr *ia, const op_desc &op, bool invalidate_local) {
    print_codefile_ia(ia, "REG: _spillout_int_oprnd, op=[%c%c %2d], invalidate_local=%d, long_opt=0\n",
                      OP_LETTERS(op), invalidate_local);
    const int reg = _query_int_oprnd(ia, op, false);
    if (reg < 0) return;
    _spillout_ireg(ia, reg, false);
    if (is_op_ST(op) || invalidate_local) vacate_ireg(ia, reg);
}
