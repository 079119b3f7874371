// Loops of a few rounds, known when compiling, become as many copies of their body.
//
//     for (int k = 0; k < 3; k++) s += a[k];   ->   s += a[0]; s += a[1]; s += a[2];
//
// Nobody tests then whether they go on, their counter is a constant in each copy, and a loop around them is
// an innermost one.

#include <algorithm>
#include <span>

#include "ir/block_numbers.h"
#include "ir/compares.h"
#include "loops/loops.h"
#include "memory/pool.h"
#include "graph/graph.h"

namespace {

constexpr int MOST_ROUNDS = 8, MOST_OPERATIONS = 360;  // of all copies
constexpr int MOST_LOOPS = 64;                         // of a method: each looks at all blocks

struct ExitTest {
    bbattribute *bb = nullptr;
    int local, kind, limit;  // a round follows while they compare like this
    int back;                // the successor that begins it
    bool steps = false;      // the block changes the local, too
};

// The operation that comes before, without those that are gone; null: the block begins there.
cattr *before(const bbattribute *bb, int &place) {
    while (--place >= 0)
        if (!Is_nop_cattr(bb->code[place])) return bb->code[place];
    return nullptr;
}

bool is_int_load(const cattr *c) { return c && Get_OPC(c) == OPC_ILOAD; }
bool is_int_constant(const cattr *c) { return c && Get_OPC(c) == OPC_ICONST; }

bool writes(const cattr *c, int local) {
    const bool has_second_word =
        Get_OPC(c) == OPC_LSTORE || Get_OPC(c) == OPC_DSTORE || Get_OPC(c) == OPC_STLD;
    return does(c, P_WRITES_LOCAL) && (c->index == local || (has_second_word && c->index + 1 == local));
}

// `int n = 6;`, and nothing else writes it.
bool is_constant(const methodinformation *minfo, int local, int *value) {
    if (Is_transfer_point_minfo(minfo) || local < minfo->mb->args_size) return false;
    const cattr *constant = nullptr;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_code; ++i) {
            if (!writes(bb->code[i], local)) continue;
            int place = i;
            if (constant || Get_OPC(bb->code[i]) != OPC_ISTORE) return false;
            constant = before(bb, place);
            if (!is_int_constant(constant)) return false;
        }
    }
    if (constant) *value = Get_IMM32(constant);
    return constant;
}

// The only block that begins another round compares a local with a constant.
ExitTest find_exit_test(const methodinformation *minfo, const loopattribute *level, const uint8_t *holds) {
    bbattribute *from = nullptr;
    for (const bblist *node = level->pre_entry; node; node = node->next) {
        if (!holds[node->bb->bb_id]) continue;
        if (from && from != node->bb) return {};
        from = node->bb;
    }
    const cattr *branch = from ? branch_of(from) : nullptr;
    if (!branch || from->n_fwd_entry != 2 || from->fwd_entry[0] == from->fwd_entry[1]) return {};
    int place = std::find(from->code, from->code + from->n_code, branch) - from->code;
    int limit = 0;
    if (Get_OPC(branch) == OPC_ICMP2) {
        const cattr *constant = before(from, place);
        if (is_int_constant(constant))
            limit = Get_IMM32(constant);
        else if (!is_int_load(constant) || !is_constant(minfo, constant->index, &limit))
            return {};
    } else if (Get_OPC(branch) != OPC_ICMP1) {
        return {};
    }
    const cattr *load = before(from, place);
    if (!is_int_load(load) || Get_COMPARE(branch) < JMP_EQ || Get_COMPARE(branch) > JMP_GE) return {};
    const int back = from->fwd_entry[1] == level->ent;
    return {from, load->index, back ? Get_COMPARE(branch) : opposite(Get_COMPARE(branch)), limit, back};
}

// What each round adds to the local; 0: nobody knows.
int find_step(const methodinformation *minfo, const loopattribute *level, ExitTest &test) {
    int step = 0;
    const bbattribute *place = nullptr;
    for (const bbattribute *bb : std::span(level->bb_table, level->n_bb))
        for (const cattr *c : operations(bb)) {
            if (!writes(c, test.local)) continue;
            if (place || Get_OPC(c) != OPC_IINC) return 0;
            place = bb;
            step = static_cast<int16_t>(c->index2);
        }
    if (place == test.bb) test.steps = true;
    const bool in_each_round =
        test.steps || (place && find_dominators(minfo).dominates(place->bb_id, test.bb->bb_id));
    return in_each_round ? step : 0;
}

// The constant that the local holds when the loop begins.
bool find_start(const methodinformation *minfo, const bbattribute *pad, int local, int *start) {
    constexpr int MOST_BLOCKS = 4;
    const bbattribute *bb = pad;
    for (int i = 0; i < MOST_BLOCKS; ++i) {
        for (int place = bb->n_code; const cattr *c = before(bb, place);) {
            if (!writes(c, local)) continue;
            const cattr *value = Get_OPC(c) == OPC_ISTORE ? before(bb, place) : nullptr;
            if (!is_int_constant(value)) return false;
            *start = Get_IMM32(value);
            return true;
        }
        const bbattribute *from = nullptr;
        if (bb->n_bwd_entry != 1 || bb->attr & (BBATTR_HANDLER_ENTRY | BBATTR_JSR_ENTRY) ||
            bb->attr2 & BBATTR2_JSR_RETURN)
            return false;
        for (const bbattribute *other : reachable_blocks(minfo))
            if (std::count(other->fwd_entry, other->fwd_entry + other->n_fwd_entry, bb->bb_id)) from = other;
        if (!from) return false;
        bb = from;
    }
    return false;
}

