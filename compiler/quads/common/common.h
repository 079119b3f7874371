// Common values: what has been computed and still holds is not computed again.
//
//   commoning.cpp     one run over a method
//   expressions.cpp   which operations compute the same value, and what changes it
//   readings.cpp      what is made of a load needs the load, as others may write meanwhile
//   placement.cpp     where a value is at hand, and where computing it earlier spares a loop or a branch work
//   rewrite.cpp       first computations keep their value in a new local, later ones read it or go
//   endless.cpp       loops that wait for another thread keep their loads
//   null_checks.cpp   a null check whose access is gone becomes a test
//   texts.cpp         what a loop reads of a string stays in locals from the start
//
// Within a block a slot of the former operand stack stands for what it holds: a local, a constant, or the
// value of another expression. So `a[i - 1]` is one expression wherever it stands, and when it is at hand, so
// are the sum, the checks and the loads that lead to it: all of them go.
#pragma once

#include "ir/effects.h"
#include "ir/local_set.h"
#include "quads/elements.h"
#include "quads/operations.h"
#include "quads/quads.h"

// A bit for each expression of the run, from the lowest.
using ExprSet = uint64_t;
constexpr int MAX_EXPRS = 64;
constexpr ExprSet expr_bit(int i) { return ExprSet{1} << i; }

struct exprs {  // for (int i : exprs(set))
    explicit exprs(ExprSet set) : set(set) {}
    struct iterator {
        ExprSet left;
        int operator*() const { return __builtin_ctzll(left); }
        iterator &operator++() { return left &= left - 1, *this; }
        bool operator!=(const iterator &other) const { return left != other.left; }
    };
    iterator begin() const { return {set}; }
    iterator end() const { return {0}; }
    ExprSet set;
};

// What an operand stands for.
struct Value {
    enum Kind : uint8_t { UNKNOWN, LOCAL, CONSTANT, POOL_CONSTANT, EXPRESSION } kind = UNKNOWN;
    QuadType type = QTYPE_NONE;
    int32_t number = 0;  // local, int, address of the constant, position in `exprtable`
    bool operator==(const Value &) const = default;
    LocalWords words() const { return {number, kind == LOCAL ? 1 + IS_2WORD(type) : 0}; }
};

struct exprtable_entry {
    uint8_t opc;    // of the operation that computes it; a store counts as the load that would follow
    uint8_t subop;  // operator, kind of element
    QuadType type;
    Value src[2];
    const void *member;  // field
    const cattr *model;  // an operation that computes it, null when only stores were found
    int32_t weight;      // of all places: executions, roughly
    int16_t n_places;
    int16_t next;      // in its bucket
    int8_t depth;      // of expressions within expressions
    int8_t bit;        // in the sets, -1 when it is none of the run's
    bool limits;       // a loop over arrays ends by it
    bool stored;       // by one of the places: who loads it there waits for the store
    bool adjusted;     // one of them could change it where it lies
    bool may_be_null;  // one of the places loads it without a null check behind
    bool shared;       // at one of the places it is read several times; since readings.cpp, where it matters
    int32_t cache_local;  // the new local that keeps the value, -1 until somebody needs it
};

// Per block. A value is at hand when each way here has computed it and nothing has changed it since.
struct df_data {
    ExprSet n_comp;   // computed before anything changes it
    ExprSet x_comp;   // computed, and not changed afterwards
    ExprSet kill;     // changed
    ExprSet n_early;  // computed before anything above which it must not be moved
    ExprSet barred;   // there is such a thing
    ExprSet nd_safe,
        xd_safe;  // on every way from the block's entry, its exit, it is computed before such a thing
    ExprSet OPT;  // to be computed at the block's end
    ExprSet in_OPT, x_OPT;   // at hand at the block's entry, at its exit
    ExprSet n_need, x_need;  // its local is read from there on
};

enum CommonAction : uint8_t {
    ACTION_NONE,
    ACTION_USE,    // the value is at hand: read its local
    ACTION_DROP,   // nobody needs the operation
    ACTION_CACHE,  // keep the value in its local, too
};

