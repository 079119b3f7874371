// Loops: how often a block runs, and in which of them nobody waits.
//
// A loop may wait for what another thread writes, and a load must not leave it then. Some count meanwhile,
// and give up: `while (answer == null && rounds < 1000000000) rounds++;`. Others work until they are told to
// stop, or until the limit of their rounds changes, or add up what they see. And a loop around another one
// may take long, however few its rounds are. So loads leave innermost loops that go through an array:
//
//     a[i]     An int that moves by constants, always the same way, is an index in each round. More than
//              half of all ints are none, so it ends soon.
//
// Lists may be rings, and longs count for ever. Final references that have been followed may leave any loop:
// nobody writes them again.

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>

#include "memory/pool.h"
#include "quads/common/common.h"
#include "quads/simplify/constants.h"
#include "quads/last_writer.h"

int commoning_bb_weight(const methodinformation *minfo, const bbattribute *bb) {
    if (!Is_inloop_bbattr(bb)) return 1;
    const loopinformation *loop = minfo->loop_table[bb->loop_id];
    int depth = Is_valid_loop(loop) && !Is_invalidloop_bbattr(bb) ? loop->nest_level - bb->nest_level : 1;
    for (; loop->outside && loop->outside != loop; loop = loop->outside) ++depth;
    int weight = 1;
    for (depth = std::min(depth, 5); depth > 0; --depth) weight *= 10;
    return weight;
}

namespace {

// 0: it is no constant.
int64_t constant_at(const bbattribute *bb, int reader, const dunit *operand) {
    const cattr *holder = bb->code[reader];
    if (is_local_dunit(operand)) {
        const int i = last_writer(bb, reader, words_of(operand));
        if (i < 0 || !does(bb->code[i], P_COPIES | P_MAKES_CONSTANT)) return 0;
        holder = bb->code[i];
        operand = src1_cattr(holder);
    }
    return constant_of({operand->u, Get_IMM32(holder)}).integer;
}

int sign_of(int64_t step) { return (step > 0) - (step < 0); }

struct Origin {
    int local = -1;    // from whose value at the block's entry the operand is made
    int64_t step = 0;  // by adding constants, all of one sign
};

Origin origin_of(const bbattribute *bb, int before, const dunit *operand) {
    if (!is_local_dunit(operand)) return {};
    Origin origin{data_dunit(operand)};
    for (int i = before - 1; i >= 0; --i) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c) || !words_of(dest_cattr(c)).has(origin.local)) continue;
        const dunit *from = nullptr;
        int64_t step = 0;
        const bool adds = Get_SUBOP(c) == OP_ADD, subtracts = Get_SUBOP(c) == OP_SUB;
        if (Get_OPC(c) == OPC_IOP2 && (adds || subtracts)) {
            from = src1_cattr(c);
            step = constant_at(bb, i, src2_cattr(c)) * (adds ? 1 : -1);
            if (step == 0 && adds) {
                from = src2_cattr(c);
                step = constant_at(bb, i, src1_cattr(c));
            }
            if (step == 0) return {};
        } else if (does(c, P_COPIES) && Get_UD_SINGLEOPRND(c)) {
            from = src1_cattr(c);
        }
        if (!from || !is_local_dunit(from) || sign_of(step) * sign_of(origin.step) < 0) return {};
        origin = {data_dunit(from), origin.step + step};
    }
    return origin;
}

enum Mark : uint8_t { INSIDE = 1, MOVES = 2, ACCESS = 4, ENDS = 8, SEEN = 16 };  // of blocks

// The index of an operation that reaches an element.
const dunit *index_of(cattr *c) {
    const dunit *sources[3];
    int n = 0;
    for_each_source(c, [&](const dunit *source) { sources[n++] = source; });
    return sources[1];
}

struct Level {
    const methodinformation *minfo;
    std::span<bbattribute *const> blocks;
    uint8_t *marks;  // by block of the method
    int32_t *work;   // room for the blocks

    bool has(Mark mark, int block) const { return marks[block] & mark; }
    void unmark(Mark mark) const {
        for (const bbattribute *bb : blocks) marks[bb->bb_id] &= ~mark;
    }

