// What is known where an operation begins: of the locals, and of the words on the operand stack.
#pragma once

#include "ir/method.h"
#include "slots/slots.h"
#include "values/ranges.h"

// What a reference belongs to: it counts only when it is the same on all ways.
struct value_class {
    array_name array;
    const ClassClass *at_most;  // it is of this class or one below; null: of any
    bool is_exact;              // it was made here, as one of this class

    bool operator==(const value_class &other) const = default;
};

struct known_value {
    int_range range;  // of an int, or of the length of an array or string
    bool not_null = false;
    int16_t length_of = -1;             // of an int: the local whose array or string is so long
    const value_class *type = nullptr;  // null: anything

    bool operator==(const known_value &other) const = default;
};
known_value common_value(const known_value &a, const known_value &b);

// A word on the operand stack. While it names a local, it is that local's present value plus `offset`.
struct stack_word {
    known_value value;
    int local = -1;
    int offset = 0;

    bool is_local() const { return local >= 0 && offset == 0; }
};

// The elements [index + low] to [index + high] of an array exist; both are locals. Where it may be negative,
// index + low, which is the same as index + high then, is below the length.
struct checked_elements {
    uint16_t array, index;
    int8_t low, high;
    bool may_be_negative;

    bool is_same_pair(const checked_elements &other) const {
        return array == other.array && index == other.index;
    }
};

struct known_facts {
    known_value *locals;
    bool has_lengths;  // some local may hold one
    int n_checked;
    checked_elements checked[16];
    int n_words;  // where a block begins: what other blocks have left on top of the operand stack
    stack_word *words;
};

enum Profit { PROFIT_NO_NULLCHECK = 1, PROFIT_NO_BOUNDSCHECK = 2, PROFIT_RANGES = 4, PROFIT_CLASSES = 8 };

// One block after the other passes through a walk, and each of its operations changes what is known.
struct value_walk {
    const methodinformation *minfo;
    unsigned profits;  // PROFIT_: what operations may gain on the way
    const bbattribute *bb;
    known_facts now;
    stack_word *stack;  // the words on top, as far as they are known
    int depth;

    void begin_block(const bbattribute *block, known_facts &facts, bool for_good);  // `facts` go
    void run(cattr *c);

    stack_word top(int words_above = 0) const {
        return depth > words_above ? stack[depth - 1 - words_above] : stack_word{};
    }
    // More may have become known of a local since it was loaded.
    known_value value_of(const stack_word &word) const {
        return word.is_local() ? now.locals[word.local] : word.value;
    }
};

// The index, of this range, has passed a comparison with the length.
void note_below_length(known_facts &facts, const stack_word &index, int_range range,
                       const stack_word &length);
bool is_below_length(const known_facts &facts, const stack_word &index, const stack_word &length);

int words_popped(const cattr *c);  // -1: not known

// What an AGETSTATIC loads each time: a final static keeps its array once the class is initialised, and an
// array its length. Null: something else.
const Object *constant_array(const cattr *load);

value_walk new_walk(const methodinformation *minfo);
known_facts new_facts(const methodinformation *minfo);
void copy_facts(const methodinformation *minfo, known_facts &to, const known_facts &from);

// ---- declared.cpp
// What the operation pushes, as far as names tell; null: anything.
const ClassClass *class_pushed(const value_walk &walk, const cattr *c);
int_range range_pushed(const cattr *c);  // of an int from a field or call
void enter_parameters(const methodinformation *minfo, known_facts &facts);
// A store of a reference into an array, which is about to take its operands.
void note_element_class(const value_walk &walk, cattr *store);

// ---- findings.cpp
void print_tested(const value_walk &walk, const cattr *c, const stack_word &reference);
void print_element(const value_walk &walk, const cattr *c, int words_above, bool exists);
void print_ranges(const value_walk &walk, const known_facts &in);  // of the block that the walk has passed
void print_decided(const value_walk &walk, const cattr *branch, bool taken);
void print_fitting(const value_walk &walk, const cattr *conversion, const int_range &range);
void print_constant(const value_walk &walk, const cattr *load, int32_t value);