constexpr int16_t NO_EXPR = -1;
constexpr int16_t found_local(int local) { return local < INT16_MAX ? -2 - local : NO_EXPR; }
constexpr int local_found(int16_t found) { return found < NO_EXPR ? -2 - found : -1; }

// The expressions whose value an operation changes.
struct Changes {
    ExprSet before;     // ... its own result is computed
    ExprSet by_result;  // when it writes that
};

struct Commoning {
    methodinformation *minfo;
    int n_order;
    const int32_t *order;     // of the blocks
    int first_slot, n_slots;  // locals that were slots of the operand stack
    uint8_t *crosses;         // by slot: some block reads what another one left there
    ArrayOrigins origins;

    exprtable_entry *exprtable;
    int n_entries, max_entries;
    bool keeps_stored_ints, keeps_stored_fp;  // in registers, where a load would wait for the store
    int16_t buckets[64];

    // ---- by operation: `first_op` of its block and its position
    int32_t *first_op;
    int16_t *found;  // its entry or NO_EXPR; of a NULLCHECK `found_local`, if it checks a method's local
    CommonAction *actions;
    Changes *changes;  // since placement.cpp

    // ---- by expression of the run
    int n_exprtable;
    exprtable_entry *chosen[MAX_EXPRS];
    ExprSet loads;         // come from memory, or something in them does
    ExprSet awaited;       // of these: another thread may change them, which a loop may wait for
    ExprSet movable;       // may be computed at the end of a block
    ExprSet dereferences;  // of the movable ones
    ExprSet checks;        // have no value
    ExprSet *uses_of;      // by local: what a change of it changes

    df_data *blocks;
    int n_new_locals;

    exprtable_entry *entry_at(int block, int position) const {
        const int entry = found[first_op[block] + position];
        return entry < 0 ? nullptr : exprtable + entry;
    }
};

// ---- expressions.cpp
// Whether two operations, or one in a loop, compute what is worth keeping. Most small methods have none.
bool has_prospects(const methodinformation *minfo);
// Finds the expressions and chooses those of the run. Gives their number.
int create_exprtable(Commoning &g);
Changes changes_of(const Commoning &g, const cattr *c);
ExprSet barred_by(const Commoning &g, const cattr *c, int checked_local);  // must not be moved above it
const dunit *stored_value(const cattr *store);
void print_exprtable_entry(const Commoning &g, const exprtable_entry &entry);
bool is_load(const exprtable_entry &e);
// A final field is written once. Where its reference is at hand it has passed a null check, so this is done.
bool is_settled(const exprtable_entry &e);

// ---- readings.cpp. By entry of the table; chosen ones become expressions of the run.
struct Choice {
    bool allowed, chosen;
};
void choose_loads_within(const Commoning &g, Choice *choices);
// Some loads are not allowed, or found no room.
void leave_those_without_loads(const Commoning &g, Choice *choices);
ExprSet with_all_made_of(const Commoning &g, ExprSet set);

// ---- placement.cpp
void solve_commoning_dataflow(Commoning &g);
void dump_commoning_dataflow(const Commoning &g);

// ---- rewrite.cpp
// Gives the number of operations that it replaced or dropped.
int rewrite_commoning(Commoning &g);

// ---- endless.cpp
// Nobody waits for another thread in the loop that begins here: it ends by what it counts, and looks at
// nothing else for long.
bool ends_by_itself(const methodinformation *minfo, const bbattribute *header);
int commoning_bb_weight(const methodinformation *minfo, const bbattribute *bb);  // 1, 10, 100 ...

// ---- null_checks.cpp
struct FlowT;
struct NotNull {
    int n_locals;
    const FlowT *flow;  // by block; null: the method is too large, and nothing is known
    bool at_entry(const bbattribute *bb, int local) const;
};
NotNull find_not_null(methodinformation *minfo, dfq_attr *dfq);
