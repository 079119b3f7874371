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

// The processor's own, which rounds once.
double root(double x) { return _mm_cvtsd_f64(_mm_sqrt_pd(_mm_set1_pd(x))); }

// Where C says 1, Java says NaN.
double java_pow(double x, double y) {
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
    {"java/lang/Math.sqrt(D)D", apply<root>},
    {"java/lang/Math.pow(DD)D", apply2<java_pow>},
    {"java/lang/Math.IEEEremainder(DD)D", apply2<std::remainder>},
    {"java/lang/Math.ceil(D)D", apply<std::ceil>},
    {"java/lang/Math.floor(D)D", apply<std::floor>},
    {"java/lang/Math.rint(D)D", apply<std::nearbyint>},
    {"java/lang/Float.floatToIntBits(F)I", float_to_int_bits},
    {"java/lang/Float.intBitsToFloat(I)F", int_bits_to_float},
    {"java/lang/Double.doubleToLongBits(D)J", double_to_long_bits},
    {"java/lang/Double.longBitsToDouble(J)D", long_bits_to_double},
    {nullptr, nullptr},
};

}  // namespace host
