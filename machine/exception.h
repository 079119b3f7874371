// Exceptions between processor, kernel layer and runtime, and the walk over mixed stacks.
#pragma once

#include "machine/thread.h"

struct ExceptionReport {
    uint32_t code;  // ExceptionCode
    uint32_t flags;
    ExceptionReport *nested;
    void *address;  // of the faulting instruction
    uint32_t n_parameters;
    uint32_t parameters[15];
};

// Registers at the fault. A handler that answers EXCEPTION_RESUME has changed them to where execution goes
// on.
struct ExceptionContext {
    uint32_t flags;
    uint32_t x87_control;
    uint8_t x87_rest[0x78];
    uint32_t edi, esi, eax, ebx, ecx, edx, ebp, eip;
    uint32_t cs, eflags;
    uint32_t esp, ss;
};

// cdecl. The answer's filter stands in edx: 0 thread level, 1 interpreter frame, 2 compiled frame.
using ExceptionHandler = int (*)(ExceptionReport *, Registration *, ExceptionContext *);
constexpr int EXCEPTION_RESUME = -1;
constexpr int EXCEPTION_DECLINED = 0;

enum ExceptionCode : uint32_t {
    // raised by the kernel layer
    EXC_ACCESS_VIOLATION = 0xC0000005,
    EXC_DIVIDE = 0xC000009B,  // division by zero, and the smallest integer by -1
    EXC_INTEGER_OVERFLOW = 0xC000009C,
    EXC_STACK_OVERFLOW = 0x80010001,
    EXC_GUARD_PAGE = 0x80000001,
    // raised by the runtime's stubs
    EXC_ABSTRACT_METHOD = 0xE0000001,  // ecx method block
    EXC_ARRAY_INDEX = 0xE0000002,      // edx index
    EXC_ARRAY_STORE = 0xE0000003,
    EXC_INCOMPATIBLE_CLASS_CHANGE = 0xE0000007,
    EXC_UNSATISFIED_LINK = 0xE000000C,  // ecx method block
    EXC_NULL_POINTER = 0xE000000D,
    EXC_PENDING = 0xE000000E,  // the pending exception of `ee`
    EXC_ARITHMETIC = 0xE000000F,
    EXC_NEGATIVE_ARRAY_SIZE = 0xE0000010,
    EXC_OUT_OF_MEMORY = 0xE0000011,
};

// Position in a stack of interpreted and compiled frames, owned by the caller; the routines of the frame
// table fill and read it.
struct FrameTraverser {
    uint32_t words[8];
};

// The routines that walk mixed stacks, in their order in the table that the compiler fills.
enum FrameTableSlot {
    FT_INIT,                   // (ee, t) stands on the newest frame
    FT_COPY,                   // (source, destination)
    FT_PREV,                   // (t) steps outward
    FI_MORE,                   // (t) non-zero while a frame remains
    FI_FRAME_METHOD,           // (t) method block
    FI_FRAME_PC,               // (t) machine pc, or the bytecode pointer
    FI_DUMMY_ZERO,             // 0
    FI_DUMMY_FACADE,           // (p) stores 0x00FACADE, returns p
    FI_HAS_CURRENT_FRAME,      // (ee) non-zero when there is a frame
    FI_CURRENT_FRAME_METHOD,   // (ee) method block
    FI_CURRENT_FRAME_PC,       // (ee)
    FI_CURRENT_FRAME_ADDRESS,  // (ee)
    FI_SET_MODE,               // (ee, mode) old mode
    FI_GET_MODE,               // (ee)
    FI_IDENTITY,               // (x) x
    FI_FRAME_ADDRESS,          // (t)
    FI_FRAME_MODE,             // (t) 0 interpreted, 1 compiled
    FRAME_TABLE_SIZE,
};

static_assert(offsetof(ExceptionReport, address) == 12 && offsetof(ExceptionReport, parameters) == 20);
static_assert(sizeof(ExceptionContext) == 0xB0 && offsetof(ExceptionContext, x87_control) == 4 &&
              offsetof(ExceptionContext, edi) == 0x80 && offsetof(ExceptionContext, eax) == 0x88 &&
              offsetof(ExceptionContext, ecx) == 0x90 && offsetof(ExceptionContext, ebp) == 0x98 &&
              offsetof(ExceptionContext, eip) == 0x9C && offsetof(ExceptionContext, esp) == 0xA8 &&
              offsetof(ExceptionContext, ss) == 0xAC);
static_assert(sizeof(FrameTraverser) == 32 && FRAME_TABLE_SIZE == 17);
