// What an inner loop asks for when it begins is one more check in the rounds of the loop around it.
//
//     for (i = 0; i < n; i++) for (j = 0; j < i; j++) a[j]++;
//
// The inner loop asks for i <= a.length. Tests before the outer one that n <= a.length prove it for all
// rounds. So whole nests are tested once, and what changes from round to round is tested where it changes.

#include <algorithm>
#include <cstdlib>

#include "quads/versions/versions.h"

// By what locals held when the round began.
static RoundValue value_around(const Round &around, const RoundValue &value) {
    constexpr RoundValue UNKNOWN{RoundValue::UNKNOWN};
    if (value.local == RoundValue::NO_LOCAL) return value;
    const RoundValue &held = around.inside[value.local];
    if (value.kind == RoundValue::SUM) return held;
    const bool is_array = held.kind == RoundValue::SUM && held.local >= 0 && held.low == 0 &&
                          held.high == 0 && !around.changed[held.local];
    return is_array ? RoundValue{RoundValue::LENGTH, held.local} : UNKNOWN;
}

// A demand looks at one end of a range. For the other it is enough that the value is what the sum says, and
// no int that has wrapped.
static bool holds_inside(const Round &around, const bbattribute *inside, const Demand &d, Demands &demands) {
    constexpr int FAR = 1 << 28;
    if (std::abs(d.offset) >= FAR) return false;
    const auto offset = static_cast<int32_t>(d.offset);
    const bool is_below = d.kind == Demand::BELOW_LENGTH;
    SizeCheck check{nullptr, inside, value_around(around, d.base), value_around(around, d.length), false};
    RoundValue &index = check.index;
    if (is_fixed_limit(around, index)) {
        const Bound bound = base_of(around, index);
        return is_below ? is_fixed_limit(around, check.length) &&
                              below(demands, bound, index.low + d.offset, check.length)
                        : not_negative(demands, bound, index.low + d.offset);
    }
    if (index.kind != RoundValue::SUM) return false;
    if (is_below) {
        index.low += FAR;
        index.high += offset;
    } else {
        index.low += offset;
        index.high += std::max(offset, 0);
        check.length = {RoundValue::SUM, RoundValue::NO_LOCAL, INT32_MAX, INT32_MAX};
    }
    return demand_index(around, check, demands);
}

int demand_inside(Round around, const Round &inside, Demands &asked, Demands &demands) {
    around.n_tests = around.n_plain_tests;  // a branch that throws may be what the inner loop wants to prove
    int n = 0;
    for (Demand *d = asked.list; d != asked.list + asked.n; ++d) {
        if (std::max(d->base.local, d->length.local) >= inside.first_steady) continue;  // loaded further in
        d->is_known = holds_inside(around, inside.level->bwd_entry, *d, demands);
        n += d->is_known;
    }
    return n;
}
