// Finds the loops of the graph, whatever made them, and writes the loop table anew.
//
// Walking backwards from a loop's back edges up to its header meets all its blocks. Inner loops are found
// first and count as one block from then on, so the whole costs little more than one walk over the graph.
//
// A valid loop is a chain of levels, each with at most one inside. All else becomes an invalid loop, which
// lists the blocks that no other loop holds: a loop with a second way in, one whose own blocks lie in a try
// range or call a subroutine, one around several others, and one around MOST_LEVELS: each level lists all its
// blocks again. A rare loop inside another one is none: its blocks are plain blocks of the loop around it,
// which keeps its registers for the rounds that count.

#include <algorithm>

#include "memory/pool.h"
#include "graph/graph.h"

namespace {

// What passes have said of a loop and would have to say again.
constexpr uint32_t KEPT_LOOPINFO =
    LOOPINFO_WITH_DUPGATE_NEST | LOOPINFO_WITH_MMI_TRANSFER_POINT | LOOPINFO_MOVABLE_TRANSFER_POINT;

constexpr int MOST_LEVELS = 32;

struct Edge {
    int32_t from;
    Edge *next;
};

// A block, numbered as a depth-first walk meets it; what is first reached from it follows, up to `last`.
struct Place {
    bbattribute *bb;
    int32_t last;
    Edge *back, *others;  // edges to the block: from blocks that it leads to in the walk, and all others
    int32_t stands_for;   // while outer loops are found: the header of the largest loop known around it
    int32_t around;       // header of the next loop around it, 0 = none
    int32_t in_list;      // header of the last loop that took it in
    // ---- of a header
    bool is_header, is_valid;
    int32_t n_inside, inside;  // loops directly inside, and one of them
    int32_t n_levels;          // how deep they are nested
    loopinformation *loop;     // the record that the loop is, or is a level of
    loopattribute *level;
};

struct Finder {
    methodinformation *minfo;
    Place *places;    // [0] is the entry block, as which no loop has a header
    int32_t *number;  // of a block: its place
    int32_t n;

    bool leads_to(int header, int p) const { return header <= p && p <= places[header].last; }
    int innermost(int p) const { return places[p].is_header ? p : places[p].around; }
};

// ---- The walk over the graph

void enter(Finder &f, bbattribute *bb) {
    f.number[bb->bb_id] = f.n;
    f.places[f.n].bb = bb;
    f.places[f.n].stands_for = f.n;
    ++f.n;
}

// Gives whether an edge leads back to a block on the way to it: without one there is no loop.
bool walk_graph(Finder &f) {
    struct Frame {
        int32_t place, next;
    };
    const bbattribute *exit = term_bb_minfo(f.minfo);
    auto *stack = wmem_new<Frame>(f.minfo->wsid_local, f.minfo->n_bb);
    int depth = 0;
    bool leads_back = false;
    enter(f, f.minfo->bb_table[0]);
    stack[depth++] = {0, 0};
    while (depth > 0) {
        Frame &top = stack[depth - 1];
        const bbattribute *bb = f.places[top.place].bb;
        if (top.next == bb->n_fwd_entry) {
            f.places[top.place].last = f.n - 1;
            --depth;
            continue;
        }
        bbattribute *to = f.minfo->bb_table[std::abs(bb->fwd_entry[top.next++])];
        if (to == exit || Is_unreach_bbattr(to)) continue;
        if (const int known = f.number[to->bb_id]) {
            leads_back |= f.places[known].last == 0;
            continue;
        }
        stack[depth++] = {f.n, 0};
        enter(f, to);
    }
    return leads_back;
}

void list_edges(Finder &f) {
    for (int from = 0; from < f.n; ++from) {
        const bbattribute *bb = f.places[from].bb;
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            const int to = f.number[std::abs(bb->fwd_entry[i])];
            if (to == 0) continue;  // the exit block
            Edge *&list = f.leads_to(to, from) ? f.places[to].back : f.places[to].others;
            list = wmem_copy(f.minfo->wsid_local, Edge{from, list});
        }
    }
}

// ---- Loops, the inner ones first

