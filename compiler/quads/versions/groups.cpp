// Small loops go on in groups of rounds, as long as there are enough of them.
//
//     for (; i < n - 3; i += 4) { round; round; round; round; }
//     for (; i < n; i++) round;
//
// What ends a loop is the test of its counter. The gate before the group, and the group's own last test, look
// as far ahead as the tests that the group leaves out; other ways out of a round stay in each copy. A counter
// that is but an index moves once for all rounds.

#include <algorithm>
#include <span>

#include "ir/block_numbers.h"
#include "ir/compares.h"
#include "ir/effects.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/versions/versions.h"

namespace {

constexpr int NO_LOCAL = RoundValue::NO_LOCAL;
constexpr int MOST_OPERATIONS = 24, MOST_BLOCKS = 4;  // of a round
constexpr int ROUNDS = 4, LEAST_ROUNDS = 12;          // of a group, of a loop that is worth it
constexpr int LARGEST_STEP = 1 << 29;                 // a group goes no farther than an int

// The only block from which another round begins.
const bbattribute *last_block(const Round &round) {
    const bbattribute *last = nullptr;
    for (const bblist *node = round.level->pre_entry; node; node = node->next) {
        if (!round.holds[node->bb->bb_id]) continue;
        if (last && last != node->bb) return nullptr;
        last = node->bb;
    }
    return last;
}

// Few operations, few of which might leave it.
bool is_small(const Round &round) {
    int n = 0;
    for (const bbattribute *bb : std::span(round.level->bb_table, round.level->n_bb))
        for (const cattr *c : operations(bb)) {
            if (Is_call_cattr(c)) return false;
            n += Get_OPC(c) != OPC_NULLCHECK && Get_OPC(c) != OPC_SIZECHECK && Get_OPC(c) != OPC_ARRAYLENGTH;
        }
    const auto stays = [](const SizeCheck &check) { return !check.is_proved; };
    return n <= MOST_OPERATIONS &&
           round.level->n_bb + std::count_if(round.checks, round.checks + round.n_checks, stays) <=
               MOST_BLOCKS;
}

bool has_few_rounds(const Round &round, const RoundGroup &group) {
    const RoundValue &start = round.start[group.counter], &limit = group.test->limit;
    const int64_t way = int64_t{limit.low} - start.low;
    return start.is_constant() && limit.is_constant() && group.step_local == NO_LOCAL &&
           (group.step > 0 ? way : -way) < LEAST_ROUNDS * std::abs(int64_t{group.step});
}

// A limit that is found anew in an outer loop is often small, and the gate is passed each time.
bool stays_in_outer_loops(const Round &round, const RoundValue &limit) {
    if (limit.local == NO_LOCAL) return true;
    if (limit.local >= round.first_steady) return false;
    for (const bbattribute *bb : reachable_blocks(round.minfo)) {
        if (!Is_inloop_bbattr(bb)) continue;
        for (const cattr *c : operations(bb))
            if (words_of(dest_cattr(c)).has(limit.local)) return false;
    }
    return true;
}

bool grows(const ExitTest &test) { return test.kind == JMP_LT || test.kind == JMP_LE; }

// How the counter moves; false: in no simple way.
bool find_step(const Round &round, RoundGroup &group) {
    const RoundValue &next = group.test->compared;
    if (next.kind == RoundValue::SUM && next.local >= 0 && next.low == next.high && next.low != 0) {
        group.counter = next.local;
        group.step = next.low;
        return grows(*group.test) == (next.low > 0) && std::abs(next.low) < LARGEST_STEP / 4 &&
               round.end[next.local] == next;
    }
    if (next.kind != RoundValue::MIXED || next.low != 0 || next.high != 0 || next.terms[2] ||
        next.terms[1] <= 0)
        return false;
    const bool second = round.changed[next.terms[1] - 1];
    group.counter = next.terms[second] - 1;
    group.step_local = next.terms[!second] - 1;
    return grows(*group.test) && group.step_local < round.first_steady && !round.changed[group.step_local] &&
           round.end[group.counter] == next;
}

}  // namespace

