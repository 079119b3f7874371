// What locals hold in the course of a round, relative to its beginning.
//
// The blocks of a loop are met in the order of their edges, each once, without the ways back of inner loops.
// Where ways meet, a local holds the same sum with the offsets of both, or nothing is known. So `if (c) i++;`
// leaves i a counter.

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <iterator>
#include <span>

#include "ir/compares.h"
#include "memory/pool.h"
#include "quads/versions/versions.h"

namespace {

constexpr int MOST_VALUES = 20000;           // blocks times locals
constexpr int64_t LARGEST_OFFSET = 1 << 28;  // so that sums of a few offsets fit easily

constexpr RoundValue UNKNOWN{RoundValue::UNKNOWN};

bool is_small(int64_t low, int64_t high) { return -LARGEST_OFFSET <= low && high <= LARGEST_OFFSET; }

RoundValue sum(int local, int64_t low, int64_t high) {
    if (!is_small(low, high)) return UNKNOWN;
    return {RoundValue::SUM, local, static_cast<int32_t>(low), static_cast<int32_t>(high)};
}
RoundValue constant(int64_t value) { return sum(RoundValue::NO_LOCAL, value, value); }

RoundValue value_of(const RoundValue *values, const cattr *c, const dunit *operand) {
    if (Get_type_dunit(operand) != QTYPE_INT && Get_type_dunit(operand) != QTYPE_OBJECT) return UNKNOWN;
    switch (Get_memclass_dunit(operand)) {
        case MC_LOCAL:
            return values[data_dunit(operand)];
        case MC_POS_LITERAL:
            return constant(data_dunit(operand));
        case MC_NEG_LITERAL:
            return constant(-data_dunit(operand));
        case MC_IdxLITERAL:
        case MC_IMM_LITERAL:
            return Get_type_dunit(operand) == QTYPE_INT ? constant(Get_IMM32(c)) : UNKNOWN;
        default:
            return UNKNOWN;
    }
}

// The locals of a sum. An element that stays the same is one of them even where it is subtracted again: only
// who asks for it has it loaded once, and another thread may change it between two loads.
struct Terms {
    int first_steady;
    int16_t list[2 * RoundValue::MOST_TERMS] = {};
    int n = 0;

