// Position in a stack that mixes interpreted and compiled frames.
#pragma once

#include "ir/call_site.h"
#include "runtime/runtime.h"

// What the 32 bytes of a FrameTraverser hold. Older frames lie at higher addresses; the machine's frames and
// the last-frame records are two chains through the same stack, and the nearer one leads on.
struct FrameWalk {
    ExecEnv *ee;
    char *frame;  // compiled: the word that holds its pc; interpreted: from its method block on; 0: no frame
    committed_code *code;  // 0: interpreted
    char *top;             // compiled: esp at that pc; otherwise older frames begin above this address
    HostFrame *host;       // the next ones to come
    LastFrame *record;
    const inline_scope *scope;  // the inlined method where it stands, 0: the code's own
    char *bottom;  // compiled: address of the return address, what the frame's layout counts from
};
static_assert(sizeof(FrameWalk) <= sizeof(FrameTraverser));

FrameWalk newest_frame(ExecEnv *ee);
void step_outward(FrameWalk *walk);  // to the next frame on the stack; inlined calls have none

// What the code's maps say of a call that returns there: in the low half the words between esp and the
// frame's return address, in the high half the number of the entry in the map of scopes, 0 = none.
uint32_t packed_site(const void *return_address, const committed_code *code);

// Gives `context` the callee-saved registers that the compiled frame has saved: those of its caller.
void restore_saved_registers(const FrameWalk &walk, ExceptionContext *context);
