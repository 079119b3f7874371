// Sources and results of a code sequence, in encoder registers: a thin layer over regs/regs.h and
// sequences/operands.h.
//
// A sequence takes all its sources, emits, releases them and binds the result. What it has taken stays put
// until then. Nothing may be taken between an instruction that sets the flags and the one that reads them.
#pragma once

#include "regs/regs.h"
#include "x86/emit.h"
#include "sequences/operands.h"

constexpr uint32_t BYTE_REGS = RM_EAX | RM_EDX | RM_ECX | RM_EBX;  // whose low bytes have names

// ---- Registers
// The operand's value, not to be changed.
int read_operand(inst_attr *ia, const op_desc &op, uint32_t regs = ANY_REG);
// The same for an operand whose load may be folded into this operation.
int read_source(inst_attr *ia, const op_desc &op, cattr **slot, uint32_t regs = ANY_REG);
// A copy of the value, to be changed. It lies in the register of `result` when that is free for it.
int copy_operand(inst_attr *ia, const op_desc &op, const op_desc &result, uint32_t regs = ANY_REG);
// The same, but no copy where nobody needs the old value: the operand is the result, or dies here.
int change_operand(inst_attr *ia, const op_desc &op, const op_desc &result, uint32_t regs = ANY_REG);
// The same for an operand whose load may be folded into this operation.
int change_source(inst_attr *ia, const op_desc &op, const op_desc &result, cattr **slot,
                  uint32_t regs = ANY_REG);
int new_register(inst_attr *ia, uint32_t regs = ANY_REG);
// For a result that is computed beside its sources, which are held: the register of `result` when that is
// free for it.
int result_register(inst_attr *ia, const op_desc &result, uint32_t regs = ANY_REG);
int load_constant(inst_attr *ia, int32_t value, uint32_t regs = ANY_REG);
// A cached local stays cached, scratch is free again. Does nothing the second time: two sources may share a
// register.
void release(inst_attr *ia, int reg);
// The same for a register that was taken while those of `held` were hot: whoever holds it already keeps it.
void release_taken(inst_attr *ia, int reg, uint32_t held);
void discard(inst_attr *ia, int reg);  // the same for a register that was changed: it caches nothing
// The register holds the result from now on. A vacant one: nobody wants it.
void bind_result(inst_attr *ia, const op_desc &result, int reg);
void end_last_use(inst_attr *ia, const op_desc &source, const op_desc &result);

// ---- A source that an instruction takes as it is.
struct Source {
    enum Form : uint8_t { CONSTANT, REGISTER, MEMORY } form;
    uint32_t held;  // registers that were hot before it was taken
    int32_t value;  // the constant, or the register
    memop memory;   // slot of a local, or a load that is folded into this operation
};
// A local stays in its slot when it has no register and nobody reads it soon.
Source take_source(inst_attr *ia, const op_desc &op, cattr **slot);
Source take_in_register(inst_attr *ia, const op_desc &op, cattr **slot);
void move_to_register(inst_attr *ia, Source *source);
void release_source(inst_attr *ia, Source *source, int keep = NO_REG);

void emit_alu(inst_attr *ia, int alu_op, int reg, Source *source);  // reg op= source; compare too
