// Liveness, for the passes that walk a block backward.
//
// Member j of a set is local j; the last three members are the registers that carry the first three integer
// argument words of a call.
#pragma once

#include <algorithm>

#include "ir/effects.h"
#include "ir/local_set.h"
#include "quads/dataflow.h"
#include "quads/quads.h"
#include "trace/assert.h"

// The members that an operand covers.
inline LocalWords members_of(const methodinformation *minfo, const dunit *operand) {
    if (Get_memclass_dunit(operand) != MC_ARGUMENT) {
        const LocalWords words = words_of(operand);
        jit_assert(words.end() <= minfo->nlocals);
        return words;
    }
    const QuadType type = Get_type_dunit(operand);
    const int number = operand->u.d.data_pair.first;
    if (is_fp_type(type) || number >= N_PASSED_INT_REG) return {0, 0};
    return {minfo->nlocals + number, std::min(1 + IS_2WORD(type), N_PASSED_INT_REG - number)};
}

// Calls `visit(dunit *)` for each source, the second one first; those of a list in their order.
template <typename Visit>
void for_each_source_backward(cattr *c, Visit visit) {
    if (Get_UD_MULTIPLEOPRND(c)) {
        jit_assert(srcs_cattr(c) != 0);
        for (qoperand *node = srcs_cattr(c); node; node = node->next) visit(src_srcs(node));
        return;
    }
    for (int i = Get_UD_FORM(c); i > 0; i--) visit(i == 1 ? src1_cattr(c) : src2_cattr(c));
}

// The same, after the destination: the order in which operands are undone from the end of the operation.
template <typename Visit>
void for_each_operand_backward(cattr *c, Visit visit) {
    visit(dest_cattr(c), true);
    for_each_source_backward(c, [&](dunit *source) { visit(source, false); });
}

inline void unite(uint32_t *to, const uint32_t *from, int nbits) {
    for (int i = 0; i < bit_words(nbits); i++) to[i] |= from[i];
}

// Walks a block backward: `live` holds what lives behind it, and is to hold what lives at its entry.
using LiveWalk = void (*)(methodinformation *minfo, const dfq_attr *dfq, bbattribute *bb, uint32_t *live);

// Calls `walk` for each block, once what lives behind it is known. 1: the method is too large, nothing was
// done.
int walk_live_locals(methodinformation *minfo, dfq_attr *dfq, LiveWalk walk);

// Calls `visit(position)` for each operation, the last one first. `live` holds what lives after the
// operation; `visit` must bring it to before. What handlers and subroutines read is added here.
template <typename Visit>
void walk_backward(const methodinformation *minfo, const dfq_attr *dfq, const bbattribute *bb, uint32_t *live,
                   Visit visit) {
    const int nbits = n_set_members(minfo);
    for (int i = bb->n_code - 1; i >= 0; i--) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        if (Get_OPC(c) == OPC_JSR) unite(live, set_of(dfq->jsr_live, nbits), nbits);
        if (Is_ret_cattr(c)) std::fill(live, live + bit_words(nbits), ~0u);
        visit(i);
        if (Is_intry_bbattr(bb) && may_raise(c)) unite(live, set_of(dfq->handler_live, nbits), nbits);
    }
}
