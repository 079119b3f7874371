// What must hold when a loop begins, so that its checks hold in every round, and the tests for it.
//
// With h a counter's value when a round begins, the first h is its start. A round that is followed by another
// has passed the test h + c < limit, so the next h is less than limit - c + step. For a growing counter every
// h lies between the start and the larger of the two; a shrinking one is the mirror image. An index is h and
// an offset. All this is computed exactly; nothing is ever added to an index in the code, for the sum might
// wrap: the length gives way instead.

#include <algorithm>

#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/versions/versions.h"

namespace {

constexpr int NO_LOCAL = RoundValue::NO_LOCAL;
constexpr int64_t LARGEST = INT32_MAX;

bool is_exact(const RoundValue &value) { return value.is_constant() || (value.low == 0 && value.high == 0); }

// What the length alone and the offset say: 1 it holds, -1 it can't, 0 that remains to be tested.
int decide(const Demand &d) {
    const bool is_constant = d.base == CONSTANT_BASE, is_length = d.base.kind == RoundValue::LENGTH;
    if (d.kind == Demand::NOT_NEGATIVE) {
        if ((is_constant || is_length) && d.offset >= 0) return 1;
        return is_constant || -d.offset > LARGEST ? -1 : 0;
    }
    if (d.length == d.base) return d.offset < 0 ? 1 : -1;
    if (d.length.is_constant()) {
        const int64_t room = d.length.low - d.offset;  // the base must be less
        if (is_constant) return room > 0 ? 1 : -1;
        return room > LARGEST ? 1 : room <= INT32_MIN ? -1 : 0;
    }
    if (is_constant && d.offset < 0 && d.length.kind == RoundValue::LENGTH) return 1;
    return d.offset > LARGEST ? -1 : 0;
}

// Adds a demand, or makes one that exists harder. False: it can't be met, or there are too many.
bool demand(Demands &demands, const Demand &wanted) {
    if (!use_steady(demands, wanted.base.local) || !use_steady(demands, wanted.length.local)) return false;
    if (const int decided = decide(wanted)) return decided > 0;
    if (wanted.kind == Demand::BELOW_LENGTH &&
        is_gated(*demands.round, wanted.base, wanted.offset, wanted.length))
        return true;
    for (Demand *d = demands.list; d != demands.list + demands.n; ++d) {
        if (d->kind != wanted.kind || !(d->base == wanted.base) || !(d->length == wanted.length)) continue;
        d->offset = wanted.kind == Demand::NOT_NEGATIVE ? std::min(d->offset, wanted.offset)
                                                        : std::max(d->offset, wanted.offset);
        return true;
    }
    if (demands.n == MOST_DEMANDS) return false;
    demands.list[demands.n++] = wanted;
    return true;
}

}  // namespace

Bound start_of(const Round &round, int local) {
    const RoundValue &start = round.start[local];
    if (start.is_constant()) return {CONSTANT_BASE, start.low};
    return {{RoundValue::SUM, local}, 0};
}
Bound base_of(const Round &round, const RoundValue &value) {
    if (value.kind == RoundValue::LENGTH) return {value, 0};
    return value.local == NO_LOCAL ? Bound{CONSTANT_BASE, 0} : start_of(round, value.local);
}

bool not_negative(Demands &demands, const Bound &bound, int64_t added) {
    return demand(demands, {Demand::NOT_NEGATIVE, bound.base, bound.offset + added, {}});
}
bool below(Demands &demands, const Bound &bound, int64_t added, const RoundValue &length) {
    return demand(demands, {Demand::BELOW_LENGTH, bound.base, bound.offset + added, length});
}

// The sum does not wrap, as if it was an index and one less the last of the longest array.
bool stays_an_int(Demands &demands, const Bound &bound, int64_t added) {
    return below(demands, bound, added - 1, {RoundValue::SUM, NO_LOCAL, INT32_MAX, INT32_MAX});
}

bool is_moderate(Demands &demands, const Bound &bound) {
    constexpr int32_t MODERATE = 1 << 30;
    return not_negative(demands, bound, 0) &&
           below(demands, bound, 0, {RoundValue::SUM, NO_LOCAL, MODERATE, MODERATE});
}

