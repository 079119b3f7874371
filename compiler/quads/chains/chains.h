// Chains: which definitions reach a use of a local, and which uses a definition reaches.
//
//   reaching.cpp         builds them
//   reference_lists.cpp  sets of definitions as sorted lists
//   upkeep.cpp           keeps them while operations go, and follows them
//   useless.cpp          drops what no effect depends on, checks that cannot fail, loops that only count
//   register_wishes.cpp  a value is computed in the register where it will be wanted
//
// Off unless QUD_DU is asked for, and with it the distances of next_uses.cpp and the marks of
// call_dominance.cpp: what they find costs more to find than it saves.
//
// They name operations by block and position. While MATTR_CHAINS_STALE is clear they are true, so whoever
// moves, changes or drops operations by other means than `remove_with_chains` sets it. A handler or a
// subroutine may read what any definition has left.
#pragma once

#include "quads/quads.h"

// An operation: its block in the low half, its position in the high one.
using Reference = uint32_t;
constexpr Reference NO_REFERENCE = 0;
constexpr Reference METHOD_ENTRY = 0xFFFF0000;  // what a parameter holds, or nothing yet
inline Reference reference_to(const bbattribute *bb, int position) { return position << 16 | bb->bb_id; }
inline bool is_operation(Reference r) { return r & 0xFFFF; }
inline int block_of(Reference r) { return r & 0xFFFF; }
inline int position_of(Reference r) { return r >> 16; }
inline cattr *operation_at(const methodinformation *minfo, Reference r) {
    return minfo->bb_table[block_of(r)]->code[position_of(r)];
}

inline bool has_chains(const methodinformation *minfo) { return !Is_attr_minfo(minfo, MATTR_CHAINS_STALE); }
// Calls `visit(Reference)` for each end of the operand's chain, ascending.
template <typename Visit>
void for_each_reference(const dunit *operand, Visit visit) {
    if (tag_dunit(operand) & TAG_SINGLE_CHAIN) {
        if (operand->chain != NO_REFERENCE) visit(operand->chain);
        return;
    }
    for (auto *node = reinterpret_cast<const chain_node *>(operand->chain); node; node = node->next)
        visit(Reference{static_cast<uint32_t>(node->index) << 16 | node->bb});
}
// The only end of the chain, or NO_REFERENCE.
inline Reference only_reference(const dunit *operand) {
    return tag_dunit(operand) & TAG_SINGLE_CHAIN ? operand->chain : NO_REFERENCE;
}

// Clears MATTR_CHAINS_STALE, unless the method is too large.
void build_chains(methodinformation *minfo);

// ---- upkeep.cpp
void add_reference(methodinformation *minfo, dunit *operand, Reference to);
void remove_with_chains(methodinformation *minfo, Reference at);
// Marks an operation and all that it depends on; `marked` has a byte for each operation of each block.
void mark_needed(const methodinformation *minfo, uint8_t *const *marked, Reference at);

// ---- Passes over the chains; each does nothing without them. 0: done.
int drop_useless(methodinformation *minfo);
int pass_register_wishes(methodinformation *minfo);
