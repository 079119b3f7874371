// What a fast copy only counts is computed once, before it.
//
//     for (i = 0; i < n; i++) { a[i]++; k += 3; }   ->   k += 3 * n;
//                                                        for (i = 0; i < n; i++) a[i]++;

#include <span>

#include "quads/versions/versions.h"

// The loop ends at its last block alone, so that the counter tells the number of rounds.
static bool counts_rounds(const Round &round) {
    const ExitTest &test = round.tests[0];
    const RoundValue next{RoundValue::SUM, test.compared.local, 1, 1};
    if (round.n_tests != 1 || test.kind != JMP_LT || test.is_unsigned || test.compared.local < 0 ||
        !(test.compared == next) || !(round.end[test.compared.local] == next) ||
        !is_fixed_limit(round, test.limit))
        return false;
    for (const bbattribute *bb : std::span(round.level->bb_table, round.level->n_bb))
        for (int i = 0; i < bb->n_fwd_entry; ++i)
            if (bb != test.bb &&
                (!round.holds[bb->fwd_entry[i]] || bb->fwd_entry[i] == ent_lattr(round.level)))
                return false;
    return true;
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

void find_sums(const Round &round, Demands &demands) {
    if (round.n_tests == 0 || !counts_rounds(round)) return;
    const int counter = round.tests[0].compared.local;
    for (int i = 0; i < round.minfo->nlocals && demands.n_sums < MOST_SUMS; ++i) {
        const RoundValue &end = round.end[i];
        if (!round.changed[i] || i == counter || end.kind != RoundValue::SUM || end.local != i ||
            end.low != end.high)
            continue;
        bool only_added = true;
        for_each_use(round, i, [&](const cattr *, bool adds) { only_added &= adds; });
        if (!only_added || !below(demands, start_of(round, counter), 0, round.tests[0].limit)) continue;
        demands.sums[demands.n_sums++] = {i, end.low};
    }
}

void write_sums(TestWriter &w, const Demands &demands) {
    const Round &round = w.round;
    const int counter = round.tests[0].compared.local;
    const RoundValue &start = round.start[counter];
    int rounds = w.local_of(round.tests[0].limit);
    rounds = start.is_constant() ? w.add(rounds, -start.low) : w.add(rounds, counter, OP_SUB);
    for (int i = 0; i < demands.n_sums; ++i) {
        const Sum &sum = demands.sums[i];
        w.add_to(sum.local, rounds, sum.in_a_round);
        for_each_use(round, sum.local, [](cattr *c, bool) { remove_record(c); });
    }
    w.end_block();
}
