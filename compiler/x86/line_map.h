// Which lines the places of a method's code belong to, collected while the code is written.
//
// Stack traces name them. So only what a trace can lead to is noted: calls, and instructions that may fault.
// Neighbours on the same line share an entry. The map lies behind that of esp, and nobody reads it before a
// trace is printed. Within inlined code the lines are those of the inlined method.
#pragma once

#include "ir/codegen.h"

// The code from CP on does what the operation says. One that was made from nothing stays on the line.
void enter_other_line(inst_attr *ia, const cattr *c);
inline bool is_on_line(const inst_attr *ia, const cattr *c) {
    return c->bytecode_index - ia->md.lines.first < ia->md.lines.size;
}
// What may fault from here on is the operation's own doing.
inline void leave_line_of_access(inst_attr *ia) { ia->md.lines.access_line = ia->md.place.line; }
inline void enter_line(inst_attr *ia, const cattr *c) {
    if (!is_on_line(ia, c)) enter_other_line(ia, c);
    leave_line_of_access(ia);
}
// The operation reads itself what this load would have loaded. Once that is done, it leaves the line.
void enter_line_of_access(inst_attr *ia, const cattr *load);

// A trace can lead to the instruction that ends at `end`, or at CP.
void note_line(inst_attr *ia, int line, const uint8_t *end);
inline void note_line(inst_attr *ia, int line) {
    if (ia->pass != 1) note_line(ia, line, ia->CP);
}

void end_lines(inst_attr *ia);  // nothing more is noted: `bytes` holds the whole map