namespace {

// What is below the length of an array is below the largest int, too.
bool follows_from_others(const Demands &demands, const Demand &d) {
    return d.length.is_constant() && d.length.low == INT32_MAX &&
           std::any_of(demands.list, demands.list + demands.n, [&](const Demand &other) {
               return other.kind == Demand::BELOW_LENGTH && other.base == d.base &&
                      !other.length.is_constant() && other.offset >= d.offset;
           });
}

bool demand_of_counter(const Round &round, const SizeCheck &check, Demands &demands) {
    const RoundValue &index = check.index;
    const Counter counter = find_counter(round, index.local);
    if (!counter.test) return false;
    const ExitTest &test = *counter.test;
    const Bound start = start_of(round, index.local), limit = base_of(round, test.limit);
    const int64_t beyond = test.kind == JMP_LT || test.kind == JMP_GT;
    if (!round.is_invariant(test.limit) && (!is_moderate(demands, start) || !is_moderate(demands, limit)))
        return false;
    // A test earlier in the round bounds this round already. A gate before the loop bounds the first one.
    const bool is_tested =
        check.bb && check.bb != test.bb && round.dominated->dominates(test.bb->bb_id, check.bb->bb_id);
    if (counter.grows()) {
        const int64_t first = test.limit.high - beyond, last = first - test.compared.low,
                      next = last + counter.high;
        const bool begins_below = is_gated(round, start.base, start.offset + beyond - 1, test.limit);
        const int64_t highest = begins_below ? std::max(first, next) : next;
        return not_negative(demands, start, index.low) &&
               (is_tested || begins_below || below(demands, start, index.high, check.length)) &&
               below(demands, limit, (is_tested ? last : highest) + index.high, check.length) &&
               (begins_below || stays_an_int(demands, start, test.compared.high)) &&
               stays_an_int(demands, limit, highest + test.compared.high);
    }
    // The smallest int is out of reach: indexes end at 0, and offsets are small.
    const int64_t first = test.limit.low + beyond, last = first - test.compared.high,
                  next = last + counter.low;
    const bool begins_above = start.offset == 0 && is_gated(round, test.limit, beyond - 1, start.base);
    const int64_t lowest = begins_above ? std::min(first, next) : next;
    return below(demands, start, index.high, check.length) &&
           (begins_above || not_negative(demands, start, index.low)) &&
           not_negative(demands, limit, (is_tested ? last : lowest) + index.low) &&
           stays_an_int(demands, start, test.compared.high);
}

// `for (k = i; k < n; k += i)`: the local grows by another one.
bool demand_of_steps(const Round &round, const SizeCheck &check, Demands &demands) {
    const RoundValue &index = check.index, &end = round.end[index.local];
    if (end.kind != RoundValue::MIXED || end.low != 0 || end.high != 0 || end.terms[2] || end.terms[1] <= 0)
        return false;
    const int step = end.terms[end.terms[0] == index.local + 1] - 1;
    if (round.changed[step] || end.terms[end.terms[0] != index.local + 1] != index.local + 1) return false;
    const ExitTest *test = std::find_if(round.tests, round.tests + round.n_tests, [&](const ExitTest &t) {
        return t.compared == end && (t.kind == JMP_LT || t.kind == JMP_LE) && is_fixed_limit(round, t.limit);
    });
    if (test == round.tests + round.n_tests) return false;
    const Bound start = start_of(round, index.local), by = start_of(round, step),
                limit = base_of(round, test->limit);
    const int64_t last = test->limit.low - (test->kind == JMP_LT);
    const bool begins_below =
        is_gated(round, start.base, start.offset + (test->kind == JMP_LT) - 1, test->limit);
    return not_negative(demands, start, 0) && is_moderate(demands, by) && not_negative(demands, by, -1) &&
           not_negative(demands, start, index.low) &&
           (begins_below ||
            (is_moderate(demands, start) && below(demands, start, index.high, check.length))) &&
           below(demands, limit, last + index.high, check.length) &&
           below(demands, limit, last, {RoundValue::SUM, NO_LOCAL, 1 << 30, 1 << 30});
}

// The local keeps its value, or takes that of a counter, which has been one of its earlier ones since.
bool demand_of_choice(const Round &round, const SizeCheck &check, Demands &demands) {
    const RoundValue &index = check.index, &end = round.end[index.local];
    const int16_t own = index.local + 1;
    if (end.kind != RoundValue::EITHER || (end.terms[0] != own && end.terms[1] != own)) return false;
    SizeCheck chosen = check;
    chosen.index.local = end.terms[end.terms[0] == own] - 1;
    chosen.bb = nullptr;  // any value that begins a round
    const Bound start = start_of(round, index.local);
    return demand_of_counter(round, chosen, demands) && not_negative(demands, start, index.low) &&
           below(demands, start, index.high, check.length);
}

}  // namespace

