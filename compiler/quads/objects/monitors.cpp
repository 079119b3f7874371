// Monitors of inlined synchronized methods: what is held is not taken again, and what is given back only to
// be taken again is kept.
//
// Runs when copies have been followed, so that one object has one name. An inlined method holds its monitor
// from SYNCENTER to the SYNCEXIT of the same number; both name the record of the monitor, a local of two
// words.

#include <algorithm>
#include <numeric>

#include "dump/dump.h"
#include "graph/until_stable.h"
#include "ir/effects.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "trace/trace.h"

namespace {

constexpr int MAX_LOCKS = 32;

// A monitor that some SYNCENTER takes. A set of them has a bit for each.
struct Lock {
    LocalWords record;
    unit object;  // a local, or a literal with the method whose class it is
    int32_t of;
};

struct Locks {
    Lock locks[MAX_LOCKS];
    int n = 0;

    template <typename Condition>
    uint32_t those(Condition condition) const {
        uint32_t set = 0;
        for (int i = 0; i < n; ++i) set |= uint32_t{condition(locks[i])} << i;
        return set;
    }
    // Taken by `c`: through its own record, or through another one.
    uint32_t of_object(const cattr *c, bool same_record) const {
        const Lock taken{words_of(dest_cattr(c)), src1_cattr(c)->u, Get_IMM32(c)};
        return those([&](const Lock &lock) {
            const bool same_object = lock.object.tag == taken.object.tag &&
                                     lock.object.d.data == taken.object.d.data &&
                                     (Get_memclass(lock.object) == MC_LOCAL || lock.of == taken.of);
            return same_object && (lock.record.first == taken.record.first) == same_record;
        });
    }
    // Held after `c`, when `held` were before.
    uint32_t after(const cattr *c, uint32_t held) const {
        const LocalWords written = words_of(dest_cattr(c)),
                         released = Get_OPC(c) == OPC_SYNCEXIT ? words_of(src1_cattr(c)) : LocalWords{0, 0};
        if (written.n > 0 || released.n > 0)
            held &= ~those([&](const Lock &lock) {
                return lock.record.overlap(written) || words_of(lock.object).overlap(written) ||
                       lock.record.overlap(released);
            });
        return Get_OPC(c) == OPC_SYNCENTER ? held | of_object(c, true) : held;
    }
    uint32_t after(const bbattribute *bb, uint32_t held) const {
        for (const cattr *c : operations(bb)) held = after(c, held);
        return held;
    }
};

bool find_locks(const methodinformation *minfo, Locks &locks) {
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (const cattr *c : operations(bb)) {
            if (Get_OPC(c) != OPC_SYNCENTER || locks.of_object(c, true)) continue;
            if (locks.n == MAX_LOCKS) return false;
            locks.locks[locks.n++] = {words_of(dest_cattr(c)), src1_cattr(c)->u, Get_IMM32(c)};
        }
    return locks.n > 0;
}

// What every way to a block holds. Handlers and subroutines begin with nothing: what a method has thrown
// through is released.
uint32_t *find_held(methodinformation *minfo, const Locks &locks, const int32_t *order, int n_order) {
    uint32_t *held = wmem_new<uint32_t>(minfo->wsid_local, minfo->n_bb);
    std::fill_n(held, minfo->n_bb, ~0u);
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = 0; i < entry->n_fwd_entry; ++i) held[std::abs(entry->fwd_entry[i])] = 0;
    along_edges(in_order(minfo, order, n_order), [&](const bbattribute *bb) {
        const uint32_t out = locks.after(bb, held[bb->bb_id]);
        bool changed = false;
        for (int k = 0; k < bb->n_fwd_entry; ++k) {
            uint32_t &in = held[std::abs(bb->fwd_entry[k])];
            changed |= (in & ~out) != 0;
            in &= out;
        }
        return changed;
    });
    return held;
}

// The SYNCEXIT after which nothing happens but what may as well happen with the monitor held; null: none.
cattr *release_before(const bbattribute *bb, int enter) {
    for (int i = enter - 1; i >= 0; --i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        if (Get_OPC(c) == OPC_SYNCEXIT)
            return words_of(src1_cattr(c)).first == words_of(dest_cattr(bb->code[enter])).first ? c : nullptr;
        if (Is_call_cattr(c) || memory_changed(c) == MEMORY_ALL) return nullptr;
    }
    return nullptr;
}

}  // namespace

int dataflow_Q_syncopt(methodinformation *minfo, dfq_attr *dfq) {
    if (minfo->n_syncpairs == 0 || is_set(minfo, B_NQSYNCOPT)) return 0;
    drop_monitors_of_own_objects(minfo, dfq);
    Locks locks;
    if (minfo->n_syncpairs < 2 || !find_locks(minfo, locks)) return 0;
    print_file_minfo(minfo, minfo->il_file, "===== SYNC OPTIMIZATION %s =====\n", minfo->mb->fb.name);
    int32_t n_order, *order;
    get_new_dfs_list(minfo, dfq, &n_order, &order);
    const uint32_t *held = find_held(minfo, locks, order, n_order);

    // By number of the pair: some SYNCENTER must stay.
    uint8_t *stays = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_syncpairs);
    const auto for_each_enter = [&](auto visit) {
        for (const bbattribute *bb : reachable_blocks(minfo)) {
            uint32_t now = held[bb->bb_id], given_back = 0;
            for (int i = 0; i < bb->n_code; ++i) {
                cattr *c = bb->code[i];
                if (Get_REMOVED(c)) continue;
                if (Get_OPC(c) == OPC_SYNCENTER) visit(bb, i, now, given_back);
                given_back = Get_OPC(c) == OPC_SYNCEXIT ? now : locks.after(c, given_back);
                now = locks.after(c, now);
            }
        }
    };
    for_each_enter([&](const bbattribute *bb, int i, uint32_t now, uint32_t) {
        stays[bb->code[i]->index] |= !(now & locks.of_object(bb->code[i], false));
    });
    // A monitor that is kept from one pair to the next joins them: what enters and leaves it has one number.
    int *numbers = wmem_new<int>(minfo->wsid_local, minfo->n_syncpairs);
    std::iota(numbers, numbers + minfo->n_syncpairs, 0);
    for_each_enter([&](const bbattribute *bb, int i, uint32_t, uint32_t given_back) {
        cattr *enter = bb->code[i];
        if (!stays[enter->index] || !(given_back & locks.of_object(enter, true))) return;
        cattr *exit = release_before(bb, i);
        if (!exit || !stays[exit->index]) return;
        std::replace(numbers, numbers + minfo->n_syncpairs, int{numbers[enter->index]},
                     int{numbers[exit->index]});
        remove_record(exit);
        remove_record(enter);
    });
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb)) {
            if (Get_OPC(c) != OPC_SYNCENTER && Get_OPC(c) != OPC_SYNCEXIT) continue;
            if (stays[c->index])
                c->index = numbers[c->index];
            else
                remove_record(c);
        }
    return 0;
}
