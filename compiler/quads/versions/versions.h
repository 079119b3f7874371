// Loops without bounds checks: a loop over arrays, or a nest of them, exists twice: as a fast one whose
// indexes have been tested before it began, and as it was.
//
//     before:  -> round -> round          after:  -> tests -> fast round -> fast round
//                                                      \---> round -> round
//
//   versioning.cpp   which loops
//   copies.cpp       the second copy; loops that leave for it where they would call
//   rounds.cpp       what locals hold in the course of a round; counters and what bounds them
//   demands.cpp      what must hold when the loop begins, and the tests for it
//   spans.cpp        ... for an index made of several locals
//   fills.cpp        fast copies that fill an array become one operation
//   nests.cpp        what inner loops would test again and again is tested before the outer ones
//   groups.cpp       small loops go on in groups of rounds, with one test for each
//   final_values.cpp what they only count is computed before them
//   counting.cpp     loops that do nothing else go
//   steady.cpp       elements that stay the same are loaded before them
//
// A check goes when the tests have proved the very comparison that it makes, for all rounds. An array counts
// only as long as a local holds it that the loop leaves alone, so no other thread can exchange it.
#pragma once

#include <algorithm>

#include "quads/quads.h"
#include "graph/graph.h"

// ---- copies.cpp

// Copies all blocks of a level, then those from a number on. Gives that of the first copy; the others follow
// in the same order.
int copy_as_rare_path(methodinformation *minfo, const loopattribute *level, int first_new);

// ---- versioning.cpp

// The i-th level is small enough, and no rare path itself.
bool is_versionable(const loopinformation *loop, int i);

// ---- rounds.cpp

// The side on which the block's branch leads to nothing but a throw, -1: none.
int throwing_side(const methodinformation *minfo, const bbattribute *bb);

// What an operand holds: a local and an offset, the length of an array in a local that the loop leaves alone,
// several locals, added or subtracted, and an offset, or one of two locals. Offsets are exact, not wrapped to
// 32 bits.
struct RoundValue {
    enum Kind : uint8_t { NOT_REACHED, UNKNOWN, SUM, LENGTH, MIXED, EITHER } kind = NOT_REACHED;
    int32_t local = NO_LOCAL;   // whose value, as it was when the round began, or whose length
    int32_t low = 0, high = 0;  // what has been added to it since, at least and at most
    static constexpr int MOST_TERMS = 3;
    // MIXED: local + 1, negative if it is subtracted; in falling order. EITHER: two of them
    int16_t terms[MOST_TERMS] = {};
    static constexpr int NO_LOCAL = -1;
    bool operator==(const RoundValue &) const = default;
    bool is_constant() const { return kind == SUM && local == NO_LOCAL && low == high; }
};

// A bounds check, or a branch that only leaves the loop to throw: `if (i >= n) throw new ...`.
struct SizeCheck {
    cattr *operation;
    const bbattribute *bb;
    RoundValue index, length;
    bool is_proved;
};

// A branch that leaves the loop unless `compared` and `limit` compare as `kind` says.
struct ExitTest {
    const bbattribute *bb;
    RoundValue compared, limit;
    int kind;
    bool throws;
};

// An element that is the same in all rounds, and an operation that reads it: `load` is its place, or -1.
struct SteadyLoad {
    cattr model;  // a copy: the loop itself reads the local in its place
    RoundValue array, index;
};
struct SteadyRead {
    cattr *operation;
    int load;
};
constexpr int MOST_STEADY = 8;

// A branch that every way to the loop has passed, and not on its other side.
struct Gate {
    RoundValue less, more;
    int distance;  // at least, between them
};