    void add(int16_t term) {
        int16_t *opposite = std::find(list, list + n, -term);
        if (opposite == list + n || std::abs(term) > first_steady)
            list[n++] = term;
        else
            *opposite = list[--n];
    }
    void add(const RoundValue &value, int sign) {
        if (value.kind == RoundValue::SUM && value.local != RoundValue::NO_LOCAL)
            add(sign * (value.local + 1));
        for (int16_t term : value.terms)
            if (term) add(sign * term);
    }
};

RoundValue add_values(const Round &round, const RoundValue &a, const RoundValue &b, int sign) {
    const auto is_sum = [](const RoundValue &v) {
        return v.kind == RoundValue::SUM || v.kind == RoundValue::MIXED;
    };
    if (!is_sum(a) || !is_sum(b)) return UNKNOWN;
    const int64_t low = int64_t{a.low} + (sign > 0 ? b.low : -int64_t{b.high});
    const int64_t high = int64_t{a.high} + (sign > 0 ? b.high : -int64_t{b.low});
    Terms terms{round.first_steady};
    terms.add(a, 1);
    terms.add(b, sign);
    if (terms.n == 0) return sum(RoundValue::NO_LOCAL, low, high);
    if (terms.n == 1 && terms.list[0] > 0) return sum(terms.list[0] - 1, low, high);
    if (terms.n > RoundValue::MOST_TERMS || !is_small(low, high)) return UNKNOWN;
    RoundValue mixed{RoundValue::MIXED, RoundValue::NO_LOCAL, static_cast<int32_t>(low),
                     static_cast<int32_t>(high)};
    std::partial_sort_copy(terms.list, terms.list + terms.n, mixed.terms, mixed.terms + terms.n,
                           std::greater<>());
    return mixed;
}

// What an operation can give at all.
RoundValue range_of(const RoundValue *values, const cattr *c) {
    const auto range = [](int64_t low, int64_t high) { return sum(RoundValue::NO_LOCAL, low, high); };
    if (Get_OPC(c) == OPC_IALOAD) {
        switch (Get_TYPE(c)) {
            case IALOAD_OP_B:
                return range(-128, 127);
            case IALOAD_OP_C:
                return range(0, 65535);
            case IALOAD_OP_S:
                return range(-32768, 32767);
        }
    }
    if (Get_OPC(c) != OPC_IOP2) return UNKNOWN;
    const RoundValue by = value_of(values, c, src2_cattr(c));
    if (!by.is_constant()) return UNKNOWN;
    if (Get_SUBOP(c) == OP_AND && by.low >= 0) return range(0, by.low);
    if (Get_SUBOP(c) == OP_USHR) return range(0, int64_t{UINT32_MAX} >> (by.low & 31));
    return UNKNOWN;
}

RoundValue result_of(Round &round, const RoundValue *values, const cattr *c) {
    const auto source = [&](const dunit *operand) { return value_of(values, c, operand); };
    if (does(c, P_COPIES | P_MAKES_CONSTANT) && Get_UD_SINGLEOPRND(c)) return source(src1_cattr(c));
    if (Get_OPC(c) == OPC_ARRAYLENGTH) {
        const RoundValue array = source(src1_cattr(c));
        const bool stays = array.kind == RoundValue::SUM && array.local >= 0 && !round.changed[array.local];
        return stays ? RoundValue{RoundValue::LENGTH, array.local} : UNKNOWN;
    }
    if (Get_OPC(c) == OPC_AALOAD || (Get_OPC(c) == OPC_IALOAD && Get_TYPE(c) == IALOAD_OP_I))
        return steady_value(round, c, source(src1_cattr(c)), source(src2_cattr(c)));
    if (Get_OPC(c) != OPC_IOP2 || (Get_SUBOP(c) != OP_ADD && Get_SUBOP(c) != OP_SUB))
        return range_of(values, c);
    return add_values(round, source(src1_cattr(c)), source(src2_cattr(c)), Get_SUBOP(c) == OP_ADD ? 1 : -1);
}

void follow(Round &round, RoundValue *values, const cattr *c) {
    const LocalWords written = words_of(dest_cattr(c));
    if (written.n == 0) return;
    const QuadType type = Get_type_dunit(dest_cattr(c));
    const RoundValue result =
        type == QTYPE_INT || type == QTYPE_OBJECT ? result_of(round, values, c) : UNKNOWN;
    std::fill(values + written.first, values + written.end(), UNKNOWN);
    values[written.first] = result;
}

// `if (a[i] > a[best]) best = i;`
RoundValue either(const RoundValue &a, const RoundValue &b) {
    RoundValue both{RoundValue::EITHER};
    for (const RoundValue *value : {&a, &b}) {
        const bool is_plain =
            value->kind == RoundValue::SUM && value->local >= 0 && value->low == 0 && value->high == 0;
        if (!is_plain && value->kind != RoundValue::EITHER) return UNKNOWN;
        for (int16_t term : {int16_t(value->local + 1), value->terms[0], value->terms[1]}) {
            if (term == 0 || term == both.terms[0] || term == both.terms[1]) continue;
            if (both.terms[1]) return UNKNOWN;
            both.terms[both.terms[0] != 0] = term;
        }
    }
    std::sort(both.terms, both.terms + 2, std::greater<>());
    return both;
}

void meet(RoundValue &value, const RoundValue &other) {
    if (value.kind == RoundValue::NOT_REACHED)
        value = other;
    else if (value.kind == RoundValue::SUM && other.kind == RoundValue::SUM && value.local == other.local)
        value = sum(value.local, std::min(value.low, other.low), std::max(value.high, other.high));
    else if (value.kind == RoundValue::MIXED && other.kind == RoundValue::MIXED &&
             std::equal(std::begin(value.terms), std::end(value.terms), other.terms)) {
        value.low = std::min(value.low, other.low);
        value.high = std::max(value.high, other.high);
    } else if (!(value == other)) {
        value = either(value, other);
    }
}

// ================ Before the loop

// A local that holds something new is a name for it. What was named after it before has no name any more.
void rename(Round &round, int local) {
    const auto names = [local](const RoundValue &value) {
        return value.local == local || std::any_of(std::begin(value.terms), std::end(value.terms),
                                                   [local](int term) { return std::abs(term) == local + 1; });
    };
    for (int i = 0; i < round.minfo->nlocals; ++i)
        if (names(round.start[i])) round.start[i] = UNKNOWN;
    round.n_gates = std::remove_if(round.gates, round.gates + round.n_gates,
                                   [&](const Gate &gate) { return names(gate.less) || names(gate.more); }) -
                    round.gates;
    round.start[local] = sum(local, 0, 0);
}

void note_gate(Round &round, const bbattribute *bb, int to) {
    const cattr *branch = branch_of(bb);
    if (!branch || bb->n_fwd_entry != 2 || (Get_OPC(branch) != OPC_ICMP1 && Get_OPC(branch) != OPC_ICMP2))
        return;
    const int kind = bb->fwd_entry[1] == to ? Get_COMPARE(branch) : opposite(Get_COMPARE(branch));
    const RoundValue a = value_of(round.start, branch, src1_cattr(branch));
    const RoundValue b =
        Get_OPC(branch) == OPC_ICMP1 ? constant(0) : value_of(round.start, branch, src2_cattr(branch));
    if (kind == JMP_LT || kind == JMP_LE) round.gates[round.n_gates++] = {a, b, kind == JMP_LT};
    if (kind == JMP_GT || kind == JMP_GE) round.gates[round.n_gates++] = {b, a, kind == JMP_GT};
}

// Followed along the blocks that cannot but lead to it, from what the locals held before these. The way
// from block 0, which is not counted, leads to a block that nothing jumps to (bytecode/traverse.cpp).
void find_start(Round &round) {
    constexpr int MOST_BLOCKS = 8;
    methodinformation *minfo = round.minfo;
    for (int i = 0; i < minfo->nlocals; ++i) round.start[i] = sum(i, 0, 0);
    round.gates = wmem_new<Gate>(minfo->wsid_local, MOST_BLOCKS);
    const bbattribute *chain[MOST_BLOCKS + 1];
    int n = 0;
    const int entry = round.level->ent;
    for (int to = entry; n < MOST_BLOCKS;) {
        const bbattribute *from = nullptr;
        int n_edges = 0;
        for (const bbattribute *bb : reachable_blocks(minfo)) {
            if (to == entry && round.holds[bb->bb_id]) continue;
            const int edges = std::count(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, to);
            if (edges) from = bb, n_edges += edges;
        }
        const uint32_t has_other_ways = BBATTR_HANDLER_ENTRY | BBATTR_JSR_ENTRY;
        const bbattribute *bb = minfo->bb_table[to];
        if (n_edges != 1 || std::find(chain, chain + n, from) != chain + n || bb->attr & has_other_ways ||
            bb->attr2 & BBATTR2_JSR_RETURN)
            break;
        chain[n++] = from;
        to = from->bb_id;
    }
    while (n-- > 0) {
        for (const cattr *c : operations(chain[n])) {
            follow(round, round.start, c);
            const LocalWords written = words_of(dest_cattr(c));
            if (written.n == 1 && round.start[written.first] == UNKNOWN) rename(round, written.first);
        }
        note_gate(round, chain[n], n > 0 ? chain[n - 1]->bb_id : entry);
    }
    std::copy_n(round.start, minfo->nlocals, round.before);
}

// ================ In the loop

// What must hold to get to a side of the branch.
int condition_of(const cattr *branch, int side) {
    return side ? Get_COMPARE(branch) : opposite(Get_COMPARE(branch));
}

int mirrored(int kind) {
    constexpr int pairs[][2] = {{JMP_LT, JMP_GT}, {JMP_LE, JMP_GE}};
    for (const auto &[a, b] : pairs) {
        if (kind == a) return b;
        if (kind == b) return a;
    }
    return kind;
}

}  // namespace

