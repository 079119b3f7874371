// What a fast copy only counts is computed once, before it; around other loops, too.
//
//     for (i = 0; i < n; i++) { a[i]++; k += 3; }   ->   k += 3 * n;
//                                                        for (i = 0; i < n; i++) a[i]++;
//
// No handler finds what is computed too early: loops in try regions are never valid, so they have no copies.

#include <span>

#include "quads/versions/versions.h"

static const ExitTest &test_of(const Round &round) { return round.tests[0]; }
static bool is_strict(const ExitTest &test) { return test.kind == JMP_LT || test.kind == JMP_GT; }

// The loop ends at its last block alone, so that the counter tells the number of rounds.
bool counts_rounds(const Round &round) {
    const ExitTest &test = test_of(round);
    const RoundValue &next = test.compared;
    if (round.n_tests != 1 || next.kind != RoundValue::SUM || next.local < 0 || next.low != next.high ||
        next.low == 0 || !(round.end[next.local] == next) || !is_fixed_limit(round, test.limit))
        return false;
    const int strict = next.low > 0 ? JMP_LT : JMP_GT, other = next.low > 0 ? JMP_LE : JMP_GE;
    if (test.kind != strict && test.kind != other) return false;
    for (const bbattribute *bb : std::span(round.level->bb_table, round.level->n_bb))
        for (int i = 0; i < bb->n_fwd_entry; ++i)
            if (bb != test.bb && (!round.holds[bb->fwd_entry[i]] || bb->fwd_entry[i] == round.level->ent))
                return false;
    return true;
}

// The loop would be entered if it began with its test, and the counter never wraps.
static bool demand_rounds(const Round &round, Demands &demands) {
    const ExitTest &test = test_of(round);
    const RoundValue &next = test.compared;
    const Bound start = start_of(round, next.local), limit = base_of(round, test.limit);
    if (!use_steady(demands, test.limit.local)) return false;  // it is read even where nothing need be tested
    const int64_t limit_offset = limit.offset + (test.limit.is_constant() ? test.limit.low : 0);
    const auto as_length = [](const Bound &bound, int64_t offset) {
        const auto value = static_cast<int32_t>(offset);
        return bound.base == CONSTANT_BASE ? RoundValue{RoundValue::SUM, RoundValue::NO_LOCAL, value, value}
                                           : bound.base;
    };
    const bool is_plain = is_strict(test) && std::abs(next.low) == 1;
    if (!is_plain && (!is_moderate(demands, start) || !is_moderate(demands, {limit.base, limit_offset})))
        return false;
    const int equal = is_strict(test) ? 0 : -1;
    return next.low > 0 ? below(demands, start, equal, as_length(limit, limit_offset))
                        : below(demands, {limit.base, limit_offset}, equal, as_length(start, start.offset));
}

// Calls visit(operation, true if it adds to the local) for all that read or write it.
template <typename Visit>
static void for_each_use(const Round &round, int local, Visit visit) {
    for (const bbattribute *bb : std::span(round.level->bb_table, round.level->n_bb))
        for (cattr *c : operations(bb)) {
            bool reads = false;
            for_each_source(c, [&](const dunit *source) { reads |= words_of(source).has(local); });
            const bool writes = words_of(dest_cattr(c)).has(local);
            if (reads || writes) visit(c, reads && writes && Get_OPC(c) == OPC_IOP2);
        }
}

// What a round adds to the local: a constant, or another local that stays the same.
bool find_addend(const Round &round, Sum &sum) {
    const RoundValue &end = round.end[sum.local];
    const int16_t own = sum.local + 1;
    if (end.low != end.high) return false;
    sum.in_a_round = end.low;
    if (end.kind == RoundValue::SUM) return end.local == sum.local;
    if (end.kind != RoundValue::MIXED || end.low != 0 || end.terms[2] || end.terms[0] <= 0) return false;
    const int16_t other = end.terms[end.terms[0] == own];
    if ((end.terms[0] != own && end.terms[1] != own) || other == own) return false;
    sum.added = std::abs(other) - 1;
    sum.in_a_round = other > 0 ? 1 : -1;
    return !round.changed[sum.added] && sum.added < round.first_steady;
}

void find_sums(const Round &round, Demands &demands) {
    if (round.n_tests == 0 || !counts_rounds(round)) return;
    const Demands before = demands;
    for (int i = 0; i < round.minfo->nlocals && demands.n_sums < MOST_SUMS; ++i) {
        Sum sum{i};
        if (!round.changed[i] || i == test_of(round).compared.local || !find_addend(round, sum)) continue;
        bool only_added = true;
        for_each_use(round, i, [&](const cattr *, bool adds) { only_added &= adds; });
        if (only_added) demands.sums[demands.n_sums++] = sum;
    }
    if (demands.n_sums > 0 && !demand_rounds(round, demands)) demands = before;
}

static int write_rounds(TestWriter &w) {
    const Round &round = w.round;
    const ExitTest &test = test_of(round);
    const int counter = test.compared.local, step = std::abs(test.compared.low);
    const RoundValue &start = round.start[counter];
    const int limit = w.local_of(test.limit);
    int way;
    if (test.compared.low > 0)
        way = start.is_constant() ? w.add(limit, -start.low) : w.add(limit, counter, OP_SUB);
    else
        way = w.add(start.is_constant() ? w.local_of(start) : counter, limit, OP_SUB);
    way = w.add(way, is_strict(test) ? step - 1 : step);
    return step == 1 ? way : w.divide(way, step);
}

void write_sums(TestWriter &w, const Demands &demands) {
    const int rounds = write_rounds(w);
    for (int i = 0; i < demands.n_sums; ++i) {
        const Sum &sum = demands.sums[i];
        const int times = sum.added == RoundValue::NO_LOCAL ? rounds : w.add(rounds, sum.added, OP_MUL);
        w.add_to(sum.local, times, sum.in_a_round);
        for_each_use(w.round, sum.local, [](cattr *c, bool) { remove_record(c); });
    }
    w.end_block();
}
