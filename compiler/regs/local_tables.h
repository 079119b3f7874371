// Tables of locals: how often each is used in a block, a loop, a tile. Private to the register allocator.
//
// Block 0's table has an entry for each local, the others' one for each that the block uses, and an empty one
// behind them. Regions - loops and tiles - have two, one for integers and references and one for floats and
// doubles, sorted by uses, the most used first; one entry more, behind them, holds the deepest and the
// shallowest operand stack (`idx`, `attrib`).
#pragma once

#include <span>

#include "ir/method.h"

struct region_tables {
    local_entry *ints, *fps;
    int n_int, n_fp;
};

// Sums up the blocks' tables. `weighted`: a use in an innermost loop outweighs all others.
region_tables region_local_tbl(methodinformation *minfo, std::span<bbattribute *const> blocks, bool weighted);
void dump_region_tables(const methodinformation *minfo, const region_tables &tables);

// The blocks whose locals may live in registers: reachable, and not first reached from a handler.
inline bool qualifies_for_region(const bbattribute *bb) {
    return !(bb->attr & (BBATTR_UNREACHABLE_CODE | BBATTR_WITHIN_EXCEPTION_HANDLE_CODE));
}
