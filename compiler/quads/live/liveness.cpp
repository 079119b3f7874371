// Which locals are live where.
//
// Needs the quadruple form. Leaves the live sets of each block's entry and exit, the mark of the last use on
// every operand, the locals that handlers read, and those that live across calls. When a method is too large
// for the analysis, `Is_no_livevar_minfo` holds and there is none of this.

#include <algorithm>

#include "ir/effects.h"
#include "ir/method_status.h"
#include "memory/pool.h"
#include "quads/dataflow.h"
#include "quads/live/live_locals.h"
#include "quads/quads.h"
#include "trace/trace.h"

namespace {

char flavour(int nbits) { return nbits <= 32 ? 'B' : 'V'; }

void trace_set(const methodinformation *minfo, const uint32_t *set, int nbits) {
    for (int i = 0; i < bit_words(nbits); i++) print_debugfile_minfo(minfo, " %08x", set[i]);
}

bool is_empty(const uint32_t *set, int nbits) {
    return std::all_of(set, set + bit_words(nbits), [](uint32_t word) { return word == 0; });
}

// A set of its own in the given pool, as the word to store.
uintptr_t copy_set(wpc *pool, const uint32_t *set, int nbits) {
    if (nbits <= 32) return *set;
    uint32_t *copy = wmem_new<uint32_t>(pool, bit_words(nbits));
    std::copy(set, set + bit_words(nbits), copy);
    return reinterpret_cast<uintptr_t>(copy);
}

uintptr_t new_set(wpc *pool, int nbits) {
    return nbits <= 32 ? 0 : reinterpret_cast<uintptr_t>(wmem_new<uint32_t>(pool, bit_words(nbits)));
}

void mark_calls(bbattribute *bb, const cattr *c) {
    if (!loses_registers(c)) return;
    bb->attr2 |= BBATTR2_CALLS;
    const int op = Get_SUBOP(c);
    if ((Get_OPC(c) == OPC_DOP1 && (op == OP_EXP || op == OP_LOG)) ||
        (Get_OPC(c) == OPC_DOP2 && op == OP_POW))
        bb->attr |= BBATTR_DOUBLE_EXP;
}

int LiveVar_Q_Init_DataFlow(methodinformation *minfo, void *pass, FlowT *flow, int, EqnT *eqn) {
    auto *dfq = static_cast<dfq_attr *>(pass);
    const int nbits = eqn->nbits, words = bit_words(nbits);
    const uint32_t *jsr_live = set_of(dfq->jsr_live, nbits), *handler_live = set_of(dfq->handler_live, nbits);
    print_debugfile_minfo(minfo, "Entering LiveVar_Q_Init_DataFlow_%c\n", flavour(nbits));
    for (bbattribute *bb : reachable_blocks(minfo)) {
        uint32_t *gen = set_of(flow[bb->bb_id].gen, nbits), *kill = set_of(flow[bb->bb_id].kill, nbits);
        auto use = [&](const uint32_t *set) {
            for (int i = 0; i < words; i++) gen[i] |= set[i];
        };
        for (int i = bb->n_code - 1; i >= 0; i--) {
            cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            if (Get_OPC(c) == OPC_JSR) use(jsr_live);
            if (Is_ret_cattr(c)) std::fill(gen, gen + words, ~0u);
            const LocalWords result = members_of(minfo, dest_cattr(c));
            for (int j = result.first; j < result.end(); j++) clear_bit(gen, j), set_bit(kill, j);
            for_each_source_backward(c, [&](const dunit *source) {
                const LocalWords m = members_of(minfo, source);
                for (int j = m.first; j < m.end(); j++) set_bit(gen, j);
            });
            if (Is_intry_bbattr(bb) && may_raise(c)) use(handler_live);
        }
    }
    print_debugfile_minfo(minfo, "Leaving LiveVar_Q_Init_DataFlow_%c\n", flavour(nbits));
    return 0;
}

// Marks an operation's operands: is their local dead after the operation? A source that is the destination,
// too, is not, even if nobody reads the result: code generation may take over every marked local's register
// for what it computes, and forget the local when the operation is done.
void mark_operands(const methodinformation *minfo, cattr *c, uint32_t *live) {
    const auto mark = [](dunit *operand, bool lives) {
        operand->u.tag = lives ? operand->u.tag & ~TAG_LASTUSE : operand->u.tag | TAG_LASTUSE;
    };
    const LocalWords result = members_of(minfo, dest_cattr(c));
    bool result_lives = false;
    for (int i = result.first; i < result.end(); i++) result_lives |= get_bit(live, i), clear_bit(live, i);
    if (result.n > 0) mark(dest_cattr(c), result_lives);
    for_each_source_backward(c, [&](dunit *source) {
        const LocalWords m = members_of(minfo, source);
        if (m.n == 0) return;
        bool lives = false;
        for (int j = m.first; j < m.end(); j++) {
            lives |= get_bit(live, j) || result.has(j);
            set_bit(live, j);
        }
        mark(source, lives);
    });
}

void note_last_uses(methodinformation *minfo, const dfq_attr *dfq, bbattribute *bb, uint32_t *live) {
    const int nbits = n_set_members(minfo);
    bb->attr &= ~BBATTR_DOUBLE_EXP;
    bb->attr2 &= ~BBATTR2_CALLS;
    if (bb->n_code == 0) return;
    if (Is_ret_cattr(last_code_bbattr(bb)))  // it has no successors, but goes on behind any jsr
        std::fill(live, live + bit_words(nbits), ~0u);
    bb->exit_live_locals = copy_set(minfo->wsid, live, nbits);
    walk_backward(minfo, dfq, bb, live, [&](int i) {
        cattr *c = bb->code[i];
        mark_calls(bb, c);
        if (may_raise(c)) minfo->mb->compile_status |= MBSTATUS_THROWS;
        mark_operands(minfo, c, live);
    });
    bb->entry_live_locals = copy_set(minfo->wsid, live, nbits);
}

// What handlers and subroutines read, from a first solution in which every local is live behind a jsr.
void livevar_handler_prepass(methodinformation *minfo, dfq_attr *dfq, FlowT *flow, int count, EqnT *eqn) {
    const int nbits = eqn->nbits, words = bit_words(nbits);
    dfq->handler_live = new_set(minfo->wsid_local, nbits);
    dfq->jsr_live = new_set(minfo->wsid_local, nbits);
    uint32_t *handler_live = set_of(dfq->handler_live, nbits), *jsr_live = set_of(dfq->jsr_live, nbits);
    std::fill(jsr_live, jsr_live + words, ~0u);
    Init_DataFlow_BV(minfo, dfq, flow, count, eqn);
    Solve_DataFlow_BV(minfo, dfq, flow, count, eqn);

    std::fill(jsr_live, jsr_live + words, 0);
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = entry->n_fwd_entry - 1; i > 0; i--) {
        const int target = entry->fwd_entry[i], hdr_bbidx = std::abs(target);
        jit_assert(0 < hdr_bbidx && hdr_bbidx < minfo->n_bb);
        uint32_t *live = target > 0 ? handler_live : jsr_live;
        const uint32_t *in = set_of(flow[hdr_bbidx].in, nbits);
        unite(live, in, nbits);
        print_debugfile_minfo(minfo, "%s %s_%c BB:%2d", minfo->mb->fb.name,
                              target > 0 ? "ExceptionHandler" : "JSR", flavour(nbits), hdr_bbidx);
        trace_set(minfo, live, nbits);
        print_debugfile_minfo(minfo, ",");
        trace_set(minfo, in, nbits);
        print_debugfile_minfo(minfo, "\n");
    }
    unite(jsr_live, handler_live, nbits);  // an exception may leave the subroutine before its own stores
    for (FlowT *f = flow; f != flow + count; f++)
        for (uintptr_t *content : {&f->in, &f->out, &f->gen, &f->kill})
            std::fill_n(set_of(*content, nbits), words, 0);
    minfo->handler_live_locals = copy_set(minfo->wsid, handler_live, nbits);
}