bool is_in_each_round(const Round &round, const bbattribute *bb) {
    for (const bblist *from = round.level->pre_entry; from; from = from->next)
        if (round.holds[from->bb->bb_id] && !round.dominated->dominates(bb->bb_id, from->bb->bb_id))
            return false;
    return true;
}

namespace {

void note_exit_test(Round &round, const bbattribute *bb, const RoundValue *values) {
    const cattr *branch = branch_of(bb);
    if (!branch || bb->n_fwd_entry != 2 || (Get_OPC(branch) != OPC_ICMP1 && Get_OPC(branch) != OPC_ICMP2))
        return;
    const bool falls_back = round.holds[bb->fwd_entry[0]], jumps_back = round.holds[bb->fwd_entry[1]];
    if (falls_back == jumps_back || !is_in_each_round(round, bb)) return;
    const int kind = condition_of(branch, jumps_back);
    const RoundValue a = value_of(values, branch, src1_cattr(branch));
    const RoundValue b =
        Get_OPC(branch) == OPC_ICMP1 ? constant(0) : value_of(values, branch, src2_cattr(branch));
    const bool throws = throwing_side(round.minfo, bb) >= 0;
    if (!round.is_invariant(a)) round.tests[round.n_tests++] = {bb, a, b, kind, throws};
    if (!round.is_invariant(b)) round.tests[round.n_tests++] = {bb, b, a, mirrored(kind), throws};
}

// What passes `value >= 0` is an index of anything that is long enough.
void note_throwing_branch(Round &round, const bbattribute *bb, const RoundValue *values) {
    const int side = throwing_side(round.minfo, bb);
    if (side < 0 || !round.holds[bb->fwd_entry[1 - side]]) return;
    cattr *branch = branch_of(bb);
    const int kind = condition_of(branch, 1 - side);
    const RoundValue a = value_of(values, branch, src1_cattr(branch));
    const RoundValue b =
        Get_OPC(branch) == OPC_ICMP1 ? constant(0) : value_of(values, branch, src2_cattr(branch));
    const RoundValue any_length{RoundValue::SUM, RoundValue::NO_LOCAL, INT32_MAX, INT32_MAX};
    if (kind == JMP_LT) round.checks[round.n_checks++] = {branch, bb, a, b, false};
    if (kind == JMP_GT) round.checks[round.n_checks++] = {branch, bb, b, a, false};
    if (kind == JMP_GE && b == constant(0))
        round.checks[round.n_checks++] = {branch, bb, a, any_length, false};
}

void walk_block(Round &round, const bbattribute *bb, RoundValue *values) {
    const bool is_own = bb->nest_level == round.level->level;  // inner loops ask for what their checks need
    for (cattr *c : operations(bb)) {
        if (is_own && Get_OPC(c) == OPC_SIZECHECK)
            round.checks[round.n_checks++] = {c, bb, value_of(values, c, src1_cattr(c)),
                                              value_of(values, c, src2_cattr(c)), false};
        follow(round, values, c);
    }
    if (is_own) note_throwing_branch(round, bb, values);
    note_exit_test(round, bb, values);
}

// A way back of an inner loop.
bool leads_back(const Round &round, const bbattribute *from, int to) {
    for (int i = 0; i < round.level->level; ++i)
        if (to == round.loop->inner[i]->ent) return from->nest_level <= i;
    return false;
}

void enter_inner_loop(Round &round, const bbattribute *bb, RoundValue *values) {
    for (int i = 0; i < round.level->level; ++i) {
        const loopattribute *inner = round.loop->inner[i];
        if (inner->ent != bb->bb_id) continue;
        if (i + 1 == round.level->level) std::copy_n(values, round.minfo->nlocals, round.inside);
        for (const bbattribute *changing : std::span(inner->bb_table, inner->n_bb))
            for (const cattr *c : operations(changing)) {
                const LocalWords written = words_of(dest_cattr(c));
                std::fill(values + written.first, values + written.end(), UNKNOWN);
            }
    }
}

// False: some block is met more than once in a round.
bool follow_round(Round &round, const int32_t *place, const int32_t *ways_in) {
    methodinformation *minfo = round.minfo;
    wpc *pool = minfo->wsid_local;
    const int n_blocks = round.level->n_bb, n_locals = minfo->nlocals, entry = round.level->ent;
    // By block: as it begins and, once it has been followed, as it ends.
    auto *values = wmem_new<RoundValue>(pool, n_blocks * n_locals + 1);
    auto *work = wmem_new<int32_t>(pool, n_blocks), *ways_left = wmem_new<int32_t>(pool, minfo->n_bb);
    std::copy_n(ways_in, minfo->n_bb, ways_left);
    std::copy_n(round.begin, n_locals, values + place[entry] * n_locals);
    std::fill_n(round.end, n_locals, RoundValue{});
    round.n_checks = round.n_tests = round.n_steady = 0;
    int n_work = 0, n_followed = 0;
    work[n_work++] = entry;
    while (n_work > 0) {
        const bbattribute *bb = minfo->bb_table[work[--n_work]];
        RoundValue *here = values + place[bb->bb_id] * n_locals;
        enter_inner_loop(round, bb, here);
        walk_block(round, bb, here);
        ++n_followed;
        for (int k = 0; k < bb->n_fwd_entry; ++k) {
            const int to = bb->fwd_entry[k];
            if (!round.holds[to] || leads_back(round, bb, to)) continue;
            RoundValue *there = to == entry ? round.end : values + place[to] * n_locals;
            for (int i = 0; i < n_locals; ++i) meet(there[i], here[i]);
            if (to != entry && --ways_left[to] == 0) work[n_work++] = to;
        }
    }
    const ExitTest *throwing = std::stable_partition(round.tests, round.tests + round.n_tests,
                                                     [](const ExitTest &test) { return !test.throws; });
    round.n_plain_tests = throwing - round.tests;
    return n_followed == n_blocks;
}

bool is_exact(const RoundValue &value) { return value.kind == RoundValue::SUM && value.low == value.high; }

// A local that is a counter and a constant, when the loop begins and after each round: `a[i + 1]` of one
// round may be `a[i]` of the next.
bool find_followers(Round &round) {
    bool found = false;
    for (int i = 0; i < round.minfo->nlocals; ++i) {
        const RoundValue &end = round.end[i], &start = round.start[i];
        if (!round.changed[i] || !is_exact(end) || end.local == i || end.local < 0 || !is_exact(start))
            continue;
        const RoundValue &counter_end = round.end[end.local], &counter_start = round.start[end.local];
        if (!is_exact(counter_end) || counter_end.local != end.local || !is_exact(counter_start) ||
            counter_start.local != start.local || start.low - counter_start.low != end.low - counter_end.low)
            continue;
        round.begin[i] = sum(end.local, end.low - counter_end.low, end.low - counter_end.low);
        found = true;
    }
    return found;
}

}  // namespace

