// What is known of a method, in words; and places for a debugger to stop at.

#include "dump/dump.h"
#include "trace/trace.h"

void dump_compile_status(const methodblock *mb, FILE *stream) {
    static constexpr struct {
        uint32_t bits;
        const char *name;
    } names[] = {
        {0x1, "Fast"},
        {0x2, "Level1"},
        {0x3, "Level2"},
        {0x4, "Level3"},
        {0x100, "Inlinable"},
        {0x200, "InvokeReturn"},
        {0x400, "InlineDisable"},
        {0x800, "Recursive"},
        {0x1000, "Useless"},
        {0x4000, "PatchedLocalwork"},
        {0x8000, "InvokeOnlyItself"},
        {0x10000, "Inlinable_directly"},
        {0x40000, "security_manager_safe"},
        {0x800000, "Cp_access_method"},
        {0x100000, "Recursive_disable"},
        {0x1000000, "Throw_Exception"},
    };
    if (mb->compile_status == 0) print_file(stream, "NotCompiled ");
    for (auto &row : names)
        if (mb->compile_status & row.bits) print_file(stream, "%s ", row.name);
}

void debug_hook_pass_begin() {}
void debug_hook_pass_end() {}
