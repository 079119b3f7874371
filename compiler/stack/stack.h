// Pass 2: the optimiser of the stack form, and what keeps blocks and their tables consistent after edits.
//
//   edges.cpp       new blocks, edges that go
//   order.cpp       all tables are derived anew from the successors
//   find_loops.cpp  the loops among them
//   loop_info.cpp   the loops are brought in line with blocks that have been joined
//   nops.cpp        empty operations are dropped
//
// To edit the graph, add blocks and set successors as you like, then call `put_blocks_in_order`. In between,
// predecessor counts, order, loops and the exit's list are void; nobody keeps them by hand. The method's
// exception table is never edited: a handler stays even when nothing can throw to it.
#pragma once

#include <initializer_list>

#include "ir/method.h"

// ---- Blocks and edges

// New blocks at the end of the table, before the exit block, whose number grows; returns the first one's. They
// lie in the same try region and method as `like`, hold no operation yet and lead nowhere.
int add_blocks(methodinformation *minfo, int n, const bbattribute *like);
bbattribute *add_block(methodinformation *minfo, const bbattribute *like);
// Moves the exit block to a free place in the table, with all edges to it.
void move_term_bb(methodinformation *minfo, bbattribute *exit, int number);

// [0] is the way on, [1] the target of a branch; the branch itself must name it, too.
void set_successors(methodinformation *minfo, bbattribute *bb, std::initializer_list<int> to);
// `n` cleared operations for a block, which must not be left empty.
cattr **new_operations(methodinformation *minfo, int n);

// The block's branch or switch goes, its operands are dropped: only the i-th successor remains. Both forms.
void keep_edge(methodinformation *minfo, bbattribute *bb, int i);
void remove_edge(methodinformation *minfo, bbattribute *bb, int i);  // the same for one side of a branch

// Derives all tables anew from successors and operations: what is reached, n_code, predecessors, the exit's
// list, loops, order, subroutines. Unreachable blocks lose their operations.
void put_blocks_in_order(methodinformation *minfo);
void find_loops(methodinformation *minfo);  // a part of it

// ---- Operations

// Drops the operations that earlier passes left empty. Chains of definitions name operations by position, so
// they are void afterwards.
void remove_nops(methodinformation *minfo);

// Takes unreachable blocks out of the loops and finds top, bottom and exits anew. Needs loops. 1: done.
int regenerate_loop_info(methodinformation *minfo);
