// Texts of the graph, for traces.

#include <span>

#include "dump/dump.h"
#include "loops/dag/dag.h"
#include "trace/trace.h"

static const char *name_of(const DAGnodeT *node) {
    if (node->record) return opc_name_table[node->opc];
    return node->opc == OPC_EXTSTORE ? "OPC_EXTSTORE" : "OPC_MERGEDSTORE";
}

void dump_dnode(const DAGnodeT *node, FILE *stream) {
    print_file(stream, "[%4d:%4d:%4d]:%-20s,0x%08x,%4d,%4d,%2d,%4d,[%1d]: ", node->bbattr->bb_id, node->bcidx,
               node->id, name_of(node), node->attr, node->oprnd, node->nest, node->type, node->cacheidx,
               node->nargs);
    for (int i = 0; i < node->nargs; ++i) {
        const char *end = i + 1 < node->nargs ? "," : "";
        if (const DAGnodeT *arg = a_arg_dnode(node, i))
            print_file(stream, "a%d=%3d%s", i, arg->id, end);
        else
            print_file(stream, "a%d=???%s", i, end);
    }
    if (node->memory) print_file(stream, " mem=%d", node->memory->id);
    for (const DAGlistT *ref = node->refs; ref; ref = ref->next)
        print_file(stream, "%s%d", ref == node->refs ? " Ref=" : ",", ref->node->id);
}

static void dump_dnode_list(const DAGlistT *list, FILE *stream) {
    print_file(stream, "     bbid bcid ndid  opc                  attr       oprd nest tp ccid ags\n");
    for (; list; list = list->next) {
        print_file(stream, "    ");
        dump_dnode(list->node, stream);
        print_file(stream, "\n");
    }
}

static void dump_block(const dag_block &block, FILE *stream) {
    print_file(stream, "codeinfo [bbid=%4d]:\n", block.bb->bb_id);
    for (int i = 0; i < block.bb->n_code; ++i) {
        const dag_operation &operation = block.code[i];
        print_file(stream, "%4d: %-20s ", i, opc_name_table[Get_OPC(block.bb->code[i])]);
        if (operation.node)
            print_file(stream, "node=%d making=%d replaced=%d\n", operation.node->id, operation.n_making,
                       operation.n_replaced);
        else
            print_file(stream, "null\n");
    }
}

void dump_nodepool(const nodepool *np, FILE *stream) {
    if (!stream) return;
    const fieldblock &fb = np->minfo->mb->fb;
    print_file(stream, "\nnnnnn Nodepool information [bbid=%4d] %s %s {%s}\n", np->blocks[0].bb->bb_id,
               fb.name, fb.signature, fb.clazz->name);
    print_file(stream, "_n_node\t\t\t: %d\n_n_cattr\t\t: %d\n_nlocals\t\t: %d\n_max_inc_nlocals\t: %d\n",
               np->n_node, np->n_cattr, np->nlocals, np->n_cache);
    print_file(stream, "_node_pool_entry\t:\n");
    dump_dnode_list(np->nodes, stream);
    for (int k = 0; np->pads && k < np->loop->nest_level; ++k) {
        if (!np->pads[k].bb) continue;
        print_file(stream, "entry_pad_code_entry [%4d] [bbid=%4d]:\n", k, np->pads[k].bb->bb_id);
        dump_dnode_list(np->pads[k].code, stream);
    }
    for (const dag_block &block : std::span(np->blocks, np->n_blocks)) dump_block(block, stream);
}
