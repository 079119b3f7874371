// Neighbours that one machine sequence does together.
//
// The last of them finds the others by looking back, and these find it by looking ahead: they make no code.
#pragma once

#include "sequences/operands.h"

// An operation on ints whose work a later one does.
bool is_done_later(const inst_attr *ia, cattr **slot);

// Emits the operation with what it finishes: x * 3 + 1, x << 2 + y, x << 5 | x >>> 27. False, and no code,
// for others.
bool gen_joined_op2(inst_attr *ia, const op_desc &dst, cattr **slot);

// For a compare of an int with 0: sets the flags by the bits that were computed for it. False, and no code,
// for others.
bool gen_test_of_bits(inst_attr *ia, cattr **slot);

// For the same compare: whether the operation before it has set the flags by its result already. Less is then
// the sign, not JMP_LT.
bool has_flags_of_operand(const inst_attr *ia, cattr **slot);

// The destination of an operation on longs. When it is an int, or the result only becomes one, nobody needs
// the high word.
op_pair wanted_words(const inst_attr *ia, cattr **slot);

// Whether the result only goes into an array whose elements are no wider than what the operation leaves of
// it.
bool is_narrowed_by_store(const inst_attr *ia, cattr **slot);
// Whether a float only goes to memory, which rounds it.
bool is_rounded_by_store(const inst_attr *ia, cattr **slot);
// Whether a loaded float or double only goes to another place in memory.
bool is_only_copied(const inst_attr *ia, cattr **slot);
// Whether one of the next two operations wants the result.
bool is_read_soon(const inst_attr *ia, cattr **slot);
