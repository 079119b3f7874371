// Loops: how often a block runs, and which loops end by themselves.
//
// A loop may wait for what another thread writes. A load may leave it only if the loop would end, or might,
// without seeing the write: some exit test must depend on what the loop itself counts or walks along.

#include <algorithm>
#include <span>

#include "memory/pool.h"
#include "quads/common/common.h"

int commoning_bb_weight(const methodinformation *minfo, const bbattribute *bb) {
    if (!Is_inloop_bbattr(bb)) return 1;
    const loopinformation *loop = a_loop_minfo(minfo, bb->loop_id);
    int depth = Is_valid_loop(loop) && !Is_invalidloop_bbattr(bb) ? nest_linfo(loop) - bb->nest_level : 1;
    for (; loop->outside && loop->outside != loop; loop = loop->outside) ++depth;
    int weight = 1;
    for (depth = std::min(depth, 5); depth > 0; --depth) weight *= 10;
    return weight;
}

namespace {

bool is_constant(const bbattribute *bb, int before, const dunit *operand) {
    if (is_literal(operand)) return true;
    for (int i = before - 1; i >= 0; --i) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c) || !words_of(dest_cattr(c)).overlap(words_of(operand))) continue;
        return does(c, P_COPIES | P_MAKES_CONSTANT) && is_literal(src1_cattr(c));
    }
    return false;
}

struct Origin {
    int local = -1;      // from whose value at the block's entry the operand is made
    bool moved = false;  // by a step: a sum with a constant, or a field of it
};

Origin origin_of(const bbattribute *bb, int before, const dunit *operand) {
    if (!is_local_dunit(operand)) return {};
    Origin origin{data_dunit(operand)};
    for (int i = before - 1; i >= 0; --i) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c) || !words_of(dest_cattr(c)).has(origin.local)) continue;
        const dunit *from = nullptr;
        const bool sums = (Get_OPC(c) == OPC_IOP2 || Get_OPC(c) == OPC_LOP2) &&
                          (Get_SUBOP(c) == OP_ADD || Get_SUBOP(c) == OP_SUB);
        if (sums && is_constant(bb, i, src2_cattr(c)))
            from = src1_cattr(c);
        else if (sums && is_constant(bb, i, src1_cattr(c)))
            from = src2_cattr(c);
        else if (Is_getfield_cattr(c) || (does(c, P_COPIES) && Get_UD_SINGLEOPRND(c)))
            from = src1_cattr(c);
        if (!from || !is_local_dunit(from)) return {};
        origin = {data_dunit(from), origin.moved || !does(c, P_COPIES)};
    }
    return origin;
}

enum Mark : uint8_t { INSIDE = 1, STEPS = 2, SEEN = 4 };  // of blocks

// Marks those that give the local a value made from its own. False: none does.
bool mark_steps(std::span<bbattribute *const> level, int local, uint8_t *marks) {
    bool found = false;
    for (const bbattribute *bb : level)
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Get_REMOVED(c) || words_of(dest_cattr(c)).n == 0 || data_dunit(dest_cattr(c)) != local)
                continue;
            const Origin origin = origin_of(bb, i + 1, dest_cattr(c));
            if (origin.local != local || !origin.moved) continue;
            marks[bb->bb_id] |= STEPS;
            found = true;
        }
    return found;
}

// Some way round passes no step: `while (i < n) if (a[0] != 0) i++;` waits, too.
bool has_idle_round(const methodinformation *minfo, int header, int n_level, uint8_t *marks) {
    if (marks[header] & STEPS) return false;
    auto *work = wmem_new<int32_t>(minfo->wsid_local, n_level);
    int n = 0;
    work[n++] = header;
    marks[header] |= SEEN;
    while (n > 0) {
        const bbattribute *bb = a_bb_minfo(minfo, work[--n]);
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            const int to = bb->fwd_entry[i];
            if (to == header) return true;
            if (marks[to] != INSIDE) continue;
            marks[to] |= SEEN;
            work[n++] = to;
        }
    }
    return false;
}

}  // namespace

bool has_changing_exit(const methodinformation *minfo, const bbattribute *header) {
    if (!Is_inloop_bbattr(header) || Is_invalidloop_bbattr(header)) return false;
    const loopinformation *loop = a_loop_minfo(minfo, header->loop_id);
    if (!Is_valid_loop(loop)) return false;
    loopattribute **end = loop->inner + nest_linfo(loop);
    loopattribute **found =
        std::find_if(loop->inner, end, [&](const loopattribute *l) { return l->ent == header->bb_id; });
    if (found == end) return false;
    const std::span level((*found)->bb_table, (*found)->n_bb);
    auto *marks = wmem_new<uint8_t>(minfo->wsid_local, nbb_minfo(minfo));
    for (const bbattribute *bb : level) marks[bb->bb_id] = INSIDE;
    bool changes = false;
    for (const bbattribute *bb : level) {
        cattr *branch = branch_of(bb);
        if (!branch || !Is_branch_cattr(branch) ||
            std::all_of(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry,
                        [marks](int to) { return marks[to] & INSIDE; }))
            continue;
        for_each_source(branch, [&](const dunit *source) {
            const int local = origin_of(bb, bb->n_code, source).local;
            changes |= local >= 0 && mark_steps(level, local, marks);
        });
    }
    return changes && !has_idle_round(minfo, header->bb_id, level.size(), marks);
}
