// Loops: how often a block runs, and which loops end by themselves.
//
// A loop may wait for what another thread writes, so a load may leave it only if it would end without seeing
// the write, too. It does when an int moves by constants, always the same way, and each round brings it to
// the same place, which it cannot pass for ever:
//
//     a[i]     more than half of all ints are no index
//     i < n    nothing is above the largest int. But that may pass `i <= n`, and `i += 2` may step over it
//
// Anything else may be what the loop waits for. Lists may be rings, and longs count for ever. Final
// references that have been followed may leave any loop: nobody writes them again.
//
// Who waits may count meanwhile, and give up. So a load stays in any loop in which a branch asks for what
// only another thread can change:
//
//     while (answer == null && rounds < 1000000000) rounds++;
//
// It may ask another element in each round, of an array that others replace. So loads also stay in a loop
// that has several ways out, unless its counter is an index: then it ends soon.

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>

#include "ir/compares.h"
#include "ir/effects.h"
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

enum Mark : uint8_t { INSIDE = 1, MOVES = 2, STOPS = 4, ENDS = 8, SEEN = 16 };  // of blocks

// The index of an operation that reaches an element.
const dunit *index_of(cattr *c) {
    const dunit *sources[3];
    int n = 0;
    for_each_source(c, [&](const dunit *source) { sources[n++] = source; });
    return sources[1];
}

// What becomes of a value in later rounds. READ: it is the same, but for what other threads write. ITSELF: it
// is still being asked for, since it is made from itself.
enum Fate : uint8_t { UNKNOWN, SAME, ITSELF, READ, CHANGES };

struct Level {
    const methodinformation *minfo;
    std::span<bbattribute *const> blocks;
    uint8_t *marks;  // by block of the method
    int32_t *work;   // room for the blocks
    Fate *fates;     // of locals, as a round finds them

    bool has(Mark mark, int block) const { return marks[block] & mark; }
    void unmark(Mark mark) const {
        for (const bbattribute *bb : blocks) marks[bb->bb_id] &= ~mark;
    }

    Fate fate_of(const bbattribute *bb, int before, const dunit *operand, int depth, Questions &q) const {
        if (!is_local_dunit(operand)) return SAME;
        const LocalWords words = words_of(operand);
        const int writer = last_writer(bb, before, words);
        if (writer >= 0) return fate_of_result(bb, writer, depth, q);
        Fate &fate = fates[words.first];
        if (fate == SAME || fate == ITSELF || fate == CHANGES) return fate;
        fate = ITSELF;
        Fate worst = SAME;
        bool is_copy = true;
        for (const bbattribute *from : blocks)
            for (int i = 0; i < from->n_code; ++i) {
                const cattr *c = from->code[i];
                if (Get_REMOVED(c) || !words_of(dest_cattr(c)).overlap(words)) continue;
                worst = std::max(worst, fate_of_result(from, i, depth, q));
                is_copy &= does(c, P_COPIES);
            }
        if (worst != ITSELF) return fate = worst;
        // A counter changes. `n += flag` does not before another thread writes, nor do copies of n.
        fate = is_copy ? UNKNOWN : CHANGES;
        return is_copy ? ITSELF : CHANGES;
    }
    Fate fate_of_result(const bbattribute *bb, int i, int depth, Questions &q) const {
        cattr *c = bb->code[i];
        if (depth == 0 || does(c, P_CALLS | P_ENTERS_RUNTIME) || q.n == Questions::MOST) return CHANGES;
        q.list[q.n++] = {bb, i};
        Fate worst = memory_read(c) ? READ : SAME;
        for_each_source(c, [&](const dunit *source) {
            if (worst != CHANGES) worst = std::max(worst, fate_of(bb, i, source, depth - 1, q));
        });
        return worst;
    }

    // Adds what the block's branch is decided by, if only another thread can change that.
    void note_question(const bbattribute *bb, Questions &q) const {
        constexpr int DEEPEST = 30;
        cattr *branch = const_cast<cattr *>(branch_of(bb));
        if (!branch || does(branch, P_GUARDS_FIELDS) || Get_OPC(branch) == OPC_CHA_PATCH) return;
        const int n = q.n;
        Fate worst = SAME;
        for_each_source(branch, [&](const dunit *source) {
            worst = std::max(worst, fate_of(bb, bb->n_code, source, DEEPEST, q));
        });
        if (worst != READ) q.n = n;
    }

