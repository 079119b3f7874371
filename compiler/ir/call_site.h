// Call sites as the inliner sees them: who is called, who made the arguments, and how the call may disappear.
//
// A method's `callee_list` holds one node for each invocation, in falling order of block and operation. The
// nodes live in the work pool of their method.
#pragma once

#include "machine/class.h"

struct methodinformation;
struct cattr;

// The inlined call that a block comes from. Walks over the stack make a frame of each; blocks of the method
// itself have none.
struct inline_scope {
    methodblock *mb;            // the inlined method
    const inline_scope *outer;  // of the call that was replaced; null: it stood in the method itself
    int32_t bytecode_index;     // of that call
};

// One argument of a call; the receiver is argument 0.
struct call_argument {
    uint8_t flags;       // ARG_
    uint8_t dup_output;  // which word of a duplicating operation the argument is
    int32_t code_index;  // operation of the calling block that pushes the argument, -1 = not found
};
enum CallArgumentBits : uint8_t {
    ARG_UNCHANGED_LOAD = 0x01,  // of a local that nothing stores between the load and the call
    ARG_ALIASABLE = 0x02,       // the callee may read the caller's local or constant in place of its own
    ARG_CONSTANT = 0x08,
    ARG_LOAD = 0x10,
    ARG_NOT_NULL = 0x20,  // argument 0: the caller's own `this`
    ARG_TWO_WORDS = 0x40,
};

struct parameter_info {
    int32_t n;
    int32_t invoke_position;  // of the earliest invocation among the arguments, else where the search ended
    int32_t local_of_first;   // that argument 0 is loaded from, with ARG_UNCHANGED_LOAD
    call_argument arguments[1];
};

// What stands for one argument word of the callee in the inlined body. The table has one entry more than
// there are words: the shift of the callee's other locals.
struct argument_place {
    uint8_t kind;  // PLACE_
    union {
        int32_t local;    // a caller's local; negative: a new one, -1 less the words that take none
        cattr *constant;  // a copy of the record; null for the second word
    };
};
enum ArgumentPlace : uint8_t { PLACE_LOCAL = 1, PLACE_CONSTANT = 2 };

// What a compile has found out of a callee.
struct analysed_callee {
    analysed_callee *next;
    methodblock *mb;
    methodinformation *minfo;  // null: its calls stay calls
};

struct mlist {
    mlist *next;
    uint32_t attr;  // CALL_
    union {
        methodblock *mb;           // CALL_TO_METHOD
        methodinformation *minfo;  // CALL_TO_ANALYSED
        const char *signature;     // CALL_UNRESOLVED
    };
    methodblock *intf_mb;         // with CALL_INTERFACE
    uint8_t *code_for_args;       // for each argument the opcode that stores it
    parameter_info *parameters;   // null: no arguments, or not looked at
    argument_place *conversions;  // null: every argument is stored into a local of its own
    struct bbattribute *bb;
    int32_t bcidx;  // the invocation within its block
};

enum CallSiteBits : uint32_t {
    CALL_TARGET = 0x0000000F,
    CALL_INLINABLE = 0x00000010,
    CALL_VIRTUAL = 0x00000020,  // inlinable behind a guard
    CALL_STATIC = 0x00000040,
    CALL_DIRECT = 0x00000100,  // the body is pasted into the calling block
    CALL_SELF = 0x00000200,    // the callee is the calling method
    CALL_INLINING_MARKS = CALL_INLINABLE | CALL_DIRECT,
    CALL_EMPTY = 0x00010000,    // the callee has no effect; with CALL_DIRECT
    CALL_TRIVIAL = 0x00020000,  // expanded as ordinary operations, see quads/form/trivial_calls.cpp
    CALL_SYNCHRONIZED = 0x00040000,
    CALL_INTERFACE = 0x00200000,
    CALL_INLINING_KIND = 0x0F000000,  // InliningKind
};
enum CallTarget { CALL_TO_METHOD = 1, CALL_TO_ANALYSED, CALL_UNRESOLVED };
enum InliningKind {
    INLINE_DIRECTLY = 1,
    INLINE_SELF,
    INLINE_IN_LOOP,
    INLINE_OUT_OF_LOOPS,
    INLINE_VERSIONED_IN_LOOP,
    INLINE_VERSIONED_OUT_OF_LOOPS,
    NOT_INLINED,
};

inline int target_kind(const mlist *site) { return site->attr & CALL_TARGET; }
inline bool Is_inlinable_mlist(const mlist *site) { return site->attr & CALL_INLINABLE; }
inline InliningKind inlining_kind(const mlist *site) {
    return static_cast<InliningKind>((site->attr & CALL_INLINING_KIND) >> 24);
}
inline void set_inlining_kind(mlist *site, InliningKind kind) {
    site->attr = (site->attr & ~CALL_INLINING_KIND) | kind << 24;
}

// The calls of one block whose bodies are pasted into it, first call first.
struct dins {
    dins *next;
    struct bbattribute *bb;
    int32_t n_code;                      // records that the block grows by, at most
    uint16_t max_nlocals, max_maxstack;  // of the callees
    mlist *sites;
};
