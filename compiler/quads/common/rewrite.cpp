// Operations whose value is at hand read it or go; those that computed it keep it in a new local.
//
// A local is made only where somebody will read it, and nothing is read for an operation that goes itself:
// once `a[i - 1]` is at hand, neither `i - 1` nor its check is needed.

#include <algorithm>

#include "graph/until_stable.h"
#include "memory/pool.h"
#include "quads/common/common.h"
#include "quads/form/operand_rules.h"
#include "trace/trace.h"

namespace {

constexpr int NEAR = 64;  // how far to look for the null check of an access

bool can_go(const cattr *c) {
    return does(c, P_COPIES | P_MAKES_CONSTANT | P_FOLDS | P_LOADS) && !may_raise(c) && !memory_changed(c);
}

struct Rewrite {
    Commoning &g;
    const bbattribute *bb;
    int16_t const *found;
    CommonAction *actions;
    const Changes *changes;

    Rewrite(Commoning &g, const bbattribute *bb)
        : g(g),
          bb(bb),
          found(g.found + g.first_op[bb->bb_id]),
          actions(g.actions + g.first_op[bb->bb_id]),
          changes(g.changes + g.first_op[bb->bb_id]) {}

    df_data &sets() const { return g.blocks[bb->bb_id]; }
    bool is_gone(int i) const { return Get_REMOVED(bb->code[i]) || actions[i] == ACTION_DROP; }

    // The expression of the run that the operation computes, or a store leaves; null: none.
    const exprtable_entry *expr_at(int i) const {
        const exprtable_entry *e = found[i] < 0 ? nullptr : g.exprtable + found[i];
        return e && e->bit >= 0 ? e : nullptr;
    }

    // Calls `visit(position, at hand)` for each operation, with what was at hand before its result was
    // written.
    template <typename Visit>
    void walk(Visit visit) const {
        ExprSet at_hand = sets().in_OPT;
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            at_hand &= ~changes[i].before;
            visit(i, at_hand);
            if (const exprtable_entry *e = expr_at(i)) at_hand |= expr_bit(e->bit);
            at_hand &= ~changes[i].by_result;
        }
    }

    // ---- First: whose value is at hand

    int last_write(int before, const dunit *operand) const {
        for (int i = before - 1; i >= std::max(0, before - NEAR); --i)
            if (!is_gone(i) && words_of(dest_cattr(bb->code[i])).overlap(words_of(operand))) return i;
        return -1;
    }

    // The reference has been followed before, so it is not null. A check before another access is that one's:
    // it must outlive it.
    void drop_null_check(int before, const dunit *reference) const {
        for (int i = before - 1; i >= std::max(0, before - NEAR); --i) {
            if (is_gone(i)) continue;
            cattr *c = bb->code[i];
            if (words_of(dest_cattr(c)).overlap(words_of(reference))) return;
            if (!does(c, P_DEREFERENCES) || !words_of(reference_of(c)).overlap(words_of(reference))) continue;
            if (Get_OPC(c) == OPC_NULLCHECK) actions[i] = ACTION_DROP;
            return;
        }
    }

    void find_uses() const {
        walk([this](int i, ExprSet at_hand) {
            const exprtable_entry *e = expr_at(i);
            const cattr *c = bb->code[i];
            if (!e || !(at_hand & expr_bit(e->bit))) return;
            if (Get_OPC(c) == OPC_SIZECHECK) {
                actions[i] = ACTION_DROP;
                const int length = last_write(i, src2_cattr(c));
                if (length >= 0 && Get_OPC(bb->code[length]) == OPC_ARRAYLENGTH)
                    drop_null_check(length, src1_cattr(bb->code[length]));
            } else if (is_local_dunit(dest_cattr(c))) {
                actions[i] = ACTION_USE;
                if (does(c, P_DEREFERENCES)) drop_null_check(i, src1_cattr(c));
            }
        });
    }

    // ---- Second: whose result nobody reads

