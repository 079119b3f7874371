// Jumps between blocks, and every place in code or data that holds a block's address.
//
// A jump names a *label*: a block, or behind the blocks the stub of an edge. When the registers are not as
// the target wants them, the jump goes to a stub; the stubs lie behind the last block, bring the registers
// into the target's entry state and go on there.
//
// Blocks are emitted one after the other, so most labels are not placed yet. Such a jump leaves a patch
// record; the first pass's distances decide whether it is short.
#pragma once

#include "x86/jumps.h"

void gen_jmp_to_bb(inst_attr *ia, int cond, int bb);
// The end of a block: code that brings the registers into the state of `bb`, and a jump unless it is `next`.
void gen_go_on_in_bb(inst_attr *ia, int bb, int next);
// The labels by which the current state of the registers reaches the blocks: for tables of addresses.
const int32_t *link_blocks(inst_attr *ia, const int32_t *blocks, int n);

// ---- The driver's part
void gen_edge_stubs(inst_attr *ia);  // behind the last block
