// Solves dataflow problems by sweeping over the blocks until nothing changes.

#include "quads/dataflow.h"

#include <algorithm>
#include <utility>

#include "graph/until_stable.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "trace/trace.h"

// ---- Contents

int Alloc_DataFlow_V(methodinformation *minfo, void *, FlowT *flow, int count, const uint32_t *nbits) {
    constexpr uint64_t MAX_BYTES = 0x40000;
    if (*nbits <= 32) return 1;
    const uint64_t words = bit_words(*nbits);
    if (16 * words * count > MAX_BYTES) return 0;
    uint32_t *vector = wmem_new<uint32_t>(minfo->wsid_local, 4 * words * count);
    for (FlowT *f = flow; f != flow + count; f++)
        for (uintptr_t *content : {&f->in, &f->out, &f->gen, &f->kill}) {
            *content = reinterpret_cast<uintptr_t>(vector);
            vector += words;
        }
    return 1;
}

int Alloc_DataFlow_R(methodinformation *minfo, void *, FlowT *flow, int count, const uint32_t *nbits) {
    constexpr uint64_t MAX_BYTES = 0x100000;
    if (16ull * *nbits * count > MAX_BYTES) return 0;
    if (*nbits == 0) return 1;
    Ref **lists = wmem_new<Ref *>(minfo->wsid_local, 4 * *nbits * count);
    for (FlowT *f = flow; f != flow + count; f++)
        for (uintptr_t *content : {&f->in, &f->out, &f->gen, &f->kill}) {
            *content = reinterpret_cast<uintptr_t>(lists);
            lists += *nbits;
        }
    return 1;
}

int Alloc_DataFlow_I(methodinformation *minfo, void *, FlowT *flow, int count, const uint32_t *nlocals,
                     int init) {
    for (FlowT *f = flow; f != flow + count; f++)
        for (uintptr_t *content : {&f->in, &f->out, &f->gen, &f->kill}) {
            int16_t *values = wmem_new<int16_t>(minfo->wsid_local, *nlocals);
            std::fill(values, values + *nlocals, init);
            *content = reinterpret_cast<uintptr_t>(values);
        }
    return 1;
}

// ---- The routines of the flavour that fits

static const FlowRoutines &routines_BV(const EqnT *eqn) { return eqn->nbits <= 32 ? eqn->B : eqn->V; }

int Init_DataFlow_BV(methodinformation *minfo, void *pass, FlowT *flow, int count, EqnT *eqn) {
    return routines_BV(eqn).init(minfo, pass, flow, count, eqn);
}
int Solve_DataFlow_BV(methodinformation *minfo, void *pass, FlowT *flow, int count, EqnT *eqn) {
    return routines_BV(eqn).solve(minfo, pass, flow, count, eqn);
}
int Final_DataFlow_BV(methodinformation *minfo, void *pass, FlowT *flow, int count, EqnT *eqn) {
    return routines_BV(eqn).final(minfo, pass, flow, count, eqn);
}

// ---- Solvers. The entry block, first on the list, and the exit block, last, are never evaluated.

struct Sweep {
    methodinformation *minfo;
    void *pass;
    FlowT *flow;
    EqnT *eqn;
    FlowRoutine equation;

    bool backward(const int32_t *blocks, int n) const {
        bool changed = false;
        for (int i = n - 1; i >= 0; i--) changed |= equation(minfo, pass, flow, blocks[i], eqn) == 1;
        return changed;
    }
    bool forward(const int32_t *blocks, int n) const {
        bool changed = false;
        for (int i = 0; i < n; i++) changed |= equation(minfo, pass, flow, blocks[i], eqn) == 1;
        return changed;
    }
    template <typename Solve>
    int every_list(Solve solve) const {
        solve(minfo->dfs_list + 1, minfo->n_dfs_list - 2);
        for (int k = 0; k < minfo->n_jsr_entry; k++)
            solve(minfo->jsr_entry[k].dfs_list, minfo->jsr_entry[k].n_dfs_list);
        return 0;
    }
    // All lists in each round: a break out of a finally block leads from its subroutine to a block of another
    // list.
    int iterate_backward() const {
        repeat_along_edges(minfo, [this] {
            bool changed = false;
            every_list([&](const int32_t *blocks, int n) { changed |= backward(blocks, n); });
            return changed;
        });
        return 0;
    }
    int iterate_forward() const {
        repeat_along_edges(minfo, [this] {
            bool changed = false;
            every_list([&](const int32_t *blocks, int n) { changed |= forward(blocks, n); });
            return changed;
        });
        return 0;
    }
};

