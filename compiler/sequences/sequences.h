// The code sequences: one for each operation of the quadruple form.
//
// `dispatch.cpp` calls them, in both passes alike, with the operands made; `slot` is the operation's place in
// its block. A sequence takes its registers from regs/regs.h, releases or binds all of them, ends the last
// use of its sources, and emits through x86/emit.h. A vacant destination is not wanted: only what the
// operation does besides is emitted. Sources may be the destination, or overlap it by a word of a long.
// Some operations are emitted with their neighbours: sequences/joined.h.
//
//   generate.cpp                     one method, twice over its operations
//   dispatch.cpp                     each operation to its sequence; linkage.cpp the ends of blocks
//   operands.cpp                     from the quadruple form to registers; memory_operands.cpp or to memory
//   sources.cpp                      how a sequence takes its sources and binds its result
//   int_*.cpp, constant_factors.cpp  ints and references
//   long_arithmetic.cpp              longs
//   fp_*.cpp                         floats and doubles
//   conversions.cpp                  from one type to another
//   accesses.cpp                     loads and stores in the heap, for these:
//   arrays.cpp, array_*.cpp          ... elements, their checks and copies
//   fields.cpp, late_fields.cpp      ... fields that are resolved, and those that are not yet
//   arguments.cpp, call_site.cpp     what stands around a call
//   calls.cpp, *_calls.cpp           the call itself; return.cpp the way back
//   native_glue.cpp                  methods without bytecode
//   patch_sites.cpp                  guards of inlined bodies
//   objects.cpp, type_tests.cpp      new objects; casts and their like
//   block_monitors.cpp               monitors; those of synchronized methods are in x86/monitors.cpp
//   switches.cpp, try_regions.cpp    switches; what handlers need
#pragma once

#include "sequences/linkage.h"
#include "sequences/operands.h"
#include "x86/x86.h"

// ================ Guards
// The end of a block: code that a loaded class may send to `general_bb`.
void gen_cha_patch(inst_attr *ia, const cattr *c, const op_desc &receiver, int general_bb);
void create_patch_sites(inst_attr *ia, methodinformation *minfo);  // after the second pass

// ================ int and reference
void gen_move_II(inst_attr *ia, const op_desc &dst, const op_desc &src, bool invalidate);
void gen_iop2(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
              cattr **slot);
void gen_iop1(inst_attr *ia, int subop, cattr **slot, const op_desc &dst, const op_desc &src);
void gen_pindown(inst_attr *ia, const op_desc &dst, const op_desc &src);
// Sets the flags; the branch follows. `release`: the operands' last use ends here.
void gen_cmp_II(inst_attr *ia, const op_desc &op1, const op_desc &op2, cattr **slot, bool release);
void gen_test_II(inst_attr *ia, const op_desc &op1, const op_desc &op2);  // the same for op1 & op2 and 0
void gen_cmove_II(inst_attr *ia, const op_desc &dst, const op_desc &cmp1, const op_desc &cmp2,
                  const op_desc &value1, const op_desc &value2, cattr **slot);

// ================ long
void gen_move_LL(inst_attr *ia, const op_pair &dst, const op_pair &src);
void gen_long_op2(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src1, const op_pair &src2,
                  cattr **slot);
void gen_long_shift(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src, const op_desc &count,
                    cattr **slot);
void gen_long_op1(inst_attr *ia, int subop, const op_pair &dst, const op_pair &src, cattr **slot);
void gen_long_compare(inst_attr *ia, const op_desc &dst, const op_pair &src1, const op_pair &src2);
// Sets the flags for LCMP2_JMP, as gen_cmp_II does; gives the condition to jump on.
int gen_long_compare_jump(inst_attr *ia, int compare_kind, const op_pair &src1, const op_pair &src2,
                          cattr **slot);

// ================ float and double
void gen_fmove(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot);
void gen_fop2(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src1, const op_desc &src2,
              cattr **slot);
void gen_fop1(inst_attr *ia, int subop, const op_desc &dst, const op_desc &src, cattr **slot);
void gen_fcmp2(inst_attr *ia, int unordered, const op_desc &dst, const op_desc &src1, const op_desc &src2,
               cattr **slot);
int gen_fcmp2_jmp(inst_attr *ia, int unordered, int compare_kind, const op_desc &src1, const op_desc &src2,
                  cattr **slot);  // the condition to jump on

// ================ Conversions
void gen_i2l(inst_attr *ia, const op_pair &dst, const op_desc &src);
void gen_l2i(inst_attr *ia, const op_desc &dst, const op_pair &src);
void gen_i2fd(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot);
void gen_l2fd(inst_attr *ia, const op_desc &dst, const op_pair &src, cattr **slot);
void gen_f2i(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot);
void gen_f2l(inst_attr *ia, const op_pair &dst, const op_desc &src, cattr **slot);

// ================ Arrays. No access checks: the checks are operations of their own.
void gen_aload_int(inst_attr *ia, const op_desc &dst, const op_desc &array, const op_desc &index,
                   cattr **slot);
void gen_aload_long(inst_attr *ia, const op_pair &dst, const op_desc &array, const op_desc &index,
                    cattr **slot);
void gen_aload_fp(inst_attr *ia, const op_desc &dst, const op_desc &array, const op_desc &index,
                  cattr **slot);
constexpr int ELEMENT_BY_ADDRESS = 8;  // in `kind`: `array` is the address of an element, `index` a constant
void gen_astore_int(inst_attr *ia, int kind, const op_desc &array, const op_desc &index, const op_desc &value,
                    cattr **slot);  // IaloadOp
void gen_astore_long(inst_attr *ia, int kind, const op_desc &array, const op_desc &index,
                     const op_pair &value, cattr **slot);
