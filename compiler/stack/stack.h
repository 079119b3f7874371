// Pass 2: the optimiser of the stack form, and what keeps blocks and their tables consistent after edits.
//
//   loop_info.cpp   the loops are brought in line with the blocks
//   nops.cpp        empty operations are dropped
#pragma once

#include "ir/method.h"

// Drops the operations that earlier passes left empty. Chains of definitions name operations by position, so
// they are void afterwards.
void remove_nops(methodinformation *minfo);

// Takes unreachable blocks out of the loops and finds top, bottom and exits anew. Needs loops. 1: done.
int regenerate_loop_info(methodinformation *minfo);