int representative(const Finder &f, int p) {
    while (f.places[p].stands_for != p) {
        const int next = f.places[p].stands_for;
        p = f.places[p].stands_for = f.places[next].stands_for;
    }
    return p;
}

void find_loop(Finder &f, int header, int32_t *body) {
    Place &h = f.places[header];
    if (!h.back) return;
    h.is_header = h.is_valid = true;
    int n = 0;
    const auto add = [&](int p) {
        if (p == header || f.places[p].in_list == header) return;
        f.places[p].in_list = header;
        body[n++] = p;
    };
    for (const Edge *e = h.back; e; e = e->next) add(representative(f, e->from));
    for (int i = 0; i < n; ++i) {
        for (const Edge *e = f.places[body[i]].others; e; e = e->next) {
            const int from = representative(f, e->from);
            if (f.leads_to(header, from)) {
                add(from);
                continue;
            }
            h.is_valid = false;  // a second way in, which is one into the loops around, too
            h.others = wmem_copy(f.minfo->wsid_local, Edge{from, h.others});
        }
    }
    for (int i = 0; i < n; ++i) {
        Place &p = f.places[body[i]];
        p.around = p.stands_for = header;
        if (!p.is_header) continue;
        if (p.bb->attr2 & BBATTR2_RARE_PATH && p.n_inside == 0 && !(h.bb->attr2 & BBATTR2_RARE_PATH)) {
            p.is_header = false;
            continue;
        }
        ++h.n_inside;
        h.inside = body[i];
        h.n_levels = std::max(h.n_levels, p.n_levels + 1);
        h.is_valid &= p.is_valid;
    }
    h.is_valid &= h.n_inside <= 1 && h.n_levels < MOST_LEVELS;
}

// Blocks of loops that are none belong to the loop around it.
void drop_rare_loops(Finder &f) {
    for (int p = 1; p < f.n; ++p) {
        int &around = f.places[p].around;
        if (around && !f.places[around].is_header) around = f.places[around].around;
    }
}

// Registers don't live through exceptions and subroutines.
bool spoils_loop(const bbattribute *bb) { return Is_intry_bbattr(bb) || bb->attr2 & BBATTR2_JSR_RETURN; }

void find_all_loops(Finder &f) {
    auto *body = wmem_new<int32_t>(f.minfo->wsid_local, f.n);
    for (int p = f.n - 1; p > 0; --p) find_loop(f, p, body);
    drop_rare_loops(f);
    for (int p = 1; p < f.n; ++p) {
        if (!spoils_loop(f.places[p].bb)) continue;
        for (int h = f.innermost(p); h && f.places[h].is_valid; h = f.places[h].around)
            f.places[h].is_valid = false;
    }
}

// ---- The loop table

bool is_outermost_level(const Finder &f, int header) {
    const Place &h = f.places[header];
    return !h.is_valid || h.around == 0 || !f.places[h.around].is_valid;
}

loopinformation *make_record(const Finder &f, int header, uint32_t attr) {
    methodinformation *minfo = f.minfo;
    Place &h = f.places[header];
    auto *loop = wmem_new<loopinformation>(minfo->wsid);
    loop->attr = attr;
    loop->nest_level = 1;
    if (h.is_valid) {
        for (int p = header; f.places[p].n_inside > 0; p = f.places[p].inside) ++loop->nest_level;
        loop->inner = wmem_new<loopattribute *>(minfo->wsid, loop->nest_level);
    } else {
        loop->attr |= LOOPINFO_INVALID;
    }
    for (int p = header, i = loop->nest_level - 1; i >= 0; p = f.places[p].inside, --i) {
        Place &level_header = f.places[p];
        level_header.loop = loop;
        level_header.level = wmem_new<loopattribute>(minfo->wsid);
        level_header.level->level = i;
        level_header.level->bwd_entry = level_header.bb;
        if (loop->inner) loop->inner[i] = level_header.level;
    }
    loop->outer = h.level;
    if (h.around) loop->outside = f.places[h.around].loop;
    return loop;
}

