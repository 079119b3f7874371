// What an operation does besides its result: the questions that every pass asks before it moves, joins or
// drops one. The answers come from ir/opcodes.def and, where the opcode alone cannot say, from the record.
#pragma once

#include "ir/cattr.h"

enum Memory : uint8_t { MEMORY_FIELDS = 1, MEMORY_STATICS = 2, MEMORY_ELEMENTS = 4, MEMORY_ALL = 7 };

// Sets of Memory. What may run an initialiser, take a lock or load a class changes all; so does an access to
// a volatile field.
int memory_read(const cattr *c);
int memory_changed(const cattr *c);  // whose values may differ afterwards

// Quadruple form.
bool may_raise(const cattr *c);
// Such as a fresh operation has them, for `quad_flags`.
Raises raises_of(const cattr *c);
// The machine code calls out.
bool Is_call_cattr(const cattr *c);
// The same, and registers do not survive it.
bool loses_registers(const cattr *c);

// Quadruple form: whether the machine code of `c` takes `literal` where it now reads the local `source`, one
// of its own operands.
bool takes_literal(const cattr *c, const dunit *source, const dunit *literal);
// One instruction does `memory op= value` with this operator of ints.
bool works_in_memory(int subop);

// The opcodes for a value of a type; OPC_OTHERS where there is none.
struct TypeOpcodes {
    Opcode move, getfield, putfield, getstatic, putstatic, constant, element_load;
};
extern const TypeOpcodes type_opcodes[8];  // by QuadType
