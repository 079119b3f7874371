// What has been computed in this round of the loop is kept for whoever computes it again.
//
// The first computation of a value keeps it when it lies on every way to a later one.

#include <span>

#include "ir/effects.h"
#include "loops/dag/dag.h"

// Loads of locals and constants are as cheap as what would take their place.
static constexpr int LEAST_OPERATIONS = 3;

// A reading of memory goes in any case: what is made of a node relies on there being one.
static bool is_worth_replacing(const cattr *c, int n_making) {
    return n_making >= (memory_read(c) ? 1 : LEAST_OPERATIONS);
}

void keep_common_values(nodepool *np) {
    for (dag_block &block : std::span(np->blocks, np->n_blocks)) {
        for (int i = block.bb->n_code - 1; i >= 0; --i) {
            dag_operation &operation = block.code[i];
            DAGnodeT *node = operation.node;
            if (operation.n_replaced > 0) i -= operation.n_replaced - 1;
            if (operation.n_replaced > 0 || !is_worth_replacing(block.bb->code[i], operation.n_making))
                continue;
            if (!Is_pure_dnode(node) || Is_entrypad_dnode(node) || !Is_at_hand(np, node, block.bb, i))
                continue;
            if (node->cacheidx < 0) {
                node->cacheidx = np->nlocals + np->n_cache;
                np->n_cache += size_dnode(node);
                np->n_cattr += 2;
            }
            operation.n_replaced = operation.n_making;
            np->n_replaced += operation.n_making;
            i -= operation.n_making - 1;
        }
    }
}
