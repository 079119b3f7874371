// What is on the operand stack at an invocation or throw.
//
// Earlier passes may have hung facts about classes on a map already; the simulation gives it its final size
// and fills in kinds and producers.

#include <climits>

#include "slots/simulation.h"

static uint32_t stackmap_bytes(int n) { return offsetof(stackmap, entries) + n * sizeof(stackmap_entry); }

static stackmap *map_of(cattr **slot) { return static_cast<stackmap *>(Get_INVOKE_STACKMAP(*slot)); }
static void set_map(cattr **slot, void *map) { (*slot)->op1 = reinterpret_cast<intptr_t>(map); }

// Entries keep their distance from the top of the stack.
stackmap *resize_stackmap(methodinformation *minfo, cattr **slot, int n) {
    stackmap *old = map_of(slot);
    if (old && old->n_entries == n) return old;
    stackmap *map = old;
    if (!old || old->n_entries < n) {
        map = static_cast<stackmap *>(wmem_alloc(minfo->wsid, stackmap_bytes(n)));
        if (old) std::copy(old->entries, old->entries + old->n_entries, map->entries + n - old->n_entries);
    } else {
        std::copy(old->entries + old->n_entries - n, old->entries + old->n_entries, map->entries);
    }
    map->n_entries = n;
    set_map(slot, map);
    return map;
}

// The values that an int may have, as far as its producer tells.
static void note_int_range(methodinformation *minfo, stackmap_entry *entry) {
    const cattr *producer = *entry->org_pc;
    int lower = INT_MIN, upper = INT_MAX;
    if (Get_OPC(producer) == OPC_ILOAD && Is_UnResolve(producer)) {
        lower = producer->op1;
        upper = reinterpret_cast<intptr_t>(producer->resolved);
    } else if (Get_OPC(producer) == OPC_ICONST) {
        lower = upper = Get_IMM32(producer);
    }
    if (lower == INT_MIN && upper == INT_MAX) return;
    stackmap_info *info = wmem_new<stackmap_info>(minfo->wsid);
    info->kind = SMI_INT_RANGE;
    info->lower = lower;
    info->upper = upper;
    entry->info = info;
}

int make_invoke_stackmap(methodinformation *minfo, const bbattribute *bb, cattr **slot,
                         const trace_entry *image, int depth) {
    if (depth <= 0) return set_map(slot, nullptr), 0;
    stackmap *map = resize_stackmap(minfo, slot, depth);
    for (int i = 0; i < depth; i++) {
        stackmap_entry *entry = &map->entries[i];
        entry->attrib = image[i].attrib;
        entry->org_pc = image[i].org_pc;
        if (entry->org_pc == NO_ORG_PC) continue;
        if (entry->attrib == LREG_INT_TYPE) note_int_range(minfo, entry);
        if (entry->attrib & LREG_REF_TYPE) note_array_type(minfo, bb, entry);
    }
    dump_stackmap(minfo, slot);
    return 0;
}

int Flush_Trace_Stack(methodinformation *minfo, const trace_entry *image, int trace, int ints, int fps,
                      cattr **slot) {
    print_debugfile_minfo(minfo,
                          "Enter Flush_Trace_Stack -------------\n      Trace Stack Index = %d\n"
                          "      Int   Stack Index = %d\n      Fp    Stack Index = %d\n",
                          trace, ints, fps);
    if (trace == 0) {
        print_debugfile_minfo(minfo, "      do nothing");
        return set_map(slot, nullptr), 0;
    }
    auto *flushed = static_cast<stackmap *>(wmem_alloc(minfo->wsid, stackmap_bytes(trace)));
    flushed->n_entries = trace;
    for (int i = 0; i < trace; i++)
        flushed->entries[i] = {nullptr, image[trace - 1 - i].attrib, image[trace - 1 - i].org_pc};
    return set_map(slot, flushed), 0;
}

// ---- Trace

static const bbattribute *block_of(const methodinformation *minfo, cattr **slot) {
    for (int i = minfo->n_bb - 1; i >= 0; i--) {
        const bbattribute *bb = minfo->bb_table[i];
        if (slot >= bb->code && slot < bb->code + bb->n_code) return bb;
    }
    return nullptr;
}

void dump_stackmap(const methodinformation *minfo, cattr **slot) {
    FILE *out = minfo->il_file;
    if (!out) return;
    const bbattribute *bb = block_of(minfo, slot);
    jit_assert(bb && 0 < bb->bb_id && bb->bb_id < minfo->n_bb);
    const cattr *c = *slot;
    print_file_minfo(minfo, out, "=== stackmap %s %d %d : narg=%d", minfo->mb->fb.name, bb->bb_id,
                     static_cast<int>(slot - bb->code), Get_INVOKE_ARGS(c));
    if (Is_invoke_cattr(c) && c->resolved)
        print_file_minfo(minfo, out, " %s", static_cast<const methodblock *>(c->resolved)->fb.name);
    print_file_minfo(minfo, out, "\n");

    const stackmap *map = map_of(slot);
    jit_assert(map && map->n_entries > 0);
    for (int i = 0; i < map->n_entries; i++) {
        print_file_minfo(minfo, out, "%2d: %08x", i + 1, map->entries[i].attrib);
        for (const stackmap_info *info = map->entries[i].info; info; info = info->next) {
            const char *is_new = info->flags & 1 ? " (NEW)" : "";
            if (info->kind == SMI_CLASS)
                print_file_minfo(minfo, out, " (CB %s%s)", static_cast<ClassClass *>(info->data)->name,
                                 is_new);
            else if (info->kind == SMI_FIELD)
                print_file_minfo(minfo, out, " (FB %s)", static_cast<fieldblock *>(info->data)->name);
            else if (info->kind == SMI_SIGNATURE)
                print_file_minfo(minfo, out, " (SIG %.*s%s)", info->length, static_cast<char *>(info->data),
                                 is_new);
            else
                print_file_minfo(minfo, out, " (INT %d, %d)", info->lower, info->upper);
            if (info->kind == SMI_INT_RANGE) break;
        }
        print_file_minfo(minfo, out, "\n");
    }
}
