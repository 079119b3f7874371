// Walks over stacks that mix interpreted and compiled frames, for stack traces, security checks and
// unwinding.
//
// A compiled frame is found by the return address that leads into it, or by a last-frame record when it waits
// in the runtime; the registry names its method, and the method's map from pc to esp the way to its own
// return address. While a method compiles, a record leads to a pseudo frame whose pc is the method block.

#include "runtime/stack_walk.h"

#include <algorithm>

#include "machine/traces.h"
#include "runtime/pc_cache.h"
#include "runtime/saved_registers.h"
#include "trace/trace.h"

namespace {

HostFrame *older(const HostFrame *frame) {
    char *ebp = reinterpret_cast<char *>(frame->previous);
    return ebp ? reinterpret_cast<HostFrame *>(ebp - HOST_FRAME_EBP) : nullptr;
}

LastFrame *older(const LastFrame *record) { return reinterpret_cast<LastFrame *>(record->previous & ~3u); }

uint32_t table_entry(const void *table, int width, int i) {
    switch (width) {
        case 1:
            return static_cast<const uint8_t *>(table)[i];
        case 2:
            return static_cast<const uint16_t *>(table)[i];
        default:
            return static_cast<const uint32_t *>(table)[i];
    }
}

// How many entries of the map begin at or before the offset.
template <typename Offset>
int entries_up_to(const sp_ofs_info *map, uint32_t offset) {
    auto *first = reinterpret_cast<const Offset *>(map + 1);
    auto *end = static_cast<const Offset *>(map->sp_offset_table);
    return std::upper_bound(first, end, offset) - first;
}

// Words between esp and the frame's return address when the code stands at `offset`.
int sp_words(const sp_ofs_info *map, uint32_t offset) {
    if (!map) return 0;
    int n = map->code_offset_type == 1   ? entries_up_to<uint8_t>(map, offset)
            : map->code_offset_type == 2 ? entries_up_to<uint16_t>(map, offset)
                                         : entries_up_to<uint32_t>(map, offset);
    return n ? table_entry(map->sp_offset_table, map->sp_offset_type, n - 1) : 0;
}

uint32_t take_number(const uint8_t *&at) {
    uint32_t number = 0;
    for (int shift = 0;; shift += 7) {
        number |= (*at & 0x7F) << shift;
        if (!(*at++ & 0x80)) return number;
    }
}

// Entry of the line table for the instruction that holds the byte before `offset`.
int line_entry(const sp_ofs_info *map, uint32_t offset) {
    if (!map || !map->has_lines) return 0;
    const auto *sp_offsets = static_cast<const uint8_t *>(map->sp_offset_table);
    const int n = (sp_offsets - reinterpret_cast<const uint8_t *>(map + 1)) / map->code_offset_type;
    const uint8_t *at = sp_offsets + n * map->sp_offset_type;
    uint32_t end = 0;
    for (int line = 0;;) {
        const uint32_t length = take_number(at), step = take_number(at);
        line += step & 1 ? -int(step / 2) - 1 : int(step / 2);
        end += length;
        if (length == 0 || end >= offset) return line;
    }
}

bool is_pseudo(const committed_code *code) { return code->start == code->end; }

void *pc_word(const char *frame) { return *reinterpret_cast<void *const *>(frame); }

// Number of the entry in the map of scopes to which the code at `offset` belongs, 0 = none.
uint32_t scope_entry(const scope_map *scopes, uint32_t offset) {
    if (!scopes) return 0;
    const scope_map::entry *first = scopes->entries, *end = first + scopes->n;
    return std::upper_bound(
               first, end, offset,
               [](uint32_t offset, const scope_map::entry &e) { return offset < e.code_offset; }) -
           first;
}

uint32_t site_at(const committed_code *code, const void *pc, bool is_return_address) {
    const uint32_t offset = static_cast<const char *>(pc) - code->start;
    // A return address belongs to the call before it.
    return sp_words(code->sp_map, offset) | scope_entry(code->scopes, offset - is_return_address) << 16;
}

const inline_scope *scope_of(const committed_code *code, uint32_t site) {
    return site >> 16 ? code->scopes->entries[(site >> 16) - 1].scope : nullptr;
}

void stand_on(FrameWalk *walk, char *frame, committed_code *code, char *top, bool is_fault = false) {
    walk->frame = frame;
    walk->code = code;
    walk->top = top;
    walk->scope = nullptr;
    if (!code || is_pseudo(code)) return;
    const void *pc = pc_word(frame);
    const uint32_t site = is_fault ? site_at(code, pc, false) : cached_site(pc);
    walk->scope = scope_of(code, site);
    walk->bottom = top + 4 * (site & 0xFFFF);
}

// The cache can be switched off.
committed_code *owner_of(const void *pc) {
    return code_lookup.find == cached_find_committed_code ? cached_owner(pc) : code_lookup.find(pc);
}

// Stands on the nearest frame above `address` that one of the two chains leads to. Calls `note` with the
// address of each word that it reads.
template <typename Note>
void find_above(FrameWalk *walk, const char *address, Note note) {
    for (; walk->host && reinterpret_cast<char *>(walk->host) <= address; walk->host = older(walk->host))
        note(&walk->host->previous);
    for (; walk->record; walk->record = older(walk->record)) {
        char *at = reinterpret_cast<char *>(walk->record);
        note(&walk->record->previous);
        if (at <= address) continue;
        if (walk->host && at > reinterpret_cast<char *>(walk->host)) break;
        char *frame = reinterpret_cast<char *>(walk->record->words[0] & ~1u);
        note(&walk->record->words[0]), note(&walk->record->words[1]), note(frame);
        committed_code *code = owner_of(pc_word(frame));
        if (!code) continue;  // the machine's own code waits: its frame is on the other chain
        char *top = reinterpret_cast<char *>(walk->record->words[1]);
        return stand_on(walk, frame, code,
                        is_pseudo(code) ? at
                        : top           ? top
                                        : frame + 4,
                        walk->record->previous & LAST_FRAME_HANDLER);
    }
    if (!walk->host) return stand_on(walk, nullptr, nullptr, nullptr);
    stand_on(walk, reinterpret_cast<char *>(&walk->host->registration.mb), nullptr,
             reinterpret_cast<char *>(walk->host));
}

void find_above(FrameWalk *walk, const char *address) {
    find_above(walk, address, [](const void *) {});
}

methodblock *method_of(const FrameWalk &walk) {
    if (!walk.frame) return nullptr;
    if (walk.scope) return walk.scope->mb;
    return walk.code ? walk.code->mb : static_cast<methodblock *>(pc_word(walk.frame));
}

void *pc_of(const FrameWalk &walk) {
    if (!walk.frame) return nullptr;
    return pc_word(walk.code ? walk.frame : walk.frame + 8);
}

void trace_step(const char *operation, const FrameWalk &walk) {
    methodblock *mb = method_of(walk);
    if (!mb || !mb->fb.clazz) {
        print_rtfile("ft_%s: - no %s - (ee=%p)\n", operation, walk.frame ? "current method" : "frame",
                     static_cast<void *>(walk.ee));
    } else {
        print_rtfile("ft_%s: -%s- frame=%p pc=%p %s.%s%s (ee=%p)\n", operation, walk.code ? "jit" : "mmi",
                     walk.frame, pc_of(walk), mb->fb.clazz->name, mb->fb.name, mb->fb.signature,
                     static_cast<void *>(walk.ee));
    }
}

// ---- The operations of the frame table

FrameWalk &walk_of(FrameTraverser *t) { return *reinterpret_cast<FrameWalk *>(t); }

VREG void ft_init(ExecEnv *ee, FrameTraverser *t) {
    walk_of(t) = newest_frame(ee);
    if (trace_channel[TRACE_RT]) trace_step("init", walk_of(t));
}

VREG void ft_copy(const FrameTraverser *source, FrameTraverser *destination) { *destination = *source; }

VREG void ft_prev(FrameTraverser *t) {
    FrameWalk &walk = walk_of(t);
    if (walk.scope)
        walk.scope = walk.scope->outer;
    else
        step_outward(&walk);
    if (trace_channel[TRACE_RT]) trace_step("prev", walk_of(t));
}

VREG char *fi_more(FrameTraverser *t) { return walk_of(t).frame; }
VREG methodblock *fi_frame_method(FrameTraverser *t) { return method_of(walk_of(t)); }
VREG void *fi_frame_pc(FrameTraverser *t) { return pc_of(walk_of(t)); }
VREG int fi_dummy_zero() { return 0; }
VREG uint32_t *fi_dummy_facade(uint32_t *p) {
    *p = 0x00FACADE;
    return p;
}
VREG char *fi_has_current_frame(ExecEnv *ee) { return newest_frame(ee).frame; }
VREG methodblock *fi_current_frame_method(ExecEnv *ee) { return method_of(newest_frame(ee)); }
VREG void *fi_current_frame_pc(ExecEnv *ee) { return pc_of(newest_frame(ee)); }
VREG char *fi_current_frame_address(ExecEnv *ee) { return newest_frame(ee).frame; }
VREG void *fi_identity(void *x) { return x; }
VREG char *fi_frame_address(FrameTraverser *t) { return walk_of(t).frame; }
VREG int fi_frame_mode(FrameTraverser *t) { return walk_of(t).code != nullptr; }

// ---- Whole traces: every exception takes one

// Only a record of an exception handler leads to such a frame.
bool is_interrupted(const FrameWalk &walk) {
    return walk.record && walk.record->previous & LAST_FRAME_HANDLER &&
           reinterpret_cast<char *>(walk.record->words[0] & ~1u) == walk.frame;
}

int take_trace(ExecEnv *ee, uint32_t *words, int size, KnownStack *known) {
    known->n = 0;
    known->code_changes = code_changes;
    const auto note = [known](const void *word) { known->note(word); };
    uint32_t *next = words, *const last = words + size - 2;
    auto add_pair = [&](uint32_t first, const void *second) {
        *next++ = first;
        *next++ = reinterpret_cast<uintptr_t>(second);
    };
    note(&ee->frame), note(&ee->last_frame);
    FrameWalk walk = {ee, nullptr, nullptr, nullptr, ee->frame, ee->last_frame, nullptr, nullptr};
    find_above(&walk, nullptr, note);
    while (walk.frame && next <= last) {
        if (!walk.code) {  // frames of the machine, up to the next record
            const auto *above = reinterpret_cast<const char *>(walk.record);
            HostFrame *frame = walk.host;
            for (; frame && next <= last; frame = older(frame)) {
                if (above && reinterpret_cast<char *>(frame) >= above) break;
                note(&frame->previous), note(&frame->registration.mb), note(&frame->pc);
                const methodblock *mb = frame->registration.mb;
                if (!mb || !mb->fb.clazz) continue;
                add_pair(mb->code && frame->pc ? frame->pc - mb->code + 1 : 0, mb);
            }
            if (!above) break;
            find_above(&walk, above - 1, note);
        } else if (is_pseudo(walk.code)) {
            if (walk.code->mb->fb.clazz) add_pair(0, walk.code->mb);
            find_above(&walk, walk.top, note);
        } else {
            if (is_interrupted(walk))
                add_pair(TRACE_FAULT, pc_word(walk.frame));
            else
                *next++ = reinterpret_cast<uintptr_t>(pc_word(walk.frame));
            const char *bottom = walk.bottom;
            while (next <= last) {  // between compiled frames only return addresses count
                const uint32_t site = cached_site(pc_word(bottom));
                note(bottom);
                if (site == NO_CODE) break;
                *next++ = reinterpret_cast<uintptr_t>(pc_word(bottom));
                bottom += 4 * (1 + (site & 0xFFFF));
            }
            find_above(&walk, bottom, note);
        }
    }
    const bool is_cached = code_lookup.find == cached_find_committed_code;  // else nobody counts the changes
    if (known->n > KnownStack::MOST_WORDS || !is_cached) known->n = 0;
    return next - words;
}

int traced_frames(uint32_t address, bool is_return_address, TracedFrame *frames, int size) {
    const auto *pc = reinterpret_cast<const char *>(address);
    const committed_code *code = owner_of(pc);
    if (!code) return 0;
    const inline_scope *scope = scope_of(code, site_at(code, pc, is_return_address));
    const methodblock *mb = scope ? scope->mb : code->mb;
    const int line = line_entry(code->sp_map, pc - code->start + !is_return_address);
    int at = 0 <= line && line < mb->line_table_length ? mb->line_table[line].pc : -1, n = 0;
    for (; scope && n < size - 1; scope = scope->outer) {
        frames[n++] = {scope->mb, at};
        at = scope->bytecode_index;
    }
    frames[n++] = {code->mb, at};
    return n;
}

template <typename Routine>
void *address(Routine *routine) {
    return reinterpret_cast<void *>(routine);
}

}  // namespace

