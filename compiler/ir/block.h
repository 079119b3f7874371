// The basic block.
//
// Block i of the table has bb_id i. Block 0 is the entry block and the last one the exit block; neither holds
// code. Block 1 is where the method begins; nothing jumps back to it.
#pragma once

#include "ir/call_site.h"
#include "ir/cattr.h"
#include "ir/stackmap.h"

struct reg_info;  // ir/codegen.h

struct bbattribute {
    uint32_t attr;       // BBATTR_
    uint32_t attr2;      // BBATTR2_
    int16_t nest_level;  // index of the innermost loop level that holds the block, 0 = innermost
    int16_t loop_id;     // meaningful with BBATTR_WITHIN_LOOP
    int32_t bb_id;
    int32_t n_bwd_entry;  // predecessors are counted, not listed
    int32_t n_fwd_entry;
    // Successors: [0] falls through, [1] is the branch target; a switch has its default first. Block 0: block
    // 1, the handlers, then -b for each subroutine that begins at b. Exit block: its predecessors.
    int32_t *fwd_entry;
    int32_t n_code;
    cattr **code;
    methodblock *mb;            // whose bytecode this was; in inlined code another than the compiled method
    const inline_scope *scope;  // the inlined call that the block belongs to, 0 = none

    int32_t tile_id;  // until tiles exist: edges to the exit block dropped while the block was unreachable
    int32_t try_region_no;      // -1 = none
    ClassClass *clazz;          // class of mb, whose constant pool the records name
    int32_t n_inlinable;        // call sites that may be inlined
    uint16_t n_inc_nlocals;     // locals that inlining added to a block outside loops
    int32_t initial_sp_offset;  // esp at the block's start, as the code generator counts it
    struct reg_info *reg_info;  // register state at entry

    // ---- operand-stack simulation
    trace_entry *entry_stack_image;
    int16_t entry_trace_index, entry_int_index, entry_fp_index;
    int16_t max_trace_stack_index, min_trace_stack_index;
    int16_t max_int_stack_index, min_int_stack_index;
    int16_t max_fp_stack_index, min_fp_stack_index;
    int16_t n_const;
    const_entry *const_tbl;
    local_entry *local_var_tbl;             // BB_locals_tbl; block 0 holds the whole method's
    struct compact_locals *compact_locals;  // what remains of it for code generation
    int32_t n_invoke_bb;                    // invocations

    // ---- liveness: one word, or a vector for more members
    uintptr_t entry_live_locals;
    uintptr_t exit_live_locals;

    // ---- with chains: distance of each local's next use, -1 unknown; locals that every way names behind a
    // call
    int16_t *meantime_in;
    uint32_t *calldom_in, *calldom_out;

    // ---- free to the running pass, void at its end
    uintptr_t pass_word[4];
};

enum BbAttr : uint32_t {
    BBATTR_WITHIN_LOOP = 0x00000001,
    BBATTR_WITHIN_INVALID_LOOP = 0x00000002,  // always with the bit before
    BBATTR_ENTRY_PAD = 0x00000004,
    BBATTR_LOOP_ENTRY_POINT = 0x00000008,
    BBATTR_LOOP_EXIT_POINT = 0x00000010,  // a successor leaves the outermost level
    BBATTR_LOOP_REGION_TOP = 0x00000020,
    BBATTR_LOOP_REGION_BOTTOM = 0x00000040,  // holds the backward branch
    BBATTR_LOOP_INNER_ENTRY_POINT = 0x00000080,
    BBATTR_LOOP_INNER_EXIT_POINT = 0x00000100,
    BBATTR_WITHIN_INNER_LOOP = 0x00000200,
    BBATTR_LOOP_INNERMOST_ENTRY_POINT = 0x00000400,
    BBATTR_LOOP_INNERMOST_EXIT_POINT = 0x00000800,
    BBATTR_DOUBLE_EXP = 0x00001000,  // holds a double exp, log or pow
    BBATTR_UNREACHABLE_CODE = 0x00002000,
    BBATTR_HANDLER_ENTRY = 0x00004000,
    BBATTR_WITHIN_INNERMOST_LOOP = 0x00008000,
    BBATTR_WITHIN_EXCEPTION_HANDLE_CODE = 0x00010000,  // first reached from a handler
    BBATTR_WITHIN_TRY_RANGE = 0x00020000,
    BBATTR_SET_TRY_REGION_NO = 0x00040000,
    BBATTR_TRY_START = 0x00080000,
    BBATTR_JSR_ENTRY = 0x00100000,
    BBATTR_STACK_BASE = 0x00200000,  // first block of an inlined body
    BBATTR_ALIGN = 0x00400000,       // loop entry to align
    BBATTR_ARRAY_ACCESS = 0x00800000,
    BBATTR_CALL_SITE = 0x01000000,  // on the method's callee list
    BBATTR_INCREMENT = 0x04000000,
    BBATTR_PREFER_TARGET = 0x08000000,  // its branch target is laid out behind it, not its fall-through
    BBATTR_MARKED = 0x20000000,         // reached by a tile's walk; later: emitted
    BBATTR_OUTERMOST_GATE = 0x40000000,
};

