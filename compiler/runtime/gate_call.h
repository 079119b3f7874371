// What a gate (runtime/resolution_gates.S) has saved of compiled code.
#pragma once

#include "machine/link_vector.h"
#include "memory/code.h"
#include "trace/assert.h"

struct GateCall {
    uint32_t edi, esi, ebp, esp, ebx, edx, ecx, eax;
    uint8_t *return_address;
    uint32_t stack[4];  // what the site has pushed, and more

    const methodblock *caller() const { return reinterpret_cast<methodblock *>(ebx); }
    ClassClass *caller_class() const { return caller()->fb.clazz; }
};

// Points the call that ends at `return_address` at another routine.
inline void redirect_call(uint8_t *return_address, const void *target) {
    jit_assert(is_fetched_at_once(return_address - 4, 4));
    replace_word(return_address - 4, static_cast<const uint8_t *>(target) - return_address);
}

// The entry, resolved now if need be. False with an exception pending.
bool resolve_entry(cp_item *cp, int index, CpTag kind);

// False when its initialiser has thrown. True also while this thread runs it: see `is_initialized`.
bool make_initialized(ClassClass *cb);
