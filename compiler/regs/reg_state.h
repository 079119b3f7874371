// What the files of the register allocator share. Private to them.
#pragma once

#include "memory/bits.h"
#include "regs/regs.h"
#include "trace/trace.h"

// ---- Records and status
constexpr int fp_slot(int position) { return position % NUMBER_OF_FP_WORK_REG; }
inline op_desc &ireg_op(inst_attr *ia, int reg) { return ia->curr_int_reg[reg]; }
inline op_desc &freg_op(inst_attr *ia, int slot) { return ia->curr_fp_reg[slot]; }
inline const op_desc &ireg_op(const inst_attr *ia, int reg) { return ia->curr_int_reg[reg]; }
inline const op_desc &freg_op(const inst_attr *ia, int slot) { return ia->curr_fp_reg[slot]; }

packed_status get_status(const reg_status &status, int i);
// Inline, for `value` is mostly known where it is called.
inline void set_status(reg_status &status, int i, packed_status value) {
    const uint32_t bit = 1u << i;
    uint32_t *const masks = &status.U;
#pragma GCC unroll N_STATUS_MASKS
    for (int k = 0; k < N_STATUS_MASKS; ++k) masks[k] = value >> k & 1 ? masks[k] | bit : masks[k] & ~bit;
}
inline void set_masks(uint32_t &mask, int i, bool on) { mask = on ? mask | 1u << i : mask & ~(1u << i); }
inline bool is_set(uint32_t mask, int i) { return mask >> i & 1; }

// The register gets a record; marks of its former one go, U stays.
constexpr packed_status PS_HELD = PS_U | PS_IN_USE | PS_HOT | PS_VALID;
void vacate_ireg(inst_attr *ia, int reg);
void vacate_freg(inst_attr *ia, int slot);
void make_work_ireg(inst_attr *ia, int reg);

inline uint32_t with_values(const reg_status &s) { return s.in_use & s.valid; }
inline bool has_value(const reg_status &s, int i) { return is_set(with_values(s), i); }

// ---- Searches: the register, or -1
int _query_int_oprnd(const inst_attr *ia, const op_desc &op, bool valid_only);
int _query_fp_oprnd(const inst_attr *ia, const op_desc &op, bool valid_only);
int query_saved_int_oprnd(const reg_info *state, const op_desc &op);
int _freg_num(const inst_attr *ia, int slot);                      // the live position that uses the slot
int _invalidate_iregs(inst_attr *ia, int reg, const op_desc &op);  // drops all others that hold it
int _invalidate_fregs(inst_attr *ia, int slot, const op_desc &op);

// ---- Loads
void _load_int_oprnd(inst_attr *ia, int reg, const op_desc &op);
void _load_fp_oprnd(inst_attr *ia, int position, const op_desc &op);

// ---- Free registers and victims
int _search_free_ireg(inst_attr *ia, uint32_t reg_bit, const op_desc *op);  // -1: none
uint32_t wished_registers(const op_desc &op);                               // those that it should lie in
int _alloc_free_ireg(inst_attr *ia, uint32_t reg_bit, uint32_t non_escape_regs, const op_desc *op,
                     bool prefer_initial_reg);
int _spillout_candidate_ireg(inst_attr *ia, uint32_t reg_bit);
void _spillout_ireg(inst_attr *ia, int reg, bool force_spill);  // to its home; the record stays
int _swap_assoc_value_iregs(inst_attr *ia, int reg, uint32_t reg_bit);
void _move_ireg_assoc(inst_attr *ia, int dst, int src);
void swap_ireg_assoc(inst_attr *ia, int a, int b);

// ---- x87 window
void check_fp_window(const inst_attr *ia);
int _alloc_free_freg(inst_attr *ia);
void _spillout_freg(inst_attr *ia, int slot, bool force_spill);
void spillout_hw_fp_stack_bottom(inst_attr *ia);
void _swap_fregs(inst_attr *ia, int a, int b);

// ---- Operand stacks
void push_int_entry(inst_attr *ia, const op_desc &op);  // when it lies at or above the top
void push_fp_entry(inst_attr *ia, const op_desc &op);
void pop_int_entry(inst_attr *ia);
void pop_fp_entry(inst_attr *ia);
void clear_fp_stack(inst_attr *ia);  // records that released entries left behind

bool is_in_try_region(const inst_attr *ia);  // the current block

// ---- Edges: from the current state to the one in which a block starts. edges.cpp
void gen_change_registers_for_block(inst_attr *ia, int bb);
bool is_ready_for_block(const inst_attr *ia, int bb);  // no code is needed

// Letters of the traces.
inline char letter(char c) { return c ? c : '-'; }
#define OP_LETTERS(op) letter((op).kind), letter((op).type), (op).value
