// Loops that test at the top test at the bottom afterwards.
//
//        before:  test -> body -> test          after:  gate -> pad -> body -> test -> body
//                     \-> exit                              \-> exit          \-> exit
//
// The gate is a copy of the test, met once; the pad is an empty block for what later passes take out of the
// loop. With several tests in a row, all are copied. A valid loop that begins with something else gets only
// its pad.

#include <algorithm>
#include <span>

#include "ir/block_numbers.h"
#include "loops/loops.h"
#include "memory/pool.h"
#include "graph/graph.h"

namespace {

constexpr int MOST_OPERATIONS = 24;  // of all copied tests

struct Level {
    methodinformation *minfo;
    const loopinformation *loop;
    const loopattribute *attribute;

    bool holds(int number) const {
        const bbattribute *bb = minfo->bb_table[number];
        if (!Is_inloop_bbattr(bb)) return false;
        if (bb->loop_id == loop->id) return bb->nest_level <= attribute->level;
        const loopinformation *inner = minfo->loop_table[bb->loop_id];
        while (inner && inner != loop) inner = inner->outside;
        return inner;
    }
    // The block lies in no inner level.
    bool is_own(const bbattribute *bb) const {
        return bb->loop_id == loop->id && bb->nest_level == attribute->level;
    }
};

// The side of the branch that stays in the loop; -1: the block is no test that may leave the loop.
int staying_side(const Level &level, const bbattribute *bb) {
    if (bb->n_fwd_entry != 2 || !branch_of(bb) || !level.is_own(bb)) return -1;
    // A copy is marked as within a try region where the loop's entry is, and no subroutine returns to it.
    if (bb->try_region_no != level.attribute->bwd_entry->try_region_no || bb->attr2 & BBATTR2_JSR_RETURN)
        return -1;
    const bool stays[] = {level.holds(bb->fwd_entry[0]), level.holds(bb->fwd_entry[1])};
    return stays[0] == stays[1] ? -1 : stays[1];
}

// A round ends in a jump to the tests that nothing but they would need.
bool jumps_back(const Level &level) {
    const auto jumps = [&](const bbattribute *bb) {
        return bb->n_fwd_entry == 1 && bb->fwd_entry[0] == level.attribute->ent;
    };
    return std::any_of(level.attribute->bb_table, level.attribute->bb_table + level.attribute->n_bb, jumps);
}

// Collects the tests with which each round begins. Returns their number.
int find_tests(const Level &level, int32_t *tests) {
    int n = 0, n_code = 0;
    for (int next = level.attribute->ent;;) {
        const bbattribute *bb = level.minfo->bb_table[next];
        const int stays = staying_side(level, bb);
        if (stays < 0 || std::find(tests, tests + n, next) != tests + n) return n;
        if (n == 0 && !jumps_back(level)) return 0;
        if ((n_code += bb->n_code) > MOST_OPERATIONS) return n;
        tests[n++] = next;
        next = bb->fwd_entry[stays];
    }
}

// Edges from outside the level into its entry lead to `to` instead. None comes from
// block 0: what it leads to is never jumped to (bytecode/traverse.cpp).
void redirect_entry(const Level &level, int to) {
    for (bbattribute *bb : reachable_blocks(level.minfo)) {
        const int32_t *end = bb->fwd_entry + bb->n_fwd_entry;
        const bool enters = std::find<const int32_t *>(bb->fwd_entry, end, level.attribute->ent) != end;
        if (enters && !level.holds(bb->bb_id)) redirect_edges(bb, level.attribute->ent, to);
    }
}

bool turn_level(const Level &level, int32_t *tests) {
    methodinformation *minfo = level.minfo;
    const int n_tests = find_tests(level, tests), entry = level.attribute->ent;
    if (n_tests == 0 && (level.attribute->entry_pad || !Is_valid_loop(level.loop))) return false;
    const bbattribute *first = minfo->bb_table[entry];

    int body = entry, gate = 0;
    if (n_tests > 0) {
        const bbattribute *last = minfo->bb_table[tests[n_tests - 1]];
        body = last->fwd_entry[staying_side(level, last)];
        gate = duplicate_blocks(minfo, {.from = minfo, .place = first}, tests, n_tests);
    }
    bbattribute *pad = add_block(minfo, first);
    pad->code = new_operations(minfo, pad->n_code = 1);
    remove_record(pad->code[0]);
    redirect_entry(level, gate ? gate : pad->bb_id);
    if (gate) redirect_edges(minfo->bb_table[pad->bb_id - 1], body, pad->bb_id);
    set_successors(minfo, pad, {body});
    add_cins_list(minfo, level.attribute->top_index, gate ? gate : pad->bb_id, pad->bb_id, 1);
    return true;
}

bool turn_loop(methodinformation *minfo, const loopinformation *loop, int32_t *tests) {
    bool changed = false;
    for (int k = loop->nest_level - 1; k >= 0; --k)
        changed |= turn_level({minfo, loop, Is_valid_loop(loop) ? loop->inner[k] : loop->outer}, tests);
    return changed;
}

}  // namespace

int dup_loop_controllers(methodinformation *minfo) {
    bool changed = false;
    auto *tests = wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb);
    auto **chain = wmem_new<const loopinformation *>(minfo->wsid_local, minfo->n_loops);
    auto *seen = wmem_new<bool>(minfo->wsid_local, minfo->n_loops);
    for (const loopinformation *loop : std::span(minfo->loop_table, minfo->n_loops)) {
        // Those around it first: what is new lies in no loop yet.
        int n = 0;
        for (; loop && !seen[loop->id]; loop = loop->outside) {
            seen[loop->id] = true;
            chain[n++] = loop;
        }
        while (n > 0) changed |= turn_loop(minfo, chain[--n], tests);
    }
    if (changed) put_blocks_in_order(minfo);
    return 1;
}
