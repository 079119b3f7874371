// One run of commoning over a method.
//
// Needs the quadruple form. Leaves DFQ_COMMONED when it replaced anything: then the next run may find more,
// since what two operations read may have become the same.

#include <algorithm>
#include <iterator>

#include "memory/pool.h"
#include "quads/common/common.h"
#include "trace/trace.h"

// Sets of locals grow with their number, and the analysis of liveness gives up beyond a limit.
static bool has_room(const methodinformation *minfo) {
    constexpr int MAX_ENTRIES = 2 * MAX_EXPRS;
    return 16 * bit_words(n_set_members(minfo) + MAX_ENTRIES) * minfo->n_bb <= 0x40000;
}

int dataflow_Q_commoning(methodinformation *minfo, dfq_attr *dfq) {
    dfq->flags &= ~DFQ_COMMONED;
    if (minfo->option_b & B_NQCOMMONING || !Is_quadruple_minfo(minfo) || !has_room(minfo)) return 0;
    Commoning g{};
    g.minfo = minfo;
    if (!has_prospects(minfo)) return 0;
    int32_t *order;
    get_new_dfs_list(minfo, dfq, &g.n_order, &order);
    g.order = order;
    g.first_slot = minfo->nlocals_before_quad;
    g.n_slots = minfo->max_int_stack + minfo->max_fp_stack;

    wpc *pool = minfo->wsid_local;
    g.first_op = wmem_new<int32_t>(pool, minfo->n_bb);
    int n_ops = 0;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        g.first_op[bb->bb_id] = n_ops;
        n_ops += bb->n_code;
    }
    g.max_entries = std::min(n_ops, 1000);
    g.exprtable = wmem_new<exprtable_entry>(pool, g.max_entries + 1);
    std::fill(std::begin(g.buckets), std::end(g.buckets), NO_EXPR);
    g.found = wmem_new<int16_t>(pool, n_ops + 1);
    g.actions = wmem_new<CommonAction>(pool, n_ops + 1);
    g.changes = wmem_new<Changes>(pool, n_ops + 1);
    g.crosses = wmem_new<uint8_t>(pool, g.n_slots + 1);
    g.uses_of = wmem_new<ExprSet>(pool, minfo->nlocals + 1);
    g.origins = find_array_origins(minfo);
    if (create_exprtable(g) == 0) return 0;

    g.blocks = wmem_new<df_data>(pool, minfo->n_bb);
    solve_commoning_dataflow(g);
    dump_commoning_dataflow(g);
    if (rewrite_commoning(g) > 0) dfq->flags |= DFQ_COMMONED;
    minfo->nlocals += g.n_new_locals;
    return 0;
}