struct Round {
    methodinformation *minfo;
    const loopinformation *loop;
    const loopattribute *level;  // what a level inside changes is unknown from its first block on
    const dominators *dominated;
    int n_blocks;        // of the method, when the analysis began
    uint8_t *holds;      // by block: it belongs to the loop
    uint8_t *changed;    // by local: some operation of the loop writes it
    RoundValue *before;  // by local: when the loop begins, by what locals held some blocks earlier
    Gate *gates;         // by the same
    int n_gates;
    RoundValue *start;   // by local: when the loop begins, as far as it is a constant
    RoundValue *begin;   // ... when a round begins: itself, or what it has in common with a counter
    RoundValue *end;     // ... when a round ends that another one follows
    RoundValue *inside;  // ... when the next level inside begins
    SizeCheck *checks;
    int n_checks;
    ExitTest *tests;  // those that throw come last
    int n_tests, n_plain_tests;
    SteadyLoad *steady;  // the i-th is at hand in local `first_steady` + i, if the tests load it
    int n_steady, first_steady;
    SteadyRead *reads;
    int n_reads;

    bool is_invariant(const RoundValue &value) const {
        if (value.kind == RoundValue::LENGTH) return true;
        return value.kind == RoundValue::SUM &&
               (value.local == RoundValue::NO_LOCAL || !changed[value.local]);
    }
};

// Whoever goes round has passed the block.
bool is_in_each_round(const Round &round, const bbattribute *bb);

// Follows one round from block to block. False: its blocks have other ways back, or it is too large.
bool analyse_round(Round &round);

// A local that only grows, or only shrinks, from round to round, and the test that ends it.
struct Counter {
    const ExitTest *test = nullptr;  // null: there is none
    int32_t low, high;               // what a round adds
    bool grows() const { return low >= 0; }
};
Counter find_counter(const Round &round, int local);
// A gate says that the value, with the offset added, is below the limit when the loop begins.
bool is_gated(const Round &round, const RoundValue &value, int64_t offset, const RoundValue &limit);
bool is_fixed_limit(const Round &round, const RoundValue &limit);

// ---- demands.cpp

// A value that lies, with the offset added, in a range.
struct Demand {
    enum Kind : uint8_t { NOT_NEGATIVE, BELOW_LENGTH } kind;
    RoundValue base;        // a local or the length of an array; CONSTANT_BASE: the offset alone
    int64_t offset;         // the hardest of all that were asked for
    RoundValue length;      // BELOW_LENGTH: a local, a constant, or that of an array
    bool is_known = false;  // tested before a loop around this one
    bool operator==(const Demand &) const = default;
};
constexpr RoundValue CONSTANT_BASE{RoundValue::SUM};

// The indexes of one check, or of several that differ by constants. They move no faster than a counter.
struct Span {
    RoundValue first;                     // of the first round, `low` to `high`
    RoundValue length;                    // of the array
    int counter;                          // NO_LOCAL: the index is the same in all rounds
    RoundValue limit = {};                // of the counter, a constant one is part of `further`
    int further = 0;                      // how far beyond its limit the counter gets; negative: less far
    bool shrinks = false, falls = false;  // the counter, the index
    bool operator==(const Span &) const = default;
};

// A local that the loop does nothing with but add the same in each round: a constant, or that many times
// another local.
struct Sum {
    int local, in_a_round = 0, added = RoundValue::NO_LOCAL;
};

constexpr int MOST_DEMANDS = 24, MOST_SPANS = 4, MOST_SUMS = 2;
struct Demands {
    const Round *round;
    int n = 0;
    Demand list[MOST_DEMANDS];
    int n_spans = 0;
    Span spans[MOST_SPANS];
    int n_sums = 0;
    Sum sums[MOST_SUMS];  // done where there are tests anyway, or none are needed
    int n_steady = 0;
    struct {
        int load, after;  // as many demands make it safe; others may need its value
    } steady[MOST_STEADY];
    bool loads(int load) const {
        return std::any_of(steady, steady + n_steady, [load](const auto &s) { return s.load == load; });
    }
    bool is_empty() const { return n + n_spans + n_steady + n_sums == 0; }
};

// Something that is known when the loop begins.
struct Bound {
    RoundValue base;
    int64_t offset;
};
Bound start_of(const Round &round, int local);
Bound base_of(const Round &round, const RoundValue &value);  // of what does not change, but for its offset

