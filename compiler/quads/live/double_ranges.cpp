// Marks the results that must be brought into the range of a double.
//
// The x87 unit has wider exponents: in a register, what is beyond the largest double is still finite, and
// what is below the smallest one is not 0. To look at a result costs as much as to compute it. Ordinary
// numbers leave the range step by step: from round to round, from call to call, or in a field that each call
// changes. Marked is what a loop's next round or a compare finds of them:
//
//     while (x / 2 > 0) x /= 2;        while (halfShare() > 0) share /= 2;
//
// Others are looked at where they are read, by an operation of its own: what a method returns, and what a
// loop has added up, which would cost too much in each of its rounds:
//
//     return n * factorial(n - 1);     for (...) s += a[i] * b[i];  return Math.sqrt(s);
//
// Needs the live sets.

#include <algorithm>
#include <cmath>

#include "graph/until_stable.h"
#include "ir/effects.h"
#include "ir/local_set.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/quads.h"
#include "quads/simplify/constants.h"

namespace {

// What is known of a value. The first four say what it is computed from, and are also a set: WIDE * set is
// what may have brought it beyond the range, SHOWN * set is which of that somebody would find out.
enum Fact : uint16_t {
    FROM_MEMORY = 1,  // a field or an element
    FROM_CALLER = 2,  // a parameter
    FROM_CALLEE = 4,  // the result of a call
    FROM_ROUND = 8,   // what the loop's last round has left
    FROM_ANY = 15,
    FROM_OTHERS_THAN_MEMORY = FROM_ANY - FROM_MEMORY,
    ADDED_UP = 16,  // a loop's sum
    WIDE = 32,
    SHOWN = 1024,
    // Only in the sets, the last one only in that of SHOWN:
    BY_SUM = 16,    // it is the sum of numbers that need not be ordinary
    ADDED_TO = 32,  // more will be added to it
};

bool is_double_local(const dunit *operand) {
    return is_local_dunit(operand) && Get_type_dunit(operand) == QTYPE_DOUBLE;
}

bool is_sum(const cattr *c) { return Get_SUBOP(c) == OP_ADD || Get_SUBOP(c) == OP_SUB; }
bool can_leave_range(const cattr *c) {
    return Get_OPC(c) == OPC_DOP2 && (is_sum(c) || Get_SUBOP(c) == OP_MUL || Get_SUBOP(c) == OP_DIV);
}

// The result is as far from 0 as the source.
bool keeps_distance(const cattr *c) {
    if (Get_OPC(c) == OPC_DOP1) return Get_SUBOP(c) == OP_NEG || Get_SUBOP(c) == OP_ABS;
    return does(c, P_COPIES) && is_double_local(dest_cattr(c));
}

bool brings_back(const cattr *c) {
    if (Get_OPC(c) == OPC_DOP1) return Get_SUBOP(c) == OP_SQRT;
    return Get_OPC(c) == OPC_DOP2 && (Get_SUBOP(c) == OP_DIV || Get_SUBOP(c) == OP_REM);
}

// What a compare with the operand shows. Beside a constant of this block, other than 0 and infinity, that is
// nothing: what is beyond the range compares as it would within. Who names infinity asks for all.
int shown_beside(const bbattribute *bb, int at, const dunit *operand) {
    while (--at >= 0) {
        const cattr *c = bb->code[at];
        if (Get_REMOVED(c) || !words_of(dest_cattr(c)).overlap(words_of(operand))) continue;
        if (Get_OPC(c) != OPC_DCONST) break;
        const double constant = constant_of({src1_cattr(c)->u, Get_IMM32(c)}).real;
        return std::isinf(constant) ? FROM_ANY | BY_SUM : std::isnormal(constant) ? 0 : FROM_ANY;
    }
    return FROM_OTHERS_THAN_MEMORY;
}

// s += a[i] * b[i]
bool adds_up(const cattr *c) {
    const dunit *sum = dest_cattr(c);
    return is_sum(c) && (is_same_value(sum, src1_cattr(c)) || is_same_value(sum, src2_cattr(c)));
}

void keep_in_range(cattr *c) { c->quadruple.quad_flags2 |= QF2_WITHIN_RANGE; }

constexpr int FARTHEST = 250;  // in operations: what is read so long after it was made counts as shown

struct Ranges {
    methodinformation *minfo;
    uint16_t *at_entry;  // by block and local: what is known of the value that the block begins with
    uint16_t *now;       // by local: ... of the one that it has within a block
    uint8_t *carried;    // by local: whether some loop finds it again in its next round
    int32_t *places;     // by block: where it stands in the order of all
    bool changed;

    uint16_t &entry_facts(int bb, int local) const { return at_entry[bb * minfo->nlocals + local]; }

    void learn(int bb, int local, int facts) {
        uint16_t &known = entry_facts(bb, local);
        changed |= facts & ~known;
        known |= facts;
    }

