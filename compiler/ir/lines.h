// The lines of a method's bytecode.
#pragma once

#include <algorithm>

#include "machine/class.h"

// The number of entries of the method's line table up to that of a bytecode offset.
inline int lines_up_to(const methodblock *mb, int bytecode_index) {
    const linenumber *first = mb->line_table, *end = first + mb->line_table_length;
    const auto is_before = [](int index, const linenumber &entry) { return index < entry.pc; };
    return std::upper_bound(first, end, bytecode_index, is_before) - first;
}

inline int line_of(const methodblock *mb, int bytecode_index) {  // 0: unknown
    const int n = lines_up_to(mb, bytecode_index);
    return n == 0 ? 0 : mb->line_table[n - 1].line;
}
