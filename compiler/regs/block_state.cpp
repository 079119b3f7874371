// What the registers hold where blocks meet.
//
// A block stores what it changed at its end, and the next one starts with empty registers. This file is the
// one place that knows. Before a compare everything that a successor may read goes to memory; nothing then
// stands between compare and branch, and no edge needs code of its own.

#include "regs/reg_state.h"
#include "x86/moves.h"

void prepare_reg_alloc(inst_attr *ia) {
    print_codefile_ia(ia, "REG: prepare_reg_alloc, n_fwd_entry=%d\n", ia->BB_tbl[0]->n_fwd_entry);
}

void BB_reg_initialize(inst_attr *ia, int bb) {
    print_codefile_ia(ia, "REG: BB_reg_initialize, bbidx=%d\n", bb);
    jit_assert(ia->curr_int_reg_status.hot == 0 && ia->curr_fp_reg_status.hot == 0);
    for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg) {
        ireg_op(ia, reg) = VACANT_OP;
        set_status(ia->curr_int_reg_status, reg, 0);
    }
    jit_assert(IS_EMPTY_HW_FP_STACK(ia));
    ia->hw_fp_stack_top = ia->hw_fp_stack_bottom = 0;
    ia->INT_STACK_TOP = ia->FP_STACK_TOP = ia->TRACE_STACK_TOP = 0;
    ia->next_use_index = 0;
}

// Changed locals that somebody reads behind this block reach their homes; they stay cached. Nobody knows what
// is read behind a jsr or a return from a subroutine.
static void store_live_locals(inst_attr *ia, int to) {
    const bool into_try = to >= 0 && Is_intry_bbattr(ia->BB_tbl[to]);
    reg_status &s = ia->curr_int_reg_status;
    for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg) {
        const op_desc &op = ireg_op(ia, reg);
        if (!is_set(s.in_use & s.dirty, reg) || !is_op_local(op)) continue;
        // A dead one stays changed: the compare that follows may still need it, from wherever it goes.
        const bool is_read =
            to < 0 || is_exit_live_local(ia, op.value) || (into_try && is_exception_live_local(ia, op.value));
        if (!is_read) continue;
        gen_move_local_ireg(ia, op.value, reg);
        set_masks(s.dirty, reg, false);
    }
}

void BB_reg_finalize(inst_attr *ia, int from, int to, bool end_of_bb) {
    print_codefile_ia(ia, "REG: BB_reg_finalize, curr_bbidx0=%d, succ_bbidx=%d, end_of_bb=%d\n", from, to,
                      end_of_bb);
    if (from == 0 || (to < 0 && !end_of_bb)) return;
    store_live_locals(ia, to);
    _flush_fp_regs(ia, false, to >= 0);
}

void BB_set_register_info(inst_attr *ia, int from, int to, bool end_of_bb) {
    print_codefile_ia(ia, "REG: BB_set_register_info, curr_bbidx=%d, succ_bbidx=%d, end_of_bb=%d\n", from, to,
                      end_of_bb);
    store_live_locals(ia, to);
    _flush_fp_regs(ia);  // the compare may read what is dead behind it
}
