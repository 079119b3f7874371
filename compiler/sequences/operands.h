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

// ---- Memory operands
//
// A local that is in no register may be used where it lies, and the load of a field, static or element may be
// folded into the one operation that uses it.

// The operation that loads `op` when it is folded into the one at `slot`, else null.
cattr **memop_is_used(inst_attr *ia, const op_desc &op, cattr **slot);
// Whether the result of the load at `slot` is folded into a later operation, so that it emits nothing.
bool memop_will_be_used(inst_attr *ia, const op_desc &dst, cattr **slot);
// Describes `op`; true when its load is folded, whose address registers come from the sets and are hot then.
bool memop_from_operand(inst_attr *ia, memop *m, const op_desc &op, cattr **slot, uint32_t reg_bit = ANY_REG,
                        uint32_t non_escape_regs = 0, uint32_t reg_bit2 = ANY_REG,
                        uint32_t non_escape_regs2 = 0);
// Brings the displacement of a local up to date with esp. Right before the instruction that uses it.
void memop_local_offset(inst_attr *ia, memop *m);
// Loads the value into a hot register of `reg_bit` (a long's high word into one of `reg_bit2`) and gives it;
// releases the address registers but those of `keep`.
int memop_to_registers(inst_attr *ia, memop *m, uint32_t reg_bit, uint32_t reg_bit2 = ANY_REG,
                       uint32_t keep = 0);
void memop_release(inst_attr *ia, uint32_t keep, memop *m);  // ends the hold on the address registers
void memop_invalidate_sources(inst_attr *ia, const op_desc &op1, const op_desc &op2, memop *m);
