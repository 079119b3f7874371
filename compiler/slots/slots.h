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

#include "ir/method.h"

// Needs pass 1. Leaves in every operation of a reachable block its four stack tops, in invocations and throws
// a stack map, in dup and swap their `dup_desc`, in every block the range of both stacks, in block 0 the
// table of the method's locals. 0: done, 1: failed.
int stack_regalloc_driver(methodinformation *minfo);

// Tells that the method is finished; writes a trace.
void free_stack_regalloc(const methodinformation *minfo);
