// Copies between locals, as passes over quadruples write them.
#pragma once

#include "ir/effects.h"

inline dunit local_operand(int local, QuadType type) {
    dunit operand{};
    set_unit(operand.u, MC_LOCAL, type, local);
    return operand;
}

// Makes a copy of any operation.
inline void make_copy(cattr *c, const dunit &to, const dunit &from, QuadType type) {
    c->attr = type_opcodes[type].move;
    c->op1 = c->op2 = c->index32 = 0;
    c->resolved = nullptr;
    c->quadruple = {};
    c->quadruple.quad_flags = RAISES_NOTHING | 1;
    *dest_cattr(c) = to;
    *src1_cattr(c) = from;
}
