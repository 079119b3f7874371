// Where esp stands at each place of a method's code, collected while the code is written.
//
// Frames are addressed through esp alone; whoever walks a stack needs to know, for a return address or a
// faulting instruction, how far below the return-address slot esp lies.
#pragma once

#include "ir/codegen.h"

struct sp_entry {
    sp_entry *next;        // older
    uint32_t code_offset;  // from here on ...
    uint16_t sp_words;     // ... esp lies 4 * sp_words below the return-address slot
};

// From CP on, esp lies -sp_offset bytes below the return-address slot. Second pass only.
sp_entry *create_sp_entry(inst_attr *ia, int sp_offset);
// The instruction that `entry` belongs to got its place: it ends at `address`.
void fix_sp_entry(inst_attr *ia, sp_entry *entry, const uint8_t *address);
// Where the emitters take esp to stand. Gives the attempt up when the frame is too large.
void set_sp_offset(inst_attr *ia, int sp_offset);
// The code that follows is reached by a jump from where esp stood so: out-of-line stubs, handlers, blocks.
void continue_at_sp_offset(inst_attr *ia, int sp_offset);
// Packs the entries, and the map of lines, into committed memory and hands them to the running compile's
// frame.
void create_sp(inst_attr *ia, methodinformation *minfo, uint32_t code_size);

// The same map for a body of code that was not generated here: addresses ascending. All of it belongs to one
// entry of the line table.
struct sp_pair {
    const uint8_t *address;
    int16_t sp_offset;
};
void create_sp_from_list(methodinformation *minfo, const uint8_t *code_start, const sp_pair *pairs, int n,
                         int line);
