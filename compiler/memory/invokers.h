// The invoker word of a method that is not compiled: a routine of the machine that interprets the method, or
// its partner that has the method compiled first. The machine has a pair for each kind of method.
#pragma once

#include "machine/class.h"

void set_first_call_invoker(methodblock *mb);   // a native method whose invoker is of no known kind keeps it
void set_interpreter_invoker(methodblock *mb);  // the way back
// Of a method whose compiled code is gone: a native method has lost its kind with its invoker.
void set_first_call_invoker_again(methodblock *mb);
