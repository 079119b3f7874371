// Ways past a branch that is decided on them.
//
//     if (free(row)) ...     before:  -> result = 0 -> result == 0? -> next
//                            after:   -> result = 0 -> next
//
// Conditions of several parts, and methods that answer yes, no or 0 once they are inlined, leave such
// branches: a block compares a local, which the block before it has just made a constant, and does nothing
// else but copy locals. The way gets the copies, and goes past blocks that do nothing.

#include <algorithm>
#include <span>

#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "quads/simplify/fold.h"
#include "quads/quads.h"
#include "quads/last_writer.h"
#include "graph/graph.h"

constexpr int MOST_COPIES = 2;

static bool is_plain(const bbattribute *bb) {
    constexpr uint32_t SPECIAL = BBATTR_HANDLER_ENTRY | BBATTR_JSR_ENTRY | BBATTR_LOOP_ENTRY_POINT |
                                 BBATTR_LOOP_INNER_ENTRY_POINT | BBATTR_LOOP_INNERMOST_ENTRY_POINT;
    return !(bb->attr & SPECIAL) && !(bb->attr2 & BBATTR2_JSR_RETURN);
}

static bool copies_int(const cattr *c) {
    return does(c, P_COPIES) && Get_UD_SINGLEOPRND(c) && is_local_dunit(src1_cattr(c)) &&
           Get_type_dunit(src1_cattr(c)) == QTYPE_INT && is_local_dunit(dest_cattr(c)) &&
           Get_type_dunit(dest_cattr(c)) == QTYPE_INT;
}

struct Decision {
    const cattr *branch;  // null: the block does more
    int local;            // that it compares, as it is named before the copies
    const cattr *copies[MOST_COPIES];
    int n_copies;
};

static Decision decision_in(const bbattribute *bb) {
    Decision d{};
    const cattr *branch = branch_of(bb);
    if (!branch || bb->n_fwd_entry != 2 || !is_plain(bb) ||
        (Get_OPC(branch) != OPC_ICMP1 && Get_OPC(branch) != OPC_ICMP2) ||
        !is_local_dunit(src1_cattr(branch)) ||
        (Get_OPC(branch) == OPC_ICMP2 && !is_literal(src2_cattr(branch))))
        return d;
    for (const cattr *c : operations(bb)) {
        if (c == branch) continue;
        if (d.n_copies == MOST_COPIES || !copies_int(c)) return d;
        d.copies[d.n_copies++] = c;
    }
    d.branch = branch;
    d.local = GET_SRC1(branch);
    for (int i = d.n_copies; i-- > 0;)
        if (GET_DEST(d.copies[i]) == d.local) d.local = GET_SRC1(d.copies[i]);
    return d;
}

// What the block leaves in the local, if that is a constant.
static bool find_constant(const bbattribute *bb, int local, Literal *value) {
    const int i = last_writer(bb, bb->n_code, {local, 1});
    if (i < 0) return false;
    const cattr *c = bb->code[i];
    if (!does(c, P_COPIES | P_MAKES_CONSTANT) || !Get_UD_SINGLEOPRND(c) || !is_literal(src1_cattr(c)) ||
        Get_type_dunit(dest_cattr(c)) != QTYPE_INT)
        return false;
    *value = {src1_cattr(c)->u, Get_IMM32(c)};
    return true;
}

// Behind all that the block does.
static void add_copies(methodinformation *minfo, bbattribute *bb, const Decision &d) {
    if (d.n_copies == 0) return;
    cattr **code = wmem_new<cattr *>(minfo->wsid, bb->n_code + d.n_copies);
    const bool jumps = bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_GOTO;
    cattr **end = std::copy_n(bb->code, bb->n_code - jumps, code);
    cattr **copies = new_operations(minfo, d.n_copies);
    for (const cattr *c : std::span(d.copies, d.n_copies)) {
        **copies = *c;
        *end++ = *copies++;
    }
    if (jumps) *end = last_code_bbattr(bb);
    bb->code = code;
    bb->n_code += d.n_copies;
    minfo->n_code += d.n_copies;
}

int take_known_ways(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, B_NQCOPYPROPA)) return 0;
    bool changed = false;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (bb->bb_id == 0 || bb->n_fwd_entry != 1) continue;
        for (int ways = 0; ways < 4; ++ways) {  // the branch may lead to another one of its kind
            const bbattribute *next = minfo->bb_table[behind_empty_blocks(minfo, bb->fwd_entry[0])];
            const Decision d = decision_in(next);
            Literal values[2] = {};
            if (!d.branch || next == bb || !find_constant(bb, d.local, &values[0])) break;
            if (Get_OPC(d.branch) == OPC_ICMP2) values[1] = {src2_cattr(d.branch)->u, Get_IMM32(d.branch)};
            cattr decided = *d.branch;
            const FoldResult result = calc_const(minfo, &decided, values);
            if (result != FOLD_FALLS && result != FOLD_JUMPS) break;
            add_copies(minfo, bb, d);
            redirect_edges(bb, bb->fwd_entry[0], next->fwd_entry[result == FOLD_JUMPS]);
            changed = true;
        }
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    dfq->flags |= DFQ_DEAD_STORES;
    return 0;
}
