// Where values are at hand, and where computing one earlier pays.
//
// Where ways meet and only some of them bring a value that the block computes anyway, the others compute it,
// too, at their end. The way into a loop is one of them, so what does not change leaves the loop, unless
// NENTRYPAD is set.

#include <algorithm>
#include <span>
#include <utility>

#include "graph/until_stable.h"
#include "memory/pool.h"
#include "quads/common/common.h"
#include "trace/trace.h"

namespace {

struct Predecessors {
    int32_t *first, *list;  // of block b: list[first[b]] to list[first[b + 1]]

    Predecessors(const Commoning &g, wpc *pool) {
        const int n = g.minfo->n_bb;
        first = wmem_new<int32_t>(pool, n + 2);
        for_each_edge(g, [this](int, int to) { ++first[to + 1]; });
        for (int i = 0; i < n; ++i) first[i + 1] += first[i];
        list = wmem_new<int32_t>(pool, first[n] + 1);
        int32_t *next = wmem_new<int32_t>(pool, n + 1);
        std::copy_n(first, n + 1, next);
        for_each_edge(g, [&](int from, int to) { list[next[to]++] = from; });
    }

    template <typename Visit>
    static void for_each_edge(const Commoning &g, Visit visit) {
        for (const bbattribute *bb : in_order(g.minfo, g.order, g.n_order))
            for (int k = 0; k < bb->n_fwd_entry; ++k) visit(bb->bb_id, bb->fwd_entry[k]);
    }
    std::span<const int32_t> of(int block) const { return {list + first[block], list + first[block + 1]}; }
};

void find_local_sets(Commoning &g, const bbattribute *bb) {
    df_data &d = g.blocks[bb->bb_id];
    const int16_t *found = g.found + g.first_op[bb->bb_id];
    for (int i = 0; i < bb->n_code; ++i) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        const Changes changes = g.changes[g.first_op[bb->bb_id] + i] = changes_of(g, c);
        d.kill |= changes.before;
        d.x_comp &= ~changes.before;
        d.barred |= changes.before | barred_by(g, c, local_found(found[i]));
        if (const exprtable_entry *e = g.entry_at(bb->bb_id, i); e && e->bit >= 0) {
            const ExprSet set = expr_bit(e->bit);
            d.n_comp |= set & ~d.kill;
            d.n_early |= set & ~d.barred;
            d.x_comp |= set;
        }
        d.kill |= changes.by_result;
        d.x_comp &= ~changes.by_result;
        d.barred |= changes.by_result;
    }
}

// Nobody knows what happened before these blocks.
bool starts_anew(const Commoning &g, int block) {
    const bbattribute *bb = g.minfo->bb_table[block];
    if (Is_attr_bbattr(bb, BBATTR_HANDLER_ENTRY | BBATTR_JSR_ENTRY) ||
        bb->attr2 & BBATTR2_JSR_RETURN)
        return true;
    const bbattribute *entry = g.minfo->bb_table[0];
    return std::any_of(entry->fwd_entry, entry->fwd_entry + entry->n_fwd_entry,
                       [block](int id) { return std::abs(id) == block; });
}

// The general call beside an inlined body is no reason to stay below the guard: that compares nothing, so
// what is safe in the body is safe before it.
int n_usual_ways(const bbattribute *bb) {
    const bool is_guard = bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_CHA_PATCH;
    return is_guard ? 1 : bb->n_fwd_entry;
}

// The header's innermost loop holds the block.
bool is_within(const bbattribute *bb, const bbattribute *header) {
    return Is_inloop_bbattr(bb) && bb->loop_id == header->loop_id && bb->nest_level <= header->nest_level;
}

struct Placement {
    Commoning &g;
    Predecessors before;
    ExprSet *fresh;  // by block: what is never at hand at its entry
    ExprSet *fixed;  // by block: what must not move from behind it to before it

    Placement(Commoning &g)
        : g(g),
          before(g, g.minfo->wsid_local),
          fresh(wmem_new<ExprSet>(g.minfo->wsid_local, g.minfo->n_bb)),
          fixed(wmem_new<ExprSet>(g.minfo->wsid_local, g.minfo->n_bb)) {}

    listed_blocks blocks() const { return in_order(g.minfo, g.order, g.n_order); }

    // The loop may have taken long, and an answer may have come meanwhile:
    //
    //     for (int i = 0; i < samples.length; i++) sum += samples[i];
    //     if (answer == null) ...
    void look_again_behind(const bbattribute *header) const {
        const loopattribute *level = g.minfo->loop_table[header->loop_id]->inner[0];
        for (const bbattribute *bb : std::span(level->bb_table, level->n_bb))
            for (int to : std::span(bb->fwd_entry, bb->n_fwd_entry)) {
                if (is_within(g.minfo->bb_table[to], header)) continue;
                fresh[to] |= g.awaited;
                fixed[to] |= g.loads;
            }
    }

    // Every round of a loop passes a block to which an edge leads from a later one, or from itself.
    void find_fresh_starts() const {
        int32_t *place = wmem_new<int32_t>(g.minfo->wsid_local, g.minfo->n_bb);
        for (int i = 0; i < g.n_order; ++i) place[g.order[i]] = i;
        for (const bbattribute *bb : blocks()) {
            const int id = bb->bb_id;
            if (starts_anew(g, id) || before.of(id).empty()) {
                fresh[id] = ~ExprSet{0};
                continue;
            }
            const auto from = before.of(id);
            const auto closes = [&](int p) { return place[p] >= place[id]; };
            if (!g.loads || std::none_of(from.begin(), from.end(), closes)) continue;
            // Who comes back from outside goes round in a larger loop, which has two ways in.
            const bool is_whole = std::all_of(from.begin(), from.end(), [&](int p) {
                return !closes(p) || is_within(g.minfo->bb_table[p], bb);
            });
            if (is_whole && ends_by_itself(g.minfo, bb)) {
                look_again_behind(bb);
                continue;
            }
            fresh[id] = g.awaited;  // who waits must see it change
            fixed[id] = g.loads;
        }
    }

