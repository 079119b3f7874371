// The operands of each operation in the quadruple form, as places on the operand stacks that they replace.
#pragma once

#include "ir/cattr.h"

// An int slot, seen from the top before the operation (E0 the top, E1 below it) or after it (R0 the top); the
// same for floating-point slots (X0, X1; Y0). A long is named by its lower slot.
// clang-format off
enum Place : uint8_t {
    NOWHERE,
    E0, E1, E2, E3, E4, E5,
    R0, R1,
    X0, X1,
    Y0,
    OWN,        // the method's local `index`
    OWN_FP,     // the same; these locals never move
    OWN2,       // the local `index2`, which never moves
    KEPT,       // the int slot that the operand names already
    KEPT_FP,    // the same, floating-point
    ARGUMENT,   // the argument that the operand names already
    LITERAL,    // a small number that the operand holds already
    RETURNED,
};
// clang-format on

struct OperandRule {
    QuadType type;
    Place place;
};

struct QuadRule {
    uint8_t opcode;
    OperandRule destination;
    OperandRule sources[4];
};

const QuadRule *quad_rule(int opcode);  // null: the operation has a rule of its own in generate.cpp, or none

// What an operation that dereferences goes through.
inline const dunit *reference_of(const cattr *c) {
    return Get_UD_MULTIPLEOPRND(c) ? &c->quadruple.source.list->source : src1_cattr(c);
}
