// Decides which calls are inlined.
//
// The calls of the method itself come first, then those of the bodies that took their place, and so on: the
// place of each call is known, so that the same callee has more room in an innermost loop than on the way to
// a throw. Whatever cannot be done stays a call.

#include <algorithm>

#include "dump/dump.h"
#include "inline/callees.h"
#include "inline/inliner.h"
#include "machine/link_vector.h"
#include "memory/pool.h"
#include "graph/graph.h"
#include "trace/trace.h"

namespace {

enum CallPlace { NOT_HERE, OUTSIDE_LOOPS, IN_LOOP, IN_INNERMOST_LOOP };
constexpr int LARGEST_CALLEE[] = {0, 24, 50, 80};    // records
constexpr int LONGEST_CALLEE[] = {0, 24, 200, 200};  // bytes of bytecode; longer ones are not even read
constexpr int LENGTH_OF_CALL = 7;                    // bytes of bytecode that take no more room than a call
constexpr int LONGEST_LEAF = 32;                     // of a callee that calls nobody, see `may_take_leaf`

constexpr int GAIN_OF_CALL = 6, GAIN_OF_ARGUMENT = 1, GAIN_OF_CONSTANT = 2;

// The method may grow to a multiple of its size, up to a limit; small methods may always add some records.
// Bodies as small as their calls are taken even when it is full: digests of a thousand lines rotate in each.
constexpr int GROWTH = 4, LARGEST_METHOD = 3000, FREE_GROWTH = 200;
constexpr int LARGEST_WITH_SMALL = 8000;
constexpr int LARGEST_TABLES = 40000;  // blocks times locals: dataflow keeps 32 bytes for each pair

constexpr int MOST_OWN_BODIES = 7;  // of the method itself, one in the other

struct Planner {
    methodinformation *minfo;
    ExecEnv *ee;
    int n_code, largest;    // records of the method, now and at most
    int n_read, most_read;  // bytes of callees' bytecode
};

// ---- Callees

// Blocks from which every path ends in a throw; unfinished loops count as ways out.
void mark_throw_paths(const methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo)) bb->pass_word[0] = 0;
    const bbattribute *exit = term_bb_minfo(minfo);
    for (int i = minfo->n_dfs_list - 1; i > 0; --i) {
        bbattribute *bb = minfo->bb_table[minfo->dfs_list[i]];
        if (bb == exit || bb->n_code == 0) continue;
        const auto throws = [&](int number) {
            return minfo->bb_table[number] != exit && minfo->bb_table[number]->pass_word[0];
        };
        bb->pass_word[0] =
            Is_athrow_cattr(last_code_bbattr(bb)) ||
            (bb->n_fwd_entry > 0 && std::all_of(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, throws));
    }
}

// Ways to a throw take little from the callers: they lie apart, and registers are not kept for them.
void weigh(methodinformation *callee) {
    mark_throw_paths(callee);
    int usual = 0, rare = 0;
    for (bbattribute *bb : reachable_blocks(callee)) {
        if (bb->pass_word[0]) bb->attr2 |= BBATTR2_RARE_PATH;
        (bb->pass_word[0] ? rare : usual) += bb->n_code;
    }
    callee->inlining_cost = usual + rare / 4;
}

methodinformation *read_callee(Planner &p, const inline_call *call);

// A callee's own calls disappear first where their bodies can be pasted in: then it may be pasted in itself.
void insert_calls(Planner &p, methodinformation *callee, int depth) {
    if (callee->n_bb != 3) return;
    const bool keeps_this = !is_static(callee->mb) && !writes_argument(callee, 0, false);
    const inline_body own{nullptr, callee->mb, depth, callee->nlocals, callee->maxstack, keeps_this ? 0 : -1};
    for (mlist **link = &callee->callee_list; *link;) {
        mlist *site = *link;
        inline_call call{};
        call.site = site;
        call.in = &own;
        call.place = OUTSIDE_LOOPS;
        if (Is_inlinable_mlist(site) && !(site->attr & (CALL_VIRTUAL | CALL_SELF)))
            call.callee = read_callee(p, &call);
        if (!call.callee || !Is_direct_inlinable_minfo(call.callee)) {
            link = &site->next;
            continue;
        }
        const int n_before = site->bb->n_code;
        analyze_invoke_parameters(callee, &call);
        insert_body(callee, &call);
        *link = site->next;
        for (mlist *later = callee->callee_list; later != site->next; later = later->next)
            later->bcidx += site->bb->n_code - n_before;
    }
}

// A method may take itself in, and what it has taken in of itself again, but not what else it has taken in.
bool is_around(const inline_call *call, const methodblock *mb) {
    int n = 0, n_others = 0;
    for (const inline_body *body = call->in; body; body = body->caller) ++(body->mb == mb ? n : n_others);
    return n > 0 && (n_others > 0 || n > MOST_OWN_BODIES);
}

