// The effect of `jsr` on the operand stack.
//
// A subroutine is run once, from the state of its first caller; class files guarantee that every caller has
// the same words on the stack. Its record keeps the state at its `ret` for all callers.

#include "slots/simulation.h"

static void copy_entries(trace_entry *to, const trace_entry *from, int n, bool whole) {
    for (int i = 0; i < n; i++) to[i] = whole ? from[i] : trace_entry{from[i].attrib, -1, NO_ORG_PC, 0};
}

// Two subroutines that are left by jumps may go on in the same block, which is run for both: what it shows of
// a reference does not hold where it begins again.
static void forget_dereferences(const methodinformation *minfo, bbattribute *bb) {
    for (int i = 0; bb->local_var_tbl && i < minfo->nlocals; i++)
        bb->local_var_tbl[i].attrib &= ~LREG_DEREFERENCED;
}

static int jsr_stack_regalloc(StackSim &sim, jsrinformation *jsr) {
    methodinformation *minfo = sim.minfo;
    const int maxstack = minfo->maxstack;
    print_debugfile_minfo(minfo, "Entering JSR stack register allocation : %s\n", minfo->mb->fb.name);
    jit_assert(maxstack != 0);
    trace_entry *image = wmem_new<trace_entry>(minfo->wsid, maxstack);
    jsr->exit_image = wmem_new<trace_entry>(minfo->wsid, maxstack);
    uint8_t *doubles = wmem_new<uint8_t>(minfo->wsid, maxstack);

    // Where the ret is on the method's own list, since a handler leads there too, nothing but the return
    // address is gone.
    bool returned = false;
    jsr->exit_trace_index = sim.trace - 1;
    jsr->exit_int_index = sim.ints - 1;
    jsr->exit_fp_index = sim.fps;
    copy_entries(jsr->exit_image, sim.image, sim.trace - 1, true);
    int lowest = sim.trace;
    for (int i = 0; i < jsr->n_dfs_list; i++) {
        const int id = jsr->dfs_list[i];
        bbattribute *bb = minfo->bb_table[id];
        if (i == 0) hand_on_state(minfo, bb, sim.image, sim.trace, sim.ints, sim.fps);
        int trace = bb->entry_trace_index, ints = bb->entry_int_index, fps = bb->entry_fp_index;
        copy_entries(image, bb->entry_stack_image, trace, i > 0 && bb->n_bwd_entry == 1);
        forget_dereferences(minfo, bb);
        if (bb->n_code > 0 && stack_trace_bb(minfo, minfo->bb_table, id, &trace, &ints, &fps, doubles, image))
            return 1;
        lowest = std::min<int>(lowest, bb->min_trace_stack_index);

        if (!returned && bb->n_code > 0 && Is_ret_cattr(last_code_bbattr(bb))) {
            returned = true;
            copy_entries(jsr->exit_image, image, trace, true);
            jsr->exit_trace_index = trace;
            jsr->exit_int_index = ints;
            jsr->exit_fp_index = fps;
        }
        for (int j = 0; j < bb->n_fwd_entry; j++) {
            bbattribute *next = minfo->bb_table[bb->fwd_entry[j]];
            if (next != term_bb_minfo(minfo)) hand_on_state(minfo, next, image, trace, ints, fps);
        }
    }
    jsr->n_pop_trace = sim.trace - lowest;
    print_debugfile_minfo(minfo,
                          " -----End JSR stack register allocation ----------------------\n"
                          " JSR # of pop trace stack = %d\n JSR trace stack index    = %d\n"
                          " JSR int stack index      = %d\n JSR fp stack index       = %d\n",
                          jsr->n_pop_trace, jsr->exit_trace_index, jsr->exit_int_index, jsr->exit_fp_index);
    return 0;
}

int simulate_jsr(StackSim &sim, cattr **slot) {
    jsrinformation *jsr = &sim.minfo->jsr_entry[Get_JSR_JINDEX(*slot)];
    if (Is_nobody_jsr(jsr)) {
        print_debugfile_minfo(sim.minfo, "  No Body JSR  \n");
        return 0;
    }
    if (!jsr->visited) {
        jsr->visited = 1;
        if (jsr_stack_regalloc(sim, jsr)) return 1;
    }
    // What the subroutine has replaced has the kinds that it left there; who made it is not known.
    for (int i = sim.trace - jsr->n_pop_trace; i < jsr->exit_trace_index; i++)
        sim.image[i] = {jsr->exit_image[i].attrib, -1, NO_ORG_PC, 0};
    sim_set_depth(sim, jsr->exit_trace_index, jsr->exit_int_index, jsr->exit_fp_index);
    sim.bb->min_trace_stack_index = std::min<int>(sim.bb->min_trace_stack_index, sim.trace);
    sim.bb->min_int_stack_index = std::min<int>(sim.bb->min_int_stack_index, sim.ints);
    sim.bb->min_fp_stack_index = std::min<int>(sim.bb->min_fp_stack_index, sim.fps);
    return 0;
}
