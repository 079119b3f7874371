// What the files of this room hand each other while they translate a method.
#pragma once

#include "bytecode/bytecode.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "trace/trace.h"

// ---- Result of the scan that comes before the walk
struct single_jsr_t {
    int32_t count;  // jsr instructions
    // There is one jsr, and its subroutine begins with the store of the return address: jsr and ret become
    // plain jumps.
    bool convertible;
    int32_t entry;
    int32_t return_point;
};

struct code_scan {
    uint32_t *bv_bbstart;    // a block starts at this offset
    uint32_t *bv_cattr;      // an instruction starts at this offset
    uint32_t *bv_reached;    // a block that starts here can be reached
    int32_t n_fwd_jmp;       // forward branches and switch entries at most
    int32_t entry;           // offset at which the method is entered: 0, or the target of a transfer point
    bool needs_entry_block;  // something jumps to the entry, or it is not the first instruction
    single_jsr_t single_jsr;
};

// Sets n_code, n_jmp_table, n_bb, n_loops and loop_table_size to upper bounds. Returns the number of
// instructions, 0 on failure.
int find_block_starts(methodinformation *minfo, code_scan *scan);
void mark_reachable_blocks(const methodinformation *minfo, code_scan *scan);
int count_block_instructions(const code_scan *scan, int code_length, int start);

// ---- Where the instruction at an offset went
struct pc_entry {
    int32_t bb_no;  // unreachable code: the last reachable block before it
    int32_t index;  // in the block; -1 in unreachable code
};

// The blocks of an exception range, from the first reachable one that starts in it to the one that holds its
// last instruction. `first` is 0 when nothing of the range is reachable.
struct block_range {
    int32_t first, last;
};
block_range blocks_of_range(const methodblock *mb, const exceptiontable *entry, const pc_entry *pc2bb);

// ---- Loop regions: backward branches grouped into nests of up to MAX_REGION_LEVELS loops
constexpr int MAX_REGION_LEVELS = 8;

struct loop_region {
    uint32_t attr;  // LOOPINFO_INVALID, LOOPINFO_WITH_MMI_TRANSFER_POINT
    int16_t n_levels;
    int32_t tops[MAX_REGION_LEVELS];     // bytecode offsets of the branch targets, innermost first
    int32_t bottoms[MAX_REGION_LEVELS];  // and of the backward branches
};

struct region_state {
    loop_region *stack;
    int32_t current;        // the region that the next branch extends or begins; at the end their number
    bool is_open;           // it may still be extended
    int32_t previous;       // offset of the last backward branch, -1 = none yet, as the next three
    int32_t previous_top;   // top of its region
    int32_t closed_bottom;  // branch before the open region
    int32_t last_athrow;
    int32_t n_branches;
};
region_state begin_regions(const methodinformation *minfo);
void add_backward_branch(region_state *state, int pc, int target, bool transfer_point);
void end_regions(region_state *state);

// ---- From blocks to the graph
void generate_bb_cfg(methodinformation *minfo, int n_jsr, const pc_entry *pc2bb, const loop_region *regions);
void fast_gen_loop(methodinformation *minfo, const loop_region *regions, const pc_entry *pc2bb);

// ---- Try regions
void set_try_region_no_flags(methodinformation *minfo, const pc_entry *pc2bb);
// Makes the block-level exception table. False: no memory. Gives the method up when the table cannot express
// its ranges or code jumps to a handler; of a callee that is only read, that is false too.
bool make_cf_jit(methodinformation *minfo, const pc_entry *pc2bb);
