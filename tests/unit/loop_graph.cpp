// The graph of each loop says the truth: methods run operation by operation, and beside them what the graph
// puts into entry pads. Whatever is to be replaced by such a value must have it, and an exception that a pad
// raises must come in the loop, too, before anything else is seen.

#include <map>

#include "java_machine.h"
#include "loops/dag/dag.h"
#include "loops/loops.h"
#include "graph/graph.h"
#include "stack_form.h"
#include "unit.h"

namespace {

int n_pad_nodes, n_replaced, n_compared;

struct Graphs {
    std::map<const cattr *, const DAGnodeT *> replaced;  // by the operation that makes the value anew
    std::map<const cattr *, const DAGnodeT *> keeping;   // by the operation whose result is kept
    std::map<const bbattribute *, std::vector<const DAGnodeT *>> pads;  // by their block
    std::map<const DAGnodeT *, std::vector<int32_t>> kept;
    std::map<const cattr *, const bbattribute *> last;  // operations that end a pad's block
    std::string raised;                                 // by a pad

    void add(const nodepool &np) {
        for (int k = 0; np.loop && k < np.loop->nest_level; ++k) {
            if (!np.pads[k].code) continue;
            last[last_code_bbattr(np.pads[k].bb)] = np.pads[k].bb;
            auto &nodes = pads[np.pads[k].bb];
            for (const DAGlistT *cell = np.pads[k].code; cell; cell = cell->next)
                nodes.insert(nodes.begin(), cell->node);
            n_pad_nodes += nodes.size();
        }
        for (int i = 0; i < np.n_blocks; ++i) {
            const dag_block &block = np.blocks[i];
            for (int op = 0; op < block.bb->n_code; ++op) {
                const DAGnodeT *node = block.code[op].node;
                if (block.code[op].n_replaced) replaced[block.bb->code[op]] = node;
                if (Is_cached_here(&np, node, block.bb, op)) keeping[block.bb->code[op]] = node;
            }
        }
        n_replaced += np.n_replaced;
    }
};

// As it will be written: loads of the operands, the operation, a store.
bool run_pad_node(Graphs &graphs, evaluation &e, const DAGnodeT *node) {
    const size_t depth = e.stack.size();
    for (int i = 0; i < node->nargs; ++i) {
        const DAGnodeT *arg = node->args[i];
        if (Is_leaf_dnode(arg)) {
            stack_form::execute(e, arg->record);
        } else if (const auto found = graphs.kept.find(arg); found != graphs.kept.end()) {
            e.stack.insert(e.stack.end(), found->second.begin(), found->second.end());
        } else {
            CHECK(arg->cacheidx >= 0);
            for (int word = 0; word < size_dnode(arg); ++word) e.push(e.locals.at(arg->cacheidx + word));
        }
    }
    if (!stack_form::execute(e, node->record)) {
        graphs.raised = host::class_of_object(host::take_exception(e.ee))->name;
        return false;
    }
    graphs.kept[node].assign(e.stack.begin() + depth, e.stack.end());
    e.stack.resize(depth);
    return true;
}

bool run_beside(Graphs &graphs, evaluation &e, const cattr *c) {
    if (const auto pad = graphs.last.find(c); pad != graphs.last.end()) {
        const std::vector<int32_t> stack = e.stack;
        for (const DAGnodeT *node : graphs.pads[pad->second])
            if (!run_pad_node(graphs, e, node)) break;
        e.stack = stack;
    }
    const bool seen =
        Is_putstatic_cattr(c) || Is_putfield_cattr(c) || Is_invoke_cattr(c) || Is_return_cattr(c);
    CHECK_CASE(graphs.raised.empty() || !seen, "an exception came too early");
    if (!stack_form::execute(e, c)) {
        const std::string name = host::class_of_object(e.ee->exception)->name;
        CHECK_CASE(graphs.raised.empty() || graphs.raised == name, name.c_str());
        return false;
    }
    if (const auto keeping = graphs.keeping.find(c); keeping != graphs.keeping.end())
        graphs.kept[keeping->second].assign(e.stack.end() - size_dnode(keeping->second), e.stack.end());
    const auto replaced = graphs.replaced.find(c);
    if (replaced == graphs.replaced.end() || !graphs.raised.empty()) return true;
    const auto kept = graphs.kept.find(replaced->second);
    if (!CHECK(kept != graphs.kept.end())) return true;
    ++n_compared;
    return CHECK(std::equal(kept->second.rbegin(), kept->second.rend(), e.stack.rbegin())), true;
}

void check_method(methodblock *mb, ExecEnv *ee) {
    test_compile compile(mb, ee);
    methodinformation *minfo = &compile.minfo;
    if (!CHECK(JITTraverseNativeCode(minfo, ee, 0))) return;
    put_blocks_in_order(minfo);
    dup_loop_controllers(minfo);
    Graphs graphs;
    for (int i = 0; i < minfo->n_loops; ++i) {
        nodepool np;
        if (!Is_valid_loop(minfo->loop_table[i])) continue;
        const bool built = gen_looprange_dag(minfo, &np, minfo->loop_table[i], find_dominators(minfo));
        CHECK_CASE(built, mb->fb.name);
        if (!built) continue;
        fill_entry_pads(&np);
        keep_common_values(&np);
        graphs.add(np);
    }
    for (bbattribute *bb : reachable_blocks(minfo)) {
        nodepool np;
        if (Is_inloop_bbattr(bb) || !gen_bbdag(minfo, &np, bb)) continue;
        keep_common_values(&np);
        graphs.add(np);
    }
    ee->exec_mode = EXEC_BYTECODE;
    for (int n : {0, 1, 3, 6, 12, -1, 1000})
        for (int m : {0, 1, 2, 5, 7, -17}) {
            graphs.kept.clear();
            graphs.raised.clear();
            evaluation e{minfo, ee, {n, m}, {}};
            e.locals.resize(minfo->nlocals);
            if (!evaluate(e, [&](evaluation &e, const cattr *c) { return run_beside(graphs, e, c); }))
                host::take_exception(ee);
        }
}

int test(ExecEnv *ee) {
    ClassClass *cb = host::find_class("Rounds", ee);
    if (!CHECK(cb && host::init_class(cb, ee))) return finish();
    for (methodblock *mb = cb->methods; mb != cb->methods + cb->cbMethodsCount; ++mb)
        if (std::strncmp(mb->fb.signature, "(II)", 4) == 0 && is_static(mb)) check_method(mb, ee);
    std::printf("%d values in entry pads, %d operations replaced, %d values compared\n", n_pad_nodes,
                n_replaced, n_compared);
    CHECK(n_pad_nodes > 0 && n_compared > 0);
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
