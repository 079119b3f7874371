// While there is one thread, only Java code that is called can tell whether a monitor is held. So an inlined
// method that calls none on some way leaves its monitor alone then.
//
// Marks such pairs, and lets each block with a call begin with a SYNCENTER of the record: it takes the
// monitor if that has not been done. Runs when operations stay in their blocks, before the lives of locals
// are known.

#include <algorithm>
#include <cstdlib>

#include "ir/effects.h"
#include "memory/pool.h"
#include "quads/quads.h"

namespace {

constexpr int LARGEST_REGION = 64;

// What lies between a SYNCENTER and its exits.
struct Region {
    const methodinformation *minfo;
    const cattr *enter;
    bbattribute *blocks[LARGEST_REGION];
    int n;
    uint16_t *ways_in;  // by block: those from within
    uint8_t *facts;     // by block
};
enum Fact : uint8_t { SEEN = 1, CALLS = 2, LEADS_OUT = 4, PASSED = 8, TAKES_OTHERS = 16 };

bool is_of_monitors(const cattr *c) { return Get_OPC(c) == OPC_SYNCENTER || Get_OPC(c) == OPC_SYNCEXIT; }

// Whatever may run Java code.
bool may_call(const cattr *c) { return memory_changed(c) == MEMORY_ALL && !is_of_monitors(c); }

// Of the operations from `first` on, up to the exit. LEADS_OUT: it is among them.
int look_through(const Region &r, const bbattribute *bb, int first) {
    int facts = 0;
    for (int i = first; i < bb->n_code; ++i) {
        const cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        if (is_of_monitors(c) && c->index == r.enter->index)
            return Get_OPC(c) == OPC_SYNCEXIT ? facts | LEADS_OUT : CALLS | LEADS_OUT;
        if (is_of_monitors(c)) facts |= TAKES_OTHERS;
        if (may_call(c)) facts |= CALLS;
    }
    return facts;
}

bool go_on(Region &r, const bbattribute *bb) {
    for (int i = 0; i < bb->n_fwd_entry; ++i) {
        const int id = std::abs(bb->fwd_entry[i]);
        ++r.ways_in[id];
        if (r.facts[id] & SEEN) continue;
        if (r.n == LARGEST_REGION) return false;
        r.facts[id] |= SEEN;
        r.blocks[r.n++] = r.minfo->bb_table[id];
    }
    return true;
}

// Whether some way from the block to the end of the region calls nobody.
bool has_quiet_way(Region &r, const bbattribute *bb) {
    for (int i = 0; i < bb->n_fwd_entry; ++i) {
        const int id = std::abs(bb->fwd_entry[i]);
        if (r.facts[id] & (CALLS | PASSED)) continue;
        r.facts[id] |= PASSED;
        if (r.facts[id] & LEADS_OUT || has_quiet_way(r, r.minfo->bb_table[id])) return true;
    }
    return false;
}

// Whether leaving the monitor alone pays: not when every way calls. What calls must be reached from within
// alone.
bool can_wait(Region &r, const bbattribute *home, int enter) {
    const int here = look_through(r, home, enter + 1);
    if (here & CALLS) return false;
    if (here & LEADS_OUT) return true;
    if (!go_on(r, home)) return false;
    int all = here;
    for (int i = 0; i < r.n; ++i) {
        const bbattribute *bb = r.blocks[i];
        const int facts = look_through(r, bb, 0);
        all |= facts;
        r.facts[bb->bb_id] |= facts;
        if (!(facts & LEADS_OUT) && !go_on(r, bb)) return false;
    }
    // Who comes late stands before those who came in time on the list of held monitors, which must end first.
    if (all & CALLS && all & TAKES_OTHERS) return false;
    for (int i = 0; i < r.n; ++i) {
        const int id = r.blocks[i]->bb_id;
        if (r.facts[id] & CALLS && r.ways_in[id] != r.blocks[i]->n_bwd_entry) return false;
    }
    return has_quiet_way(r, home);
}

void take_at_start(methodinformation *minfo, bbattribute *bb, const cattr *enter) {
    cattr *c = wmem_new<cattr>(minfo->wsid);
    *c = *enter;
    *src1_cattr(c) = *dest_cattr(enter);
    cattr **code = wmem_new<cattr *>(minfo->wsid, bb->n_code + 1);
    code[0] = c;
    std::copy_n(bb->code, bb->n_code, code + 1);
    bb->code = code;
    ++bb->n_code;
    ++minfo->n_code;
}

}  // namespace

int put_off_monitors(methodinformation *minfo) {
    if (minfo->n_syncpairs == 0 || minfo->n_jsr_entry || is_set(minfo, B_NQSYNCOPT)) return 0;
    const int n_bb = minfo->n_bb;
    wpc *pool = minfo->wsid_local;
    // Copies of a pair have its number: they are treated alike.
    enum : uint8_t { WAITS = 1, MUST_NOT = 2 };
    uint8_t *pairs = wmem_new<uint8_t>(pool, minfo->n_syncpairs);
    struct Start {
        bbattribute *bb;
        const cattr *enter;
        Start *next;
    } *starts = nullptr;
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Get_OPC(c) != OPC_SYNCENTER) continue;
            Region r{minfo, c, {}, 0, wmem_new<uint16_t>(pool, n_bb), wmem_new<uint8_t>(pool, n_bb)};
            pairs[c->index] |= can_wait(r, bb, i) ? WAITS : MUST_NOT;
            for (int k = 0; k < r.n; ++k)
                if (r.facts[r.blocks[k]->bb_id] & CALLS) {
                    auto *start = wmem_new<Start>(pool);
                    *start = {r.blocks[k], c, starts};
                    starts = start;
                }
        }
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (cattr *c : operations(bb))
            if (is_of_monitors(c) && pairs[c->index] == WAITS) c->quadruple.quad_flags2 |= QF2_MAY_WAIT;
    for (; starts; starts = starts->next)
        if (pairs[starts->enter->index] == WAITS) take_at_start(minfo, starts->bb, starts->enter);
    return 0;
}
