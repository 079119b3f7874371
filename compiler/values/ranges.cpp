// Arithmetic of ranges.

#include "values/ranges.h"

static int_range unless_wrapped(int64_t low, int64_t high) {
    if (low < INT32_MIN || high > INT32_MAX) return {};
    return {static_cast<int32_t>(low), static_cast<int32_t>(high)};
}

int_range add(int_range a, int_range b) {
    return unless_wrapped(int64_t{a.low} + b.low, int64_t{a.high} + b.high);
}

static int_range negative(int_range a) { return unless_wrapped(-int64_t{a.high}, -int64_t{a.low}); }

static int_range multiply(int_range a, int_range b) {
    const auto [low, high] = std::minmax(
        {int64_t{a.low} * b.low, int64_t{a.low} * b.high, int64_t{a.high} * b.low, int64_t{a.high} * b.high});
    return unless_wrapped(low, high);
}

// The smallest 2^n - 1 that is not below.
static int32_t all_bits(int32_t natural) { return natural ? UINT32_MAX >> __builtin_clz(natural) : 0; }

static int_range combine_bits(SubOp subop, int_range a, int_range b) {
    if (subop == OP_AND) {
        if (a.is_natural() && b.is_natural()) return {0, std::min(a.high, b.high)};
        if (a.is_natural() || b.is_natural()) return {0, a.is_natural() ? a.high : b.high};
        return {};
    }
    if (a.is_natural() && b.is_natural()) return {0, all_bits(std::max(a.high, b.high))};
    return {};
}

// The sign is the dividend's, and the size below the divisor's.
static int_range remainder(int_range a, int_range b) {
    const int64_t largest = std::max(std::abs(int64_t{b.low}), std::abs(int64_t{b.high})) - 1;
    if (largest < 0) return {};  // always throws
    return {a.is_natural() ? 0 : static_cast<int32_t>(std::max<int64_t>(-largest, a.low)),
            a.high <= 0 ? 0 : static_cast<int32_t>(std::min<int64_t>(largest, a.high))};
}

static int_range shift(SubOp subop, int_range a, int_range count) {
    if (!count.is_constant()) return subop != OP_SHL && a.is_natural() ? int_range{0, a.high} : int_range{};
    const int n = count.low & 31;
    if (subop == OP_SHL) return multiply(a, n < 31 ? int_range{1 << n, 1 << n} : int_range{});
    if (subop == OP_SHR || a.is_natural() || n == 0) return {a.low >> n, a.high >> n};
    return {0, static_cast<int32_t>(UINT32_MAX >> n)};
}

int_range range_of_result(SubOp subop, int_range a, int_range b) {
    switch (subop) {
        case OP_ADD:
            return add(a, b);
        case OP_SUB:
            return unless_wrapped(int64_t{a.low} - b.high, int64_t{a.high} - b.low);
        case OP_MUL:
            return multiply(a, b);
        case OP_AND:
        case OP_OR:
        case OP_XOR:
            return combine_bits(subop, a, b);
        case OP_MAX:
            return {std::max(a.low, b.low), std::max(a.high, b.high)};
        case OP_MIN:
            return {std::min(a.low, b.low), std::min(a.high, b.high)};
        case OP_DIV:
            if (b.is_constant() && b.low > 0) return {a.low / b.low, a.high / b.low};
            return a.is_natural() && b.is_natural() ? int_range{0, a.high} : int_range{};
        case OP_REM:
            return remainder(a, b);
        case OP_SHL:
        case OP_SHR:
        case OP_USHR:
            return shift(subop, a, b);
        default:
            return {};
    }
}

// A narrowing conversion keeps what fits, and may make anything of the rest.
static int_range convert(int_range a, int_range type) { return type.has(a) ? a : type; }

int_range range_of_result(SubOp subop, int_range a) {
    switch (subop) {
        case OP_NEG:
            return negative(a);
        case OP_ABS:
            if (a.is_natural()) return a;
            return a.low == INT32_MIN ? int_range{} : int_range{0, std::max(-a.low, a.high)};
        case OP_I2B:
            return convert(a, range_of_elements(IALOAD_OP_B));
        case OP_I2S:
            return convert(a, range_of_elements(IALOAD_OP_S));
        case OP_I2C:
            return convert(a, range_of_elements(IALOAD_OP_C));
        case OP_I2UB:
            return convert(a, range_of_elements(IALOAD_OP_UB));
        case OP_I2Z:
            return convert(a, {0, 1});
        default:
            return {};
    }
}

int_range range_of_elements(int element) {
    switch (element) {
        case IALOAD_OP_B:
            return {INT8_MIN, INT8_MAX};
        case IALOAD_OP_S:
            return {INT16_MIN, INT16_MAX};
        case IALOAD_OP_C:
            return {0, UINT16_MAX};
        case IALOAD_OP_UB:
            return {0, UINT8_MAX};
        default:
            return {};
    }
}

int_range range_of_type(char letter) {
    switch (letter) {
        case 'B':
            return range_of_elements(IALOAD_OP_B);
        case 'S':
            return range_of_elements(IALOAD_OP_S);
        case 'C':
            return range_of_elements(IALOAD_OP_C);
        case 'Z':
            return {0, 1};
        default:
            return {};
    }
}

// ---- Comparisons

static bool exclude(int32_t value, int_range &from) {
    if (from.is_constant() && from.low == value) return false;
    from.low += from.low == value;
    from.high -= from.high == value;
    return true;
}

static bool suppose_at_most(int_range &a, int_range &b) {
    if (a.low > b.high) return false;
    a.high = std::min(a.high, b.high);
    b.low = std::max(a.low, b.low);
    return true;
}

static bool suppose_below(int_range &a, int_range &b) {
    if (a.low >= b.high) return false;
    a.high = std::min(a.high, b.high - 1);
    b.low = std::max(a.low + 1, b.low);
    return true;
}

bool suppose(JumpKind kind, int_range &a, int_range &b) {
    switch (kind) {
        case JMP_EQ:
            if (a.high < b.low || b.high < a.low) return false;
            a = b = {std::max(a.low, b.low), std::min(a.high, b.high)};
            return true;
        case JMP_NE: {
            const int_range old = a;
            return (!b.is_constant() || exclude(b.low, a)) && (!old.is_constant() || exclude(old.low, b));
        }
        case JMP_LT:
            return suppose_below(a, b);
        case JMP_LE:
            return suppose_at_most(a, b);
        case JMP_GT:
            return suppose_below(b, a);
        case JMP_GE:
            return suppose_at_most(b, a);
        default:
            return true;
    }
}
