// The door of the machine's threads: environments, frames, exceptions, memory, monitors, and the invokers.
//
// `ee` is always the current thread's. A false or 0 answer leaves an exception pending in it, but where the
// line says otherwise.
#pragma once

#include <string>

#include "host/kernel/kernel.h"
#include "machine/link_vector.h"

namespace host {

// ---- The current thread
ExecEnv *current_ee();  // 0 on a thread that is not the machine's

// ---- Frames. Every interpreted activation, and every call of Java by the machine itself, has one from
// entry to exit. `mb` is never 0.
extern methodblock machine_method;  // stands for the machine itself as caller

inline HostFrame *previous_frame(const HostFrame *frame) {  // 0 = none
    return frame->previous
               ? reinterpret_cast<HostFrame *>(reinterpret_cast<char *>(frame->previous) - HOST_FRAME_EBP)
               : nullptr;
}
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdangling-pointer"  // the frame is popped before its function returns
inline void push_frame(HostFrame *frame, ExecEnv *ee, methodblock *mb) {
    frame->held_monitors = nullptr;
    frame->ee = ee;
    frame->registration = {chain_head(), reinterpret_cast<void *>(frame_record_handler), mb,
                           REGISTRATION_HOST};
    frame->pc = mb->code;
    frame->previous = reinterpret_cast<HostFrame *>(reinterpret_cast<char *>(ee->frame) + HOST_FRAME_EBP);
    ee->frame = frame;
    set_chain_head(&frame->registration);
}
#pragma GCC diagnostic pop
inline void pop_frame(HostFrame *frame) {
    set_chain_head(frame->registration.next);
    frame->ee->frame = previous_frame(frame);
}

// False: a method that begins now, and takes so many bytes, has to throw StackOverflowError (nothing is
// pended).
[[gnu::always_inline]] inline bool stack_has_room(const ExecEnv *ee, int bytes = 0) {
    return static_cast<char *>(__builtin_frame_address(0)) - bytes > ee->stack_limit;
}

// ---- Calls. The one way into a method, whatever its invoker holds now: interpreter, first call, compiled
// code. `frame` is the caller's, on top. `args` ascends, word 0 first, the receiver included, the high half
// of a long or double before the low half. `obj` is the receiver, of a static method its class record. `kind`
// of the result: 0 int, reference, long, void; 1 float; 2 double; `result` has 8 bytes. On return look for a
// pending exception first.
extern "C" void host_call(HostFrame *frame, methodblock *mb, void *obj, int nwords, const int *args,
                          int is_static, int kind, void *result);

// What the class linker writes into `mb->invoker`; natives of the class library get 1 in `never_compile` too.
void *invoker_for(const methodblock *mb);

// ---- Exceptions
void throw_error(ExecEnv *ee, const char *class_name,
                 const char *text);  // makes and pends one; text may be 0
inline void throw_object(ExecEnv *ee, Object *exception) {
    ee->exception = exception;
    ee->exception_pending = 1;
}
inline Object *take_exception(ExecEnv *ee) {  // the pending one, 0 = none; nothing is pending afterwards
    Object *exception = ee->exception_pending ? ee->exception : nullptr;
    ee->exception_pending = 0;
    ee->exception = nullptr;
    return exception;
}

// Of an exception's stack trace: "\tat Queens.place(Queens.java:12)"; "" beyond the last frame. Constructors
// of the exception itself and `fillInStackTrace` are left out.
std::string trace_line(Object *exception, int i);

// ---- Memory. Cleared. When there is none: 0 and OutOfMemoryError.
bool start_heap();
void leave_heap(ExecEnv *ee);  // when the thread ends: others take what it has not used
Object *new_object(ClassClass *cb, ExecEnv *ee);
Object *new_array(int type, int count, ExecEnv *ee);  // of a primitive type; count >= 0
// At least so long, with the same elements: the array itself, when nothing was made since, or a copy. For
// owners whom nobody asks for the array's length.
Object *enlarge_array(Object *array, int least, ExecEnv *ee);
Object *new_reference_array(ClassClass *element, int count, ExecEnv *ee);  // count >= 0
void set_oom_object(Object *exception);  // made beforehand, for the moment when nothing is left
Object *oom_error();                     // that one
// Arrays of arrays. `array` is the class of the outermost one, sizes[0] its length; the next sizes lie `step`
// words further each. Sizes are not negative.
Object *new_multi_array(ClassClass *array, int dimensions, const int *sizes, int step, ExecEnv *ee);
int64_t heap_free();

// ---- Monitors of objects and class records
void monitor_enter(Object *o, ExecEnv *ee);
bool monitor_exit(Object *o, ExecEnv *ee);  // false: IllegalMonitorStateException
bool monitor_wait(Object *o, int64_t millis,
                  ExecEnv *ee);                         // 0 = without limit; false: also InterruptedException
bool monitor_notify(Object *o, bool all, ExecEnv *ee);  // false: IllegalMonitorStateException

// ---- Locks of the machine, all re-entrant
void lock_classes();
void unlock_classes();
void lock_constant_pool(ClassClass *cb);
void unlock_constant_pool(ClassClass *cb);

// ---- Threads. `thread` is an object of java/lang/Thread.
extern uint32_t plain_locks;                     // see machine/link_vector.def
extern Object *wanted_lock;                      // likewise
bool start_thread(Object *thread, ExecEnv *ee);  // calls run_thread on a new one; OutOfMemoryError
bool sleep_thread(int64_t millis, ExecEnv *ee);  // false: InterruptedException
void yield_thread();
void interrupt_thread(Object *thread);
bool is_interrupted(Object *thread, bool clear);
[[noreturn]] void exit_machine(int status);  // ends the process, all output written

// Starts kernel layer and heap and runs `body` as the first Java thread. The body ends with exit_machine.
[[noreturn]] void run_first_thread(void (*body)(ExecEnv *));

}  // namespace host
