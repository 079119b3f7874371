// Drops the operations that earlier passes left empty.
//
// Leaves every block's operations dense and n_code their number. Chains of definitions name operations by
// position, so they are void afterwards.

#include <algorithm>

#include "graph/graph.h"

void remove_nops(methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (bb->n_code == 0) continue;
        cattr **end = std::remove_if(bb->code, bb->code + bb->n_code, Is_nop_cattr);
        end = std::max(end, bb->code + 1);  // a block keeps one, so that a jump to it has an address
        minfo->n_code -= bb->code + bb->n_code - end;
        bb->n_code = end - bb->code;
    }
}
