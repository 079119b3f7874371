// Pass 3, first half: where each word of the operand stack lives.
//
// The operand stack is split into one for integers and references, a slot a word, and one for floats and
// doubles, a slot a value. The simulation runs each block once on a model of both.
//
//   simulation.cpp       the order of the steps
//   simulate_block.cpp   runs the operations of a block; duplicates.cpp dup, swap and pops
//   local_uses.cpp       how the block uses its locals
//   call_maps.cpp        what is on the stack at an invocation
//   array_types.cpp      which arrays a copy of arrays is given
//   subroutines.cpp      the effect of jsr
//   split_locals.cpp     gives floating-point uses of a shared local a local of their own
#pragma once

#include <cstring>

#include "ir/method.h"

// Needs pass 1. Leaves in every operation of a reachable block its four stack tops, in invocations and throws
// a stack map, in dup and swap their `dup_desc`, in every block the range of both stacks, in block 0 the
// table of the method's locals. 0: done, 1: failed.
int stack_regalloc_driver(methodinformation *minfo);

// The type of an array, like "[C", in a signature or a class name that outlives the compile. Length 0: null;
// no text: anything.
struct array_name {
    const char *text;
    int length;
    bool operator==(const array_name &o) const {
        return length == o.length &&
               (text == o.text || (text && o.text && !std::memcmp(text, o.text, length)));
    }
};
array_name array_named(const char *text);
// What an operation pushes, but for loads of locals and ANEWARRAY.
array_name array_made(const bbattribute *bb, const cattr *c);

// Tells that the method is finished; writes a trace.
void free_stack_regalloc(const methodinformation *minfo);
