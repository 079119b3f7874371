// Marks the blocks from which every path ends in a throw, and those from which every path passes a call.
//
// Needs the call marks of the liveness analysis. Leaves BBATTR2_ENDS_IN_THROW and BBATTR2_PASSES_CALL; the
// entry block and blocks that never reach the exit carry both.

#include <utility>

#include "graph/until_stable.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "trace/assert.h"

int dataflow_athrow(methodinformation *minfo, dfq_attr *) {
    struct Paths {
        uint32_t gen, out;
    };
    Paths *paths = wmem_new<Paths>(minfo->wsid_local, minfo->n_bb);
    jit_assert(minfo->dfs_list[0] == 0);
    const int exit = minfo->n_bb - 1;
    for (int i = 0; i < exit; i++) {
        const bbattribute *bb = minfo->bb_table[i];
        paths[i].out = ~0u;
        if (bb->n_code > 0 && Is_athrow_cattr(last_code_bbattr(bb))) paths[i].gen |= BBATTR2_ENDS_IN_THROW;
        if (bb->attr2 & BBATTR2_CALLS) paths[i].gen |= BBATTR2_PASSES_CALL;
    }

    along_edges(from_the_end(minfo, minfo->dfs_list, minfo->n_dfs_list), [=](const bbattribute *bb) {
        if (bb->n_fwd_entry == 0) return false;
        uint32_t out = ~0u;
        for (int j = 0; j < bb->n_fwd_entry; j++) out &= paths[bb->fwd_entry[j]].out;
        out |= paths[bb->bb_id].gen;
        return std::exchange(paths[bb->bb_id].out, out) != out;
    });
    for (int i = 0; i < minfo->n_dfs_list; i++)
        minfo->bb_table[minfo->dfs_list[i]]->attr2 |=
            paths[minfo->dfs_list[i]].out & (BBATTR2_ENDS_IN_THROW | BBATTR2_PASSES_CALL);
    return 0;
}