    void drop_unneeded(uint8_t *needed) const {
        std::copy_n(g.crosses, g.n_slots, needed);
        const auto for_each_slot = [&](const dunit *operand, auto visit) {
            const LocalWords words = words_of(operand);
            for (int i = words.first; i < words.end(); ++i)
                if (g.first_slot <= i && i < g.first_slot + g.n_slots) visit(needed[i - g.first_slot]);
        };
        for (int i = bb->n_code - 1; i >= 0; --i) {
            if (is_gone(i)) continue;
            cattr *c = bb->code[i];
            int n_unneeded = 0;
            for_each_slot(dest_cattr(c), [&](uint8_t &slot) { n_unneeded += !slot; });
            const LocalWords written = words_of(dest_cattr(c));
            const bool may_serve_others = expr_at(i) && actions[i] != ACTION_USE;
            if (written.n > 0 && n_unneeded == written.n && !may_serve_others && can_go(c)) {
                actions[i] = ACTION_DROP;
                continue;
            }
            for_each_slot(dest_cattr(c), [](uint8_t &slot) { slot = 0; });
            if (actions[i] == ACTION_USE) continue;
            for_each_source(
                c, [&](const dunit *source) { for_each_slot(source, [](uint8_t &slot) { slot = 1; }); });
        }
    }

    // ---- Third: which values must be kept

    void find_needs() const {
        ExprSet from_entry = sets().in_OPT;
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            from_entry &= ~changes[i].before;
            if (actions[i] == ACTION_USE) sets().n_need |= from_entry & expr_bit(expr_at(i)->bit);
            from_entry &= ~changes[i].by_result;
        }
    }

    // Marks the operations whose value is kept. Gives the expressions to compute at the block's end.
    ExprSet find_caches() const {
        int last[MAX_EXPRS];
        ExprSet computed = 0;  // here, and still valid: at `last`
        ExprSet at_end = sets().in_OPT;
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            computed &= ~changes[i].before;
            at_end &= ~changes[i].before;
            if (const exprtable_entry *e = expr_at(i)) {
                const ExprSet set = expr_bit(e->bit);
                if (actions[i] == ACTION_USE && computed & set) actions[last[e->bit]] = ACTION_CACHE;
                if (actions[i] == ACTION_NONE) last[e->bit] = i, computed |= set;
                at_end |= set;
            }
            computed &= ~changes[i].by_result;
            at_end &= ~changes[i].by_result;
        }
        for (int e : exprs(computed & sets().x_need)) actions[last[e]] = ACTION_CACHE;
        return sets().OPT & sets().x_need & ~at_end;
    }
};

// ================ Writing

int temporary_of(Commoning &g, exprtable_entry &e) {
    if (e.cache_local < 0) {
        e.cache_local = g.minfo->nlocals + g.n_new_locals;
        g.n_new_locals += 1 + IS_2WORD(e.type);
    }
    return e.cache_local;
}

cattr *new_record(const Commoning &g, const cattr *neighbour) {
    cattr *c = wmem_new<cattr>(g.minfo->wsid);
    *c = *neighbour;
    c->meantime_list = nullptr;
    return c;
}

// The operation's value goes to the new local, and from there to where it went.
cattr *keep_value(Commoning &g, cattr *c, exprtable_entry &e) {
    const dunit kept = local_operand(temporary_of(g, e), e.type);
    cattr *copy = new_record(g, c);
    if (is_local_dunit(dest_cattr(c))) {
        make_copy(copy, *dest_cattr(c), kept, e.type);
        *dest_cattr(c) = kept;
    } else {
        make_copy(copy, kept, *stored_value(c), e.type);
        // What the x87 unit has computed may be beyond the range that it has in memory.
        if (e.type == QTYPE_DOUBLE) {
            Set_OPC(copy, OPC_DOP1);
            copy->index = OP_ROUND;
        }
    }
    return copy;
}

