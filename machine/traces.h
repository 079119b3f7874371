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

#include <atomic>

#include "machine/thread.h"

constexpr uint32_t TRACE_FAULT = 0x10000;  // above every n, below every address of code

// The words that a trace was read from, the heads of both chains of frames first. While they hold the same,
// and no code has come or gone, the thread stands where it stood.
struct KnownStack {
    static constexpr int MOST_WORDS = 64;
    uint32_t code_changes;
    int n;  // 0: not known
    struct Word {
        const uint32_t *at;
        uint32_t value;
    } words[MOST_WORDS];

    void note(const void *at) {
        const auto *word = static_cast<const uint32_t *>(at);
        if (n == MOST_WORDS) n = MOST_WORDS + 1;
        if (n < MOST_WORDS) words[n++] = {word, *word};
    }
};

struct TracedFrame {
    const methodblock *mb;
    int pc;  // offset in its bytecode of that line's begin; -1 = unknown
};

struct TraceRoutines {
    // The thread's frames, as many as fit; answers how many words they are. Frames of the machine itself,
    // whose method block has no class, are left out.
    int (*take)(ExecEnv *, uint32_t *words, int size, KnownStack *known);
    const std::atomic<uint32_t> *code_changes;
    // The methods whose code stands at that return address or pc, those of inlined calls first. Answers how
    // many; 0 = the code is gone.
    int (*frames)(uint32_t pc, bool is_return_address, TracedFrame *frames, int size);
};
extern "C" const TraceRoutines jit_traces;
