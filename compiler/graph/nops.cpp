// Drops what earlier passes left empty: operations, and blocks on the way from a branch.
//
// Every block's operations are dense afterwards and n_code is their number. Chains of definitions name
// operations by position, so they are void.

#include <algorithm>

#include "graph/graph.h"
#include "ir/block_numbers.h"

void remove_nops(methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (bb->n_code == 0) continue;
        cattr **end = std::remove_if(bb->code, bb->code + bb->n_code, Is_nop_cattr);
        end = std::max(end, bb->code + 1);  // a block keeps one, so that a jump to it has an address
        minfo->n_code -= bb->code + bb->n_code - end;
        bb->n_code = end - bb->code;
    }
}

int behind_empty_blocks(const methodinformation *minfo, int id) {
    constexpr uint32_t NEEDED = BBATTR_HANDLER_ENTRY | BBATTR_JSR_ENTRY | BBATTR_ENTRY_PAD |
                                BBATTR_LOOP_ENTRY_POINT | BBATTR_LOOP_INNER_ENTRY_POINT |
                                BBATTR_LOOP_INNERMOST_ENTRY_POINT;
    constexpr int MOST_BLOCKS = 4;
    for (int i = 0; i < MOST_BLOCKS; ++i) {
        const bbattribute *bb = minfo->bb_table[id];
        if (bb->n_code == 0 || bb->n_fwd_entry != 1 || bb->attr & NEEDED ||
            bb->attr2 & BBATTR2_JSR_RETURN ||
            !std::all_of(bb->code, bb->code + bb->n_code,
                         [](const cattr *c) { return Is_nop_cattr(c) || Get_OPC(c) == OPC_GOTO; }))
            break;
        id = bb->fwd_entry[0];
    }
    return id;
}

bool skip_empty_blocks(methodinformation *minfo) {
    bool changed = false;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        for (int side = 0; side < 2 && bb->n_fwd_entry == 2; ++side) {
            const int from = bb->fwd_entry[side], to = behind_empty_blocks(minfo, from);
            if (to == bb->fwd_entry[1 - side])
                keep_edge(minfo, bb, 1 - side);  // both ways meet: nothing is decided
            else if (to != from)
                redirect_edges(bb, from, to);
            else
                continue;
            changed = true;
        }
    }
    return changed;
}
