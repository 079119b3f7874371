// Arithmetic of longs, and powers, for compiled code. The operands lie on the stack as in C.
//
// The caller has tested for a zero divisor. The smallest value divided by -1 gives itself.

#include <cmath>
#include <cstdint>
#include <limits>

// Of a long by an int: the high word first. What remains of it is below the divisor, so that the quotient of
// the rest has one word, too, and the processor divides both.
struct Quotient {
    uint64_t quotient;
    uint32_t remainder;
};
static Quotient divide(uint64_t dividend, uint32_t divisor) {
    const uint32_t high = dividend >> 32, upper = high / divisor;
    uint32_t lower, remainder;
    asm("divl %4"
        : "=a"(lower), "=d"(remainder)
        : "0"(uint32_t(dividend)), "1"(high % divisor), "r"(divisor)
        : "cc");
    return {uint64_t(upper) << 32 | lower, remainder};
}
static uint64_t magnitude(int64_t a) { return a < 0 ? -uint64_t(a) : a; }

extern "C" {

int64_t ll_mul(int64_t a, int64_t b) { return a * b; }
int64_t ll_div(int64_t a, int64_t b) { return b == -1 ? -a : a / b; }
int64_t ll_rem(int64_t a, int64_t b) { return b == -1 ? 0 : a % b; }
int64_t li_div(int64_t a, int32_t b) {
    const int64_t quotient = divide(magnitude(a), magnitude(b)).quotient;
    return (a < 0) != (b < 0) ? -quotient : quotient;
}
int64_t li_rem(int64_t a, int32_t b) {
    const int64_t remainder = divide(magnitude(a), magnitude(b)).remainder;
    return a < 0 ? -remainder : remainder;
}

// The C library answers 1 where Java has no number.
double java_pow(double x, double y) {
    if (y == 2) return x * x;  // compiled code multiplies where it knows the exponent
    if (std::isnan(y) || (std::isinf(y) && std::fabs(x) == 1))
        return std::numeric_limits<double>::quiet_NaN();
    return std::pow(x, y);
}
}
