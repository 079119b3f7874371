// What the compiler's library gives the machine for walks over stacks with compiled frames. For the traces
// themselves see host/threads.h.
#pragma once

#include "machine/exception.h"

namespace host {

extern void *frame_table[FRAME_TABLE_SIZE];  // filled by the compiler when it starts

using StackFrames = decltype(jit_stack_frames);
extern StackFrames *stack_frames;  // that of the compiler, once it runs

}  // namespace host
