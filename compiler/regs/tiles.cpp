// Forms the tiles, the regions of a method in which locals live in registers.
//
// A valid loop is a tile. The blocks before, between and behind loops form others; of a stretch between two
// loops, the blocks that only a loop leads to are a tile of their own. Blocks of invalid loops and those
// first reached from a handler belong to none.

#include <algorithm>

#include "memory/pool.h"
#include "regs/local_tables.h"
#include "regs/regs.h"
#include "trace/trace.h"

namespace {

using Blocks = std::span<bbattribute *>;

struct Tiler {
    methodinformation *minfo;
    tileinformation *tiles;  // room for one a block
    int n_tiles;
    bbattribute **list;  // room for all blocks

    void add(Blocks blocks, const region_tables &t) {
        const int id = ++n_tiles;
        jit_assert(id <= minfo->n_bb);
        tiles[id - 1] = {0, id, t.ints, t.fps, uint16_t(t.n_int), uint16_t(t.n_fp)};
        for (bbattribute *bb : blocks) bb->tile_id = id;
        print_debugfile_minfo(minfo, "===== Tile number %d ========= \n", id);
        for (const bbattribute *bb : blocks)
            print_debugfile_minfo(minfo, "    ===== BB number %d ===== \n", bb->bb_id);
        if (t.ints) dump_region_tables(minfo, t);
    }
    void add(Blocks blocks) {
        if (!blocks.empty()) add(blocks, region_local_tbl(minfo, blocks, false));
    }

    Blocks gather(int first, int last) const {
        bbattribute **end = list;
        for (int i = first; i <= last; i++)
            if (qualifies_for_region(minfo->bb_table[i])) *end++ = minfo->bb_table[i];
        return {list, end};
    }
};

// Marks what the first block reaches without leaving the stretch or passing a loop.
void mark_tile_reachable(methodinformation *minfo, Blocks stretch) {
    const int first = stretch.front()->bb_id, last = stretch.back()->bb_id;
    for (bbattribute *bb : stretch) bb->attr &= ~BBATTR_MARKED;
    int *work = wmem_new<int>(minfo->wsid_local, stretch.size()), n = 0;
    const auto reach = [&](int i) {
        if (i < first || i > last) return;
        bbattribute *bb = minfo->bb_table[i];
        if (!qualifies_for_region(bb) || Is_inloop_bbattr(bb) || bb->attr & BBATTR_MARKED) return;
        bb->attr |= BBATTR_MARKED;
        work[n++] = i;
    };
    reach(first);
    while (n > 0) {
        const bbattribute *bb = minfo->bb_table[work[--n]];
        for (int i = 0; i < bb->n_fwd_entry; i++) reach(bb->fwd_entry[i]);
    }
}

void add_between_loops(Tiler &t, Blocks stretch) {
    if (stretch.empty()) return;
    mark_tile_reachable(t.minfo, stretch);
    const auto is_marked = [](const bbattribute *bb) { return bb->attr & BBATTR_MARKED; };
    const auto second = std::stable_partition(stretch.begin(), stretch.end(), is_marked);
    t.add({stretch.begin(), second});
    t.add({second, stretch.end()});
}

void add_loop(Tiler &t, const loopinformation *loop) {
    const loopattribute *level = loop->outer;
    bbattribute **end =
        std::copy_if(level->bb_table, level->bb_table + level->n_bb, t.list, qualifies_for_region);
    t.add({t.list, end}, {loop->int_local_tbl, loop->fp_local_tbl, loop->n_int_local, loop->n_fp_local});
}

}  // namespace

int tile_reg_alloc(methodinformation *minfo, local_entry *method_table) {
    print_debugfile_minfo(minfo, "=========== Enter tile_reg_alloc =============== \n");
    const int last = minfo->n_bb - 2;
    for (int i = 0; i < minfo->n_bb; i++) minfo->bb_table[i]->tile_id = NON_TILE_ID;
    minfo->n_tiles = 0;
    minfo->tile_table = nullptr;
    if (Is_no_bb_local_tbl_minfo(minfo)) {
        for (int i = 0; i < minfo->n_bb; i++) minfo->bb_table[i]->attr &= ~BBATTR_LOOP_BITS;
        return 0;
    }

    jit_assert(method_table);
    wpc *pool = minfo->wsid_local;
    Tiler t = {minfo, wmem_new<tileinformation>(pool, minfo->n_bb), 0,
               wmem_new<bbattribute *>(pool, minfo->n_bb)};
    int start = 1;
    for (int i = 0; i < minfo->n_loops; i++) {
        const loopinformation *loop = minfo->loop_table[i];
        const int top = loop->outer->top_index, bottom = loop->outer->bot_index;
        if (Is_valid_loop(loop)) add_loop(t, loop);
        if (bottom < start) continue;  // inside the one before
        const Blocks stretch = t.gather(start, top - 1);
        if (i == 0)
            t.add(stretch);
        else
            add_between_loops(t, stretch);
        start = bottom + 1;
    }
    t.add(t.gather(start, last));

    minfo->bb_table[0]->tile_id = minfo->n_tiles = t.n_tiles;
    minfo->tile_table = wmem_new<tileinformation>(minfo->wsid, t.n_tiles);
    std::copy_n(t.tiles, t.n_tiles, minfo->tile_table);
    return 0;
}
