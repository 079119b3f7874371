// Where a local got its value, within a block.
#pragma once

#include "ir/block.h"

// The position of the last operation before `end` that writes one of the words; -1: none of the block does.
inline int last_writer(const bbattribute *bb, int end, const LocalWords &words) {
    while (--end >= 0)
        if (!Get_REMOVED(bb->code[end]) && words_of(dest_cattr(bb->code[end])).overlap(words)) break;
    return end;
}
