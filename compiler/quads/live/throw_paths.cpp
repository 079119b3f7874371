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
    Paths *paths = wmem_new<Paths>(minfo->wsid_local, nbb_minfo(minfo));
    jit_assert(minfo->dfs_list[0] == 0);
    const int exit = nbb_minfo(minfo) - 1;
    for (int i = 0; i < exit; i++) {
        const bbattribute *bb = a_bb_minfo(minfo, i);
        paths[i].out = ~0u;
        if (bb->n_code > 0 && Is_athrow_cattr(last_code_bbattr(bb))) paths[i].gen |= BBATTR2_ENDS_IN_THROW;
        if (bb->attr2 & BBATTR2_CALLS) paths[i].gen |= BBATTR2_PASSES_CALL;
    }

    along_edges(from_the_end(minfo, minfo->dfs_list, minfo->n_dfs_list), [=](const bbattribute *bb) {
        if (bb->n_fwd_entry == 0) return false;
        uint32_t out = ~0u;
        for (int j = 0; j < bb->n_fwd_entry; j++) out &= paths[a_fwd_bbattr(bb, j)].out;
        out |= paths[id_bbattr(bb)].gen;
        return std::exchange(paths[id_bbattr(bb)].out, out) != out;
    });
    for (int i = 0; i < minfo->n_dfs_list; i++)
        a_bb_minfo(minfo, minfo->dfs_list[i])->attr2 |=
            paths[minfo->dfs_list[i]].out & (BBATTR2_ENDS_IN_THROW | BBATTR2_PASSES_CALL);
    return 0;
}
