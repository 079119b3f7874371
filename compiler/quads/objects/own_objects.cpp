// An object that a method has made and that nobody else gets to see needs no monitor.
//
// Follows the new objects, by the operation that makes them, through the locals of all ways. An object gets
// away when it is stored, thrown or passed to a callee that may let it get away; after that it may be
// anybody's, wherever in the method that happens. Returning it is none: the monitors are left by then.
//
// Needs one name for each inlined monitor's object, a local; runs before values in memory are looked at,
// which monitors make unknown.

#include <algorithm>
#include <utility>

#include "graph/until_stable.h"
#include "inline/inline.h"
#include "machine/link_vector.h"
#include "memory/pool.h"
#include "quads/dataflow.h"
#include "quads/quads.h"

namespace {

using Makers = uint32_t;                 // a set of operations that make objects
constexpr Makers SOMEBODY = 0x80000000;  // any other object
constexpr int MAX_MAKERS = 31, MAX_ARGUMENTS = 64;
constexpr int LARGEST_TABLE = 1 << 15;  // locals times blocks

struct Objects {
    methodinformation *minfo;
    const cattr *makers[MAX_MAKERS];
    int n_makers;
    Makers *at_start;  // for each block what each local may hold
    Makers *anywhere;  // the same for all places of the method: handlers begin with it
    Makers *now;
    Makers arguments[MAX_ARGUMENTS];  // of the call that follows, by their words
    Makers gone;
    bool changed;
    struct Followed {  // a block
        bool is_done;  // nothing has arrived since
        Makers gone;   // as it was then
    } * followed;

    Makers *start_of(int bb) { return at_start + bb * minfo->nlocals; }
};

Makers held_by(const Objects &o, const dunit *operand) {
    return is_local_dunit(operand) && Get_type_dunit(operand) == QTYPE_OBJECT ? o.now[data_dunit(operand)]
                                                                              : 0;
}

void let_go(Objects &o, Makers objects) {
    objects &= ~SOMEBODY;
    o.changed |= (objects & ~o.gone) != 0;
    o.gone |= objects;
}

// Gives what the result may be.
Makers pass_to_callee(Objects &o, const cattr *c) {
    Makers result = SOMEBODY;
    const int kind = Get_INVOKE_OP(c);
    const bool is_bound =
        !Is_UnResolve(c) && (kind == INVOKE_OP_STATIC || kind == INVOKE_OP_STATIC_QUICK ||
                             kind == INVOKE_OP_NONVIRTUAL || kind == INVOKE_OP_NONVIRTUAL_QUICK);
    const auto *callee = static_cast<const methodblock *>(c->resolved);
    for (int word = 0; word < std::min(Get_INVOKE_ARGS(c), MAX_ARGUMENTS); ++word) {
        const Makers objects = std::exchange(o.arguments[word], 0) & ~SOMEBODY;
        if (!(objects & ~o.gone)) continue;
        const ArgumentFate fate =
            is_bound && callee ? fate_of_argument(o.minfo, vm.current_ee(), callee, word) : GETS_AWAY;
        if (fate == GETS_AWAY) let_go(o, objects);
        if (fate == COMES_BACK) result |= objects;
    }
    return result;
}

// Whether the operation only looks at its first source, or into it.
bool keeps_to_itself(const cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_NULLCHECK:
        case OPC_ACMP1:
        case OPC_CHECKCAST:
        case OPC_INSTANCEOF:
        case OPC_MONITOR:
        case OPC_SYNCENTER:
        case OPC_SYNCEXIT:
        case OPC_METHODTABLELOAD:
            return true;
        default:
            return Is_getfield_cattr(c) || Is_putfield_cattr(c) || Is_return_cattr(c);
    }
}

int maker_number(const Objects &o, const cattr *c) {
    return std::find(o.makers, o.makers + o.n_makers, c) - o.makers;
}

