// What has been computed in this round of the loop is kept for whoever computes it again.
//
// The first computation of a value keeps it when it lies on every way to a later one. Both are in the same
// loop level: a load in an inner loop may be waiting for another thread.

#include <span>

#include "loops/dag/dag.h"
#include "graph/graph.h"

// Loads of locals and constants are as cheap as what would take their place.
static constexpr int LEAST_OPERATIONS = 3;

void keep_common_values(nodepool *np) {
    const dominators dominators = find_dominators(np->minfo);
    const auto is_at_hand = [&](const DAGnodeT *node, const bbattribute *bb, int i) {
        if (!Is_pure_dnode(node) || Is_entrypad_dnode(node)) return false;
        if (node->bbattr == bb) return node->bcidx < i;
        return node->bbattr->nest_level == bb->nest_level &&
               dominators.dominates(node->bbattr->bb_id, bb->bb_id);
    };
    for (dag_block &block : std::span(np->blocks, np->n_blocks)) {
        for (int i = block.bb->n_code - 1; i >= 0; --i) {
            dag_operation &operation = block.code[i];
            DAGnodeT *node = operation.node;
            if (operation.n_replaced > 0) i -= operation.n_replaced - 1;
            if (operation.n_replaced > 0 || operation.n_making < LEAST_OPERATIONS) continue;
            if (!is_at_hand(node, block.bb, i)) continue;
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
