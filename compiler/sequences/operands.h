// Operands of the code sequences: from the quadruple form to registers and memory.
#pragma once

#include "ir/codegen.h"

// A value of two words. `high` vacant: an int that is widened by its sign; in a destination: not wanted.
struct op_pair {
    op_desc low, high;
};

// ---- From the quadruple form. A literal becomes a constant, an argument of a call an operand-stack entry.
op_desc set_operand_int(const cattr *c, const dunit *operand);  // also the low word of a long
op_pair set_operand_long(const cattr *c, const dunit *operand);
op_desc set_operand_fp(const cattr *c, const dunit *operand);
// All sources of an operation with a list, a long as two; the rest vacant. Gives their number.
int set_operand_list(const cattr *c, op_desc *operands, int room);
inline op_desc int_constant(int32_t value) { return {OP_KIND_CONST, OP_TYPE_INT, 0, value, nullptr}; }

// ---- The last use
inline bool is_lastuse_oprnd(const op_desc &op) {
    return is_op_local(op) && op.origin && Get_lastuse_tag(tag_dunit(op.origin));
}
// Drops the register of a local that is dead from here on; it is not stored.
void invalidate_lastuse_oprnd(inst_attr *ia, const op_desc &op);
inline void invalidate_lastuse_oprnd(inst_attr *ia, const op_pair &op) {
    invalidate_lastuse_oprnd(ia, op.low);
    invalidate_lastuse_oprnd(ia, op.high);
}

// ---- Memory operands: memory_operands.cpp
//
// A local that is in no register may be used where it lies, and a load may be folded into the one operation
// that uses its value. Both ends ask; they agree on what can_fold_load (ir/cattr.h) allows.

// The operation that loads `op` when it is folded into the one at `slot`, else null.
cattr **memop_is_used(inst_attr *ia, const op_desc &op, cattr **slot);
// Whether the result of the load at `slot` is folded into a later operation, so that it emits nothing.
bool memop_will_be_used(inst_attr *ia, const op_desc &dst, cattr **slot);
// When a copy of a floating-point value is folded: what it copies, and in `slot` its place. Else vacant.
op_desc folded_copy(inst_attr *ia, const op_desc &op, cattr **&slot);
const void *fp_constant(const op_desc &op);  // where the value of a floating-point constant lies
// Describes `op`; true when its load is folded: the address registers are hot then, until the release.
bool memop_from_operand(inst_attr *ia, memop *m, const op_desc &op, cattr **slot);
// Brings the displacement of a local up to date with esp. Right before the instruction that uses it.
void memop_local_offset(inst_attr *ia, memop *m);
// Loads the value into a hot register of the set, a long with `both_words` into two, and releases the
// address. Of a folded load the register is the sequence's own.
int memop_to_registers(inst_attr *ia, memop *m, uint32_t regs, bool both_words = false);
// Ends the hold on the address registers but those of `keep`, and the last use of what they were made from.
void memop_release(inst_attr *ia, memop *m, uint32_t keep = 0);
