// How far each operand's local is from the next operation that names it, so that registers give up the value
// that is needed last.
//
// Needs the marks of last uses, and operations that stay where they are until code is generated. Leaves
// `next_use` in the operands and `meantime_in` in the blocks: distances in operations. Where ways part it is
// their mean.

#include <algorithm>

#include "memory/pool.h"
#include "quads/dataflow.h"
#include "quads/live/live_locals.h"
#include "quads/quads.h"
#include "trace/trace.h"

namespace {

constexpr int16_t UNKNOWN = -1;

int16_t *values(uintptr_t content) { return reinterpret_cast<int16_t *>(content); }
int16_t clamp(int distance) { return std::min<int>(distance, MEANTIME_FAR - 1); }

template <typename Visit>
void for_each_local(cattr *c, Visit visit) {
    for_each_operand_backward(c, [&](dunit *operand, bool) {
        const LocalWords words = words_of(operand);
        for (int i = words.first; i < words.end(); ++i) visit(i);
    });
}

// `in` is the first place that names a local, `gen` says that there is one.
int Meantime_Q_Init_DataFlow_I(methodinformation *minfo, void *, FlowT *flow, int, EqnT *) {
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = bb->n_code - 1; i >= 0; --i)
            if (!Get_REMOVED(bb->code[i]))
                for_each_local(bb->code[i], [&](int local) {
                    values(flow[bb->bb_id].in)[local] = values(flow[bb->bb_id].gen)[local] = clamp(i);
                });
    return 0;
}

int Meantime_Q_Equation_I(methodinformation *minfo, void *, FlowT *flow, int id, EqnT *eqn) {
    const bbattribute *bb = minfo->bb_table[id];
    if (bb->n_fwd_entry == 0) return 0;
    int16_t *in = values(flow[id].in), *out = values(flow[id].out);
    for (uint32_t local = 0; local < eqn->nbits; ++local) {
        int sum = 0;
        for (int i = 0; i < bb->n_fwd_entry; ++i) sum += values(flow[std::abs(bb->fwd_entry[i])].in)[local];
        out[local] = sum / bb->n_fwd_entry;
        if (values(flow[id].gen)[local] == UNKNOWN)
            in[local] = out[local] < 0 ? UNKNOWN : clamp(bb->n_code + out[local]);
    }
    return 0;
}

int Meantime_Q_Final_DataFlow_I(methodinformation *minfo, void *, FlowT *flow, int, EqnT *eqn) {
    int32_t *next = wmem_new<int32_t>(minfo->wsid_local, eqn->nbits);  // place in the block, or UNKNOWN
    for (bbattribute *bb : reachable_blocks(minfo)) {
        const int16_t *in = values(flow[bb->bb_id].in), *out = values(flow[bb->bb_id].out);
        bb->meantime_in = wmem_new<int16_t>(minfo->wsid, eqn->nbits);
        std::copy_n(in, eqn->nbits, bb->meantime_in);
        std::transform(out, out + eqn->nbits, next,
                       [bb](int16_t distance) { return distance < 0 ? UNKNOWN : bb->n_code + distance; });
        for (int i = bb->n_code - 1; i >= 0; --i) {
            cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            for_each_operand_backward(c, [&](dunit *operand, bool) {
                const LocalWords words = words_of(operand);
                const int at = words.n > 0 ? next[words.end() - 1] : UNKNOWN;
                operand->next_use = words.n == 0                                           ? MEANTIME_NONE
                                    : Get_lastuse_tag(tag_dunit(operand)) || at == UNKNOWN ? MEANTIME_FAR
                                                                                           : clamp(at - i);
            });
            for_each_local(c, [&](int local) { next[local] = i; });
        }
    }
    return 0;
}

}  // namespace

int dataflow_Q_meantime(methodinformation *minfo, dfq_attr *dfq) {
    jit_assert(Is_quadruple_minfo(minfo) && !Is_no_meantime_minfo(minfo));
    if (minfo->maxstack == 0 || Is_no_livevar_minfo(minfo)) {
        minfo->method_attrib |= MATTR_NO_MEANTIME;
        return 0;
    }
    const int count = minfo->n_bb;
    FlowT *flow = wmem_new<FlowT>(minfo->wsid_local, count);
    EqnT eqn{};
    eqn.nbits = minfo->nlocals;
    eqn.iter_count = 1;
    for (int i = 0; i < minfo->n_loops; ++i)
        if (const loopinformation *loop = minfo->loop_table[i]; Is_valid_loop(loop))
            eqn.iter_count = std::max<int>(eqn.iter_count, loop->nest_level + 1);
    eqn.I = {Meantime_Q_Init_DataFlow_I, Iterate_Backward_I, Meantime_Q_Equation_I,
             Meantime_Q_Final_DataFlow_I};
    Alloc_DataFlow_I(minfo, dfq, flow, count, &eqn.nbits, UNKNOWN);
    print_file_minfo(minfo, minfo->il_file, "===== MEANTIME ANALYSIS START =====\n");
    Meantime_Q_Init_DataFlow_I(minfo, dfq, flow, count, &eqn);
    Dump_DataFlow_I(minfo, dfq, flow, count, &eqn.nbits);
    Iterate_Backward_I(minfo, dfq, flow, count, &eqn);
    Dump_DataFlow_I(minfo, dfq, flow, count, &eqn.nbits);
    Meantime_Q_Final_DataFlow_I(minfo, dfq, flow, count, &eqn);
    print_file_minfo(minfo, minfo->il_file, "===== MEANTIME ANALYSIS END =====\n");
    return 0;
}
