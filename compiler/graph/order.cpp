// Puts a method's tables in order after its blocks have been edited.
//
// Only the successors, the operations and the exception ranges are taken as given. All else follows from
// them: what is reached, predecessors, loops, the order of the blocks.

#include <algorithm>
#include <cstdlib>

#include "memory/pool.h"
#include "graph/graph.h"
#include "trace/assert.h"

static bool ends_in_jsr(const bbattribute *bb) {
    return bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_JSR;
}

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
        if (ends_in_jsr(bb)) reach(Get_JSR_TARGET(last_code_bbattr(bb)));
    }
    for (int i = 1; i < minfo->n_bb - 1; ++i)
        if (Is_unreach_bbattr(minfo->bb_table[i])) retire(minfo->bb_table[i]);
    if (exit->n_bwd_entry > 0) exit->fwd_entry = wmem_new<int32_t>(minfo->wsid, exit->n_bwd_entry);
}

// Lists the exit's predecessors, and marks the blocks at which the try region may change.
static void note_edges(methodinformation *minfo) {
    const bbattribute *entry = minfo->bb_table[0];
    bbattribute *exit = term_bb_minfo(minfo);
    for (int i = 1; i < entry->n_fwd_entry; ++i)  // handlers and subroutines are entered from anywhere
        minfo->bb_table[std::abs(entry->fwd_entry[i])]->attr |= BBATTR_SET_TRY_REGION_NO;
    int n = 0;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        // A subroutine leaves its own number behind.
        if (bb->attr2 & BBATTR2_JSR_RETURN) bb->attr |= BBATTR_SET_TRY_REGION_NO;
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            bbattribute *to = minfo->bb_table[bb->fwd_entry[i]];
            if (to == exit) exit->fwd_entry[n++] = bb->bb_id;
            if (to->try_region_no != bb->try_region_no) to->attr |= BBATTR_SET_TRY_REGION_NO;
        }
    }
    jit_assert(n == exit->n_bwd_entry);
}

// Calls say where subroutines begin; the entry block lists those that are still called.
static void find_subroutines(methodinformation *minfo) {
    if (minfo->n_jsr_entry == 0) return;
    bbattribute *entry = minfo->bb_table[0];
    const int first = entry->n_fwd_entry - minfo->n_jsr_entry;
    const jsrinformation *old = minfo->jsr_entry;
    int n_calls = 0;
    for (const bbattribute *bb : reachable_blocks(minfo)) n_calls += ends_in_jsr(bb);
    auto *found = wmem_new<jsrinformation>(minfo->wsid, n_calls);
    auto *successors = wmem_new<int32_t>(minfo->wsid, first + n_calls);
    std::copy_n(entry->fwd_entry, first, successors);
    int n = 0;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (!ends_in_jsr(bb)) continue;
        cattr *jsr = last_code_bbattr(bb);
        int i = 0;
        while (i < n && successors[first + i] != -Get_JSR_TARGET(jsr)) ++i;
        if (i == n) {
            successors[first + n] = -Get_JSR_TARGET(jsr);
            found[n++].attr = old[Get_JSR_JINDEX(jsr)].attr;
        }
        jsr->index32 = i;
    }
    entry->fwd_entry = successors;
    entry->n_fwd_entry = first + n;
    minfo->jsr_entry = found;
    minfo->n_jsr_entry = minfo->jsr_entry_size = n;
}

// Calls in blocks that nothing reaches any more need no decision.
static void drop_lost_calls(methodinformation *minfo) {
    for (mlist **site = &minfo->callee_list; *site;) {
        if (Is_unreach_bbattr((*site)->bb))
            *site = (*site)->next;
        else
            site = &(*site)->next;
    }
}

void put_blocks_in_order(methodinformation *minfo) {
    count_edges(minfo);
    find_subroutines(minfo);
    drop_lost_calls(minfo);
    const bool has_new_start = minfo->bb_table[0]->fwd_entry[0] != 1;
    if (minfo->cins_list && (has_new_start || !(minfo->option_a & A_NBBRENUMBERING))) bb_renumbering(minfo);
    minfo->cins_list = nullptr;
    note_edges(minfo);
    find_loops(minfo);
    regenerate_dfs(minfo);
    invalidate_loops_of_subroutines(minfo);
}
