// Calls whose target is one method: static ones, constructors, private methods, superclass methods.
#pragma once

#include "ir/codegen.h"

// Straight to the method's code; before it is compiled, through a stub that lets the first call patch the
// site.
void gen_direct_call(inst_attr *ia, const methodblock *callee);
// The method is resolved by the first call. `index`: its constant-pool entry in `caller`'s class.
void gen_unresolved_direct_call(inst_attr *ia, const methodblock *caller, int index, bool is_static);
void gen_static_super_jumps(inst_attr *ia);  // the stubs
