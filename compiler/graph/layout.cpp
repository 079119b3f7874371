// The order of the code: blocks that seldom run stand behind all others.

#include <algorithm>
#include <cstdlib>

#include "dump/dump.h"
#include "graph/graph.h"

// The block that gives, say, the 0 of x == null ? 0 : x.size, or -1. Behind the others, it costs them no
// jump.
static int stand_in_for_null(const methodinformation *minfo, const bbattribute *bb) {
    constexpr int MOST_CODE = 2;
    const cattr *branch = branch_of(bb);
    if (!branch || Get_OPC(branch) != OPC_ACMP1 || bb->n_fwd_entry != 2) return -1;
    const int null_side = Get_COMPARE(branch) == JMP_EQ ? 1 : 0;
    const bbattribute *stand_in = minfo->bb_table[bb->fwd_entry[null_side]],
                      *other = minfo->bb_table[bb->fwd_entry[1 - null_side]];
    const auto has_one_way = [](const bbattribute *b) { return b->n_bwd_entry == 1 && b->n_fwd_entry == 1; };
    const bool meet =
        has_one_way(stand_in) && has_one_way(other) && stand_in->fwd_entry[0] == other->fwd_entry[0];
    return meet && stand_in->n_code <= MOST_CODE ? stand_in->bb_id : -1;
}

// A block takes over the registers of one that was emitted before it. So what only rare blocks lead to lies
// with them, be it rare or not.
static bool lies_apart(const bbattribute *bb) { return bb->pass_word[1]; }

static void find_blocks_apart(methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo)) bb->pass_word[0] = (bb->attr2 & BBATTR2_JSR_RETURN) != 0;
    minfo->bb_table[0]->pass_word[0] = true;
    for (int i = 0; i < minfo->n_dfs_list; ++i) {
        bbattribute *bb = minfo->bb_table[minfo->dfs_list[i]];
        const bool is_led_to = bb->pass_word[0];  // by a block that lies before it
        bb->pass_word[1] = !is_led_to || bb->attr2 & BBATTR2_RARE_PATH;
        if (lies_apart(bb)) continue;
        const int stand_in = stand_in_for_null(minfo, bb);
        for (int k = 0; k < bb->n_fwd_entry; ++k)
            if (bb->fwd_entry[k] != stand_in)
                minfo->bb_table[std::abs(bb->fwd_entry[k])]->pass_word[0] = true;
    }
}

void lay_out_rare_paths(methodinformation *minfo) {
    if (option_word_b & B_NSEPARATE_RARE_PATH) return;
    find_blocks_apart(minfo);
    // The entry block stays first and the exit block last.
    std::stable_partition(minfo->dfs_list + 1, minfo->dfs_list + minfo->n_dfs_list - 1,
                          [minfo](int i) { return !lies_apart(minfo->bb_table[i]); });
    if (minfo->il_file) dump_dfs_list(minfo, minfo->il_file);
}
