// How methods run once their invoker has led to the machine: shared by interpreter, calls and natives.
#pragma once

#include <cstddef>
#include <cstring>

#include "host/loader.h"
#include "host/threads.h"
#include "machine/native.h"

namespace host {

// Longs and doubles lie on the operand stack, in locals and among arguments with the high half first.
inline int64_t get_long(const int32_t *p) {
    return static_cast<int64_t>(static_cast<uint64_t>(static_cast<uint32_t>(p[0])) << 32 |
                                static_cast<uint32_t>(p[1]));
}
inline void put_long(int32_t *p, int64_t value) {
    p[0] = static_cast<int32_t>(value >> 32);
    p[1] = static_cast<int32_t>(value);
}
inline double get_double(const int32_t *p) { return __builtin_bit_cast(double, get_long(p)); }
inline void put_double(int32_t *p, double value) { put_long(p, __builtin_bit_cast(int64_t, value)); }
inline float get_float(const int32_t *p) { return __builtin_bit_cast(float, *p); }
inline void put_float(int32_t *p, float value) { *p = __builtin_bit_cast(int32_t, value); }
inline Object *get_ref(const int32_t *p) { return reinterpret_cast<Object *>(*p); }
inline void put_ref(int32_t *p, const void *value) { *p = reinterpret_cast<int32_t>(value); }

inline int result_kind(const methodblock *mb) {  // as host_call takes and host_interpret answers it
    return mb->result_type == 'F' ? 1 : mb->result_type == 'D' ? 2 : 0;
}

// Runs a method in the machine, whatever its invoker says: takes and releases the monitor of a synchronized
// one, and gives the body to the interpreter or to the native routine. `args` ascends, receiver included.
void run_method(methodblock *mb, Object *obj, const int32_t *args, MethodResult *result, ExecEnv *ee);

// Interprets the bytecode, without the monitor.
void interpret(methodblock *mb, const int32_t *args, MethodResult *result, ExecEnv *ee);

// Whether `run_method` does what the method's invoker would do: no compiler has changed it.
inline bool runs_in_machine(const methodblock *mb) { return mb->invoker == mb->host_data; }

// ---- Natives of the class library
struct NativeCall {  // the same record as NativeArguments
    methodblock *mb;
    ExecEnv *ee;
    Object *self;         // receiver, or the class record
    const int32_t *args;  // without the receiver
    MethodResult *result;

    int32_t i(int word) const { return args[word]; }
    int64_t l(int word) const { return get_long(args + word); }
    float f(int word) const { return get_float(args + word); }
    double d(int word) const { return get_double(args + word); }
    Object *ref(int word) const { return get_ref(args + word); }
    void fail(const char *error, const char *text = nullptr) { throw_error(ee, error, text); }
};
using Native = void (*)(NativeCall &);
static_assert(sizeof(NativeCall) == sizeof(NativeArguments) &&
              offsetof(NativeCall, args) == offsetof(NativeArguments, words));

Native find_native(const methodblock *mb);  // 0 = the machine has none

// ---- Natives in libraries that the program loads
bool load_library(const char *name);
void *find_library_function(const methodblock *mb);  // 0 = no library has it
void call_library_function(NativeCall &call);

// Finds the code of a native method of either sort; false = there is none yet.
bool link_library_native(methodblock *mb);
bool link_program_native(methodblock *mb);

}  // namespace host
