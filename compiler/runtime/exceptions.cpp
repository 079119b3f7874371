// Finds the Java handler of an exception that compiled code raised or that the processor found in it.
//
// The handlers' records form a chain, newest first: one for each compiled method with an exception table, one
// for each frame of the machine. The search walks it outward. It releases the monitors that the frames it
// passes hold, and rewrites the context so that execution goes on at the Java handler. Frames without a
// record are passed over, and what they saved of their callers' registers is lost with them: a handler needs
// none, and its method has saved them all for its own caller. With UNWIND_STACK the search restores them.
//
// A frame of the machine always accepts: the interpreter looks through its own tables.

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "ir/catch_frame.h"
#include "ir/frame.h"
#include "machine/kernel.h"
#include "machine/link_vector.h"
#include "machine/offsets.h"
#include "runtime/java_exception.h"
#include "runtime/stack_walk.h"
#include "trace/trace.h"

bool unwind_stack;

extern "C" const char guard_stack_again[];

// For `athrow`: the record in whose frame a thrown exception is caught, in the low half, and the handler's
// address. 0: the frames on the way want more than to be left, so all of them are asked as for any exception.
extern "C" VREG uint64_t find_landing(Object *exception, Registration *record, ExecEnv *ee);

namespace {

constexpr uint32_t GUARD_DISTANCE = 0x2000;  // nearer to the end of the stack it cannot grow
constexpr uint32_t REPORT_UNWINDING = 0x17;  // flags of a report that nobody may resume

// The monitors that a frame holds: a list through the frames that entered them.
struct HeldMonitor {
    HeldMonitor *next;
    Object *object;
};

// The words around a registration record, the same in compiled frames and in those of the machine.
struct HandlerFrame {
    HeldMonitor *held_monitors;
    uint32_t esp;  // at which a handler of this frame starts
    ExecEnv *ee;
    Registration registration;
    const uint8_t *bytecode_pc;  // only in frames of the machine
};
static_assert(offsetof(HandlerFrame, registration) - offsetof(HandlerFrame, esp) == -REG_HANDLER_ESP &&
              offsetof(HandlerFrame, registration) - offsetof(HandlerFrame, held_monitors) ==
                  -REG_HELD_MONITORS);

HandlerFrame *frame_of(Registration *record) {
    return reinterpret_cast<HandlerFrame *>(reinterpret_cast<char *>(record) + REG_HELD_MONITORS);
}

// Lets walks see the compiled frame in which the exception was raised.
void push_raising_frame(LastFrame *record, ExecEnv *ee, const ExceptionContext *context) {
    record->previous = reinterpret_cast<uintptr_t>(ee->last_frame) | LAST_FRAME_HANDLER;
    record->words[0] = reinterpret_cast<uintptr_t>(&record->words[2]) | 1;
    record->words[1] = context->esp;
    record->words[2] = context->eip;
    ee->last_frame = record;
}

// A method without room for its frame has not begun: walks start with its caller, who waits for it.
void leave_out_newest_frame(LastFrame *record, ExecEnv *ee) {
    const FrameWalk callee = newest_frame(ee);
    jit_assert(callee.code);
    record->previous &= ~LAST_FRAME_HANDLER;
    record->words[0] = reinterpret_cast<uintptr_t>(callee.bottom) | 1;
    record->words[1] = reinterpret_cast<uintptr_t>(callee.bottom + 4);
}

void pop_abandoned_frames(ExecEnv *ee, uint32_t esp) {
    while (ee->last_frame && reinterpret_cast<uintptr_t>(ee->last_frame) < esp) {
        ee->last_frame = reinterpret_cast<LastFrame *>(ee->last_frame->previous & ~3u);
    }
}

void trace_method(const char *event, const methodblock *mb, const ExecEnv *ee) {
    if (!trace_channel[TRACE_RT] || !mb->fb.clazz) return;  // the machine itself as caller has no class
    print_rtfile("%%%%%% %s %s.%s%s (ee=%p)\n", event, mb->fb.clazz->name, mb->fb.name, mb->fb.signature,
                 static_cast<const void *>(ee));
}

void release_monitors(HandlerFrame *frame, ExecEnv *ee) {
    if (!frame->held_monitors) return;
    uint32_t pending = ee->exception_pending;
    Object *exception = ee->exception;
    ee->exception_pending = 0;
    for (HeldMonitor *held = frame->held_monitors; held; held = held->next)
        vm.monitors->exit(held->object, ee);
    frame->held_monitors = nullptr;
    jit_assert(!ee->exception_pending);
    ee->exception_pending = pending;
    ee->exception = exception;
}

// Names decide, and comparing them takes longer than all else that a throw does: so the answers are kept,
// each in one piece.
struct alignas(8) Answer {
    uint32_t class_and_answer;
    const char *name;
};
std::atomic<Answer> answers[64];

bool is_subclass_of(const ClassClass *cb, const char *name) {
    for (; cb; cb = cb->superclass) {
        const bool is_same = !std::strcmp(cb->name, name);
        print_rtfile("  -- class(%s) == catcher(%s) ? %s\n", cb->name, name, is_same ? "yes" : "no");
        if (is_same) return true;
    }
    return false;
}

bool is_caught(const catcher &c, const ClassClass *exception_class) {
    if (!c.exc_name) return true;
    const auto address = reinterpret_cast<uintptr_t>(exception_class);
    std::atomic<Answer> &place =
        answers[(address ^ reinterpret_cast<uintptr_t>(c.exc_name)) * 0x9E3779B1 >> 26];
    const Answer known = place.load(std::memory_order_relaxed);
    if (known.name == c.exc_name && (known.class_and_answer & ~1u) == address)
        return known.class_and_answer & 1;
    const bool answer = is_subclass_of(exception_class, c.exc_name);
    place.store({address | answer, c.exc_name}, std::memory_order_relaxed);
    return answer;
}

bool is_caught_traced(const catcher &c, const ClassClass *exception_class) {
    if (c.exc_name) return is_subclass_of(exception_class, c.exc_name);
    print_rtfile("  -- class(%s) is caught by finally.\n", exception_class->name);
    return true;
}

using Question = bool (*)(const catcher &, const ClassClass *);

// Code address of the handler for an exception of this class in the try region; 0 = none.
template <Question is_caught>
void *find_handler(const ccf &catchers, const ClassClass *exception_class) {
    for (int i = 0; i < catchers.n_catcher; ++i)
        if (is_caught(catchers.entry_top[i], exception_class)) return catchers.entry_top[i].hdlr;
    return nullptr;
}

void *testCatcher(int region, const cf_jit *table, const ClassClass *exception_class) {
    print_rtfile("enter testCatcher (tr#=%d, cb=%s)\n", region, exception_class->name);
    if (region == -1) {
        print_rtfile(" try region no == -1! return!\n");
        return nullptr;
    }
    const ccf &catchers = table->regions[region];
    if (!trace_channel[TRACE_RT]) return find_handler<is_caught>(catchers, exception_class);
    print_rtfile("ccf=%p, ccf->n_catcher=%d\n", static_cast<const void *>(&catchers), catchers.n_catcher);
    return find_handler<is_caught_traced>(catchers, exception_class);
}

// Takes back what the frames between the raising one and the handler's have saved.
void restore_registers(ExecEnv *ee, const Registration *handler, ExceptionContext *context) {
    const char *handler_bottom = reinterpret_cast<const char *>(handler) - FRAME_REGISTRATION;
    for (FrameWalk walk = newest_frame(ee); walk.code && walk.bottom < handler_bottom; step_outward(&walk)) {
        print_rtfile("restore callee-saved regs: method=%s.%s%s\n", walk.code->mb->fb.clazz->name,
                     walk.code->mb->fb.name, walk.code->mb->fb.signature);
        restore_saved_registers(walk, context);
    }
}

// ---- The three kinds of frames. True: the context says where to go on.

bool catch_in_compiled_frame(HandlerFrame *frame, Object *exception, ExceptionContext *context) {
    const Registration &record = frame->registration;
    ExecEnv *ee = frame->ee;
    auto *table = static_cast<const cf_jit *>(record.mb->exception_table[0].compiled_CatchFrame);
    void *handler = testCatcher(record.try_region, table, class_of(exception));
    release_monitors(frame, ee);
    if (!handler) return false;
    trace_method("caught by", record.mb, ee);
    if (unwind_stack) restore_registers(ee, &record, context);
    ee->exception_pending = 0;
    context->eip = reinterpret_cast<uintptr_t>(handler);
    context->esp = frame->esp;
    context->eax = reinterpret_cast<uintptr_t>(exception);
    ee->exec_mode = EXEC_COMPILED;
    return true;
}

bool catch_in_machine_frame(HandlerFrame *frame, Object *exception, ExceptionContext *context) {
    const Registration &record = frame->registration;
    ExecEnv *ee = frame->ee;
    int use_object = 0;
    void *handler =
        vm.catch_search(frame->bytecode_pc, record.mb, class_of(exception), 0, 0, 0, ee, &use_object);
    release_monitors(frame, ee);
    if (!handler) return false;
    context->eip = reinterpret_cast<uintptr_t>(vm.catch_resume);
    context->esi = reinterpret_cast<uintptr_t>(handler);
    context->ebp = reinterpret_cast<uintptr_t>(frame) + HOST_FRAME_EBP;
    context->esp = frame->esp;
    context->eax = reinterpret_cast<uintptr_t>(exception);
    ee->exec_mode = EXEC_BYTECODE;
    return true;
}

// The outermost record: nobody caught the exception. It names the routine that reports it.
void leave_thread(HandlerFrame *frame, ExceptionContext *context) {
    release_monitors(frame, frame->ee);
    context->eip = frame->esp;
    context->esp = reinterpret_cast<uintptr_t>(frame);
    context->ebp = reinterpret_cast<uintptr_t>(frame) + HOST_FRAME_EBP;
    frame->ee->exec_mode = EXEC_BYTECODE;
}

// ---- Faults that are no exceptions

// The smallest integer divided by -1 overflows, and the processor reports it like a division by zero. With
// the high half of the dividend cleared the instruction gives what Java wants: the same number, remainder 0.
bool mend_division(const ExceptionReport *report, ExceptionContext *context) {
    if (report->code != EXC_DIVIDE && report->code != EXC_INTEGER_OVERFLOW) return false;
    if (context->eax != 0x80000000 || context->edx != 0xFFFFFFFF || !code_lookup.find(report->address))
        return false;
    const uint32_t *divisor;
    switch (static_cast<const uint8_t *>(report->address)[1]) {
        case 0xF9:
            divisor = &context->ecx;
            break;
        case 0xFB:
            divisor = &context->ebx;
            break;
        case 0xFD:
            divisor = &context->ebp;
            break;
        case 0xFE:
            divisor = &context->esi;
            break;
        case 0xFF:
            divisor = &context->edi;
            break;
        default:
            return false;
    }
    if (*divisor != 0xFFFFFFFF) return false;
    print_rtfile("+++ 0xffffffff:0x80000000/0xffffffff at %8x\n", context->eip);
    context->edx = 0;
    return true;
}

// A guard page that was touched at the very end of the stack means that it cannot grow.
bool is_end_of_stack(const ExceptionContext *context) {
    InfoBlocks blocks;
    return !TskGetInfoBlocks(&blocks) &&
           context->esp - reinterpret_cast<uintptr_t>(blocks.low) < GUARD_DISTANCE;
}

int handle(ExceptionReport *report, Registration *record, ExceptionContext *context) {
    if (report->code == EXC_GUARD_PAGE) {
        if (!is_end_of_stack(context)) return EXCEPTION_DECLINED;
        report->code = EXC_STACK_OVERFLOW;
    }
    if (report->flags & REPORT_UNWINDING) return EXCEPTION_DECLINED;
    ExecEnv *ee = frame_of(record)->ee;
    // What a program throws is an object already.
    Object *exception = report->code == EXC_PENDING ? ee->exception : nullptr;
    if (!exception) {
        if (mend_division(report, context)) return EXCEPTION_RESUME;
        if (!is_java_exception(report)) return EXCEPTION_DECLINED;
    }
    if (trace_channel[TRACE_RT]) {
        print_rtfile("%%%%%% %s at %p (ee=%p)\n", exception_name(report->code), report->address,
                     static_cast<void *>(ee));
    }
    LastFrame raising;
    push_raising_frame(&raising, ee, context);
    if (report->code == EXC_STACK_OVERFLOW) leave_out_newest_frame(&raising, ee);
    if (!exception) exception = make_java_exception(report, context, ee);
    for (;; record = record->next) {
        HandlerFrame *frame = frame_of(record);
        if (!record->mb) {
            leave_thread(frame, context);
            break;
        }
        trace_method("Filter", record->mb, ee);
        bool caught = record->try_region == REGISTRATION_HOST
                          ? catch_in_machine_frame(frame, exception, context)
                          : catch_in_compiled_frame(frame, exception, context);
        if (caught) break;
    }

    pop_abandoned_frames(ee, context->esp);
    asm volatile("movl %0, %%fs:0" : : "r"(record) : "memory");
    context->x87_control = get_fpu_control_words()[0];
    if (report->code == EXC_STACK_OVERFLOW || ee->zone_open) {
        context->ecx = context->eip;
        context->eip = reinterpret_cast<uintptr_t>(guard_stack_again);
    }
    return EXCEPTION_RESUME;
}

}  // namespace

