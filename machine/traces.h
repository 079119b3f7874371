// Stack traces as exceptions keep them: short to take, made readable when somebody asks.
//
// A trace is a sequence of words, newest frame first. Each frame is one of these:
//
//   r       compiled code that waits for a call; r is the return address
//   TRACE_FAULT, pc     compiled code that was interrupted at pc
//   n, mb   any other frame of the method; n is 1 + the offset in its bytecode, 0 = unknown
//
// The compiler's library exports `jit_traces`, for stacks with compiled frames between the machine's.
#pragma once

#include "machine/thread.h"

constexpr uint32_t TRACE_FAULT = 0x10000;  // above every n, below every address of code

struct TraceRoutines {
    // The thread's frames, as many as fit; answers how many words they are. Frames of the machine itself,
    // whose method block has no class, are left out.
    int (*take)(ExecEnv *, uint32_t *words, int size);
    // The methods whose code stands at that return address or pc, those of inlined calls first. Answers how
    // many; 0 = the code is gone.
    int (*methods)(uint32_t pc, bool is_return_address, const methodblock **methods, int size);
};
extern "C" const TraceRoutines jit_traces;
