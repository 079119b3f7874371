// The door of the runtime: what compiled code calls while it runs, and what machine and compile control use
// of it.
//
// Compiled code reaches the routines of ir/runtime_slots.def by their addresses in the routine table. Where
// it waits for the runtime, a last-frame record on the stack tells walks where it stands:
//
//   previous   the record before | LAST_FRAME_HANDLER when an exception handler pushed this one
//   words[0]   address of the word that holds the compiled frame's pc, for a call its return address | 1
//   words[1]   esp at that pc; 0: right above that word
//   words[2]   only of exception handlers: the faulting pc
//
//   first_call.S, gates.cpp       how a method is entered that has no code yet
//   calls.S, interface_calls.cpp  calls that find their target while the program runs
//   call_arguments.cpp            ... and their arguments, when it is interpreted
//   native_kinds.cpp              who carries out a method without bytecode
//   resolution_gates.S            ways out of the middle of an expression, for what is resolved late:
//   resolve_classes.cpp           ... classes and strings
//   resolve_members.cpp           ... fields and methods
//   allocation.S, objects.cpp     new objects and arrays
//   type_tests.cpp                casts, instanceof, stores into arrays
//   array_copy.S                  copies between arrays
//   arithmetic.S, .cpp            what the processor has no instruction for
//   method_monitors.S, .cpp       monitors, where the lock word alone does not decide
//   replacement_bodies.S          methods of the class library, written by hand
//   raise.S, java_exception.cpp   an exception becomes an object
//   exceptions.cpp                ... and finds its handler
//   stack_walk.cpp                who called whom; pc_cache.cpp whose code a pc is in
//   saved_registers.cpp           what a frame has saved
//   runtime_calls.S               calls of C++ routines that may walk the stack or raise an exception
//   routine_table.cpp             the addresses of all of them
#pragma once

#include "machine/exception.h"
#include "memory/committed_code.h"

// ---- The routine table
enum RuntimeSlot {
#define RUNTIME_SLOT(number, name) ofs_##name = number,
#include "ir/runtime_slots.def"
#undef RUNTIME_SLOT
    RUNTIME_SLOTS,
};

const void *const *get_ofs_table();       // address of slot 0
const char *runtime_slot_name(int slot);  // "ofs_ldc"
const void *get_fp_constants();           // floats 0, 1, 2; doubles 0, 1, without padding
const uint16_t *get_fpu_control_words();  // 53 bits to nearest, to zero; 24 bits to nearest, to zero

// ---- Entries given to the machine. Hand-written: use their addresses only.
extern "C" {
void jit_fast_compile_stub();  // hook_compile: eax method block, esi transfer point or 0; zero flag: compiled
// transfer_entry. The interpreter is about to take the backward jump at `pc` of a running method, with an
// empty operand stack and no monitor held. 1: the method's invoker goes on there; it takes all locals for
// arguments.
VREG int mmi2jit_transfer_entry(methodblock *mb, const uint8_t *pc);
int jit_thread_exception_handler(ExceptionReport *, Registration *, ExceptionContext *);
int jit_frame_sehr_handler(ExceptionReport *, Registration *, ExceptionContext *);  // also in compiled frames
}
extern void *const frame_operations[FRAME_TABLE_SIZE];  // the 17 words of the frame table
VREG int PCinCompiledCode(void *pc, methodblock *mb);
VREG void *CompiledCodePC(void *frame, methodblock *mb);

// Option UNWIND_STACK, copied at start-up: methods save only the registers that they use.
extern bool unwind_stack;

// ---- st(0) -> st(0), for compiled code: the C library's, as the interpreter uses them. Keep all other
// registers.
extern "C" {
void sineof();
void cosineof();
void tangentof();
}

// ---- Monitors, for compiled code that keeps its registers. The object lies above the return address, and
// stays there. `_fp`: x87 registers may be in use, and are kept, too.
extern "C" {
void jit_enter_monitor();
void jit_enter_monitor_fp();
void jit_exit_monitor();  // may leave an exception pending
void jit_exit_monitor_fp();
}

// ---- Gates: what `CompiledCode` of a method leads to before it is compiled.
//
// The gate record is the method's 36-byte code-info record (`mb->code_info`).
void gen_gate_routine(methodblock *mb);  // fills it, points CompiledCode at it
// After the last failed compile: straight to the interpreter.
void redirect_gate_to_vm_invoker(methodblock *mb);

// A class is being unloaded: drops what is known of who catches whom.
void forget_caught_classes();

// ---- Calls through interfaces
void init_interface_calls();  // at start-up
// The address of the word through which compiled code calls the interface's method: as any other, with a
// receiver that has been tested for null. Null: no memory.
const void *interface_call_word(const methodblock *mb);
void forget_implementations(const ClassClass *cb);  // which is being unloaded

// The object's class, as in class files: of an array "[I" or "[Ljava/lang/String;", which may stand in `buf`.
const char *class_name(Object *o, char *buf, int size);
constexpr int CLASS_NAME_SIZE = 4096 + 512;  // what a path can hold, and the brackets of an array

// Closes the stack's guard zone again, when esp stands above it.
extern "C" void rearm_guard();

// ---- Methods without bytecode: the routine for the method's glue to call
struct NativeArguments;
struct NativeKind {
    void (*routine)(NativeArguments *);
    const char *name;
};
NativeKind native_kind(methodblock *mb);  // links a native method

// ---- Execution mode of a thread
VREG int fi_set_mode(ExecEnv *ee, int mode);  // returns the old one
VREG int fi_get_mode(ExecEnv *ee);

// ---- Program-counter cache: lock-free, in front of find_committed_code
VREG committed_code *cached_find_committed_code(const void *pc);
VREG methodblock *cached_find_committed_code_mb(const void *pc);
void pc_cache_purge(const committed_code *record);         // when a record is taken out
void pc_cache_forget(const void *start, const void *end);  // when code appears there: drops "no code" answers

// The argument registers of a call between compiled methods: the first three int words, receiver included, a
// long counts two. When nothing is left over the caller leaves no room on the stack.
struct ArgumentWords {
    int in_registers;  // 0 to 3
    bool only;         // all arguments travel in registers
};
ArgumentWords argument_words(const methodblock *mb);
