// 64-bit integer arithmetic for compiled code. The operands lie on the stack as the C convention has them.
//
// The caller has tested for a zero divisor. The smallest value divided by -1 gives itself.

#include <cmath>
#include <cstdint>
#include <limits>

extern "C" {

int64_t ll_mul(int64_t a, int64_t b) { return a * b; }
int64_t ll_div(int64_t a, int64_t b) { return b == -1 ? -a : a / b; }
int64_t ll_rem(int64_t a, int64_t b) { return b == -1 ? 0 : a % b; }
int64_t li_div(int64_t a, int32_t b) { return ll_div(a, b); }
int64_t li_rem(int64_t a, int32_t b) { return ll_rem(a, b); }

// The C library answers 1 where Java has no number.
double java_pow(double x, double y) {
    if (y == 2) return x * x;  // compiled code multiplies where it knows the exponent
    if (std::isnan(y) || (std::isinf(y) && std::fabs(x) == 1))
        return std::numeric_limits<double>::quiet_NaN();
    return std::pow(x, y);
}
}