void gen_astore_fp(inst_attr *ia, int kind, const op_desc &array, const op_desc &index, const op_desc &value,
                   cattr **slot);
void gen_eaddr(inst_attr *ia, int element_type, const op_desc &dst, const op_desc &array,
               const op_desc &index, cattr **slot);
void gen_arraylength(inst_attr *ia, const op_desc &dst, const op_desc &array, cattr **slot);
void gen_sizecheck(inst_attr *ia, const op_desc &index, const op_desc &length, cattr **slot);
void gen_sizecheck_range(inst_attr *ia, const op_desc &index, const op_desc &length, cattr **slot);
void gen_classtypecheck(inst_attr *ia, const op_desc &element_class, const op_desc &value, cattr **slot);
void gen_array_fill(inst_attr *ia, const op_desc &array, const op_desc &start, const op_desc &end,
                    cattr **slot);

// ================ Fields and statics, resolved or not. For a long both words are used, else `low` alone.
void gen_getfield(inst_attr *ia, const op_pair &dst, const op_desc &object, cattr **slot);
void gen_putfield(inst_attr *ia, const op_desc &object, const op_pair &value, cattr **slot);
void gen_getstatic(inst_attr *ia, const op_pair &dst, cattr **slot);
void gen_putstatic(inst_attr *ia, const op_pair &value, cattr **slot);

// ================ Calls
//
// The copies of the arguments come first, the last argument first. Each goes to its stack slot at once, but
// for the integer words 0, 1 and 2: they are bound to eax, edx and ecx as operand-stack entries behind the
// last copy. Then the dispatcher calls, in this order: `prepare_call`, one of the invokes,
// `release_call_arguments`, `gen_invoke_result`.
void gen_argcopy(inst_attr *ia, const op_desc &dst, const op_desc &src,
                 cattr **slot);                            // one word, or an fp value
void gen_register_arguments(inst_attr *ia, cattr **slot);  // behind each copy; acts behind the last one
void gen_receive_argument(inst_attr *ia, const op_desc &local, const op_desc &argument);
void gen_null_check(inst_attr *ia, const op_desc &object, cattr **slot);
void gen_methodtable_load(inst_attr *ia, const op_desc &dst, const op_desc &object, cattr **slot);
void gen_methodblock_load(inst_attr *ia, const op_desc &dst, const op_desc &table, const op_desc &index,
                          cattr **slot);
void gen_methodblock_check(inst_attr *ia, const op_desc &op, cattr **slot);  // sets the flags
void gen_mtaddress_check(inst_attr *ia, const op_desc &op, cattr **slot);
// `receiver`: the method block or method table that a virtual call dispatches on, else vacant. The
// invokes leave the volatile registers free but for the result.
void gen_unresolved_invoke(inst_attr *ia, const op_desc &receiver, cattr **slot);
void gen_resolved_invoke(inst_attr *ia, const op_desc &receiver, uint32_t arguments, cattr **slot);
void gen_invoke_result(inst_attr *ia, const op_pair &result, cattr **slot);
// call_site.cpp: argument words in their registers or slots, nothing else in the volatile registers but the
// receiver, the x87 stack empty, esp at the last argument. Gives the registers that carry arguments.
uint32_t prepare_call(inst_attr *ia, cattr **slot, const op_desc &receiver);
void release_call_arguments(inst_attr *ia, cattr **slot);

// ================ Objects
void gen_new(inst_attr *ia, const op_desc &dst, cattr **slot);
void gen_newarray(inst_attr *ia, const op_desc &dst, const op_desc &count, cattr **slot);
void gen_anewarray(inst_attr *ia, const op_desc &dst, const op_desc &count, cattr **slot);
void gen_multianewarray(inst_attr *ia, const op_desc &dst, cattr **slot);
void gen_checkcast(inst_attr *ia, const op_desc &object, cattr **slot);
void gen_instanceof(inst_attr *ia, const op_desc &dst, const op_desc &object, cattr **slot);
void gen_monitor(inst_attr *ia, const op_desc &object, cattr **slot);
void gen_sync_enter(inst_attr *ia, cattr **slot);
void gen_sync_exit(inst_attr *ia, cattr **slot);
void gen_sconst(inst_attr *ia, const op_desc &dst, cattr **slot);
void gen_class_initialization(inst_attr *ia, cattr **slot);
void gen_memcopy(inst_attr *ia, cattr **slot);

// ================ Switches, throws, try regions
// A switch jumps to one of the blocks of the method's jump table. `next_bb` is emitted behind it.
void gen_tableswitch(inst_attr *ia, const op_desc &selector, int next_bb, cattr **slot);
void gen_lookupswitch(inst_attr *ia, const op_desc &selector, int next_bb, cattr **slot);
void gen_ldctable(inst_attr *ia, const op_desc &dst, const op_desc &index, cattr **slot);
void gen_init_try_region(inst_attr *ia, int region);  // a block enters the region
void gen_sehr_unlink(inst_attr *ia);                  // before a return; destroys ecx alone
void gen_catch_receive(inst_attr *ia, const op_desc &dst);

// ================ Returns: return.cpp
void gen_return_void(inst_attr *ia);
void gen_return_int(inst_attr *ia, const op_desc &value, cattr **slot);
void gen_return_long(inst_attr *ia, const op_pair &value, cattr **slot);
void gen_return_fp(inst_attr *ia, const op_desc &value, cattr **slot);

// ================ Code behind the last block, in this order. A section emits what was left for it; in the
// first pass it counts as much or more.
void gen_invocation_jump_sections(inst_attr *ia);
void class_cache_miss(inst_attr *ia);
void gen_new_object_section(inst_attr *ia);
void gen_resolver_call_section(inst_attr *ia);
void gen_invalid_fop_recovery(inst_attr *ia);
