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
//     a product of what rounds or calls have      factorial(n) / (factorial(k) * factorial(n - k))
//     made, before a quotient, a root or a
//     constant factor                             while (x / 2 * 2 == x) x /= 2;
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
    CARRIED = 4,  // a loop's next round may find it so: who computes with it looks
    GROWN = 8,    // other rounds or calls have made it: its products may well leave the range
    LASTING = BEYOND | CARRIED | GROWN,
    // Constants of this block:
    ZERO = 16,
    ORDINARY = 32,  // what is beyond the range compares with it as it would within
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

struct Ranges {
    methodinformation *minfo;
    uint8_t *anywhere;  // by local: facts of what it holds between blocks
    uint8_t *now;       // ... and of what it holds here
    cattr **code;       // room for a block's operations, each behind a look at two operands

    // `found`: what the loop's next round finds.
    void note_carried(const loopattribute *level, LocalSet found) {
        for (int i = 0; i < level->n_bb; ++i)
            for (const cattr *c : operations(level->bb_table[i]))
                if (is_double_local(dest_cattr(c)) && found.has(GET_DEST(c))) anywhere[GET_DEST(c)] = GROWN;
    }

    void note_carried(const loopinformation *loop, const int32_t *places) {
        if (Is_valid_loop(loop)) {
            for (int i = 0; i < loop->nest_level; ++i) {
                const loopattribute *level = loop->inner[i];
                const int entry = level->ent ? level->ent : level->top_index;
                note_carried(level, live_at_entry(minfo, minfo->bb_table[entry]));
            }
            return;
        }
        // It has several entries: a round begins where an edge leads back.
        const int n_words = bit_words(n_set_members(minfo));
        const LocalSet found{wmem_new<uint32_t>(minfo->wsid_local, n_words)};
        for (int i = 0; i < loop->outer->n_bb; ++i) {
            const bbattribute *bb = loop->outer->bb_table[i];
            for (int to : std::span(bb->fwd_entry, bb->n_fwd_entry)) {
                if (places[to] > places[bb->bb_id]) continue;
                const LocalSet live = live_at_entry(minfo, minfo->bb_table[to]);
                for (int word = 0; word < n_words; ++word) found.words[word] |= live.words[word];
            }
        }
        note_carried(loop->outer, found);
    }

    // Also in other loops: where several rounds have become one, only the loop for the rest of them tells.
    void mark_carried(const bbattribute *bb) {
        for (cattr *c : operations(bb)) {
            if (!is_double_local(dest_cattr(c)) || !anywhere[GET_DEST(c)]) continue;
            if (can_leave_range(c) && !adds_up(c))
                keep_in_range(c);
            else
                anywhere[GET_DEST(c)] |= CARRIED;
        }
    }

    // Where a round ends in a handler, no loop tells: nothing leads there but exceptions.
    void mark_handler(const bbattribute *bb) {
        for (cattr *c : operations(bb))
            if (can_leave_range(c)) keep_in_range(c);
    }

    int facts_of(const dunit *operand) const {
        return is_double_local(operand) ? now[data_dunit(operand)] : 0;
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
        int some = Is_call_cattr(c) ? GROWN : 0, all = GROWN;
        for_each_source(c, [&](const dunit *source) {
            some |= facts_of(source);
            if (!(facts_of(source) & (ZERO | ORDINARY))) all &= facts_of(source);
        });
        if (keeps_distance(c)) return some & LASTING;
        if (!can_leave_range(c)) return some & GROWN;
        const int grown = changes_itself(c) ? GROWN : Get_SUBOP(c) == OP_MUL ? some & GROWN : all;
        if (c->quadruple.quad_flags2 & QF2_WITHIN_RANGE) return grown;
        const int beyond = is_sum(c) ? (some & BEYOND) | TOO_LARGE : BEYOND;
        return beyond | grown | (anywhere[GET_DEST(c)] & CARRIED);
    }

    // x / 2 * 2
    bool scales(const cattr *c) const {
        return Get_OPC(c) == OPC_DOP2 && Get_SUBOP(c) == OP_MUL &&
               (facts_of(src1_cattr(c)) | facts_of(src2_cattr(c))) & ORDINARY;
    }

    // Whether the operand must be looked at before it is used.
    bool asks(const cattr *c, const dunit *source) const {
        const int facts = facts_of(source);
        if (!(facts & BEYOND)) return false;
        if (keeps_distance(c)) return is_double_local(dest_cattr(c)) && anywhere[GET_DEST(c)] & CARRIED;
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
                if (facts & (CARRIED | GROWN) && (brings_back(c) || scales(c))) return true;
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

    // True: more is known of some local.
    bool look_where_read(bbattribute *bb) {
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
        }
        const LocalSet live = live_at_exit(minfo, bb);
        for (const cattr *c : std::span(code, end)) {
            if (!is_double_local(dest_cattr(c))) continue;
            const int local = GET_DEST(c), left = live.has(local) ? now[local] & LASTING : 0;
            learns |= left & ~anywhere[local];
            now[local] = anywhere[local] |= left;
        }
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
    Ranges ranges{minfo, wmem_new<uint8_t>(pool, minfo->nlocals), wmem_new<uint8_t>(pool, minfo->nlocals),
                  wmem_new<cattr *>(pool, 3 * longest)};
    auto *places = wmem_new<int32_t>(pool, minfo->n_bb);  // by block: where it stands in the order of all
    for (int i = 0; i < minfo->n_dfs_list; ++i) places[minfo->dfs_list[i]] = i;
    for (int i = 0; i < minfo->n_loops; ++i) ranges.note_carried(minfo->loop_table[i], places);
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        if (Is_inloop_bbattr(bb))
            ranges.mark_carried(bb);
        else if (bb->attr & BBATTR_WITHIN_EXCEPTION_HANDLE_CODE)
            ranges.mark_handler(bb);
    }
    std::copy_n(ranges.anywhere, minfo->nlocals, ranges.now);
    until_stable(reachable_blocks(minfo), [&](bbattribute *bb) { return ranges.look_where_read(bb); });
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
