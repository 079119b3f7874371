// What the files of the inliner share: calls on their way to disappear.
#pragma once

#include "inline/inline.h"
#include "ir/block.h"
#include "memory/bits.h"

// Words of operand stack with which a method takes part: bodies lie in each other's frames, and all their
// stacks together must fit into `maxstack`.
constexpr int MOST_STACK = 1024;

// The body that a call stands in: the compiled method's own, or an inlined one.
struct inline_body {
    const inline_body *caller;  // null: the method's own
    methodblock *mb;
    int depth;        // 0: the method's own
    int first_local;  // of callees; calls that stand side by side use the same ones
    int first_stack;  // words that may lie below a callee's operand stack
    int this_local;   // holds the receiver, which is not null; -1: none does
};

struct inline_call {
    inline_call *next;
    mlist *site;
    const inline_body *in;
    methodinformation *callee;  // null: not read
    int place;                  // CallPlace
    int gain;                   // records that go with the call
    bool is_chosen;
};

// ---- parameters.cpp

// Fills `n_args`, `code_for_args` and `defined_args` of an analysed callee.
void analyze_parameters(methodinformation *callee);
inline int load_opcode(int store) {  // of the same kind
    switch (store) {
        case OPC_LSTORE:
            return OPC_LLOAD;
        case OPC_FSTORE:
            return OPC_FLOAD;
        case OPC_DSTORE:
            return OPC_DLOAD;
        case OPC_ASTORE:
            return OPC_ALOAD;
        default:
            return OPC_ILOAD;
    }
}
inline bool writes_argument(const methodinformation *callee, int word, bool is_wide) {
    return get_bit(callee->defined_args, word) || (is_wide && get_bit(callee->defined_args, word + 1));
}
// Finds the operations that make the call's arguments: fills `site->parameters`.
void analyze_invoke_parameters(methodinformation *minfo, const inline_call *call);

// Words that an operation takes from the operand stack and leaves there.
struct StackEffect {
    int pops, pushes;  // -1: not known
};
StackEffect stack_effect(const cattr *c);
// By block, how many words lie on the operand stack where it begins. Null: not all is known, or a return
// leaves words below its value, as no source compiler does.
const int32_t *stack_heights(const methodinformation *minfo);

// ---- direct.cpp

// The body may be pasted into the calling block: a few operations in a row that raise nothing, so that nobody
// misses its frame. If it never can be, the method is marked.
bool check_direct_inlinable(const methodinformation *callee);
inline bool Is_direct_inlinable_minfo(const methodinformation *callee) {
    return callee->method_attrib & MATTR_DIRECT_INLINABLE;
}

// ---- expand.cpp

// The operations of such a body take the place of the call, in its block. Calls behind it move.
void insert_body(methodinformation *minfo, const inline_call *call);

// The callee's body takes the place of the call. Gives the body, whose calls may disappear next, and the
// number of its first block; the others follow in the callee's order.
const inline_body *expand_call(methodinformation *minfo, const inline_call *call, int *first_block);
// Writes the branch that ends a block: it leaves for the block `call` when the object in a local may have
// another method than `mb`. Returns the number of records, at most 2.
int write_guard(methodinformation *minfo, cattr **code, methodblock *mb, int local, int call);
