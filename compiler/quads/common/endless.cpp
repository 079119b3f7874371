// Loops: how often a block runs, and which loops end by themselves.
//
// A loop may wait for what another thread writes. A load may leave it only if the loop would end, or might,
// without seeing the write: some exit test must depend on what the loop itself counts or walks along.

#include <algorithm>
#include <span>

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

// Some operation of the level gives the local a value made from its own.
bool steps_in(std::span<bbattribute *const> level, int local) {
    for (const bbattribute *bb : level)
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Get_REMOVED(c) || words_of(dest_cattr(c)).n == 0 || data_dunit(dest_cattr(c)) != local)
                continue;
            const Origin origin = origin_of(bb, i + 1, dest_cattr(c));
            if (origin.local == local && origin.moved) return true;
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
    const auto is_outside = [&](int id) {
        return std::none_of(level.begin(), level.end(),
                            [id](const bbattribute *bb) { return bb->bb_id == id; });
    };
    for (const bbattribute *bb : level) {
        cattr *branch = branch_of(bb);
        if (!branch || !Is_branch_cattr(branch)) continue;
        if (std::none_of(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, is_outside)) continue;
        bool changes = false;
        for_each_source(branch, [&](const dunit *source) {
            const int local = origin_of(bb, bb->n_code, source).local;
            changes |= local >= 0 && steps_in(level, local);
        });
        if (changes) return true;
    }
    return false;
}
