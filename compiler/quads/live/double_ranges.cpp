// Finds the results that must be brought into the range of a double.
//
// The x87 unit has wider exponents: in a register, what is beyond the largest double is still finite, and
// what is below the smallest one is not 0. To look at a result costs as much as to compute it. So a few
// operations in a row may leave the range and come back, and so may what a loop adds up. Looked at is
//
//     what a loop's next round finds              while (n-- > 0) x *= 2;
//     what a method returns                       return n * factorial(n - 1);
//     what is compared                            if (a * b < c) ...
//     a loop's sum, when others compute with it   for (...) s += a[i] * b[i];  return Math.sqrt(s);
//     what comes of values that rounds or calls   factorial(n) / (factorial(k) * factorial(n - k))
//     have made, before a quotient, a root or a
//     factor that they have not                   while (x / base * base == x) x /= base;
//
// The first is marked where it is computed. The others are looked at where they are read, by an operation of
// its own.
//
// Needs the live sets.

#include <algorithm>
#include <cmath>
#include <span>

#include "graph/until_stable.h"
#include "ir/effects.h"
#include "ir/local_set.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/quads.h"
#include "quads/simplify/constants.h"

namespace {

// What is known of a value.
enum Fact : uint8_t {
    TOO_LARGE = 1,  // it may be beyond the largest double
    TOO_SMALL = 2,  // it may be below the smallest one, but not 0
    BEYOND = TOO_LARGE | TOO_SMALL,
    CARRIED = 4,   // a loop's next round may find it so: who computes with it looks
    GROWN = 8,     // other rounds or calls have made it: what comes of it may well leave the range
    GROWING = 16,  // it comes of what rounds are going to change: as in the test before the first one
    LASTING = BEYOND | CARRIED | GROWN | GROWING,
    // Constants of this block:
    ZERO = 32,
    ORDINARY = 64,  // what is beyond the range compares with it as it would within
};

bool is_double_local(const dunit *operand) {
    return is_local_dunit(operand) && Get_type_dunit(operand) == QTYPE_DOUBLE;
}

bool is_sum(const cattr *c) {
    return Get_OPC(c) == OPC_DOP2 && (Get_SUBOP(c) == OP_ADD || Get_SUBOP(c) == OP_SUB);
}
bool can_leave_range(const cattr *c) {
    return is_sum(c) || (Get_OPC(c) == OPC_DOP2 && (Get_SUBOP(c) == OP_MUL || Get_SUBOP(c) == OP_DIV));
}

// s += a[i] * b[i]
bool adds_to(const dunit *sum, const cattr *c) { return is_sum(c) && is_same_value(dest_cattr(c), sum); }
bool adds_up(const cattr *c) { return adds_to(src1_cattr(c), c) || adds_to(src2_cattr(c), c); }

// The result is as far from 0 as the source.
bool keeps_distance(const cattr *c) {
    if (Get_OPC(c) != OPC_DOP1) return does(c, P_COPIES);
    return Get_SUBOP(c) == OP_NEG || Get_SUBOP(c) == OP_ABS || Get_SUBOP(c) == OP_RINT;
}

// The result may be within the range though a source is not.
bool brings_back(const cattr *c) {
    if (Get_OPC(c) == OPC_DOP1) return Get_SUBOP(c) == OP_SQRT;
    return Get_OPC(c) == OPC_DOP2 && (Get_SUBOP(c) == OP_DIV || Get_SUBOP(c) == OP_REM);
}

void keep_in_range(cattr *c) { c->quadruple.quad_flags2 |= QF2_WITHIN_RANGE; }

// Facts by local, `n` of them, a multiple of 4. True: some are new there.
bool hand_on(const uint8_t *facts, uint8_t *there, int n) {
    uint32_t news = 0;
    for (int i = 0; i < n; i += 4) {
        const uint32_t four = *reinterpret_cast<const uint32_t *>(facts + i) & LASTING * 0x01010101u;
        auto *known = reinterpret_cast<uint32_t *>(there + i);
        news |= four & ~*known;
        *known |= four;
    }
    return news != 0;
}

struct Ranges {
    methodinformation *minfo;
    int n;              // places for facts by local
    uint8_t *at_entry;  // by block and local: facts of what the block finds
    uint8_t *carried;   // by loop, with those inside it, and local: GROWN where a next round finds it
    uint8_t *now;       // by local: facts of what it holds here
    cattr **code;       // room for a block's operations, each behind a look at two operands
    bbattribute *bb;    // the block at hand

    uint8_t *facts_at_entry(int id) const { return at_entry + id * n; }
    uint8_t *carried_in(const loopinformation *loop) const { return carried + (loop ? loop->id + 1 : 0) * n; }

