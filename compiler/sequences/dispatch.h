// From blocks of operations to code. Private to the code generator's driver.
#pragma once

#include "ir/codegen.h"

// Emits the blocks of the list in its order. Leaves each block's place in `bb_address`, and in the first pass
// its bytes in `bb_bytes`.
void emit_blocks(inst_attr *ia, const int32_t *list, int n);
