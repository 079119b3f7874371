// Carries what is known along the edges, until it holds on all ways to each block.
//
// An edge that cannot be taken carries nothing. Handlers and subroutines are entered from anywhere, so they
// know nothing. Facts of a block only ever get weaker, so this ends; in loops, where they would weaken one by
// one, ranges grow in steps and elements are forgotten.
//
// A block outside loops is settled when its turn comes: its operations gain at once from what is known.

#include <cstdlib>
#include <span>

#include "ir/compares.h"
#include "ir/switches.h"
#include "memory/pool.h"
#include "graph/graph.h"
#include "values/facts.h"
#include "values/values.h"

namespace {

struct Flow {
    methodinformation *minfo;
    unsigned profits;  // PROFIT_: those that are wanted
    value_walk walk;
    known_facts side;     // what one side of a branch knows
    known_facts **entry;  // by block; null: not reached
    int *open;            // edges into the block over which weaker facts may still come
    uint8_t *visits;
    bool *waits;
    bool edges_went;
    int32_t steps[32];  // where a growing range stops next, rising
    int n_steps;
};

// ================ Where ways meet

int32_t next_above(const Flow &flow, int32_t value, int visits) {
    const int32_t *last = flow.steps + flow.n_steps, *step = std::lower_bound(flow.steps, last, value);
    if (visits < 8 && step != last) return *step;
    return visits < 12 && value < INT32_MAX ? INT32_MAX - 1 : INT32_MAX;
}

int32_t next_below(const Flow &flow, int32_t value, int visits) {
    const int32_t *step = std::upper_bound(flow.steps, flow.steps + flow.n_steps, value);
    return visits < 8 && step != flow.steps ? step[-1] : INT32_MIN;
}

bool join(const Flow &flow, int visits, known_value &known, const known_value &other) {
    known_value joined = common_value(known, other);
    if (joined == known) return false;
    if (visits > 3 && joined.range.low < known.range.low)
        joined.range.low = next_below(flow, joined.range.low, visits);
    if (visits > 3 && joined.range.high > known.range.high)
        joined.range.high = next_above(flow, joined.range.high, visits);
    known = joined;
    return true;
}

// Mostly nothing has changed.
inline bool weaken(const Flow &flow, int visits, known_value &known, const known_value &other) {
    return !(known == other) && join(flow, visits, known, other);
}

bool weaken(int visits, known_facts &known, const known_facts &other) {
    checked_elements *kept = known.checked;
    bool changed = false;
    for (checked_elements e : std::span(known.checked, known.n_checked)) {
        const checked_elements *end = other.checked + other.n_checked;
        const auto *same = std::find_if(other.checked, end, [&](const auto &o) { return o.is_same_pair(e); });
        const int low = same == end ? 1 : std::max(e.low, same->low),
                  high = same == end ? 0 : std::min(e.high, same->high);
        const bool may_be_negative = e.may_be_negative || (same != end && same->may_be_negative);
        const bool differs = low != e.low || high != e.high || may_be_negative != e.may_be_negative;
        changed |= differs;
        if (low > high || (differs && visits > 3)) continue;
        e.low = low;
        e.high = high;
        e.may_be_negative = may_be_negative;
        *kept++ = e;
    }
    known.n_checked = kept - known.checked;
    return changed;
}

// The words on top of the stack when the block ends, but for those that its branch takes.
int words_left(const value_walk &walk, const cattr *branch) {
    const int taken = branch ? words_popped(branch) : 0;
    return taken < 0 ? 0 : std::max(0, walk.depth - taken);
}

// Thousands may wait in each of thousands of blocks.
void keep_words(known_facts &known, const value_walk &walk, int n) {
    constexpr int MOST_WORDS = 16;
    known.n_words = std::min(n, MOST_WORDS);
    known.words = wmem_new<stack_word>(walk.minfo->wsid_local, known.n_words);
    const stack_word *top = walk.stack + n - known.n_words;
    for (int i = 0; i < known.n_words; ++i) {
        known.words[i] = top[i];
        known.words[i].value = walk.value_of(top[i]);
    }
}

// Those on top are the same on all ways.
bool weaken_words(const Flow &flow, int visits, known_facts &known, int n) {
    bool changed = false;
    if (known.n_words > n) {
        std::copy_n(known.words + known.n_words - n, n, known.words);
        known.n_words = n;
        changed = true;
    }
    const stack_word *others = flow.walk.stack + n - known.n_words;
    for (int i = 0; i < known.n_words; ++i) {
        stack_word &word = known.words[i];
        const stack_word &other = others[i];
        changed |= weaken(flow, visits, word.value, flow.walk.value_of(other));
        if (word.local >= 0 && (word.local != other.local || word.offset != other.offset)) {
            word.local = -1;
            changed = true;
        }
    }
    return changed;
}

// `words`: how many of the walk's words the block finds.
void reach(Flow &flow, int block, const known_facts &facts, int words) {
    if (block == flow.minfo->n_bb - 1) return;
    jit_assert(flow.open[block] > 0);
    known_facts *&known = flow.entry[block];
    if (!known) {
        known = wmem_new<known_facts>(flow.minfo->wsid_local);
        known->locals = wmem_new<known_value>(flow.minfo->wsid_local, flow.minfo->nlocals);
        copy_facts(flow.minfo, *known, facts);
        if (words) keep_words(*known, flow.walk, words);
        flow.waits[block] = true;
        return;
    }
    const int visits = flow.visits[block];
    bool changed = weaken(visits, *known, facts) | weaken_words(flow, visits, *known, words);
    for (int i = 0; i < flow.minfo->nlocals; ++i)
        changed |= weaken(flow, visits, known->locals[i], facts.locals[i]);
    flow.waits[block] |= changed;
}

// ================ The end of a block

// What a comparison is about. The right one of ICMP1 is 0.
struct Comparison {
    JumpKind kind;
    stack_word left, right;
};

Comparison comparison_of(const value_walk &walk, const cattr *branch) {
    const auto kind = static_cast<JumpKind>(Get_COMPARE(branch));
    if (Get_OPC(branch) == OPC_ICMP2) return {kind, walk.top(1), walk.top()};
    return {kind, walk.top(), {{{0, 0}}}};
}

bool compares_ints(const cattr *branch) {
    return (Get_OPC(branch) == OPC_ICMP1 || Get_OPC(branch) == OPC_ICMP2) && Get_COMPARE(branch) >= JMP_EQ &&
           Get_COMPARE(branch) <= JMP_GE;
}

bool tests_for_null(const cattr *branch) {
    return Get_OPC(branch) == OPC_ACMP1 && Get_TYPE(branch) == ACMP1_OP_NULL;
}

// A test of the receiver's class or method before an inlined body.
bool is_guard(const cattr *branch) {
    return Get_OPC(branch) == OPC_ACMP1 && Get_TYPE(branch) != ACMP1_OP_NULL;
}

// Whether the guard finds what it wants in an object of this class.
bool passes_guard(const cattr *guard, const ClassClass *cb) {
    const auto *mb = reinterpret_cast<const methodblock *>(guard->op2);
    if (Get_TYPE(guard) == ACMP1_OP_CLASS) return cb == mb->fb.clazz;
    const unsigned slot = mb->fb.u.offset;
    return slot < cb->cbMethodTableSize && cb->cbMethodTable->methods[slot] == mb;
}

// Adds what must hold when the comparison does. False: it never does. No range comes from a local plus an
// offset, which may have wrapped.
bool suppose(known_facts &facts, const Comparison &c, const value_walk &walk) {
    if (c.kind == JMP_GE && is_below_length(facts, c.left, c.right)) return false;
    if (c.kind == JMP_LE && is_below_length(facts, c.right, c.left)) return false;
    int_range left = walk.value_of(c.left).range, right = walk.value_of(c.right).range;
    if (!suppose(c.kind, left, right)) return false;
    if (c.left.is_local()) facts.locals[c.left.local].range = left;
    if (c.right.is_local()) facts.locals[c.right.local].range = right;
    if (c.kind == JMP_LT) note_below_length(facts, c.left, left, c.right);
    if (c.kind == JMP_GT) note_below_length(facts, c.right, right, c.left);
    return true;
}

// The same for side `taken` of a branch that ends the block.
bool suppose_side(known_facts &facts, const cattr *branch, bool taken, const value_walk &walk) {
    if (compares_ints(branch)) {
        Comparison c = comparison_of(walk, branch);
        if (!taken) c.kind = opposite(c.kind);
        return suppose(facts, c, walk);
    }
    if (is_guard(branch)) {
        const known_value receiver = walk.value_of(walk.top());
        if (!receiver.not_null || !receiver.type || !receiver.type->is_exact) return true;
        const bool passes = passes_guard(branch, receiver.type->at_most);
        return (Get_COMPARE(branch) == JMP_EQ) == taken ? passes : !passes;
    }
    if (!tests_for_null(branch)) return true;
    const bool is_null = (Get_COMPARE(branch) == JMP_EQ) == taken;
    const stack_word reference = walk.top();
    if (is_null) return !walk.value_of(reference).not_null;
    if (reference.is_local()) facts.locals[reference.local].not_null = true;
    return true;
}

// Leaves in `side` what is known there.
bool is_possible(Flow &flow, const cattr *branch, bool taken) {
    copy_facts(flow.minfo, flow.side, flow.walk.now);
    return suppose_side(flow.side, branch, taken, flow.walk);
}

const cattr *run_block(value_walk &walk, const bbattribute *bb) {
    cattr *branch = branch_of(bb);
    const bool shows_ranges = walk.profits & PROFIT_RANGES && walk.minfo->il_file;
    known_facts in{};
    if (shows_ranges) copy_facts(walk.minfo, in = new_facts(walk.minfo), walk.now);
    for (int i = 0; i < bb->n_code && bb->code[i] != branch; ++i) walk.run(bb->code[i]);
    if (shows_ranges) print_ranges(walk, in);
    return branch;
}

// Gives whether the branch went.
bool remove_impossible_side(Flow &flow, bbattribute *bb, const cattr *branch) {
    const unsigned needed = compares_ints(branch)    ? PROFIT_RANGES
                            : tests_for_null(branch) ? PROFIT_NO_NULLCHECK
                            : is_guard(branch)       ? PROFIT_CLASSES
                                                     : 0;
    if (!(flow.profits & needed)) return false;
    for (int side = 0; side < 2; ++side) {
        if (is_possible(flow, branch, side == 1)) continue;
        if (flow.minfo->il_file) print_decided(flow.walk, branch, side == 0);
        remove_edge(flow.minfo, bb, side);
        return true;
    }
    return false;
}

// Each case knows the key. Changes what the walk knows, which has ended.
void leave_switch(Flow &flow, const bbattribute *bb, const cattr *c, int words) {
    const stack_word key = flow.walk.top();
    for (int i = 0; i < bb->n_fwd_entry; ++i) {
        if (i > 0 && key.is_local()) {
            const int32_t value = key_of_case(c, i - 1);
            flow.walk.now.locals[key.local].range = {value, value};
        }
        reach(flow, bb->fwd_entry[i], flow.walk.now, words);
    }
}

void follow_block(Flow &flow, bbattribute *bb, bool settled) {
    value_walk &walk = flow.walk;
    walk.profits = settled ? flow.profits : 0;
    walk.begin_block(bb, *flow.entry[bb->bb_id], settled);
    const cattr *branch = run_block(walk, bb);
    const int words = words_left(walk, branch);
    if (branch && Get_OPC(branch) == OPC_SWITCH) return leave_switch(flow, bb, branch, words);
    if (!branch || bb->n_fwd_entry != 2) {
        const bool calls_subroutine = bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_JSR;
        const known_facts nothing = calls_subroutine ? new_facts(flow.minfo) : known_facts{};
        for (int i = 0; i < bb->n_fwd_entry; ++i)
            reach(flow, bb->fwd_entry[i], calls_subroutine ? nothing : walk.now,
                  calls_subroutine ? 0 : words);
        return;
    }
    const bool first = is_possible(flow, branch, false);
    if (first) reach(flow, bb->fwd_entry[0], flow.side, words);
    const bool second = suppose_side(walk.now, branch, true, walk);  // the last use of what is known
    if (second) reach(flow, bb->fwd_entry[1], walk.now, words);
    if (settled && !(first && second)) flow.edges_went |= remove_impossible_side(flow, bb, branch);
}

// ================ The whole

// Loops end where a comparison with a constant, or with the length of a constant array, says, or one before
// or behind it.
void find_steps(Flow &flow) {
    const auto add = [&](int32_t value) {
        if (flow.n_steps < static_cast<int>(std::size(flow.steps))) flow.steps[flow.n_steps++] = value;
    };
    add(0);
    for (const bbattribute *bb : reachable_blocks(flow.minfo)) {
        const cattr *branch = branch_of(bb);
        if (!branch || !compares_ints(branch)) continue;
        for (int i = std::max(0, bb->n_code - 4); i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            const Object *array = Get_OPC(c) == OPC_AGETSTATIC ? constant_array(c) : nullptr;
            if (Get_OPC(c) != OPC_ICONST && !array) continue;
            const int32_t value = array ? array->length : Get_IMM32(c);
            if (value > INT32_MIN) add(value - 1);
            add(value);
            if (value < INT32_MAX) add(value + 1);
        }
    }
    std::sort(flow.steps, flow.steps + flow.n_steps);
}

void solve(Flow &flow) {
    const bbattribute *start = flow.minfo->bb_table[0];
    known_facts facts = new_facts(flow.minfo);
    for (const bbattribute *bb : reachable_blocks(flow.minfo)) flow.open[bb->bb_id] = bb->n_bwd_entry;
    for (int i = start->n_fwd_entry - 1; i > 0; --i) reach(flow, std::abs(start->fwd_entry[i]), facts, 0);
    if (!is_static(flow.minfo->mb)) facts.locals[0].not_null = true;
    enter_parameters(flow.minfo, facts);
    reach(flow, start->fwd_entry[0], facts, 0);
    for (int i = 0; i < start->n_fwd_entry; ++i)
        if (start->fwd_entry[i] > 0) --flow.open[start->fwd_entry[i]];
    for (bool again = true; again;) {
        again = false;
        for (bbattribute *bb : reachable_blocks(flow.minfo)) {
            if (!flow.waits[bb->bb_id]) continue;
            flow.waits[bb->bb_id] = false;
            flow.visits[bb->bb_id] += flow.visits[bb->bb_id] < UINT8_MAX;
            const std::span edges(bb->fwd_entry, bb->n_fwd_entry);
            const bool settled = flow.open[bb->bb_id] == 0;
            follow_block(flow, bb, settled);
            if (settled)
                for (int to : edges)  // the last one need not bring anything new
                    if (--flow.open[to] == 0 && flow.entry[to]) flow.waits[to] = true;
            again = true;
        }
    }
}

// The same for a block that was not settled when it was last followed.
void improve(Flow &flow, bbattribute *bb) {
    flow.walk.profits = flow.profits;
    flow.walk.begin_block(bb, *flow.entry[bb->bb_id], true);
    const cattr *branch = run_block(flow.walk, bb);
    if (branch && bb->n_fwd_entry == 2) flow.edges_went |= remove_impossible_side(flow, bb, branch);
}

bool is_on(const char *switched_off) {
    const char *value = std::getenv(switched_off);
    return !value || !std::atoi(value);
}

unsigned wanted_profits() {
    return is_on("DISABLE_NULLCHECK") * PROFIT_NO_NULLCHECK |
           is_on("DISABLE_ARRAYCHECK") * PROFIT_NO_BOUNDSCHECK | is_on("DISABLE_TYPEFLOW") * PROFIT_RANGES |
           is_on("DISABLE_CLASSFLOW") * PROFIT_CLASSES;
}

}  // namespace

int use_known_values(methodinformation *minfo) {
    static const unsigned profits = wanted_profits();
    if (!profits) return 1;
    constexpr unsigned LARGEST = 1 << 20;  // bytes of facts
    if (uint64_t{sizeof(known_value)} * minfo->n_bb * minfo->nlocals > LARGEST) return 1;
    Flow flow{};
    flow.minfo = minfo;
    flow.profits = profits;
    flow.walk = new_walk(minfo);
    flow.side = new_facts(minfo);
    flow.entry = wmem_new<known_facts *>(minfo->wsid_local, minfo->n_bb);
    flow.open = wmem_new<int>(minfo->wsid_local, minfo->n_bb);
    flow.visits = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb);
    flow.waits = wmem_new<bool>(minfo->wsid_local, minfo->n_bb);
    if (minfo->n_loops > 0) find_steps(flow);
    solve(flow);
    for (bbattribute *bb : reachable_blocks(minfo))
        if (flow.entry[bb->bb_id] && flow.open[bb->bb_id] > 0) improve(flow, bb);
    if (flow.edges_went) put_blocks_in_order(minfo);
    return 1;
}