    // `found`: what the loop's next round finds.
    void note_carried(const loopattribute *level, LocalSet found, uint8_t *facts) {
        for (int i = 0; i < level->n_bb; ++i)
            for (const cattr *c : operations(level->bb_table[i]))
                if (is_double_local(dest_cattr(c)) && found.has(GET_DEST(c))) facts[GET_DEST(c)] = GROWN;
    }

    // Where a round of a loop with several entries may begin.
    template <typename Visit>
    static void for_each_edge_back(const loopinformation *loop, const int32_t *places, Visit visit) {
        for (int i = 0; i < loop->outer->n_bb; ++i) {
            const bbattribute *bb = loop->outer->bb_table[i];
            for (int to : std::span(bb->fwd_entry, bb->n_fwd_entry))
                if (places[to] <= places[bb->bb_id]) visit(to);
        }
    }

    void note_carried(const loopinformation *loop, const int32_t *places) {
        uint8_t *facts = carried_in(loop);
        if (Is_valid_loop(loop)) {
            for (int i = 0; i < loop->nest_level; ++i) {
                const loopattribute *level = loop->inner[i];
                const int entry = level->ent ? level->ent : level->top_index;
                note_carried(level, live_at_entry(minfo, minfo->bb_table[entry]), facts);
                hand_on(facts, facts_at_entry(entry), n);
            }
        } else {
            const int n_words = bit_words(n_set_members(minfo));
            const LocalSet found{wmem_new<uint32_t>(minfo->wsid_local, n_words)};
            for_each_edge_back(loop, places, [&](int to) {
                const LocalSet live = live_at_entry(minfo, minfo->bb_table[to]);
                for (int word = 0; word < n_words; ++word) found.words[word] |= live.words[word];
            });
            note_carried(loop->outer, found, facts);
            for_each_edge_back(loop, places, [&](int to) { hand_on(facts, facts_at_entry(to), n); });
        }
        while (loop) {
            loop = loop->outside;
            hand_on(facts, carried_in(loop), n);
        }
    }

    // Also by a loop inside this one, of whose rounds some may have moved before it.
    bool is_carried(const dunit *operand) const {
        const loopinformation *loop = Is_inloop_bbattr(bb) ? minfo->loop_table[bb->loop_id] : nullptr;
        return is_double_local(operand) && carried_in(loop)[data_dunit(operand)] &&
               live_at_exit(minfo, bb).has(data_dunit(operand));
    }

    void mark_carried() {
        // Where a round ends in a handler, no loop tells: nothing leads there but exceptions.
        const bool in_handler = !Is_inloop_bbattr(bb) && bb->attr & BBATTR_WITHIN_EXCEPTION_HANDLE_CODE;
        for (cattr *c : operations(bb))
            if (can_leave_range(c) && (in_handler || (is_carried(dest_cattr(c)) && !adds_up(c))))
                keep_in_range(c);
    }

    int facts_of(const dunit *operand) const {
        if (!is_double_local(operand)) return 0;
        return now[data_dunit(operand)] | (is_carried(operand) ? GROWING : 0);
    }

    // x *= 2: where the rounds of a short loop stand one behind the other, no loop tells.
    bool changes_itself(const cattr *c) const {
        return GET_DEST(c) < minfo->nlocals_before_quad &&
               (is_same_value(dest_cattr(c), src1_cattr(c)) || is_same_value(dest_cattr(c), src2_cattr(c)));
    }

    int facts_of_result(cattr *c) const {
        if (Get_OPC(c) == OPC_DCONST) {
            const double value = constant_of({src1_cattr(c)->u, Get_IMM32(c)}).real;
            return value == 0 ? ZERO : std::isnormal(value) ? ORDINARY : 0;
        }
        int sources = 0, grown = Is_call_cattr(c) ? GROWN : 0;
        for_each_source(c, [&](const dunit *source) { sources |= facts_of(source); });
        if (keeps_distance(c)) return (sources & LASTING) | grown;
        grown |= sources & (GROWN | GROWING);
        if (!can_leave_range(c)) return grown;
        if (changes_itself(c)) grown |= GROWN;
        if (c->quadruple.quad_flags2 & QF2_WITHIN_RANGE) return grown;
        if (adds_up(c) && is_carried(dest_cattr(c))) grown |= CARRIED;
        return grown | (is_sum(c) ? (sources & BEYOND) | TOO_LARGE : BEYOND);
    }

    bool has_grown(const dunit *operand) const {
        return is_double_local(operand) && now[data_dunit(operand)] & GROWN;
    }

