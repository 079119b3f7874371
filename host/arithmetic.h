// Arithmetic where the processor or C++ differ from Java. The caller has tested for a zero divisor.
#pragma once

#include <cstdint>
#include <limits>

namespace host {

inline int32_t divide(int32_t a, int32_t b) { return b == -1 ? -a : a / b; }
inline int32_t remainder(int32_t a, int32_t b) { return b == -1 ? 0 : a % b; }
inline int64_t divide(int64_t a, int64_t b) { return b == -1 ? -a : a / b; }
inline int64_t remainder(int64_t a, int64_t b) { return b == -1 ? 0 : a % b; }

// Rounds toward zero; what does not fit becomes the nearest value, NaN zero.
template <typename Int, typename Float>
Int to_integer(Float x) {
    constexpr Float limit =
        static_cast<Float>(std::numeric_limits<Int>::max()) + 1;  // a power of 2 once rounded
    if (x != x) return 0;
    if (x >= limit) return std::numeric_limits<Int>::max();
    if (x < -limit) return std::numeric_limits<Int>::min();
    return static_cast<Int>(x);
}

template <typename Number>
int32_t compare(Number a, Number b, int32_t if_nan) {
    return a < b ? -1 : a == b ? 0 : a > b ? 1 : if_nan;
}

}  // namespace host
