// Constants of the quadruple form: what a literal is worth, and how a computed value becomes one.
//
// A float, long or double that does not fit into an operand lies in memory, and the record's imm32 is its
// address. Each compile keeps two tables of such constants: those of the constant pools, whose slots last,
// and those that folding has made, which lie in the work pool until code generation copies them.
#pragma once

#include "ir/method.h"

// A literal operand with the word that it may need.
struct Literal {
    unit u;
    int32_t imm32;
};

struct Constant {
    enum Kind : uint8_t { UNKNOWN, INTEGER, FLOAT, DOUBLE } kind;  // INTEGER: an int, a long or null
    int64_t integer;
    double real;  // of both kinds
};
Constant constant_of(const Literal &literal);
inline Constant constant_source(const cattr *c, const dunit *source) {
    return constant_of({source->u, Get_IMM32(c)});
}

// The operation becomes one that gives its destination this value. False, and nothing changed: the value has
// no place.
bool become_constant(methodinformation *minfo, cattr *c, const Constant &value);

// ---- constant_table.cpp. Tags are those of the constant pool.
void create_const_table(methodinformation *minfo);  // when the first constant asks for its place
const uint32_t *search_const_table(const const_table *table, int tag, const void *value);  // null: not there
void print_new_constants(const methodinformation *minfo);  // where they lie, to the IL channel
const uint32_t *enter_const_table(methodinformation *minfo, const_table *table, int tag, const void *value);
