// Loops that do nothing but count: what they leave is computed, and the loop goes.
//
//     for (i = 0; i < n; i++) k += 3;   ->   if (0 < n) { k += 3 * (max(0 + 1, n) - 0); i = max(0 + 1, n); }
//
// A loop that waits, or counts for ever, stays. Only counters that go by one are followed: whatever they
// begin with, they meet their limit, and all that is computed is exact modulo 2^32, as in the loop.

#include <algorithm>
#include <span>

#include "ir/block_numbers.h"
#include "ir/effects.h"
#include "memory/pool.h"
#include "quads/live/live_locals.h"
#include "quads/versions/versions.h"
#include "trace/trace.h"

namespace {

std::span<bbattribute *const> blocks_of(const loopattribute *level) {
    return {level->bb_table, size_t(level->n_bb)};
}

bool only_computes(const cattr *c) {
    return !may_raise(c) && !memory_changed(c) &&
           !does(c, P_CALLS | P_ENTERS_RUNTIME | P_PASSES_ARGUMENT | P_RECEIVES_ARGUMENT | P_LEAVES_METHOD);
}

// Where the loop goes on, if it has one way out and nobody notices that it runs; or null.
bbattribute *way_out(const methodinformation *minfo, const loopinformation *loop) {
    if (!is_versionable(loop, 0)) return nullptr;
    const auto blocks = blocks_of(loop->inner[0]);
    int exit = 0;
    for (const bbattribute *bb : blocks) {
        for (const cattr *c : operations(bb))
            if (!only_computes(c)) return nullptr;
        for (int to : std::span(bb->fwd_entry, bb->n_fwd_entry)) {
            if (std::find(blocks.begin(), blocks.end(), minfo->bb_table[to]) != blocks.end()) continue;
            if (exit) return nullptr;
            exit = to;
        }
    }
    return exit ? minfo->bb_table[exit] : nullptr;
}

// A block whose `pass_word` is set gets there what lives at its entry.
void keep_live(methodinformation *minfo, const dfq_attr *dfq, bbattribute *bb, uint32_t *live) {
    if (!bb->pass_word[0]) return;
    walk_backward(minfo, dfq, bb, live, [&](int i) {
        for_each_operand_backward(bb->code[i], [&](const dunit *operand, bool is_result) {
            const LocalWords m = members_of(minfo, operand);
            for (int j = m.first; j < m.end(); ++j) is_result ? clear_bit(live, j) : set_bit(live, j);
        });
    });
    const int n = bit_words(n_set_members(minfo));
    bb->pass_word[0] =
        reinterpret_cast<uintptr_t>(std::copy_n(live, n, wmem_new<uint32_t>(minfo->wsid_local, n)) - n);
}

// ================ What a loop leaves

// How far the counter gets: a local, or a constant.
bool find_end(const Round &round, RoundValue *end) {
    const ExitTest &test = round.tests[0];
    if (!counts_rounds(round) || std::abs(test.compared.low) != 1 || test.limit.kind != RoundValue::SUM ||
        test.limit.local >= round.first_steady)
        return false;
    *end = test.limit;
    if (test.kind == JMP_LT || test.kind == JMP_GT) return true;
    end->low = end->high += test.compared.low;  // a local might hold the last int: then the loop never ends
    return test.limit.is_constant();
}

bool holds_int(const Round &round, int local) {
    for (const bbattribute *bb : blocks_of(round.level))
        for (const cattr *c : operations(bb))
            if (words_of(dest_cattr(c)).has(local) && GET_TYPE_DEST(c) != QTYPE_INT) return false;
    return true;
}

// Computes the locals in `wanted` that the loop changes, in a new block. False: one of them can't be.
bool write_results(const Round &round, const uint32_t *wanted, const RoundValue &end, bbattribute *exit) {
    constexpr int MOST_RESULTS = 8;
    const RoundValue &next = round.tests[0].compared;
    const int counter = next.local, step = next.low;
    struct {
        Sum sum;
        int local;
        bool is_sum;
    } results[MOST_RESULTS];
    int n = 0;
    for (int i = 0; i < round.first_steady; ++i) {
        if (!round.changed[i] || !get_bit(wanted, i)) continue;
        const RoundValue &value = round.end[i];
        Sum sum{i};
        const bool is_sum = i != counter && find_addend(round, sum);
        const bool is_steady = value.kind == RoundValue::SUM && value.low == value.high &&
                               (value.local == RoundValue::NO_LOCAL || value.local == counter ||
                                (value.local < round.first_steady && !round.changed[value.local]));
        if (n == MOST_RESULTS || !holds_int(round, i) || (!is_sum && !is_steady)) return false;
        results[n++] = {sum, i, is_sum};
    }
    TestWriter w{round, exit->bb_id, round.level->bwd_entry};
    const int last = w.add(w.add(counter, step), w.local_of(end), step > 0 ? OP_MAX : OP_MIN);
    const int rounds = step > 0 ? w.add(last, counter, OP_SUB) : w.add(counter, last, OP_SUB);
    for (const auto &[sum, local, is_sum] : std::span(results, n)) {
        const RoundValue &value = round.end[local];
        if (is_sum) {
            const int times = sum.added == RoundValue::NO_LOCAL ? rounds : w.add(rounds, sum.added, OP_MUL);
            w.add_to(local, times, sum.in_a_round);
        } else if (value.local == counter) {
            w.copy(local, w.add(last, value.low - step));
        } else if (value.local == RoundValue::NO_LOCAL) {
            w.copy(local, w.local_of(value));
        } else {
            w.copy(local, w.add(value.local, value.low));
        }
    }
    w.end_block();
    bbattribute *bb = round.minfo->bb_table[w.first];
    set_successors(round.minfo, bb, {exit->bb_id});
    return true;
}

}  // namespace

