// Jumps to labels, and every place in code or data that holds one's address.
#pragma once

#include "ir/codegen.h"

void gen_jump_to_label(inst_attr *ia, int cond, int label);
void gen_block_address(inst_attr *ia, int reg, int label);  // mov reg, address of the code
void gen_block_address_data(inst_attr *ia, int label);      // the address as a word at CP

int negate_jmp_cond(int cond);  // the opposite
int mirror_jmp_cond(int cond);  // for exchanged operands

// ---- The driver's part
void decide_jump_sizes(inst_attr *ia);                       // between the passes
void patch_jumps(inst_attr *ia);                             // behind the second
uintptr_t address_of_label(const inst_attr *ia, int label);  // once all blocks have their place