    template <typename Visit>
    static void for_each_successor(const bbattribute *bb, Visit visit) {
        for (int i = 0; i < bb->n_fwd_entry; ++i) visit(bb->fwd_entry[i]);
    }

    // What the loop changes and finds again when a round begins at `entry`.
    void find_carried(const loopattribute *level, const bbattribute *entry) {
        for (int i = 0; i < level->n_bb; ++i)
            for (const cattr *c : operations(level->bb_table[i]))
                if (is_double_local(dest_cattr(c)) && live_at_entry(minfo, entry).has(GET_DEST(c))) {
                    learn(entry->bb_id, GET_DEST(c), FROM_ROUND | SHOWN * FROM_OTHERS_THAN_MEMORY);
                    carried[GET_DEST(c)] = true;
                }
    }
    void find_carried(const loopinformation *loop) {
        for (int i = 0; Is_valid_loop(loop) && i < loop->nest_level; ++i) {
            const loopattribute *level = loop->inner[i];
            find_carried(level, minfo->bb_table[level->ent ? level->ent : level->top_index]);
        }
        // Others have several entries: a round begins where an edge leads back.
        for (int i = 0; !Is_valid_loop(loop) && i < loop->outer->n_bb; ++i) {
            const bbattribute *bb = loop->outer->bb_table[i];
            for_each_successor(bb, [&](int to) {
                if (places[to] <= places[bb->bb_id]) find_carried(loop->outer, minfo->bb_table[to]);
            });
        }
    }

    int shown_behind(const bbattribute *bb, int local) const {
        int shown = 0;
        for_each_successor(bb, [&](int to) { shown |= entry_facts(to, local) / SHOWN; });
        return shown;
    }

    int shown_by(const bbattribute *bb, int at, const dunit *source) const {
        const cattr *c = bb->code[at];
        switch (Get_OPC(c)) {
            case OPC_DCMP2:
            case OPC_DCMP2_JMP:
                return shown_beside(bb, at, source == src1_cattr(c) ? src2_cattr(c) : src1_cattr(c));
            default:  // a quotient or root brings it back as another number; a sum or product is asked itself
                if (brings_back(c)) return FROM_CALLEE | FROM_ROUND;
                if (adds_up(c) && is_same_value(dest_cattr(c), source)) return ADDED_TO;
                return keeps_distance(c) ? shown(bb, at) : 0;
        }
    }

    // Of the operation's result.
    int shown(const bbattribute *bb, int at) const {
        const dunit *value = dest_cattr(bb->code[at]);
        const bool has_rounds = carried[data_dunit(value)] && Is_inloop_bbattr(bb);  // perhaps several
        return shown_later(bb, at, value, has_rounds ? FROM_OTHERS_THAN_MEMORY : 0);
    }

    // Of a value that is there behind the operation.
    int shown_later(const bbattribute *bb, int at, const dunit *value, int shown) const {
        bool is_stored = false, dies = false;
        for (int i = at + 1; i < bb->n_code && !dies; ++i) {
            cattr *c = bb->code[i];
            if (i - at > FARTHEST) return FROM_OTHERS_THAN_MEMORY;
            if (Get_REMOVED(c)) continue;
            dies = words_of(dest_cattr(c)).overlap(words_of(value));
            for_each_source(c, [&](const dunit *source) {
                if (!is_same_value(value, source)) return;
                shown |= shown_by(bb, i, source);
                is_stored |= memory_changed(c) != 0;
                dies |= Get_lastuse_tag(tag_dunit(source));
            });
        }
        if (!dies) shown |= shown_behind(bb, data_dunit(value));
        return shown & ~ADDED_TO && is_stored ? FROM_ANY | BY_SUM
                                              : shown;  // memory would hold another number
    }

    void find_shown(bbattribute *bb) {
        std::fill_n(now, minfo->nlocals, false);  // whether the block has changed it
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            for_each_source(c, [&](const dunit *source) {
                if (is_double_local(source) && !now[data_dunit(source)])
                    learn(bb->bb_id, data_dunit(source), SHOWN * shown_by(bb, i, source));
            });
            if (is_double_local(dest_cattr(c))) now[GET_DEST(c)] = true;
        }
        for (int local = 0; local < minfo->nlocals; ++local)
            if (!now[local]) learn(bb->bb_id, local, SHOWN * shown_behind(bb, local));
    }

