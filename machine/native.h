// How a native method is called: by the machine, and by the compiler's glue.
#pragma once

#include "machine/thread.h"

struct NativeArguments {
    methodblock *mb;
    ExecEnv *ee;
    Object *self;          // receiver, or the class record
    const int32_t *words;  // behind the receiver; of a long or double the high half first
    void *result;          // 8 bytes; a smaller value at their start
};

// cdecl. What it throws is pending in `ee` afterwards. Synchronisation is the caller's business.
using NativeRoutine = void (*)(NativeArguments *);
