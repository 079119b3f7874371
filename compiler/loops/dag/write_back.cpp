// Operations are written as their graph says, each block from its end to its beginning.
//
// Those that stay keep their records. Nothing changes in the method before the last block is written.

#include <algorithm>
#include <span>

#include "loops/dag/dag.h"
#include "loops/loops.h"
#include "memory/pool.h"
#include "graph/graph.h"

namespace {

struct Writer {
    nodepool *np;
    cattr **first, **at;  // records are written from the last place to the first
    bool has_room;

    void write(cattr *c) {
        if (at == first) has_room = false;
        if (has_room) *--at = c;
    }
};

struct LocalOpcodes {
    Opcode load, store;
};
LocalOpcodes opcodes_for(const DAGnodeT *node) {
    switch (node->type) {
        case INT_dagtype:
            return {OPC_ILOAD, OPC_ISTORE};
        case LONG_dagtype:
            return {OPC_LLOAD, OPC_LSTORE};
        case FLOAT_dagtype:
            return {OPC_FLOAD, OPC_FSTORE};
        case DOUBLE_dagtype:
            return {OPC_DLOAD, OPC_DSTORE};
        default:
            return {OPC_ALOAD, OPC_ASTORE};
    }
}

void write_local(Writer &w, Opcode opc, const DAGnodeT *node) {
    cattr *c = *new_operations(w.np->minfo, 1);
    Set_OPC(c, opc);
    c->index = node->cacheidx;
    c->bytecode_index = -1;
    w.write(c);
}

// What made its checks needless stands in the loop.
void write_copy(Writer &w, const DAGnodeT *node) {
    cattr *c = *new_operations(w.np->minfo, 1);
    *c = *node->record;
    if (does(c, P_DEREFERENCES)) c->attr &= ~(CATTR_NO_NULLCHECK | CATTR_NO_BOUNDSCHECK);
    w.write(c);
}

void write_pad(Writer &w, const bbattribute *bb) {
    const std::span pads(w.np->pads, w.np->pads ? w.np->loop->nest_level : 0);
    const auto pad = std::find_if(pads.begin(), pads.end(), [bb](const dag_pad &p) { return p.bb == bb; });
    for (const DAGlistT *cell = pad == pads.end() ? nullptr : pad->code; cell; cell = cell->next) {
        const DAGnodeT *node = cell->node;
        write_local(w, opcodes_for(node).store, node);
        write_copy(w, node);
        for (int i = node->nargs; i-- > 0;) {
            const DAGnodeT *arg = a_arg_dnode(node, i);
            Is_leaf_dnode(arg) ? write_copy(w, arg) : write_local(w, opcodes_for(arg).load, arg);
        }
    }
}

// `code`: the block's operations, or none for a pad outside the region.
void write_block(Writer &w, const bbattribute *bb, const dag_operation *code) {
    cattr **jump = terminator_of(bb);
    if (!jump) write_pad(w, bb);
    for (int i = bb->n_code - 1; i >= 0; --i) {
        const DAGnodeT *node = code ? code[i].node : nullptr;
        if (code && code[i].n_replaced > 0) {
            write_local(w, opcodes_for(node).load, node);
            i -= code[i].n_replaced - 1;
            continue;
        }
        if (Is_cached_here(w.np, node, bb, i)) {
            write_local(w, opcodes_for(node).load, node);
            write_local(w, opcodes_for(node).store, node);
        }
        w.write(bb->code[i]);
        if (jump == &bb->code[i]) write_pad(w, bb);
    }
}

struct Written {
    bbattribute *bb;
    cattr **code;
    int32_t n_code;
};

}  // namespace

bool write_back(nodepool *np) {
    methodinformation *minfo = np->minfo;
    if (np->n_replaced == 0 || np->nlocals + np->n_cache > INT16_MAX) return false;
    const int n_outer = np->loop && np->loop->inner[np->loop->nest_level - 1]->entry_pad ? 1 : 0;
    const int room = 2 * np->n_cattr + 2, n = np->n_blocks + n_outer;
    Writer w{np, wmem_new<cattr *>(minfo->wsid, room), nullptr, true};
    w.at = w.first + room;
    auto *written = wmem_new<Written>(minfo->wsid_local, n);
    for (int i = 0; i < n; ++i) {
        cattr **end = w.at;
        const bool is_inside = i < np->n_blocks;
        bbattribute *bb = is_inside ? np->blocks[i].bb : np->loop->outer->entry_pad;
        write_block(w, bb, is_inside ? np->blocks[i].code : nullptr);
        written[i] = {bb, w.at, static_cast<int32_t>(end - w.at)};
    }
    if (!w.has_room) return false;
    for (const Written &block : std::span(written, n)) {
        minfo->n_code += block.n_code - block.bb->n_code;
        block.bb->code = block.code;
        block.bb->n_code = block.n_code;
    }
    return true;
}

int common_loops(methodinformation *minfo) {
    int n_cache = 0;
    const auto finish = [&](nodepool &np) {
        dump_nodepool(&np, minfo->il_file);
        keep_common_values(&np);
        if (write_back(&np)) n_cache = std::max(n_cache, np.n_cache);
    };
    const dominators dominated = find_dominators(minfo);
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        nodepool np;
        if (Is_valid_loop(loop) && gen_looprange_dag(minfo, &np, loop, dominated)) {
            if (!is_set(minfo, A_NENTRYPAD)) fill_entry_pads(&np);
            finish(np);
            continue;
        }
        for (int k = 0; k < loop->outer->n_bb; ++k) {
            bbattribute *bb = loop->outer->bb_table[k];
            if (!Is_intry_bbattr(bb) && !Is_unreach_bbattr(bb) && gen_bbdag(minfo, &np, bb)) finish(np);
        }
    }
    minfo->nlocals += n_cache;  // no value lives from one loop to the next
    return 1;
}
