// Floating-point values of the code sequences.
//
// A value is computed on top of the x87 stack and leaves it for its destination. The unit always computes
// with the 53 bits of a double. So that each place holds exactly a value of its type, what may have more bits
// than that - a computed float, a converted int or long - is rounded through memory on its way into a
// register. Doubles that may be beyond the range of their type are marked, QF2_WITHIN_RANGE.
#pragma once

#include "ir/codegen.h"

// Pushes a copy of the value, or takes over the top when the operand dies there. The sequence pops the hot
// top, then releases it with `_free_fp_reg`.
int get_fp_src_oprnd(inst_attr *ia, const op_desc &op, cattr **slot);
int get_loaded_fp_oprnd(inst_attr *ia, const op_desc &op);  // the same where no load is folded
// Both operands of an operation, the second one on top.
struct FpPair {
    int below, top;
};
FpPair get_fp_src_oprnds(inst_attr *ia, const op_desc &below, const op_desc &top, cattr **slot);

// Pops the hot top into `dst`, which may be vacant or an argument of a call. `is_exact`: it has no more bits
// than the type of `dst`, as a value that was loaded. Sources that die here are better ended before.
void gen_set_fp_result(inst_attr *ia, const op_desc &dst, int top, bool is_exact);

// Brings the hot top, a computed double, into the range of its type: beyond it is infinity, below it 0.
void gen_keep_in_range(inst_attr *ia, int top);

// Where on the stack a value lies that nobody needs behind this operation, -1: nowhere.
int dying_fp_oprnd(const inst_attr *ia, const op_desc &op);
bool is_fp_top_oprnd(const inst_attr *ia, const op_desc &op);

// ---- Copies of floats past the x87 unit: fp_copies.cpp. False, and no code, where they don't suit.
// A value that lies in memory or is a constant goes to memory, or becomes an argument.
bool gen_copy_fp_value(inst_attr *ia, const op_desc &value, const memop &to, cattr **slot);
bool gen_copy_fp_argument(inst_attr *ia, const op_desc &dst, const op_desc &value, cattr **slot);
// A loaded value that is only copied once more goes to the local's place in the frame.
bool gen_load_fp_into_frame(inst_attr *ia, const op_desc &dst, const memop &m, cattr **slot);

// Scratch memory in the frame, `size` bytes; gives its displacement from esp. Free again behind the sequence.
int reserve_fp_spill(inst_attr *ia, int size);
