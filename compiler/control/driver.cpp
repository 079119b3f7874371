// One attempt to compile a method: its record, and the passes over it.

#include "control/driver.h"

#include "dump/dump.h"
#include "ir/frame.h"
#include "machine/link_vector.h"
#include "memory/compile_frame.h"
#include "memory/pool.h"
#include "slots/slots.h"
#include "trace/channels.h"

// ---- The method's record

void log_channels(methodinformation *minfo) {
    const bool traced = debug_control_log(minfo->mb);
    FILE *const *channels = trace_channel;
    minfo->debug_file = traced ? channels[TRACE_DEBUG] : nullptr;
    minfo->il_file = traced ? channels[TRACE_IL] : nullptr;
    minfo->code_file = traced ? channels[TRACE_CODE] : nullptr;
    minfo->gen_file = traced ? channels[TRACE_GEN] : nullptr;
    minfo->rt_file = traced ? channels[TRACE_RT] : nullptr;
    minfo->map_file = traced ? channels[TRACE_MAP] : nullptr;
}

static int no_memory_for_setup(methodinformation **minfo, wpc *wsid, wpc *wsid_local, int code) {
    std::fprintf(stderr, "JIT ERROR:gencode_driver_setup,%d,out of memory\n", code);
    print_genfile_minfo(*minfo, "Exitting(%d) from gencode_driver_setup\n", code);
    if (wsid_local) wmem_free(wsid_local);
    if (wsid) wmem_free(wsid);
    *minfo = nullptr;
    return 1;
}

int gencode_driver_setup(methodinformation **minfo, methodblock *mb, methodinformation *caller) {
    wpc *wsid = wmem_create();
    if (!wsid) return no_memory_for_setup(minfo, nullptr, nullptr, 1);
    wpc *wsid_local = wmem_create();
    if (!wsid_local) return no_memory_for_setup(minfo, wsid, nullptr, 3);
    wpc *wsid_localtbl = wmem_create();
    if (!wsid_localtbl) return no_memory_for_setup(minfo, wsid, wsid_local, 4);

    const bool is_callee = !*minfo;
    if (is_callee) *minfo = wmem_new<methodinformation>(wsid);
    methodinformation *m = *minfo;
    m->root_minfo = caller ? caller->root_minfo : m;
    m->wsid = wsid;
    m->wsid_local = wsid_local;
    m->wsid_localtbl = wsid_localtbl;
    m->mb = mb;
    m->maxstack = mb->maxstack;
    m->nlocals = mb->nlocals;
    m->method_attrib |= MATTR_NO_SYNCPAIRS;
    m->option_a = caller ? caller->option_a : option_word_a;
    m->option_b = caller ? caller->option_b : option_word_b;
    if (is_callee) log_channels(m);
    return 0;
}

void release_minfo(methodinformation *minfo) {
    jit_assert(minfo && minfo->n_reference > 0);
    if (--minfo->n_reference > 0) return;
    print_file_minfo(minfo, minfo->il_file, "IIIII D  : %s %s {%s}\n", minfo->mb->fb.name,
                     minfo->mb->fb.signature, minfo->mb->fb.clazz->name);
    if (minfo->wsid_localtbl != INVALID_WSID) wmem_free(minfo->wsid_localtbl);  // a pass may have lost it
    wmem_free(minfo->wsid);
}

// ---- Options of this method at this level

static void switch_all_off(methodinformation *m) {
    m->option_a |= A_NALL;
    m->option_b |= B_NALL;
}

static void apply_sub_option(methodinformation *m) {
    const char *class_name = m->mb->fb.clazz->name, *name = m->mb->fb.name;
    if (sub_option < SUBOPT_NBCOPT || !match_skip_stop_method(class_name, name)) return;
    m->method_attrib |= sub_option;
    if (sub_option == SUBOPT_NBCOPT) {
        print_stdout("Stopped Optimizing [%s][%s]\n", class_name, name);
        m->method_attrib |= MATTR_NO_OPTIMIZE;
        switch_all_off(m);
    }
    if (sub_option == SUBOPT_DEBUGTRAP || sub_option == SUBOPT_DEBUGLOOP)
        print_stdout("Debugging [%s][%s] %s\n", class_name, name, m->mb->fb.signature);
    if (sub_option >= SUBOPT_FIRST_BIT) {
        const int bit = sub_option - SUBOPT_FIRST_BIT;
        (bit < 32 ? m->option_a : m->option_b) |= 1u << (bit & 31);
        print_stdout("Stopped %s for [%s][%s]\n", sub_option_name(sub_option), class_name, name);
    }
}

