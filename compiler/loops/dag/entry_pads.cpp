// What leaves a loop: loads and computations that are the same in each round go to the level's entry pad.
//
// A value leaves as many levels as it can. What may raise an exception leaves only from where each first
// round begins, before anything that stays and can be seen: then the exception comes as before. Loads leave
// only a loop that ends by what it counts itself; any other may be waiting for another thread.

#include <algorithm>
#include <span>

#include "ir/compares.h"
#include "loops/dag/dag.h"
#include "memory/bits.h"
#include "memory/pool.h"

namespace {

struct Leaving {
    nodepool *np;
    int level;
    dag_pad *pad;
    DAGnodeT *const *at_pad;  // by slot: its value there

    std::span<dag_block> blocks() const { return {np->blocks, static_cast<size_t>(np->n_blocks)}; }
    bool holds(const bbattribute *bb) const { return bb->nest_level <= level; }  // of the loop
    bool is_inside(const bbattribute *bb) const {
        return Is_inloop_bbattr(bb) && bb->loop_id == np->loop->id && holds(bb);
    }
};

// ---- Loops that end by themselves

// The variable of the level to which the value adds constants, `sum` in all.
const DAGnodeT *variable_of(const bbattribute *header, const DAGnodeT *node, int64_t &sum) {
    for (; node && node->record; node = node->args[0]) {
        if (node->opc == OPC_IINC) {
            sum += Get_IINC_VALUE(node->record);
            continue;
        }
        const int subop = node->opc == OPC_IOP2 ? Get_SUBOP(node->record) : OP_NONE;
        if ((subop != OP_ADD && subop != OP_SUB) || !node->args[1] || !Is_leaf_dnode(node->args[1]))
            return nullptr;
        const int64_t value = Get_IMM32(node->args[1]->record);
        sum += subop == OP_ADD ? value : -value;
    }
    return node && node->opc == OPC_MERGEDSTORE && node->bbattr == header ? node : nullptr;
}

// How far a round moves the variable at most, if all of them move it the same way; 0: they do not.
int64_t stride_of(const bbattribute *header, const DAGnodeT *node) {
    int64_t offset = 0, longest = 0;
    const DAGnodeT *variable = variable_of(header, node, offset);
    if (!variable || variable->nargs < 2) return 0;
    for (const DAGnodeT *next : std::span(variable->args + 1, variable->nargs - 1)) {
        int64_t step = 0;
        if (variable_of(header, next, step) != variable || step == 0 || step * longest < 0) return 0;
        if (std::abs(step) > std::abs(longest)) longest = step;
    }
    return longest;
}

// Whoever goes round has passed the block.
bool is_in_each_round(const Leaving &l, const bbattribute *bb) {
    for (const bblist *from = l.np->loop->inner[l.level]->pre_entry; from; from = from->next)
        if (l.is_inside(from->bb) && !l.np->dominated.dominates(bb->bb_id, from->bb->bb_id)) return false;
    return true;
}

// `i <= n` is no end when n is the largest int, and for `i < n` it is that one alone, which longer steps may
// pass by.
bool is_noticed(const DAGnodeT *test, int kind, int64_t stride) {
    for (const DAGnodeT *arg : std::span(test->args, test->nargs))
        if (Is_leaf_dnode(arg)) return stride + std::abs(int64_t{Get_IMM32(arg->record)}) <= INT32_MAX;
    return test->nargs == 1 || (stride == 1 && (kind == JMP_LT || kind == JMP_GT));
}

// The value comes from before the loop, or is made of such values by one operation that reads no memory.
bool is_fixed(const Leaving &l, const DAGnodeT *node) {
    const auto is_ready = [](const DAGnodeT *n) { return n && (!n->record || Is_leaf_dnode(n)); };
    return node && node->nest > l.level && !node->memory &&
           std::all_of(node->args, node->args + node->nargs, is_ready);
}

// One side is a counter and the other one stays the same, whatever other threads do, so that they meet.
bool ends_by_counting(const Leaving &l, const DAGnodeT *test, bool stays_when_taken) {
    const bbattribute *header = l.np->loop->inner[l.level]->bwd_entry;
    int n_counters = 0, n_fixed = 0;
    int64_t stride = 0;  // of the first operand, as seen from the second
    for (int i = 0; i < test->nargs; ++i) {
        const DAGnodeT *arg = test->args[i];
        const int64_t own = stride_of(header, arg);
        if (own) stride = i == 0 ? own : -own, ++n_counters;
        n_fixed += is_fixed(l, arg);
    }
    const int kind = stays_when_taken ? Get_COMPARE(test->record) : opposite(Get_COMPARE(test->record));
    const bool comes_closer = kind == JMP_LT || kind == JMP_LE ? stride > 0 : stride < 0;
    return Get_COMPARE(test->record) >= JMP_LT && n_counters == 1 && n_counters + n_fixed == test->nargs &&
           comes_closer && is_noticed(test, kind, std::abs(stride));
}

// The node of the branch or switch that ends the block; null: there is none.
const DAGnodeT *test_of(const dag_block &block) {
    const cattr *branch = branch_of(block.bb);
    if (!branch) return nullptr;
    return block.code[std::find(block.bb->code, block.bb->code + block.bb->n_code, branch) - block.bb->code]
        .node;
}

// The loop asks in each round for what only another thread can change. It may give up some time, but not yet.
bool asks_others(const Leaving &l, const DAGnodeT *test) {
    const std::span args(test->args, test->nargs);
    return std::all_of(args.begin(), args.end(),
                       [&](const DAGnodeT *arg) { return arg && arg->nest > l.level; }) &&
           std::any_of(args.begin(), args.end(),
                       [](const DAGnodeT *arg) { return arg->record && !Is_leaf_dnode(arg); });
}

bool ends_by_counting(const Leaving &l) {
    const auto stays = [&](int to) { return l.is_inside(l.np->minfo->bb_table[to]); };
    bool ends = false;
    int n_exits = 0;
    for (const dag_block &block : l.blocks()) {
        const bbattribute *bb = block.bb;
        if (l.is_inside(bb)) {
            n_exits += bb->n_fwd_entry - std::count_if(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, stays);
            if (n_exits > 1) return false;  // it may leave earlier for what it finds
        }
        const DAGnodeT *test = l.holds(bb) ? test_of(block) : nullptr;
        if (!test) continue;
        if (asks_others(l, test)) return false;
        const bool leaves = Is_branch_cattr(test->record) &&
                            !std::all_of(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, stays);
        ends |= leaves && is_in_each_round(l, bb) && ends_by_counting(l, test, stays(bb->fwd_entry[1]));
    }
    return ends;
}

// ---- Moving values

// The pad lies before a level that holds the block, and no level between them may be waiting.
bool passes_pad(const nodepool *np, const bbattribute *bb, const bbattribute *pad) {
    int k = bb->nest_level;
    while (k < np->loop->nest_level && np->pads[k].bb && np->pads[k].bb != pad) ++k;
    return k < np->loop->nest_level && np->pads[k].bb == pad;
}

bool is_kept(const nodepool *np, const DAGnodeT *node) {
    return Is_entrypad_dnode(node) && node->cacheidx >= np->nlocals;
}

// Entries of the constant pool are those of the block's class, which is another one in inlined code.
bool fits_pad(const Leaving &l, const DAGnodeT *node) {
    return !does(node->record, P_NAMES_ENTRY) || node->bbattr->clazz == l.pad->bb->clazz;
}

// The node from which the pad loads the value: a local that holds it, or what a pad further out has computed.
DAGnodeT *source_at_pad(const Leaving &l, DAGnodeT *node) {
    if (Is_leaf_dnode(node)) return fits_pad(l, node) ? node : nullptr;
    if (is_kept(l.np, node)) return node;
    for (int slot = 0; slot < l.np->nlocals; ++slot) {
        DAGnodeT *value = l.at_pad[slot];
        if (value == node) return value->cacheidx == slot ? value : nullptr;
        if (value->record && Is_store_cattr(value->record) && value->args[0] == node &&
            value->cacheidx == slot)
            return value;
    }
    return nullptr;
}

bool may_leave(const Leaving &l, const DAGnodeT *node, bool is_first) {
    if (!Is_pure_dnode(node) || Is_leaf_dnode(node) || node->nest <= l.level || !fits_pad(l, node))
        return false;
    if (node->memory && !passes_pad(l.np, node->bbattr, l.pad->bb)) return false;  // a second reading
    return is_first || !Is_exceptionable_dnode(node);
}

// Moves the value and what it needs. False: it stays, and nothing has moved that would not do so by itself.
bool move_to_pad(const Leaving &l, DAGnodeT *node, bool is_first) {
    nodepool *np = l.np;
    if (!may_leave(l, node, is_first)) return false;
    for (int i = 0; i < node->nargs; ++i) {
        DAGnodeT *arg = node->args[i];
        if (!arg) return false;
        if (source_at_pad(l, arg)) continue;
        if (!move_to_pad(l, arg, is_first)) return false;
    }
    for (int i = 0; i < node->nargs; ++i) node->args[i] = source_at_pad(l, node->args[i]);
    node->attr |= DNODE_ENTRYPAD;
    node->bbattr = l.pad->bb;
    node->bcidx = -1;
    node->cacheidx = np->nlocals + np->n_cache;
    np->n_cache += size_dnode(node);
    np->n_cattr += node->nargs + 2;

    auto *cell = wmem_new<DAGlistT>(np->minfo->wsid_local);
    *cell = {node, l.pad->code};
    l.pad->code = cell;
    return true;
}

// Sums and their like are as quickly computed again.
bool is_worth_keeping(const DAGnodeT *node) { return node->memory || Is_exceptionable_dnode(node); }

// The block after this one when each round goes on there, and only from here.
const bbattribute *next_in_round(const Leaving &l, const bbattribute *bb) {
    if (bb->n_fwd_entry != 1) return nullptr;
    const bbattribute *next = l.np->minfo->bb_table[bb->fwd_entry[0]];
    return next->n_bwd_entry == 1 && next->nest_level == l.level ? next : nullptr;
}

void empty_level(const Leaving &l) {
    const bbattribute *first = l.np->loop->inner[l.level]->bwd_entry;
    if (first->nest_level != l.level) first = nullptr;  // an inner loop begins there, too
    for (dag_block &block : l.blocks()) {
        if (!l.holds(block.bb)) continue;
        bool is_first = block.bb == first;
        for (int i = 0; i < block.bb->n_code; ++i) {
            DAGnodeT *node = block.code[i].node;
            if (!node || Is_leaf_dnode(node) || is_kept(l.np, node)) continue;
            if (is_worth_keeping(node) && move_to_pad(l, node, is_first)) {
                auto *record = wmem_new<cattr>(l.np->minfo->wsid_local);  // the first one may never run
                *record = *node->record;
                record->bytecode_index = block.bb->code[i]->bytecode_index;
                node->record = record;
                continue;
            }
            const bool changes_memory = Is_store_dnode(node) && node->oprnd >= l.np->nlocals;
            if (Is_exceptionable_dnode(node) || changes_memory) is_first = false;
        }
        if (is_first) first = next_in_round(l, block.bb);
    }
}

// ---- Using them

void replace_operations(nodepool *np, dag_block &block) {
    for (int i = block.bb->n_code - 1; i >= 0; --i) {
        dag_operation &operation = block.code[i];
        const DAGnodeT *node = operation.node;
        if (!node || !is_kept(np, node) || operation.n_making == 0 || Is_load_cattr(block.bb->code[i]))
            continue;
        if (!passes_pad(np, block.bb, node->bbattr)) continue;
        operation.n_replaced = operation.n_making;
        np->n_replaced += operation.n_making;
        i -= operation.n_making - 1;
    }
}

}  // namespace

void fill_entry_pads(nodepool *np) {
    const int n_levels = np->loop->nest_level;
    np->pads = wmem_new<dag_pad>(np->minfo->wsid_local, n_levels);
    for (int k = 0; k < n_levels; ++k)
        if (ends_by_counting({np, k, np->pads + k, nullptr})) np->pads[k].bb = np->loop->inner[k]->entry_pad;
    for (int k = n_levels - 1; k >= 0; --k) {
        if (!np->pads[k].bb) continue;
        Leaving l{np, k, np->pads + k, np->entry_table};
        for (const dag_block &block : l.blocks())
            if (block.bb == l.pad->bb) l.at_pad = block.fin_table;
        empty_level(l);
    }
    for (dag_block &block : std::span(np->blocks, np->n_blocks)) replace_operations(np, block);
}