// Locals that live across calls deserve a register that calls keep, if there are enough such calls. Rare ones
// do not count.
void livevar_over_invocations(methodinformation *minfo, int nbits) {
    uintptr_t live_across = new_set(minfo->wsid, nbits), live = new_set(minfo->wsid_local, nbits);
    const uintptr_t empty = new_set(minfo->wsid, nbits);
    uint32_t *across = set_of(live_across, nbits), *current = set_of(live, nbits);
    int n_calls = 0, n_calls_in_loops = 0;
    print_genfile_minfo(minfo, "######## liveness analysis over method invocations: nlocals=%d ########\n",
                        nbits);
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (!(bb->attr2 & BBATTR2_CALLS)) continue;
        std::copy_n(set_of(bb->entry_live_locals, nbits), bit_words(nbits), current);
        print_genfile_minfo(minfo, "-- BB[%d] %08x\n", bb->bb_id, current[0]);
        for (cattr *c : operations(bb)) {
            for_each_source(c, [&](const dunit *operand) {
                if (!Get_lastuse_tag(tag_dunit(operand))) return;
                const LocalWords m = members_of(minfo, operand);
                for (int j = m.first; j < m.end(); j++) clear_bit(current, j);
            });
            if (loses_registers(c) && !(bb->attr2 & BBATTR2_RARE_PATH)) {
                unite(across, current, nbits);
                if (!is_empty(across, nbits)) n_calls++, n_calls_in_loops += Is_inloop_bbattr(bb);
            }
            const LocalWords m = members_of(minfo, dest_cattr(c));
            for (int j = m.first; j < m.end(); j++) set_bit(current, j);
        }
    }
    const bool many = n_calls > 1 || n_calls_in_loops > 0;
    minfo->non_volatile_locals = many ? live_across : empty;
    minfo->force_spill_locals = many ? empty : live_across;
    print_genfile_minfo(
        minfo, "-- non_volatile_locals=%08x\n-- force_spill_locals=%08x\n-- throw_exception=%08x\n",
        set_of(minfo->non_volatile_locals, nbits)[0], set_of(minfo->force_spill_locals, nbits)[0],
        minfo->mb->compile_status & MBSTATUS_THROWS);
}

