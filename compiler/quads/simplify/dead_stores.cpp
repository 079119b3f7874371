// What computes a value that nobody reads goes, unless it has another effect.
//
// A division keeps its test for zero. Null checks stay: where the access that relied on one is gone,
// common/null_checks.cpp makes it a test of its own.

#include "dump/dump.h"
#include "memory/pool.h"
#include "quads/live/live_locals.h"
#include "quads/quads.h"

static bool has_other_effect(const cattr *c) {
    return may_raise(c) || memory_changed(c) ||
           does(c, P_ENDS_BLOCK | P_PASSES_ARGUMENT | P_RECEIVES_ARGUMENT | P_CALLS);
}

// The call does nothing but make its result: it goes with its arguments.
static void remove_call(bbattribute *bb, int call) {
    remove_record(bb->code[call]);
    for (int i = call - 1; i >= 0 && !does(bb->code[i], P_CALLS); --i)
        if (does(bb->code[i], P_PASSES_ARGUMENT)) remove_record(bb->code[i]);
}

static void drop_result(bbattribute *bb, int i) {
    cattr *c = bb->code[i];
    if (!has_other_effect(c)) return remove_record(c);
    if (c->quadruple.quad_flags2 & QF2_REMOVABLE) return remove_call(bb, i);
    if (Get_OPC(c) == OPC_IOP2 || Get_OPC(c) == OPC_LOP2) {  // only the divisor matters
        clear_unit(dest_cattr(c)->u);
        set_int_literal(c, src1_cattr(c), 0);
    }
}

static void drop_dead_results(methodinformation *minfo, const dfq_attr *dfq, bbattribute *bb,
                              uint32_t *live) {
    walk_backward(minfo, dfq, bb, live, [&](int i) {
        cattr *c = bb->code[i];
        const LocalWords result = members_of(minfo, dest_cattr(c));
        bool is_read = result.n == 0;
        for (int j = result.first; j < result.end(); ++j) is_read |= get_bit(live, j), clear_bit(live, j);
        if (!is_read) drop_result(bb, i);
        for_each_source_backward(c, [&](const dunit *source) {
            const LocalWords m = members_of(minfo, source);
            for (int j = m.first; j < m.end(); ++j) set_bit(live, j);
        });
    });
}

int dataflow_Q_deadstore(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, B_NQDEADSTORE) || !Is_quadruple_minfo(minfo)) return 0;
    print_debugfile_minfo(minfo, "===== DEADSTORE ELIMINATION =====\n");
    walk_live_locals(minfo, dfq, drop_dead_results);  // a method too large for the analysis keeps them
    dfq->flags &= ~DFQ_DEAD_STORES;
    return 0;
}
