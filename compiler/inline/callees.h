// What the files of this room tell each other about callees.
#pragma once

#include "inline/inline.h"

// How far the analysis looks; read from the environment at start-up.
struct inlining_limits {
    int inline_depth;    // VORL_INLINEDEPTH: nesting of analysed callees
    int empty_depth;     // VORL_EMPTYDEPTH: calls followed to find out that nothing happens
    int security_depth;  // VORL_SMCDEPTH: calls followed by the search for security managers ...
    int security_size;   // VORL_SMCBCSIZE: ... into callees with less bytecode
};
extern inlining_limits inlining_limit;

// False: one of the library's methods that stay calls. The method is marked.
bool check_not_inline_table(methodblock *mb);

// The callee's body is so small that it may be pasted into the calling block. Marks what it finds out.
bool check_empty_method(ExecEnv *ee, methodblock *mb);

// What the invocation at `pc` reaches.
struct callee {
    methodblock *mb;  // null: not resolved
    bool is_bound;    // no receiver can lead to another method
};
callee resolve_callee(ExecEnv *ee, const methodblock *caller, int pc);
