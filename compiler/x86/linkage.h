// Jumps between blocks, and every place in code or data that holds a block's address.
//
// Blocks are emitted one after the other, so most targets are not placed yet. Such a jump leaves a patch
// record; the first pass's distances decide whether it is short.
#pragma once

#include "ir/codegen.h"

// The jump from `from` to `to`. With JMP_UNCOND the registers are handed on first, and nothing is jumped when
// `to` is the next block and `end_of_bb` is set. A conditional jump follows its compare at once.
void gen_jmp_to_bb(inst_attr *ia, int cond, int to, int from, int next, bool end_of_bb);
// The same without a word about registers: they have been seen to (BB_set_register_info).
void gen_jmp_and_patch(inst_attr *ia, int cond, int to);
void gen_block_address(inst_attr *ia, int reg, int bb);  // mov reg, address of the block's code
void gen_block_address_data(inst_attr *ia, int bb);      // the address as a word at CP

int negate_jmp_cond(int cond);  // the opposite
int mirror_jmp_cond(int cond);  // for exchanged operands
// A conditional branch whose target is emitted next: turns operation and successors round, gives the
// condition.
int reverse_jump(inst_attr *ia, int cond, int from, int next);
int next_emitted_bb(const inst_attr *ia);  // the block behind the current one, -1 = none

// ---- The driver's part
void decide_jump_sizes(inst_attr *ia);  // between the passes
void patch_jumps(inst_attr *ia);        // behind the second
