// Methods that return early on some path build their frame where the other paths begin.
//
// The blocks from the entry on that neither call nor compute with floating point run *without a frame*: esp
// stands at the return address, and they keep to the registers that a caller expects to lose. All ways from
// them to the others lead through blocks that *build the frame* and that nothing else leads to. What is
// reached so never comes back, so each place of the code knows where esp stands.
//
// Where the stack ends, Java finds out at a call. So a method that has changed memory by the time it builds
// its frame, and does more before it calls, touches the stack at its entry all the same.
//
// Whether the registers suffice shows only in the first pass of code generation, which therefore counts both:
// the frame at the method's entry and the late one. If a block has wanted more, the second pass builds the
// frame at the entry.

#include <algorithm>
#include <utility>

#include "ir/call_site.h"
#include "ir/effects.h"
#include "x86/frame.h"
#include "x86/instruction.h"

namespace {

constexpr int MOST_FRAMES = 3;  // places that build one

// Neither the runtime nor anything that may wait for the machine is called from here. A long in a volatile
// field goes through the frame.
bool does_without_frame(cattr *c) {
    bool is_light = memory_changed(c) != MEMORY_ALL && !Is_call_cattr(c) && !Is_UnResolve(c) &&
                    !Is_athrow_cattr(c) && !is_fp_type(GET_TYPE_DEST(c));
    for_each_source(c, [&](const dunit *source) { is_light &= !is_fp_type(Get_type_dunit(source)); });
    return is_light;
}

bool is_light(const bbattribute *bb) {
    if (Is_inloop_bbattr(bb) || bb->n_code == 0 || bb->attr & BBATTR_HANDLER_ENTRY) return false;
    for (cattr *c : operations(bb))
        if (!does_without_frame(c)) return false;
    return true;
}

bool returns(const bbattribute *bb) {
    const cattr *last = nullptr;
    for (const cattr *c : operations(bb)) last = c;
    return last && Is_return_cattr(last);
}

bool is_frameless(const bbattribute *bb) { return bb->attr2 & BBATTR2_NO_FRAME; }

// Marks the light blocks that the entry reaches through such alone, and says whether one of them returns.
bool spread_from_entry(methodinformation *minfo) {
    int *const work = wmem_new<int>(minfo->wsid_local, minfo->n_bb);
    int n = 0;
    for (bbattribute *bb : reachable_blocks(minfo)) bb->pass_word[0] = false;  // whether it is on the list
    bool some_return = false;
    const auto add = [&](int i) {
        bbattribute *bb = minfo->bb_table[i];
        if (!std::exchange(bb->pass_word[0], true)) work[n++] = i;
    };
    for (add(1); n > 0;) {
        bbattribute *bb = minfo->bb_table[work[--n]];
        if (!is_light(bb)) continue;
        bb->attr2 |= BBATTR2_NO_FRAME;
        if (returns(bb))
            some_return = true;
        else
            for (int i = 0; i < bb->n_fwd_entry; ++i) add(bb->fwd_entry[i]);
    }
    return some_return;
}

// Where a block with a frame is reached from both sides, the frame has to stand before. True: some block has
// changed sides.
bool settle(methodinformation *minfo) {
    enum : uintptr_t { REACHED_WITHOUT_FRAME, REACHED_WITH_FRAME };
    for (bbattribute *bb : reachable_blocks(minfo)) bb->pass_word[0] = REACHED_WITHOUT_FRAME;
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; !is_frameless(bb) && i < bb->n_fwd_entry; ++i)
            minfo->bb_table[bb->fwd_entry[i]]->pass_word[0] = REACHED_WITH_FRAME;
    bool changed = false;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (!is_frameless(bb)) continue;
        bool fits = bb->pass_word[0] == REACHED_WITHOUT_FRAME, leads_to_return = returns(bb);
        for (int i = 0; !returns(bb) && i < bb->n_fwd_entry; ++i) {
            const bbattribute *next = minfo->bb_table[bb->fwd_entry[i]];
            leads_to_return |= is_frameless(next);
            // A loop chooses registers for all its rounds, lasting ones too.
            fits &= is_frameless(next) ||
                    (next->pass_word[0] == REACHED_WITHOUT_FRAME && !Is_inloop_bbattr(next));
        }
        if (fits && leads_to_return) continue;
        bb->attr2 &= ~BBATTR2_NO_FRAME;
        changed = true;
    }
    return changed;
}

