// Checks that this is a machine the compiler knows, copies its routines, and hands it the compiler's.

#include "machine/link_vector.h"

#include <cstdio>
#include <cstring>

#include "memory/committed_code.h"
#include "runtime/runtime.h"
#include "start/start.h"

static constexpr char REVISION[] = "$Revision: 19 $";

template <typename T>
static T &variable(void **vector, LinkSlot slot) {
    return *static_cast<T *>(vector[slot]);
}

static void *address(auto *routine) { return reinterpret_cast<void *>(routine); }

// Slots 16 to 128 without 116 to 119 are the members of the record, in order.
static void copy_slots(void **vector) {
    constexpr int FIRST = 16, GAP = 116, BEHIND_GAP = 120;
    auto **members = reinterpret_cast<void **>(&vm);
    std::memcpy(members, vector + FIRST, (GAP - FIRST) * sizeof(void *));
    std::memcpy(members + GAP - FIRST, vector + BEHIND_GAP, (LINK_VECTOR_SIZE - BEHIND_GAP) * sizeof(void *));
}

static void bind(void **vector) {
    copy_slots(vector);
    *vm.written_72 = 0;
    std::memcpy(vm.frame_table, frame_operations, sizeof frame_operations);
    vm.bound(vector);
    *vm.thread_handler = address(jit_thread_exception_handler);
    *vm.frame_handler = address(jit_frame_sehr_handler);
    *vm.find_code = address(find_committed_code_mb);
    *vm.transfer_entry = address(mmi2jit_transfer_entry);
}

int check_machine(void **vector) {
    const int lossless = variable<int>(vector, LINK_lossless);
    char reason[80] = "";
    if (vorl_java_version != 45)
        std::snprintf(reason, sizeof reason, "vorl_java_version=%d must be 45", vorl_java_version);
    else if (vorl_java_minor_version != 3)
        std::snprintf(reason, sizeof reason, "vorl_java_minor_version=%d must be 3", vorl_java_minor_version);
    else if (vorl_compiler_version != 4 && vorl_compiler_version != 5)
        std::snprintf(reason, sizeof reason, "vorl_compiler_version=%d is wrong", vorl_compiler_version);
    else if (lossless != 1)
        std::snprintf(reason, sizeof reason, "GET_UseLossLess=%d must be %d", lossless, 1);
    if (!*reason) {
        bind(vector);
        return 0;
    }
    std::fprintf(stderr,
                 "\"Just-in-Time Compiler version %s %s\" cannot adapt to this Java Virtual Machine version "
                 "%d-%d-%d-%s (UseLosslessQuickOpcodes is %s). The reason is %s.\n",
                 JIT_VERSION, REVISION, vorl_java_version, vorl_java_minor_version, vorl_compiler_version,
                 static_cast<const char *>(vector[LINK_revision]), lossless ? "TRUE" : "FALSE", reason);
    return 1;
}

static VREG int answer_no() { return 0; }
static VREG void do_nothing() {}

void install_hooks(void **vector) {
    variable<void *>(vector, LINK_hook_class_load) = address(class_load_hook);
    variable<void *>(vector, LINK_hook_compile) = address(jit_fast_compile_stub);
    variable<int>(vector, LINK_written_5) = 0;
    variable<void *>(vector, LINK_hook_class_free) = address(class_free_hook);
    variable<void *>(vector, LINK_hook_7) = address(answer_no);
    variable<void *>(vector, LINK_hook_8) = address(answer_no);
    variable<void *>(vector, LINK_hook_9) = address(do_nothing);
    variable<void *>(vector, LINK_hook_10) = address(do_nothing);
    variable<int>(vector, LINK_written_11) = 0;
    variable<void *>(vector, LINK_hook_pc_in_code) = address(PCinCompiledCode);
    variable<void *>(vector, LINK_hook_code_pc) = address(CompiledCodePC);
    variable<int>(vector, LINK_written_14) = 0;
    variable<int>(vector, LINK_lossless) = 1;
}
