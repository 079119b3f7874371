// The link vector as the compiler uses it: one record with a typed member for each slot.
//
// The machine passes the vector to `java_lang_Compiler_start`; binding copies slots 16 to 128 into `vm`.
// Slots 1 to 15 stay in the vector: there the compiler reads and writes variables of the machine.
//
// Invokers. `mb->invoker` holds an interpreter routine, a first-call routine or the entry of compiled code.
// All obey:
//   in: eax method block, edx receiver (static: the class record), ecx argument words, ebx 1 for static, else
//   0; argument word w at [esp + 4 * (ecx - w)], word 0 highest; of a long or double the high half comes
//   first; out: eax; edx:eax for long; ST(0) for float and double; the caller removes the arguments; an
//   exception pending in `ee` on return means that the call threw. esi and edi may be destroyed.
#pragma once

#include <type_traits>

#include "machine/exception.h"
#include "machine/native.h"

constexpr int LINK_VECTOR_SIZE = 129;
constexpr int MONITOR_STORAGE = 32;

// Word numbers are fixed.
struct AllocationLink {
    void *reserved_0[8];
    void **finalization_monitor;  // the word that holds the finalization list's monitor, for mon_enter
    void **finalization_list;
    Object *(VREG *new_object)(ClassClass *, ExecEnv *);        // 0: no memory
    Object *(VREG *new_array)(int type, int count, ExecEnv *);  // of references with the extra word
    void *reserved_12;
};

// `ee` may be 0: the current thread. The key is an object, but for CODE_GENERATION_KEY, which names a monitor
// of its own and is never an address.
struct MonitorLink {
    void *reserved_0;
    void(VREG *enter)(Object *key, ExecEnv *);
    void(VREG *exit)(Object *key, ExecEnv *);
    void(VREG *enter_inflated)(Object *, ExecEnv *, uint32_t lock_word);  // the lock word may be stale
    void(VREG *exit_inflated)(Object *, ExecEnv *, uint32_t lock_word);
    void(VREG *compile_lock)(methodblock *, ExecEnv *);  // per method; also opens the stack's guard zone
    void(VREG *compile_unlock)(methodblock *, ExecEnv *);
};
constexpr uint32_t CODE_GENERATION_KEY = 0xDEADBEEF;

struct MachineLink {
#define LINK_ROUTINE(slot, name, result, args) result(VREG *name) args;
#define LINK_CDECL(slot, name, result, args) result(*name) args;
#define LINK_VALUE(slot, name, type) std::type_identity_t<type> name;
#define LINK_INVOKER(slot, name) void *name;
#define LINK_UNUSED(slot) void *unused_##slot;
#include "machine/link_vector.def"
};

inline MachineLink vm;  // the compiler's copy, filled when it starts

enum LinkSlot {
#define LINK_HOOK(slot, name, type) LINK_##name = slot,
#define LINK_ROUTINE(slot, name, result, args) LINK_##name = slot,
#define LINK_CDECL(slot, name, result, args) LINK_##name = slot,
#define LINK_VALUE(slot, name, type) LINK_##name = slot,
#define LINK_INVOKER(slot, name) LINK_##name = slot,
#include "machine/link_vector.def"
};

static_assert(offsetof(AllocationLink, finalization_monitor) == 0x20 &&
              offsetof(AllocationLink, finalization_list) == 0x24);
static_assert(offsetof(MonitorLink, enter) == 4 && offsetof(MonitorLink, compile_unlock) == 24);
static_assert(sizeof(MachineLink) == 4 * (LINK_VECTOR_SIZE - 16 - 4));
