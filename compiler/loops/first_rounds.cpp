// The first round of a loop moves before the loop where later rounds only repeat parts of it.
//
//     before:  pad -> round -> round          after:  pad -> first round -> pad -> round -> round
//
// A row `a[i]` that is the same in all rounds cannot simply be loaded before the loop: it may raise an
// exception, and others may come first. But once a round is through, the row is at hand, checks and all. What
// computes values once, later on, then finds nothing to do in the loop.

#include "dump/dump.h"
#include "ir/block_numbers.h"
#include "loops/dag/dag.h"
#include "loops/loops.h"
#include "memory/pool.h"
#include "graph/graph.h"

namespace {

constexpr int MOST_OPERATIONS = 80, LEAST_SAVED = 3;

// Roughly in instructions. Null checks cost none, and lengths are read where they are compared.
int cost_of(const DAGnodeT *node) {
    if (!node->record || !Is_pure_dnode(node)) return 0;
    const bool checks_bounds = does(node->record, P_INDEXES) && !(node->record->attr & CATTR_NO_BOUNDSCHECK);
    if (does(node->record, P_DEREFERENCES)) return node->memory ? 1 + 2 * checks_bounds : 0;
    return Is_exceptionable_dnode(node) ? 5 : node->memory != nullptr;
}

// What each round of the innermost level computes anew though it does not change.
int saved_in_round(const nodepool *np) {
    const loopattribute *level = np->loop->inner[0];
    const auto is_in_each_round = [&](const bbattribute *bb) {
        for (const bblist *from = level->pre_entry; from; from = from->next)
            if (Is_inloop_bbattr(from->bb) && from->bb->loop_id == np->loop->id &&
                from->bb->nest_level == 0 && !np->dominated.dominates(bb->bb_id, from->bb->bb_id))
                return false;
        return true;
    };
    int saved = 0;
    for (int k = 0; k < np->n_blocks; ++k) {
        const dag_block &block = np->blocks[k];
        if (block.bb->nest_level > 0 || !is_in_each_round(block.bb)) continue;
        for (int i = 0; i < block.bb->n_code; ++i) {
            const DAGnodeT *node = block.code[i].node;
            if (node && node->bbattr == block.bb && node->bcidx == i && node->nest > 0)
                saved += cost_of(node);
        }
    }
    return saved;
}

void copy_first_round(methodinformation *minfo, const loopattribute *level) {
    const int n = level->n_bb, entry = level->ent;
    auto *numbers = wmem_new<int32_t>(minfo->wsid_local, n);
    int first = 0;
    for (int i = 0; i < n; ++i) {
        numbers[i] = level->bb_table[i]->bb_id;
        if (numbers[i] == entry) first = i;
    }
    const int copies = duplicate_blocks(minfo, {.from = minfo, .place = level->bwd_entry}, numbers, n);
    for (int i = 0; i < n; ++i) redirect_edges(minfo->bb_table[copies + i], copies + first, entry);
    redirect_edges(level->entry_pad, entry, copies + first);
    add_cins_list(minfo, level->top_index, copies, copies + n - 1, 1);
}

bool is_small(const loopattribute *level) {
    int n_code = 0;
    for (int i = 0; i < level->n_bb; ++i) n_code += level->bb_table[i]->n_code;
    return n_code <= MOST_OPERATIONS;
}

}  // namespace

int split_first_rounds(methodinformation *minfo) {
    const dominators dominated = find_dominators(minfo);
    bool changed = false;
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        if (!Is_valid_loop(loop) || !loop->inner[0]->entry_pad || !is_small(loop->inner[0])) continue;
        const WorkScope analysis(minfo->wsid_local);
        nodepool np;
        if (!gen_looprange_dag(minfo, &np, loop, dominated)) continue;
        const int saved = saved_in_round(&np);
        print_debugfile_minfo(minfo, "##### loop %d: each round repeats %d\n", loop->id, saved);
        dump_nodepool(&np, minfo->debug_file);
        if (saved < LEAST_SAVED) continue;
        copy_first_round(minfo, loop->inner[0]);
        changed = true;
    }
    if (!changed) return 1;
    put_blocks_in_order(minfo);
    return dup_loop_controllers(minfo);  // a new pad
}
