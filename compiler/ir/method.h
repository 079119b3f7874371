// The record of one method while it is compiled, or analysed for inlining.
#pragma once

#include <cstdio>

#include "ir/loop.h"
#include "ir/options.h"
#include "trace/trace.h"

struct wpc;  // work pool, memory/pool.h
struct committed_memory;
struct rejit_list;
struct const_table;  // quads/simplify/constants.h

// A jsr subroutine.
struct jsrinformation {
    int32_t n_dfs_list;
    int32_t *dfs_list;  // its blocks, the entry first
    uint8_t attr;       // JSR_

    // ---- operand-stack simulation
    uint8_t visited;
    int16_t n_pop_trace;
    int16_t exit_fp_index, exit_int_index, exit_trace_index;
    trace_entry *exit_image;
};
constexpr uint8_t JSR_NORET = 0x02;   // never returns
constexpr uint8_t JSR_NOBODY = 0x04;  // its entry lies on the method's own depth-first list
inline bool Is_noret_jsr(const jsrinformation *j) { return j->attr & JSR_NORET; }
inline bool Is_nobody_jsr(const jsrinformation *j) { return j->attr & JSR_NOBODY; }

// A group of new blocks that stand at the end of the block table until it is renumbered.
struct cins {
    cins *next;
    int32_t before;  // 1: the group goes before block `position`, 0: behind it
    int32_t position;
    int32_t first, last;
};

// Where the interpreter may enter the compiled method inside a running loop.
struct transfer_point {
    const uint8_t *code;       // the backward branch in the bytecode, 0 = none
    bbattribute *bwdj_bbattr;  // its block
    bbattribute *tp_bbattr;    // the block that it jumps to
    uint32_t bwdj_addr;
    uint32_t reserved[2];
    int32_t index;  // -1
};

struct methodinformation {
    methodinformation *root_minfo;  // record of the outermost method of this compile
    uint32_t method_attrib;         // MATTR_
    wpc *wsid;                      // main pool; lives as long as the record's contents
    wpc *wsid_local;                // reset between passes
    wpc *wsid_localtbl;             // tables of locals
    int32_t n_reference;            // release_minfo frees the pools at the last one
    methodblock *mb;

    uint16_t args_size;  // words that the caller passes; where a running loop is entered, all locals twice
    uint16_t maxstack;
    uint16_t nlocals;
    uint16_t n_expand_locals_by_arg;  // parameter words passed in registers
    uint16_t max_int_stack;           // deepest stacks over all blocks
    uint16_t max_fp_stack;
    uint16_t max_fp_stack_orig;  // before doubles took an index of their own
    uint16_t double_vector_index;
    uint16_t max_nargments;  // most argument words of any invocation
    uint8_t *double_vector;  // 1 for each floating-point slot that holds a double anywhere

    int32_t n_code;  // records of all reachable blocks
    int32_t n_jmp_table;
    int32_t *jmp_table;  // blocks of all switches, each with its default first
    int32_t n_bb;        // entry and exit block included
    int32_t bb_table_size;
    bbattribute **bb_table;
    int32_t n_dfs_list;
    int32_t *dfs_list;  // block 0, 1, ..., the exit block: order of passes and of the code
    int32_t n_loops;
    int32_t loop_table_size;
    loopinformation **loop_table;
    int32_t n_tiles;
    tileinformation *tile_table;
    int32_t jsr_entry_size;
    int32_t n_jsr_entry;
    jsrinformation *jsr_entry;

    // ---- invocations and the inliner
    int32_t n_invoke;
    int32_t n_typed_invoke;  // virtual and interface invocations
    int32_t n_invoke_rec;
    int32_t n_syncpairs;
    mlist *callee_list;
    analysed_callee *analysed_callees;  // of the compiled method: whom the inliner has asked about
    mlist *caller_list;                 // in the record of an analysed callee: who calls it, CALL_TO_ANALYSED
    int32_t n_args;
    uint8_t *code_for_args;  // for each of them the opcode that stores it
    uint32_t *defined_args;  // bit vector: locals that the method writes
    int32_t rounds_local;    // counts rounds of a recursion that became a loop; 0: none does
    int32_t inlining_cost;   // of an analysed callee: records, those on ways to a throw at a quarter
    int32_t n_unresolve;     // unresolved references
    uint8_t contents;        // CONTENTS_
    cins *cins_list;

    // ---- operand-stack simulation and quadruples
    uint16_t nlocals_before_split;  // before floating-point uses got locals of their own
    uint16_t nlocals_before_quad;   // before stack slots became locals
    uint16_t n_scratch_locals[2];   // of trivial callees: integer, floating-point
    uint16_t *int_local_map;
    uint16_t *fp_local_map;
    uint8_t after_bb_straightening;
    void *array_types;  // of locals, for copies of arrays; null when there are none: slots/array_types.cpp
    void *dfq;          // what the quadruple passes share
    const_table *pool_constants;  // float, long and double constants of the constant pools
    const_table *new_constants;   // ... and those that folding has made