bool may_go_in_groups(const loopattribute *level) {
    int n = 0;
    for (const bbattribute *bb : std::span(level->bb_table, level->n_bb)) n += bb->n_code;
    return level->n_bb <= MOST_BLOCKS && n <= 2 * MOST_OPERATIONS;
}

// A last branch that throws serves no group: as a check it may go from the loop.
RoundGroup find_group(const Round &round) {
    const bbattribute *last = last_block(round);
    const ExitTest *test = std::find_if(round.tests, round.tests + round.n_tests,
                                        [last](const ExitTest &t) { return t.bb == last && !t.throws; });
    RoundGroup group{test};
    if (!last || test == round.tests + round.n_tests || test->kind < JMP_LT || test->kind > JMP_GE ||
        !is_fixed_limit(round, test->limit) || !is_small(round) || !find_step(round, group) ||
        has_few_rounds(round, group) || !stays_in_outer_loops(round, test->limit))
        return {};
    return group;
}

// Leads to the loop itself where the rounds are too few for groups, and where the limit of the group's own
// last test might not be an int. Gives that limit.
static int write_gate(TestWriter &w, const RoundGroup &group, int limit) {
    constexpr int ENOUGH = 2 * ROUNDS;
    const RoundValue &known = group.test->limit, &start = w.round.start[group.counter];
    if (group.step_local != NO_LOCAL) {
        w.test(group.step_local, JMP_LE, 0);
        w.test(group.step_local, JMP_GE, LARGEST_STEP);
    }
    const bool has_constant_end =
        group.step_local == NO_LOCAL && (grows(*group.test) ? start.is_constant() : known.is_constant());
    if (has_constant_end && grows(*group.test) && !known.is_constant())
        w.test(limit, JMP_LE, start.low + ENOUGH * int64_t{group.step});
    else if (has_constant_end && !start.is_constant())
        w.test(group.counter, JMP_LE, known.low - ENOUGH * int64_t{group.step});
    else if (!known.is_constant() && !grows(*group.test))
        w.test(limit, JMP_GE, LARGEST_STEP);
    else if (!known.is_constant() && known.kind != RoundValue::LENGTH)
        w.test(limit, JMP_LT, 0);

    int farther = limit;
    if (group.step_local == NO_LOCAL)
        farther = w.add(limit, -(ROUNDS - 1) * int64_t{group.step});
    else
        for (int i = 1; i < ROUNDS; ++i) farther = w.add(farther, group.step_local, OP_SUB);
    if (has_constant_end)
        w.end_block();
    else
        w.compare(group.counter, opposite(group.test->kind), farther);
    return farther;
}

// The operation of a round that moves the counter, where all others read it before, and as an index; else
// null. It can only be a sum: the step is known.
static cattr *find_increment(const bbattribute *bb, int counter) {
    cattr *increment = nullptr;
    for (cattr *c : operations(bb)) {
        const bool moves = words_of(dest_cattr(c)).has(counter);
        bool fits = true;
        for_each_source(c, [&](const dunit *source) {
            if (words_of(source).has(counter)) fits &= !increment && (moves || source == element_index(c));
        });
        if (!fits) return nullptr;
        if (moves) increment = c;
    }
    return increment;
}

static cattr *make_sum(methodinformation *minfo, const cattr *neighbour, int from, int64_t constant, int to) {
    cattr *c = new_operation(minfo, neighbour, OPC_IOP2);
    c->index = constant > 0 ? OP_ADD : OP_SUB;
    read_local(c, from);
    read_int(c, std::abs(constant));
    write_local(c, to);
    return c;
}

