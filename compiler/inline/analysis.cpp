// A callee is read, but not compiled, so that its caller can take it in. Which methods callers may take in.
//
// A compile reads each callee once, however many calls of it there are, and remembers refusals, too. All of
// it lies in the pools of the compiled method and goes with them.

#include <algorithm>

#include "bytecode/bytecode.h"
#include "memory/compile_frame.h"
#include "inline/inliner.h"
#include "ir/frame.h"
#include "ir/method_status.h"
#include "memory/pool.h"
#include "trace/trace.h"

// Within a caller's loop their registers would be missed more than the call costs.
static bool has_deep_loops(const methodinformation *minfo) {
    constexpr int DEEPEST = 2;
    return std::any_of(minfo->loop_table, minfo->loop_table + minfo->n_loops,
                       [](const loopinformation *loop) { return loop->nest_level > DEEPEST; });
}

// What can't be copied into a caller. Words that a return leaves would lie on those of the caller.
static bool has_foreign_parts(const methodinformation *minfo) {
    return minfo->n_jsr_entry > 0 || minfo->nlocals < minfo->mb->args_size || minfo->nlocals > MOST_LOCALS ||
           minfo->maxstack > MOST_STACK || !stack_heights(minfo);
}

static methodinformation *new_record(methodblock *mb, const methodinformation *caller) {
    methodinformation *root = caller->root_minfo;
    auto *m = wmem_new<methodinformation>(root->wsid);
    m->root_minfo = root;
    m->wsid = root->wsid;
    m->wsid_local = root->wsid_local;
    m->wsid_localtbl = root->wsid_localtbl;
    m->mb = mb;
    m->maxstack = mb->maxstack;
    m->nlocals = mb->nlocals;
    m->method_attrib = MATTR_INLINE_ANALYSIS | MATTR_NO_SYNCPAIRS;
    m->option_a = caller->option_a;
    m->option_b = caller->option_b;
    m->il_file = root->il_file;
    return m;
}

static bool is_readable(methodinformation *minfo, ExecEnv *ee, int depth) {
    methodblock *mb = minfo->mb;
    // Reading a handler writes the catch table that the callee's own code uses.
    if (Is_inline_disable_mb(mb) || mb->exception_table_length > 0) return false;
    PseudoFrame pseudo(mb, ee);
    print_debugfile_minfo(minfo, "ANALYSIS: %s %s {%s}\n", mb->fb.name, mb->fb.signature, mb->fb.clazz->name);
    if (!JITTraverseNativeCode(minfo, ee, depth)) return false;
    if (has_foreign_parts(minfo) || has_deep_loops(minfo)) return forbid_inlining(mb), false;
    find_call_sites(minfo, depth);
    return true;
}

methodinformation *gencode_analyze_callee(methodblock *mb, methodinformation *caller, ExecEnv *ee,
                                          int depth) {
    methodinformation *root = caller->root_minfo;
    for (const analysed_callee *known = root->analysed_callees; known; known = known->next)
        if (known->mb == mb) return known->minfo;
    auto *entry = wmem_new<analysed_callee>(root->wsid);
    *entry = {root->analysed_callees, mb, nullptr};
    root->analysed_callees = entry;
    methodinformation *minfo = new_record(mb, caller);
    if (is_readable(minfo, ee, depth)) entry->minfo = minfo;
    return entry->minfo;
}

static bool is_too_large(const methodinformation *m) { return m->n_code >= 128 || m->n_bb >= 16; }

void decide_inlining(const methodinformation *m) {
    methodblock *mb = m->mb;
    const bool has_no_body = mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT);
    if (has_no_body || mb->exception_table_length > 0 || mb->args_size > m->nlocals) forbid_inlining(mb);
    if (Is_inline_disable_mb(mb)) return;
    mb->compile_status &= ~MBSTATUS_INLINABLE;
    if (!is_too_large(m) && m->n_loops == 0) mb->compile_status |= MBSTATUS_INLINABLE;
    if (m->n_invoke == m->n_invoke_rec) mb->compile_status |= MBSTATUS_INVOKE_ONLY_ITSELF;
}