// Without loops a block can wait for its successors, so one walk is enough. False: the order of the blocks
// does not let it.
bool walk_once(methodinformation *minfo, const dfq_attr *dfq, FlowT *flow, uint32_t *live, LiveWalk walk) {
    const int nbits = n_set_members(minfo), words = bit_words(nbits);
    flow[minfo->n_bb - 1].visited = 1;
    for (int i = minfo->n_dfs_list - 2; i > 0; i--) {
        bbattribute *bb = minfo->bb_table[minfo->dfs_list[i]];
        std::fill_n(live, words, 0);
        for (int j = 0; j < bb->n_fwd_entry; j++) {
            const FlowT &next = flow[bb->fwd_entry[j]];
            if (!next.visited) return false;
            unite(live, set_of(next.in, nbits), nbits);
        }
        walk(minfo, dfq, bb, live);
        std::copy_n(live, words, set_of(flow[bb->bb_id].in, nbits));
        flow[bb->bb_id].visited = 1;
    }
    return true;
}

}  // namespace

int walk_live_locals(methodinformation *minfo, dfq_attr *dfq, LiveWalk walk) {
    jit_assert(Is_quadruple_minfo(minfo));
    const int count = minfo->n_bb;
    FlowT *flow = wmem_new<FlowT>(minfo->wsid_local, count);
    EqnT eqn{};
    eqn.nbits = n_set_members(minfo);
    eqn.B = eqn.V = {LiveVar_Q_Init_DataFlow, Iterate_Backward, Equation_Backward_Or, nullptr};
    if (!Alloc_DataFlow_V(minfo, dfq, flow, count, &eqn.nbits)) return 1;
    uint32_t *live = wmem_new<uint32_t>(minfo->wsid_local, bit_words(eqn.nbits));
    if (minfo->mb->exception_table_length != 0 || minfo->n_jsr_entry > 0) {
        livevar_handler_prepass(minfo, dfq, flow, count, &eqn);
    } else {
        dfq->handler_live = dfq->jsr_live = new_set(minfo->wsid_local, eqn.nbits);
        if (minfo->n_loops == 0 && walk_once(minfo, dfq, flow, live, walk)) return 0;
    }
    Init_DataFlow_BV(minfo, dfq, flow, count, &eqn);
    Dump_DataFlow_BV(minfo, dfq, flow, count, &eqn.nbits);
    Solve_DataFlow_BV(minfo, dfq, flow, count, &eqn);
    Dump_DataFlow_BV(minfo, dfq, flow, count, &eqn.nbits);
    for (bbattribute *bb : reachable_blocks(minfo)) {
        std::copy_n(set_of(flow[bb->bb_id].out, eqn.nbits), bit_words(eqn.nbits), live);
        walk(minfo, dfq, bb, live);
    }
    return 0;
}

int dataflow_Q_livevar(methodinformation *minfo, dfq_attr *dfq) {
    jit_assert(!Is_no_livevar_minfo(minfo));
    if (walk_live_locals(minfo, dfq, note_last_uses)) {
        minfo->method_attrib |= MATTR_NO_LIVEVAR;
        return 1;
    }
    livevar_over_invocations(minfo, n_set_members(minfo));
    return 0;
}
