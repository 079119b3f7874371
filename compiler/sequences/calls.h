// Calls that find their method through the receiver.
#pragma once

#include "ir/codegen.h"

// A method of java/lang/Object. The receiver in eax may be an array, which has no method table: `table` then
// holds its length. `method`: a work register, which may be `table`.
void gen_invokevirtualobject_call(inst_attr *ia, int table, int method, const methodblock *callee);
