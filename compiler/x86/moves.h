// Moves between registers, locals, operand-stack slots and constants, as the register allocator orders them.
//
// Frames are addressed through esp, which moves: a slot lies at [esp + c_ofst - current_sp_offset]. Integer
// registers are allocator numbers, x87 registers positions; `top` must be the top. They keep no record of
// what a register holds. A store to an operand-stack slot below esp takes the room for it.
#pragma once

#include "ir/codegen.h"

// ---- Where things lie, in bytes from esp at method entry. A two-word value gives its lower address.
int local_index_to_c_ofst(inst_attr *ia, int local, bool is_two_word);  // counts as a use of the home
int stack_index_to_c_ofst(const inst_attr *ia, int slot, bool is_two_word);
void assign_spill_slots(inst_attr *ia);  // between the passes: only locals that were used get one

// ---- Integer registers; one word
void gen_move_ireg_local(inst_attr *ia, int reg, int local);
void gen_move_local_ireg(inst_attr *ia, int local, int reg);
void gen_move_ireg_ireg(inst_attr *ia, int dst, int src);
void gen_exchange_ireg_ireg(inst_attr *ia, int reg1, int reg2);
void gen_move_ireg_ival(inst_attr *ia, int reg, int32_t value);
int32_t get_int_immval(const op_desc &immediate);  // value of an int constant of any kind

// ---- Operand-stack slots
void gen_move_ireg_stack(inst_attr *ia, int reg, int slot);
void gen_move_stack_ireg(inst_attr *ia, int slot, int reg);
void gen_move_stack_ival(inst_attr *ia, int slot, int32_t value);
bool gen_push_local(inst_attr *ia, int slot, int local);  // false: the slot is not the next below esp
void gen_move_stack_freg(inst_attr *ia, int slot, int top, bool is_double, bool pop);

// ---- x87 registers
void gen_move_freg_local(inst_attr *ia, int top, int local, bool is_double);
void gen_move_fregi_local(inst_attr *ia, int top, int local, bool is_qword);  // an int or long
void gen_move_local_freg(inst_attr *ia, int local, int top, bool is_double, bool pop);
void gen_move_freg_freg(inst_attr *ia, int dst, int src);
void gen_exchange_freg_freg(inst_attr *ia, int reg1, int reg2);
void gen_pop_hw_fp_stack(inst_attr *ia);
void gen_discard_hw_fp_stack(inst_attr *ia, int n);           // the window stays as it is
void gen_move_freg_fconst(inst_attr *ia, int top, int code);  // 0, 1 or 2
void gen_move_freg_fval_ref(inst_attr *ia, int top, const void *value, bool is_double);
void gen_move_freg_fval_table(inst_attr *ia, int top, const void *value, bool is_double);
void gen_spillin_freg_stack(inst_attr *ia, int position, int slot, bool is_double);
void gen_spillout_freg_stack(inst_attr *ia, int slot, int position, bool is_double);
