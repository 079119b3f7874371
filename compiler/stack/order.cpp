// Puts a method's tables in order after its blocks have been edited.
//
// Only the successors, the operations and the exception ranges are taken as given. All else follows from them:
// what is reached, predecessors, loops, the order of the blocks.

#include "bytecode/bytecode.h"
#include "memory/pool.h"
#include "stack/stack.h"
#include "trace/assert.h"

static void retire(bbattribute *bb) {
    bb->attr = (bb->attr | BBATTR_UNREACHABLE_CODE) & ~BBATTR_LOOP_BITS;
    bb->n_fwd_entry = bb->n_code = 0;
}

// Finds what can be reached, and counts its operations and the edges between its blocks.
static void count_edges(methodinformation *minfo) {
    bbattribute *entry = minfo->bb_table[0], *exit = term_bb_minfo(minfo);
    auto *work = wmem_new<bbattribute *>(minfo->wsid_local, minfo->n_bb);
    int n_work = 0;
    for (int i = 1; i < minfo->n_bb; ++i) {
        minfo->bb_table[i]->n_bwd_entry = minfo->bb_table[i]->tile_id = 0;
        if (i < minfo->n_bb - 1) minfo->bb_table[i]->attr |= BBATTR_UNREACHABLE_CODE;
    }
    const auto reach = [&](int number) {
        bbattribute *bb = minfo->bb_table[number];
        ++bb->n_bwd_entry;
        if (!Is_unreach_bbattr(bb)) return;
        bb->attr &= ~(BBATTR_UNREACHABLE_CODE | BBATTR_WITHIN_EXCEPTION_HANDLE_CODE);
        work[n_work++] = bb;
    };
    for (int i = 0; i < entry->n_fwd_entry && entry->fwd_entry[i] > 0; ++i) reach(entry->fwd_entry[i]);
    minfo->n_code = 0;
    while (n_work > 0) {
        const bbattribute *bb = work[--n_work];
        minfo->n_code += bb->n_code;
        for (int i = 0; i < bb->n_fwd_entry; ++i) reach(bb->fwd_entry[i]);
        if (bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_JSR)
            reach(Get_JSR_TARGET(last_code_bbattr(bb)));
    }
    for (int i = 1; i < minfo->n_bb - 1; ++i)
        if (Is_unreach_bbattr(minfo->bb_table[i])) retire(minfo->bb_table[i]);
    if (exit->n_bwd_entry > 0) exit->fwd_entry = wmem_new<int32_t>(minfo->wsid, exit->n_bwd_entry);
}

// Lists the exit's predecessors, and marks where an edge leads into another try region.
static void note_edges(methodinformation *minfo) {
    bbattribute *exit = term_bb_minfo(minfo);
    int n = 0;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            bbattribute *to = minfo->bb_table[bb->fwd_entry[i]];
            if (to == exit) exit->fwd_entry[n++] = bb->bb_id;
            if (to->try_region_no != bb->try_region_no) to->attr |= BBATTR_SET_TRY_REGION_NO;
        }
    }
    jit_assert(n == exit->n_bwd_entry);
}

void put_blocks_in_order(methodinformation *minfo) {
    count_edges(minfo);
    note_edges(minfo);
    find_loops(minfo);
    regenerate_dfs(minfo);
    invalidate_loops_of_subroutines(minfo);
}
