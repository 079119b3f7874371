// The scheduling buffer: reorders instructions within a window of eight issue cycles.
//
// While the scheduling scope is open (`is_CS_scope`) the wrappers of x86/emit.h encode each instruction into
// the buffer's input record and describe it; finished cycles are written to the code. Wherever code must be
// in place - labels, patched sites, calls - the scope is closed.
#pragma once

#include "ir/codegen.h"

bool cs_method_init(inst_attr *ia);                     // once before the second pass; false: no memory
void init_cs_buffer(inst_attr *ia, uint8_t *position);  // starts at a code position; the buffer must be empty
void add_cs_instruction(inst_attr *ia);                 // takes the input record
uint8_t *flush_cs_buffer(inst_attr *ia);                // writes everything; the code position behind it
void cs_dump(const inst_attr *ia);

// Opens and closes the scope; both do nothing when it is so already, or when the pass does not schedule.
void open_CS_scope(inst_attr *ia);
void close_CS_scope(inst_attr *ia);

// What is emitted while this lives stands in the code in this order, behind everything before it.
struct UnscheduledCode {
    explicit UnscheduledCode(inst_attr *ia) : ia(ia), was_open(is_CS_scope(ia)) { close_CS_scope(ia); }
    ~UnscheduledCode() {
        if (was_open) open_CS_scope(ia);
    }
    UnscheduledCode(const UnscheduledCode &) = delete;
    inst_attr *ia;
    bool was_open;
};
