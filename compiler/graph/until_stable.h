// Dataflow: the blocks are visited in some order, again and again, until a round changes nothing.
//
//     until_stable(in_order(minfo), [&](const bbattribute *bb) { ... return changed; });
#pragma once

#include "ir/method.h"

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