    // One comes back to the block and passes none with the mark.
    bool has_round_without(Mark mark, int block) const {
        if (has(mark, block)) return false;
        unmark(SEEN);
        int n = 0;
        work[n++] = block;
        while (n > 0) {
            const bbattribute *bb = minfo->bb_table[work[--n]];
            for (int i = 0; i < bb->n_fwd_entry; ++i) {
                const int to = bb->fwd_entry[i];
                if (to == block) return true;
                if (!has(INSIDE, to) || marks[to] & (mark | SEEN)) continue;
                marks[to] |= SEEN;
                work[n++] = to;
            }
        }
        return false;
    }

    // Marks the blocks that move the local, and adds up their steps. 0: something sets it or moves it back,
    // as who waits may do: `for (int i = 0; i < n; i++) if (!done[0]) i = -1;`
    int64_t mark_moves(int local) const {
        int64_t sum = 0;
        unmark(MOVES);
        for (const bbattribute *bb : blocks)
            for (int i = 0; i < bb->n_code; ++i) {
                const dunit *written = dest_cattr(bb->code[i]);
                if (Get_REMOVED(bb->code[i]) || !words_of(written).has(local)) continue;
                const Origin origin = origin_of(bb, i + 1, written);
                if (origin.local != local || origin.step == 0 || sign_of(origin.step) * sign_of(sum) < 0)
                    return 0;
                sum += origin.step;
                marks[bb->bb_id] |= MOVES;
            }
        return sum;
    }

    // Rare copies of inner loops are in no table.
    bool moves_on_without_access() const {
        return std::any_of(blocks.begin(), blocks.end(), [this](const bbattribute *bb) {
            return has(MOVES, bb->bb_id) && has_round_without(ACCESS, bb->bb_id);
        });
    }

    void mark_accesses(int counter) const {
        unmark(ACCESS);
        for (const bbattribute *bb : blocks)
            for (int i = 0; i < bb->n_code; ++i) {
                if (Get_REMOVED(bb->code[i]) || !does(bb->code[i], P_INDEXES)) continue;
                const Origin index = origin_of(bb, i, index_of(bb->code[i]));
                if (index.local == counter && std::abs(index.step) < 1 << 29) marks[bb->bb_id] |= ACCESS;
            }
    }
};

}  // namespace

bool ends_by_itself(const methodinformation *minfo, const bbattribute *header) {
    if (!Is_inloop_bbattr(header) || Is_invalidloop_bbattr(header)) return false;
    const loopinformation *loop = minfo->loop_table[header->loop_id];
    if (!Is_valid_loop(loop)) return false;
    const loopattribute *innermost = loop->inner[0];
    if (innermost->ent != header->bb_id) return false;
    const WorkScope analysis(minfo->wsid_local);
    const Level level{minfo, std::span(innermost->bb_table, innermost->n_bb),
                      wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb),
                      wmem_new<int32_t>(minfo->wsid_local, innermost->n_bb)};
    for (const bbattribute *bb : level.blocks) level.marks[bb->bb_id] = INSIDE;
    int n_tries = 32;  // each looks at the whole loop
    auto *asked = wmem_new<bool>(minfo->wsid_local, minfo->nlocals);
    for (const bbattribute *bb : level.blocks)
        for (int i = 0; i < bb->n_code; ++i) {
            if (Get_REMOVED(bb->code[i]) || !does(bb->code[i], P_INDEXES)) continue;
            const int counter = origin_of(bb, i, index_of(bb->code[i])).local;
            if (counter < 0 || std::exchange(asked[counter], true) || n_tries-- <= 0) continue;
            const int64_t step = level.mark_moves(counter);
            if (step == 0 || std::abs(step) > 1 << 29) continue;
            level.mark_accesses(counter);
            if (level.has_round_without(ACCESS, header->bb_id) || level.moves_on_without_access()) continue;
            for (const bbattribute *at : level.blocks)
                if (level.has(MOVES, at->bb_id)) level.marks[at->bb_id] |= ENDS;
        }
    return !level.has_round_without(ENDS, header->bb_id);
}