    // A sum of ordinary numbers stays where they are, but for one that doubles round by round or call by
    // call.
    int facts_of(cattr *c) const {
        const bool loads = does(c, P_LOADS) && !does(c, P_MAKES_CONSTANT);
        int some = Is_call_cattr(c) ? FROM_CALLEE : loads ? FROM_MEMORY : 0;
        int all = FROM_ROUND | FROM_CALLEE;
        for_each_source(c, [&](const dunit *source) {
            const int facts = is_double_local(source) ? now[data_dunit(source)] % SHOWN : 0;
            some |= facts;
            all &= facts;
        });
        if (!keeps_distance(c)) some &= ~ADDED_UP;
        if (!can_leave_range(c)) return keeps_distance(c) ? some : some & FROM_ANY;
        return some | WIDE * (is_sum(c) ? all | BY_SUM : some & FROM_ANY);
    }

    // What a loop has added up, and nobody adds to.
    bool is_total(const bbattribute *bb, int at, const dunit *source) const {
        if (!(now[data_dunit(source)] & ADDED_UP)) return false;
        return Get_lastuse_tag(tag_dunit(source)) || !(shown_later(bb, at, source, 0) & ADDED_TO);
    }

    // Whether the operand must be looked at before it is used.
    bool asks(const bbattribute *bb, int at, const dunit *source) const {
        if (!is_double_local(source) || now[data_dunit(source)] % SHOWN < WIDE) return false;
        if (Get_OPC(bb->code[at]) == OPC_DRETURN) return true;
        const int shown = shown_by(bb, at, source);
        const bool computes = can_leave_range(bb->code[at]) && !(shown & ADDED_TO);
        return shown & BY_SUM || ((computes || shown & FROM_ANY) && is_total(bb, at, source));
    }

    void look_before(bbattribute *bb, int at, int local) {
        cattr *look = new_operation(minfo, bb->code[at], OPC_DOP1);
        look->index = OP_ROUND;
        read_local(look, local, QTYPE_DOUBLE);
        write_local(look, local, QTYPE_DOUBLE);
        cattr **code = wmem_new<cattr *>(minfo->wsid, bb->n_code + 1);
        *std::copy_n(bb->code, at, code) = look;
        std::copy(bb->code + at, bb->code + bb->n_code, code + at + 1);
        bb->code = code;
        ++bb->n_code;
        ++minfo->n_code;
        now[local] &= FROM_ANY;
    }

    void mark(bbattribute *bb) {
        std::copy_n(&entry_facts(bb->bb_id, 0), minfo->nlocals, now);
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            for_each_source(c, [&](const dunit *source) {
                if (asks(bb, i, source)) look_before(bb, i++, data_dunit(source));
            });
            if (!is_double_local(dest_cattr(c))) continue;
            int facts = facts_of(c);
            int wide = facts / WIDE;
            if (carried[GET_DEST(c)] && adds_up(c)) {  // who reads the total asks
                wide &= FROM_ROUND | FROM_CALLEE;
                facts |= ADDED_UP;
            }
            if (wide && can_leave_range(c) && wide & shown(bb, i)) {
                keep_in_range(c);
                facts &= FROM_ANY;
            }
            now[GET_DEST(c)] = facts;
        }
        const LocalSet live = live_at_exit(minfo, bb);
        for (int local = 0; local < minfo->nlocals; ++local)
            if (now[local] % SHOWN && live.has(local))
                for_each_successor(bb, [&](int to) { learn(to, local, now[local] % SHOWN); });
    }
};

void mark_growing(methodinformation *minfo) {
    const int n = minfo->nlocals;
    Ranges ranges{minfo,
                  wmem_new<uint16_t>(minfo->wsid_local, minfo->n_bb * n),
                  wmem_new<uint16_t>(minfo->wsid_local, n),
                  wmem_new<uint8_t>(minfo->wsid_local, n),
                  wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb),
                  false};
    for (int i = 0; i < minfo->n_dfs_list; ++i) ranges.places[minfo->dfs_list[i]] = i;
    std::fill_n(&ranges.entry_facts(1, 0), minfo->args_size, FROM_CALLER);
    for (int i = 0; i < minfo->n_loops; ++i) ranges.find_carried(minfo->loop_table[i]);
    const auto visit_all = [&](void (Ranges::*visit)(bbattribute *)) {
        until_stable(reachable_blocks(minfo), [&](bbattribute *bb) {
            ranges.changed = false;
            (ranges.*visit)(bb);
            return ranges.changed;
        });
    };
    visit_all(&Ranges::find_shown);
    visit_all(&Ranges::mark);
}

}  // namespace

int keep_doubles_in_range(methodinformation *minfo) {
    if (minfo->max_fp_stack == 0) return 0;
    constexpr int64_t MOST_FACTS = 1 << 20;
    const bool is_large = Is_no_livevar_minfo(minfo) || int64_t{minfo->n_bb} * minfo->nlocals > MOST_FACTS;
    bool computes = false;
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb)) {
            if (!can_leave_range(c)) continue;
            computes = true;
            if (is_large) keep_in_range(c);
        }
    if (computes && !is_large) mark_growing(minfo);
    return 0;
}