// Adds all of it, or nothing.
template <typename Ask>
static bool try_to(Demands &demands, const Round &round, const RoundValue &length, Ask ask) {
    const Demands before = demands;
    // A branch may compare with a negative number, whose distance from an index might wrap.
    const bool possible = ask() && not_negative(demands, base_of(round, length), length.low);
    if (!possible) demands = before;
    return possible;
}

bool demand_index(const Round &round, const SizeCheck &check, Demands &demands) {
    const RoundValue &index = check.index, &length = check.length;
    const auto try_one = [&](auto ask) { return try_to(demands, round, length, ask); };
    if (!round.is_invariant(length) || !is_exact(length)) return false;
    if (round.is_invariant(index))
        return try_one([&] {
            return not_negative(demands, base_of(round, index), index.low) &&
                   below(demands, base_of(round, index), index.high, length);
        });
    return index.kind == RoundValue::SUM &&
           (try_one([&] { return demand_of_counter(round, check, demands); }) ||
            try_one([&] { return demand_of_steps(round, check, demands); }) ||
            try_one([&] { return demand_of_choice(round, check, demands); }));
}

bool demand_check(const Round &round, const SizeCheck &check, Demands &demands) {
    if (demand_index(round, check, demands)) return true;
    const RoundValue &index = check.index, &length = check.length;
    return (index.kind == RoundValue::SUM || index.kind == RoundValue::MIXED) && !round.is_invariant(index) &&
           round.is_invariant(length) && is_exact(length) &&
           try_to(demands, round, length, [&] { return demand_span(round, check, demands); });
}

// ================ The tests

cattr *TestWriter::make(Opcode opcode) {
    return code[n++] = new_operation(round.minfo, like->code[0], opcode);
}

int TestWriter::write(cattr *c) const {
    *dest_cattr(c) = new_local(round.minfo, QTYPE_INT);
    return GET_DEST(c);
}

void TestWriter::end_block() {
    methodinformation *minfo = round.minfo;
    bbattribute *bb = add_block(minfo, like);
    if (!first) first = bb->bb_id;
    bb->code = wmem_new<cattr *>(minfo->wsid, bb->n_code = n);
    std::copy_n(code, n, bb->code);
    set_successors(minfo, bb, {round.level->ent});
    n = 0;
}

// The branch is taken when the test fails.
void TestWriter::end_block(cattr *branch, int failing) {
    branch->index = failing;
    branch->op1 = otherwise;
    end_block();
    bbattribute *bb = round.minfo->bb_table[round.minfo->n_bb - 2];
    set_successors(round.minfo, bb, {round.level->ent, otherwise});
}

int TestWriter::local_of(const RoundValue &value) {
    if (value.kind == RoundValue::SUM && value.local != NO_LOCAL) return value.local;
    const int known = std::find(loaded, loaded + n_loaded, value) - loaded;
    if (known < n_loaded) return locals[known];
    if (value.kind == RoundValue::SUM) {
        cattr *constant = make(OPC_ICONST);
        read_int(constant, value.low);
        return write(constant);
    }
    cattr *branch = make(OPC_ACMP1);
    read_local(branch, value.local, QTYPE_OBJECT);
    end_block(branch, JMP_EQ);
    cattr *load = make(OPC_ARRAYLENGTH);
    read_local(load, value.local, QTYPE_OBJECT);
    loaded[n_loaded] = value;
    return locals[n_loaded++] = write(load);
}