// Calls visit(loopattribute *) for each level that lists the block, from the innermost.
template <typename Visit>
void for_each_level(const loopinformation *loop, int nest_level, Visit visit) {
    if (!Is_valid_loop(loop)) return visit(loop->outer);
    for (int i = nest_level; i < loop->nest_level; ++i) visit(loop->inner[i]);
}

void list_blocks(const Finder &f) {
    const methodinformation *minfo = f.minfo;
    const auto for_each_listing = [&](auto visit) {
        for (bbattribute *bb : reachable_blocks(minfo)) {
            const int header = f.innermost(f.number[bb->bb_id]);
            if (!header) continue;
            const Place &h = f.places[header];
            for_each_level(h.loop, h.level->level, [&](loopattribute *level) { visit(level, bb, h); });
        }
    };
    for_each_listing([](loopattribute *level, bbattribute *, const Place &) { ++level->bb_table_size; });
    for_each_listing([&](loopattribute *level, bbattribute *bb, const Place &h) {
        if (!level->bb_table) {
            level->bb_table = wmem_new<bbattribute *>(minfo->wsid, level->bb_table_size);
            level->top_index = bb->bb_id;
        }
        level->bb_table[level->n_bb++] = bb;
        level->bot_index = bb->bb_id;
        bb->nest_level = h.level->level;
    });
}

// Tiles are formed between one loop and the next.
void number_loops(const Finder &f) {
    methodinformation *minfo = f.minfo;
    const auto top = [](const loopinformation *loop) { return loop->outer->top_index; };
    std::stable_sort(minfo->loop_table, minfo->loop_table + minfo->n_loops,
                     [&](auto *a, auto *b) { return top(a) < top(b); });
    for (int i = 0; i < minfo->n_loops; ++i) minfo->loop_table[i]->id = i;
    for (int p = 1; p < f.n; ++p) {
        const int header = f.innermost(p);
        if (!header) continue;
        bbattribute *bb = f.places[p].bb;
        const loopinformation *loop = f.places[header].loop;
        bb->loop_id = loop->id;
        bb->attr |= BBATTR_WITHIN_LOOP;
        if (!Is_valid_loop(loop)) {
            bb->attr |= BBATTR_WITHIN_INVALID_LOOP;
            continue;
        }
        if (bb->nest_level < loop->nest_level - 1) bb->attr |= BBATTR_WITHIN_INNER_LOOP;
        if (bb->nest_level == 0) bb->attr |= BBATTR_WITHIN_INNERMOST_LOOP;
    }
}

// ---- Ways in and out

bool is_within(const loopinformation *loop, const loopattribute *level, const bbattribute *bb) {
    return Is_inloop_bbattr(bb) && bb->loop_id == loop->id &&
           (!Is_valid_loop(loop) || bb->nest_level <= level->level);
}

// The edge may enter loop levels, or close them from inside; both are listed.
void note_entry(methodinformation *minfo, bbattribute *from, bbattribute *to) {
    if (!Is_inloop_bbattr(to)) return;
    loopinformation *loop = minfo->loop_table[to->loop_id];
    const bool valid = Is_valid_loop(loop);
    for_each_level(loop, to->nest_level, [&](loopattribute *level) {
        const bool outside = !is_within(loop, level, from);
        if (valid ? to != level->bwd_entry : !outside) return;
        level->ent = level->bwd_entry->bb_id;
        auto *node = wmem_new<bblist>(minfo->wsid);
        *node = {from, level->pre_entry};
        level->pre_entry = node;
        if (!outside) return;
        if (level == loop->outer) {
            const bool first = !Is_attr_bbattr(to, BBATTR_LOOP_ENTRY_POINT);
            loop->attr = (loop->attr & ~LOOPINFO_ONE_ENTRY) | first * LOOPINFO_ONE_ENTRY;
            to->attr |= BBATTR_LOOP_ENTRY_POINT;
        } else {
            to->attr |= BBATTR_LOOP_INNER_ENTRY_POINT;
            if (level->level == 0) to->attr |= BBATTR_LOOP_INNERMOST_ENTRY_POINT;
        }
    });
}

