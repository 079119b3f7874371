// Pass 2: the optimiser of the stack form, and what keeps blocks and their tables consistent after edits.
//
//   edges.cpp       new blocks, edges that go
//   copy.cpp        copies of operations and blocks, from other methods too
//   order.cpp       all tables are derived anew from the successors
//   find_loops.cpp  the loops among them
//   dominators.cpp  which blocks every way passes
//   renumber.cpp    the block table takes the order of the code
//   nops.cpp        empty operations are dropped
//   returns.cpp     a common return becomes one for each way to it
//   values/         what is known of values removes checks and branches
//
// To edit the graph, add blocks and set successors as you like, then call `put_blocks_in_order`. In between,
// predecessor counts, order, loops and the exit's list are void; nobody keeps them by hand. The method's
// exception table is never edited: a handler stays even when nothing can throw to it.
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
//   SCONST                    op1: pool entry. imm32: address of that entry
//   IOP1 ... DOP2 LOP15       index: SubOp
//   F2I D2L                   index: OP_F2I, OP_D2L; OP_ROUND
//   FCMP2 DCMP2               index: JMP_LT, unordered is -1; JMP_GT, unordered is 1
//   ICMP1 ICMP2 ACMP2         op1: target block. index: JumpKind
//   ACMP1                     the same; type 0: with null; 1: the receiver's method with op2, 2: its class with that of op2
//   ICMOVE_I ... DCMOVE_I     index: JumpKind. Pops the two that are compared, the value if so, the value if not
//   SWITCH                    type: SwitchOp. op1: low, or number of pairs. op2: high, or the pairs. index32: the default's
//                             place in `jmp_table`, the others behind it
//   GOTO                      type: GotoOp. op1: target block. index32, with a type: the block whose entry stack holds again
//   JSR                       op1: target block. index32: place in `jsr_entry`
//   IALOAD IASTORE            type: IaloadOp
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
//   SYNCENTER SYNCEXIT        type 1: object in local op1; 2: class of method op1. index: number of the pair. index2: local of
//                             the lock, two words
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
// ---- Who may rely on which fields of a block, and when
//
//   since pass 1        attr, attr2, successors, numbers of predecessors, `dfs_list`, loops (`loop_id` with
//                       BBATTR_WITHIN_LOOP), `try_region_no`, mb, clazz. After edits of the graph
//                       `put_blocks_in_order` makes them true again
//   since slots/        the stack tops in the records, the ranges of both stacks, `entry_stack_image` and its three
//                       tops, `const_tbl`, `local_var_tbl`; void once operations are moved, made or deleted. The last
//                       two are missing at level 0 (`Is_no_bb_local_tbl_minfo`)
//   since liveness      `entry_live_locals`, `exit_live_locals`, BBATTR2_CALLS, unless `Is_no_livevar_minfo`
//   since regs/         `tile_id`, `reg_info`, `initial_sp_offset`
//   within one pass     `pass_word`
//
// clang-format on
#pragma once

#include <initializer_list>

#include "ir/method.h"

// ---- Blocks and edges

// New blocks at the end of the table, before the exit block, whose number grows; returns the first one's.
// They lie in the same try region and method as `like`, hold no operation yet and lead nowhere.
int add_blocks(methodinformation *minfo, int n, const bbattribute *like);
bbattribute *add_block(methodinformation *minfo, const bbattribute *like);
// Which slots of the operand stack the block uses; known once the stack has been simulated.
void copy_stack_ranges(bbattribute *to, const bbattribute *from);
// An empty block in which the method begins from now on: nothing may jump to block 1, where the parameters
// are copied. It takes that number when the blocks are put in order.
bbattribute *add_entry_block(methodinformation *minfo);
// Moves the exit block to a free place in the table, with all edges to it.
void move_term_bb(methodinformation *minfo, bbattribute *exit, int number);

// [0] is the way on, [1] the target of a branch; the branch itself must name it, too.
void set_successors(methodinformation *minfo, bbattribute *bb, std::initializer_list<int> to);
// `n` cleared operations for a block, which must not be left empty.
cattr **new_operations(methodinformation *minfo, int n);

// The block's branch or switch goes, its operands are dropped: only the i-th successor remains. Both forms.
void keep_edge(methodinformation *minfo, bbattribute *bb, int i);
void remove_edge(methodinformation *minfo, bbattribute *bb, int i);  // the same for one side of a branch

// New blocks belong before or after an existing one. They move there when the blocks are put in order, unless
// NBBRENUMBERING is set; without a place they stay behind all others.
int add_cins_list(methodinformation *minfo, int position, int first, int last, int before);

// ---- Copies
void copy_codeattrs(cattr *const *to, cattr *const *from, int n);

struct local_name {
    int32_t local;
    const cattr *constant;  // not null: loads become copies of this operation; nothing else names the local
};

struct copy_plan {
    const methodinformation *from;  // the method itself, or another one, without subroutines and handlers
    const bbattribute *place;       // the copy lies in its try region; copies within a method in their own
    const local_name *locals = nullptr;   // by the source's locals; null: the same
    int return_to = 0;                    // where an inlined method goes on, its result on the operand stack
    const inline_scope *scope = nullptr;  // of an inlined method: its frame, for stack traces
    int first_sync_id = 0;                // added to the numbers of inlined monitors
};

// Copies blocks; returns the number of the first copy, the others follow. Edges between them lead to the
// copies; within a method all other edges stay as they are. The first block of an inlined method comes first.
int duplicate_blocks(methodinformation *minfo, const copy_plan &plan, const int32_t *blocks, int n);
int duplicate_method(methodinformation *minfo, const copy_plan &plan);  // all reachable ones, block 1 first
// Operations alone, into records that exist. They must not leave their block.
void duplicate_bb_codeattrs(const methodinformation *minfo, const copy_plan &plan, cattr *const *to,
                            cattr *const *from, int n);

// ---- Order

// Derives all tables anew from successors and operations: what is reached, n_code, predecessors, the exit's
// list, loops, order, subroutines. Unreachable blocks lose their operations.
void put_blocks_in_order(methodinformation *minfo);
void bb_renumbering(methodinformation *minfo);  // parts of it
void find_loops(methodinformation *minfo);

// ---- What every way passes
struct dominators {         // by block; lives in the pass's pool, void after edits
    int32_t *first, *last;  // 0: the block is not reached
    bool dominates(int a, int b) const {
        return a == b || (first[a] && first[a] <= first[b] && first[b] <= last[a]);
    }
};
// Blocks on every way from the entry; handlers and subroutines are entered from the entry block.
dominators find_dominators(const methodinformation *minfo);
// Blocks on every way to the exit; one in a try region may be left at any place.
dominators find_post_dominators(const methodinformation *minfo);

// ---- Operations

// Drops the operations that earlier passes left empty. Chains of definitions name operations by position, so
// they are void afterwards.
void remove_nops(methodinformation *minfo);

int copy_common_returns(methodinformation *minfo);  // the last step of pass 2