// Each adds a demand. False: it can't be met, or there are too many.
bool not_negative(Demands &demands, const Bound &bound, int64_t added);
bool below(Demands &demands, const Bound &bound, int64_t added, const RoundValue &length);
bool stays_an_int(Demands &demands, const Bound &bound, int64_t added);
bool is_moderate(Demands &demands, const Bound &bound);  // not negative, and far from the largest int

// Adds what proves the check in every round. False, and nothing added: nothing can.
bool demand_check(const Round &round, const SizeCheck &check, Demands &demands);
// The same, for an index of one local. `index.low` and `index.high` may stand for different offsets.
bool demand_index(const Round &round, const SizeCheck &check, Demands &demands);
// Writes the tests, each of which leads to block `otherwise` when it fails, the last one to the loop's entry.
// `all`: also what is known. Gives the number of the first block, or the entry's when nothing remains.
int write_tests(const Round &round, const Demands &demands, int otherwise, bool all);

// ---- fills.cpp
struct Fill {
    cattr *store = nullptr;  // null: the loop does something else
    int counter = -1;
    RoundValue limit;
};
// Needs checks that are proved. The loop must not be entered with the counter at its limit.
Fill find_fill(const Round &round);
void write_fill(const Round &round, const Fill &fill);

// ---- steady.cpp
void find_steady_loads(Round &round);
// What the load gives; UNKNOWN: not the same in all rounds.
RoundValue steady_value(Round &round, const cattr *c, const RoundValue &array, const RoundValue &index);
bool use_steady(Demands &demands, int local);  // if it is one: it must be loaded
void keep_steady_loads(const Round &round, Demands &demands);
void read_steady_locals(const Round &round, const Demands &demands);

// ---- spans.cpp
bool demand_span(const Round &round, const SizeCheck &check, Demands &demands);

// Writes tests before a loop, block by block.
struct TestWriter {
    const Round &round;
    int otherwise;  // where a test leads that fails
    const bbattribute *like;
    int first = 0;                           // the first block
    cattr *code[16 + 3 * MOST_STEADY] = {};  // of the next block
    int n = 0;
    RoundValue loaded[2 * (MOST_DEMANDS + MOST_SPANS)] = {};  // lengths
    int locals[2 * (MOST_DEMANDS + MOST_SPANS)] = {};         // ... and where they are
    int n_loaded = 0;

    // What is computed goes to a new local.
    // `value`: a local, a constant, or the length of an array, which is not null then.
    int local_of(const RoundValue &value);
    int add(int a, int b, SubOp operation);
    int add(int a, int64_t constant);
    int divide(int a, int constant);
    void add_to(int local, int added, int times);
    void copy(int to, int from);
    void load(int steady);
    void test(int local, int failing, int64_t limit);
    void compare(int a, int failing, int b);
    void end_block();  // without a test

  private:
    cattr *make(Opcode opcode);
    int write(cattr *c) const;
    void end_block(cattr *branch, int failing);
};
void test_span(TestWriter &w, const Span &span);

// ---- nests.cpp
// Marks those of the demands that hold each time that the level inside begins. Gives their number.
int demand_inside(Round around, const Round &inside, Demands &asked, Demands &demands);

// ---- groups.cpp
struct RoundGroup {
    const ExitTest *test = nullptr;  // null: the loop stays as it is
    int counter = RoundValue::NO_LOCAL, step = 0, step_local = RoundValue::NO_LOCAL;
};
bool may_go_in_groups(const loopattribute *level);  // at a glance
RoundGroup find_group(const Round &round);
// Once everything else is done to the loop. Gives the block in which it begins from now on.
int write_group(const Round &round, const RoundGroup &group);

// ---- final_values.cpp
bool counts_rounds(const Round &round);  // one test ends the loop, and the last round with it
bool find_addend(const Round &round, Sum &sum);
void find_sums(const Round &round, Demands &demands);
void write_sums(TestWriter &w, const Demands &demands);
