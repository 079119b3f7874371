// What machine and compiler share of a Java thread: its environment, the machine's frames, and the records
// that mark where compiled code waits in the runtime.
#pragma once

#include "machine/class.h"

// Calling convention of every routine that machine and compiler hand each other, but where a slot says
// cdecl: the first three words in eax, edx, ecx. Callers in generated code leave 12 bytes of room for them on
// the stack, so a fourth argument is declared behind three dummy ints. Generated code keeps esp 4-byte
// aligned only.
#define VREG __attribute__((regparm(3), force_align_arg_pointer))

enum ExecMode {
    EXEC_BYTECODE = 0,
    EXEC_COMPILED = 1,
    EXEC_COMPILING = 2,
};

struct HostFrame;

// One per thread. The thread's handler records lead to it: the word 4 bytes below the record that fs:[0]
// points to.
struct ExecEnv {
    Object *thread;                // java/lang/Thread
    HostFrame *frame;              // newest frame of the machine
    uint32_t host_08;              // the machine's own
    uint32_t exception_pending;    // 0 or 1; read as a byte and as a word
    Object *exception;             // check before use: may be 0 for a moment while one is pending
    char *stack_limit;             // interpreted methods begin above it only
    uint32_t zone_open;            // the stack's guard zone has been opened, see host/kernel/kernel.h
    uint32_t host_1C[8];           // the machine's own
    int32_t exec_mode;             // ExecMode
    struct LastFrame *last_frame;  // newest record of compiled code that waits in the runtime, or 0
    void *compile_frames;          // the compiler's chain of running compiles
    uint32_t lock_id;              // << 16, from 1 to 0x7FFE; bits 0 to 15 and 31 are 0
    uint32_t cache_lock;           // allocation cache: its lock byte
    uint32_t cache_room;           // bytes left, cleared; 0 = every allocation takes the general call
    char *cache_next;              // next free address, 8-byte aligned
    uint32_t host_58[10];          // the machine's own
};

// Pushed on the stack by the runtime and linked from `ee->last_frame`; the machine saves and restores the
// head only.
struct LastFrame {
    uint32_t previous;  // address of the previous one | tag bits
    uint32_t words[4];  // meaning depends on who pushed it
};
constexpr uint32_t LAST_FRAME_NATIVE = 1;   // in `previous`: pushed by native glue
constexpr uint32_t LAST_FRAME_HANDLER = 2;  // in `previous`: pushed by an exception handler

// Registration record: an element of the thread's chain of exception handlers, newest at fs:[0]. The words
// around it belong to the frame that links it; compiled frames build the same shape.
struct Registration {
    Registration *next;  // REGISTRATION_END in the outermost
    void *handler;       // cdecl int (report, record, context)
    methodblock *mb;     // method of the frame; 0 in the thread's outermost record
    int32_t try_region;  // compiled frame: its current try region; REGISTRATION_HOST in the machine's frames
};
#define REGISTRATION_END (reinterpret_cast<Registration *>(-1))
constexpr int32_t REGISTRATION_HOST = -2;

// The machine's frame: one for each interpreted activation, linked at fs:[0] on entry, unlinked on exit.
// ebp of the code that runs below it is the frame's address + 48.
struct HostFrame {
    void *held_monitors;  // list of monitors that compiled code holds, 0 when the frame is made
    void *handler_esp;    // stack pointer at which a handler of this frame starts
    ExecEnv *ee;
    Registration registration;
    const uint8_t *pc;    // bytecode pointer
    void *host[4];        // the machine's own: locals, operand stack, result
    HostFrame *previous;  // its address + 48, 0 in the outermost
};
constexpr int HOST_FRAME_EBP = 48;
constexpr int HOST_FRAME_REGISTRATION = 12;

static_assert(offsetof(ExecEnv, frame) == 4 && offsetof(ExecEnv, exception_pending) == 0x0C &&
              offsetof(ExecEnv, exception) == 0x10 && offsetof(ExecEnv, exec_mode) == 0x3C &&
              offsetof(ExecEnv, last_frame) == 0x40 && offsetof(ExecEnv, compile_frames) == 0x44 &&
              offsetof(ExecEnv, lock_id) == 0x48 && offsetof(ExecEnv, cache_lock) == 0x4C &&
              offsetof(ExecEnv, cache_room) == 0x50 && offsetof(ExecEnv, cache_next) == 0x54);
static_assert(sizeof(HostFrame) == 52 && offsetof(HostFrame, registration) == HOST_FRAME_REGISTRATION &&
              offsetof(HostFrame, ee) == HOST_FRAME_REGISTRATION - 4 && offsetof(HostFrame, pc) == 28 &&
              offsetof(HostFrame, previous) == HOST_FRAME_EBP);
static_assert(sizeof(Registration) == 16);