bool goes_on(int64_t value, int kind, int limit) {
    switch (kind) {
        case JMP_EQ:
            return value == limit;
        case JMP_NE:
            return value != limit;
        case JMP_LT:
            return value < limit;
        case JMP_LE:
            return value <= limit;
        case JMP_GT:
            return value > limit;
        default:
            return value >= limit;
    }
}

// 0: too many.
int count_rounds(int start, int step, const ExitTest &test) {
    int64_t value = start;
    for (int rounds = 1; rounds <= MOST_ROUNDS; ++rounds)
        if (value += step; !goes_on(value, test.kind, test.limit))
            return value == int32_t(value) ? rounds : 0;
    return 0;
}

// Where a round reads the counter, which changes in its last block alone, it is a constant now.
void fill_in_counter(bbattribute *bb, int local, int value) {
    for (cattr *c : operations(bb)) {
        if (Get_OPC(c) == OPC_IINC && c->index == local) value += static_cast<int16_t>(c->index2);
        if (is_int_load(c) && c->index == local) load_constant(c, value);
    }
}

struct ShortLoop {
    const loopattribute *level;
    ExitTest test;
    int start, step, rounds;
};

// The loop itself is the last round.
void unroll(methodinformation *minfo, const ShortLoop &loop) {
    const auto &[level, test, start, step, rounds] = loop;
    const int n = level->n_bb, entry = level->ent;
    auto *numbers = wmem_new<int32_t>(minfo->wsid_local, n);
    int first = 0, last = 0;
    for (int i = 0; i < n; ++i) {
        numbers[i] = level->bb_table[i]->bb_id;
        if (numbers[i] == entry) first = i;
        if (numbers[i] == test.bb->bb_id) last = i;
    }
    int copies = 0;
    for (int round = 1; round < rounds; ++round) {
        const int copy = duplicate_blocks(minfo, {.from = minfo, .place = level->bwd_entry}, numbers, n);
        if (round == 1) copies = copy;
    }
    for (int round = 1; round < rounds; ++round) {
        const int copy = copies + (round - 1) * n, next = round + 1 < rounds ? copy + n + first : entry;
        for (int i = 0; i < n; ++i) redirect_edges(minfo->bb_table[copy + i], copy + first, next);
        keep_edge(minfo, minfo->bb_table[copy + last], test.back);
    }
    keep_edge(minfo, test.bb, !test.back);
    for (int round = 1; round <= rounds && test.steps; ++round)
        for (int i = 0; i < n; ++i)
            fill_in_counter(minfo->bb_table[round < rounds ? copies + (round - 1) * n + i : numbers[i]],
                            test.local, start + (round - 1) * step);
    if (rounds == 1) return;
    redirect_edges(level->entry_pad, entry, copies + first);
    add_cins_list(minfo, level->top_index, copies, copies + (rounds - 1) * n - 1, 1);
}

bool is_short(const methodinformation *minfo, ShortLoop &loop) {
    const loopattribute *level = loop.level;
    if (!level->entry_pad) return false;
    auto *holds = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_bb);
    int n_code = 0;
    for (const bbattribute *bb : std::span(level->bb_table, level->n_bb)) {
        holds[bb->bb_id] = 1;
        n_code += bb->n_code;
        if (std::any_of(bb->code, bb->code + bb->n_code, Is_invoke_cattr)) return false;
    }
    if (n_code > MOST_OPERATIONS) return false;
    loop.test = find_exit_test(minfo, level, holds);
    loop.step = loop.test.bb ? find_step(minfo, level, loop.test) : 0;
    if (!loop.step || !find_start(minfo, level->entry_pad, loop.test.local, &loop.start)) return false;
    loop.rounds = count_rounds(loop.start, loop.step, loop.test);
    return loop.rounds > 0 && loop.rounds * n_code <= MOST_OPERATIONS;
}

}  // namespace

bool unroll_short_loops(methodinformation *minfo) {
    if (minfo->n_loops > MOST_LOOPS) return false;
    ShortLoop found[MOST_LOOPS];
    int n = 0;
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        if (!Is_valid_loop(loop)) continue;
        found[n] = {};
        found[n].level = loop->inner[0];
        n += is_short(minfo, found[n]);
    }
    if (n == 0) return false;
    // Only now: in the last round of one, a copy of its counter looks like a constant to the others.
    for (const ShortLoop &loop : std::span(found, n)) unroll(minfo, loop);
    put_blocks_in_order(minfo);
    dup_loop_controllers(minfo);
    return true;
}
