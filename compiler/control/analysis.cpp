// A callee is read and optimised, but not compiled, so that its caller can take it in.

#include "bytecode/bytecode.h"
#include "control/compiling.h"
#include "control/control.h"
#include "inline/inline.h"
#include "ir/method_status.h"
#include "memory/pool.h"
#include "trace/trace.h"

// What can't be copied into a caller.
static bool has_foreign_parts(const methodinformation *minfo) {
    return minfo->n_loops > 0 || minfo->mb->exception_table_length > 0 ||
           minfo->nlocals < minfo->mb->args_size;
}

static bool analyze(methodinformation *minfo, ExecEnv *ee, int depth) {
    methodblock *mb = minfo->mb;
    PseudoFrame pseudo(mb, ee);
    print_debugfile_minfo(minfo, "ANALYSIS: %s %s {%s}\n", mb->fb.name, mb->fb.signature, mb->fb.clazz->name);
    minfo->method_attrib |= MATTR_INLINE_ANALYSIS;
    if (Is_inline_disable_mb(mb) || !JITTraverseNativeCode(minfo, ee, depth)) return false;
    find_call_sites(minfo, depth);
    if (!Is_inline_disable_mb(mb) && !Is_attr_minfo(minfo, MATTR_NO_OPT_ANALYSIS) && has_foreign_parts(minfo))
        forbid_inlining(mb);
    return true;
}

methodinformation *gencode_analyze_callee(methodblock *mb, methodinformation *caller, ExecEnv *ee,
                                          int depth) {
    methodinformation *minfo = nullptr;
    if (gencode_driver_setup(&minfo, mb, caller) != 0) return nullptr;
    const bool readable = analyze(minfo, ee, depth);
    wmem_free(minfo->wsid_local);
    if (readable && Is_inlinable_mb(mb) && Is_security_manager_safe_mb(mb)) return minfo;
    ++minfo->n_reference;
    release_minfo(minfo);
    return nullptr;
}
