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
//     have made, before a division, a root or a
//     product with what they have not made        while (x / base * base == x) x /= base;
//
// The first is marked where it is computed. The others are looked at where they are read, by an operation of
// its own; what a loop only reads, before the loop.
//
// Needs the live sets.

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "graph/until_stable.h"
#include "ir/effects.h"
#include "ir/local_set.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/quads.h"
#include "quads/simplify/constants.h"

namespace {

// What may be known of the value in a local.
enum Fact {
    BEYOND,  // it may be beyond the range
    GROWN,   // rounds or calls have made it: what comes of it may well leave the range
    ADDED,   // a loop has added it up
    N_LASTING,
    // Of what this block has computed:
    ORDINARY = N_LASTING,  // a constant: what is beyond the range compares with it as it would within
    ZERO,                  // a constant: so does a sum with this one
    SUM,                   // it adds what has the range, and may be too large, but not too small
    N_FACTS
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

// Adds the members of `more`, and says whether some are new.
bool unite(uint32_t *set, const uint32_t *more, int n_words) {
    uint32_t news = 0;
    for (int i = 0; i < n_words; ++i) {
        news |= more[i] & ~set[i];
        set[i] |= more[i];
    }
    return news != 0;
}

// In the pass words of a block.
enum BlockWord {
    TO_VISIT,      // more is known at its entry, or asked at its end
    ASKED_BEHIND,  // the set of locals that it must look at for a loop behind it; null = none
};

struct Ranges {
    methodinformation *minfo;
    int n_words;            // in a set of locals
    uint32_t *carried;      // by loop, first outside of all: the doubles that a next round finds
    uint32_t *at_entry;     // by block and lasting fact: the locals of which it is known there
    uint32_t *now;          // by fact: the locals of which it is known here
    LocalSet carried_here;  // by the block's loop
    cattr **code, **end;    // the block's operations, with room for looks at all they read and at all locals
    bool looks, learns;     // there are new looks; some block must be visited again

    Ranges(methodinformation *m, int longest) : minfo(m), n_words(bit_words(n_set_members(m))) {
        carried = new_sets(m->n_loops + 1);
        at_entry = new_sets(m->n_bb * N_LASTING);
        now = new_sets(N_FACTS);
        for (loopinformation *loop : std::span(m->loop_table, m->n_loops))
            loop->pass_word[0] = reinterpret_cast<uintptr_t>(new_sets(loop->nest_level));
        code = wmem_new<cattr *>(m->wsid_local, 3 * longest + m->nlocals);
    }

    uint32_t *new_sets(int n) const { return wmem_new<uint32_t>(minfo->wsid_local, n * n_words); }
    LocalSet carried_in(const loopinformation *loop) const {
        return {carried + (loop ? loop->id + 1 : 0) * n_words};
    }
    LocalSet known(Fact fact) const { return {now + fact * n_words}; }

    static bool is_around(const loopinformation *loop, const loopinformation *inner) {
        while (inner && inner != loop) inner = inner->outside;
        return inner;
    }
    // Each round begins at the entry, also with several ways in: what goes round beside it is a loop inside.
    // What is only read once the test there has ended the loop, no round finds.
    LocalSet found_by_rounds(const loopinformation *loop, const loopattribute *level) const {
        const bbattribute *start = level->bwd_entry;
        LocalSet found{new_sets(1)};
        for (cattr *c : operations(start))
            for_each_source(c, [&](const dunit *source) {
                if (is_double_local(source)) found.add(data_dunit(source));
            });
        for (int to : std::span(start->fwd_entry, start->n_fwd_entry)) {
            const bbattribute *bb = minfo->bb_table[to];
            if (Is_inloop_bbattr(bb) && is_around(loop, minfo->loop_table[bb->loop_id]))
                unite(found.words, live_at_entry(minfo, bb).words, n_words);
        }
        for (int i = 0; i < n_words; ++i) found.words[i] &= live_at_entry(minfo, start).words[i];
        return found;
    }

    static const loopattribute *level_of(const loopinformation *loop, int nest_level) {
        return Is_valid_loop(loop) ? loop->inner[nest_level] : loop->outer;
    }
    // By the operations of one level of nested loops.
    LocalSet written_in(const loopinformation *loop, int nest_level) const {
        return {reinterpret_cast<uint32_t *>(loop->pass_word[0]) + nest_level * n_words};
    }