void note_exits(methodinformation *minfo, const loopinformation *loop, loopattribute *level) {
    const bool is_outer = level == loop->outer;
    int n_edges = 0;
    for (int i = 0; i < level->n_bb; ++i) n_edges += level->bb_table[i]->n_fwd_entry;
    if (is_outer) level->loop_exit_bb = wmem_new<int32_t>(minfo->wsid, n_edges);
    for (int i = 0; i < level->n_bb; ++i) {
        bbattribute *bb = level->bb_table[i];
        for (int s = 0; s < bb->n_fwd_entry; ++s) {
            if (is_within(loop, level, minfo->bb_table[bb->fwd_entry[s]])) continue;
            if (is_outer) {
                bb->attr |= BBATTR_LOOP_EXIT_POINT;
                level->loop_exit_bb[level->n_loop_exit_bb] = bb->bb_id;
            } else if (bb->nest_level == level->level) {
                bb->attr |= level->level ? BBATTR_LOOP_INNER_EXIT_POINT : BBATTR_LOOP_INNERMOST_EXIT_POINT;
            }
            ++level->n_loop_exit_bb;
        }
    }
}

// The one block that leads to the level and nowhere else: what leaves the loop may go there.
void find_entry_pad(const loopinformation *loop, loopattribute *level) {
    bbattribute *before = nullptr;
    for (const bblist *node = level->pre_entry; node; node = node->next) {
        if (is_within(loop, level, node->bb)) continue;
        if (before) return;
        before = node->bb;
    }
    if (!before || before->bb_id == 0 || before->n_fwd_entry != 1) return;
    before->attr |= BBATTR_ENTRY_PAD;
    level->entry_pad = before;
}

void find_borders(methodinformation *minfo) {
    for (int i = 0; i < minfo->n_bb - 1; ++i) {
        bbattribute *bb = minfo->bb_table[i];
        for (int s = 0; !Is_unreach_bbattr(bb) && s < bb->n_fwd_entry; ++s)
            if (bb->fwd_entry[s] > 0) note_entry(minfo, bb, minfo->bb_table[bb->fwd_entry[s]]);
    }
    for (int i = 0; i < minfo->n_loops; ++i) {
        loopinformation *loop = minfo->loop_table[i];
        for_each_level(loop, 0, [&](loopattribute *level) {
            note_exits(minfo, loop, level);
            if (Is_valid_loop(loop)) find_entry_pad(loop, level);
        });
        minfo->bb_table[loop->outer->top_index]->attr |= BBATTR_LOOP_REGION_TOP;
        minfo->bb_table[loop->outer->bot_index]->attr |= BBATTR_LOOP_REGION_BOTTOM;
    }
}

}  // namespace

void find_loops(methodinformation *minfo) {
    Finder f{minfo, wmem_new<Place>(minfo->wsid_local, minfo->n_bb),
             wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb), 0};
    const bool has_loops = walk_graph(f);
    loopinformation **old = minfo->loop_table;
    if (!has_loops) {
        minfo->loop_table = nullptr;
        minfo->n_loops = minfo->loop_table_size = 0;
        for (int i = 1; i < minfo->n_bb - 1; ++i) minfo->bb_table[i]->attr &= ~BBATTR_LOOP_BITS;
        return;
    }
    list_edges(f);
    find_all_loops(f);

    int n_loops = 0;
    for (int p = 1; p < f.n; ++p) n_loops += f.places[p].is_header && is_outermost_level(f, p);
    minfo->loop_table = wmem_new<loopinformation *>(minfo->wsid, n_loops);
    minfo->n_loops = 0;
    for (int p = 1; p < f.n; ++p) {
        if (!f.places[p].is_header || !is_outermost_level(f, p)) continue;
        const bbattribute *bb = f.places[p].bb;
        minfo->loop_table[minfo->n_loops++] =
            make_record(f, p, Is_inloop_bbattr(bb) ? old[bb->loop_id]->attr & KEPT_LOOPINFO : 0);
    }
    minfo->loop_table_size = n_loops;
    for (int i = 1; i < minfo->n_bb - 1; ++i) minfo->bb_table[i]->attr &= ~BBATTR_LOOP_BITS;
    list_blocks(f);
    number_loops(f);
    find_borders(minfo);
}
