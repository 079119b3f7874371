/*
 * Turns literals into numbers and numbers back into literals. constant_of reads an operand,
 * following imm32 to memory where the number does not stand in the record. become_constant asks
 * literal_for for a place, which is the operand, imm32 or one of the two constant tables, and then
 * rewrites the operation. The two directions must agree: what literal_for writes, constant_of
 * reads back.
 */
#include "quads/simplify/constants.h"

#include <cmath>
#include <cstring>

#include "ir/effects.h"
#include "quads/operations.h"

template <typename T>
static T read_at(int32_t address) {
    T value;
    // Copied bytewise because the address need not be aligned for T: a double entered after a
    // single float starts at word 1 of the new table.
    std::memcpy(&value, reinterpret_cast<const void *>(address), sizeof value);
    return value;
}

Constant constant_of(const Literal &literal) {
    const MemClass memclass = Get_memclass(literal.u);
    const QuadType type = Get_type(literal.u);
    if (!is_literal(memclass)) return {};
    if (memclass <= MC_NEG_LITERAL) {
        const int value = memclass == MC_POS_LITERAL ? literal.u.d.data : -literal.u.d.data;
        if (!is_fp_type(type)) return {Constant::INTEGER, value, 0};
        return {type == QTYPE_FLOAT ? Constant::FLOAT : Constant::DOUBLE, 0, static_cast<double>(value)};
    }
    switch (type) {
        case QTYPE_INT:
            return {Constant::INTEGER, literal.imm32, 0};
        case QTYPE_LONG:
            return {Constant::INTEGER, read_at<int64_t>(literal.imm32), 0};
        case QTYPE_FLOAT:
            return {Constant::FLOAT, 0, read_at<float>(literal.imm32)};
        case QTYPE_DOUBLE:
            return {Constant::DOUBLE, 0, read_at<double>(literal.imm32)};
        default:
            return {};  // a string, a class
    }
}

// Where the value's words will be found when code is generated; the memory class is 0 when nowhere.
static Literal place_words(methodinformation *minfo, QuadType type, int tag, const void *value) {
    Literal literal{};
    if (!minfo->pool_constants) create_const_table(minfo);
    const uint32_t *words = search_const_table(minfo->pool_constants, tag, value);
    // Must come before the new table is asked: the class tells which table holds the words, and a
    // null here is what marks a new one.
    set_unit(literal.u, words ? MC_IdxLITERAL : MC_IMM_LITERAL, type, UINT16_MAX);
    if (!words) words = enter_const_table(minfo, minfo->new_constants, tag, value);
    literal.imm32 = reinterpret_cast<intptr_t>(words);
    return literal;
}

// Small numbers stand in the operand; imm32 repeats them as the front end writes them, for the traces.
static Literal small_number(QuadType type, int value) {
    Literal literal{};
    set_unit(literal.u, value < 0 ? MC_NEG_LITERAL : MC_POS_LITERAL, type, value < 0 ? -value : value);
    // The int -5 is MC_NEG_LITERAL with 5 and imm32 -5, the float 2 is MC_POS_LITERAL with 2 and
    // imm32 -2. constant_of ignores imm32 for both.
    literal.imm32 = type == QTYPE_INT ? value : -value;
    return literal;
}

// -0.0 equals 0 but would lose its sign in small_number, which takes an int.
static bool is_zero(double value) { return value == 0 && !std::signbit(value); }
static bool is_small(int64_t value) { return -UINT16_MAX <= value && value <= UINT16_MAX; }

static Literal literal_for(methodinformation *minfo, QuadType type, const Constant &value) {
    const float single = value.real;
    switch (type) {
        case QTYPE_INT: {
            if (is_small(value.integer)) return small_number(QTYPE_INT, value.integer);
            Literal literal{};
            // A number such as 70000 stands in imm32 itself. The class is also that of a pool
            // address, so it is the type that keeps constant_of from reading memory there.
            set_unit(literal.u, MC_IdxLITERAL, QTYPE_INT, UINT16_MAX);
            literal.imm32 = value.integer;
            return literal;
        }
        case QTYPE_LONG:
            // A small long is typed as an int; from 65536 on it needs a table.
            if (is_small(value.integer)) return small_number(QTYPE_INT, value.integer);
            return place_words(minfo, type, CONSTANT_Long, &value.integer);
        case QTYPE_FLOAT:
            if (single == 1 || single == 2 || is_zero(single)) return small_number(type, single);
            return place_words(minfo, type, CONSTANT_Float, &single);
        case QTYPE_DOUBLE:
            if (value.real == 1 || is_zero(value.real)) return small_number(type, value.real);
            return place_words(minfo, type, CONSTANT_Double, &value.real);
        default:
            return {};
    }
}

bool become_constant(methodinformation *minfo, cattr *c, const Constant &value) {
    const QuadType type = GET_TYPE_DEST(c);
    const Literal literal = literal_for(minfo, type, value);
    if (Get_memclass(literal.u) == MC_NOT_USE) return false;
    // Kept by value, since the record is rewritten before the destination is put back.
    const dunit destination = *dest_cattr(c);
    become(c, type_opcodes[type].constant, 1);
    *dest_cattr(c) = destination;
    src1_cattr(c)->u = literal.u;
    clear_unit(src2_cattr(c)->u);
    Set_IMM32(c, literal.imm32);
    return true;
}
