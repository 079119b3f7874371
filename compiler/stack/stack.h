// Pass 2: the optimiser of the stack form, and what keeps blocks and their tables consistent after edits.
//
//   optimize.cpp    the order of the steps
//   edges.cpp       new blocks, edges that go
//   copy.cpp        copies of operations and blocks, from other methods too
//   order.cpp       all tables are derived anew from the successors
//   find_loops.cpp  the loops among them
//   dominators.cpp  which blocks every way passes
//   renumber.cpp    the block table takes the order of the code
//   nops.cpp        empty operations are dropped
//
// To edit the graph, add blocks and set successors as you like, then call `put_blocks_in_order`. In between,
// predecessor counts, order, loops and the exit's list are void; nobody keeps them by hand. The method's
// exception table is never edited: a handler stays even when nothing can throw to it.
#pragma once

#include <initializer_list>

#include "ir/method.h"

// Pass 2, for the optimised level. Leaves the stack form, and on the method block whether callers may take
// the method in. 1: done, 0: failed.
int gencode_optimization(methodinformation *minfo);

// ---- Blocks and edges

// New blocks at the end of the table, before the exit block, whose number grows; returns the first one's.
// They lie in the same try region and method as `like`, hold no operation yet and lead nowhere.
int add_blocks(methodinformation *minfo, int n, const bbattribute *like);
bbattribute *add_block(methodinformation *minfo, const bbattribute *like);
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
