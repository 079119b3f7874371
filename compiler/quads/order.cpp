// The order in which passes over quadruples visit the blocks.

#include "graph/graph.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "quads/quads.h"

void order_blocks_anew(methodinformation *minfo, dfq_attr *dfq) {
    put_blocks_in_order(minfo);
    dfq->ndfs = 0;
    dfq->dfs_list = nullptr;
}

void get_new_dfs_list(methodinformation *minfo, dfq_attr *dfq, int32_t *n, int32_t **list) {
    if (!dfq->dfs_list) {
        dfq->ndfs = minfo->n_dfs_list;
        dfq->dfs_list = minfo->dfs_list;
        if (minfo->n_jsr_entry > 0) {
            dfq->dfs_list = wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb);
            dfq->ndfs = 0;
            auto *listed = wmem_new<uint32_t>(minfo->wsid_local, bit_words(minfo->n_bb));
            const auto add = [&](const int32_t *blocks, int count) {
                for (int i = 0; i < count; i++) {
                    if (get_bit(listed, blocks[i])) continue;  // subroutines may leave for the same place
                    set_bit(listed, blocks[i]);
                    dfq->dfs_list[dfq->ndfs++] = blocks[i];
                }
            };
            add(minfo->dfs_list, minfo->n_dfs_list);
            for (int i = 0; i < minfo->n_jsr_entry; i++)
                add(minfo->jsr_entry[i].dfs_list, minfo->jsr_entry[i].n_dfs_list);
        }
    }
    *n = dfq->ndfs;
    *list = dfq->dfs_list;
}
