// The routine table and the constants that generated code and hand-written routines address directly.
//
// One static block, filled by the loader's relocation and never written.

#include "runtime/runtime.h"

#include <cstddef>

// C++ sees the hand-written routines as addresses only: some are named like keywords.
extern "C" {
#define RUNTIME_SLOT(number, name) extern const char routine_##number[] asm(#name);
#include "ir/runtime_slots.def"
#undef RUNTIME_SLOT
}

namespace {

#pragma pack(push, 4)
struct RuntimeData {
    uint16_t control_words[4];
    double addend;  // 1.0, for powers of two
    float floats[3];
    double doubles[2];
    const void *routines[RUNTIME_SLOTS];
};
#pragma pack(pop)
static_assert(RUNTIME_SLOTS == 146, "further routines need no slot: see ir/runtime_slots.def");
static_assert(offsetof(RuntimeData, addend) == 8 && offsetof(RuntimeData, floats) == 16 &&
              offsetof(RuntimeData, doubles) == 28 && offsetof(RuntimeData, routines) == 44);

}  // namespace

extern "C" const RuntimeData runtime_data = {{0x027F, 0x0E7F, 0x007F, 0x0C7F},
                                             1.0,
                                             {0.0f, 1.0f, 2.0f},
                                             {0.0, 1.0},
                                             {
#define RUNTIME_SLOT(number, name) routine_##number,
#include "ir/runtime_slots.def"
#undef RUNTIME_SLOT
                                             }};

const void *const *get_ofs_table() { return runtime_data.routines; }
const void *get_fp_constants() { return runtime_data.floats; }
const uint16_t *get_fpu_control_words() { return runtime_data.control_words; }

const char *runtime_slot_name(int slot) {
    static const char *const names[] = {
#define RUNTIME_SLOT(number, name) "ofs_" #name,
#include "ir/runtime_slots.def"
#undef RUNTIME_SLOT
    };
    return names[slot];
}
