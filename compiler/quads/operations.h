// Operations, as passes over quadruples write them.
#pragma once

#include "graph/graph.h"
#include "ir/effects.h"
#include "trace/assert.h"

inline dunit local_operand(int local, QuadType type) {
    dunit operand{};
    set_unit(operand.u, MC_LOCAL, type, local);
    return operand;
}

inline dunit new_local(methodinformation *minfo, QuadType type) {
    const int local = minfo->nlocals;
    minfo->nlocals += 1 + IS_2WORD(type);
    return local_operand(local, type);
}

// Makes any record another operation, which raises nothing. The caller writes its operands; what the record
// says of its place stays.
inline void become(cattr *c, uint32_t attr, int n_sources) {
    c->attr = attr;
    c->op1 = c->op2 = c->index32 = 0;
    c->resolved = nullptr;
    c->quadruple = {};
    c->quadruple.quad_flags = RAISES_NOTHING | n_sources;
}

inline void make_copy(cattr *c, const dunit &to, const dunit &from, QuadType type) {
    become(c, type_opcodes[type].move, 1);
    *dest_cattr(c) = to;
    *src1_cattr(c) = from;
}

// The index by which an operation reaches an element, or null.
inline dunit *element_index(cattr *c) {
    if (!does(c, P_INDEXES) || Get_OPC(c) == OPC_EADDR) return nullptr;
    return Get_UD_MULTIPLEOPRND(c) ? src_srcs(srcs_cattr(c)->next) : src2_cattr(c);
}

// ---- New operations. Each `read` adds a source.

// Comes from no instruction, writes nothing yet, and finds the stack as its neighbour does.
inline cattr *new_operation(methodinformation *minfo, const cattr *neighbour, uint32_t attr) {
    cattr *c = *new_operations(minfo, 1);
    become(c, attr, 0);
    c->int_stack_top_in = c->int_stack_top_out = neighbour->int_stack_top_in;
    c->fp_stack_top_in = c->fp_stack_top_out = neighbour->fp_stack_top_in;
    clear_unit(dest_cattr(c)->u);
    return c;
}

inline dunit *next_source(cattr *c) {
    const int n = Get_UD_FORM(c);
    Set_UD_FORM(c, n + 1);
    return n == 0 ? src1_cattr(c) : src2_cattr(c);
}
inline void read_local(cattr *c, int local, QuadType type = QTYPE_INT) {
    *next_source(c) = local_operand(local, type);
}
inline void read_int(cattr *c, int64_t value) {
    jit_assert(value == static_cast<int32_t>(value));
    set_int_literal(c, next_source(c), value);
}
inline void write_local(cattr *c, int local, QuadType type = QTYPE_INT) {
    *dest_cattr(c) = local_operand(local, type);
}
