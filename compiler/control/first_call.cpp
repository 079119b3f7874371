// The first call of a method: it is compiled on the calling thread, or given back to the interpreter for
// good.
//
// Up to three attempts are made, at level 2, 1 and 0. All state of an attempt lies in its record and its
// pools and goes with it, as does the code memory that it took; only the method's `committed_code` record
// stays.

#include <atomic>
#include <new>

#include "memory/compile_frame.h"
#include "control/driver.h"
#include "hierarchy/hierarchy.h"
#include "ir/method_status.h"
#include "machine/link_vector.h"
#include "memory/code.h"
#include "memory/invokers.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/channels.h"
#include "sequences/native_glue.h"

static bool is_compiled(const methodblock *mb) { return mb->fb.access & ACC_MACHINE_COMPILED; }
static bool has_bytecode(const methodblock *mb) { return !(mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT)); }

// ---- Attempts

enum Outcome { COMPILED, TRY_LOWER, GIVE_UP };

static Outcome attempt(methodinformation *minfo, ExecEnv *ee, int level, void *rejit) {
    const methodblock *mb = minfo->mb;
    try {
        if (!has_bytecode(mb)) return JITGenNativeCode_glue(minfo) ? COMPILED : GIVE_UP;
        return JITGenNativeCode(minfo, level, rejit) == ATTEMPT_DONE ? COMPILED : TRY_LOWER;
    } catch (const AttemptAbandoned &abandoned) {
        print_rtfile("Failed longjmp by Thread EE=%x [%s/%s]\n", word(ee), mb->fb.clazz->name, mb->fb.name);
        print_rtfile("    reason: %s\n", abandoned.reason);
        return abandoned.for_good ? GIVE_UP : TRY_LOWER;
    } catch (const std::bad_alloc &) {
        return TRY_LOWER;
    }
}

// Who walks the stack must find the code's owner before anybody can enter the code.
static void install(committed_code *record, methodblock *mb, const compile_frame *frame,
                    void *transfer_point) {
    register_committed_code(record, mb, frame->code_start, frame->code_end);
    install_patch_sites(frame->patch_sites, mb, frame->code_start);
    mb->compile_status |= transfer_point ? MBSTATUS_COMPILED | MBSTATUS_TRANSFER_ENTRY : MBSTATUS_COMPILED;
    static_cast<code_info *>(mb->code_info)->transfer_point = transfer_point;
    mb->CompiledCode = frame->entry;
    std::atomic_thread_fence(std::memory_order_release);  // who sees the mark calls the code, without a lock
    mb->fb.access |= ACC_MACHINE_COMPILED;
    mb->invoker = frame->invoker;
    note_new_code(mb);
}

static void print_history(const methodblock *mb, const methodinformation *minfo, const char *note,
                          bool finished) {
    const char *class_name = mb->fb.clazz->name, *name = mb->fb.name;
    const auto code = word(mb->CompiledCode);
    if (option_word_a & A_COMPILING) {
        if (finished)
            print_stdout("%8.8x  [%s][%s]%s\n", code, class_name, name, note);
        else
            print_stdout("Compiling [%s][%s]%s\n", class_name, name, note);
    }
    if (!compile_history) return;
    if (finished)
        std::fprintf(compile_history, "%8.8x  %8.8x [%s][%s] %s%s\n", code, minfo->actual_code_size,
                     class_name, name, mb->fb.signature, note);
    else
        std::fprintf(compile_history, "Compiling %8.8x [%s][%s] %s%s\n", word(mb), class_name, name,
                     mb->fb.signature, note);
    std::fflush(compile_history);
}

static methodinformation new_record(methodblock *mb, void *transfer_point) {
    methodinformation minfo{};
    minfo.mb = mb;
    minfo.args_size = transfer_point ? 2 * mb->nlocals : mb->args_size;
    minfo.tpentry.code = static_cast<const uint8_t *>(transfer_point);
    minfo.tpentry.index = -1;
    if (transfer_point) minfo.method_attrib = MATTR_TRANSFER_POINT;
    log_channels(&minfo);
    return minfo;
}