// Whoever goes on from the first to the second calls a method on the way, which is inlined by now.
bool calls_inlined(const bbattribute *first, const bbattribute *second) {
    const inline_scope *scope = first->scope;
    while (scope && scope != second->scope) scope = scope->outer;
    return scope != second->scope;
}

// Something may happen from here on before the method calls.
bool acts_before_call(const methodinformation *minfo, const bbattribute *bb) {
    for (const cattr *c : operations(bb)) {
        if (Is_invoke_cattr(c)) return false;
        if (memory_changed(c) || may_raise(c)) return true;
    }
    return !std::all_of(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry,
                        [&](int next) { return calls_inlined(bb, minfo->bb_table[next]); });
}

bool needs_room_at_entry(const methodinformation *minfo) {
    const bbattribute *frames[MOST_FRAMES];
    int n = 0;
    for (const bbattribute *bb : reachable_blocks(minfo))
        if (bb->attr2 & BBATTR2_BUILDS_FRAME && acts_before_call(minfo, bb)) frames[n++] = bb;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        if (!is_frameless(bb) || std::none_of(bb->code, bb->code + bb->n_code, memory_changed)) continue;
        if (std::any_of(frames, frames + n,
                        [bb](const bbattribute *frame) { return !calls_inlined(bb, frame); }))
            return true;
    }
    return false;
}

// Gives their number.
int mark_where_frame_begins(methodinformation *minfo) {
    int n = 0;
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; is_frameless(bb) && !returns(bb) && i < bb->n_fwd_entry; ++i) {
            bbattribute *next = minfo->bb_table[bb->fwd_entry[i]];
            if (next->attr2 & (BBATTR2_NO_FRAME | BBATTR2_BUILDS_FRAME)) continue;
            next->attr2 |= BBATTR2_BUILDS_FRAME;
            ++n;
        }
    }
    return n;
}

}  // namespace

void build_frame_at_entry(inst_attr *ia) {
    for (bbattribute *bb : reachable_blocks(ia->minfo))
        bb->attr2 &= ~(BBATTR2_NO_FRAME | BBATTR2_BUILDS_FRAME);
    ia->md.frame_is_late = ia->md.touches_at_entry = ia->md.frame_is_missed = false;
}

void choose_place_of_frame(inst_attr *ia) {
    methodinformation *minfo = ia->minfo;
    if (is_set(minfo, B_NSHRINKWRAP) || ia->mb->exception_table_length ||
        ia->mb->fb.access & ACC_SYNCHRONIZED || minfo->n_jsr_entry || !is_light(ia->BB_tbl[1]))
        return;
    int n_frames = 0;
    if (spread_from_entry(minfo)) {
        while (settle(minfo)) continue;
        n_frames = mark_where_frame_begins(minfo);
    }
    ia->md.frame_is_late = 0 < n_frames && n_frames <= MOST_FRAMES;
    if (!ia->md.frame_is_late) return build_frame_at_entry(ia);
    ia->md.touches_at_entry = needs_room_at_entry(minfo);
}

void miss_frame(inst_attr *ia, bool is_argument) {
    ia->md.frame_is_missed |= !is_argument;
    constexpr int LONGER_DISPLACEMENT = 4, SPLIT_COMPARE = 3;  // gen_cmp_xmm_i4
    if (ia->pass == 1) count_bytes(ia, LONGER_DISPLACEMENT + SPLIT_COMPARE);
}

CodeOfBlock::CodeOfBlock(inst_attr *a, int bb) : ia(a), used_before(a->md.USE_REGS) {
    ia->md.without_frame = is_frameless(ia->BB_tbl[bb]);
    if (ia->md.without_frame) ia->md.USE_REGS = 0;
}

CodeOfBlock::~CodeOfBlock() {
    if (!ia->md.without_frame) return;
    ia->md.frame_is_missed |= (ia->md.USE_REGS & CALLEE_SAVED_REGS) != 0;
    ia->md.USE_REGS |= used_before;
    ia->md.without_frame = false;
}