    void note_written(const loopinformation *loop) {
        const LocalSet carried = carried_in(loop);
        LocalSet written;
        const auto note_found = [&](const loopinformation *by, const loopattribute *level) {
            const WorkScope set(minfo->wsid_local);
            const LocalSet found = found_by_rounds(by, level);
            for (int i = 0; i < n_words; ++i) carried.words[i] |= found.words[i] & written.words[i];
        };
        for (int i = 0; i < loop->nest_level; ++i) {
            const loopattribute *level = level_of(loop, i);
            written = written_in(loop, i);
            for (const bbattribute *bb : std::span(level->bb_table, level->n_bb))
                for (const cattr *c : operations(bb))
                    if (is_double_local(dest_cattr(c))) written.add(GET_DEST(c));
            note_found(loop, level);
        }
        for (const loopinformation *around = loop->outside; around; around = around->outside) {
            unite(written_in(around, 0).words, written.words, n_words);
            note_found(around, around->outer);
        }
        // Some rounds may have moved before the loop.
        while (loop) {
            loop = loop->outside;
            unite(carried_in(loop).words, carried.words, n_words);
        }
    }

    bool is_carried(const dunit *operand) const {
        return is_double_local(operand) && carried_here.has(data_dunit(operand));
    }
    bool is(Fact fact, const dunit *operand) const {
        return is_double_local(operand) && known(fact).has(data_dunit(operand));
    }
    bool has_grown(const dunit *operand) const { return is(GROWN, operand) || is_carried(operand); }
    void note(Fact fact, int local, bool holds) { holds ? known(fact).add(local) : known(fact).drop(local); }

    // x *= 2: where the rounds of a short loop stand one behind the other, no loop tells.
    bool changes_itself(const cattr *c) const {
        return can_leave_range(c) && GET_DEST(c) < minfo->nlocals_before_quad &&
               (is_same_value(dest_cattr(c), src1_cattr(c)) || is_same_value(dest_cattr(c), src2_cattr(c)));
    }

    void note_result(cattr *c) {
        bool beyond = can_leave_range(c) && !(c->quadruple.quad_flags2 & QF2_WITHIN_RANGE);
        const bool carried = is_carried(dest_cattr(c));
        bool grown = carried || Is_call_cattr(c) || changes_itself(c), added = carried && adds_up(c);
        bool sum = is_sum(c) || keeps_distance(c);
        for_each_source(c, [&](const dunit *source) {
            beyond |= keeps_distance(c) && is(BEYOND, source);
            added |= keeps_distance(c) && is(ADDED, source);
            grown |= has_grown(source);
            sum &= is(SUM, source) || !is(BEYOND, source);
        });
        note(BEYOND, GET_DEST(c), beyond);
        note(GROWN, GET_DEST(c), grown);
        note(ADDED, GET_DEST(c), added);
        note(SUM, GET_DEST(c), sum);
        const double constant = Get_OPC(c) == OPC_DCONST ? constant_source(c, src1_cattr(c)).real : NAN;
        note(ORDINARY, GET_DEST(c), std::isnormal(constant));
        note(ZERO, GET_DEST(c), constant == 0);
        // x = start; the test before the first round may read either
        if (does(c, P_COPIES) && is_carried(dest_cattr(c)) && is_double_local(src1_cattr(c)))
            known(GROWN).add(data_dunit(src1_cattr(c)));
    }

    // x / base * base, where x * 2 is x + x by now. Not 2 * x * y, where rounds have made both.
    bool scales(const cattr *c) const {
        if (is_sum(c)) return is_same_value(src1_cattr(c), src2_cattr(c));
        return Get_OPC(c) == OPC_DOP2 && Get_SUBOP(c) == OP_MUL &&
               !(has_grown(src1_cattr(c)) && has_grown(src2_cattr(c)));
    }

    // The answer is the same within the range: if (v == v) ...  if (x - y < 0) ...
    bool compares_alike(const cattr *c, const dunit *source) const {
        const auto with = [&](Fact fact) { return is(fact, src1_cattr(c)) || is(fact, src2_cattr(c)); };
        return is_same_value(src1_cattr(c), src2_cattr(c)) || with(ORDINARY) ||
               (with(ZERO) && is(SUM, source));
    }

    // Whether the operand must be looked at before it is used.
    bool asks(const cattr *c, const dunit *source) const {
        if (!is(BEYOND, source)) return false;
        if (keeps_distance(c)) return is_carried(dest_cattr(c));
        switch (Get_OPC(c)) {
            case OPC_DRETURN:
                return true;
            case OPC_DCMP2:
            case OPC_DCMP2_JMP:
                return !compares_alike(c, source);
            default:
                if (has_grown(source) && (brings_back(c) || scales(c))) return true;
                return is(ADDED, source) && can_leave_range(c) && !(is_carried(source) && adds_to(source, c));
        }
    }