    // Some way inside leads from the block back to it, and neither it nor any other block there has the mark.
    bool comes_back_without(Mark mark, int block) const {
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

    // The blocks marked STOPS let the counter pass all ints but `n_ends` neighbours. It cannot go on for ever
    // if each round brings it there, and no step is done twice on the way, so that it does not leap over
    // them.
    void mark_ends(const bbattribute *header, int64_t step, int64_t n_ends) const {
        if (step == 0 || std::abs(step) > n_ends || comes_back_without(STOPS, header->bb_id)) return;
        for (const bbattribute *bb : blocks)
            if (has(MOVES, bb->bb_id) && comes_back_without(STOPS, bb->bb_id)) return;
        for (const bbattribute *bb : blocks)
            if (has(MOVES, bb->bb_id)) marks[bb->bb_id] |= ENDS;
    }

    void mark_accesses(int counter) const {
        unmark(STOPS);
        for (const bbattribute *bb : blocks)
            for (int i = 0; i < bb->n_code; ++i) {
                if (Get_REMOVED(bb->code[i]) || !does(bb->code[i], P_INDEXES)) continue;
                const Origin index = origin_of(bb, i, index_of(bb->code[i]));
                if (index.local == counter && std::abs(index.step) < 1 << 29) marks[bb->bb_id] |= STOPS;
            }
    }
};

// How many ints, the last ones on the way, end the loop whatever else is compared.
int64_t n_ends(const cattr *branch, bool goes_on_if_taken, bool is_first, int64_t step) {
    const int kind = goes_on_if_taken ? Get_COMPARE(branch) : opposite(Get_COMPARE(branch));
    if (kind < JMP_LT || kind > JMP_GE) return 0;
    const bool goes_on_below = (kind == JMP_LT || kind == JMP_LE) == is_first;
    if (goes_on_below != (step > 0)) return 0;  // it moves away from them
    const int64_t without_limit = kind == JMP_LT || kind == JMP_GT;
    const dunit *limit = is_first ? src2_cattr(branch) : src1_cattr(branch);
    const bool is_zero = Get_OPC(branch) == OPC_ICMP1;
    if (!is_zero && !is_literal(limit)) return without_limit;
    const int64_t value = is_zero ? 0 : constant_of({limit->u, Get_IMM32(branch)}).integer;
    return without_limit + (step > 0 ? INT32_MAX - value : value - INT32_MIN);
}

}  // namespace

bool ends_by_itself(const methodinformation *minfo, const bbattribute *header, Questions &questions) {
    if (!Is_inloop_bbattr(header) || Is_invalidloop_bbattr(header)) return false;
    const loopinformation *loop = minfo->loop_table[header->loop_id];
    if (!Is_valid_loop(loop)) return false;
    loopattribute **end = loop->inner + loop->nest_level;
    loopattribute **found =
        std::find_if(loop->inner, end, [&](const loopattribute *l) { return l->ent == header->bb_id; });
    if (found == end) return false;
    const WorkScope analysis(minfo->wsid_local);
    const Level level{minfo, std::span((*found)->bb_table, (*found)->n_bb),
                      wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb),
                      wmem_new<int32_t>(minfo->wsid_local, (*found)->n_bb),
                      wmem_new<Fate>(minfo->wsid_local, minfo->nlocals)};
    for (const bbattribute *bb : level.blocks) level.marks[bb->bb_id] = INSIDE;
    int n_tries = 32;  // each looks at the whole loop
    auto *asked = wmem_new<bool>(minfo->wsid_local, minfo->nlocals);
    for (const bbattribute *bb : level.blocks)
        for (int i = 0; i < bb->n_code; ++i) {
            if (Get_REMOVED(bb->code[i]) || !does(bb->code[i], P_INDEXES)) continue;
            const int counter = origin_of(bb, i, index_of(bb->code[i])).local;
            if (counter < 0 || std::exchange(asked[counter], true) || n_tries-- <= 0) continue;
            const int64_t step = level.mark_moves(counter);
            if (step == 0) continue;
            level.mark_accesses(counter);
            level.mark_ends(header, step, 1 << 30);
        }
    const bool ends_soon = !level.comes_back_without(ENDS, header->bb_id);
    for (const bbattribute *bb : level.blocks) {
        const cattr *branch = branch_of(bb);
        if (!branch || (Get_OPC(branch) != OPC_ICMP1 && Get_OPC(branch) != OPC_ICMP2)) continue;
        const bool stays_if_taken = level.has(INSIDE, bb->fwd_entry[1]);
        if (stays_if_taken == level.has(INSIDE, bb->fwd_entry[0])) continue;
        for (int i = 0; i < Get_UD_FORM(branch); ++i) {
            const int counter =
                origin_of(bb, bb->n_code, i == 0 ? src1_cattr(branch) : src2_cattr(branch)).local;
            if (counter < 0 || n_tries-- <= 0) continue;
            const int64_t step = level.mark_moves(counter);
            level.unmark(STOPS);
            level.marks[bb->bb_id] |= STOPS;
            level.mark_ends(header, step, n_ends(branch, stays_if_taken, i == 0, step));
        }
    }
    if (level.comes_back_without(ENDS, header->bb_id)) return false;
    int n_exits = 0;
    for (const bbattribute *bb : level.blocks)
        n_exits += std::count_if(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry,
                                 [&](int to) { return !level.has(INSIDE, to); });
    questions.may_give_up = n_exits > 1;
    if (questions.may_give_up && !ends_soon) return false;
    for (const bbattribute *bb : level.blocks) {
        level.note_question(bb, questions);
        if (questions.n > Questions::MOST / 2) return false;  // the next one might find no room
    }
    return true;
}
