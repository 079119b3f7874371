// The frame of a compiled method: offsets from E, the address of the return address.
//
//   E + 4 ...   arguments, word 0 highest
//   E           return address
//   E - 28      exception-registration record with the words around it, only with an exception table
//     - 8       monitor node, only in synchronized methods
//     - 0, 4, 8 floating-point spill area
//     - 4 x n   callee-saved registers: ebp, ebx, esi, edi, the first at the lowest address
//   below       locals that keep a slot, then the operand stack
//
// Generated code addresses all of it through esp: [esp + k - current_sp_offset].
#pragma once

#include "machine/thread.h"

// ---- Exception-registration record; fs:[0] points to FRAME_REGISTRATION while the method runs.
constexpr int FRAME_TRY_REGION = -4;  // -1 outside any
constexpr int FRAME_METHOD = -8;
constexpr int FRAME_HANDLER = -12;
constexpr int FRAME_REGISTRATION = -16;  // link to the previous record
constexpr int FRAME_EE = -20;
constexpr int FRAME_HANDLER_ESP = -24;    // esp behind the frame's allocation: handlers start with it
constexpr int FRAME_HELD_MONITORS = -28;  // list of the monitors of inlined synchronized methods
constexpr int FRAME_SEHR_SIZE = 28;

// ---- Monitor node, directly below whatever lies above it: link, locked object.
constexpr int FRAME_SYNC_NODE_SIZE = 8;

// Besides arguments. With more, they and the frame's own words and what stubs push would not fit in 32 KB.
constexpr int MOST_LOCALS = 8160;

// ---- What precedes the body: CompiledCode - BACKPATCH_ENTRY_SIZE is where unpatched calls arrive.
constexpr int BACKPATCH_ENTRY_SIZE = 10;
constexpr int METHOD_ALIGNMENT = 16;

static_assert(FRAME_REGISTRATION + int(offsetof(Registration, handler)) == FRAME_HANDLER &&
              FRAME_REGISTRATION + int(offsetof(Registration, mb)) == FRAME_METHOD &&
              FRAME_REGISTRATION + int(offsetof(Registration, try_region)) == FRAME_TRY_REGION);