static bool compile_method(methodblock *mb, ExecEnv *ee, void *transfer_point, void *rejit,
                           CompileFrame &frame) {
    switch_channels_for_method(mb);
    const methodinformation fresh = new_record(mb, transfer_point);
    methodinformation minfo = fresh;
    print_genfile_minfo(&minfo, "\n################ method: %s.%s%s ################\n", mb->fb.clazz->name,
                        mb->fb.name, mb->fb.signature);
    print_history(mb, &minfo, transfer_point ? " MMI2JIT" : "", false);

    auto *record =
        static_cast<committed_code *>(alloc_committed_memory(&minfo.committed_chain, sizeof(committed_code)));
    committed_memory *const own = minfo.committed_chain;  // holds the record; all else hangs on it
    Outcome outcome = record ? TRY_LOWER : GIVE_UP;
    for (int level = 2; outcome == TRY_LOWER && level >= 0; --level) {
        minfo = fresh;
        minfo.committed_chain = own;
        outcome = attempt(&minfo, ee, level, rejit);
        if (outcome == COMPILED) break;
        jit_wmem_free_all();
        free_committed_memory(own->next);
        own->next = nullptr;
    }
    const bool compiled = outcome == COMPILED;
    if (!compiled) free_committed_memory(own);
    if (compiled) install(record, mb, frame.operator->(), transfer_point);
    print_history(mb, &minfo, compiled ? "" : " FAILED", true);
    if (compiled && has_bytecode(mb)) release_minfo(&minfo);
    return compiled;
}

// ---- The first call

// From now on no caller asks for a compile any more: neither the machine nor compiled code.
static void give_to_interpreter(methodblock *mb) {
    jit_assert(!is_compiled(mb));
    set_interpreter_invoker(mb);
    redirect_gate_to_vm_invoker(mb);
    mb->never_compile = NEVER_COMPILED;
}

static bool is_switched_off(const methodblock *mb) {
    if (sub_option != SUBOPT_OFF || !match_skip_stop_method(mb->fb.clazz->name, mb->fb.name)) return false;
    print_stdout("Skipped Compiling [%s][%s]\n", mb->fb.clazz->name, mb->fb.name);
    return true;
}

static int compile_or_give_up(methodblock *mb, ExecEnv *ee, void *transfer_point, void *rejit) {
    CompileFrame frame(mb, ee);
    print_rtfile("Execute fast compile by Thread EE=%x\n", word(ee));
    bool compiled = false;
    int old_mode;
    {
        PseudoFrame pseudo(mb, ee);
        old_mode = fi_set_mode(ee, EXEC_COMPILING);
        if (!is_switched_off(mb)) compiled = compile_method(mb, ee, transfer_point, rejit, frame);
        fi_set_mode(ee, compiled && has_bytecode(mb) ? EXEC_COMPILED : old_mode);
    }
    if (!compiled || ee->exception_pending) {
        print_rtfile("ret=%s, exception=%s by Thread EE=%x [%s/%s]\n", compiled ? "SUCC" : "FAIL",
                     ee->exception_pending ? "ExcOcc" : "NoExc", word(ee), mb->fb.clazz->name, mb->fb.name);
    }
    if (!compiled) give_to_interpreter(mb);
    return compiled ? 0 : 1;
}

// Whether the interpreter may go on in compiled code, at its start or at a transfer point.
static int may_enter(const methodblock *mb, void *transfer_point) {
    if (!transfer_point) return 0;
    if (!Is_with_MMI_tp_entry_mb(mb)) return 1;
    return static_cast<code_info *>(mb->code_info)->transfer_point == transfer_point ? 0 : 1;
}

static bool refuses_transfer(const methodblock *mb) {
    if (option_word_b & B_NMMI2JIT) return true;
    if (sub_option != SUBOPT_NMMI2JIT || !match_skip_stop_method(mb->fb.clazz->name, mb->fb.name))
        return false;
    print_stdout("Stopped MMI2JIT Transfer for [%s][%s]\n", mb->fb.clazz->name, mb->fb.name);
    return true;
}

extern "C" int jit_fast_compile(methodblock *mb, ExecEnv *ee, void *transfer_point, void *rejit) noexcept {
    jit_assert(mb && ee);
    if (transfer_point && refuses_transfer(mb)) return 1;
    if (is_compiled(mb)) {
        if (ee->zone_open) rearm_guard();  // the probe of the stack, before this call, may have opened it
        return may_enter(mb, transfer_point);
    }
    print_rtfile("Lock semaphore by Thread EE=%x [%s/%s]\n", word(ee), mb->fb.clazz->name, mb->fb.name);
    vm.monitors->compile_lock(mb, ee);
    int result;
    if (is_compiled(mb))  // while this thread waited
        result = may_enter(mb, transfer_point);
    else if (mb->never_compile == NEVER_COMPILED || (mb->never_compile && !transfer_point))
        result = 1;
    else
        result = compile_or_give_up(mb, ee, transfer_point, rejit);
    vm.monitors->compile_unlock(mb, ee);
    print_rtfile("Unlock semaphore by Thread EE=%x [%s/%s]\n", word(ee), mb->fb.clazz->name, mb->fb.name);
    return result;
}
