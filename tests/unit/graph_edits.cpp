// Edits of the graph, over every method of library, test programs and examples: the tables are put in order
// again, and the compile goes on to its end. Nothing of it is run.
//
// test_graph_edits [BRANCHES]: of each method so many branches lose one side, and then the other; 0: all.

#include <cstdlib>

#include "control/driver.h"
#include "dump/dump.h"
#include "java_machine.h"
#include "graph/graph.h"
#include "unit.h"

namespace {

int n_methods, n_edits, most_branches = 2;

void check_tables(methodinformation *minfo) {
    check_ncode_minfo(minfo);
    check_lvar_index(minfo);
    check_bb_table(minfo);
}

// Whether `to` is reached from `from` without passing `around`.
bool has_way(const methodinformation *minfo, int from, int to, int around) {
    std::vector<bool> seen(minfo->n_bb);
    std::vector<int> work{from};
    seen[around] = true;
    while (!work.empty()) {
        const bbattribute *bb = minfo->bb_table[work.back()];
        work.pop_back();
        if (seen[bb->bb_id]) continue;
        seen[bb->bb_id] = true;
        for (int i = 0; i < bb->n_fwd_entry; ++i) work.push_back(std::abs(bb->fwd_entry[i]));
        if (Is_intry_bbattr(bb) && to == minfo->n_bb - 1) return true;
    }
    return seen[to] && to != around;
}

void check_dominators(const methodinformation *minfo) {
    if (minfo->n_bb > 40) return;
    const dominators before = find_dominators(minfo), after = find_post_dominators(minfo);
    const int exit = minfo->n_bb - 1;
    for (const bbattribute *a : reachable_blocks(minfo)) {
        for (const bbattribute *b : reachable_blocks(minfo)) {
            if (a == b) continue;
            const int over = a->bb_id, bb = b->bb_id;
            CHECK_CASE(before.dominates(over, bb) == !has_way(minfo, 0, bb, over), minfo->mb->fb.name);
            if (has_way(minfo, bb, exit, 0))
                CHECK_CASE(after.dominates(over, bb) == !has_way(minfo, bb, exit, over), minfo->mb->fb.name);
        }
    }
}

// Compiles the method up to its code, with the edit behind pass 1. False: it is left to the interpreter.
template <typename Edit>
bool compile_edited(methodblock *mb, ExecEnv *ee, Edit edit) {
    test_compile compile(mb, ee);
    Attempt a{&compile.minfo, ee, 2};
    try {
        for (const Pass &pass : compile_passes) {
            if (!pass.run(a)) return false;
            if (pass.number == 1) edit(a.minfo);
        }
        return true;
    } catch (const AttemptAbandoned &abandoned) {
        CHECK_CASE(abandoned.for_good, (std::string(mb->fb.clazz->name) + "." + mb->fb.name).c_str());
        return false;
    }
}

// The block whose branch is the n-th, or null.
bbattribute *nth_branch(const methodinformation *minfo, int n) {
    for (bbattribute *bb : reachable_blocks(minfo))
        if (branch_of(bb) && n-- == 0) return bb;
    return nullptr;
}

void edit_method(methodblock *mb, ExecEnv *ee) {
    int n_branches = 0;
    const bool compiles = compile_edited(mb, ee, [&](methodinformation *minfo) {
        while (nth_branch(minfo, n_branches)) ++n_branches;
        put_blocks_in_order(minfo);
        check_tables(minfo);
        check_dominators(minfo);
    });
    if (!compiles) return;
    ++n_methods;
    for (int n = 0; n < n_branches && (n < most_branches || most_branches == 0); ++n) {
        for (int kept = 0; kept < 2; ++kept, ++n_edits) {
            const bool still = compile_edited(mb, ee, [&](methodinformation *minfo) {
                bbattribute *bb = nth_branch(minfo, n);
                keep_edge(minfo, bb, kept ? bb->n_fwd_entry - 1 : 0);
                put_blocks_in_order(minfo);
                check_tables(minfo);
            });
            CHECK_CASE(still, (std::string(mb->fb.clazz->name) + "." + mb->fb.name).c_str());
        }
    }
}

int test(ExecEnv *ee) {
    for_every_method(ee, [ee](methodblock *mb) { edit_method(mb, ee); });
    std::printf("%d methods, %d edits\n", n_methods, n_edits);
    return finish();
}

}  // namespace

int main(int argc, char **argv) {
    if (argc > 1) most_branches = std::atoi(argv[1]);
    run_in_machine<test>();
}