    // x / base * base, where x * 2 is x + x by now. Not 2 * x * y, where rounds have made both.
    bool scales(const cattr *c) const {
        if (is_sum(c)) return is_same_value(src1_cattr(c), src2_cattr(c));
        return Get_OPC(c) == OPC_DOP2 && Get_SUBOP(c) == OP_MUL &&
               !(has_grown(src1_cattr(c)) && has_grown(src2_cattr(c)));
    }

    // Whether the operand must be looked at before it is used.
    bool asks(const cattr *c, const dunit *source) const {
        const int facts = facts_of(source);
        if (!(facts & BEYOND)) return false;
        if (keeps_distance(c)) return is_carried(dest_cattr(c));
        switch (Get_OPC(c)) {
            case OPC_DRETURN:
                return true;
            case OPC_DCMP2:
            case OPC_DCMP2_JMP: {
                const dunit *other = source == src1_cattr(c) ? src2_cattr(c) : src1_cattr(c);
                if (is_same_value(source, other) || facts_of(other) & ORDINARY) return false;
                return facts & TOO_SMALL || !(facts_of(other) & ZERO);
            }
            default:
                if (facts & (GROWN | GROWING) && (brings_back(c) || scales(c))) return true;
                return can_leave_range(c) && facts & CARRIED && !adds_to(source, c);
        }
    }

    cattr *look_at(const dunit *source, const cattr *reader) {
        cattr *look = new_operation(minfo, reader, OPC_DOP1);
        look->index = OP_ROUND;
        read_local(look, data_dunit(source), QTYPE_DOUBLE);
        write_local(look, data_dunit(source), QTYPE_DOUBLE);
        now[data_dunit(source)] &= GROWN;
        return look;
    }

    // True: more is known of what some block finds.
    bool look_where_read() {
        std::copy_n(facts_at_entry(bb->bb_id), n, now);
        cattr **end = code;
        bool looks = false, learns = false;
        for (cattr *c : operations(bb)) {
            for_each_source(c, [&](const dunit *source) {
                if (!asks(c, source)) return;
                *end++ = look_at(source, c);
                looks = true;
            });
            *end++ = c;
            if (is_double_local(dest_cattr(c))) now[GET_DEST(c)] = facts_of_result(c);
            // x = start; the test before the first round may read either
            if (does(c, P_COPIES) && is_carried(dest_cattr(c)) && is_double_local(src1_cattr(c)))
                now[data_dunit(src1_cattr(c))] |= GROWING;
        }
        for (int to : std::span(bb->fwd_entry, bb->n_fwd_entry))
            learns |= hand_on(now, facts_at_entry(to), n);
        if (looks) {
            minfo->n_code += end - code - bb->n_code;
            bb->n_code = end - code;
            bb->code = wmem_new<cattr *>(minfo->wsid, bb->n_code);
            std::copy(code, end, bb->code);
        }
        return learns;
    }
};

void look_where_needed(methodinformation *minfo, int longest) {
    wpc *pool = minfo->wsid_local;
    const int n = (minfo->nlocals + 3) & ~3;
    Ranges ranges{minfo,
                  n,
                  wmem_new<uint8_t>(pool, minfo->n_bb * n),
                  wmem_new<uint8_t>(pool, (minfo->n_loops + 1) * n),
                  wmem_new<uint8_t>(pool, n),
                  wmem_new<cattr *>(pool, 3 * longest),
                  nullptr};
    auto *places = wmem_new<int32_t>(pool, minfo->n_bb);  // by block: where it stands in the order of all
    for (int i = 0; i < minfo->n_dfs_list; ++i) places[minfo->dfs_list[i]] = i;
    for (int i = 0; i < minfo->n_loops; ++i) ranges.note_carried(minfo->loop_table[i], places);
    for (bbattribute *bb : reachable_blocks(minfo)) {
        ranges.bb = bb;
        ranges.mark_carried();
    }
    until_stable(reachable_blocks(minfo), [&](bbattribute *bb) {
        ranges.bb = bb;
        return ranges.look_where_read();
    });
}

}  // namespace

int keep_doubles_in_range(methodinformation *minfo) {
    if (minfo->max_fp_stack == 0) return 0;
    bool computes = false;
    int longest = 0;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        longest = std::max(longest, bb->n_code);
        for (cattr *c : operations(bb)) {
            if (!can_leave_range(c)) continue;
            computes = true;
            if (Is_no_livevar_minfo(minfo)) keep_in_range(c);
        }
    }
    if (computes && !Is_no_livevar_minfo(minfo)) look_where_needed(minfo, longest);
    return 0;
}