bool pastes_bodies(const methodinformation *minfo, const methodblock *callee) {
    if (callee->compile_status & MBSTATUS_USELESS &&
        (is_set(minfo, B_NEMPTYINLINING) || is_set(minfo, B_NINLINE_EMPTY)))
        return false;
    return !is_set(minfo, A_NDINSINLINING) && !is_set(minfo, B_NINLINE_DINS);
}

// Other trivial methods are written in place of their calls, see quads/form/trivial_calls.cpp.
bool is_trivial_but_for_lock(const methodinformation *minfo, const mlist *site) {
    const TrivialType type = Get_Triv_Method_Type_mb(callee_mb(site));
    return site->attr & CALL_SYNCHRONIZED && !(site->attr & CALL_VIRTUAL) && type != TRIVIAL_NOT &&
           type < TRIVIAL_DELEGATES && !is_set(minfo, B_NTRIVINLINING);
}

// Such are those through which classes reach the private fields of others nested with them. They may find
// null there, so they cannot be pasted in.
bool is_short_static(const mlist *site) {
    const methodblock *mb = callee_mb(site);
    return is_static(mb) && mb->code_length <= LENGTH_OF_CALL;
}

bool is_called_in_loop(const methodblock *mb) {
    return mb->compile_status & (MBSTATUS_CALLED_IN_LOOP | MBSTATUS_RECURSIVE);
}

// Some loop calls the method, maybe as one that it overrides.
bool may_take_leaf(const methodblock *mb) {
    if (is_called_in_loop(mb)) return true;
    const int slot = mb->fb.u.offset;
    const ClassClass *cb = mb->fb.clazz->superclass;
    for (; slot > 0 && cb && slot < cb->cbMethodTableSize; cb = cb->superclass)
        if (is_called_in_loop(cb->cbMethodTable->methods[slot])) return true;
    return false;
}

// Outside loops, larger bodies cost more in compiling than the calls would: only what can be pasted in, or is
// as short as its call, pays, unless a loop calls the method, or it calls itself.
methodinformation *read_callee(Planner &p, const inline_call *call) {
    methodblock *mb = callee_mb(call->site);
    const bool is_self = call->site->attr & CALL_SELF;
    if (is_around(call, mb) || (is_self && is_set(p.minfo, A_NRECINLINING))) return nullptr;
    const bool only_pasted = is_set(p.minfo, A_NNORMINLINING);
    if (only_pasted && call->site->attr & CALL_VIRTUAL) return nullptr;
    const bool must_be_direct =
        only_pasted || (call->place == OUTSIDE_LOOPS && !is_self && !is_called_in_loop(p.minfo->mb) &&
                        !is_trivial_but_for_lock(p.minfo, call->site) && !is_short_static(call->site));
    const bool is_long = mb->code_length > (is_self ? 200 : LONGEST_CALLEE[call->place]);
    const bool may_be_leaf = !only_pasted && mb->code_length <= LONGEST_LEAF && may_take_leaf(p.minfo->mb);
    if (must_be_direct && mb->compile_status & MBSTATUS_NOT_DIRECTLY && !may_be_leaf) return nullptr;
    if ((is_long && !may_be_leaf) || p.n_read > p.most_read) return nullptr;
    methodinformation *callee = gencode_analyze_callee(mb, p.minfo, p.ee, call->in->depth + 1);
    if (callee) add_caller_minfo(p.minfo, callee, call->site->bb, call->site->bcidx);
    if (callee && !callee->defined_args) {
        p.n_read += mb->code_length;
        if (is_self) convert_tail_recursion(callee);
        analyze_parameters(callee);
        insert_calls(p, callee, call->in->depth + 1);
        weigh(callee);
        if (pastes_bodies(p.minfo, mb) && check_direct_inlinable(callee))
            callee->method_attrib |= MATTR_DIRECT_INLINABLE;
    }
    if (!callee || (may_be_leaf && !callee->callee_list)) return callee;
    return is_long || (must_be_direct && !Is_direct_inlinable_minfo(callee)) ? nullptr : callee;
}

// ---- The choice

int gain_of(const inline_call *call) {
    int gain = GAIN_OF_CALL;
    for (int i = 0; i < call->callee->n_args; ++i)
        gain += GAIN_OF_ARGUMENT +
                (call->site->parameters->arguments[i].flags & ARG_CONSTANT ? GAIN_OF_CONSTANT : 0);
    return gain;
}

// The code of such a body takes no more room than the call.
bool is_as_small_as_call(const inline_call *call) {
    return call->callee->inlining_cost <= 12 + 2 * call->callee->n_args;
}

