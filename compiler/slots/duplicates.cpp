// dup, swap and the multi-word pop on the model of the operand stack.
//
// Leaves in word 1 of each dup and swap its `dup_desc` (ir/stackmap.h), from which the moves are made later.

#include "slots/simulation.h"

static int dup_kind(const trace_entry *e) {
    if (is_reference(e)) return DUP_REF;
    switch (e->attrib) {
        case LREG_INT_TYPE:
            return DUP_INT;
        case LREG_FLOAT_TYPE:
            return DUP_FLOAT;
        case LREG_LONG1_TYPE:
        case LREG_LONG2_TYPE:
            return DUP_LONG;
        default:
            return DUP_DOUBLE;
    }
}

// Kinds of a group of one or two words, the lower one in the high nibble. A long or double is never cut.
static int group_kinds(const trace_entry *e, int words) {
    if (words == 0) return 0;
    jit_assert(!(e[0].attrib & (LREG_LONG2_TYPE | LREG_DOUBLE2_TYPE)));
    jit_assert(!(e[words - 1].attrib & (LREG_LONG1_TYPE | LREG_DOUBLE1_TYPE)));
    return words == 1 ? dup_kind(e) : dup_kind(e) << 4 | dup_kind(e + 1);
}

static bool takes_fp_slot(const trace_entry &e) { return e.attrib & (LREG_FLOAT_TYPE | LREG_DOUBLE1_TYPE); }
static bool takes_int_slot(const trace_entry &e) { return e.attrib & LREG_INT_KINDS; }

static void forget_plain_references(trace_entry *first, trace_entry *last) {
    for (trace_entry *e = first; e != last; e++)
        if (e->attrib == LREG_REF_TYPE) e->local_idx = -1;
}

static void mark_doubles(StackSim &sim) {
    int slot = 0;
    for (int i = 0; i < sim.trace; i++) {
        if (sim.image[i].attrib & LREG_DOUBLE1_TYPE) sim.doubles[slot] = 1;
        slot += takes_fp_slot(sim.image[i]);
    }
}

void sim_duplicate(StackSim &sim, cattr *c, int copied, int under) {
    jit_assert(sim.trace >= copied + under && sim.trace + copied <= sim.minfo->maxstack);
    trace_entry *bottom = sim_at_depth(sim, copied + under);
    trace_entry *top = bottom + under;
    trace_entry *end = top + copied;
    const int kinds = group_kinds(top, copied) | group_kinds(bottom, under) << 8;
    const int ints = std::count_if(bottom, end, takes_int_slot),
              fps = std::count_if(bottom, end, takes_fp_slot);
    c->op1 = kinds << 16 | fps << 8 | ints;

    forget_plain_references(bottom, end);
    sim.trace += copied;
    sim.ints += std::count_if(top, end, takes_int_slot);
    sim.fps += std::count_if(top, end, takes_fp_slot);
    std::copy_backward(bottom, end, end + copied);  // [under][copied] moves up ...
    std::copy(end, end + copied, bottom);           // ... and the copied words go below it again
    mark_doubles(sim);

    bbattribute *bb = sim.bb;
    bb->max_trace_stack_index = std::max<int>(bb->max_trace_stack_index, sim.trace);
    bb->max_int_stack_index = std::max<int>(bb->max_int_stack_index, sim.ints);
    bb->max_fp_stack_index = std::max<int>(bb->max_fp_stack_index, sim.fps);
}

void sim_swap(StackSim &sim, cattr *c) {
    jit_assert(sim.trace >= 2);
    trace_entry *e = sim_at_depth(sim, 2);
    jit_assert(!(e->attrib & (LREG_LONG1_TYPE | LREG_DOUBLE1_TYPE)));
    c->op1 = group_kinds(e, 2) << 16;
    forget_plain_references(e, e + 2);
    std::swap(e[0], e[1]);
}

void sim_popn(StackSim &sim, cattr **slot) {
    cattr *c = *slot;
    const int n = c->index;
    if (n == 0) return;
    jit_assert(n <= sim.trace);
    trace_entry *deepest = sim_at_depth(sim, n);
    cattr **producer = deepest->org_pc;
    if (Get_TYPE(c) != 0) {
        note_dereference(sim, c, deepest);
        if (c->attr & CATTR_NO_NULLCHECK && n == 1 && producer != NO_ORG_PC && producer == slot - 1 &&
            (Get_OPC(*producer) == OPC_ALOAD || Get_OPC(*producer) == OPC_DUP)) {
            remove_record(*producer);  // a load whose value is popped at once
            remove_record(c);
        }
    }
    sim_pop_words(sim, n);
}
