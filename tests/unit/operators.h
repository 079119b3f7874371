// What the arithmetic operations compute, for evaluators of both forms.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "ir/opcodes.h"
#include "machine/offsets.h"
#include "trace/assert.h"

// As the C library wants the x87 unit for some functions, and Java code does not.
template <typename Function>
double in_full_precision(Function function) {
    const uint16_t full = 0x037F, own = X87_CONTROL_WORD;
    asm volatile("fldcw %0" : : "m"(full));
    const double result = function();
    asm volatile("fldcw %0" : : "m"(own));
    return result;
}

// The C library answers 1 where Java has no number.
inline double power(double x, double y) {
    const bool is_number = !std::isnan(y) && !(std::isinf(y) && std::fabs(x) == 1);
    return is_number ? in_full_precision([&] { return std::pow(x, y); })
                     : std::numeric_limits<double>::quiet_NaN();
}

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
            case OP_POW:
                return *result = power(a, b), true;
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
    if (op == OP_ABS) return std::is_floating_point_v<T> ? std::abs(a) : a < 0 ? -a : a;
    if constexpr (std::is_same_v<T, int32_t>) {
        if (op == OP_I2B) return static_cast<int8_t>(a);
        if (op == OP_I2C) return static_cast<uint16_t>(a);
        if (op == OP_I2S) return static_cast<int16_t>(a);
        if (op == OP_I2UB) return static_cast<uint8_t>(a);
        if (op == OP_NOT || op == OP_BOOLNOT) return a == 0;
        if (op == OP_I2Z) return a != 0;
    } else if constexpr (std::is_floating_point_v<T>) {
        switch (op) {
            case OP_ROUND:
                return a;  // has the range of its type
            case OP_SQRT:
                return std::sqrt(a);
            case OP_RINT:
                return std::nearbyint(a);
            case OP_SIN:
                return std::sin(a);
            case OP_COS:
                return std::cos(a);
            case OP_TAN:
                return std::tan(a);
            case OP_EXP:
                return in_full_precision([&] { return std::exp(a); });
            case OP_LOG:
                return std::log(a);
        }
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
    }
    if constexpr (std::is_integral_v<T>) {
        const auto x = static_cast<std::make_unsigned_t<T>>(a), y = static_cast<std::make_unsigned_t<T>>(b);
        switch (kind) {
            case JMP_AB:
                return x > y;
            case JMP_AE:
                return x >= y;
            case JMP_B:
                return x < y;
            case JMP_BE:
                return x <= y;
        }
    }
    jit_assert(!"a condition that the evaluator knows");
}
