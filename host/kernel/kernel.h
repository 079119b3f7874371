// The lower layer of the machine: what a processor, its exceptions and a thread's stack look like to Java.
//
// Every Java thread has a chain of registration records, headed by the word at fs:[0], a stack with a guard
// zone, and an alternate stack for signals. Faults in compiled code become exception reports that the
// records' handlers answer.
//
// A stack, from its high end:  usable part | zone without access | reserve | one page without access.
// Compiled code that reaches the zone gets a stack overflow. Any other code that reaches it opens the zone
// and goes on into the reserve; the zone closes when the stack has shrunk again.
#pragma once

#include <pthread.h>

#include "machine/exception.h"
#include "machine/kernel.h"

namespace host {

constexpr int STACK_USABLE = 1 << 20;
constexpr int STACK_ZONE = 64 << 10;
constexpr int STACK_RESERVE = 1 << 20;
constexpr int STACK_MARGIN = 32 << 10;  // kept free above the zone when an interpreted method begins

// What a thread needs to run Java. Its memory outlives the thread.
struct KernelThread {
    Registration *chain;  // fs points here: fs:[0]
    char *map;            // start of the stack's mapping
    char *zone_low, *zone_high;
    char *stack_high;
    int segments;  // its pair of entries in the process's table of segments
    pthread_t id;
    ExecEnv *ee;
};

// Takes over the signals of faults. Once, before the first Java thread.
void start_kernel();

// Memory that the system clears when it is first touched, at `place` if nothing lies there. 0: none is left,
// or too little would be: a program gets on without one more thread or object, the machine does not without
// memory.
void *map_memory(uint32_t size, void *place);

// Maps a stack and fills the record. False: no memory.
bool make_stack(KernelThread *thread);
void free_stack(KernelThread *thread);

// Runs `body(argument)` as a new thread on the record's stack, with fs and the alternate signal stack set.
// False: the system gives no thread.
bool run_on_stack(KernelThread *thread, void (*body)(void *), void *argument);
// The same on the process's first thread, which leaves its own stack for good: a program without threads
// stays one, for which the C library and emulators need no locks. `body` must not return.
[[noreturn]] void go_on_stack(KernelThread *thread, void (*body)(void *), void *argument);
// Starts a thread that does nothing. With the second one, emulators translate all code anew: who will have
// threads does well to begin before there is much.
void expect_threads();
void join_stack(KernelThread *thread);  // waits until it has left its stack

KernelThread *current_kernel_thread();  // 0 on a foreign thread

// ---- The chain
inline Registration *chain_head() {
    Registration *head;
    asm volatile("movl %%fs:0, %0" : "=r"(head));
    return head;
}
inline void set_chain_head(Registration *head) { asm volatile("movl %0, %%fs:0" : : "r"(head) : "memory"); }

// ---- The guard zone of the current thread
void open_zone(KernelThread *thread);
extern "C" void close_zone_if_left();  // when the stack pointer stands above it again

// Variables behind the vector's slots 106 to 108; the compiler writes them, 0 = no compiler.
extern "C" {
extern void *thread_handler;
extern void *frame_handler;
extern void *find_code;  // methodblock *(VREG *)(void *pc)

// The handlers in the machine's own records: they pass on to the variables above, and decline without them.
int thread_record_handler(ExceptionReport *, Registration *, ExceptionContext *);
int frame_record_handler(ExceptionReport *, Registration *, ExceptionContext *);
}

// To be called when code has been loaded that is not compiled Java: faults there are never Java's.
void note_program_text();

}  // namespace host