int TestWriter::add(int a, int b, SubOp operation) {
    cattr *c = make(OPC_IOP2);
    c->index = operation;
    read_local(c, a);
    read_local(c, b);
    return write(c);
}

int TestWriter::add(int a, int64_t constant) {
    if (constant == 0) return a;
    cattr *c = make(OPC_IOP2);
    c->index = constant > 0 ? OP_ADD : OP_SUB;
    read_local(c, a);
    read_int(c, std::abs(constant));
    return write(c);
}

int TestWriter::divide(int a, int constant) {
    cattr *c = make(OPC_IOP2);
    c->index = OP_DIV;
    read_local(c, a);
    read_int(c, constant);
    return write(c);
}

void TestWriter::add_to(int local, int added, int times) {
    if (times != 1) {
        cattr *product = make(OPC_IOP2);
        product->index = OP_MUL;
        read_local(product, added);
        read_int(product, times);
        added = write(product);
    }
    cattr *sum = make(OPC_IOP2);
    sum->index = OP_ADD;
    read_local(sum, local);
    read_local(sum, added);
    write_local(sum, local);
}

void TestWriter::copy(int to, int from) {
    cattr *c = make(OPC_IMOVE);
    read_local(c, from);
    write_local(c, to);
}

void TestWriter::load(int steady) {
    const SteadyLoad &from = round.steady[steady];
    const int start =
        local_of(from.index.local == NO_LOCAL ? from.index : RoundValue{RoundValue::SUM, from.index.local});
    const int index = from.index.local == NO_LOCAL ? start : add(start, from.index.low);
    cattr *c = make(Get_OPC(&from.model));
    Set_TYPE(c, Get_TYPE(&from.model));
    read_local(c, from.array.local, QTYPE_OBJECT);
    read_local(c, index);
    write_local(c, round.first_steady + steady, GET_TYPE_DEST(&from.model));
}

void TestWriter::test(int local, int failing, int64_t limit) {
    cattr *branch = make(OPC_ICMP2);
    read_local(branch, local);
    read_int(branch, limit);
    end_block(branch, failing);
}

void TestWriter::compare(int a, int failing, int b) {
    cattr *branch = make(OPC_ICMP2);
    read_local(branch, a);
    read_local(branch, b);
    end_block(branch, failing);
}

static void test_below(TestWriter &w, const Demand &d) {
    const int length = w.local_of(d.length);
    if (d.base == CONSTANT_BASE) return w.test(length, JMP_LE, d.offset);
    const int local = w.local_of(d.base);
    // A length is never negative, so this does not wrap.
    w.compare(local, d.offset < 0 ? JMP_GT : JMP_GE, w.add(length, -std::max<int64_t>(d.offset, 0)));
}

int write_tests(const Round &round, const Demands &demands, int otherwise, bool all) {
    TestWriter w{round, otherwise, round.level->bwd_entry};
    int n_loaded = 0;
    const auto load_steady = [&](int n_tested) {
        while (n_loaded < demands.n_steady && demands.steady[n_loaded].after <= n_tested)
            w.load(demands.steady[n_loaded++].load);
    };
    for (int i = 0; i < demands.n; ++i) {
        load_steady(i);
        const Demand &d = demands.list[i];
        if ((d.is_known && !all) || follows_from_others(demands, d)) continue;
        if (d.kind == Demand::NOT_NEGATIVE)
            w.test(w.local_of(d.base), JMP_LT, -d.offset);
        else if (d.length.is_constant())
            w.test(w.local_of(d.base), JMP_GE, d.length.low - d.offset);
        else
            test_below(w, d);
    }
    load_steady(demands.n);
    for (int i = 0; i < demands.n_spans; ++i) test_span(w, demands.spans[i]);
    if (demands.n_sums > 0) write_sums(w, demands);
    if (w.n > 0) w.end_block();
    if (!w.first) return round.level->ent;
    methodinformation *minfo = round.minfo;
    for (int bb = w.first; bb < minfo->n_bb - 2; ++bb) minfo->bb_table[bb]->fwd_entry[0] = bb + 1;
    add_cins_list(minfo, round.level->top_index, w.first, minfo->n_bb - 2, 1);
    return w.first;
}
