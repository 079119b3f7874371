// Makes the loop table from the loop regions, and keeps it in order while blocks go.
//
// A valid loop has levels, innermost first; each lists its blocks. A loop with a try range in it shrinks to
// its inner levels that lie outside the range; what remains of it is an invalid loop, linked by `outside`.

#include <algorithm>
#include <numeric>

#include "bytecode/front_end.h"

namespace {

struct builder {
    methodinformation *minfo;
    const pc_entry *pc2bb;
    int32_t *exits;        // scratch: the loop's exit edges
    bbattribute **blocks;  // scratch: an invalid loop's blocks
    int32_t *next;         // see next_open
};

loopattribute *make_level(const builder &b, const loop_region &region, int level) {
    methodinformation *minfo = b.minfo;
    auto *a = wmem_new<loopattribute>(minfo->wsid);
    a->top_index = b.pc2bb[region.tops[level]].bb_no;
    a->bot_index = b.pc2bb[region.bottoms[level]].bb_no;
    a->level = level;
    jit_assert(0 < a->top_index && a->top_index <= a->bot_index && a->bot_index < minfo->n_bb - 1);
    a->bb_table_size = a->bot_index - a->top_index + 1;
    // Room for the blocks that inlining adds.
    for (int i = a->top_index; i <= a->bot_index; ++i) a->bb_table_size += minfo->bb_table[i]->n_inlinable;
    a->bb_table = wmem_new<bbattribute *>(minfo->wsid, a->bb_table_size);
    return a;
}

void list_block(loopattribute *level, bbattribute *bb) {
    jit_assert(level->n_bb < level->bb_table_size);
    level->bb_table[level->n_bb++] = bb;
}

bool is_within(const loopattribute *level, int bb) {
    return level->top_index <= bb && bb <= level->bot_index;
}

void add_invalid_block(loopinformation *loop, bbattribute *bb) {
    bb->attr = (bb->attr & ~BBATTR_LOOP_BITS) | BBATTR_WITHIN_LOOP | BBATTR_WITHIN_INVALID_LOOP;
    bb->loop_id = loop->id;
    bb->nest_level = 0;
    list_block(loop->outer, bb);
}

// Shrinks the loop to its levels up to `valid`, none of which holds the block `in_try`. False: there is no
// such level.
bool split_loop(const builder &b, loopinformation *loop, int valid, int in_try) {
    if (valid < 0) return false;
    methodinformation *minfo = b.minfo;
    loopattribute *old_outer = loop->outer, *outer = loop->inner[valid];
    jit_assert(old_outer->top_index <= in_try && in_try <= old_outer->bot_index);
    jit_assert(valid < loop->nest_level - 1 && minfo->n_loops < minfo->loop_table_size);

    auto *rest = wmem_new<loopinformation>(minfo->wsid);
    rest->id = minfo->n_loops;
    rest->attr = LOOPINFO_FRONT_END | LOOPINFO_INVALID | (loop->attr & LOOPINFO_WITH_MMI_TRANSFER_POINT);
    loop->attr &= ~LOOPINFO_WITH_MMI_TRANSFER_POINT;
    rest->nest_level = 1;
    rest->outer = old_outer;
    rest->outside = loop->outside;
    loop->outside = rest;
    minfo->loop_table[minfo->n_loops++] = rest;

    old_outer->level = 0;
    old_outer->n_bb = old_outer->n_loop_exit_bb = 0;
    for (int i = old_outer->top_index; i <= old_outer->bot_index; ++i) {
        bbattribute *bb = minfo->bb_table[i];
        if (is_within(outer, i)) {
            bb->attr &= ~BBATTR_LOOP_BITS;  // marked again when the loop is scanned anew
        } else {
            add_invalid_block(rest, bb);
        }
    }
    loop->outer = outer;
    loop->nest_level = valid + 1;
    return true;
}

// Notes where the block's successors leave the loop and the block's own level.
void note_exits(const builder &b, loopinformation *loop, bbattribute *bb) {
    loopattribute *outer = loop->outer;
    for (int i = 0; i < bb->n_fwd_entry; ++i) {
        const int successor = std::abs(bb->fwd_entry[i]);
        if (!is_within(outer, successor)) {
            bb->attr |= BBATTR_LOOP_EXIT_POINT;
            b.exits[outer->n_loop_exit_bb++] = bb->bb_id;
        }
        for (int level = bb->nest_level; level < loop->nest_level - 1; ++level) {
            if (is_within(loop->inner[level], successor)) break;
            if (level == bb->nest_level) {
                bb->attr |= level == 0 ? BBATTR_LOOP_INNERMOST_EXIT_POINT : BBATTR_LOOP_INNER_EXIT_POINT;
            }
            ++loop->inner[level]->n_loop_exit_bb;
        }
    }
}

// Lists the loop's blocks in its levels. Returns the first block that lies in a try range, which ends the
// scan, or 0.
int scan_blocks(const builder &b, loopinformation *loop) {
    for (int level = 0; level < loop->nest_level; ++level) {
        loop->inner[level]->n_bb = loop->inner[level]->n_loop_exit_bb = 0;
    }
    loopattribute *outer = loop->outer;
    for (int i = outer->top_index; i <= outer->bot_index; ++i) {
        bbattribute *bb = b.minfo->bb_table[i];
        int level = 0;
        while (level < loop->nest_level - 1 && !is_within(loop->inner[level], i)) ++level;
        bb->loop_id = loop->id;
        bb->nest_level = level;
        bb->attr |= BBATTR_WITHIN_LOOP;
        if (level < loop->nest_level - 1) bb->attr |= BBATTR_WITHIN_INNER_LOOP;
        if (level == 0) bb->attr |= BBATTR_WITHIN_INNERMOST_LOOP;
        if (Is_intry_bbattr(bb)) return i;
        for (; level < loop->nest_level; ++level) list_block(loop->inner[level], bb);
        note_exits(b, loop, bb);
    }
    return 0;
}

void give_up_loop(const builder &b, loopinformation *loop) {
    loop->attr |= LOOPINFO_INVALID;
    loop->nest_level = 1;
    loop->inner = nullptr;
    loop->outer->level = 0;
    loop->outer->n_bb = loop->outer->n_loop_exit_bb = 0;
    for (int i = loop->outer->top_index; i <= loop->outer->bot_index; ++i) {
        add_invalid_block(loop, b.minfo->bb_table[i]);
    }
}

void make_loop(const builder &b, const loop_region &region, int id) {
    methodinformation *minfo = b.minfo;
    auto *loop = wmem_new<loopinformation>(minfo->wsid);
    minfo->loop_table[id] = loop;
    loop->id = id;
    loop->attr = LOOPINFO_FRONT_END | region.attr;
    loop->nest_level = region.n_levels;
    loop->inner = wmem_new<loopattribute *>(minfo->wsid, region.n_levels);
    for (int level = 0; level < region.n_levels; ++level) loop->inner[level] = make_level(b, region, level);
    loop->outer = loop->inner[region.n_levels - 1];

    while (const int in_try = scan_blocks(b, loop)) {
        if (!split_loop(b, loop, minfo->bb_table[in_try]->nest_level - 1, in_try)) {
            give_up_loop(b, loop);
            return;
        }
    }
    loopattribute *outer = loop->outer;
    minfo->bb_table[outer->top_index]->attr |= BBATTR_LOOP_REGION_TOP;
    minfo->bb_table[outer->bot_index]->attr |= BBATTR_LOOP_REGION_BOTTOM;
    if (outer->n_loop_exit_bb > 0) {
        outer->loop_exit_bb = wmem_new<int32_t>(minfo->wsid, outer->n_loop_exit_bb);
        std::copy_n(b.exits, outer->n_loop_exit_bb, outer->loop_exit_bb);
    }
}

// The next block from `bb` on that still matters to an enclosing region: it lies in no loop, or in one whose
// `outside` is not known yet. Methods with thousands of nested regions stay cheap by it.
int next_open(const builder &b, int bb) {
    int end = bb;
    while (b.next[end] != end) end = b.next[end];
    while (b.next[bb] != end) {
        const int next = b.next[bb];
        b.next[bb] = end;
        bb = next;
    }
    return end;
}

// Lists the blocks of an invalid region that belong to no other loop.
void make_invalid_loop(const builder &b, const loop_region &region, int id) {
    methodinformation *minfo = b.minfo;
    auto *loop = wmem_new<loopinformation>(minfo->wsid);
    minfo->loop_table[id] = loop;
    loop->id = id;
    loop->attr = LOOPINFO_FRONT_END | region.attr;
    loop->nest_level = 1;
    loopattribute *outer = loop->outer = wmem_new<loopattribute>(minfo->wsid);
    const int top = b.pc2bb[region.tops[0]].bb_no, bottom = b.pc2bb[region.bottoms[0]].bb_no;
    jit_assert(0 < top && top <= bottom && bottom < minfo->n_bb - 1);

    int n = 0;
    for (int i = next_open(b, top); i <= bottom; i = next_open(b, i + 1)) {
        bbattribute *bb = minfo->bb_table[i];
        if (!Is_inloop_bbattr(bb)) {
            b.blocks[n++] = bb;
            outer->bb_table_size += 1 + bb->n_inlinable;
        } else if (loopinformation *within = minfo->loop_table[bb->loop_id]; !within->outside) {
            within->outside = loop;
        }
        if (i < bottom) b.next[i] = i + 1;
    }
    jit_assert(n > 0);
    outer->bb_table = wmem_new<bbattribute *>(minfo->wsid, outer->bb_table_size);
    for (int i = 0; i < n; ++i) add_invalid_block(loop, b.blocks[i]);
    outer->top_index = b.blocks[0]->bb_id;
    outer->bot_index = b.blocks[n - 1]->bb_id;
}

}  // namespace

void fast_gen_loop(methodinformation *minfo, const loop_region *regions, const pc_entry *pc2bb) {
    const int n_regions = minfo->n_loops;
    int n_edges = 0;
    for (int i = 0; i < minfo->n_bb; ++i) n_edges += minfo->bb_table[i]->n_fwd_entry;
    const builder b{minfo, pc2bb, wmem_new<int32_t>(minfo->wsid_local, n_edges),
                    wmem_new<bbattribute *>(minfo->wsid_local, minfo->n_bb),
                    wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb)};
    std::iota(b.next, b.next + minfo->n_bb, 0);
    int id = 0;
    for (int i = 0; i < n_regions; ++i) {
        if (!(regions[i].attr & LOOPINFO_INVALID)) make_loop(b, regions[i], id++);
    }
    for (int i = 0; i < n_regions; ++i) {
        if (regions[i].attr & LOOPINFO_INVALID) make_invalid_loop(b, regions[i], id++);
    }
    jit_assert(id == n_regions);
}