int throwing_side(const methodinformation *minfo, const bbattribute *bb) {
    const cattr *branch = branch_of(bb);
    if (!branch || bb->n_fwd_entry != 2 || (Get_OPC(branch) != OPC_ICMP1 && Get_OPC(branch) != OPC_ICMP2))
        return -1;
    for (int side = 0; side < 2; ++side) {
        const bbattribute *to = minfo->bb_table[bb->fwd_entry[side]];
        if (to->n_code > 0 && Is_athrow_cattr(last_code_bbattr(to))) return side;
    }
    return -1;
}

bool analyse_round(Round &round) {
    methodinformation *minfo = round.minfo;
    wpc *pool = minfo->wsid_local;
    const int n_blocks = round.level->n_bb, n_locals = minfo->nlocals;
    if (n_blocks * n_locals > MOST_VALUES) return false;
    round.n_blocks = minfo->n_bb - 1;
    round.holds = wmem_new<uint8_t>(pool, minfo->n_bb);
    round.changed = wmem_new<uint8_t>(pool, n_locals + MOST_STEADY);
    auto *ways_in = wmem_new<int32_t>(pool, minfo->n_bb);  // not followed yet
    auto *place = wmem_new<int32_t>(pool, minfo->n_bb);
    int n_operations = 0;
    for (int i = 0; i < n_blocks; ++i) {
        const bbattribute *bb = round.level->bb_table[i];
        round.holds[bb->bb_id] = 1;
        place[bb->bb_id] = i;
        n_operations += bb->n_code;
        for (int k = 0; k < bb->n_fwd_entry; ++k)
            ways_in[bb->fwd_entry[k]] += !leads_back(round, bb, bb->fwd_entry[k]);
        for (const cattr *c : operations(bb)) {
            const LocalWords written = words_of(dest_cattr(c));
            std::fill(round.changed + written.first, round.changed + written.end(), 1);
        }
    }
    round.checks = wmem_new<SizeCheck>(pool, n_operations + 1);
    round.tests = wmem_new<ExitTest>(pool, 2 * n_blocks);
    round.start = wmem_new<RoundValue>(pool, n_locals + MOST_STEADY);
    round.before = wmem_new<RoundValue>(pool, n_locals + MOST_STEADY);
    round.end = wmem_new<RoundValue>(pool, n_locals + MOST_STEADY);
    round.inside = wmem_new<RoundValue>(pool, n_locals);
    round.first_steady = n_locals;
    find_start(round);
    find_steady_loads(round);

    round.begin = wmem_new<RoundValue>(pool, n_locals + 1);
    for (int i = 0; i < n_locals; ++i) round.begin[i] = sum(i, 0, 0);
    if (!follow_round(round, place, ways_in)) return false;
    if (find_followers(round)) follow_round(round, place, ways_in);
    for (int i = 0; i < n_locals + MOST_STEADY; ++i)
        if (!round.start[i].is_constant()) round.start[i] = UNKNOWN;
    return true;
}