FrameWalk newest_frame(ExecEnv *ee) {
    FrameWalk walk = {ee, nullptr, nullptr, nullptr, ee->frame, ee->last_frame, nullptr, nullptr};
    find_above(&walk, nullptr);
    return walk;
}

void step_outward(FrameWalk *walk) {
    if (!walk->frame) return;
    if (!walk->code || is_pseudo(walk->code)) return find_above(walk, walk->top);
    char *bottom = walk->bottom;
    committed_code *caller = owner_of(pc_word(bottom));
    if (caller) return stand_on(walk, bottom, caller, bottom + 4);
    find_above(walk, bottom);
}

uint32_t packed_site(const void *return_address, const committed_code *code) {
    return site_at(code, return_address, true);
}

void restore_saved_registers(const FrameWalk &walk, ExceptionContext *context) {
    uint32_t distance = walk.code->frame_info & FRAME_SAVE_AREA;
    if (!distance || walk.bottom == walk.top) return;  // the method has not built its frame yet
    restore_csr_to_context(reinterpret_cast<const uint32_t *>(walk.bottom - distance), walk.code->frame_info,
                           context);
}

const TraceRoutines jit_traces = {take_trace, &code_changes, traced_frames};

VREG int fi_set_mode(ExecEnv *ee, int mode) {
    int old = ee->exec_mode;
    ee->exec_mode = mode;
    return old;
}

