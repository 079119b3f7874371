// Compile control: a method's first call, the attempts to compile it, and what becomes of them.
//
//   first_call.cpp   the lock, the levels, installation, the way back to the interpreter
//   driver.cpp       one attempt: the method's record, and its passes
//   passes.cpp       the order of all passes
//   steps.cpp        what the driver itself does between the passes of other rooms
//   rejit.cpp        the list of a method's patchable calls
//   builtin.cpp      hand-written code in place of compiled code
//   replacements.cpp which methods of the class library get it
#pragma once

#include "ir/method.h"
#include "machine/thread.h"

// Compiles the method unless another thread did or it has been given up. 0: compiled, enter it; 1: interpret
// it. With a transfer point: 0 when its compiled code can be entered there. Called by the gates and by the
// hook for first calls, on the calling thread's stack.
extern "C" int jit_fast_compile(methodblock *mb, ExecEnv *ee, void *transfer_point, void *rejit) noexcept;

// Gives a method its own record and pools, or, without a record (`*minfo` null), makes one in its main pool.
// Options are the caller's when the method is analysed for one. 0: done; 1: no memory, `*minfo` is null.
int gencode_driver_setup(methodinformation **minfo, methodblock *mb, methodinformation *caller);

// Drops one reference; the last one frees the pools, and with them all that the compile knows of the method.
void release_minfo(methodinformation *minfo);

// Gives the method its hand-written body, when there is one and it is wanted. For a method with its gate,
// when its class is loaded.
bool install_replacement(methodblock *mb);

// Makes hand-written code the compiled code of a method that is not compiled. `end` is also where the table
// of `n` pairs of (code address, esp offset) begins. `frame_info` as in committed_code; `line` is the entry
// of the method's line table that stands in traces. False: no memory.
bool install_builtin_code(methodblock *mb, void *start, void *end, void *entry, int n, void *invoker,
                          uint32_t frame_info = 0, int line = 0);
