// Keeps the table of loops true while blocks leave it, and gives up the loops that are none.

#include "graph/graph.h"
#include "trace/assert.h"

// The last entry fills the gap, so the order of a level's blocks is not kept: 4, 7, 9 without 4
// becomes 9, 7. The block must be listed, since only the assertions bound the search.
static void remove_bb_from_level(loopattribute *level, const bbattribute *bb) {
    jit_assert(level->n_bb > 0);
    bbattribute **last = level->bb_table + level->n_bb - 1, **at = level->bb_table;
    while (*at != bb) {
        jit_assert(at != last);
        ++at;
    }
    *at = *last;
    --level->n_bb;
}

// An invalid loop has no `inner` any more, so its blocks are listed in `outer` alone. The block's
// own `loop_id` and flags stay as they are.
void remove_bb_from_loop(loopinformation *loop, bbattribute *bb) {
    if (!Is_valid_loop(loop)) {
        remove_bb_from_level(loop->outer, bb);
        return;
    }
    // Level 0 is the innermost, and a block is listed in its own level and those around it: with
    // `nest_level` 1 in a loop of three levels, it leaves levels 1 and 2.
    for (int level = bb->nest_level; level < loop->nest_level; ++level) {
        remove_bb_from_level(loop->inner[level], bb);
    }
}

void remove_exit_from_loop(loopinformation *loop, const bbattribute *bb) {
    loopattribute *outer = loop->outer;
    for (int i = 0; i < outer->n_loop_exit_bb;) {
        if (outer->loop_exit_bb[i] == bb->bb_id) {
            // `i` stays, because the entry moved here has not been compared yet.
            outer->loop_exit_bb[i] = outer->loop_exit_bb[--outer->n_loop_exit_bb];
        } else {
            ++i;
        }
    }
}

// Loops directly inside the removed one pass to the loop around it.
void remove_loop_from_table(methodinformation *minfo, loopinformation *loop) {
    for (int i = 0; i < minfo->n_loops; ++i) {
        if (minfo->loop_table[i]->outside == loop) minfo->loop_table[i]->outside = loop->outside;
    }
    loopinformation *last = minfo->loop_table[--minfo->n_loops];
    if (last == loop) return;
    minfo->loop_table[loop->id] = last;
    last->id = loop->id;
    // An id is an index into `loop_table`, so the blocks of the moved loop must follow it.
    for (int i = 0; i < last->outer->n_bb; ++i) last->outer->bb_table[i]->loop_id = last->id;
}

// The loop keeps its id and its place in the table, so callers may go on walking the table by
// index.
void invalidate_loop(loopinformation *loop) {
    loop->attr |= LOOPINFO_INVALID;
    loop->nest_level = 1;
    loop->inner = nullptr;
    // Blocks that nothing reaches, too: who takes them out of all counts finds them listed.
    for (int i = 0; i < loop->outer->n_bb; ++i) {
        bbattribute *bb = loop->outer->bb_table[i];
        jit_assert(bb->loop_id == loop->id);
        bb->attr |= BBATTR_WITHIN_INVALID_LOOP;
    }
}

// The level is entered again from within the loop, so it does go round.
static bool is_closed_level(const methodinformation *minfo, const loopinformation *loop, int level) {
    const loopattribute *a = loop->inner[level];
    if (a->ent == 0) return false;
    const int n_edges = minfo->bb_table[a->ent]->n_bwd_entry;
    int n_listed = 0;
    for (const bblist *node = a->pre_entry; node; node = node->next) {
        const bbattribute *from = node->bb;
        // Coming from a level further out is entering, not going round.
        if (Is_inloop_bbattr(from) && from->loop_id == loop->id && from->nest_level <= level) return true;
        ++n_listed;
    }
    // Predecessors missing from `pre_entry` count as edges from inside: with three edges and two
    // listed, the third closes the level.
    return n_edges > n_listed;
}

void invalidate_unclosed_loops(methodinformation *minfo) {
    for (int i = 0; i < minfo->n_loops; ++i) {
        loopinformation *loop = minfo->loop_table[i];
        if (!Is_valid_loop(loop)) continue;
        bool closed = false;
        for (int level = 0; level < loop->nest_level; ++level) closed |= is_closed_level(minfo, loop, level);
        // One closed level at any depth keeps the whole loop.
        if (!closed) invalidate_loop(loop);
    }
}

// A subroutine's code lies apart and begins with empty registers, so no loop's registers can span it.
void invalidate_loops_of_subroutines(methodinformation *minfo) {
    // Reads the subroutines' block lists, so `regenerate_dfs` must have rebuilt them. One shared
    // block is enough to give up a loop.
    for (int i = 0; i < minfo->n_jsr_entry; ++i) {
        const jsrinformation &jsr = minfo->jsr_entry[i];
        for (int k = 0; k < jsr.n_dfs_list; ++k) {
            const bbattribute *bb = minfo->bb_table[jsr.dfs_list[k]];
            if (!Is_inloop_bbattr(bb)) continue;
            loopinformation *loop = minfo->loop_table[bb->loop_id];
            if (Is_valid_loop(loop)) invalidate_loop(loop);
        }
    }
}