int Iterate_Backward(methodinformation *minfo, void *pass, FlowT *flow, int, EqnT *eqn) {
    return Sweep{minfo, pass, flow, eqn, routines_BV(eqn).equation}.iterate_backward();
}
int Iterate_Forward(methodinformation *minfo, void *pass, FlowT *flow, int, EqnT *eqn) {
    return Sweep{minfo, pass, flow, eqn, routines_BV(eqn).equation}.iterate_forward();
}
int Iterate_Forward_R(methodinformation *minfo, void *pass, FlowT *flow, int, EqnT *eqn) {
    return Sweep{minfo, pass, flow, eqn, eqn->R.equation}.iterate_forward();
}
int Iterate_Backward_I(methodinformation *minfo, void *pass, FlowT *flow, int, EqnT *eqn) {
    jit_assert(eqn->iter_count > 0);
    const Sweep sweep{minfo, pass, flow, eqn, eqn->I.equation};
    return sweep.every_list([&](const int32_t *blocks, int n) {
        for (int i = 0; i < eqn->iter_count; i++) sweep.backward(blocks, n);
    });
}

// ---- Equations

enum Meet { MEET_AND, MEET_OR };

// Gives whether `to` has changed.
static bool transfer(uint32_t *to, const uint32_t *from, const FlowT &flow, int nbits) {
    const uint32_t *gen = set_of(flow.gen, nbits), *kill = set_of(flow.kill, nbits);
    uint32_t changed = 0;
    for (int i = 0; i < bit_words(nbits); i++) {
        const uint32_t set = (from[i] & ~kill[i]) | gen[i];
        changed |= set ^ to[i];
        to[i] = set;
    }
    return changed;
}

static int backward_equation(methodinformation *minfo, const uint32_t *jsr_live, FlowT *flow, int id,
                             EqnT *eqn, Meet how) {
    const bbattribute *bb = minfo->bb_table[id];
    const int nbits = eqn->nbits, n = bit_words(nbits);
    uint32_t *in = set_of(flow[id].in, nbits), *out = set_of(flow[id].out, nbits);
    for (int j = 0; j < bb->n_fwd_entry; j++) {
        const uint32_t *next = set_of(flow[bb->fwd_entry[j]].in, nbits);
        for (int i = 0; i < n; i++)
            out[i] = j == 0 ? next[i] : how == MEET_AND ? out[i] & next[i] : out[i] | next[i];
    }
    if (jsr_live && bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_JSR)
        std::copy(jsr_live, jsr_live + n, out);
    return transfer(in, out, flow[id], nbits);
}

int Equation_Backward_And(methodinformation *minfo, void *, FlowT *flow, int bb, EqnT *eqn) {
    return backward_equation(minfo, nullptr, flow, bb, eqn, MEET_AND);
}

int Equation_Backward_Or(methodinformation *minfo, void *pass, FlowT *flow, int bb, EqnT *eqn) {
    const uint32_t *jsr_live = set_of(static_cast<dfq_attr *>(pass)->jsr_live, eqn->nbits);
    return backward_equation(minfo, jsr_live, flow, bb, eqn, MEET_OR);
}

int Equation_Forward_And(methodinformation *minfo, void *, FlowT *flow, int id, EqnT *eqn) {
    if (std::exchange(flow[id].is_done, true)) return 0;
    const bbattribute *bb = minfo->bb_table[id];
    const int nbits = eqn->nbits, n = bit_words(nbits);
    uint32_t *out = set_of(flow[id].out, nbits);
    const bool changed = transfer(out, set_of(flow[id].in, nbits), flow[id], nbits);
    for (int j = 0; j < bb->n_fwd_entry; j++) {
        FlowT &next = flow[bb->fwd_entry[j]];
        uint32_t *in = set_of(next.in, nbits);
        for (int i = 0; i < n; i++) {
            const uint32_t set = next.visited ? in[i] & out[i] : out[i];
            next.is_done &= set == in[i];
            in[i] = set;
        }
        next.visited = 1;
    }
    return changed;
}

