// Several NOTs, one on top of the other, become at most one.
//
//     !!!x              ->  !x
//     b = !b; b = !b;   ->  b = b != 0, of which nothing is left when b is a boolean anyway
//
// Most of them come from inlined methods, which end with one that their caller asks for:
//
//     if (!isClosed())  ->  if (open)

#include "ir/compares.h"
#include "loops/loops.h"
#include "graph/graph.h"

namespace {

bool is_not(const cattr *c) { return Get_OPC(c) == OPC_IOP1 && Get_SUBOP(c) == OP_NOT; }

struct Chain {
    int last = 0;     // the last NOT
    bool odd = true;  // ... and whether their number is
    int after = 0;    // the operation that takes the result
};

// Follows the chain from the NOT at `i`. Links through a local count only if the result ends in the same one.
Chain follow(const bbattribute *bb, int i) {
    const auto next = [bb](int k) {
        for (++k; k < bb->n_code && Get_REMOVED(bb->code[k]);) ++k;
        return k;
    };
    const auto is_at = [bb](int k, Opcode opc) { return k < bb->n_code && Get_OPC(bb->code[k]) == opc; };
    Chain chain{i, true, next(i)}, direct = chain;
    int local = -1;
    for (;;) {
        int k = next(chain.last);
        if (is_at(k, OPC_ISTORE) && (local < 0 || local == Get_XSTORE_INDEX(bb->code[k])) &&
            is_at(next(k), OPC_ILOAD) &&
            Get_XLOAD_INDEX(bb->code[next(k)]) == Get_XSTORE_INDEX(bb->code[k])) {
            if (local < 0) direct = chain;
            local = Get_XSTORE_INDEX(bb->code[k]);
            k = next(next(k));
        }
        if (k >= bb->n_code || !is_not(bb->code[k])) break;
        chain = {k, !chain.odd, next(k)};
    }
    const bool ends_there =
        local < 0 || (is_at(chain.after, OPC_ISTORE) && Get_XSTORE_INDEX(bb->code[chain.after]) == local);
    return ends_there ? chain : direct;
}

// ================ From block to block: those of different methods are never joined

bool makes_boolean(const cattr *c) { return is_not(c) || (Get_OPC(c) == OPC_IOP1 && Get_SUBOP(c) == OP_I2Z); }

bool begins_with_test(const bbattribute *bb) {  // of a boolean; no loop may begin there
    constexpr uint32_t ENTRY =
        BBATTR_LOOP_ENTRY_POINT | BBATTR_LOOP_INNER_ENTRY_POINT | BBATTR_LOOP_INNERMOST_ENTRY_POINT;
    const cattr *c = bb->code[0];
    return Get_OPC(c) == OPC_ICMP1 && (Get_COMPARE(c) == JMP_EQ || Get_COMPARE(c) == JMP_NE) &&
           !(bb->attr & ENTRY);
}

// The block tests itself what it makes last, and leaves the next one to the other ways that lead there.
void branch_at_once(methodinformation *minfo, bbattribute *bb, int last, const bbattribute *next) {
    cattr *made = bb->code[last];
    const bool is_reversed = is_not(made);
    const int position = made->bytecode_index;
    *made = *next->code[0];
    made->bytecode_index = position;
    if (is_reversed) made->index = opposite(Get_COMPARE(made));
    bb->n_code = last + 1;
    set_successors(minfo, bb, {next->fwd_entry[0], next->fwd_entry[1]});
}

// Gives whether the graph has changed.
bool hand_on(methodinformation *minfo, bbattribute *bb) {
    int last = bb->n_code - 1;
    while (last > 0 && (Is_nop_cattr(bb->code[last]) || Get_OPC(bb->code[last]) == OPC_GOTO)) --last;
    cattr *made = bb->code[last];
    if (bb->n_fwd_entry != 1 || !makes_boolean(made)) return false;
    const bbattribute *next = minfo->bb_table[bb->fwd_entry[0]];
    if (next->n_code == 0) return false;
    cattr *taker = next->code[0];
    if (makes_boolean(taker) && next->n_bwd_entry == 1) {
        taker->index = is_not(made) == is_not(taker) ? OP_I2Z : OP_NOT;
        remove_record(made);
        return false;
    }
    if (!begins_with_test(next)) return false;
    branch_at_once(minfo, bb, last, next);
    return true;
}

}  // namespace

int reduce_not_chains(methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_code; ++i) {
            if (Get_REMOVED(bb->code[i]) || !is_not(bb->code[i])) continue;
            const Chain chain = follow(bb, i);
            for (int k = i; k < chain.last; ++k) remove_record(bb->code[k]);
            if (!chain.odd) bb->code[chain.last]->index = OP_I2Z;
            i = chain.last;
        }
    }
    bool changed = false;
    for (bbattribute *bb : reachable_blocks(minfo)) changed |= bb->n_code > 0 && hand_on(minfo, bb);
    if (changed) put_blocks_in_order(minfo);
    return 1;
}
