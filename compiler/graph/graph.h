// The graph of blocks, in both forms: edits, and what keeps all tables consistent after them.
//
//   edges.cpp        new blocks, edges that go
//   copy.cpp         copies of operations and blocks, from other methods too
//   order.cpp        all tables are derived anew from the successors
//   depth_first.cpp  the order of the blocks, which is the order of passes and of the code
//   find_loops.cpp   the loops among them; loop_upkeep.cpp keeps their table while blocks leave it
//   dominators.cpp   which blocks every way passes
//   layout.cpp       blocks that seldom run stand behind the others
//   renumber.cpp     the block table takes the order of the code
//   straighten.cpp   joins chains of blocks
//   nops.cpp         empty operations are dropped, and branches lead past empty blocks
//   returns.cpp      a common return becomes one for each way to it
//
// To edit the graph, add blocks and set successors as you like, then call `put_blocks_in_order`. In between,
// predecessor counts, order, loops and the exit's list are void; nobody keeps them by hand. The method's
// exception table is never edited: a handler stays even when nothing can throw to it.
//
// until_stable.h visits the blocks until nothing changes: passes use it for dataflow.
//
// clang-format off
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
// The block keeps its first `n` operations; the others, and its successors, are those of the new block that
// it gives.
bbattribute *split_block(methodinformation *minfo, bbattribute *bb, int n);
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

// Moves rare blocks behind all others in `dfs_list`: the last change of the order before code is generated.
void lay_out_rare_paths(methodinformation *minfo);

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
// Where one gets from a block that does nothing but lead on; another block's own number.
int behind_empty_blocks(const methodinformation *minfo, int id);
// Leads branches past blocks that do nothing. True: some edges have changed.
bool skip_empty_blocks(methodinformation *minfo);

// Joins chains of blocks with one way through. `quadruple_form`: the operations carry operands already.
// Leaves `*joined` 1 when a chain was found; then order and loops must be rebuilt. 0: done, 1: failed.
int bb_straightening(methodinformation *minfo, int quadruple_form, int *joined);

// Gives each way to a common return a return of its own. 1: done.
int copy_common_returns(methodinformation *minfo);

// Orders the blocks for the first time: fills `dfs_list`, and finds what is not reached and the entries of
// the loops.
void generate_dfs_list(methodinformation *minfo);
// Rebuilds depth-first list and subroutine lists after edits, and takes blocks that are no longer reached out
// of all counts. Blocks that are marked unreachable when it starts must be in no count already.
void regenerate_dfs(methodinformation *minfo);

// ---- Loops: what passes that edit blocks keep in order
void remove_exit_from_loop(loopinformation *loop, const bbattribute *bb);      // every occurrence
void remove_loop_from_table(methodinformation *minfo, loopinformation *loop);  // the last one takes its id
void remove_bb_from_loop(loopinformation *loop, bbattribute *bb);              // from all its levels
void invalidate_loop(loopinformation *loop);
// Invalidate loops that have no edge from inside into an entry, and those that hold blocks of a subroutine.
void invalidate_unclosed_loops(methodinformation *minfo);
void invalidate_loops_of_subroutines(methodinformation *minfo);
