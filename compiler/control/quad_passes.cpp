// The order of the quadruple phase.

#include <algorithm>

#include "bytecode/bytecode.h"
#include "control/driver.h"
#include "dump/dump.h"
#include "memory/pool.h"
#include "quads/chains/chains.h"
#include "quads/quads.h"
#include "regs/regs.h"
#include "graph/graph.h"
#include "trace/trace.h"

static int straighten(methodinformation *minfo) {
    int joined;
    const int failed = bb_straightening(minfo, 1, &joined);
    minfo->after_bb_straightening = 1;
    return failed;
}

// Joined blocks are unreachable by now.
static bool has_joined_blocks(const methodinformation *minfo) {
    auto is_gone = [&](int id) { return Is_unreach_bbattr(a_bb_minfo(minfo, id)); };
    return std::any_of(minfo->dfs_list, minfo->dfs_list + minfo->n_dfs_list, is_gone);
}

// Order and loops are made anew where a pass left DFQ_CFG_CHANGED.
static int follow_graph(methodinformation *minfo, dfq_attr *dfq) {
    if (!(dfq->flags & DFQ_CFG_CHANGED)) return 0;
    dfq->flags &= ~DFQ_CFG_CHANGED;
    order_blocks_anew(minfo, dfq);
    return 0;
}

static int compact_tables(methodinformation *minfo, int first, int last) {
    for (int i = first; i <= last; i++)
        if (compact_BB_locals_tbl(minfo, a_bb_minfo(minfo, i))) return 1;
    return 0;
}

// A value whose computation was replaced by another's often makes the next ones equal.
static int find_common_values(methodinformation *m, dfq_attr *dfq, int rounds) {
    for (; rounds > 0; --rounds) {
        if (step(m, "order", follow_graph(m, dfq)) == 1) return 13;
        if (step(m, "null checks", dataflow_Q_nullcheck(m, dfq)) == 1) return 18;
        if (step(m, "common values", dataflow_Q_commoning(m, dfq)) == 1) return 19;
        if (!(dfq->flags & DFQ_COMMONED)) break;
        if (step(m, "copies", dataflow_Q_copypropa(m, dfq, false)) == 1) return 20;
    }
    return 0;
}

static bool wants_chains(const methodinformation *m) {
    return !Is_attr_minfo(m, MATTR_NO_OPTIMIZE) && !is_set(m, A_NDATAFLOW) && is_set(m, B_QUD_DU) &&
           !is_set(m, B_NQUD_DU);
}

// Level 2 alone. Gives the number of the step that failed, as traces know it; 0: none.
static int optimize(methodinformation *m, dfq_attr *dfq) {
    dfq->flags |= DFQ_NULLCHECKS;
    if (step(m, "copies", dataflow_Q_copypropa(m, dfq, true)) == 1) return 15;
    if (step(m, "dead stores", dataflow_Q_deadstore(m, dfq)) == 1) return 16;
    if (step(m, "local objects", keep_local_objects(m, dfq)) == 1) return 17;
    if (dfq->flags & DFQ_LOCAL_OBJECTS) {
        if (step(m, "copies", dataflow_Q_copypropa(m, dfq, false)) == 1) return 17;
        if (step(m, "dead stores", dataflow_Q_deadstore(m, dfq)) == 1) return 17;
    }
    step(m, "known ways", take_known_ways(m, dfq));
    step(m, "monitors", dataflow_Q_syncopt(m, dfq));
    remove_nops(m);
    step(m, "rare calls", leave_loops_for_calls(m, dfq));
    step(m, "range tests", join_range_tests(m, dfq));
    step(m, "texts", keep_texts(m, dfq));
    if (int failure = find_common_values(m, dfq, m->n_loops > 0 ? 2 : 1)) return failure;
    dfq->flags &= ~DFQ_NULLCHECKS;
    if (step(m, "loop versions", version_loops(m, dfq)) == 1) return 22;
    if (dfq->flags & DFQ_NULLCHECKS)  // there are some
        if (int failure = find_common_values(m, dfq, 1)) return failure;
    step(m, "last rounds", leave_last_rounds(m, dfq));
    step(m, "quotients", share_quotients(m));
    const bool narrows = !wants_chains(m);  // they don't know who reads one word of a long
    if (narrows) step(m, "narrow compares", narrow_compares(m, dfq));
    if (dfq->flags & DFQ_DEAD_STORES)
        if (step(m, "dead stores", dataflow_Q_deadstore(m, dfq)) == 1) return 21;
    if (narrows) step(m, "narrow longs", narrow_longs(m, dfq));
    remove_nops(m);
    step(m, "null exceptions", dataflow_Q_propagate_null_exception(m, dfq));
    return 0;
}

// All steps of the phase. Gives the same.
static int run_steps(methodinformation *m, dfq_attr *dfq) {
    if (step(m, "quadruples", generate_quadruple(m)) == 1) return 11;
    m->method_attrib |= MATTR_CHAINS_STALE;
    if (step(m, "straightening", straighten(m)) == 1) return 12;
    if (has_joined_blocks(m)) dfq->flags |= DFQ_CFG_CHANGED;
    if (step(m, "order", follow_graph(m, dfq)) == 1) return 13;

    if (!Is_attr_minfo(m, MATTR_NO_OPTIMIZE))
        if (int failure = optimize(m, dfq)) return failure;

    const bool chains = wants_chains(m);
    if (chains) {
        build_chains(m);
        step(m, "useless operations", drop_useless(m, dfq));
        if (step(m, "order", follow_graph(m, dfq)) == 1) return 13;
    }

    if (!Is_attr_minfo(m, MATTR_NO_OPTIMIZE)) step(m, "late monitors", put_off_monitors(m));
    m->method_attrib &= ~MATTR_NO_LIVEVAR;
    // A method too large for the analysis goes on without it.
    step(m, "live locals", dataflow_Q_livevar(m, dfq));
    step(m, "local copies", remove_local_copies(m));
    step(m, "folded loads", fold_loads(m));
    if (chains) {
        build_chains(m);
        step(m, "register wishes", pass_register_wishes(m));
    }
    if (step(m, "throw paths", dataflow_athrow(m, dfq)) == 1) return 27;
    m->method_attrib |= MATTR_ATHROW_DONE;
    if (step(m, "tables of locals", Generate_Q_Lvar_Tbl(m)) == 1) return 30;
    if (step(m, "table of the method", compact_tables(m, 0, 0)) == 1) return 31;
    if (step(m, "tables of blocks", compact_tables(m, 1, nbb_minfo(m) - 2)) == 1) return 32;
    m->method_attrib |= MATTR_NO_MEANTIME;
    if (!chains) return 0;
    m->method_attrib &= ~MATTR_NO_MEANTIME;
    if (step(m, "next uses", dataflow_Q_meantime(m, dfq)) == 1) return 28;
    step(m, "call dominance", dataflow_Q_calldom(m, dfq));
    return 0;
}

int Q_optimization_driver(methodinformation *minfo, int *failure) {
    dfq_attr dfq{};
    if (const int failed = run_steps(minfo, &dfq)) {
        *failure = failed;
        minfo->method_attrib &= ~MATTR_QUADRUPLE;
        return 1;
    }
    wmem_reset(minfo->wsid_local);
    dump_minfo(minfo, minfo->gen_file);
    dump_codeattr(minfo, minfo->gen_file);
    debug_hook_pass_end();
    return 0;
}
