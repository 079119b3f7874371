// A null check costs nothing as long as an access follows that faults in its place. This step, the last of
// the optimiser, makes a test of each check whose access is gone or comes too late.

#include "quads/common/common.h"

// Something happens, after which the exception would come too late.
static bool has_effect(const bbattribute *bb, const cattr *c) {
    if (may_raise(c) || memory_changed(c) || Is_call_cattr(c) || does(c, P_ENDS_BLOCK)) return true;
    return Is_intry_bbattr(bb) && is_local_dunit(dest_cattr(c));  // the handler might read it
}

static const dunit *reference_of(const cattr *c) {
    return Get_UD_MULTIPLEOPRND(c) ? &c->quadruple.source.list->source : src1_cattr(c);
}

static bool is_covered(const bbattribute *bb, int check) {
    const LocalWords reference = words_of(src1_cattr(bb->code[check]));
    for (int i = check + 1; i < bb->n_code; ++i) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        const bool follows = does(c, P_DEREFERENCES) && Get_OPC(c) != OPC_NULLCHECK;
        if (follows && reference.n > 0 && words_of(reference_of(c)).overlap(reference)) return true;
        if (has_effect(bb, c) || words_of(dest_cattr(c)).overlap(reference)) return false;
    }
    return false;
}

int dataflow_Q_propagate_null_exception(methodinformation *minfo, dfq_attr *) {
    for (bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (Get_OPC(c) == OPC_NULLCHECK && !Get_REMOVED(c) && !is_covered(bb, i))
                c->quadruple.quad_flags2 |= QF2_NULLCHECK;
        }
    return 0;
}
