// Ways past a branch that is decided on them.
//
//     if (free(row)) ...     before:  -> result = 0 -> result == 0? -> next
//                            after:   -> result = 0 -> next
//
// Conditions of several parts, and methods that answer yes or no once they are inlined, leave such branches:
// a block that does nothing else compares a local, which the block before it has just made a constant.

#include <span>

#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "quads/simplify/fold.h"
#include "quads/quads.h"
#include "quads/last_writer.h"
#include "graph/graph.h"

// The branch, if the block holds nothing else and is like any other.
static cattr *lonely_branch(const bbattribute *bb) {
    constexpr uint32_t SPECIAL = BBATTR_HANDLER_ENTRY | BBATTR_JSR_ENTRY | BBATTR_LOOP_ENTRY_POINT |
                                 BBATTR_LOOP_INNER_ENTRY_POINT | BBATTR_LOOP_INNERMOST_ENTRY_POINT;
    cattr *branch = branch_of(bb);
    if (!branch || bb->n_fwd_entry != 2 || bb->attr & SPECIAL ||
        bb->attr2 & (BBATTR2_TRANSFER_TARGET | BBATTR2_TRANSFER_JUMP | BBATTR2_JSR_RETURN) ||
        (Get_OPC(branch) != OPC_ICMP1 && Get_OPC(branch) != OPC_ICMP2) ||
        !is_local_dunit(src1_cattr(branch)) ||
        (Get_OPC(branch) == OPC_ICMP2 && !is_literal(src2_cattr(branch))))
        return nullptr;
    for (const cattr *c : operations(bb))
        if (c != branch) return nullptr;
    return branch;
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

int take_known_ways(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, B_NQCOPYPROPA)) return 0;
    bool changed = false;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (bb->bb_id == 0 || bb->n_fwd_entry != 1) continue;
        for (int ways = 0; ways < 4; ++ways) {  // the branch may lead to another one of its kind
            const bbattribute *next = minfo->bb_table[bb->fwd_entry[0]];
            const cattr *branch = lonely_branch(next);
            Literal values[2] = {};
            if (!branch || next == bb || !find_constant(bb, data_dunit(src1_cattr(branch)), &values[0]))
                break;
            if (Get_OPC(branch) == OPC_ICMP2) values[1] = {src2_cattr(branch)->u, Get_IMM32(branch)};
            cattr decided = *branch;
            const FoldResult result = calc_const(minfo, &decided, values);
            if (result != FOLD_FALLS && result != FOLD_JUMPS) break;
            redirect_edges(bb, next->bb_id, next->fwd_entry[result == FOLD_JUMPS]);
            changed = true;
        }
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    dfq->flags |= DFQ_DEAD_STORES;
    return 0;
}