void set_options(methodinformation *m, int level) {
    if (option_word_a & A_NBCOPT) {
        m->method_attrib |= MATTR_NO_OPTIMIZE;
        switch_all_off(m);
    }
    if (level < 2) {
        m->method_attrib |= MATTR_NO_OPTIMIZE;
        m->option_a |= A_NINLINING;
    }
    if (level == 0) {
        m->method_attrib |= MATTR_NO_BB_LOCAL_TBL;
        switch_all_off(m);
    }
    apply_sub_option(m);
    m->method_attrib = (m->method_attrib & ~MATTR_QUADRUPLE) | MATTR_NO_LIVEVAR | MATTR_NO_MEANTIME;
}

// ---- The attempt

static void print_start(const methodinformation *m, ExecEnv *ee, int level) {
    const methodblock *mb = m->mb;
    const char *class_name = mb->fb.clazz->name, *name = mb->fb.name, *signature = mb->fb.signature;
    print_codefile_minfo(m, "Entering JITGenNativeCode: %s/%s%s (ee=%x)\n", class_name, name, signature,
                         reinterpret_cast<uintptr_t>(ee));
    print_codefile_minfo(m, "ClassName=%s Method=0x%x MethodName=%s Signature=%s, Codeptr=0x%x, ", class_name,
                         reinterpret_cast<uintptr_t>(mb), name, signature,
                         reinterpret_cast<uintptr_t>(mb->code));
    print_codefile_minfo(m, "CodeLength=%d, Offset=%d, Args=%d, Nlocals=%d, MaxStack=%d, Access=0x%x (%s)\n",
                         mb->code_length, mb->fb.u.offset, mb->args_size, mb->nlocals, mb->maxstack,
                         mb->fb.access, is_static(mb) ? "static" : "virtual");
    print_debugfile_minfo(m, "COMPILE : %s %s {%s}\n", name, signature, class_name);
    print_debugfile_minfo(m, "IIIII A  : %s %s {%s}\n", name, signature, class_name);
    if (level < 2) {
        print_codefile_minfo(m, "Start compilation %s/%s with opt=%d\n", class_name, name, level);
        print_file(fault_history(), "Start compilation %s/%s with opt=%d\n", class_name, name, level);
    }
    print_genfile_minfo(m, "Start compilation with opt=%d\n", level);
}

static AttemptResult failed(methodinformation *m, int pass, const Attempt &a) {
    print_genfile_minfo(m, "Exitting PASS %d", pass);
    if (a.failure != -1) print_genfile_minfo(m, "-%d", a.failure);
    print_genfile_minfo(m, " of JITGenNativeCode (opt=%d)\n", a.level);
    if (m) {
        wmem_free(m->wsid_local);
        release_minfo(m);
    }
    return ATTEMPT_FAILED;
}

AttemptResult JITGenNativeCode(methodinformation *minfo, int level, void *rejit) {
    ExecEnv *ee = vm.current_ee();
    Attempt a{minfo, ee, level};
    print_start(minfo, ee, level);
    if (gencode_driver_setup(&minfo, minfo->mb, nullptr) != 0) return failed(nullptr, 0, a);
    ++minfo->n_reference;
    create_rejit_info(minfo, rejit);
    set_options(minfo, level);
    if (minfo->mb->nlocals - minfo->mb->args_size > MOST_LOCALS) give_up_method("frame beyond 32 KB");
    for (const Pass &pass : compile_passes) {
        if (pass.only_optimizing && Is_attr_minfo(minfo, MATTR_NO_OPTIMIZE)) continue;
        if (!survives_injected_fault(minfo, pass.name, level) || !pass.run(a))
            return failed(minfo, pass.number, a);
    }
    if (!current_compile_frame()->entry) give_up_method("no code generator");
    commit_rejit_info(minfo);
    free_stack_regalloc(minfo);
    wmem_free(minfo->wsid_local);
    return ATTEMPT_DONE;
}
