// Pass 3, first half: where each word of the operand stack lives.
//
// The operand stack is split into one for integers and references, a slot a word, and one for floats and
// doubles, a slot a value. The simulation runs each block once on a model of both.
//
//   stack_driver.cpp       the order of the steps
//   stack_blocks.cpp       runs the operations of a block; stack_shuffles.cpp dup, swap and pops
//   stack_locals.cpp       how the block uses its locals
//   stack_maps.cpp         what is on the stack at an invocation
//   stack_subroutines.cpp  the effect of jsr
//   stack_split.cpp        gives floating-point uses of a shared local a local of their own
#pragma once

#include "ir/method.h"

// Needs pass 1. Leaves in every operation of a reachable block its four stack tops, in invocations and throws
// a stack map, in dup and swap their `dup_desc`, in every block the range of both stacks, in block 0 the
// table of the method's locals. 0: done, 1: failed.
int stack_regalloc_driver(methodinformation *minfo);

// Tells that the method is finished; writes a trace.
void free_stack_regalloc(const methodinformation *minfo);

// ================ Behind the quadruple form: which locals deserve a register

// Counts the uses of every local by block, loop and method, and forms the tiles. 0: done, 1: failed.
int Generate_Q_Lvar_Tbl(methodinformation *minfo);
// Turns a block's table into the short list that code generation reads. 0: done, 1: failed.
int compact_BB_locals_tbl(methodinformation *minfo, bbattribute *bb);
// Forms the tiles, the regions in which locals live in registers. Without tables of locals there are none,
// and loops do not count. 0: done, 1: failed.
int tile_reg_alloc(methodinformation *minfo, local_entry *method_table);
