// The second copy of a loop, a rare path, and loops that leave for it.
//
// A call that stands beside the inlined body, for classes yet to come, would end most of what is known in the
// loop. So the loop exists twice, and the fast one goes on in the other where it would call:
//
//     before:  -> round -> round          after:  -> round -> round
//                   \-> call -^                       \-> call -> slow round -> slow round

#include <algorithm>

#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "quads/versions/versions.h"

int copy_as_rare_path(methodinformation *minfo, const loopattribute *level) {
    const int n = nbb_lattr(level);
    auto *numbers = wmem_new<int32_t>(minfo->wsid_local, n);
    for (int i = 0; i < n; ++i) numbers[i] = a_bb_lattr(level, i)->bb_id;
    const int copies = duplicate_blocks(minfo, {.from = minfo, .place = level->bwd_entry}, numbers, n);
    for (int i = 0; i < n; ++i) a_bb_minfo(minfo, copies + i)->attr2 |= BBATTR2_RARE_PATH;
    minfo->method_attrib |= MATTR_RARE_PATHS;
    return copies;
}

static bool is_rare(const bbattribute *bb) { return bb->attr2 & BBATTR2_RARE_PATH; }

// All calls are rare, and without them something might leave the loop.
static bool gains_without_calls(const loopinformation *loop) {
    if (!is_versionable(loop)) return false;
    const loopattribute *level = a_inner_linfo(loop, 0);
    bool calls = false, reads = false;
    for (int i = 0; i < nbb_lattr(level); ++i) {
        const bbattribute *bb = a_bb_lattr(level, i);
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
    for (int i = 0; i < nloop_minfo(minfo); ++i) {
        if (!gains_without_calls(a_loop_minfo(minfo, i))) continue;
        const loopattribute *level = a_inner_linfo(a_loop_minfo(minfo, i), 0);
        const int copies = copy_as_rare_path(minfo, level), n = nbb_lattr(level);
        for (int k = 0; k < n; ++k)
            for (int to = 0; to < n && !is_rare(a_bb_lattr(level, k)); ++to)
                if (is_rare(a_bb_lattr(level, to)))
                    redirect_edges(a_bb_lattr(level, k), a_bb_lattr(level, to)->bb_id, copies + to);
        changed = true;
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    return 0;
}
