// The door of the register allocator: what each register holds while code is emitted.
//
// Every code sequence gets its registers here and nowhere else. The state lies in the context `ia` (its base,
// `reg_info`); a call whose change of state needs code - a load, a copy, the store of a displaced value -
// emits it where it is called. The protocol of a sequence:
//
//   1. Sources. `_get_rd_int_oprnd` gives the register that holds an operand and loads it when need be. An
//      instruction that needs a particular register asks `_set_rd_int_oprnd`; one that destroys its operand
//      asks `get_wt_int_oprnd` or `set_wt_int_oprnd` and gets a copy, unless nobody needs the old value.
//   2. `_free_int_reg` for each of them once it has been read. The register stays the cache of its local.
//   3. Destination: `_get_rd_int_oprnd` with `is_dest`, a register of step 1, or `_alloc_int_reg`.
//   4. The instructions, through x86/emit.h, with `ireg_to_reg(register)`.
//   5. `_assoc_int_oprnd` binds the result; the value reaches the local's home when somebody
//      asks for it there.
//   6. `invalidate_lastuse_oprnd` (sequences/operands.h) for each source that is not the destination.
//
// Between steps 1 and 2 or 5 a register is *hot*: nothing displaces it. Nothing may be hot between
// operations, and both passes must ask for the same registers in the same order.
//
// Integer registers are 0 to 6 (`Ireg`), sets of them masks with bit i for register i. x87 registers are
// absolute positions of the window, see `reg_info`; only the top can be released. The halves of a long are
// two operands of type 'I'.
//
//   obtain.cpp          the calls that hand out registers
//   bind.cpp            where an operand is; binding of results
//   spill.cpp           free registers, and which value has to go when there is none
//   call_arguments.cpp  the words that a call passes in registers
//   flush.cpp           storing and dropping what registers hold
//   x87_stack.cpp       the same for the x87 stack
//   reg_state.cpp       the state as a whole: cleared, saved, compared
//   block_state.cpp     what a block starts with
//   edges.cpp           code from one state to another
//   local_tables.cpp    how often each block and loop uses each local; tiles.cpp regions of blocks
#pragma once

#include <span>

#include "ir/codegen.h"

constexpr uint32_t ALL_REGS = 0xFFFF;  // nothing may be moved to another register

// ================ Integer registers

// A bare work register of the set `reg_bit`. Values displaced from it do not go to `non_escape_regs`.
int _alloc_int_reg(inst_attr *ia, uint32_t reg_bit, uint32_t non_escape_regs = 0);
// Ends the hold. A cached local or constant stays cached, a work value is gone, a stack entry is popped. A
// register of `invalid_regs` is emptied; with `spill` a changed local is stored first.
void _free_int_reg(inst_attr *ia, int reg, uint32_t invalid_regs = 0, bool spill = true);

// The register that holds `op`, for reading. With `is_dest` the instruction is going to define it: nothing is
// loaded.
int _get_rd_int_oprnd(inst_attr *ia, const op_desc &op, bool is_dest = false);
int _set_rd_int_oprnd(inst_attr *ia, const op_desc &op, uint32_t reg_bit, uint32_t non_escape_regs = 0,
                      bool is_dest = false);
// A work register with the value of `op`, to be overwritten; `op` keeps its value. With `is_dest` the value
// is not needed.
int get_wt_int_oprnd(inst_attr *ia, const op_desc &op, bool is_dest = false);
int set_wt_int_oprnd(inst_attr *ia, const op_desc &op, uint32_t reg_bit, uint32_t non_escape_regs = 0,
                     bool is_dest = false);

// The hot register holds `op` from now on; ends the hold. `with_self`: it held it before, unchanged.
void _assoc_int_oprnd(inst_attr *ia, const op_desc &op, int reg, bool write_thru = false,
                      bool with_self = false);

// A word of a call that travels in a register: operand-stack entry 0, 1 or 2, and what it gets. A work
// register is taken over.
struct argument_word {
    op_desc entry, value;
};
// Binds all words to their registers, whatever these hold now. `dispatched`, which the call needs besides,
// may stay in a register that the call destroys; all else that lives on leaves the arguments' registers.
void pass_in_registers(inst_attr *ia, std::span<const argument_word> words, const op_desc &dispatched);
// The value is about to be made for a call: what lies where it is passed, and would have to leave before the
// call, leaves now. Registers of `kept` are still read.
void make_room_for_argument(inst_attr *ia, const op_desc &value, uint32_t kept);

// ================ x87 registers

int _alloc_fp_reg(inst_attr *ia);  // a new top; the next instruction must push its value
// Ends the hold on the top. A work value or stack entry is gone: the instruction before must have popped it.
void _free_fp_reg(inst_attr *ia, int position);
// The position of a stack entry. A local or constant is pushed as a copy, a new stack entry.
int _get_rd_fp_oprnd(inst_attr *ia, const op_desc &op);
int get_wt_fp_oprnd(inst_attr *ia, const op_desc &op);
void _assoc_fp_oprnd(inst_attr *ia, const op_desc &op, int position, bool write_thru = false,
                     bool with_self = false);

// Above the cached locals of the loop, values of other locals may stay as long as there is room. The place of
// a dead one is used again, or goes when it becomes the top.
bool keep_fp_value(inst_attr *ia, const op_desc &local, int top);  // false: no room; the hold goes on
void make_bare_fp_reg(inst_attr *ia, int position);  // the local is dead, its value the sequence's: hot
int take_fp_value(inst_attr *ia,
                  int position);  // the same, brought to the top; -1: what lies there can't give way
