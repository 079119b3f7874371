// Loops: how often a block runs, and which loops end by themselves.
//
// A loop may wait for what another thread writes. A load may leave it only if the loop would end, or might,
// without seeing the write: some exit test must find an int that the loop counts beyond what stays the same.
// Lists may be rings, longs count for ever, steps may pass over a single number, and no int is beyond the
// largest.

#include <algorithm>
#include <cstdlib>
#include <span>

#include "ir/compares.h"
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

enum Mark : uint8_t { INSIDE = 1, STEPS = 2, TESTS = 4, SEEN = 8 };  // of blocks

// Calls `visit(block, origin)` for each operation that writes the local.
template <typename Visit>
void for_each_write(std::span<bbattribute *const> level, int local, Visit visit) {
    for (const bbattribute *bb : level)
        for (int i = 0; i < bb->n_code; ++i)
            if (!Get_REMOVED(bb->code[i]) && words_of(dest_cattr(bb->code[i])).has(local))
                visit(bb, origin_of(bb, i + 1, dest_cattr(bb->code[i])));
}

constexpr int LONGEST_ARRAY = 1 << 30;

// How far the loop moves the local in a round, at most. 0: it does not, or sets it back, as who waits may do:
// `for (int i = 0; i < n; i++) if (!done[0]) i = -1;` Nobody knows how far a loop inside it goes; as far as
// the longest array.
int64_t step_of(std::span<bbattribute *const> level, const bbattribute *header, int local) {
    int64_t step = 0, inside = 0;
    bool one_way = true;
    for_each_write(level, local, [&](const bbattribute *bb, const Origin &origin) {
        const int way = sign_of(origin.step);
        one_way &= origin.local == local && way * sign_of(inside ? inside : step) >= 0;
        step += origin.step;
        if (bb->nest_level < header->nest_level) inside = way * LONGEST_ARRAY;
    });
    if (inside) step = inside;
    return one_way ? step : 0;
}

// What the loop does to its locals. Many tests ask for the same ones, and most of these it does not write.
struct Moves {
    std::span<bbattribute *const> level;
    const bbattribute *header;
    bool *written;   // by local
    int64_t *steps;  // of those that are, NOT_KNOWN until somebody asks
    static constexpr int64_t NOT_KNOWN = INT64_MAX;

    Moves(const methodinformation *minfo, std::span<bbattribute *const> level, const bbattribute *header)
        : level(level),
          header(header),
          written(wmem_new<bool>(minfo->wsid_local, minfo->nlocals)),
          steps(wmem_new<int64_t>(minfo->wsid_local, minfo->nlocals)) {
        for (const bbattribute *bb : level)
            for (const cattr *c : operations(bb)) {
                const LocalWords words = words_of(dest_cattr(c));
                std::fill(written + words.first, written + words.end(), true);
                std::fill(steps + words.first, steps + words.end(), NOT_KNOWN);
            }
    }
    int64_t step(int local) const {
        if (steps[local] == NOT_KNOWN) steps[local] = step_of(level, header, local);
        return steps[local];
    }
};

// What a test of the loop compares the counter with.
struct Limit {
    const Moves &moves;
    uint8_t *asked;  // by local that the loop writes: LOOKING or STAYS
    bool may_wait;   // it comes from memory, or is written in some rounds only: who waits may do that,
                     // `while (i <= n) if (done[0]) n = 0; else i++;`
    enum : uint8_t { LOOKING = 1, STAYS = 2 };

    // The operand is made from nothing that the loop changes step by step.
    bool stays(const bbattribute *bb, int before, const dunit *operand, int depth = 0) {
        constexpr int DEEPEST = 4;
        if (!is_local_dunit(operand)) return true;
        if (depth == DEEPEST) return false;
        const LocalWords words = words_of(operand);
        if (const int writer = last_writer(bb, before, words); writer >= 0)
            return is_made_alike(bb, writer, depth);
        if (!moves.written[words.first]) return true;
        uint8_t &state = asked[words.first];
        if (state) return state == STAYS;
        state = LOOKING;
        for (const bbattribute *other : moves.level)
            for (int i = other->n_code; (i = last_writer(other, i, words)) >= 0;) {
                may_wait = true;
                if (!is_made_alike(other, i, depth)) return false;
            }
        state = STAYS;
        return true;
    }

    bool is_made_alike(const bbattribute *bb, int i, int depth) {
        may_wait |= memory_read(bb->code[i]) != 0;
        bool all = true;
        for_each_source(bb->code[i],
                        [&](const dunit *source) { all = all && stays(bb, i, source, depth + 1); });
        return all;
    }
};

// Some way round passes no such block: `while (i < n) if (a[0] != 0) i++;` waits without a step, and
// `while (a[0] == 0 || i < n) i++;` without a test.
bool has_round_without(Mark mark, const methodinformation *minfo, int header,
                       std::span<bbattribute *const> level, uint8_t *marks) {
    if (marks[header] & mark) return false;
    for (const bbattribute *bb : level) marks[bb->bb_id] &= ~SEEN;
    auto *work = wmem_new<int32_t>(minfo->wsid_local, level.size());
    int n = 0;
    work[n++] = header;
    marks[header] |= SEEN;
    while (n > 0) {
        const bbattribute *bb = minfo->bb_table[work[--n]];
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            const int to = bb->fwd_entry[i];
            if (to == header) return true;
            if (!(marks[to] & INSIDE) || marks[to] & (mark | SEEN)) continue;
            marks[to] |= SEEN;
            work[n++] = to;
        }
    }
    return false;
}