uint64_t find_landing(Object *exception, Registration *record, ExecEnv *ee) {
    if (trace_channel[TRACE_RT] || unwind_stack || ee->zone_open) return 0;
    for (; record->mb && record->try_region != REGISTRATION_HOST; record = record->next) {
        if (frame_of(record)->held_monitors) return 0;
        if (record->try_region == -1) continue;
        const auto *table = static_cast<const cf_jit *>(record->mb->exception_table[0].compiled_CatchFrame);
        void *handler = find_handler<is_caught>(table->regions[record->try_region], class_of(exception));
        if (!handler) continue;
        pop_abandoned_frames(ee, frame_of(record)->esp);
        ee->exec_mode = EXEC_COMPILED;
        return reinterpret_cast<uintptr_t>(record) | uint64_t{reinterpret_cast<uintptr_t>(handler)} << 32;
    }
    return 0;
}

void forget_caught_classes() {
    for (std::atomic<Answer> &place : answers) place.store({0, nullptr}, std::memory_order_relaxed);
}

int jit_frame_sehr_handler(ExceptionReport *report, Registration *record, ExceptionContext *context) {
    return handle(report, record, context);
}

int jit_thread_exception_handler(ExceptionReport *report, Registration *record, ExceptionContext *context) {
    return handle(report, record, context);
}

extern "C" void rearm_guard() {
    InfoBlocks blocks;
    uint32_t page;
    if (TskGetInfoBlocks(&blocks) || TskQuerySysInfo(SYSINFO_PAGE_SIZE, SYSINFO_PAGE_SIZE, &page, 4)) return;
    char *base = reinterpret_cast<char *>((reinterpret_cast<uintptr_t>(blocks.low) + page) & -page);
    TskSetMem(base, 3 * page, SETMEM_DECOMMIT);
    TskSetMem(base + 2 * page, page, SETMEM_GUARD);
}

extern "C" [[noreturn]] VREG void exception_declined(const ExceptionReport *report) {
    std::fprintf(stderr, "exception %08x at %p: no handler accepts it\n", report->code, report->address);
    std::abort();
}