void write_block(Commoning &g, bbattribute *bb, ExprSet at_end, int &n_replaced) {
    const Rewrite r(g, bb);
    const int n_caches = std::count(r.actions, r.actions + bb->n_code, ACTION_CACHE);
    const int n_old = bb->n_code, n_new = n_old + n_caches + __builtin_popcountll(at_end);
    cattr **old = bb->code, **to = old;
    cattr **const end = terminator_of(bb);
    if (n_new > n_old) to = bb->code = wmem_new<cattr *>(g.minfo->wsid, n_new);
    const auto compute_at_end = [&] {
        for (int e : exprs(at_end)) {
            cattr *c = new_record(g, g.chosen[e]->model);
            *dest_cattr(c) = local_operand(temporary_of(g, *g.chosen[e]), g.chosen[e]->type);
            *to++ = c;
        }
    };
    for (int i = 0; i < n_old; ++i) {
        cattr *c = old[i];
        if (old + i == end) compute_at_end();
        *to++ = c;
        if (Get_REMOVED(c)) continue;
        exprtable_entry *e = r.found[i] < 0 ? nullptr : g.exprtable + r.found[i];
        n_replaced += r.actions[i] == ACTION_DROP || r.actions[i] == ACTION_USE;
        switch (r.actions[i]) {
            case ACTION_NONE:
                break;
            case ACTION_USE:
                make_copy(c, dunit{*dest_cattr(c)}, local_operand(temporary_of(g, *e), e->type), e->type);
                break;
            case ACTION_DROP:
                remove_record(c);
                break;
            case ACTION_CACHE:
                *to++ = keep_value(g, c, *e);
        }
    }
    if (!end) compute_at_end();
    bb->n_code = n_new;
    g.minfo->n_code += n_new - n_old;
}

// ================ The plan

template <typename Visit>
void for_each_block(const Commoning &g, Visit visit) {
    for (int i = 0; i < g.n_order; ++i) {
        bbattribute *bb = g.minfo->bb_table[g.order[i]];
        if (bb->n_code > 0 && !Is_unreach_bbattr(bb)) visit(bb);
    }
}

// Leaves the actions, and which values are needed where.
void plan(Commoning &g, uint8_t *needed) {
    for_each_block(g, [&](bbattribute *bb) {
        const Rewrite r(g, bb);
        r.find_uses();
        r.drop_unneeded(needed);
        r.find_needs();
    });
    along_edges(from_the_end(g.minfo, g.order, g.n_order), [&g](const bbattribute *bb) {
        df_data &d = g.blocks[bb->bb_id];
        ExprSet out = 0;
        for (int k = 0; k < bb->n_fwd_entry; ++k) out |= g.blocks[bb->fwd_entry[k]].n_need;
        const ExprSet in = d.n_need | (out & d.in_OPT & ~d.kill);
        const bool changed = in != d.n_need || out != d.x_need;
        d.x_need = out;
        d.n_need = in;
        return changed;
    });
}

// A comparison reads an int element where it lies. Keeping the element in each round, for somebody who wants
// it once after the loop, costs more than another load.
ExprSet find_too_dear(const Commoning &g) {
    ExprSet elements = 0, dear = 0;
    for (int i = 0; i < g.n_exprtable; ++i)
        if (g.chosen[i]->opc == OPC_IALOAD && g.chosen[i]->subop == IALOAD_OP_I) elements |= expr_bit(i);
    if (!elements) return 0;
    int most[MAX_EXPRS] = {};  // executions of a block that reads what another one has loaded
    for_each_block(g, [&](const bbattribute *bb) {
        const df_data &d = g.blocks[bb->bb_id];
        for (int e : exprs(elements & d.n_comp & d.in_OPT))
            most[e] = std::max(most[e], commoning_bb_weight(g.minfo, bb));
    });
    for_each_block(g, [&](const bbattribute *bb) {
        const df_data &d = g.blocks[bb->bb_id];
        for (int e : exprs(elements & d.x_comp & d.x_need & ~(d.in_OPT & ~d.kill)))
            if (most[e] < commoning_bb_weight(g.minfo, bb)) dear |= expr_bit(e);
    });
    return dear ? with_all_made_of(g, dear) : 0;
}

}  // namespace

int rewrite_commoning(Commoning &g) {
    uint8_t *needed = wmem_new<uint8_t>(g.minfo->wsid_local, g.n_slots + 1);
    plan(g, needed);
    if (const ExprSet dear = find_too_dear(g)) {
        for_each_block(g, [&](const bbattribute *bb) {
            std::fill_n(g.actions + g.first_op[bb->bb_id], bb->n_code, ACTION_NONE);
            df_data &d = g.blocks[bb->bb_id];
            d.in_OPT &= ~dear;
            d.n_need = d.x_need = 0;
        });
        plan(g, needed);
    }
    int n_replaced = 0;
    for_each_block(g, [&](bbattribute *bb) {
        const ExprSet at_end = Rewrite(g, bb).find_caches();
        write_block(g, bb, at_end, n_replaced);
    });
    return n_replaced;
}