    // ---- liveness: one word, or a vector for more members
    uintptr_t handler_live_locals;  // at the entry of any handler
    uintptr_t non_volatile_locals;
    uintptr_t force_spill_locals;  // live across invocations

    // ---- code generation
    void *backpatch_anchor;
    int32_t n_objcache;
    void *objcache_anchor;
    void *test_and_throw_anchor;
    void *invalid_fop_anchor;
    int32_t actual_code_size;
    committed_memory *committed_chain;  // code memory taken for this compile
    int32_t rejit_new;                  // rejit_info was made for this compile
    rejit_list **rejit_info;            // the code generator fills it
    transfer_point tpentry;

    // ---- options and traces of this method
    uint32_t option_a, option_b;
    FILE *debug_file, *il_file, *code_file, *gen_file, *rt_file,
        *map_file;  // 0 when the method is not logged
};

enum MethodAttrib : uint32_t {
    MATTR_SUBOPTION = 0x000000FF,
    MATTR_DIRECT_INLINABLE = 0x00000100,
    MATTR_RARE_PATHS = 0x00002000,
    MATTR_ATHROW_DONE = 0x00004000,
    MATTR_TRANSFER_POINT = 0x00008000,
    MATTR_STACK_CHAINS_INVALID = 0x00020000,
    MATTR_NO_LIVEVAR = 0x00040000,
    MATTR_NO_NULLCHECKED = 0x00080000,
    MATTR_MANY_LOCALS = 0x00100000,  // more than 32
    MATTR_NO_MEANTIME = 0x00200000,
    MATTR_QUADRUPLE = 0x00400000,  // the records carry quadruples
    MATTR_CHAINS_STALE = 0x00800000,
    Method_Attr_update_this_object = 0x01000000,
    MATTR_INLINE_ANALYSIS = 0x04000000,
    MATTR_NO_OPTIMIZE = 0x08000000,
    MATTR_NO_SYNCPAIRS = 0x20000000,
    MATTR_NO_BB_LOCAL_TBL = 0x80000000,  // level 0
};

// What the bytecode holds.
enum MethodContents : uint8_t {
    CONTENTS_ATHROW = 0x1,
    CONTENTS_ARRAYCOPY = 0x2,        // a call of System.arraycopy
    CONTENTS_REFERENCE_STORE = 0x4,  // into an array
    CONTENTS_SWITCH_BACK = 0x8,      // a switch leads backwards: pass 1 sees no loop in that
};

inline bbattribute *term_bb_minfo(const methodinformation *m) { return m->bb_table[m->n_bb - 1]; }
inline bool is_set(const methodinformation *m, OptionA option) { return m->option_a & option; }
inline bool is_set(const methodinformation *m, OptionB option) { return m->option_b & option; }
inline bool Is_attr_minfo(const methodinformation *m, uint32_t bits) { return m->method_attrib & bits; }
inline bool Is_quadruple_minfo(const methodinformation *m) { return m->method_attrib & MATTR_QUADRUPLE; }
inline bool Is_no_livevar_minfo(const methodinformation *m) { return m->method_attrib & MATTR_NO_LIVEVAR; }
inline bool Is_no_meantime_minfo(const methodinformation *m) { return m->method_attrib & MATTR_NO_MEANTIME; }
inline bool Is_no_bb_local_tbl_minfo(const methodinformation *m) {
    return m->method_attrib & MATTR_NO_BB_LOCAL_TBL;
}
inline bool Is_inline_analysis_minfo(const methodinformation *m) {
    return m->method_attrib & MATTR_INLINE_ANALYSIS;
}
inline bool Is_transfer_point_minfo(const methodinformation *m) {
    return m->method_attrib & MATTR_TRANSFER_POINT;
}

// Blocks 1 to the last but one, without the unreachable ones: for (bbattribute *bb :
// reachable_blocks(minfo)).
struct reachable_blocks : kept_records<bbattribute, Is_unreach_bbattr> {
    explicit reachable_blocks(const methodinformation *m)
        : kept_records{m->bb_table + 1, m->bb_table + m->n_bb - 1} {}
};

// ---- Prints to the method's own copies of the channels; to the global ones when `minfo` is null
PRINTS_IF_OPEN(2, 3)
inline void print_debugfile_minfo(const methodinformation *minfo, const char *format, ...) {
    print_file(minfo ? minfo->debug_file : trace_channel[TRACE_DEBUG], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(2, 3)
inline void print_codefile_minfo(const methodinformation *minfo, const char *format, ...) {
    print_file(minfo ? minfo->code_file : trace_channel[TRACE_CODE], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(2, 3)
inline void print_genfile_minfo(const methodinformation *minfo, const char *format, ...) {
    print_file(minfo ? minfo->gen_file : trace_channel[TRACE_GEN], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(2, 3)
inline void print_mapfile_minfo(const methodinformation *minfo, const char *format, ...) {
    print_file(minfo ? minfo->map_file : trace_channel[TRACE_MAP], format, __builtin_va_arg_pack());
}
PRINTS_IF_OPEN(3, 4)
inline void print_file_minfo(const methodinformation *, FILE *stream, const char *format, ...) {
    print_file(stream, format, __builtin_va_arg_pack());
}
