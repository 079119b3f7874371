// Loops, their nest levels, and tiles: the regions in which locals live in registers.
#pragma once

#include "ir/block.h"

struct bblist {
    bbattribute *bb;
    bblist *next;
};

// One nest level.
struct loopattribute {
    bblist *pre_entry;  // blocks from which an edge enters the level at its entry
    int32_t top_index;
    int32_t ent;             // entry block, 0 until known
    bbattribute *entry_pad;  // made by loop restructuring
    bbattribute *bwd_entry;  // record of the entry block
    int32_t bot_index;       // the block with the backward branch
    int32_t n_bb;
    int32_t bb_table_size;
    bbattribute **bb_table;
    int16_t level;  // 0 = innermost
    int16_t n_loop_exit_bb;
    int32_t *loop_exit_bb;  // outer level only: source of each exit edge

    // ---- the level's locals, the most used first
    local_entry *int_local_tbl, *fp_local_tbl;
    int16_t n_int_local, n_fp_local;
    int16_t max_inner_ints;  // words of integers that are alive at once and not at the level's entry
};

struct loopinformation {
    int32_t id;
    uint32_t attr;       // LOOPINFO_
    int16_t nest_level;  // number of levels; 1 for a simple or invalid loop
    loopattribute *outer;
    loopattribute **inner;     // from the innermost level to `outer` itself; null for an invalid loop
    loopinformation *outside;  // enclosing loop that was split off this one or covers it
    uint16_t n_inc_nlocals;    // locals that inlining and loop passes added for its blocks

    // ---- what register allocation keeps for the loop's blocks
    int16_t loop_max_int_stack, loop_min_int_stack;
    int16_t loop_max_fp_stack, loop_min_fp_stack;
    int16_t n_int_local, n_fp_local;
    int16_t n_const;
    int16_t short_life_lvar_bot;
    local_entry *int_local_tbl;  // n_int_local + 1 entries; the last one holds the range of stack indexes
    local_entry *fp_local_tbl;
    const_entry *const_tbl;

    uintptr_t pass_word[4];  // free to the running pass
};

enum LoopinfoBits : uint32_t {
    LOOPINFO_INVALID = 0x00000020,
    LOOPINFO_ONE_ENTRY = 0x00000080,  // entered from outside by exactly one edge so far
    LOOPINFO_WITH_DUPGATE_NEST = 0x00000100,
    LOOPINFO_ARTIFICIAL = 0x00000200,
    LOOPINFO_WITH_MMI_TRANSFER_POINT = 0x00001000,
    LOOPINFO_TRY_RANGE = 0x00008000,
    LOOPINFO_MOVABLE_TRANSFER_POINT = 0x00010000,
    LOOPINFO_FP_FLOOR_5 = 0x00020000,  // x87 registers free for locals: 5 instead of 6
    LOOPINFO_MMI_TP_FROM_OUTER = 0x00040000,
    LOOPINFO_NO_FP_CACHE = 0x00080000,
    LOOPINFO_FRONT_END = 0x80000000,
};

struct tileinformation {
    uint32_t flags;  // TILE_
    int32_t id;      // record n - 1 is tile n
    local_entry *int_local_tbl;
    local_entry *fp_local_tbl;
    uint16_t n_int_local, n_fp_local;
};
constexpr int NON_TILE_ID = 0;
enum TileBits : uint32_t {
    TILE_HOLDS_INVOKE = 0x00000001,
    TILE_TRY_RANGE = 0x00008000,
    TILE_FP_FLOOR_5 = 0x00020000,
    TILE_NO_FP_CACHE = 0x00080000,
};

inline bool Is_attr_linfo(const loopinformation *l, uint32_t bits) { return l->attr & bits; }
inline bool Is_valid_loop(const loopinformation *l) { return !(l->attr & LOOPINFO_INVALID); }
inline bool Is_w_MMI_TP_loop(const loopinformation *l) { return l->attr & LOOPINFO_WITH_MMI_TRANSFER_POINT; }
inline bool Is_MMI_TP_from_outer_loop(const loopinformation *l) {
    return l->attr & LOOPINFO_MMI_TP_FROM_OUTER;
}
inline bool Is_movable_MMI_TP_loop(const loopinformation *l) {
    return l->attr & LOOPINFO_MOVABLE_TRANSFER_POINT;
}

static_assert(sizeof(tileinformation) == 20);
