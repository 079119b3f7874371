// The solvers find what plain iteration over sets finds, for sets of every form.

#include <algorithm>
#include <random>
#include <set>

#include "java_machine.h"
#include "quads/dataflow.h"
#include "quads/quads.h"
#include "unit.h"

namespace {

std::mt19937 random_number(5);
int below(int n) { return random_number() % n; }

using Set = std::vector<bool>;

// Blocks 0 (entry) to n - 1 (exit); each but the first two has a predecessor before it.
struct Graph {
    int n;
    std::vector<std::vector<int32_t>> next;
    std::vector<bbattribute> blocks;
    std::vector<bbattribute *> table;
    std::vector<int32_t> order;

    explicit Graph(int n) : n(n), next(n), blocks(n), table(n), order(n) {
        next[0] = {1};
        for (int i = 2; i < n; i++) next[1 + below(i - 1)].push_back(i);
        for (int i = 1; i < n - 1; i++)
            if (next[i].empty() || below(2)) next[i].push_back(1 + below(n - 1));
        for (int i = 0; i < n; i++) {
            blocks[i].bb_id = order[i] = i;
            blocks[i].fwd_entry = next[i].data();
            blocks[i].n_fwd_entry = next[i].size();
            table[i] = &blocks[i];
        }
    }
    void give_to(methodinformation *minfo) {
        minfo->n_bb = minfo->n_dfs_list = n;
        minfo->bb_table = table.data();
        minfo->dfs_list = order.data();
        minfo->n_jsr_entry = 0;
        minfo->n_loops = 0;  // here one for each block from which an edge leads back
        for (int i = 1; i < n - 1; i++)
            minfo->n_loops += std::any_of(next[i].begin(), next[i].end(), [i](int to) { return to <= i; });
    }
};

struct Problem {
    std::vector<Set> gen, kill;
    Problem(int n, int nbits) : gen(n, Set(nbits)), kill(n, Set(nbits)) {
        for (int i = 1; i < n - 1; i++)
            for (int j = 0; j < nbits; j++) {
                gen[i][j] = below(6) == 0;
                kill[i][j] = below(4) == 0;
            }
    }
    bool transfer(int block, int member, bool before) const {
        return (before && !kill[block][member]) || gen[block][member];
    }
};

// One member at a time, until nothing changes.
Set solve_backward(const Graph &g, const Problem &problem, int member, bool meet_or) {
    Set in(g.n);
    for (bool changed = true; changed;) {
        changed = false;
        for (int i = 1; i < g.n - 1; i++) {
            bool out = !meet_or;
            for (int next : g.next[i]) out = meet_or ? out || in[next] : out && in[next];
            const bool now = problem.transfer(i, member, out);
            changed |= now != in[i];
            in[i] = now;
        }
    }
    return in;
}

// What holds on every way from the entry, where only member 0 does.
Set solve_forward(const Graph &g, const Problem &problem, int member) {
    Set in(g.n, true);
    for (bool changed = true; changed;) {
        changed = false;
        Set now(g.n, true);
        now[1] = member == 0;
        for (int i = 1; i < g.n - 1; i++)
            for (int next : g.next[i]) now[next] = now[next] && problem.transfer(i, member, in[i]);
        changed = now != in;
        in = now;
    }
    return in;
}

void solve(methodinformation *minfo, uint32_t nbits, FlowRoutine solver, FlowRoutine equation,
           const char *name) {
    Graph graph(4 + below(12));
    graph.give_to(minfo);
    const Problem problem(graph.n, nbits);
    const bool forward = solver == Iterate_Forward;
    std::vector<FlowT> flow(graph.n);
    EqnT eqn{};
    eqn.nbits = nbits;
    eqn.B = eqn.V = {nullptr, solver, equation, nullptr};
    dfq_attr dfq{};
    std::vector<uint32_t> no_members(bit_words(nbits));
    if (nbits > 32) dfq.jsr_live = reinterpret_cast<uintptr_t>(no_members.data());
    CHECK_CASE(Alloc_DataFlow_V(minfo, &dfq, flow.data(), graph.n, &nbits), name);
    for (int i = 0; i < graph.n; i++)
        for (uint32_t j = 0; j < nbits; j++) {
            if (problem.gen[i][j]) set_bit(set_of(flow[i].gen, nbits), j);
            if (problem.kill[i][j]) set_bit(set_of(flow[i].kill, nbits), j);
        }
    if (forward) NullCheck_Init_This(minfo, &dfq, flow.data(), graph.n, &eqn);
    Solve_DataFlow_BV(minfo, &dfq, flow.data(), graph.n, &eqn);
    for (uint32_t j = 0; j < nbits; j++) {
        const Set expected = forward ? solve_forward(graph, problem, j)
                                     : solve_backward(graph, problem, j, equation == Equation_Backward_Or);
        bool same = true;
        for (int i = 1; i < graph.n - 1; i++)
            same = same && get_bit(set_of(flow[i].in, nbits), j) == expected[i];
        CHECK_CASE(same, name);
    }
}

void test_lists(methodinformation *minfo) {
    Ref *lists[2] = {}, *copy[2] = {};
    std::set<std::pair<int, int>> expected[2];
    for (int i = 0; i < 200; i++) {
        const int variable = below(2), bb = below(9), position = below(9);
        Insert_Ref(minfo, lists, variable, bb, position);
        expected[variable].insert({position, bb});
    }
    Copy_RefLists(minfo, copy, lists, 2);
    CHECK(Equal_RefLists(copy, lists, 2));
    Union_RefLists(minfo, copy, lists + 1, 1);  // the second list into the first
    expected[0].insert(expected[1].begin(), expected[1].end());
    const Ref *ref = copy[0];
    for (auto [position, bb] : expected[0]) {
        CHECK(ref && ref->index == position && ref->bb == bb);
        if (ref) ref = ref->next;
    }
    CHECK(!ref);
    Insert_Ref(minfo, copy, 1, 3, 50);
    CHECK(!Equal_RefLists(copy + 1, lists + 1, 1));
}

int test(ExecEnv *ee) {
    test_compile compile(host::class_Object->methods, ee);
    for (int round = 0; round < 40; round++)
        for (int nbits : {1, 31, 32, 33, 64, 65}) {
            const std::string size = std::to_string(nbits) + " members";
            solve(&compile.minfo, nbits, Iterate_Backward, Equation_Backward_Or, ("any, " + size).c_str());
            solve(&compile.minfo, nbits, Iterate_Backward, Equation_Backward_And, ("all, " + size).c_str());
            solve(&compile.minfo, nbits, Iterate_Forward, Equation_Forward_And, ("forward, " + size).c_str());
        }
    test_lists(&compile.minfo);
    return finish();
}

}  // namespace

int main() { run_in_machine<test>(); }
