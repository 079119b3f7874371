// Which blocks lie on every way from the method's entry to a block, or on every way from it to the exit.
//
// The answer is a tree, found by intersecting the ways of a block's predecessors until nothing changes; with
// the blocks in reverse postorder, two rounds nearly always do.

#include <algorithm>
#include <cstdlib>

#include "dump/dump.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "graph/graph.h"

namespace {

struct Edge {
    int32_t to;
    Edge *next;
};

struct Graph {
    wpc *pool;
    int root;
    Edge **next, **previous;  // by block

    void add(Edge **lists, int from, int to) const {
        auto *edge = wmem_new<Edge>(pool);
        *edge = {to, lists[from]};
        lists[from] = edge;
    }
    void add(int from, int to) const {
        add(next, from, to);
        add(previous, to, from);
    }
};

Graph read_graph(const methodinformation *minfo, bool backwards) {
    const int exit = minfo->n_bb - 1;
    Graph g{minfo->wsid_local, backwards ? exit : 0, wmem_new<Edge *>(minfo->wsid_local, minfo->n_bb),
            wmem_new<Edge *>(minfo->wsid_local, minfo->n_bb)};
    const auto add = [&](int from, int to) { backwards ? g.add(to, from) : g.add(from, to); };
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = 0; i < entry->n_fwd_entry; ++i) add(0, std::abs(entry->fwd_entry[i]));
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_fwd_entry; ++i) add(bb->bb_id, bb->fwd_entry[i]);
        // An exception may leave the block anywhere.
        if (backwards && (Is_intry_bbattr(bb) || bb->n_fwd_entry == 0)) add(bb->bb_id, exit);
    }
    return g;
}

// The blocks that the root leads to, each after all it leads to but for loops. Returns their number.
int list_postorder(const methodinformation *minfo, const Graph &g, int32_t *order, int32_t *number) {
    auto *stack = wmem_new<int32_t>(g.pool, minfo->n_bb);
    auto *left = wmem_new<Edge *>(g.pool, minfo->n_bb);
    int depth = 0, n = 0;
    std::fill_n(number, minfo->n_bb, -1);
    const auto enter = [&](int bb) {
        number[bb] = 0;
        left[bb] = g.next[bb];
        stack[depth++] = bb;
    };
    enter(g.root);
    while (depth > 0) {
        const int bb = stack[depth - 1];
        if (const Edge *edge = left[bb]) {
            left[bb] = edge->next;
            if (number[edge->to] < 0) enter(edge->to);
        } else {
            --depth;
            number[bb] = n;
            order[n++] = bb;
        }
    }
    return n;
}

// The blocks that each is dominated by.
void print(const methodinformation *minfo, const dominators &d, bool backwards) {
    FILE *il = minfo->il_file;
    if (!il) return;
    print_file(il, "%sDominator bitvec %d\n", backwards ? "Post " : "", minfo->n_bb);
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        auto *set = wmem_new<uint32_t>(minfo->wsid_local, bit_words(minfo->n_bb));
        for (const bbattribute *by : reachable_blocks(minfo))
            if (d.dominates(by->bb_id, bb->bb_id)) set[by->bb_id / 32] |= 1u << by->bb_id % 32;
        print_file(il, "%3d:", bb->bb_id);
        dump_bv(set, minfo->n_bb - 1, il);
    }
    print_file(il, "=============\n");
}

dominators find(const methodinformation *minfo, bool backwards) {
    const Graph g = read_graph(minfo, backwards);
    const int n_bb = minfo->n_bb;
    auto *order = wmem_new<int32_t>(g.pool, n_bb), *number = wmem_new<int32_t>(g.pool, n_bb);
    const int n = list_postorder(minfo, g, order, number);

    auto *parent = wmem_new<int32_t>(g.pool, n);  // by postorder number; -1: not known yet
    std::fill_n(parent, n, -1);
    parent[n - 1] = n - 1;
    const auto common = [&](int a, int b) {
        while (a != b) (a < b ? a : b) = parent[std::min(a, b)];
        return a;
    };
    for (bool changed = true; changed;) {
        changed = false;
        for (int i = n - 2; i >= 0; --i) {
            int found = -1;
            for (const Edge *e = g.previous[order[i]]; e; e = e->next) {
                const int from = number[e->to];
                if (from >= 0 && parent[from] >= 0) found = found < 0 ? from : common(found, from);
            }
            changed |= parent[i] != found;
            parent[i] = found;
        }
    }

    // Each block's range of numbers holds those of the blocks below it.
    dominators d{wmem_new<int32_t>(g.pool, n_bb), wmem_new<int32_t>(g.pool, n_bb)};
    auto *size = wmem_new<int32_t>(g.pool, n), *free = wmem_new<int32_t>(g.pool, n);
    for (int i = 0; i < n - 1; ++i) size[parent[i]] += ++size[i];
    ++size[n - 1];
    for (int i = n - 1; i >= 0; --i) {
        const int bb = order[i];
        d.first[bb] = 1;
        if (i < n - 1) {
            d.first[bb] = free[parent[i]];
            free[parent[i]] += size[i];
        }
        d.last[bb] = d.first[bb] + size[i] - 1;
        free[i] = d.first[bb] + 1;
    }
    print(minfo, d, backwards);
    return d;
}

}  // namespace

dominators find_dominators(const methodinformation *minfo) { return find(minfo, false); }
dominators find_post_dominators(const methodinformation *minfo) { return find(minfo, true); }
