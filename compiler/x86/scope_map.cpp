// The map of inlined calls over a method's code.

#include "x86/scope_map.h"

#include "memory/code.h"
#include "memory/compile_frame.h"
#include "trace/trace.h"

void reset_scopes(inst_attr *ia) {
    ia->md.place = {nullptr, 0};
    ia->md.lines.size = 0;
    ia->md.scopes.n = 0;
}

void enter_scope(inst_attr *ia, const inline_scope *scope) {
    if (ia->md.place.scope == scope) return;
    ia->md.place = {scope, 0};
    ia->md.lines.size = 0;
    if (ia->pass == 1) return;
    const uint32_t code_offset = ia->CP - ia->md.code_start;
    GrowingTable<scope_map::entry> &scopes = ia->md.scopes;
    if (scopes.n == 0 || scopes[scopes.n - 1].code_offset != code_offset) scopes.add();
    scopes[scopes.n - 1] = {code_offset, scope};
}

void enter_place(inst_attr *ia, const code_place &place) {
    enter_scope(ia, place.scope);
    ia->md.place.line = ia->md.lines.access_line = place.line;
}

// The copy of a scope and of those around it, made at its first use. `from[i]` was copied to `to[i]`.
static const inline_scope *copy_of(const inline_scope *scope, GrowingTable<const inline_scope *> &from,
                                   inline_scope *to) {
    if (!scope) return nullptr;
    for (int i = 0; i < from.n; ++i)
        if (from[i] == scope) return to + i;
    const int i = from.n;
    from.add() = scope;
    if (to) to[i] = {scope->mb, nullptr, scope->bytecode_index};
    const inline_scope *outer = copy_of(scope->outer, from, to);
    if (to) to[i].outer = outer;
    return to + i;
}

void create_scope_map(inst_attr *ia, methodinformation *minfo) {
    compile_frame *frame = current_compile_frame();
    if (!frame) return;
    frame->scopes = nullptr;
    GrowingTable<scope_map::entry> &scopes = ia->md.scopes;
    if (scopes.n == 0) return;
    GrowingTable<const inline_scope *> distinct = {minfo->wsid_local, nullptr, 0, 0};
    for (const scope_map::entry &e : scopes) copy_of(e.scope, distinct, nullptr);

    const uint32_t map_size = sizeof(scope_map) + (scopes.n - 1) * sizeof(scope_map::entry);
    auto *map = static_cast<scope_map *>(
        alloc_committed_memory(&minfo->committed_chain, map_size + distinct.n * sizeof(inline_scope)));
    if (!map) throw AttemptAbandoned{"no memory for the map of inlined calls"};
    auto *copies = reinterpret_cast<inline_scope *>(reinterpret_cast<char *>(map) + map_size);
    distinct.n = 0;
    map->n = scopes.n;
    for (int i = 0; i < scopes.n; ++i)
        map->entries[i] = {scopes[i].code_offset, copy_of(scopes[i].scope, distinct, copies)};
    frame->scopes = map;
}