    // Marks the blocks from which the method can come to its end.
    void find_ways_out(uint8_t *ends) const {
        ends[g.minfo->n_bb - 1] = true;
        until_stable(from_the_end(g.minfo, g.order, g.n_order), [ends](const bbattribute *bb) {
            if (ends[bb->bb_id]) return false;
            const int32_t *next = bb->fwd_entry, n = bb->n_fwd_entry;
            ends[bb->bb_id] = n == 0 || std::any_of(next, next + n, [ends](int to) { return ends[to]; });
            return ends[bb->bb_id] != 0;
        });
    }

    // On every way from here it is computed before anything above which it must not move. Those that go round
    // for ever come first: they need not meet it, so they start without. What follows a reference does so
    // everywhere: a loop may go round while that is null, until an exception ends it.
    void solve_safety() const {
        auto *ends = wmem_new<uint8_t>(g.minfo->wsid_local, g.minfo->n_bb);
        find_ways_out(ends);
        for (bool ending : {false, true}) {
            const ExprSet start = ending ? g.movable & ~g.dereferences : 0;
            for (const bbattribute *bb : blocks())
                if (ends[bb->bb_id] == ending) g.blocks[bb->bb_id].nd_safe = start;
            along_edges(from_the_end(g.minfo, g.order, g.n_order), [&](const bbattribute *bb) {
                if (ends[bb->bb_id] != ending) return false;
                df_data &d = g.blocks[bb->bb_id];
                ExprSet out = bb->n_fwd_entry > 0 ? g.movable : 0;
                for (int i = 0; i < n_usual_ways(bb); ++i) out &= g.blocks[bb->fwd_entry[i]].nd_safe;
                const ExprSet in = (d.n_early & g.movable) | (out & ~(d.barred | fixed[bb->bb_id]));
                d.xd_safe = out;
                return std::exchange(d.nd_safe, in) != in;
            });
        }
    }

    void solve_availability() const {
        for (const bbattribute *bb : blocks()) g.blocks[bb->bb_id].x_OPT = ~ExprSet{0};
        along_edges(blocks(), [this](const bbattribute *bb) {
            df_data &d = g.blocks[bb->bb_id];
            ExprSet in = ~fresh[bb->bb_id];
            for (int from : before.of(bb->bb_id)) in &= g.blocks[from].x_OPT;
            const ExprSet out = d.x_comp | d.OPT | (in & ~d.kill);
            d.in_OPT = in;
            return std::exchange(d.x_OPT, out) != out;
        });
    }

    // What `bb` computes first of all, some ways bring, and the others can compute at no higher price.
    ExprSet worth_completing(const bbattribute *bb) const {
        const df_data &d = g.blocks[bb->bb_id];
        ExprSet some = 0, all = d.nd_safe & ~d.in_OPT & ~fresh[bb->bb_id];
        if (!all) return 0;
        const int weight = commoning_bb_weight(g.minfo, bb);
        for (int from : before.of(bb->bb_id)) {
            const df_data &p = g.blocks[from];
            some |= p.x_OPT;
            const int price = commoning_bb_weight(g.minfo, g.minfo->bb_table[from]);
            const bool may_compute = price == weight || (price < weight && !is_set(g.minfo, A_NENTRYPAD));
            all &= p.x_OPT | (may_compute ? p.xd_safe : 0);
        }
        return some & all;
    }

    void complete_meetings() const {
        for (bool changed = true; changed;) {
            changed = false;
            for (const bbattribute *bb : blocks()) {
                const ExprSet set = worth_completing(bb);
                if (!set) continue;
                for (int from : before.of(bb->bb_id)) g.blocks[from].OPT |= set & ~g.blocks[from].x_OPT;
                changed = true;
            }
            if (changed) solve_availability();
        }
    }
};

}  // namespace

void solve_commoning_dataflow(Commoning &g) {
    const Placement placement(g);
    placement.find_fresh_starts();
    for (const bbattribute *bb : placement.blocks()) find_local_sets(g, bb);
    placement.solve_availability();
    if (!g.movable) return;
    placement.solve_safety();
    placement.complete_meetings();
}

void dump_commoning_dataflow(const Commoning &g) {
    FILE *il = g.minfo->il_file;
    if (!il) return;
    const auto section = [&](const char *title, ExprSet df_data::*first, ExprSet df_data::*second) {
        print_file(il, "=== Dataflow commoning {%s} %s === n_exprtable=%d\n", g.minfo->mb->fb.name, title,
                   g.n_exprtable);
        for (int i = 0; i < g.minfo->n_bb; ++i) {
            const df_data &d = g.blocks[i];
            if (!(d.*first | d.*second)) continue;
            print_file(il, "[BB:%3d]", i);
            for (ExprSet set : {d.*first, d.*second}) {
                print_file(il, " {");
                for (int e = 0; e < g.n_exprtable; ++e)
                    if (set & expr_bit(e)) print_file(il, " %d", e);
                print_file(il, " }");
            }
            print_file(il, "\n");
        }
    };
    section("n_comp, x_comp", &df_data::n_comp, &df_data::x_comp);
    section("kill, barred", &df_data::kill, &df_data::barred);
    section("OPT, in_OPT", &df_data::OPT, &df_data::in_OPT);
}
