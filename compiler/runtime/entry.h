// What the hand-written routines share: how they find the thread, and how they mark that compiled code waits.
#pragma once

#include "machine/offsets.h"

// The thread's environment.
#define GET_EE(reg) mov reg, fs:[0]; mov reg, [reg + REG_EE]

// Pushes a last-frame record (runtime/runtime.h) and links it. `slot` is the address of the compiled code's
// return address. Leaves the environment in `ee`.
#define PUSH_LAST_FRAME(slot, ee) \
    push 0; lea ee, slot; or ee, 1; push ee; \
    GET_EE(ee); push dword ptr [ee + EE_LAST_FRAME]; mov [ee + EE_LAST_FRAME], esp
#define LAST_FRAME_SIZE 12

// Unlinks the record at `record`, whatever was linked since.
#define UNLINK_LAST_FRAME(record, ee, scratch) \
    GET_EE(ee); mov scratch, record; and scratch, -4; mov [ee + EE_LAST_FRAME], scratch