    // What the loop around the block only reads is looked at before it, by the blocks that lead there.
    bool is_left_to_others(const bbattribute *bb, int local) {
        if (!Is_inloop_bbattr(bb)) return false;
        const loopinformation *loop = minfo->loop_table[bb->loop_id];
        const int nest_level = Is_valid_loop(loop) ? bb->nest_level : 0;
        if (written_in(loop, nest_level).has(local)) return false;
        for (const bblist *from = level_of(loop, nest_level)->pre_entry; from; from = from->next) {
            uintptr_t &asked = from->bb->pass_word[ASKED_BEHIND];
            if (!asked) asked = reinterpret_cast<uintptr_t>(new_sets(1));
            if (mark_bit(reinterpret_cast<uint32_t *>(asked), local))
                from->bb->pass_word[TO_VISIT] = learns = true;
        }
        return true;
    }

    void look_at(const bbattribute *bb, int local) {
        known(BEYOND).drop(local);
        if (is_left_to_others(bb, local)) return;
        cattr *look = *end++ = new_operation(minfo, bb->code[0], OPC_DOP1);
        look->index = OP_ROUND;
        read_local(look, local, QTYPE_DOUBLE);
        write_local(look, local, QTYPE_DOUBLE);
        looks = true;
    }

    // Before the branch.
    void look_for_loops_behind(const bbattribute *bb) {
        const auto *asked = reinterpret_cast<const uint32_t *>(bb->pass_word[ASKED_BEHIND]);
        if (!asked) return;
        cattr **const first = end;
        for (int i = 0; i < n_words; ++i)
            for (int bit : set_bits(asked[i] & known(BEYOND).words[i])) look_at(bb, 32 * i + bit);
        if (cattr **last = terminator_of(bb)) std::rotate(std::find(code, first, *last), first, end);
    }

    bool look_where_read(bbattribute *bb) {
        if (!std::exchange(bb->pass_word[TO_VISIT], false)) return false;
        const int n_lasting = N_LASTING * n_words;
        std::copy_n(at_entry + bb->bb_id * n_lasting, n_lasting, now);
        std::fill_n(now + n_lasting, N_FACTS * n_words - n_lasting, 0);
        carried_here = carried_in(Is_inloop_bbattr(bb) ? minfo->loop_table[bb->loop_id] : nullptr);
        // Where a round ends in a handler, no loop tells: nothing leads there but exceptions.
        const bool in_handler = !Is_inloop_bbattr(bb) && bb->attr & BBATTR_WITHIN_EXCEPTION_HANDLE_CODE;
        end = code;
        looks = learns = false;
        for (cattr *c : operations(bb)) {
            for_each_source(c, [&](const dunit *source) {
                if (asks(c, source)) look_at(bb, data_dunit(source));
            });
            *end++ = c;
            if (!is_double_local(dest_cattr(c))) continue;
            if (can_leave_range(c) && (in_handler || (is_carried(dest_cattr(c)) && !adds_up(c))))
                keep_in_range(c);
            note_result(c);
        }
        look_for_loops_behind(bb);
        for (int to : std::span(bb->fwd_entry, bb->n_fwd_entry)) {
            if (!unite(at_entry + to * n_lasting, now, n_lasting)) continue;
            minfo->bb_table[to]->pass_word[TO_VISIT] = learns = true;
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
    Ranges ranges(minfo, longest);
    for (bbattribute *bb : std::span(minfo->bb_table, minfo->n_bb)) {
        bb->pass_word[TO_VISIT] = true;
        bb->pass_word[ASKED_BEHIND] = 0;
    }
    for (int i = 0; i < minfo->n_loops; ++i) ranges.note_written(minfo->loop_table[i]);
    until_stable(reachable_blocks(minfo), [&](bbattribute *bb) { return ranges.look_where_read(bb); });
}

}  // namespace

int keep_doubles_in_range(methodinformation *minfo) {
    if (minfo->max_fp_stack == 0) return 0;
    // The lower levels have the loops of the bytecode: where a jsr leads back, there may be no way into one.
    const bool knows_rounds = !Is_no_livevar_minfo(minfo) && !Is_attr_minfo(minfo, MATTR_NO_OPTIMIZE);
    bool computes = false;
    int longest = 0;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        longest = std::max(longest, bb->n_code);
        for (cattr *c : operations(bb)) {
            if (!can_leave_range(c)) continue;
            computes = true;
            if (!knows_rounds) keep_in_range(c);
        }
    }
    if (computes && knows_rounds) look_where_needed(minfo, longest);
    return 0;
}
