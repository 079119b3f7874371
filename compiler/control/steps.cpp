// What the driver does itself between the passes of other rooms.

#include <algorithm>

#include "control/driver.h"
#include "graph/graph.h"
#include "regs/regs.h"

bool measure_stacks(Attempt &a) {
    methodinformation *minfo = a.minfo;
    minfo->max_int_stack = minfo->max_fp_stack = 0;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (bb->n_code == 0) continue;
        minfo->max_int_stack = std::max<int>(minfo->max_int_stack, bb->max_int_stack_index);
        minfo->max_fp_stack = std::max<int>(minfo->max_fp_stack, bb->max_fp_stack_index);
        if (minfo->maxstack == 0) continue;
        bb->entry_int_index = bb->code[0]->int_stack_top_in + 1;
        bb->entry_fp_index = bb->code[0]->fp_stack_top_in + 1;
    }
    return true;
}

// Loops and tiles decide for all their blocks at once which locals live in registers.
bool mark_regions(Attempt &a) {
    static_assert(LOOPINFO_TRY_RANGE == +TILE_TRY_RANGE && LOOPINFO_NO_FP_CACHE == +TILE_NO_FP_CACHE &&
                  LOOPINFO_FP_FLOOR_5 == +TILE_FP_FLOOR_5);
    methodinformation *minfo = a.minfo;
    for (int i = 1; i < minfo->n_bb - 1; ++i) {
        const bbattribute *bb = minfo->bb_table[i];
        uint32_t bits = 0;
        if (Is_intry_bbattr(bb)) bits |= LOOPINFO_TRY_RANGE;
        if (bb->attr2 & BBATTR2_CALLS) bits |= LOOPINFO_NO_FP_CACHE;
        if (bb->attr & BBATTR_DOUBLE_EXP) bits |= LOOPINFO_FP_FLOOR_5;
        if (Is_inloop_bbattr(bb) && !Is_invalidloop_bbattr(bb)) {
            minfo->loop_table[bb->loop_id]->attr |= bits;
        } else if (bb->tile_id > NON_TILE_ID) {
            if (bb->n_invoke_bb) bits |= TILE_HOLDS_INVOKE;
            minfo->tile_table[bb->tile_id - 1].flags |= bits;
        }
    }
    return true;
}

// ---- Steps of the optimisers

void Steps::stop(int number) { throw StepFailed{number}; }

int order_blocks(methodinformation *m) { return put_blocks_in_order(m), 1; }

int join_blocks(methodinformation *m) {
    int joined;
    if (bb_straightening(m, 0, &joined)) return 0;
    if (joined) put_blocks_in_order(m);
    return 1;
}

int straighten(methodinformation *minfo) {
    int joined;
    const int failed = bb_straightening(minfo, 1, &joined);
    minfo->after_bb_straightening = 1;
    return failed;
}

// Joined blocks are unreachable by now.
bool has_joined_blocks(const methodinformation *minfo) {
    auto is_gone = [&](int id) { return Is_unreach_bbattr(minfo->bb_table[id]); };
    return std::any_of(minfo->dfs_list, minfo->dfs_list + minfo->n_dfs_list, is_gone);
}

int follow_graph(methodinformation *minfo, dfq_attr *dfq) {
    if (!(dfq->flags & DFQ_CFG_CHANGED)) return 0;
    dfq->flags &= ~DFQ_CFG_CHANGED;
    order_blocks_anew(minfo, dfq);
    return 0;
}

int compact_tables(methodinformation *minfo, int first, int last) {
    for (int i = first; i <= last; i++)
        if (compact_BB_locals_tbl(minfo, minfo->bb_table[i])) return 1;
    return 0;
}
