// Direct calls of methods that no loaded class overrides.
//
// They go through a word that each such method has, which holds the address of its code. When a class
// overrides the method, the word comes to hold that of a routine that looks the receiver's method up. No
// running code changes, and processors keep stores in order, and loads: who sees an object of the new class
// finds the new word, too.

#include <map>

#include "hierarchy/records.h"
#include "machine/link_vector.h"
#include "memory/routine_writer.h"
#include "runtime/runtime.h"

namespace {

void *&word_of(const methodblock *mb) { return static_cast<code_info *>(mb->code_info)->only_target; }

// Where a look-up leaves the address while the arguments take all registers.
thread_local void *looked_up __attribute__((tls_model("initial-exec")));

// In: the arguments, the receiver in eax, which is not null. On the stack: the return address.
void write_look_up(uint8_t *routine, int slot, bool ecx_is_free) {
    constexpr int CODE = offsetof(methodblock, CompiledCode);
    const int place = reinterpret_cast<char *>(&looked_up) - static_cast<char *>(__builtin_thread_pointer());
    RoutineWriter w{routine};
    if (!ecx_is_free) w.bytes({0x51});                 // push ecx
    w.bytes({0x8B, 0x48, offsetof(Object, methods)});  // mov ecx, [eax + methods]
    w.bytes({0x8B, 0x89});                             // mov ecx, [ecx + slot]
    w.word(offsetof(methodtable, methods) + 4 * slot);
    if (ecx_is_free) return w.bytes({0xFF, 0x61, CODE});  // jmp [ecx + CompiledCode]
    w.bytes({0x8B, 0x49, CODE});                          // mov ecx, [ecx + CompiledCode]
    w.bytes({0x65, 0x89, 0x0D});                          // mov gs:[looked_up], ecx
    w.word(place);
    w.bytes({0x59, 0x65, 0xFF, 0x25});  // pop ecx; jmp gs:[looked_up]
    w.word(place);
}

// Made once for each slot. Null: no memory.
void *look_up_routine(const methodblock *mb) {
    constexpr int SIZE = 32;
    static std::map<int, uint8_t *> routines;
    const bool ecx_is_free = argument_words(mb).in_registers < N_PASSED_INT_REG;
    uint8_t *&routine = routines[2 * mb->fb.u.offset + ecx_is_free];
    if (!routine) {
        routine = static_cast<uint8_t *>(jit_mem_alloc(SIZE, MEM_ROUTINE));
        if (routine) write_look_up(routine, mb->fb.u.offset, ecx_is_free);
    }
    return routine;
}

}  // namespace

bool prepare_direct_calls(const methodinformation *minfo, methodblock *mb) {
    MonitorGuard guard(cha_lock);
    if (mb->fb.access & ACC_ABSTRACT || IsDirectBind(minfo, mb) != mb || !look_up_routine(mb)) return false;
    word_of(mb) = mb->CompiledCode;
    return true;
}

void note_new_code(const methodblock *mb) {
    if (!mb->fb.u.offset) return;
    MonitorGuard guard(cha_lock);
    void *&word = word_of(mb);
    if (word && word != look_up_routine(mb)) word = mb->CompiledCode;
}

void cha_look_up_from_now_on(const methodblock *mb) {
    if (mb->code_info && word_of(mb)) word_of(mb) = look_up_routine(mb);
}