void define_fp_value(inst_attr *ia, int position);  // its local has been given a new value there
void forget_fp_value(inst_attr *ia, int position);  // dead
void forget_overlapped_fp_values(inst_attr *ia, const op_desc &local);  // a float's word becomes a double's
void drop_dead_fp_values(inst_attr *ia);                                // keeps the flags

void pop_fp_cache_regs(inst_attr *ia, bool is_freturn);  // before a return: leaves the returned value alone

// ================ Questions. None emits code; -1: in no register.
int query_int_oprnd(const inst_attr *ia, const op_desc &op);  // register that holds its current value
// The register in which each round of the loop finds it; outside loops there is none.
int query_init_int_oprnd(const inst_attr *ia, const op_desc &op);
int query_fp_oprnd(const inst_attr *ia, const op_desc &op);
int query_cached_fp_oprnd(const inst_attr *ia, const op_desc &op);  // position assigned to it, loaded or not
bool is_cached_int_oprnd(const inst_attr *ia, const op_desc &op);   // has a register, loaded or not
bool is_cached_fp_oprnd(const inst_attr *ia, const op_desc &op);
bool is_initially_cached_int_oprnd(const inst_attr *ia, const op_desc &op);  // has such a register
bool is_exception_live_local(const inst_attr *ia, int local);                // some handler may read it
bool is_exit_live_local(const inst_attr *ia, int local);           // somebody may behind the current block
bool is_entry_live_local(const inst_attr *ia, int bb, int local);  // ... from the block's start on
// One of these operations of the block reads it: 0 is the current one.
bool is_read_by(const inst_attr *ia, int local, int first, int last);
int num_of_free_int_regs(const inst_attr *ia, uint32_t reg_bit = ANY_REG);
int num_of_free_fp_regs(const inst_attr *ia);
inline bool is_ireg_hot(const inst_attr *ia, int reg) { return ia->curr_int_reg_status.hot & ireg_mask(reg); }
uint32_t encode_hw_fp_stack(const inst_attr *ia);  // the live x87 stack as the runtime's gates read it

// ================ Storing and dropping

// Empties the registers of `reg_bit`: values move to a free register outside it and `non_escape_regs`, or to
// their homes. Before a call: `_flush_int_regs(ia, ESCAPE_REGS, ALL_REGS)`. `force_spill` stores unchanged
// values too; registers of `no_spill_regs` are dropped as they are.
void _flush_int_regs(inst_attr *ia, uint32_t reg_bit, uint32_t non_escape_regs, bool force_spill = false,
                     uint32_t no_spill_regs = 0);
void _flush_fp_regs(inst_attr *ia, bool force_spill = false, bool at_bb_boundary = false);  // the whole stack
// Drops the locals cached outside `keep` without storing them: their values are dead.
void _invalidate_int_cache_regs(inst_attr *ia, uint32_t keep);
void _invalidate_fp_cache_regs(inst_attr *ia, uint32_t keep);
void _spillout_int_oprnd(inst_attr *ia, const op_desc &op, bool invalidate_local);
// Operand-stack entries that an instruction has consumed.
void pop_stack(inst_attr *ia, int icount, int fcount);

// ================ The state as a whole
reg_info *save_register_info(inst_attr *ia);  // a copy that lives as long as the pass
void restore_register_info(inst_attr *ia, const reg_info *saved);
bool equal_register_info(const inst_attr *ia, const reg_info *saved);  // the registers hold the same

// Code that brings the registers into a saved state, so that out-of-line code may go on behind the place
// where it was saved. Bare work values are the caller's business.
void gen_change_registers(inst_attr *ia, const reg_info *target);

// ================ Methods and blocks
void initialize_reg_alloc(inst_attr *ia, wpc *pool);  // before each pass
void prepare_reg_alloc(inst_attr *ia);                // behind the prologue
void BB_reg_initialize(inst_attr *ia, int bb);        // a block starts
// The edge from `from` to `to`, emitted in line: the registers are brought into the state in which `to`
// starts. -1: a subroutine is called or returns; everything goes to memory.
void BB_reg_finalize(inst_attr *ia, int from, int to);
// The same edge without any code: whether none is needed. Stands between compare and jump.
bool BB_set_register_info(inst_attr *ia, int from, int to);
// The branch that closes a loop: brings the registers into the state in which `to` starts, for both ways.
// False, and no code, when the other way would miss a value or the flags would be lost.
bool BB_go_over(inst_attr *ia, int to, int other);
void BB_flush_registers(inst_attr *ia, bool force_spill);  // everything goes to memory
void update_local_next_use(inst_attr *ia, cattr *c);       // behind each operation

// ================ Before code is emitted: which locals deserve a register

// Counts the uses of every local by block, loop and method, and forms the tiles. 0: done, 1: failed.
int Generate_Q_Lvar_Tbl(methodinformation *minfo);
// Turns a block's table into the short list that code generation reads. 0: done, 1: failed.
int compact_BB_locals_tbl(methodinformation *minfo, bbattribute *bb);
// Forms the tiles, the regions in which locals live in registers. Without tables of locals there are none,
// and loops do not count. 0: done, 1: failed.
int tile_reg_alloc(methodinformation *minfo, local_entry *method_table);