enum BbAttr2 : uint32_t {
    BBATTR2_ENDS_IN_THROW = 0x01,  // on every path
    BBATTR2_PASSES_CALL = 0x02,    // on every path
    BBATTR2_JSR_RETURN = 0x10,  // the block behind a jsr
    BBATTR2_CALLS = 0x20,       // holds an operation that calls out
    BBATTR2_RARE_PATH = 0x40,   // laid out behind the others
    BBATTR2_NOT_TAKEN = 0x80,   // the machine marked its branch as not taken
    BBATTR2_NO_FRAME = 0x100,   // the method's frame is built only behind it
    BBATTR2_BUILDS_FRAME = 0x200,
};

// What says that a block lies in a loop, or where in it.
constexpr uint32_t BBATTR_LOOP_BITS =
    BBATTR_WITHIN_LOOP | BBATTR_WITHIN_INVALID_LOOP | BBATTR_ENTRY_PAD | BBATTR_LOOP_ENTRY_POINT |
    BBATTR_LOOP_EXIT_POINT | BBATTR_LOOP_REGION_TOP | BBATTR_LOOP_REGION_BOTTOM |
    BBATTR_LOOP_INNER_ENTRY_POINT | BBATTR_LOOP_INNER_EXIT_POINT | BBATTR_WITHIN_INNER_LOOP |
    BBATTR_LOOP_INNERMOST_ENTRY_POINT | BBATTR_LOOP_INNERMOST_EXIT_POINT | BBATTR_WITHIN_INNERMOST_LOOP |
    BBATTR_OUTERMOST_GATE;

inline cattr *last_code_bbattr(const bbattribute *bb) { return bb->code[bb->n_code - 1]; }

// The operation that chooses among the block's successors, or null. Empty ones may stand behind it.
inline cattr *branch_of(const bbattribute *bb) {
    for (int i = bb->n_code - 1; i >= 0; --i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c) || Is_nop_cattr(c)) continue;
        return Is_branch_cattr(c) || Get_OPC(c) == OPC_SWITCH ? c : nullptr;
    }
    return nullptr;
}

// The place of the record that ends the block: branch, switch, return, throw, jsr, ret or jump. Null when the
// block just falls through.
inline cattr **terminator_of(const bbattribute *bb) {
    for (int i = bb->n_code - 1; i >= 0; --i) {
        cattr *c = bb->code[i];
        if (Is_nop_cattr(c)) continue;
        const bool falls = Get_OPC(c) == OPC_OTHERS && !Is_ret_cattr(c) && !Is_return_cattr(c);
        return does(c, P_ENDS_BLOCK) && !falls ? &bb->code[i] : nullptr;
    }
    return nullptr;
}

// The records of a table without those that `LeftOut` names; asked one by one, so each may change on the way.
template <typename Record, bool (*LeftOut)(const Record *)>
struct kept_records {
    struct iterator {
        Record **at, **last;
        void skip() {
            while (at != last && LeftOut(*at)) ++at;
        }
        Record *operator*() const { return *at; }
        iterator &operator++() { return ++at, skip(), *this; }
        bool operator!=(const iterator &other) const { return at != other.at; }
    };
    iterator begin() const {
        iterator i{first, last};
        i.skip();
        return i;
    }
    iterator end() const { return {last, last}; }
    Record **first, **last;
};

// for (cattr *c : operations(bb)): without the removed ones.
struct operations : kept_records<cattr, Get_REMOVED> {
    explicit operations(const bbattribute *bb) : kept_records{bb->code, bb->code + bb->n_code} {}
};

inline bool Is_attr_bbattr(const bbattribute *bb, uint32_t bits) { return bb->attr & bits; }
inline bool Is_inloop_bbattr(const bbattribute *bb) { return bb->attr & BBATTR_WITHIN_LOOP; }
inline bool Is_invalidloop_bbattr(const bbattribute *bb) { return bb->attr & BBATTR_WITHIN_INVALID_LOOP; }
inline bool Is_unreach_bbattr(const bbattribute *bb) { return bb->attr & BBATTR_UNREACHABLE_CODE; }
inline bool Is_intry_bbattr(const bbattribute *bb) { return bb->attr & BBATTR_WITHIN_TRY_RANGE; }
