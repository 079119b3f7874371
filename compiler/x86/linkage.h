// Jumps between blocks, and every place in code or data that holds a block's address.
//
// Blocks are emitted one after the other, so most targets are not placed yet. Such a jump leaves a patch
// record; the first pass's distances decide whether it is short. Registers are not handed on here:
// `BB_reg_finalize` and `BB_set_register_info` come first.
#pragma once

#include "ir/codegen.h"

void gen_jmp_to_bb(inst_attr *ia, int cond, int bb);
void gen_block_address(inst_attr *ia, int reg, int bb);  // mov reg, address of the block's code
void gen_block_address_data(inst_attr *ia, int bb);      // the address as a word at CP

int negate_jmp_cond(int cond);  // the opposite
int mirror_jmp_cond(int cond);  // for exchanged operands

// ---- The driver's part
void decide_jump_sizes(inst_attr *ia);  // between the passes
void patch_jumps(inst_attr *ia);        // behind the second
