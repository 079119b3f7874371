// A call that was taken in behind a guard needs none when its receiver has just been made: the class of a new
// object is known for good, and so is the method.
//
// Follows through the method which locals hold new objects of one class. A guard that is decided leads
// nowhere else, so what its call would return never mixes with the body's result, and the next call in a
// chain is decided, too.

#include <algorithm>

#include "graph/until_stable.h"
#include "memory/pool.h"
#include "quads/quads.h"

namespace {

constexpr int LARGEST_TABLES = 40000;  // blocks times locals

struct Classes {
    methodinformation *minfo;
    const ClassClass **entries;  // by block, for each local the class of its new object; null: anything
    uint8_t *reached;            // by block
    uint8_t *waits;              // by block: more has arrived since it was looked at
    const ClassClass **now;

    const ClassClass **at_entry(const bbattribute *bb) const { return entries + bb->bb_id * minfo->nlocals; }
};

// The receiver of the call that the guard leads to, or -1.
int receiver_of(const methodinformation *minfo, const bbattribute *guarded) {
    for (const cattr *c : operations(minfo->bb_table[guarded->fwd_entry[1]])) {
        if (Get_OPC(c) == OPC_METHODTABLELOAD) return GET_SRC1(c);
        if (is_local_dunit(dest_cattr(c))) return -1;
    }
    return -1;
}

// True: the receiver's class has this very method. Behind a cast that always fails it may have fewer.
bool is_decided(const Classes &classes, const bbattribute *bb, const cattr *guard) {
    const methodblock *mb = Get_CHAPATCH_MB(guard);
    const int receiver = receiver_of(classes.minfo, bb);
    const ClassClass *cb = receiver < 0 ? nullptr : classes.now[receiver];
    const unsigned slot = mb->fb.u.offset;
    return cb && !is_interface(mb->fb.clazz) && slot < cb->cbMethodTableSize &&
           cb->cbMethodTable->methods[slot] == mb;
}

void walk(const Classes &classes, const bbattribute *bb) {
    std::copy_n(classes.at_entry(bb), classes.minfo->nlocals, classes.now);
    for (const cattr *c : operations(bb)) {
        const LocalWords written = words_of(dest_cattr(c));
        if (written.n == 0) continue;
        const ClassClass *cb = nullptr;
        if (Get_OPC(c) == OPC_NEW && !Is_UnResolve(c))
            cb = static_cast<const ClassClass *>(c->resolved);
        else if (does(c, P_COPIES) && written.n == 1 && words_of(src1_cattr(c)).n == 1)
            cb = classes.now[GET_SRC1(c)];
        for (int i = written.first; i < written.end(); ++i) classes.now[i] = cb;
    }
}

bool arrive(const Classes &classes, const bbattribute *bb) {
    const ClassClass **entry = classes.at_entry(bb);
    const int n = classes.minfo->nlocals;
    if (!classes.reached[bb->bb_id]) {
        classes.reached[bb->bb_id] = classes.waits[bb->bb_id] = 1;
        std::copy_n(classes.now, n, entry);
        return true;
    }
    bool changed = false;
    for (int i = 0; i < n; ++i)
        if (entry[i] && entry[i] != classes.now[i]) entry[i] = nullptr, changed = true;
    classes.waits[bb->bb_id] |= changed;
    return changed;
}

const cattr *guard_of(const bbattribute *bb) {
    const cattr *branch = branch_of(bb);
    return branch && Get_OPC(branch) == OPC_CHA_PATCH && !Is_interface_chapatch(branch) ? branch : nullptr;
}

void follow_classes(const Classes &classes) {
    const methodinformation *m = classes.minfo;
    const bbattribute *entry = m->bb_table[0];
    for (int i = 0; i < entry->n_fwd_entry; ++i) arrive(classes, m->bb_table[entry->fwd_entry[i]]);
    along_edges(in_order(m), [&](const bbattribute *bb) {
        if (!classes.waits[bb->bb_id]) return false;
        classes.waits[bb->bb_id] = 0;
        walk(classes, bb);
        const cattr *guard = guard_of(bb);
        const int n = guard && is_decided(classes, bb, guard) ? 1 : bb->n_fwd_entry;
        bool changed = false;
        for (int s = 0; s < n; ++s) changed |= arrive(classes, m->bb_table[bb->fwd_entry[s]]);
        return changed;
    });
}

bool has_guarded_objects(const methodinformation *minfo) {
    bool makes = false, guards = false;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        guards |= guard_of(bb) != nullptr;
        for (int i = 0; i < bb->n_code && !makes; ++i) makes = Get_OPC(bb->code[i]) == OPC_NEW;
    }
    return makes && guards;
}

}  // namespace

void bind_fresh_receivers(methodinformation *minfo, dfq_attr *dfq) {
    if (minfo->n_jsr_entry > 0 || minfo->n_bb * minfo->nlocals > LARGEST_TABLES) return;
    if (!has_guarded_objects(minfo)) return;
    wpc *pool = minfo->wsid_local;
    const Classes classes{minfo, wmem_new<const ClassClass *>(pool, minfo->n_bb * minfo->nlocals),
                          wmem_new<uint8_t>(pool, minfo->n_bb), wmem_new<uint8_t>(pool, minfo->n_bb),
                          wmem_new<const ClassClass *>(pool, minfo->nlocals)};
    follow_classes(classes);
    auto *decisions = wmem_new<uint8_t>(pool, minfo->n_bb);
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        const cattr *guard = guard_of(bb);
        if (!guard || !classes.reached[bb->bb_id]) continue;
        walk(classes, bb);
        decisions[bb->bb_id] = is_decided(classes, bb, guard);
    }
    follow_decisions(minfo, dfq, decisions);
}