// Guards and monitors do not count: the call behind a guard lies apart, and a monitor that is taken in saves
// more than it takes.
bool is_worth_it(const inline_call *call) {
    const int place = call->site->attr & CALL_SELF ? std::max<int>(call->place, IN_LOOP) : call->place;
    return call->callee->inlining_cost <= LARGEST_CALLEE[place] || is_as_small_as_call(call);
}

bool is_pasted(const inline_call *call) {
    return Is_direct_inlinable_minfo(call->callee) && !(call->site->attr & CALL_VIRTUAL);
}

bool has_room(const Planner &p, const inline_call *call) {
    const methodinformation *callee = call->callee;
    const int n_locals = std::max<int>(p.minfo->nlocals, call->in->first_local + callee->nlocals);
    const bool is_small = is_pasted(call) && is_as_small_as_call(call);
    return p.n_code + callee->n_code <= (is_small ? std::max(p.largest, LARGEST_WITH_SMALL) : p.largest) &&
           (p.minfo->n_bb + callee->n_bb) * n_locals <= LARGEST_TABLES;
}

// The innermost loops are served first, then who gains most for its size.
void choose(Planner &p, inline_call *calls) {
    int n = 0;
    for (const inline_call *call = calls; call; call = call->next) n += call->callee != nullptr;
    auto **order = wmem_new<inline_call *>(p.minfo->wsid_local, n);
    n = 0;
    for (inline_call *call = calls; call; call = call->next) {
        if (!call->callee) continue;
        analyze_invoke_parameters(p.minfo, call);
        if (!is_worth_it(call)) continue;
        call->gain = gain_of(call);
        order[n++] = call;
    }
    std::stable_sort(order, order + n, [](const inline_call *a, const inline_call *b) {
        if (a->place != b->place) return a->place > b->place;
        return a->gain * b->callee->inlining_cost > b->gain * a->callee->inlining_cost;
    });
    for (int i = 0; i < n; ++i) {
        if (!has_room(p, order[i])) continue;
        order[i]->is_chosen = true;
        p.n_code += order[i]->callee->n_code;
    }
}

// ---- What dumps show of it

InliningKind kind_of(const inline_call *call) {
    if (!call->is_chosen) return NOT_INLINED;
    if (is_pasted(call)) return INLINE_DIRECTLY;
    if (call->site->attr & CALL_SELF) return INLINE_SELF;
    return call->place == OUTSIDE_LOOPS ? INLINE_OUT_OF_LOOPS : INLINE_IN_LOOP;
}

void print_title(const methodinformation *m, const char *title) {
    const fieldblock &fb = m->mb->fb;
    print_file_minfo(m, m->il_file, "\n---------- %s (%s %s {%s}) ----------\n", title, fb.name, fb.signature,
                     fb.clazz->name);
}

// By the blocks that grow.
void print_pasted(const methodinformation *m, mlist *sites) {
    dins *first = nullptr;
    for (mlist *site = sites, *next; site; site = next) {
        next = site->next;
        dins **plan = &first;
        while (*plan && (*plan)->bb != site->bb) plan = &(*plan)->next;
        if (!*plan) {
            *plan = wmem_new<dins>(m->wsid_local);
            (*plan)->bb = site->bb;
        }
        (*plan)->n_code += site->minfo->n_args + site->minfo->n_code;
        site->next = (*plan)->sites;
        (*plan)->sites = site;
    }
    dump_inline_plan(first, m->il_file);
}

void print_plan(const methodinformation *m, const inline_call *calls) {
    static constexpr struct {
        InliningKind kind;
        const char *title;
    } lists[] = {{NOT_INLINED, "normal_invocation"},
                 {INLINE_DIRECTLY, "direct_insertion"},
                 {INLINE_IN_LOOP, "normal_inlining_within_loop"},
                 {INLINE_OUT_OF_LOOPS, "normal_inlining_outof_loop"},
                 {INLINE_SELF, "recursive_inlining"}};
    if (!m->il_file) return;
    print_title(m, "List of Method Inlining");
    for (const auto &list : lists) {
        mlist *first = nullptr, **end = &first;
        for (const inline_call *call = calls; call; call = call->next) {
            if (kind_of(call) != list.kind) continue;
            mlist *site = *end = wmem_new<mlist>(m->wsid_local);
            *site = *call->site;
            site->next = nullptr;
            end = &site->next;
            set_inlining_kind(site, list.kind);
            if (!call->callee) continue;
            site->attr = (site->attr & ~CALL_TARGET) | CALL_TO_ANALYSED;
            site->minfo = call->callee;
        }
        if (!first) continue;
        print_file_minfo(m, m->il_file, "\n    MMMMM %s\n", list.title);
        list.kind == INLINE_DIRECTLY ? print_pasted(m, first) : dump_mlist(first, m->il_file);
    }
}

