// Brings the loops in line with the blocks after some have become unreachable.

#include <algorithm>

#include "memory/pool.h"
#include "stack/stack.h"
#include "trace/assert.h"

static bool leaves_level(const methodinformation *minfo, const loopattribute *level, const bbattribute *bb) {
    bbattribute **end = level->bb_table + level->n_bb;
    return std::any_of(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, [&](int next) {
        return std::find(level->bb_table, end, a_bb_minfo(minfo, next)) == end;
    });
}

static void drop_unreachable(loopattribute *level) {
    for (int i = 0; i < level->n_bb;) {
        if (Is_unreach_bbattr(level->bb_table[i])) {
            level->bb_table[i]->attr |= BBATTR_OUT_OF_LOOPS;
            level->bb_table[i] = level->bb_table[--level->n_bb];
        } else {
            i++;
        }
    }
    jit_assert(nbb_lattr(level) > 0);
}

static void find_bounds_and_exits(methodinformation *minfo, loopattribute *level, bool is_outer) {
    level->top_index = nbb_minfo(minfo);
    level->bot_index = 0;
    level->n_loop_exit_bb = 0;
    if (is_outer) level->loop_exit_bb = wmem_new<int32_t>(minfo->wsid, level->n_bb);
    for (int i = 0; i < level->n_bb; i++) {
        const bbattribute *bb = a_bb_lattr(level, i);
        level->top_index = std::min(level->top_index, id_bbattr(bb));
        level->bot_index = std::max(level->bot_index, id_bbattr(bb));
        if (!leaves_level(minfo, level, bb)) continue;
        if (is_outer) level->loop_exit_bb[level->n_loop_exit_bb] = id_bbattr(bb);
        level->n_loop_exit_bb++;
    }
}

int regenerate_loop_info(methodinformation *minfo) {
    jit_assert(nloop_minfo(minfo) > 0);
    for (int i = 0; i < nloop_minfo(minfo); i++) {
        loopinformation *loop = a_loop_minfo(minfo, i);
        loopattribute *outer = outer_linfo(loop);
        if (std::none_of(outer->bb_table, outer->bb_table + outer->n_bb, Is_unreach_bbattr)) continue;
        if (!Is_valid_loop(loop)) {
            drop_unreachable(outer);
            continue;
        }
        for (int j = 0; j < nest_linfo(loop); j++) {
            loopattribute *level = a_inner_linfo(loop, j);
            drop_unreachable(level);
            find_bounds_and_exits(minfo, level, level == outer);
        }
    }
    return 1;
}
