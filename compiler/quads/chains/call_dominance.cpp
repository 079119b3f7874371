// Marks the operand after which every way reaches a call before its local is named again: keeping such a
// value in a register that calls change is no use.
//
// Leaves TAG_CALLDOM, which dumps show as C, and the sets of each block's entry and exit. Methods with
// handlers get none.

#include <algorithm>

#include "memory/pool.h"
#include "quads/dataflow.h"
#include "quads/live/live_locals.h"
#include "quads/quads.h"
#include "trace/trace.h"

namespace {

// Calls `named(operand, local)` for what an operation names, and `call()` where it calls: its sources are
// named before the call, its result behind it.
template <typename Named, typename Call>
void walk(const bbattribute *bb, Named named, Call call) {
    for (int i = bb->n_code - 1; i >= 0; --i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        for_each_operand_backward(c, [&](dunit *operand, bool written) {
            const LocalWords words = words_of(operand);
            for (int local = words.first; local < words.end(); ++local) named(operand, local);
            if (written && Is_call_cattr(c)) call();
        });
    }
}

// gen: a call comes first; kill: another operation names the local first.
int CallDom_Q_Init_DataFlow(methodinformation *minfo, void *, FlowT *flow, int, EqnT *eqn) {
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        uint32_t *gen = set_of(flow[bb->bb_id].gen, eqn->nbits),
                 *kill = set_of(flow[bb->bb_id].kill, eqn->nbits);
        const auto named = [&](const dunit *, int local) { clear_bit(gen, local), set_bit(kill, local); };
        walk(bb, named, [&] {
            std::fill_n(gen, bit_words(eqn->nbits), ~0u);
            std::fill_n(kill, bit_words(eqn->nbits), 0);
        });
    }
    return 0;
}

uint32_t *copy_set(methodinformation *minfo, uintptr_t set, int nbits) {
    uint32_t *copy = wmem_new<uint32_t>(minfo->wsid, bit_words(nbits));
    std::copy_n(set_of(set, nbits), bit_words(nbits), copy);
    return copy;
}

int CallDom_Q_Final_DataFlow(methodinformation *minfo, void *, FlowT *flow, int, EqnT *eqn) {
    for (bbattribute *bb : reachable_blocks(minfo)) {
        uint32_t *current = set_of(flow[bb->bb_id].out, eqn->nbits);
        bb->calldom_in = copy_set(minfo, flow[bb->bb_id].in, eqn->nbits);
        bb->calldom_out = copy_set(minfo, flow[bb->bb_id].out, eqn->nbits);
        const auto named = [&](dunit *operand, int local) {
            if (get_bit(current, local) && !Get_lastuse_tag(tag_dunit(operand)))
                operand->u.tag |= TAG_CALLDOM;
            clear_bit(current, local);
        };
        walk(bb, named, [&] { std::fill_n(current, bit_words(eqn->nbits), ~0u); });
    }
    return 0;
}

}  // namespace

int dataflow_Q_calldom(methodinformation *minfo, dfq_attr *dfq) {
    jit_assert(Is_quadruple_minfo(minfo));
    if (minfo->mb->exception_table_length != 0) return 0;
    const int count = minfo->n_bb;
    FlowT *flow = wmem_new<FlowT>(minfo->wsid_local, count);
    EqnT eqn{};
    eqn.nbits = minfo->nlocals;
    eqn.B =
        eqn.V = {CallDom_Q_Init_DataFlow, Iterate_Backward, Equation_Backward_And, CallDom_Q_Final_DataFlow};
    if (!Alloc_DataFlow_V(minfo, dfq, flow, count, &eqn.nbits)) return 1;
    print_file_minfo(minfo, minfo->il_file, "===== CALL DOMINANCE ANALYSIS START =====\n");
    Init_DataFlow_BV(minfo, dfq, flow, count, &eqn);
    Dump_DataFlow_BV(minfo, dfq, flow, count, &eqn.nbits);
    Solve_DataFlow_BV(minfo, dfq, flow, count, &eqn);
    Dump_DataFlow_BV(minfo, dfq, flow, count, &eqn.nbits);
    Final_DataFlow_BV(minfo, dfq, flow, count, &eqn);
    print_file_minfo(minfo, minfo->il_file, "===== CALL DOMINANCE ANALYSIS END =====\n");
    return 0;
}
