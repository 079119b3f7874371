// What is known of a method, in words; and places for a debugger to stop at.

#include "dump/text.h"
#include "ir/method_status.h"

void add_status_names(text_line &line, const methodblock *mb) {
    static constexpr struct {
        uint32_t bits;
        const char *name;
    } names[] = {
        {MBSTATUS_COMPILED, "Fast"},
        {0x2, "Level1"},
        {0x3, "Level2"},
        {0x4, "Level3"},
        {MBSTATUS_INLINABLE, "Inlinable"},
        {MBSTATUS_INVOKE_RETURN, "InvokeReturn"},
        {MBSTATUS_INLINE_DISABLE, "InlineDisable"},
        {MBSTATUS_RECURSIVE, "Recursive"},
        {MBSTATUS_USELESS, "Useless"},
        {MBSTATUS_PATCHED_LOCALWORK, "PatchedLocalwork"},
        {MBSTATUS_INVOKE_ONLY_ITSELF, "InvokeOnlyItself"},
        {MBSTATUS_INLINABLE_DIRECTLY, "Inlinable_directly"},
        {MBSTATUS_SECURITY_SAFE, "security_manager_safe"},
        {MBSTATUS_CP_ACCESS, "Cp_access_method"},
        {MBSTATUS_RECURSIVE_DISABLE, "Recursive_disable"},
        {MBSTATUS_THROWS, "Throw_Exception"},
    };
    if (mb->compile_status == 0) line.add("NotCompiled ");
    for (auto &row : names)
        if (mb->compile_status & row.bits) line.add("%s ", row.name);
}

void dump_compile_status(const methodblock *mb, FILE *stream) {
    text_line line;
    add_status_names(line, mb);
    line.print(stream);
}

void debug_hook_pass_begin() {}
void debug_hook_pass_end() {}
