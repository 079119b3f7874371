// The natives of java/lang/Math, and the bits of floats and doubles.

#include <emmintrin.h>

#include <cmath>

#include "host/natives.h"
#include "machine/offsets.h"

namespace host {

namespace {

// The C library's functions want the x87 unit with its full precision, Java code runs with that of double.
struct FullPrecision {
    FullPrecision() { set(0x037F); }
    ~FullPrecision() { set(X87_CONTROL_WORD); }
    static void set(uint16_t word) { asm volatile("fldcw %0" : : "m"(word)); }
};

template <double (*function)(double)>
void apply(NativeCall &c) {
    FullPrecision precision;
    c.result->d = function(c.d(0));
}

template <double (*function)(double, double)>
void apply2(NativeCall &c) {
    FullPrecision precision;
    c.result->d = function(c.d(0), c.d(2));
}

// What follows computes with doubles alone, whatever the x87 unit is set to.
template <__m128d (*function)(__m128d)>
void compute(NativeCall &c) {
    const __m128d x = _mm_set_sd(c.d(0));
    _mm_store_sd(&c.result->d, function(x));
}

__m128d root(__m128d x) { return _mm_sqrt_sd(x, x); }

const __m128d SIGN = _mm_set_sd(-0.0), ONE = _mm_set_sd(1);

// To one of the two whole numbers beside x, with its sign. From 2^52 on all are whole.
__m128d whole(__m128d x) {
    const __m128d limit = _mm_set_sd(4503599627370496.0), size = _mm_andnot_pd(SIGN, x);
    if (!_mm_comilt_sd(size, limit)) return x;
    return _mm_or_pd(_mm_sub_sd(_mm_add_sd(size, limit), limit), _mm_and_pd(SIGN, x));
}

__m128d floor(__m128d x) {
    const __m128d near = whole(x);
    return _mm_sub_sd(near, _mm_and_pd(_mm_cmpgt_sd(near, x), ONE));
}

__m128d ceil(__m128d x) {
    const __m128d near = whole(x);
    return _mm_or_pd(_mm_add_sd(near, _mm_and_pd(_mm_cmplt_sd(near, x), ONE)), _mm_and_pd(SIGN, x));
}

// Where C says 1, Java says NaN.
double java_pow(double x, double y) {
    if (y == 2) return x * x;  // so does compiled code
    if (y != 0 && (std::isnan(y) || (std::isinf(y) && std::fabs(x) == 1))) return NAN;
    return std::pow(x, y);
}

void float_to_int_bits(NativeCall &c) { c.result->i = std::isnan(c.f(0)) ? 0x7FC00000 : c.i(0); }
void int_bits_to_float(NativeCall &c) { c.result->i = c.i(0); }
void double_to_long_bits(NativeCall &c) { c.result->l = std::isnan(c.d(0)) ? 0x7FF8000000000000 : c.l(0); }
void long_bits_to_double(NativeCall &c) { c.result->l = c.l(0); }

}  // namespace

const NativeEntry math_natives[] = {
    {"java/lang/Math.sin(D)D", apply<std::sin>},
    {"java/lang/Math.cos(D)D", apply<std::cos>},
    {"java/lang/Math.tan(D)D", apply<std::tan>},
    {"java/lang/Math.asin(D)D", apply<std::asin>},
    {"java/lang/Math.acos(D)D", apply<std::acos>},
    {"java/lang/Math.atan(D)D", apply<std::atan>},
    {"java/lang/Math.atan2(DD)D", apply2<std::atan2>},
    {"java/lang/Math.exp(D)D", apply<std::exp>},
    {"java/lang/Math.log(D)D", apply<std::log>},
    {"java/lang/Math.sqrt(D)D", compute<root>},
    {"java/lang/Math.pow(DD)D", apply2<java_pow>},
    {"java/lang/Math.IEEEremainder(DD)D", apply2<std::remainder>},
    {"java/lang/Math.ceil(D)D", compute<ceil>},
    {"java/lang/Math.floor(D)D", compute<floor>},
    {"java/lang/Math.rint(D)D", apply<std::nearbyint>},
    {"java/lang/Float.floatToIntBits(F)I", float_to_int_bits},
    {"java/lang/Float.intBitsToFloat(I)F", int_bits_to_float},
    {"java/lang/Double.doubleToLongBits(D)J", double_to_long_bits},
    {"java/lang/Double.longBitsToDouble(J)D", long_bits_to_double},
    {nullptr, nullptr},
};

}  // namespace host
