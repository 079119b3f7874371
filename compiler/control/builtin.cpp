// Hand-written code in place of a method's compiled code.

#include "memory/compile_frame.h"
#include "control/control.h"
#include "ir/method_status.h"
#include "machine/link_vector.h"
#include "memory/code.h"
#include "trace/assert.h"
#include "x86/sp_map.h"

bool install_builtin_code(methodblock *mb, void *start, void *end, void *entry, int n, void *invoker,
                          uint32_t frame_info, int line) {
    jit_assert(!(mb->fb.access & ACC_MACHINE_COMPILED));
    CompileFrame frame(mb, vm.current_ee());
    methodinformation minfo{};
    minfo.mb = mb;
    frame->entry = static_cast<char *>(entry);
    frame->frame_info = frame_info;
    auto *record =
        static_cast<committed_code *>(alloc_committed_memory(&minfo.committed_chain, sizeof(committed_code)));
    if (!record) return false;
    create_sp_from_list(&minfo, static_cast<const uint8_t *>(start), static_cast<const sp_pair *>(end), n,
                        line);
    register_committed_code(record, mb, start, end);
    mb->compile_status |= MBSTATUS_INLINE_DISABLE;
    mb->CompiledCode = entry;
    mb->fb.access |= ACC_MACHINE_COMPILED;
    mb->invoker = invoker;
    return true;
}
