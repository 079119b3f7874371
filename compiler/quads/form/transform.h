// What the files that rewrite a block's operations share.
//
// A slot is a place of the integer or the floating-point operand stack, from 0 at the bottom. New operations
// name the slots that they read and write in the data of their operands; the memory classes are filled in
// later.
#pragma once

#include "ir/method.h"

// The block under transformation.
struct Expansion {
    methodinformation *minfo;
    bbattribute *bb;
    cattr *c;      // the operation that is being expanded, its quadruple part cleared
    cattr **code;  // what the block will hold
    int n, capacity;

    int int_top() const { return c->int_stack_top_in; }
    int fp_top() const { return c->fp_stack_top_in; }
};

void emit(Expansion &x, cattr *c);
cattr *emit_copy(Expansion &x, int opcode);  // of `x.c`, under another opcode
cattr *emit_nop(Expansion &x);
void make_nop_op(cattr *c);  // an empty operation; its other fields stay

inline void set_dest_slot(cattr *c, int slot) { dest_cattr(c)->u.d.data = slot; }
inline void set_src1_slot(cattr *c, int slot) { src1_cattr(c)->u.d.data = slot; }
inline void set_src2_slot(cattr *c, int slot) { src2_cattr(c)->u.d.data = slot; }

// Makes room for slots that the Java code itself does not use.
void need_int_slot(Expansion &x, int slot);
void need_fp_slot(Expansion &x, int slot);

// ---- shuffles.cpp. 0: done, 1: the types are not those of the instruction.
int expand_shuffle(Expansion &x);
void expand_popn(Expansion &x);

// ---- checks.cpp
bool expand_checked(Expansion &x);                                 // false: the operation needs no checks
void emit_null_check(Expansion &x, int slot, bool explicit_test);  // unless the operation needs none
void emit_class_check(Expansion &x, ClassClass *cb, int flags2);   // unless the class is initialised

// ---- invokes.cpp
void expand_invoke(Expansion &x);

// ---- trivial_calls.cpp
bool expand_trivial_call(Expansion &x);  // false: it stays a call

// ---- arraycopy.cpp: element kind of a System.arraycopy that can be made in line, or -1
int recognize_arraycopy(const methodinformation *minfo, const bbattribute *bb, cattr *invoke);