// ---- Lists of calls

// A method is compiled at its first call, so after those from which loops may reach it.
void note_loop(const Planner &p, const mlist *site, int place) {
    if (target_kind(site) == CALL_TO_METHOD && place != NOT_HERE &&
        (place != OUTSIDE_LOOPS || is_called_in_loop(p.minfo->mb)))
        site->mb->compile_status |= MBSTATUS_CALLED_IN_LOOP;
}

int place_of(const methodinformation *minfo, const bbattribute *bb) {
    if (bb->pass_word[0] || bb->attr2 & BBATTR2_RARE_PATH ||
        Is_attr_bbattr(bb, BBATTR_WITHIN_EXCEPTION_HANDLE_CODE | BBATTR_WITHIN_TRY_RANGE))
        return NOT_HERE;
    if (is_set(minfo, Is_inloop_bbattr(bb) ? A_NINLININGILOOP : A_NINLININGOLOOP)) return NOT_HERE;
    if (!Is_inloop_bbattr(bb)) return OUTSIDE_LOOPS;
    return Is_attr_bbattr(bb, BBATTR_WITHIN_INNERMOST_LOOP) ? IN_INNERMOST_LOOP : IN_LOOP;
}

inline_call **add_call(const Planner &p, inline_call **end, mlist *site, const inline_body *in, int place) {
    auto *call = *end = wmem_new<inline_call>(p.minfo->wsid);
    call->site = site;
    call->in = in;
    call->place = place;
    return &call->next;
}

inline_call *calls_of_method(const Planner &p) {
    const methodinformation *m = p.minfo;
    auto *own = wmem_new<inline_body>(m->wsid);
    *own = {nullptr, m->mb, 0, m->nlocals, m->maxstack, -1};
    if (!is_static(m->mb) && !Is_attr_minfo(m, Method_Attr_update_this_object)) own->this_local = 0;
    mark_throw_paths(m);
    inline_call *first = nullptr, **end = &first;
    for (mlist *site = m->callee_list; site; site = site->next) {
        const int place = Is_unreach_bbattr(site->bb) ? NOT_HERE : place_of(m, site->bb);
        note_loop(p, site, place);
        if (Is_inlinable_mlist(site) && place != NOT_HERE) end = add_call(p, end, site, own, place);
    }
    return first;
}

// The copies of a callee's blocks follow each other in its order.
inline_call **add_calls_of_body(const Planner &p, inline_call **end, const inline_call *call,
                                const inline_body *body, int number) {
    for (bbattribute *bb : reachable_blocks(call->callee)) bb->pass_word[0] = number++;
    for (const mlist *site = call->callee->callee_list; site; site = site->next) {
        if (site->bb->attr2 & BBATTR2_RARE_PATH) continue;
        note_loop(p, site, call->place);
        if (!Is_inlinable_mlist(site)) continue;
        auto *copy = wmem_new<mlist>(p.minfo->wsid);
        *copy = *site;
        copy->bb = p.minfo->bb_table[site->bb->pass_word[0]];
        end = add_call(p, end, copy, body, call->place);
    }
    return end;
}

}  // namespace

int inline_calls(methodinformation *minfo) {
    if (minfo->option_a & A_NINLINING || !minfo->callee_list) return 1;
    Planner p{minfo, vm.current_ee(), minfo->n_code, 0, 0, 0};
    p.largest = std::max(minfo->n_code + FREE_GROWTH, std::min(GROWTH * minfo->n_code, LARGEST_METHOD));
    p.most_read = std::max(600, 4 * minfo->mb->code_length);
    print_title(minfo, "All method invocation list");
    dump_mlist(minfo->callee_list, minfo->il_file);
    bool changed = false;
    for (inline_call *calls = calls_of_method(p); calls;) {
        for (inline_call *call = calls; call; call = call->next) call->callee = read_callee(p, call);
        choose(p, calls);
        print_plan(minfo, calls);
        inline_call *next = nullptr, **end = &next;
        for (const inline_call *call = calls; call; call = call->next) {
            if (!call->is_chosen) continue;
            int first_block;
            if (is_pasted(call)) {
                insert_body(minfo, call);
                continue;
            }
            const inline_body *body = expand_call(minfo, call, &first_block);
            if (body->depth < inlining_limit.inline_depth || call->site->attr & CALL_SELF)
                end = add_calls_of_body(p, end, call, body, first_block);
            changed = true;
        }
        calls = next;
    }
    if (changed) put_blocks_in_order(minfo);
    return 1;
}
