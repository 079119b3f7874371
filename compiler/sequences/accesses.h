// Loads and stores of values in the heap: elements of arrays, fields, statics.
//
// An access is described by a memory operand (`memop`); its address registers are hot from then on. The
// builders also serve operations that take the value from memory themselves.
#pragma once

#include "sequences/operands.h"

// ---- Builders
// Element of an array, or what lies at an element's address (OPC_EALOAD, OPC_EASTORE). `form` says how wide
// it is and how it is widened.
struct ElementForm {
    uint8_t size;
    bool is_signed;
    bool by_address;  // `array` is the address of an element, `index` the distance to the one meant
    int offset = 0;   // to be added to the index
};
ElementForm form_of_element(const cattr *c);  // of a load
memop element_memop(inst_attr *ia, const op_desc &array, const op_desc &index, ElementForm form);
memop length_memop(inst_attr *ia, const op_desc &array);
// The word `offset` bytes behind the start of what `object` refers to.
memop word_memop(inst_attr *ia, const op_desc &object, int offset);
memop method_memop(inst_attr *ia, const op_desc &table,
                   const op_desc &index);  // method block in a method table
memop address_memop(uint32_t address);     // a word that never changes
memop long_memop(int address);             // a long in a field whose address the register holds
// Whether the access to a resolved field tests its object first, for it would not fault on null. That changes
// the flags.
bool tests_object(const cattr *c);
memop checked_field_memop(inst_attr *ia, const op_desc &object, const cattr *c);
memop static_memop(const fieldblock *fb);
const fieldblock *field_of(const cattr *c);  // of a resolved access

// ---- Accesses. They release the address registers, and end the last use of what those were made from.
// `slot`: the place of the operation, which may do more than to load or store: see what its neighbours want.
void gen_load_value(inst_attr *ia, const op_pair &dst, const memop &m, cattr **slot = nullptr);
void gen_store_value(inst_attr *ia, const op_pair &value, const memop &m, cattr **slot = nullptr);
// What volatile fields want: both words of a long go at once.
void gen_load_long_at_once(inst_attr *ia, const op_pair &dst, const memop &m);
void gen_store_long_at_once(inst_attr *ia, const op_pair &value, const memop &m);
// What follows a store to a volatile field: other processors see it before the thread reads on.
void gen_fence(inst_attr *ia);
// Word `i` of a value, the lower one first.
void gen_store_register(inst_attr *ia, const memop &m, int i, int reg);
void gen_store_constant(inst_attr *ia, const memop &m, int i, int32_t value);

// The object is the constant null: raises NullPointerException and answers true.
bool throws_on_null(inst_attr *ia, const op_desc &object);