static bool drop_innermost(methodinformation *minfo, dfq_attr *dfq) {
    bool found = false;
    for (int i = 0; i < minfo->n_loops; ++i)
        if (way_out(minfo, minfo->loop_table[i])) found = true;
    if (!found) return false;

    for (bbattribute *bb : reachable_blocks(minfo)) bb->pass_word[0] = 0;
    for (int i = 0; i < minfo->n_loops; ++i)
        if (bbattribute *exit = way_out(minfo, minfo->loop_table[i])) exit->pass_word[0] = 1;
    if (walk_live_locals(minfo, dfq, keep_live)) return false;
    const dominators dominated = find_dominators(minfo);
    bool changed = false;
    for (int i = 0; i < minfo->n_loops; ++i) {
        bbattribute *exit = way_out(minfo, minfo->loop_table[i]);
        // What replaced another loop says nothing yet of what lives there; the next search finds this one
        // again.
        if (!exit || !exit->pass_word[0]) continue;
        const WorkScope analysis(minfo->wsid_local);
        Round round{};
        round.minfo = minfo;
        round.loop = minfo->loop_table[i];
        round.level = round.loop->inner[0];
        round.dominated = &dominated;
        RoundValue end;
        if (!analyse_round(round) || !find_end(round, &end)) continue;
        const int results = minfo->n_bb - 1;
        if (!write_results(round, reinterpret_cast<const uint32_t *>(exit->pass_word[0]), end, exit))
            continue;
        for (int bb = 1; bb < results; ++bb)
            if (!round.holds[bb] && !Is_unreach_bbattr(minfo->bb_table[bb]))
                redirect_edges(minfo->bb_table[bb], round.level->ent, results);
        add_cins_list(minfo, round.level->top_index, results, results, 1);
        const fieldblock &fb = minfo->mb->fb;
        print_file_minfo(minfo, minfo->il_file, "%s %s : loopid %d, nestid %d is deleted\n", fb.clazz->name,
                         fb.name, i, 0);
        changed = true;
    }
    if (changed) order_blocks_anew(minfo, dfq);
    return changed;
}

int drop_counting_loops(methodinformation *minfo, dfq_attr *dfq) {
    constexpr int MOST_LOOPS = 500;  // what each leaves lives in locals of its own
    if (is_set(minfo, B_NQUD_DU) || minfo->n_loops > MOST_LOOPS) return 0;
    if (drop_innermost(minfo, dfq)) dfq->flags |= DFQ_COMMONED | DFQ_DEAD_STORES;
    return 0;
}
