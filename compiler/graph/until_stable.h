// Dataflow: the blocks are visited in some order, again and again, until a round changes nothing.
//
//     along_edges(in_order(minfo), [&](const bbattribute *bb) { ... return changed; });
#pragma once

#include "ir/method.h"
#include "trace/assert.h"

// A visit may depend on anything.
template <typename Blocks, typename Visit>
void until_stable(const Blocks &blocks, Visit visit) {
    for (bool changed = true; changed;) {
        changed = false;
        for (bbattribute *bb : blocks) changed |= visit(bb);
    }
}

// The blocks of a depth-first list, from its beginning or from its end; without entry, exit and unreachable
// ones.
class listed_blocks {
  public:
    struct iterator {
        const methodinformation *minfo;
        const int32_t *at, *end;
        int step;

        bbattribute *operator*() const { return minfo->bb_table[*at]; }
        iterator &operator++() { return at += step, skip(); }
        bool operator!=(const iterator &other) const { return at != other.at; }
        iterator &skip() {
            while (at != end && is_left_out(**this)) at += step;
            return *this;
        }
        bool is_left_out(const bbattribute *bb) const {
            return bb->bb_id == 0 || bb->bb_id == minfo->n_bb - 1 || Is_unreach_bbattr(bb);
        }
    };
    listed_blocks(const methodinformation *minfo, const int32_t *first, const int32_t *end, int step)
        : minfo(minfo), first(first), last(end), step(step) {}
    iterator begin() const { return iterator{minfo, first, last, step}.skip(); }
    iterator end() const { return {minfo, last, last, step}; }

    const methodinformation *minfo;

  private:
    const int32_t *first, *last;
    int step;
};

inline listed_blocks in_order(const methodinformation *minfo, const int32_t *list, int n) {
    return {minfo, list, list + n, 1};
}
inline listed_blocks in_order(const methodinformation *minfo) {
    return in_order(minfo, minfo->dfs_list, minfo->n_dfs_list);
}
inline listed_blocks from_the_end(const methodinformation *minfo, const int32_t *list, int n) {
    return {minfo, list + n - 1, list - 1, -1};
}

// A round depends on what the blocks before each block say, or those behind it, and goes from them to it. So
// without loops, handlers and subroutines one is enough. Loops that only a switch closes are counted at level
// 2 alone.
template <typename Round>
void repeat_along_edges(const methodinformation *minfo, Round round) {
    const bool once = minfo->n_loops == 0 && minfo->bb_table[0]->n_fwd_entry == 1 &&
                      !(minfo->contents & CONTENTS_SWITCH_BACK);
    while (round() && !once) {
    }
#if KESTR_DEBUG
    jit_assert(!round());
#endif
}

template <typename Visit>
void along_edges(const listed_blocks &blocks, Visit visit) {
    repeat_along_edges(blocks.minfo, [&] {
        bool changed = false;
        for (bbattribute *bb : blocks) changed |= visit(bb);
        return changed;
    });
}