// The rounds find their elements by what the counter was when the group began: `a[i + 2]` takes no more than
// `a[i]`. Of rounds with several blocks some may leave the group, and want the counter.
static void move_counter_once(const Round &round, const RoundGroup &group, const int *copies) {
    methodinformation *minfo = round.minfo;
    if (round.level->n_bb > 1 || group.step_local != NO_LOCAL) return;
    for (int i = 0; i < ROUNDS; ++i) {
        bbattribute *bb = minfo->bb_table[copies[i]];
        cattr *increment = find_increment(bb, group.counter);
        if (!increment) return;
        if (i == ROUNDS - 1)
            *increment =
                *make_sum(minfo, increment, group.counter, int64_t{ROUNDS} * group.step, group.counter);
        else
            remove_record(increment);
        if (i == 0) continue;
        const dunit index = new_local(minfo, QTYPE_INT);
        for (cattr *c : operations(bb))
            if (dunit *read = element_index(c);
                read && is_local_dunit(read) && data_dunit(read) == group.counter)
                *read = index;
        auto **code = wmem_new<cattr *>(minfo->wsid, bb->n_code + 1);
        code[0] = make_sum(minfo, bb->code[0], group.counter, int64_t{i} * group.step, data_dunit(&index));
        std::copy_n(bb->code, bb->n_code, code + 1);
        bb->code = code;
        ++bb->n_code;
    }
}

int write_group(const Round &round, const RoundGroup &group) {
    methodinformation *minfo = round.minfo;
    const loopattribute *level = round.level;
    const int n = level->n_bb, entry = level->ent;
    const bbattribute *last = group.test->bb;
    const int back = last->fwd_entry[1] == entry, exit = last->fwd_entry[!back];
    const int place = std::find(level->bb_table, level->bb_table + n, last) - level->bb_table;
    const int first = std::find(level->bb_table, level->bb_table + n, level->bwd_entry) - level->bb_table;

    TestWriter w{round, entry, level->bwd_entry};
    const int limit = w.local_of(group.test->limit);
    const int farther = write_gate(w, group, limit);
    const int gates = minfo->n_bb - 2;
    for (int bb = w.first; bb < gates; ++bb) minfo->bb_table[bb]->fwd_entry[0] = bb + 1;
    for (int i = 1; i < w.first; ++i)
        if (i >= round.n_blocks || (!round.holds[i] && !Is_unreach_bbattr(minfo->bb_table[i])))
            redirect_edges(minfo->bb_table[i], entry, w.first);

    auto *numbers = wmem_new<int32_t>(minfo->wsid_local, n);
    for (int i = 0; i < n; ++i) numbers[i] = level->bb_table[i]->bb_id;
    int copies[ROUNDS];
    for (int &copy : copies)
        copy = duplicate_blocks(minfo, {.from = minfo, .place = level->bwd_entry}, numbers, n);
    minfo->bb_table[gates]->fwd_entry[0] = copies[0] + first;
    for (int i = 0; i < ROUNDS - 1; ++i) {
        for (int k = 0; k < n; ++k)
            redirect_edges(minfo->bb_table[copies[i] + k], copies[i] + first, copies[i + 1] + first);
        keep_edge(minfo, minfo->bb_table[copies[i] + place], back);
    }

    // The group's last test, and the loop's own behind it.
    TestWriter after{round, exit, level->bwd_entry};
    after.compare(group.counter, opposite(group.test->kind), limit);
    bbattribute *end = minfo->bb_table[copies[ROUNDS - 1] + place];
    TestWriter again{round, after.first, level->bwd_entry};
    again.compare(group.counter, opposite(group.test->kind), farther);
    keep_edge(minfo, end, back);
    redirect_edges(end, copies[ROUNDS - 1] + first, again.first);
    move_counter_once(round, group, copies);
    minfo->bb_table[again.first]->fwd_entry[0] = copies[0] + first;
    add_cins_list(minfo, level->top_index, w.first, minfo->n_bb - 2, 1);
    return w.first;
}
