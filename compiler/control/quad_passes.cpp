// The order of the quadruple phase.

#include <algorithm>

#include "control/driver.h"
#include "dump/dump.h"
#include "graph/graph.h"
#include "memory/pool.h"
#include "quads/chains/chains.h"
#include "quads/quads.h"
#include "regs/regs.h"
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
static void find_common_values(const Steps &run, methodinformation *m, dfq_attr *dfq, int rounds) {
    for (; rounds > 0; --rounds) {
        run(13, "order", follow_graph(m, dfq));
        run(18, "null checks", dataflow_Q_nullcheck(m, dfq));
        run(19, "common values", dataflow_Q_commoning(m, dfq));
        if (!(dfq->flags & DFQ_COMMONED)) break;
        run(20, "copies", dataflow_Q_copypropa(m, dfq, false));
    }
}

static bool wants_chains(const methodinformation *m) {
    return !Is_attr_minfo(m, MATTR_NO_OPTIMIZE) && !is_set(m, A_NDATAFLOW) && is_set(m, B_QUD_DU) &&
           !is_set(m, B_NQUD_DU);
}

// Level 2 alone. The phase goes on without the steps that have no number.
static void optimize(const Steps &run, methodinformation *m, dfq_attr *dfq) {
    dfq->flags |= DFQ_NULLCHECKS;
    run(15, "copies", dataflow_Q_copypropa(m, dfq, true));
    run(16, "dead stores", dataflow_Q_deadstore(m, dfq));
    run(17, "local objects", keep_local_objects(m, dfq));
    if (dfq->flags & DFQ_LOCAL_OBJECTS) {
        run(17, "copies", dataflow_Q_copypropa(m, dfq, false));
        run(17, "dead stores", dataflow_Q_deadstore(m, dfq));
    }
    step(m, "known ways", take_known_ways(m, dfq));
    step(m, "monitors", dataflow_Q_syncopt(m, dfq));
    remove_nops(m);
    step(m, "rare calls", leave_loops_for_calls(m, dfq));
    step(m, "range tests", join_range_tests(m, dfq));
    step(m, "texts", keep_texts(m, dfq));
    find_common_values(run, m, dfq, m->n_loops > 0 ? 2 : 1);
    dfq->flags &= ~DFQ_NULLCHECKS;
    run(22, "loop versions", version_loops(m, dfq));
    if (dfq->flags & DFQ_NULLCHECKS) find_common_values(run, m, dfq, 1);  // there are some
    step(m, "last rounds", leave_last_rounds(m, dfq));
    step(m, "quotients", share_quotients(m));
    const bool narrows = !wants_chains(m);  // they don't know who reads one word of a long
    if (narrows) step(m, "narrow compares", narrow_compares(m, dfq));
    if (dfq->flags & DFQ_DEAD_STORES) run(21, "dead stores", dataflow_Q_deadstore(m, dfq));
    if (narrows) step(m, "narrow longs", narrow_longs(m, dfq));
    remove_nops(m);
    step(m, "null exceptions", dataflow_Q_propagate_null_exception(m, dfq));
}

static void run_steps(methodinformation *m, dfq_attr *dfq) {
    const Steps run{m, 0};
    run(11, "quadruples", generate_quadruple(m));
    m->method_attrib |= MATTR_CHAINS_STALE;
    run(12, "straightening", straighten(m));
    if (has_joined_blocks(m)) dfq->flags |= DFQ_CFG_CHANGED;
    run(13, "order", follow_graph(m, dfq));

    if (!Is_attr_minfo(m, MATTR_NO_OPTIMIZE)) optimize(run, m, dfq);

    const bool chains = wants_chains(m);
    if (chains) {
        build_chains(m);
        step(m, "useless operations", drop_useless(m, dfq));
        run(13, "order", follow_graph(m, dfq));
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
    run(27, "throw paths", dataflow_athrow(m, dfq));
    m->method_attrib |= MATTR_ATHROW_DONE;
    run(30, "tables of locals", Generate_Q_Lvar_Tbl(m));
    run(31, "table of the method", compact_tables(m, 0, 0));
    run(32, "tables of blocks", compact_tables(m, 1, nbb_minfo(m) - 2));
    m->method_attrib |= MATTR_NO_MEANTIME;
    if (!chains) return;
    m->method_attrib &= ~MATTR_NO_MEANTIME;
    run(28, "next uses", dataflow_Q_meantime(m, dfq));
    step(m, "call dominance", dataflow_Q_calldom(m, dfq));
}

int Q_optimization_driver(methodinformation *minfo, int *failure) {
    dfq_attr dfq{};
    try {
        run_steps(minfo, &dfq);
    } catch (const StepFailed &failed) {
        *failure = failed.number;
        minfo->method_attrib &= ~MATTR_QUADRUPLE;
        return 1;
    }
    wmem_reset(minfo->wsid_local);
    dump_minfo(minfo, minfo->gen_file);
    dump_codeattr(minfo, minfo->gen_file);
    debug_hook_pass_end();
    return 0;
}