// What it is by the names of what locals held earlier.
static RoundValue value_before(const Round &round, const RoundValue &value) {
    if (value.local == RoundValue::NO_LOCAL) return value;
    const RoundValue &before = round.before[value.local];
    if (value.kind == RoundValue::SUM && value.low == 0 && value.high == 0) return before;
    const bool is_array = before.kind == RoundValue::SUM && before.low == 0 && before.high == 0;
    if (value.kind == RoundValue::LENGTH && is_array) return {RoundValue::LENGTH, before.local};
    return UNKNOWN;
}

bool is_gated(const Round &round, const RoundValue &value, int64_t offset, const RoundValue &limit) {
    const RoundValue less = value_before(round, value), more = value_before(round, limit);
    if (less.kind <= RoundValue::UNKNOWN || more.kind <= RoundValue::UNKNOWN) return false;
    // By how much the first is more; sums that differ may have wrapped.
    const auto excess = [](const RoundValue &a, const RoundValue &b, int64_t *by) {
        if (a.is_constant() && b.is_constant()) return *by = int64_t{a.low} - b.low, true;
        return *by = 0, a == b && a.low == a.high && a.kind != RoundValue::EITHER;
    };
    return std::any_of(round.gates, round.gates + round.n_gates, [&](const Gate &gate) {
        int64_t less_by, more_by;
        return excess(less, gate.less, &less_by) && excess(more, gate.more, &more_by) &&
               offset + less_by + 1 <= gate.distance + more_by;
    });
}

