// Indexes made of several locals, and such as grow without a test of their own.
//
//     for (j = 0; j < n; j++) s += a[row * n + j];
//     for (i = 0; i < a.length; i++) if (a[i] != 0) b[k++] = a[i];
//
// Whatever is added, sums of ints are exact but for multiples of 2^32. So when the first index lies in the
// array, and its distance to the last one is less than what remains of the array, all indexes between them
// lie in it, too. The distance is at most what a counter, which grows at least as fast, has before it.

#include <algorithm>

#include "quads/versions/versions.h"

namespace {

// The one local of the index that changes in the loop, as a term; 0: there is none.
bool find_changing(const Round &round, const RoundValue &index, int *changing) {
    *changing = 0;
    if (index.kind == RoundValue::SUM) *changing = index.local + 1;
    for (int16_t term : index.terms) {
        if (term == 0 || !round.changed[std::abs(term) - 1]) continue;
        if (*changing) return false;
        *changing = term;
    }
    return true;
}

// A counter that moves at least by `step` in each round, and is tested.
int find_pace(const Round &round, int local, int step) {
    const auto is_pace = [&](int candidate) {
        const Counter counter = find_counter(round, candidate);
        return counter.test && is_fixed_limit(round, counter.test->limit) &&
               (counter.grows() ? counter.low : -counter.high) >= step;
    };
    if (is_pace(local)) return local;
    for (const ExitTest *test = round.tests; test != round.tests + round.n_tests; ++test)
        if (test->compared.kind == RoundValue::SUM && test->compared.local >= 0 &&
            is_pace(test->compared.local))
            return test->compared.local;
    return RoundValue::NO_LOCAL;
}

bool add_span(Demands &demands, const Span &wanted) {
    for (const RoundValue *value : {&wanted.first, &wanted.length, &wanted.limit}) {
        if (!use_steady(demands, value->local)) return false;
        for (int16_t term : value->terms)
            if (term && !use_steady(demands, std::abs(term) - 1)) return false;
    }
    for (Span *span = demands.spans; span != demands.spans + demands.n_spans; ++span) {
        Span same = wanted;
        same.first.low = span->first.low;
        same.first.high = span->first.high;
        same.further = span->further;
        if (!(*span == same)) continue;
        span->first.low = std::min(span->first.low, wanted.first.low);
        span->first.high = std::max(span->first.high, wanted.first.high);
        span->further = std::max(span->further, wanted.further);
        return true;
    }
    if (demands.n_spans == MOST_SPANS) return false;
    demands.spans[demands.n_spans++] = wanted;
    return true;
}

}  // namespace

bool demand_span(const Round &round, const SizeCheck &check, Demands &demands) {
    Span span{check.index, check.length, RoundValue::NO_LOCAL};
    int changing;
    if (!find_changing(round, check.index, &changing)) return false;
    if (changing == 0) return add_span(demands, span);
    const int local = std::abs(changing) - 1;
    const RoundValue &end = round.end[local];
    if (end.kind != RoundValue::SUM || end.local != local || (end.low < 0 && end.high > 0)) return false;
    span.counter = find_pace(round, local, std::max(-end.low, end.high));
    if (span.counter == RoundValue::NO_LOCAL) return false;

    const Counter counter = find_counter(round, span.counter);
    const ExitTest &test = *counter.test;
    span.shrinks = !counter.grows();
    span.falls = (end.low < 0) != (changing < 0);
    const bool is_tested = check.bb != test.bb && round.dominated->dominates(test.bb->bb_id, check.bb->bb_id);
    const Bound start = start_of(round, span.counter), limit = base_of(round, test.limit);
    span.limit = limit.base;
    if (span.shrinks) {
        const int last = test.limit.low + (test.kind == JMP_GT) - test.compared.high;
        span.further = -(last + limit.offset + (is_tested ? 0 : counter.low));
        return is_moderate(demands, start) && (limit.base == CONSTANT_BASE || is_moderate(demands, limit)) &&
               add_span(demands, span);
    }
    const int last = test.limit.low - (test.kind == JMP_LT) - test.compared.low;
    span.further = last + limit.offset + (is_tested ? 0 : counter.high);
    return not_negative(demands, start, 0) && stays_an_int(demands, start, test.compared.high) &&
           stays_an_int(demands, limit, int64_t{last} + counter.high + test.compared.high) &&
           add_span(demands, span);
}

namespace {

// Where the first index is.
int write_first(TestWriter &w, const RoundValue &first) {
    int64_t constant = first.low;
    int sum = RoundValue::NO_LOCAL;
    const auto add = [&](int local, bool subtracted) {
        if (const RoundValue &start = w.round.start[local]; start.is_constant()) {
            constant += subtracted ? -start.low : start.low;
        } else if (sum == RoundValue::NO_LOCAL && !subtracted) {
            sum = local;
        } else {
            if (sum == RoundValue::NO_LOCAL) sum = w.local_of({RoundValue::SUM});
            sum = w.add(sum, local, subtracted ? OP_SUB : OP_ADD);
        }
    };
    if (first.kind == RoundValue::SUM) add(first.local, false);
    for (int16_t term : first.terms)
        if (term) add(std::abs(term) - 1, term < 0);
    if (sum == RoundValue::NO_LOCAL) sum = w.local_of({RoundValue::SUM});
    return w.add(sum, constant);
}

}  // namespace

void test_span(TestWriter &w, const Span &span) {
    const int length = w.local_of(span.length), first = write_first(w, span.first);
    const int spread = span.first.high - span.first.low;
    w.test(first, JMP_LT, 0);
    const int behind = w.add(length, first, OP_SUB);  // elements from the first index on
    w.test(behind, JMP_LE, spread);
    if (span.counter == RoundValue::NO_LOCAL) return;

    // Way and distance together, the farthest that the index gets, must be less than the room.
    const int room = span.falls ? first : behind;
    int64_t distance = span.further + (span.falls ? -1 : spread);
    const RoundValue &start = w.round.start[span.counter];
    if (start.is_constant()) distance += span.shrinks ? start.low : -start.low;
    if (start.is_constant() && span.limit == CONSTANT_BASE)
        return w.test(room, JMP_LE, std::max<int64_t>(distance, span.falls ? -1 : 0));
    // This wraps only if the limit is negative: then the way is large, and the test fails.
    const RoundValue from = start.is_constant() ? CONSTANT_BASE : RoundValue{RoundValue::SUM, span.counter};
    const RoundValue &farther = span.shrinks ? from : span.limit, &nearer = span.shrinks ? span.limit : from;
    int way = w.local_of(farther);
    if (!(nearer == CONSTANT_BASE)) way = w.add(way, w.local_of(nearer), OP_SUB);
    if (distance >= 0)
        w.compare(way, JMP_GE, w.add(room, -distance));
    else
        w.compare(w.add(way, distance + 1), JMP_GT, room);
}
