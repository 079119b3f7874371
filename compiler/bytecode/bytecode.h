// Pass 1: a method's bytecode becomes basic blocks of operations in stack form, with their control flow,
// loops, exception regions and an order.
//
//   block_starts.cpp    where blocks begin, which of them can be reached
//   traverse.cpp        the walk that makes the operations
//   operations.cpp      ... of each instruction; references.cpp of those that name a constant-pool entry
//   control_flow.cpp    successors, subroutines, try ranges
//   idioms.h            what the bytecode says in many words becomes one operation
//   loop_regions.cpp    backward branches grouped into nests; loop_table.cpp makes the loops of them
//   try_regions.cpp     region numbers and the compiled catch-frame table
//   constant_pool.cpp   what the constant pool says of a reference, without loading anything
//
// clang-format off
//
// ---- The stack form, as pass 1 leaves it and passes 2 and 3 read it
//
// A record is one instruction of the bytecode; its operands are on the operand stack. What it pops, pushes, reads and
// changes stands in ir/opcodes.def (`opcode_table`, `does`, ir/effects.h). The words of the record itself:
//
//   operation                 words of the record
//   ILOAD ... ALOAD           index: local. ALOAD, after pass 2: resolved, op1: type of the array and its length, or 0
//   ISTORE ... ASTORE         index: local. index2: bit 1, moved out of a loop
//   IINC                      index: local. index2: increment, signed
//   ICONST ACONST             imm32: the value; null is 0
//   LCONST FCONST DCONST      imm32: see below
//   SCONST                    op1: pool entry. imm32: address of that entry. resolved: string
//   IOP1 ... DOP2 LOP15       index: SubOp
//   F2I D2L                   index: OP_F2I, OP_D2L; OP_ROUND
//   FCMP2 DCMP2               index: JMP_LT, unordered is -1; JMP_GT, unordered is 1
//   ICMP1 ICMP2 ACMP2         op1: target block. index: JumpKind
//   ACMP1                     the same; type: Acmp1Op. op2: method, unless with null
//   ICMOVE_I ... DCMOVE_I     index: JumpKind. Pops the two that are compared, the value if so, the value if not
//   SWITCH                    type: SwitchOp. op1: low, or number of pairs. op2: high, or the pairs. index32: the default's
//                             place in `jmp_table`, the others behind it
//   GOTO                      type: GotoOp. op1: target block. index32, with a type: the block whose entry stack holds again
//   JSR                       op1: target block. index32: place in `jsr_entry`
//   IALOAD IASTORE            type: IaloadOp. AASTORE, after pass 2: resolved: class of the elements that takes the value,
//                             or null
//   IGETFIELD ... APUTFIELD   op1: pool entry, or 0. resolved: field block
//   IGETSTATIC ... APUTSTATIC index: pool entry, or 0. resolved: field block
//   IINVOKE ... VINVOKE       type: InvokeOp. index: pool entry. index2: argument words | count << 8. resolved: method block.
//                             op1, from pass 3 on: stack map
//   ANYINVOKE                 the same; takes the whole stack
//   NEW ANEWARRAY             index: pool entry. resolved: class
//   CHECKCAST INSTANCEOF      index: pool entry
//   NEWARRAY                  index: T_ of the elements
//   MULTIANEWARRAY            index: pool entry. index2: dimensions. resolved: class
//   MONITOR                   type: MonitorOp
//   ATHROW                    op1, from pass 3 on: stack map
//   POPN                      index: words. type 1: the deepest one must not be null
//   DUP ... SWAP              op1, from pass 3 on: `dup_desc`
//   OTHERS                    type: OthersOp. RET: index: local. CHECKCLINITED: index32: method block
//
// Made by pass 2 alone:
//
//   STLD                      stores and keeps the value. type: T_ of it. index: local. index2: bit 0, keeps the object in
//                             place; bit 1, as ISTORE
//   EADDR                     type: T_ of the elements. op1: lower offset, upper offset << 8, signed bytes
//   ELOAD ESTORE              index2: local that holds the address
//   EALOAD EASTORE            type: T_ of the element. index: that local. index2: offset, signed
//   LDCTABLE                  type: T_ of the values. op1: their address. index32: how many
//   MEMSET                    pops array, start, end. type: T_ of the elements. op1: value
//   SYNCENTER SYNCEXIT        type: SyncenterOp. op1: local or method. index: number of the pair. index2: local of the lock,
//                             two words
//   CHA_PATCH                 op1: target block. op2: method. index, index2: kinds
//
// Constants: a long or double in imm32 is 0 for 0, -1 for 1, a float also -2 for 2; any other number is the address of
// the value, in the constant pool. CATTR_LONG_IS_INT: a long that fits in 32 bits. Write imm32 with `Set_IMM32`.
//
// Accesses through the pool: `Is_UnResolve` records are resolved when the compiled code first gets there, which may load
// classes and run initialisers; `resolved` is null then. The pool is that of the block's `clazz`. With entry 0 only
// `resolved` counts.
//
// A record that is deleted becomes a NOP in place (`remove_record`), since others are known by their position;
// `remove_nops` drops it later. Records are made by `wmem_new<cattr>(minfo->wsid)`: a copy of another one would take its
// marks along. `bytecode_index` is -1 in a record that comes from no instruction.
//
// clang-format on
#pragma once

#include "ir/method.h"
#include "ir/catch_frame.h"

// Fills blocks, operations, jump table, loops, subroutines and depth-first list of `minfo`, whose pools,
// method block, stack and local counts, option words and streams are set. May load classes, never initialises
// them. Empties `wsid_local`. Non-zero: done; 0: this method cannot be compiled (in an analysis for the
// inliner, MATTR_INLINE_ANALYSIS, also: it loops and calls others). `inline_analysis_depth` counts the calls
// that lead from the compiled method to this one; nothing depends on it.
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
