// i < 0 || i >= length: one unsigned comparison in place of two, where the length is that of an array or a
// string.
//
// Runs before common values, which keep lengths in locals that say nothing of their origin.

#include <algorithm>

#include "ir/effects.h"
#include "ir/text.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "quads/last_writer.h"
#include "graph/graph.h"

namespace {

bool is_length(const bbattribute *bb, const dunit *operand) {
    const int i = is_local_dunit(operand) ? last_writer(bb, bb->n_code, words_of(operand)) : -1;
    return i >= 0 && (Get_OPC(bb->code[i]) == OPC_ARRAYLENGTH || reads_text(bb->code[i], TEXT_COUNT));
}

// By local: some block reads what another one has left there.
uint8_t *find_crossing(const methodinformation *minfo) {
    auto *crosses = wmem_new<uint8_t>(minfo->wsid_local, minfo->nlocals);
    auto *written_in = wmem_new<int32_t>(minfo->wsid_local, minfo->nlocals);
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb)) {
            for_each_source(c, [&](const dunit *source) {
                const LocalWords words = words_of(source);
                for (int i = words.first; i < words.end(); ++i) crosses[i] |= written_in[i] != bb->bb_id;
            });
            const LocalWords written = words_of(dest_cattr(c));
            std::fill_n(written_in + written.first, written.n, bb->bb_id);
        }
    return crosses;
}

// Nobody sees whether the block has been reached, and the local is the same at its end. An element might be
// there only for an index that is not negative.
bool only_loads(const bbattribute *bb, const cattr *branch, const dunit *local, const uint8_t *crosses) {
    for (const cattr *c : operations(bb)) {
        if (c == branch) continue;
        if (may_raise(c) || memory_changed(c) || does(c, P_CALLS | P_READS_ELEMENTS)) return false;
        const LocalWords written = words_of(dest_cattr(c));
        if (written.overlap(words_of(local))) return false;
        if (std::any_of(crosses + written.first, crosses + written.end(), [](uint8_t c) { return c; }))
            return false;
    }
    return true;
}

// The successor for `x < y` when the branch compares so, -1: it compares otherwise.
int side_if_less(const cattr *branch) {
    return Get_COMPARE(branch) == JMP_LT ? 1 : Get_COMPARE(branch) == JMP_GE ? 0 : -1;
}

}  // namespace

int join_range_tests(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, B_NQCOMMONING)) return 0;
    bbattribute **from = nullptr;  // by block: one of those that lead to it
    const uint8_t *crosses = nullptr;
    bool changed = false;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        cattr *branch = branch_of(bb);
        if (!branch || Get_OPC(branch) != OPC_ICMP2 || bb->n_bwd_entry != 1 || bb->n_fwd_entry != 2) continue;
        const dunit *index = src1_cattr(branch);
        const int inside = side_if_less(branch);
        if (inside < 0 || !is_local_dunit(index) || !is_length(bb, src2_cattr(branch))) continue;
        if (!from) {
            from = wmem_new<bbattribute *>(minfo->wsid_local, minfo->n_bb);
            for (bbattribute *b : reachable_blocks(minfo))
                for (int i = 0; i < b->n_fwd_entry; ++i) from[b->fwd_entry[i]] = b;
            crosses = find_crossing(minfo);
        }
        bbattribute *before = from[bb->bb_id];
        const cattr *sign = before ? branch_of(before) : nullptr;
        if (!sign || Get_OPC(sign) != OPC_ICMP1 || !is_same_value(index, src1_cattr(sign))) continue;
        const int negative = side_if_less(sign);
        if (negative < 0 || before->fwd_entry[negative] != bb->fwd_entry[1 - inside] ||
            before->fwd_entry[1 - negative] != bb->bb_id || !only_loads(bb, branch, index, crosses))
            continue;
        branch->index = inside ? JMP_B : JMP_AE;
        keep_edge(minfo, before, 1 - negative);
        changed = true;
    }
    if (!changed) return 0;
    order_blocks_anew(minfo, dfq);
    return 0;
}
