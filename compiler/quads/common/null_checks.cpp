// Null checks.
//
// A check costs nothing as long as an access follows that faults in its place. What the first pass here
// removes are tests, comparisons with null whose result is known, and checks that keep loads from moving. The
// second one is the optimiser's last: it makes a test of each check whose access is gone or comes too late.

#include <algorithm>

#include "memory/pool.h"
#include "quads/common/common.h"
#include "quads/dataflow.h"
#include "quads/form/operand_rules.h"
#include "graph/graph.h"
#include "trace/trace.h"

namespace {

bool allocates(const cattr *c) { return opc_within(c, OPC_NEW, OPC_NEW) || does(c, P_ENTERS_RUNTIME); }

bool receives_this(const methodinformation *minfo, const cattr *c) {
    return Get_OPC(c) == OPC_ALOCALCOPY && !is_static(minfo->mb) && src1_cattr(c)->u.d.data_pair.second == 0;
}

// ================ What is known not to be null

// The locals that are not null after the operation, or that may be. `known(local)`: it was not null before.
template <typename Known, typename Set>
void follow(const methodinformation *minfo, const cattr *c, Known known, Set set) {
    if (does(c, P_DEREFERENCES) && is_local_dunit(reference_of(c)) &&
        Get_type_dunit(reference_of(c)) == QTYPE_OBJECT)
        set(data_dunit(reference_of(c)), true);
    const LocalWords written = words_of(dest_cattr(c));
    if (written.n == 0) return;
    const bool copies = does(c, P_COPIES) && Get_UD_SINGLEOPRND(c) && is_local_dunit(src1_cattr(c));
    const bool is_known =
        Get_type_dunit(dest_cattr(c)) == QTYPE_OBJECT &&
        (allocates(c) || receives_this(minfo, c) || (copies && known(data_dunit(src1_cattr(c)))));
    for (int i = written.first; i < written.end(); ++i) set(i, is_known);
}

// Of a comparison with null: the successor on whose side the local is not null.
int not_null_side(const cattr *branch) { return Get_COMPARE(branch) == JMP_EQ ? 0 : 1; }

bool compares_with_null(const cattr *branch) {
    return branch && Get_OPC(branch) == OPC_ACMP1 && is_local_dunit(src1_cattr(branch));
}

int Nullcheck_Init(methodinformation *minfo, void *, FlowT *flow, int, EqnT *eqn) {
    const int nbits = eqn->nbits;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        uint32_t *gen = set_of(flow[bb->bb_id].gen, nbits), *kill = set_of(flow[bb->bb_id].kill, nbits);
        const auto known = [&](int local) { return get_bit(gen, local); };
        const auto set = [&](int local, bool is_known) {
            if (is_known) return set_bit(gen, local);
            clear_bit(gen, local);
            set_bit(kill, local);
        };
        for (cattr *c : operations(bb)) {
            follow(minfo, c, known, set);
            if (Get_OPC(c) != OPC_JSR) continue;
            std::fill_n(gen, bit_words(nbits), 0);
            std::fill_n(kill, bit_words(nbits), ~0u);
        }
    }
    // Nobody knows what happened before these.
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = 0; i < entry->n_fwd_entry; ++i) flow[std::abs(entry->fwd_entry[i])].visited = 1;
    return 0;
}

// ================ What follows from it

struct Checks {
    methodinformation *minfo;
    uint32_t *known;

    // Gives whether an edge went.
    bool rewrite(bbattribute *bb) const {
        for (cattr *c : operations(bb)) {
            if (Get_OPC(c) == OPC_NULLCHECK && is_local_dunit(src1_cattr(c)) &&
                get_bit(known, data_dunit(src1_cattr(c)))) {
                remove_record(c);
                continue;
            }
            follow(
                minfo, c, [this](int local) { return get_bit(known, local); },
                [this](int local, bool is) { is ? set_bit(known, local) : clear_bit(known, local); });
        }
        const cattr *branch = branch_of(bb);
        if (!compares_with_null(branch) || !get_bit(known, data_dunit(src1_cattr(branch)))) return false;
        keep_edge(minfo, bb, not_null_side(branch));
        return true;
    }

    // A block with one way in starts with what the comparison before it has found.
    void learn_from_branches(bbattribute *const *from, const bbattribute *bb) const {
        const bbattribute *before = from[bb->bb_id];
        const cattr *branch = before ? branch_of(before) : nullptr;
        if (!compares_with_null(branch) || before->n_fwd_entry != 2 ||
            before->fwd_entry[0] == before->fwd_entry[1])
            return;
        if (before->fwd_entry[not_null_side(branch)] == bb->bb_id)
            set_bit(known, data_dunit(src1_cattr(branch)));
    }
};

}  // namespace

