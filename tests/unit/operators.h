// What the arithmetic operations compute, for evaluators of both forms.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "ir/opcodes.h"
#include "trace/assert.h"

// False: division by zero.
template <typename T>
bool binary_operator(int op, T a, T b, T *result) {
    if constexpr (std::is_integral_v<T>) {
        constexpr int COUNT = sizeof(T) * 8 - 1;  // of a shift's count the low bits matter
        using Unsigned = std::make_unsigned_t<T>;
        switch (op) {
            case OP_AND:
                return *result = a & b, true;
            case OP_OR:
                return *result = a | b, true;
            case OP_XOR:
                return *result = a ^ b, true;
            case OP_SHL:
                return *result = a << (b & COUNT), true;
            case OP_SHR:
                return *result = a >> (b & COUNT), true;
            case OP_USHR:
                return *result = static_cast<Unsigned>(a) >> (b & COUNT), true;
            case OP_DIV:
                if (b == 0) return false;
                return *result = b == -1 ? -a : a / b, true;
            case OP_REM:
                if (b == 0) return false;
                return *result = b == -1 ? 0 : a % b, true;
            case OP_MAX:
                return *result = std::max(a, b), true;
            case OP_MIN:
                return *result = std::min(a, b), true;
        }
    } else {
        switch (op) {
            case OP_DIV:
                return *result = a / b, true;
            case OP_REM:
                return *result = std::fmod(a, b), true;
        }
    }
    switch (op) {
        case OP_ADD:
            return *result = a + b, true;
        case OP_SUB:
            return *result = a - b, true;
        case OP_MUL:
            return *result = a * b, true;
    }
    jit_assert(!"an operator that the evaluator knows");
}

template <typename T>
T unary_operator(int op, T a) {
    if (op == OP_NEG) return -a;
    if (op == OP_ABS) return a < 0 ? -a : a;
    if constexpr (std::is_same_v<T, int32_t>) {
        if (op == OP_I2B) return static_cast<int8_t>(a);
        if (op == OP_I2C) return static_cast<uint16_t>(a);
        if (op == OP_I2S) return static_cast<int16_t>(a);
        if (op == OP_NOT || op == OP_BOOLNOT) return a == 0;
    } else if constexpr (std::is_floating_point_v<T>) {
        if (op == OP_ROUND) return a;  // has the range of its type
    }
    jit_assert(!"an operator that the evaluator knows");
}

// To an int or long by Java's rules: NaN is 0, what is too large becomes the extreme.
template <typename To, typename From>
To to_integer(From a) {
    if (a != a) return 0;
    if (a >= -static_cast<From>(std::numeric_limits<To>::min())) return std::numeric_limits<To>::max();
    if (a <= static_cast<From>(std::numeric_limits<To>::min())) return std::numeric_limits<To>::min();
    return static_cast<To>(a);
}

// -1, 0, 1; `unordered` when one of them is no number.
template <typename T>
int compare_values(T a, T b, int unordered) {
    return a < b ? -1 : a > b ? 1 : a == b ? 0 : unordered;
}

template <typename T>
bool condition_holds(int kind, T a, T b) {
    switch (kind) {
        case JMP_EQ:
            return a == b;
        case JMP_NE:
            return a != b;
        case JMP_LT:
            return a < b;
        case JMP_LE:
            return a <= b;
        case JMP_GT:
            return a > b;
        case JMP_GE:
            return a >= b;
        case JMP_AB:
            if constexpr (std::is_integral_v<T>)
                return static_cast<std::make_unsigned_t<T>>(a) > static_cast<std::make_unsigned_t<T>>(b);
    }
    jit_assert(!"a condition that the evaluator knows");
}
