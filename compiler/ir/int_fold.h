// Integer operators on constants, as IOP1 and IOP2 compute them.
#pragma once

#include <type_traits>

#include "ir/opcodes.h"

// What ints and longs compute alike. False: another operator.
template <typename Int>
bool fold_plain_op2(int op, Int a, Int b, Int *result) {
    const std::make_unsigned_t<Int> ua = a, ub = b;
    switch (op) {
        case OP_ADD:
            return *result = ua + ub, true;
        case OP_SUB:
            return *result = ua - ub, true;
        case OP_MUL:
            return *result = ua * ub, true;
        case OP_AND:
            return *result = a & b, true;
        case OP_OR:
            return *result = a | b, true;
        case OP_XOR:
            return *result = a ^ b, true;
        case OP_MAX:
            return *result = a > b ? a : b, true;
        case OP_MIN:
            return *result = a < b ? a : b, true;
        default:
            return false;
    }
}

// False: not computed, because the operation raises an exception or has another meaning.
inline bool fold_iop2_iconst(int op, int32_t a, int32_t b, int32_t *result) {
    switch (op) {
        case OP_DIV:
        case OP_REM:
            if (b == 0 || (a == INT32_MIN && b == -1)) return false;
            return *result = op == OP_DIV ? a / b : a % b, true;
        case OP_SHL:
            return *result = static_cast<uint32_t>(a) << (b & 31), true;
        case OP_SHR:
            return *result = a >> (b & 31), true;
        case OP_USHR:
            return *result = static_cast<uint32_t>(a) >> (b & 31), true;
        default:
            return fold_plain_op2(op, a, b, result);
    }
}

inline bool fold_iop1_iconst(int op, int32_t a, int32_t *result) {
    switch (op) {
        case OP_NEG:
            return *result = 0u - a, true;
        case OP_I2B:
            return *result = static_cast<int8_t>(a), true;
        case OP_I2C:
            return *result = static_cast<uint16_t>(a), true;
        case OP_I2S:
            return *result = static_cast<int16_t>(a), true;
        case OP_ABS:
            return *result = a < 0 ? 0u - a : a, true;
        case OP_NOT:
        case OP_BOOLNOT:
            return *result = a == 0, true;
        case OP_I2Z:
            return *result = a != 0, true;
        default:
            return false;
    }
}
