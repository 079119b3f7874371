// Several NOTs, one on top of the other, become at most one.
//
//     !!!x              ->  !x
//     b = !b; b = !b;   ->  b = b != 0, of which nothing is left when b is a boolean anyway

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
    return 1;
}