VREG int fi_get_mode(ExecEnv *ee) { return ee->exec_mode; }

VREG int PCinCompiledCode(void *pc, methodblock *mb) {
    const committed_code *code = code_lookup.find(pc);
    bool found = code && code->mb == mb;
    for (const inline_scope *s = code ? scope_of(code, site_at(code, pc, true)) : nullptr; s; s = s->outer)
        found |= s->mb == mb;
    print_rtfile("PCinCompiledCode: pc=%p, mb=%s/%s is %s\n", pc, mb->fb.clazz->name, mb->fb.name,
                 found ? "FOUND" : "NOT FOUND");
    return found;
}

VREG void *CompiledCodePC(void *frame, methodblock *mb) {
    void *pc = pc_word(static_cast<char *>(frame));
    print_rtfile("CompiledCodePC: frame=%p, mb=%s/%s, ret=%p\n", frame, mb->fb.clazz->name, mb->fb.name, pc);
    return pc;
}

void *const frame_operations[FRAME_TABLE_SIZE] = {
    address(ft_init),
    address(ft_copy),
    address(ft_prev),
    address(fi_more),
    address(fi_frame_method),
    address(fi_frame_pc),
    address(fi_dummy_zero),
    address(fi_dummy_facade),
    address(fi_has_current_frame),
    address(fi_current_frame_method),
    address(fi_current_frame_pc),
    address(fi_current_frame_address),
    address(fi_set_mode),
    address(fi_get_mode),
    address(fi_identity),
    address(fi_frame_address),
    address(fi_frame_mode),
};
