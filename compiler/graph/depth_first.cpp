// Orders the blocks: the depth-first list, which is the order of passes and of the code.
//
// It is a reverse postorder, so a block stands behind all its predecessors but those of backward edges. Where
// the walk has a choice, paths out of a loop and to the method's exit go behind what is more likely to run.
// Blocks that only exceptions reach follow the others; those that only jsr reaches stand in lists of their
// own. The walk also finds the loops' entries, and the blocks that nothing reaches, which leave all counts.

#include <algorithm>

#include "dump/dump.h"
#include "graph/graph.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "trace/assert.h"

namespace {

struct frame {
    bbattribute *bb;
    int32_t next;  // successor to look at next
    bool any;      // the preferred ones have been taken
};

struct walker {
    methodinformation *minfo;
    bbattribute *exit;
    uint32_t *ever;    // visited by some walk
    uint32_t *passed;  // by this one
    frame *stack;
    int32_t *list;  // filled from the back
    int32_t n_free;
    uint32_t attr;      // given to each block
    uint32_t *removed;  // unreachable and in no count any more
    bool again;         // the loops' entries and the exit's predecessors are known
};

// ---- Entries of loops

void set_entry(loopinformation *loop, loopattribute *level, bbattribute *bb) {
    if (level->ent == 0) {
        level->ent = bb->bb_id;
        level->bwd_entry = bb;
    } else if (level->ent != bb->bb_id && Is_valid_loop(loop)) {
        invalidate_loop(loop);
    }
}

void add_pre_entry(const walker &w, loopattribute *level, bbattribute *from) {
    auto *node = wmem_new<bblist>(w.minfo->wsid);
    *node = {from, level->pre_entry};
    level->pre_entry = node;
}

// An edge leads to `to`, which lies in a loop. Levels that it enters get `to` as their entry; every level
// entered there, by a backward edge too, lists `from`.
void note_loop_entry(const walker &w, bbattribute *from, bbattribute *to) {
    loopinformation *loop = w.minfo->loop_table[to->loop_id];
    const bool outside = !Is_inloop_bbattr(from) || from->loop_id != to->loop_id;
    if (outside) {
        if (loop->outer->ent == to->bb_id) {
            loop->attr &= ~LOOPINFO_ONE_ENTRY;
        } else if (loop->outer->ent == 0) {
            loop->attr |= LOOPINFO_ONE_ENTRY;
            to->attr |= BBATTR_LOOP_ENTRY_POINT;
        }
        set_entry(loop, loop->outer, to);
    }
    if (!Is_valid_loop(loop)) {
        if (outside) add_pre_entry(w, loop->outer, from);
        return;
    }
    const int end = outside ? loop->nest_level - 1 : from->nest_level;
    for (int level = to->nest_level; level < end && Is_valid_loop(loop); ++level) {
        to->attr |= BBATTR_LOOP_INNER_ENTRY_POINT;
        if (to->nest_level == 0) to->attr |= BBATTR_LOOP_INNERMOST_ENTRY_POINT;
        set_entry(loop, loop->inner[level], to);
    }
    for (int level = 0; level < loop->nest_level && Is_valid_loop(loop); ++level) {
        if (loop->inner[level]->ent == to->bb_id) add_pre_entry(w, loop->inner[level], from);
    }
}

// ---- The walk

void enter_block(walker &w, bbattribute *bb) {
    const bool first_visit = mark_bit(w.ever, bb->bb_id);
    set_bit(w.passed, bb->bb_id);
    if (Is_unreach_bbattr(bb)) {
        bb->attr &= ~BBATTR_UNREACHABLE_CODE;
        w.exit->n_bwd_entry += bb->tile_id;
        bb->tile_id = 0;
    }
    bb->attr |= w.attr;
    if (!first_visit || w.again) return;
    for (int i = bb->n_fwd_entry - 1; i >= 0; --i) {
        bbattribute *to = w.minfo->bb_table[bb->fwd_entry[i]];
        if (Is_inloop_bbattr(to)) note_loop_entry(w, bb, to);
        if (to == w.exit) {
            jit_assert(to->n_fwd_entry < to->n_bwd_entry);
            to->fwd_entry[to->n_fwd_entry++] = bb->bb_id;  // the exit block lists its predecessors
        }
    }
}

// Whether the block's i-th successor goes behind the others.
bool is_laid_out_late(const walker &w, const bbattribute *bb, int i) {
    const bbattribute *to = w.minfo->bb_table[bb->fwd_entry[i]];
    if (Is_inloop_bbattr(bb) && (!Is_inloop_bbattr(to) || to->loop_id != bb->loop_id)) return true;
    if (Is_attr_bbattr(bb, BBATTR_PREFER_TARGET)) return i == 0;
    return to != w.exit && to->n_fwd_entry > 0 && to->fwd_entry[0] == w.exit->bb_id;
}

// The unvisited successor to descend into, or null. What is taken first ends up furthest behind.
bbattribute *choose_successor(const walker &w, frame &f) {
    for (;;) {
        while (f.next >= 0) {
            const int i = f.next--;
            const int to = f.bb->fwd_entry[i];
            if (!get_bit(w.passed, to) && (f.any || is_laid_out_late(w, f.bb, i)))
                return w.minfo->bb_table[to];
        }
        if (f.any) return nullptr;
        f.any = true;
        f.next = f.bb->n_fwd_entry - 1;
    }
}

void walk_from(walker &w, int start) {
    int sp = 0;
    const auto push = [&](bbattribute *bb) {
        jit_assert(sp < w.minfo->n_bb);
        enter_block(w, bb);
        w.stack[sp++] = {bb, bb->n_fwd_entry - 1, false};
    };
    push(w.minfo->bb_table[start]);
    while (sp > 0) {
        if (bbattribute *to = choose_successor(w, w.stack[sp - 1])) {
            push(to);
        } else {
            jit_assert(0 < w.n_free);
            w.list[--w.n_free] = w.stack[--sp].bb->bb_id;
        }
    }
}

// ---- Blocks that the list leaves out

void mark_unreachable(const walker &w) {
    for (int i = 1; i < w.minfo->n_bb - 1; ++i) {
        bbattribute *bb = w.minfo->bb_table[i];
        if (get_bit(w.passed, i) || get_bit(w.removed, i)) continue;
        bb->attr |= BBATTR_UNREACHABLE_CODE;
        for (int s = 0; s < bb->n_fwd_entry; ++s) {
            if (bb->fwd_entry[s] != w.exit->bb_id) continue;
            jit_assert(w.exit->n_bwd_entry > 0);
            --w.exit->n_bwd_entry;
            ++bb->tile_id;
        }
    }
}

void leave_loop(methodinformation *minfo, bbattribute *bb) {
    loopinformation *loop = minfo->loop_table[bb->loop_id];
    remove_bb_from_loop(loop, bb);
    if (loop->outer->n_bb == 0) {
        remove_loop_from_table(minfo, loop);
    } else if (Is_valid_loop(loop)) {
        remove_exit_from_loop(loop, bb);
    }
}

// Takes the blocks that no walk has met out of every count, and those that lose their last predecessor by it.
void remove_unreachable(const walker &w) {
    methodinformation *minfo = w.minfo;
    for (bool again = true; again;) {
        again = false;
        for (int i = 1; i < minfo->n_bb - 1; ++i) {
            bbattribute *bb = minfo->bb_table[i];
            if (get_bit(w.ever, i) || !mark_bit(w.removed, i)) continue;
            jit_assert(Is_unreach_bbattr(bb));
            minfo->n_code -= bb->n_code;
            if (Is_inloop_bbattr(bb)) leave_loop(minfo, bb);
            for (int s = 0; s < bb->n_fwd_entry; ++s) {
                bbattribute *to = minfo->bb_table[bb->fwd_entry[s]];
                if (to == w.exit && bb->tile_id > 0) continue;  // taken off already
                jit_assert(to->n_bwd_entry > 0);
                if (--to->n_bwd_entry > 0 || to == w.exit) continue;
                to->attr |= BBATTR_UNREACHABLE_CODE;
                clear_bit(w.ever, to->bb_id);
                again |= to->bb_id < i;
            }
            if (bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_JSR)  // the subroutine has lost a call
                --minfo->bb_table[Get_JSR_TARGET(last_code_bbattr(bb))]->n_bwd_entry;
            bb->n_fwd_entry = 0;
        }
    }
}

// ---- Subroutines

void list_subroutines(walker &w) {
    methodinformation *minfo = w.minfo;
    const bbattribute *entry = minfo->bb_table[0];
    const int first = entry->n_fwd_entry - minfo->n_jsr_entry, n_words = bit_words(minfo->n_bb);
    const uint32_t *main = w.passed;
    w.passed = wmem_new<uint32_t>(minfo->wsid_local, n_words);
    w.list = wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb);
    w.attr = 0;
    for (int i = 0; i < minfo->n_jsr_entry; ++i) {
        jsrinformation &jsr = minfo->jsr_entry[i];
        const int start = -entry->fwd_entry[first + i];
        jit_assert(start > 0 && start < minfo->n_bb);
        if (get_bit(w.removed, start)) {
            jsr.n_dfs_list = 0;
            continue;
        }
        if (get_bit(main, start)) {  // the method runs into it without a jsr as well
            jsr.attr |= JSR_NOBODY;
            jsr.dfs_list = wmem_new<int32_t>(minfo->wsid);
            jsr.dfs_list[0] = start;
            continue;
        }
        std::copy_n(main, n_words, w.passed);
        set_bit(w.passed, w.exit->bb_id);
        w.n_free = minfo->n_bb;
        walk_from(w, start);
        jsr.n_dfs_list = minfo->n_bb - w.n_free;
        jsr.dfs_list = wmem_new<int32_t>(minfo->wsid, jsr.n_dfs_list);
        std::copy_n(w.list + w.n_free, jsr.n_dfs_list, jsr.dfs_list);
    }
}

