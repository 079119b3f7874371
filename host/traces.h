// The routines that walk compiled frames, filled by the compiler when it starts. For the traces themselves
// see host/threads.h.
#pragma once

#include "machine/exception.h"

namespace host {

extern void *frame_table[FRAME_TABLE_SIZE];

}  // namespace host
