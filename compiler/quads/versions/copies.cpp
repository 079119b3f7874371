// The second copy of a loop, a rare path, and loops that leave for it.
//
// A call that stands beside the inlined body, for classes yet to come, would end most of what is known in the
// loop. So the loop exists twice, and the fast one goes on in the other where it would call:
//
//     before:  -> round -> round          after:  -> round -> round
//                   \-> call -^                       \-> call -> slow round -> slow round

#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "quads/versions/versions.h"

int copy_as_rare_path(methodinformation *minfo, const loopattribute *level, int first_new) {
    const int n = level->n_bb + minfo->n_bb - 1 - first_new;
    auto *numbers = wmem_new<int32_t>(minfo->wsid_local, n);
    for (int i = 0; i < n; ++i)
        numbers[i] = i < level->n_bb ? level->bb_table[i]->bb_id : first_new + i - level->n_bb;
    const int copies = duplicate_blocks(minfo, {.from = minfo, .place = level->bwd_entry}, numbers, n);
    for (int i = 0; i < n; ++i) minfo->bb_table[copies + i]->attr2 |= BBATTR2_RARE_PATH;
    minfo->method_attrib |= MATTR_RARE_PATHS;
    return copies;
}

static bool is_rare(const bbattribute *bb) { return bb->attr2 & BBATTR2_RARE_PATH; }

// All calls are rare, and without them something might leave the loop.
static bool gains_without_calls(const loopinformation *loop) {
    if (!is_versionable(loop, 0)) return false;
    const loopattribute *level = loop->inner[0];
    bool calls = false, reads = false;
    for (int i = 0; i < level->n_bb; ++i) {
        const bbattribute *bb = level->bb_table[i];
        for (const cattr *c : operations(bb)) {
            if (Is_invoke_cattr(c) && !is_rare(bb)) return false;
            calls |= Is_invoke_cattr(c);
            reads |= !is_rare(bb) && (does(c, P_DEREFERENCES) || Get_OPC(c) == OPC_SIZECHECK);
        }
    }
    return calls && reads;
}

int leave_loops_for_calls(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, A_NLOOPVERSIONING) || !Is_attr_minfo(minfo, MATTR_RARE_PATHS)) return 0;
    bool changed = false;
    for (int i = 0; i < minfo->n_loops; ++i) {
        if (!gains_without_calls(minfo->loop_table[i])) continue;
        const loopattribute *level = minfo->loop_table[i]->inner[0];
        const int copies = copy_as_rare_path(minfo, level, minfo->n_bb - 1), n = level->n_bb;
        for (int k = 0; k < n; ++k)
            for (int to = 0; to < n && !is_rare(level->bb_table[k]); ++to)
                if (is_rare(level->bb_table[to]))
                    redirect_edges(level->bb_table[k], level->bb_table[to]->bb_id, copies + to);
        changed = true;
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    return 0;
}