// A subroutine whose every call has turned out to be unreachable.
void drop_removed_from_subroutines(methodinformation *minfo) {
    for (int i = 0; i < minfo->n_jsr_entry; ++i) {
        jsrinformation &jsr = minfo->jsr_entry[i];
        const auto is_removed = [&](int bb) { return Is_unreach_bbattr(minfo->bb_table[bb]); };
        jsr.n_dfs_list =
            std::remove_if(jsr.dfs_list, jsr.dfs_list + jsr.n_dfs_list, is_removed) - jsr.dfs_list;
    }
}

void order_blocks(methodinformation *minfo, bool again) {
    const int n_bb = minfo->n_bb;
    walker w{};
    w.minfo = minfo;
    w.again = again;
    w.exit = term_bb_minfo(minfo);
    w.ever = wmem_new<uint32_t>(minfo->wsid_local, bit_words(n_bb));
    w.passed = wmem_new<uint32_t>(minfo->wsid_local, bit_words(n_bb));
    w.removed = wmem_new<uint32_t>(minfo->wsid_local, bit_words(n_bb));
    for (int i = 1; again && i < n_bb - 1; ++i) {
        if (Is_unreach_bbattr(minfo->bb_table[i])) set_bit(w.removed, i);
    }
    w.stack = wmem_new<frame>(minfo->wsid_local, n_bb);
    w.list = wmem_new<int32_t>(minfo->wsid, 2 * minfo->bb_table_size);
    w.n_free = n_bb - 1;
    w.list[w.n_free] = w.exit->bb_id;
    for (uint32_t *bits : {w.ever, w.passed}) {
        set_bit(bits, 0);
        set_bit(bits, w.exit->bb_id);
    }
    jit_assert(w.exit->n_fwd_entry == 0);

    bbattribute *entry = minfo->bb_table[0];
    jit_assert(entry->fwd_entry[0] == 1);
    const int n_entries = entry->n_fwd_entry - minfo->n_jsr_entry;  // block 1 and the handlers
    for (int i = 0; i < n_entries && !again; ++i) {
        bbattribute *to = minfo->bb_table[entry->fwd_entry[i]];
        if (Is_inloop_bbattr(to)) note_loop_entry(w, entry, to);
    }
    walk_from(w, 1);
    const int after_handlers = w.n_free;
    w.attr = BBATTR_WITHIN_EXCEPTION_HANDLE_CODE;
    for (int i = 1; i < n_entries; ++i) {
        if (!get_bit(w.passed, entry->fwd_entry[i])) walk_from(w, entry->fwd_entry[i]);
    }
    std::rotate(w.list + w.n_free, w.list + after_handlers, w.list + n_bb - 1);
    jit_assert(0 < w.n_free);
    w.list[--w.n_free] = 0;
    entry->n_bwd_entry = 0;
    minfo->dfs_list = w.list + w.n_free;
    minfo->n_dfs_list = n_bb - w.n_free;

    mark_unreachable(w);
    trace_blocks(minfo,
                 "\nAAAAAAAAAA end of Update basic block index to nccb list [%s %s {%s}] 4444444444\n");
    if (minfo->n_jsr_entry > 0) {
        list_subroutines(w);
        trace_blocks(minfo,
                     "\nBBBBBBBBBB end of Update basic block index to nccb list [%s %s {%s}] 4444444444\n");
    }
    remove_unreachable(w);
    drop_removed_from_subroutines(minfo);
    w.exit->n_fwd_entry = 0;
}

}  // namespace

void generate_dfs_list(methodinformation *minfo) { order_blocks(minfo, false); }

void regenerate_dfs(methodinformation *minfo) {
    for (int i = 0; i < minfo->n_jsr_entry; ++i) minfo->jsr_entry[i].attr &= ~JSR_NOBODY;
    order_blocks(minfo, true);
}