void follow(Objects &o, cattr *c) {
    Makers result = SOMEBODY;
    if (Get_OPC(c) == OPC_NEW) {
        const int maker = maker_number(o, c);
        if (maker < o.n_makers) result = Makers{1} << maker;
    } else if (does(c, P_PASSES_ARGUMENT)) {
        const int word = dest_cattr(c)->u.d.data_pair.second;
        if (word < MAX_ARGUMENTS)
            o.arguments[word] = held_by(o, src1_cattr(c));
        else
            let_go(o, held_by(o, src1_cattr(c)));
        return;
    } else if (Is_invoke_cattr(c)) {
        result = pass_to_callee(o, c);
    } else if (does(c, P_COPIES) && Get_UD_FORM(c) == 1) {
        result = is_local_dunit(src1_cattr(c)) ? held_by(o, src1_cattr(c))
                 : is_literal(src1_cattr(c))   ? 0
                                               : SOMEBODY;
    } else if (Get_OPC(c) != OPC_ACMP2) {
        bool stays = keeps_to_itself(c);
        for_each_source(c, [&](const dunit *source) {
            if (!std::exchange(stays, false)) let_go(o, held_by(o, source));
        });
    }
    const LocalWords written = words_of(dest_cattr(c));
    for (int local = written.first; local < written.end(); ++local) {
        o.now[local] = result;
        o.changed |= (result & ~o.anywhere[local]) != 0;
        o.anywhere[local] |= result;
    }
}

bool unite(Makers *into, const Makers *with, int n) {
    bool changed = false;
    for (int i = 0; i < n; ++i) {
        changed |= (with[i] & ~into[i]) != 0;
        into[i] |= with[i];
    }
    return changed;
}

bool is_entered_from_outside(const bbattribute *bb) { return bb->attr & BBATTR_HANDLER_ENTRY; }

// `visit` sees each operation before it takes effect.
template <typename Visit>
void walk(Objects &o, const bbattribute *bb, Visit visit) {
    const int n = o.minfo->nlocals;
    if (is_entered_from_outside(bb)) unite(o.start_of(bb->bb_id), o.anywhere, n);
    std::copy_n(o.start_of(bb->bb_id), n, o.now);
    for (cattr *c : operations(bb)) {
        visit(c);
        follow(o, c);
    }
}

void follow_all(Objects &o, const int32_t *order, int n_order) {
    const int n = o.minfo->nlocals;
    until_stable(in_order(o.minfo, order, n_order), [&](const bbattribute *bb) {
        Objects::Followed &before = o.followed[bb->bb_id];
        if (before.is_done && before.gone == o.gone && !is_entered_from_outside(bb)) return false;
        before = {true, o.gone};
        o.changed = false;
        walk(o, bb, [](const cattr *) {});
        for (int k = 0; k < bb->n_fwd_entry; ++k) {
            const int to = std::abs(bb->fwd_entry[k]);
            if (!unite(o.start_of(to), o.now, n)) continue;
            o.followed[to].is_done = false;
            o.changed = true;
        }
        return o.changed;
    });
}

bool find_makers(Objects &o) {
    for (const bbattribute *bb : reachable_blocks(o.minfo))
        for (const cattr *c : operations(bb))
            if (Get_OPC(c) == OPC_NEW && o.n_makers < MAX_MAKERS) o.makers[o.n_makers++] = c;
    return o.n_makers > 0;
}

}  // namespace

void drop_monitors_of_own_objects(methodinformation *minfo, dfq_attr *dfq) {
    Objects o{};
    o.minfo = minfo;
    const int n = minfo->nlocals, n_bb = minfo->n_bb;
    if (minfo->n_jsr_entry || n * n_bb > LARGEST_TABLE || !find_makers(o)) return;
    wpc *pool = minfo->wsid_local;
    o.at_start = wmem_new<Makers>(pool, n * n_bb);
    o.now = wmem_new<Makers>(pool, n);
    o.followed = wmem_new<Objects::Followed>(pool, n_bb);
    o.anywhere = wmem_new<Makers>(pool, n);
    std::fill_n(o.anywhere, n, SOMEBODY);
    std::fill_n(o.start_of(1), n, SOMEBODY);
    int32_t n_order, *order;
    get_new_dfs_list(minfo, dfq, &n_order, &order);
    follow_all(o, order, n_order);

    // By number of the pair: some SYNCENTER takes what may be anybody's.
    uint8_t *stays = wmem_new<uint8_t>(pool, minfo->n_syncpairs);
    for (const bbattribute *bb : reachable_blocks(minfo))
        walk(o, bb, [&](const cattr *c) {
            if (Get_OPC(c) != OPC_SYNCENTER) return;
            const Makers objects = held_by(o, src1_cattr(c));
            stays[c->index] |= !objects || objects & (SOMEBODY | o.gone);
        });
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb))
            if ((Get_OPC(c) == OPC_SYNCENTER || Get_OPC(c) == OPC_SYNCEXIT) && !stays[c->index])
                remove_record(c);
}
