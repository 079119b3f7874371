// Pass 1: a method's bytecode becomes basic blocks of operations in stack form, with their control flow,
// loops, exception regions and an order.
//
//   block_starts.cpp    where blocks begin, which of them can be reached
//   traverse.cpp        the walk that makes the operations
//   control_flow.cpp    successors, subroutines, try ranges
//   idioms.h            what the bytecode says in many words becomes one operation
//   loop_regions.cpp    backward branches grouped into nests; loop_table.cpp makes the loops of them
//   try_regions.cpp     region numbers and the compiled catch-frame table
//   constant_pool.cpp   what the constant pool says of a reference, without loading anything
#pragma once

#include "ir/method.h"
#include "ir/catch_frame.h"

// Fills blocks, operations, jump table, loops, subroutines and depth-first list of `minfo`, whose pools,
// method block, stack and local counts, option words and streams are set. May load classes, never initialises
// them. Empties `wsid_local`. Non-zero: done; 0: this method cannot be compiled (in an analysis for the
// inliner, `inline_analysis_depth` > 0, also: it loops and calls others).
int JITTraverseNativeCode(methodinformation *minfo, ExecEnv *ee, int inline_analysis_depth);

// After the code has been written: completes the catch-frame table. `native` holds the address of each block.
// Needs an exception table that is not empty.
void set_cf_jit_handlers(methodinformation *minfo, void *const *native);

// The block whose code catches an exception of class `thrown` in try region `region` of the block's method;
// -1: none. Valid until `set_cf_jit_handlers`.
int find_catcher_bb(const methodinformation *minfo, int region, ClassClass *thrown);

// ---- Constant pool. `ee` is the current thread's; unresolved entries are read under the class's lock.
struct member_names {
    const char *name, *signature, *class_name;
};
member_names get_memberref_names(ClassClass *cb, ExecEnv *ee, int index);  // field or method reference
char fieldref_type(ClassClass *cb, ExecEnv *ee, int index);  // first character of the field's signature
// The loader's resolution of an entry, with the class's record already at hand or loaded, never initialised.
// A pending exception of the attempt is dropped, but for ThreadDeath.
bool resolve_entry(ExecEnv *ee, cp_item *cp, int index, CpTag tag);
// Resolves a reference to a method of the six well-known classes of java/lang. 1: the entry is resolved.
int resolve_java_lang_methodref(ClassClass *caller, int index, const char *class_name, const char *name,
                                const char *signature, ExecEnv *ee);
int is_superclass_of(const ClassClass *candidate, const ClassClass *cb);   // the root class only of itself
char sig_return_type(const char *signature);                               // of a method: "(I)V" gives 'V'
int sig_args_size(const methodinformation *minfo, const char *signature);  // words, without the receiver
