// The way into code generation: the method's quadruples become machine code.
#pragma once

#include "ir/method.h"

// Needs the quadruple form. Leaves code range, entry and invoker in the running compile's frame. False: no
// memory, or the method is compiled already.
bool JITGenNativeCode_state(methodinformation *minfo);
