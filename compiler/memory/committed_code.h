// Registry of installed code: which method owns a program counter.
//
// Every body of code has a record, kept in a balanced tree by start address. While a method compiles, a
// pseudo range (start = end = its method block) stands for the compiling thread's frame. One re-entrant
// monitor guards the tree.
#pragma once

#include <cstddef>
#include <cstdint>

#include "machine/thread.h"

// Where esp stands at each place of a body of code: from code offset i up to code offset i + 1 it lies
// 4 * sp_offset i below the return-address slot.
struct sp_ofs_info {
    uint8_t code_offset_type;  // bytes of one code offset: 1, 2 or 4
    uint8_t sp_offset_type;    // bytes of one esp offset: 1 or 2
    uint16_t has_lines;        // the map of x86/line_map.cpp stands behind the other tables
    void *sp_offset_table;     // follows the table of code offsets, which follows this record
};

// Which inlined call the code belongs to: from code offset i up to code offset i + 1 to scope i.
struct inline_scope;  // ir/call_site.h; these lie behind the table
struct scope_map {
    int32_t n;
    struct entry {
        uint32_t code_offset;
        const inline_scope *scope;  // null: the method's own code
    } entries[1];
};

struct committed_code {
    committed_code *next;  // further pseudo ranges with the same start
    int32_t balance;       // height of the right subtree less that of the left
    int32_t count;         // records with this start
    committed_code *left;
    committed_code *right;
    methodblock *mb;
    char *start;
    char *end;  // included
    uint32_t flags;
    uint32_t frame_info;      // FRAME_SAVE_AREA, FRAME_SAVED_REGISTERS
    sp_ofs_info *sp_map;      // null: esp never moves
    const scope_map *scopes;  // null: nothing was inlined
};
constexpr uint32_t CC_REVOKED = 1;                      // flags: the class is being unloaded
constexpr uint32_t FRAME_SAVE_AREA = 0x00FFFFFF;        // from the frame's base down to the saved registers
constexpr uint32_t FRAME_SAVED_REGISTERS = 0xFF000000;  // ebp, ebx, esi, edi

// Written over the first bytes of a revoked method's code.
struct unloaded_method {
    unloaded_method *next;
    committed_code *code;
};

static_assert(sizeof(committed_code) == 48 && offsetof(committed_code, mb) == 20 &&
              offsetof(committed_code, start) == 24 && offsetof(committed_code, end) == 28 &&
              offsetof(committed_code, frame_info) == 36 && offsetof(committed_code, sp_map) == 40);

void init_committed_code();  // before the memory manager

// Enters [start, end] for `mb`; frame information and esp map are taken from this thread's compile frame.
void register_committed_code(committed_code *record, methodblock *mb, void *start, void *end);
// Takes the records out; null entries are passed over. Those of real code put their method back into the
// state before its first call.
void deregister_committed_code(committed_code *const *records, int n);
void revoke_committed_codes(ClassClass *cb);  // queues all code of a class that is being unloaded

// The record, or the method, that owns pc; 0 for none. They search the tree under its monitor.
VREG committed_code *find_committed_code(const void *pc);
VREG methodblock *find_committed_code_mb(const void *pc);

// The look-ups that walks and exceptions use: the ones above, or a cache in front of them, which start-up
// sets.
struct CodeLookup {
    committed_code *(VREG *find)(const void *pc);
    methodblock *(VREG *find_mb)(const void *pc);
    void (*purge)(const committed_code *);               // a record was taken out
    void (*forget)(const void *start, const void *end);  // code appeared where there was none
};
extern CodeLookup code_lookup;
