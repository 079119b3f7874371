// The way into code generation for methods without bytecode.
#pragma once

#include "ir/method.h"

// The code of a native or abstract method; leaves the same in the compile's frame as that of any other.
// False: no memory.
bool JITGenNativeCode_glue(methodinformation *minfo);