// `for (int i = 0; i <= n; i++) if (done[0]) break;` waits when n is the largest int, `i < n; i += 2` does,
// too: the counter steps over the ints that would end the loop, if there are any.
bool may_step_over_end(const bbattribute *bb, const cattr *branch, bool taken, int64_t step) {
    const int kind = taken ? Get_COMPARE(branch) : opposite(Get_COMPARE(branch));
    int64_t n_ends = kind == JMP_LT || kind == JMP_GT;  // whatever the limit is
    const bool first = is_literal(src1_cattr(branch));
    if (first || Get_OPC(branch) == OPC_ICMP1 || is_literal(src2_cattr(branch))) {
        const dunit *limit = first ? src1_cattr(branch) : src2_cattr(branch);
        const int64_t value =
            Get_OPC(branch) == OPC_ICMP1 ? 0 : constant_of({limit->u, Get_IMM32(branch)}).integer;
        n_ends += (kind == JMP_LT || kind == JMP_LE) != first ? INT32_MAX - value : value - INT32_MIN;
    } else {
        for (const dunit *limit : {src1_cattr(branch), src2_cattr(branch)}) {
            const int writer = last_writer(bb, bb->n_code, words_of(limit));
            if (writer >= 0 && Get_OPC(bb->code[writer]) == OPC_ARRAYLENGTH) n_ends = LONGEST_ARRAY;
        }
    }
    return std::abs(step) > n_ends;
}

// `while (i > 0 && !done[0]) i++;` ends, but only when the counter has gone past the largest int: too late
// for who waits. `is_first`: the counter is the first operand. If the other one moves, too, it comes towards
// it or moves away itself: `while (i > j && !done[0]) i++, j--;`
bool moves_away_from_end(const cattr *branch, bool taken, bool is_first, int64_t step) {
    const int kind = taken ? Get_COMPARE(branch) : opposite(Get_COMPARE(branch));
    const bool ends_above = kind == JMP_LT || kind == JMP_LE, ends_below = kind == JMP_GT || kind == JMP_GE;
    return (step > 0) == is_first ? ends_below : ends_above;
}

}  // namespace

bool has_changing_exit(const methodinformation *minfo, const bbattribute *header) {
    if (!Is_inloop_bbattr(header) || Is_invalidloop_bbattr(header)) return false;
    const loopinformation *loop = minfo->loop_table[header->loop_id];
    if (!Is_valid_loop(loop)) return false;
    loopattribute **end = loop->inner + loop->nest_level;
    loopattribute **found =
        std::find_if(loop->inner, end, [&](const loopattribute *l) { return l->ent == header->bb_id; });
    if (found == end) return false;
    const std::span level((*found)->bb_table, (*found)->n_bb);
    auto *marks = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb);
    for (const bbattribute *bb : level) marks[bb->bb_id] = INSIDE;
    const auto leaves = [marks](const bbattribute *bb) {
        return std::any_of(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry,
                           [marks](int to) { return !(marks[to] & INSIDE); });
    };
    const bool has_other_exits = std::count_if(level.begin(), level.end(), leaves) > 1;
    struct Test {
        int counter;
        const bbattribute *bb;
    };
    auto *tests = wmem_new<Test>(minfo->wsid_local, 2 * level.size());
    int n_tests = 0;
    const Moves moves(minfo, level, header);
    auto *asked = wmem_new<uint8_t>(minfo->wsid_local, minfo->nlocals);
    for (const bbattribute *bb : level) {
        cattr *branch = branch_of(bb);
        if (!branch || !Is_branch_cattr(branch) || Get_COMPARE(branch) < JMP_LT || !leaves(bb)) continue;
        int moving[2], n = 0, directions = 0;
        int64_t step = 0;  // of the counter that is named first
        // The limit may be what it waits for: `while (i <= last[0]) i++;`
        bool has_limit = true;
        Limit limit{moves, asked, has_other_exits};
        std::fill_n(asked, minfo->nlocals, 0);
        for_each_source(branch, [&](const dunit *source) {
            const int local = origin_of(bb, bb->n_code, source).local;
            const int64_t moved = local < 0 ? 0 : moves.step(local);
            if (moved == 0) has_limit &= limit.stays(bb, bb->n_code, source);
            if (moved == 0 || n == 2) return;
            if (n == 0) step = moved;
            moving[n++] = local;
            directions += sign_of(moved);
        });
        if (!has_limit || std::abs(directions) == 2) continue;  // a limit that moves along is none
        const bool taken = marks[bb->fwd_entry[1]] & INSIDE;
        const bool is_first = n > 0 && origin_of(bb, bb->n_code, src1_cattr(branch)).local == moving[0];
        if (n > 0 && limit.may_wait && moves_away_from_end(branch, taken, is_first, step)) continue;
        if (n == 1 && limit.may_wait && may_step_over_end(bb, branch, taken, step)) continue;
        for (int counter : std::span(moving, n)) tests[n_tests++] = {counter, bb};
    }
    // A counter that is not tested in each round ends nothing, however far it gets:
    // `while (i < n) if (!done[0]) j++; else if (++i > j) break;`
    for (int i = 0; i < n_tests; ++i) {
        const int counter = tests[i].counter;
        const auto has_counter = [counter](const Test &test) { return test.counter == counter; };
        if (std::any_of(tests, tests + i, has_counter)) continue;
        for (const bbattribute *bb : level) marks[bb->bb_id] &= ~TESTS;
        for (const Test &test : std::span(tests, n_tests))
            if (has_counter(test)) marks[test.bb->bb_id] |= TESTS;
        if (has_round_without(TESTS, minfo, header->bb_id, level, marks)) continue;
        for_each_write(level, counter, [&](const bbattribute *at, const Origin &origin) {
            if (origin.step) marks[at->bb_id] |= STEPS;
        });
    }
    return !has_round_without(STEPS, minfo, header->bb_id, level, marks);
}