// A limit that is a sum itself may have wrapped.
bool is_fixed_limit(const Round &round, const RoundValue &limit) {
    return round.is_invariant(limit) && (limit.is_constant() || (limit.low == 0 && limit.high == 0));
}

// The other end of `while (i < j)`: it never goes away from the counter.
static bool comes_closer(const Round &round, const RoundValue &limit, bool grows) {
    if (limit.kind != RoundValue::SUM || limit.local < 0 || !round.changed[limit.local]) return false;
    const RoundValue &end = round.end[limit.local];
    if (end.kind != RoundValue::SUM || end.local != limit.local) return false;
    return grows ? end.high <= 0 && limit.high <= 0 : end.low >= 0 && limit.low >= 0;
}

Counter find_counter(const Round &round, int local) {
    const RoundValue &end = round.end[local];
    Counter counter;
    if (end.kind != RoundValue::SUM || end.local != local) return counter;
    counter.low = end.low;
    counter.high = end.high;
    if (end.low < 0 && end.high > 0) return counter;
    for (int i = 0; i < round.n_tests; ++i) {
        const ExitTest &test = round.tests[i];
        const bool fits = counter.grows() ? test.kind == JMP_LT || test.kind == JMP_LE
                                          : test.kind == JMP_GT || test.kind == JMP_GE;
        if (fits && test.compared.kind == RoundValue::SUM && test.compared.local == local &&
            (is_fixed_limit(round, test.limit) || comes_closer(round, test.limit, counter.grows()))) {
            counter.test = &test;
            return counter;
        }
    }
    return counter;
}
