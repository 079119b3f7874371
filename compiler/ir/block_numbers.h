// The one walk over all places that hold the number of a block.
//
// Whoever renumbers, copies or checks blocks goes this way. What is not met here names blocks by their
// records.
#pragma once

#include <cstdlib>

#include "ir/catch_frame.h"
#include "ir/method.h"

// Where the operation jumps, null when it does not jump. A switch has its targets in the block's successors.
inline int32_t *jump_target(cattr *c) {
    const bool jumps = Is_branch_cattr(c) || opc_within(c, OPC_JSR, OPC_JSR) || Get_OPC(c) == OPC_GOTO ||
                       Get_OPC(c) == OPC_CHA_PATCH;
    return jumps ? &c->op1 : nullptr;
}

// The number of the first block of the inlined body that the jump leaves, or null.
inline int32_t *base_block(cattr *c) {
    return Get_OPC(c) == OPC_GOTO && Get_TYPE(c) != 0 && c->index32 != 0 ? &c->index32 : nullptr;
}

// In the successors of a block and its operations: visit(int32_t &number). The exit block's successors are
// its predecessors.
template <typename Visit>
void for_each_number_in_block(bbattribute *bb, Visit visit) {
    for (int i = 0; i < bb->n_fwd_entry; ++i) visit(bb->fwd_entry[i]);
    for (int i = 0; i < bb->n_code; ++i) {
        if (int32_t *target = jump_target(bb->code[i])) visit(*target);
        if (int32_t *base = base_block(bb->code[i])) visit(*base);
    }
}

inline void redirect_edges(bbattribute *bb, int from, int to) {
    for_each_number_in_block(bb, [=](int32_t &number) {
        if (number == from) number = to;
    });
}

template <typename Visit>
void for_each_number_in_level(loopattribute *level, Visit visit) {
    visit(level->top_index);
    visit(level->bot_index);
    if (level->ent) visit(level->ent);
    for (int i = 0; level->loop_exit_bb && i < level->n_loop_exit_bb; ++i) visit(level->loop_exit_bb[i]);
}

// In the whole method, unreachable blocks left out.
template <typename Visit>
void for_each_block_number(methodinformation *minfo, Visit visit) {
    bbattribute *entry = minfo->bb_table[0], *exit = term_bb_minfo(minfo);
    for (int i = 0; i < entry->n_fwd_entry; ++i) {  // subroutines stand there with a minus
        int32_t number = std::abs(entry->fwd_entry[i]);
        visit(number);
        entry->fwd_entry[i] = entry->fwd_entry[i] < 0 ? -number : number;
    }
    for (bbattribute *bb : reachable_blocks(minfo)) for_each_number_in_block(bb, visit);
    for (int i = 0; i < exit->n_bwd_entry; ++i) visit(exit->fwd_entry[i]);

    for (int i = 0; i < minfo->n_dfs_list; ++i) visit(minfo->dfs_list[i]);
    for (int i = 0; i < minfo->n_jsr_entry; ++i) {
        const jsrinformation &jsr = minfo->jsr_entry[i];
        for (int k = 0; k < jsr.n_dfs_list; ++k) visit(jsr.dfs_list[k]);
    }
    for (int i = 0; i < minfo->n_loops; ++i) {
        loopinformation *loop = minfo->loop_table[i];
        for (int level = 0; Is_valid_loop(loop) && level < loop->nest_level - 1; ++level)
            for_each_number_in_level(loop->inner[level], visit);
        for_each_number_in_level(loop->outer, visit);
    }
    // Start and end of an exception range are only compared with each other.
    const methodblock *mb = minfo->mb;
    for (int i = 0; i < mb->exception_table_length; ++i)
        visit(static_cast<cf_jit *>(mb->exception_table[0].compiled_CatchFrame)[i].handler);
}
