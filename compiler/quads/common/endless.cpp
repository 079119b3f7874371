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
#include "quads/operations.h"
#include "quads/simplify/constants.h"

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

int sign_of(int64_t step) { return (step > 0) - (step < 0); }

struct Origin {
    int local = -1;    // from whose value at the block's entry the operand is made; -1: none, or not known
    int64_t step = 0;  // by adding constants, all of one sign; without a local, the constant
};

// Known when one of them is a constant other than 0.
Origin sum_of(Origin from, Origin by) {
    if (from.local < 0) std::swap(from, by);
    if (from.local < 0 || by.local >= 0 || by.step == 0 || sign_of(from.step) * sign_of(by.step) < 0)
        return {};
    return {from.local, from.step + by.step};
}

// `origin_of` tells that of a source.
template <typename OriginOf>
Origin result_of(const cattr *c, OriginOf origin_of) {
    if (Get_OPC(c) == OPC_IOP2 && Get_SUBOP(c) == OP_ADD)
        return sum_of(origin_of(src1_cattr(c)), origin_of(src2_cattr(c)));
    if (Get_OPC(c) == OPC_IOP2 && Get_SUBOP(c) == OP_SUB) {
        const Origin by = origin_of(src2_cattr(c));
        return by.local < 0 ? sum_of(origin_of(src1_cattr(c)), {-1, -by.step}) : Origin{};
    }
    return does(c, P_COPIES | P_MAKES_CONSTANT) && Get_UD_SINGLEOPRND(c) ? origin_of(src1_cattr(c))
                                                                         : Origin{};
}

struct Operation {
    cattr *c;
    int32_t block;
    Origin index, result;  // of one that reaches an element; of one that writes a local
};

// Those of the blocks, without the removed ones. None when no element is reached.
std::span<Operation> list_operations(const methodinformation *minfo, std::span<bbattribute *const> blocks) {
    struct Content {
        int32_t block;  // in which it is known
        Origin origin;
    };
    int n = 0;
    bool any_index = false;
    for (const bbattribute *bb : blocks) {
        n += bb->n_code;
        any_index |=
            std::any_of(bb->code, bb->code + bb->n_code, [](const cattr *c) { return does(c, P_INDEXES); });
    }
    if (!any_index) return {};
    auto *operations = wmem_new<Operation>(minfo->wsid_local, n);
    auto *contents = wmem_new<Content>(minfo->wsid_local, minfo->nlocals);
    n = 0;
    for (const bbattribute *bb : blocks)
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            const auto origin_of = [&](const dunit *operand) {
                if (!is_local_dunit(operand)) return Origin{-1, constant_source(c, operand).integer};
                const int local = data_dunit(operand);
                return contents[local].block == bb->bb_id ? contents[local].origin : Origin{local};
            };
            Operation &o = operations[n++];
            const dunit *index = element_index(c);
            o = {c, bb->bb_id, index ? origin_of(index) : Origin{}, {}};
            const LocalWords written = words_of(dest_cattr(c));
            if (written.n == 1) o.result = result_of(c, origin_of);
            for (int word = written.first; word < written.end(); ++word)
                contents[word] = {bb->bb_id, o.result};
        }
    return {operations, static_cast<size_t>(n)};
}

enum Mark : uint8_t { INSIDE = 1, MOVES = 2, ACCESS = 4, ENDS = 8, SEEN = 16 };  // of blocks

struct Level {
    const methodinformation *minfo;
    std::span<bbattribute *const> blocks;
    std::span<const Operation> operations;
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
        for (const Operation &o : operations) {
            if (!words_of(dest_cattr(o.c)).has(local)) continue;
            const auto [from, step] = o.result;
            if (from != local || step == 0 || sign_of(step) * sign_of(sum) < 0) return 0;
            sum += step;
            marks[o.block] |= MOVES;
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
        for (const Operation &o : operations)
            if (o.index.local == counter && std::abs(o.index.step) < 1 << 29) marks[o.block] |= ACCESS;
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
    const std::span blocks(innermost->bb_table, innermost->n_bb);
    const Level level{minfo, blocks, list_operations(minfo, blocks),
                      wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb),
                      wmem_new<int32_t>(minfo->wsid_local, innermost->n_bb)};
    for (const bbattribute *bb : blocks) level.marks[bb->bb_id] = INSIDE;
    int n_tries = 32;  // each looks at the whole loop
    auto *asked = wmem_new<bool>(minfo->wsid_local, minfo->nlocals);
    for (const Operation &o : level.operations) {
        const int counter = o.index.local;
        if (counter < 0 || std::exchange(asked[counter], true) || n_tries-- <= 0) continue;
        const int64_t step = level.mark_moves(counter);
        if (step == 0 || std::abs(step) > 1 << 29) continue;
        level.mark_accesses(counter);
        if (level.has_round_without(ACCESS, header->bb_id) || level.moves_on_without_access()) continue;
        for (const bbattribute *at : blocks)
            if (level.has(MOVES, at->bb_id)) level.marks[at->bb_id] |= ENDS;
    }
    return !level.has_round_without(ENDS, header->bb_id);
}