void NullCheck_Init_This(methodinformation *minfo, void *, FlowT *flow, int, EqnT *eqn) {
    set_bit(set_of(flow[1].in, eqn->nbits), 0);
    transfer(set_of(flow[1].out, eqn->nbits), set_of(flow[1].in, eqn->nbits), flow[1], eqn->nbits);
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = 0; i < entry->n_fwd_entry; i++) flow[std::abs(entry->fwd_entry[i])].visited = 1;
}

// ---- Traces

static void dump_head(const methodinformation *minfo) {
    const fieldblock &fb = minfo->mb->fb;
    print_debugfile_minfo(minfo, "======== Dump DataFlow ========\nMethod: %s/%s%s\n", fb.clazz->name,
                          fb.name, fb.signature);
}

void Dump_DataFlow_BV(methodinformation *minfo, void *, const FlowT *flow, int count, const uint32_t *nbits) {
    if (!minfo->debug_file) return;
    dump_head(minfo);
    auto row = [&](const char *name, const uintptr_t &content) {
        print_debugfile_minfo(minfo, "%s", name);
        const int n = bit_words(*nbits);
        for (int j = 0; j < n; j++)
            print_debugfile_minfo(minfo, j % 8 == 7 && j < n - 1 ? "%08x \n                 " : "%08x ",
                                  set_of(content, *nbits)[j]);
    };
    for (int i = 0; i < count; i++) {
        const FlowT &f = flow[i];
        if (*nbits <= 32) {
            print_debugfile_minfo(minfo, "Flow[%3d]: in=%08x, out=%08x, gen=%08x, kill=%08x\n", i, f.in,
                                  f.out, f.gen, f.kill);
            continue;
        }
        print_debugfile_minfo(minfo, "Flow[%3d]:", i);
        row(" in=   ", f.in);
        row("\n           out=  ", f.out);
        row("\n           gen=  ", f.gen);
        row("\n           kill= ", f.kill);
        print_debugfile_minfo(minfo, "\n");
    }
}

void Dump_DataFlow_I(methodinformation *minfo, void *, const FlowT *flow, int count,
                     const uint32_t *nlocals) {
    if (!minfo->debug_file) return;
    dump_head(minfo);
    const int n = *nlocals;
    auto row = [&](const char *name, uintptr_t content) {
        print_debugfile_minfo(minfo, "%s", name);
        for (int j = 0; j < n; j++)
            print_debugfile_minfo(minfo, j % 16 == 15 && j < n - 1 ? "%5d \n                 " : "%5d ",
                                  reinterpret_cast<const int16_t *>(content)[j]);
    };
    for (int i = 0; i < count; i++) {
        print_debugfile_minfo(minfo, "Flow[%3d]:", i);
        row(" in=   ", flow[i].in);
        row("\n           gen=  ", flow[i].gen);
        row("\n           out=  ", flow[i].out);
        row("\n           kill= ", flow[i].kill);
        print_debugfile_minfo(minfo, "\n");
    }
}

void Dump_DataFlow_R(methodinformation *minfo, void *, const FlowT *flow, int count, const uint32_t *nbits) {
    if (!minfo->debug_file) return;
    dump_head(minfo);
    auto rows = [&](const char *name, uintptr_t content) {
        for (uint32_t j = 0; j < *nbits; j++) {
            const Ref *ref = reinterpret_cast<Ref *const *>(content)[j];
            if (!ref) continue;
            print_debugfile_minfo(minfo, "    %4s[%2d]: (", name, j);
            for (; ref; ref = ref->next)
                print_debugfile_minfo(minfo, ref->next ? "(%d,%d)," : "(%d,%d)", ref->bb, ref->index);
            print_debugfile_minfo(minfo, ")\n");
        }
    };
    for (int i = 0; i < count; i++) {
        print_debugfile_minfo(minfo, "Flow[%3d]:\n", i);
        rows("in", flow[i].in);
        rows("out", flow[i].out);
        rows("gen", flow[i].gen);
        rows("kill", flow[i].kill);
    }
}
