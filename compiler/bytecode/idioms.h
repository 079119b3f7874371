// Idioms of the bytecode that become one operation.
//
//   idioms.cpp             the pass over the linked blocks, and what its parts share
//   math_calls.cpp         calls of java/lang/Math, found while operations are made
//   selects.cpp            two ways to one value: maximum, minimum, absolute value, negation, select
//   or_chains.cpp          a || b || c
//   constant_switches.cpp  switches that only choose a constant
//
// The pass comes before loops and order are made, so it need not keep them right: it gives a block new
// successors, and blocks that lose their last predecessor are unreachable from then on.
#pragma once

#include <initializer_list>

#include "bytecode/front_end.h"

// The operation that computes what a static method of java/lang/Math returns; `opcode` OTHERS: none does.
struct math_operation {
    Opcode opcode;
    SubOp subop;
};
math_operation find_math_operation(const member_names &method);

// Needs the links between blocks. Leaves them linked, some unreachable, `nlocals` and `maxstack` raised.
void replace_idioms(methodinformation *minfo);

// ---- One idiom at the end of a block each. False: the block ends otherwise, and nothing has changed.
bool convert_diamond(methodinformation *minfo, bbattribute *top);
bool short_circuit_or(methodinformation *minfo, bbattribute *top);
// `scratch` is a local that nobody else uses.
bool convert_switch_to_table(methodinformation *minfo, bbattribute *bb, int scratch);

// Where the block leads if it only jumps, else the block: source compilers lead jumps to a goto past it, but
// not what falls into it, nor a switch.
int past_goto(const methodinformation *minfo, int bb);

// ---- Edits
cattr *new_operation(methodinformation *minfo, Opcode opcode, int index = 0);
cattr *new_int_constant(methodinformation *minfo, int32_t value);
// The block keeps its first operations, `kept` of them, and goes on with `tail`.
void replace_tail(methodinformation *minfo, bbattribute *bb, int kept, std::initializer_list<cattr *> tail);
// A block without predecessors loses its operations and successors, and so on behind it.
void lead_to(methodinformation *minfo, bbattribute *bb, std::initializer_list<int32_t> successors);