// By block; null: the method is too large.
static FlowT *solve_not_null(methodinformation *minfo, dfq_attr *dfq) {
    const int count = minfo->n_bb;
    FlowT *flow = wmem_new<FlowT>(minfo->wsid_local, count);
    EqnT eqn{};
    eqn.nbits = minfo->nlocals;
    eqn.B = eqn.V = {Nullcheck_Init, Iterate_Forward, Equation_Forward_And, nullptr};
    if (!Alloc_DataFlow_V(minfo, dfq, flow, count, &eqn.nbits)) return nullptr;
    Init_DataFlow_BV(minfo, dfq, flow, count, &eqn);
    Solve_DataFlow_BV(minfo, dfq, flow, count, &eqn);
    Dump_DataFlow_BV(minfo, dfq, flow, count, &eqn.nbits);
    return flow;
}

NotNull find_not_null(methodinformation *minfo, dfq_attr *dfq) {
    return {minfo->nlocals, solve_not_null(minfo, dfq)};
}
bool NotNull::at_entry(const bbattribute *bb, int local) const {
    return flow && get_bit(set_of(flow[bb->bb_id].in, n_locals), local);
}

int dataflow_Q_nullcheck(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, B_NQNULLCHECK) || !(dfq->flags & DFQ_NULLCHECKS)) return 0;
    dfq->flags &= ~DFQ_NULLCHECKS;
    const int count = minfo->n_bb, n_locals = minfo->nlocals;
    FlowT *flow = solve_not_null(minfo, dfq);
    if (!flow) return 0;

    // The only block that leads to each one, where there is no other.
    bbattribute **from = wmem_new<bbattribute *>(minfo->wsid_local, count);
    for (bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_fwd_entry; ++i)
            if (minfo->bb_table[bb->fwd_entry[i]]->n_bwd_entry == 1) from[bb->fwd_entry[i]] = bb;
    const int n_words = bit_words(n_locals);
    const Checks checks{minfo, wmem_new<uint32_t>(minfo->wsid_local, n_words)};
    bool edges_went = false;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        std::copy_n(set_of(flow[bb->bb_id].in, n_locals), n_words, checks.known);
        checks.learn_from_branches(from, bb);
        edges_went |= checks.rewrite(bb);
    }
    if (!edges_went) return 0;
    order_blocks_anew(minfo, dfq);
    return 0;
}

// ================ The last step

// Something happens, after which the exception would come too late.
static bool has_effect(const bbattribute *bb, const cattr *c) {
    if (may_raise(c) || memory_changed(c) || Is_call_cattr(c) || does(c, P_ENDS_BLOCK)) return true;
    return Is_intry_bbattr(bb) && is_local_dunit(dest_cattr(c));  // the handler might read it
}

// The operation that finds the null itself, or null. `or_check`: a check may be that, too.
static cattr *access_behind(const bbattribute *bb, int check, bool or_check = false) {
    const LocalWords reference = words_of(src1_cattr(bb->code[check]));
    for (int i = check + 1; i < bb->n_code; ++i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        const bool follows = does(c, P_DEREFERENCES) && (or_check || Get_OPC(c) != OPC_NULLCHECK);
        if (follows && reference.n > 0 && words_of(reference_of(c)).overlap(reference)) return c;
        if (has_effect(bb, c) || words_of(dest_cattr(c)).overlap(reference)) return nullptr;
    }
    return nullptr;
}

// A cast lets null pass. Where the next that happens is an access through the reference, it may fault in its
// place: the names that the access uses are known.
static void let_casts_fault(const bbattribute *bb) {
    for (int i = 0; i < bb->n_code; ++i) {
        cattr *cast = bb->code[i];
        if (Get_OPC(cast) != OPC_CHECKCAST || Get_REMOVED(cast) || Is_UnResolve(cast) || !may_raise(cast))
            continue;
        const cattr *access = access_behind(bb, i, true);
        if (!access || Is_UnResolve(access)) continue;
        cast->quadruple.quad_flags2 |= QF2_NULL_FAULTS;
        cast->quadruple.imm32 = access->bytecode_index;
    }
}

int dataflow_Q_propagate_null_exception(methodinformation *minfo, dfq_attr *) {
    print_debugfile_minfo(minfo, "===== PROPAGATE NULL EXCEPTION =====\n");
    for (bbattribute *bb : reachable_blocks(minfo)) let_casts_fault(bb);
    for (bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (Get_OPC(c) != OPC_NULLCHECK || Get_REMOVED(c)) continue;
            cattr *access = access_behind(bb, i);
            // The access raises the exception where the check stands; unless it has to find its names yet, by
            // where it stands itself.
            if (!access || (Is_UnResolve(access) && access->bytecode_index != c->bytecode_index))
                c->quadruple.quad_flags2 |= QF2_NULLCHECK;
            else
                access->bytecode_index = c->bytecode_index;
        }
    return 0;
}
