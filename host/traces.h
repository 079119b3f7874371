// What the compiler's library gives the machine for stacks with compiled frames. For the traces themselves
// see host/threads.h.
#pragma once

#include "machine/exception.h"
#include "machine/traces.h"

namespace host {

extern void *frame_table[FRAME_TABLE_SIZE];  // filled by the compiler when it starts
extern const TraceRoutines *trace_routines;  // 0 while no compiler runs

}  // namespace host
