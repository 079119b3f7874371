"""Prints what Arithmetic.java must print, worked out with exact fractions and the rules of the language."""

import math
import struct
from fractions import Fraction


def wrap(value, bits):
    value &= (1 << bits) - 1
    return value - (1 << bits) if value >> (bits - 1) else value


def double_bits(x):
    if abs(x) < 2.0 ** -1022:
        return 0
    return 0x7FF8000000000000 if x != x else struct.unpack("<q", struct.pack("<d", x))[0]


def float_bits(x):
    if abs(x) < 2.0 ** -126:
        return 0
    return 0x7FC00000 if x != x else struct.unpack("<i", struct.pack("<f", x))[0]


def to_float(x):
    """Nearest float, ties to even, straight from the exact value."""
    if isinstance(x, float) and (x != x or math.isinf(x) or x == 0):
        return x
    exact = Fraction(x)
    exponent = math.frexp(x)[1] if isinstance(x, float) else abs(x).bit_length()
    unit = Fraction(2) ** (exponent - 24)
    rounded = round(exact / unit) * unit
    if abs(rounded) >= 2 ** 128:
        return math.copysign(math.inf, x)
    return float(rounded)


def to_int(x, bits):
    if x != x:
        return 0
    limit = 1 << (bits - 1)
    return limit - 1 if x >= limit else -limit if x <= -limit else int(x)


def quotient(a, b):
    return abs(a) // abs(b) * (1 if (a < 0) == (b < 0) else -1)


def divide(a, b):
    if a != a or b != b or (math.isinf(a) and math.isinf(b)) or (a == 0 and b == 0):
        return math.nan
    if b == 0:
        return math.copysign(math.inf, math.copysign(1, a) * math.copysign(1, b))
    return a / b


def remainder(a, b):
    return math.nan if a != a or b != b or math.isinf(a) or b == 0 else math.fmod(a, b)


def comparisons(a, b):
    return (a < b) + 2 * (a <= b) + 4 * (a == b) + 8 * (a != b) + 16 * (a > b) + 32 * (a >= b)


def integers(bits):
    mask = bits - 1

    def narrow(a, b):
        if bits == 64:
            return wrap(a, 32) + b
        return wrap(a, 8) * 3 + wrap(b, 16) * 5 + (a & 0xFFFF) * 7 + a + ~b

    return [
        lambda a, b: a + b, lambda a, b: a - b, lambda a, b: a * b,
        lambda a, b: quotient(a, b) if b else 12345, lambda a, b: a - b * quotient(a, b) if b else 12345,
        lambda a, b: a << (b & mask), lambda a, b: a >> (b & mask), lambda a, b: (a & ((1 << bits) - 1)) >> (b & mask),
        lambda a, b: a & b, lambda a, b: a | b, lambda a, b: a ^ b, comparisons, narrow,
    ]


reals = [
    lambda a, b: a + b, lambda a, b: a - b, lambda a, b: a * b, divide, remainder,
    lambda a, b: float(comparisons(a, b) + 64 * (not a < b)),
]

INT, LONG = 1 << 31, 1 << 63
INTS = [0, 1, -1, 2, 7, -13, 31, 32, 33, 63, 64, 255, 65535, 1 << 30, INT - 1, -INT, -INT + 1, 0x12345678]
LONGS = [0, 1, -1, 2, 7, -13, 63, 64, 0xFFFFFFFF, 1 << 32, -(1 << 32), 1 << 53, (1 << 53) + 1, (1 << 24) + 1,
         0x7FFFFFBFFFFFFFFF, LONG - 1, -LONG, -LONG + 1, 0x123456789ABCDEF0, -INT]
FLOAT_MAX = float(2 ** 128 - 2 ** 104)
FLOATS = [to_float(x) for x in [0.0, -0.0, 1.0, -1.0, 1.5, 0.1, -3.7, 16777216.0, 2147483520.0, 2147483648.0, -2147483648.0,
                                9.2e18, -9.3e18, 1e38, -1e38, FLOAT_MAX, 1e-25, math.inf, -math.inf, math.nan]]
DOUBLES = [0.0, -0.0, 1.0, -1.0, 1.5, 0.1, -3.7, 2147483647.0, 2147483647.5, -2147483648.9, -2147483649.0,
           9007199254740993.0, 9.223372036854775e18, 9.3e18, -9.3e18, 1e300, -1e300, -9223372036854774784.0,
           1.7976931348623157e308, 1e-200,
           math.inf, -math.inf, math.nan]


def show(name, results):
    total = 0
    for bits in results:
        bits &= (1 << 64) - 1
        total = (total * 31 + (bits ^ bits >> 32)) & 0xFFFFFFFF
    print(f"{name} {total:x}")


for name, values, bits in ("int", INTS, 32), ("long", LONGS, 64):
    for i, operation in enumerate(integers(bits)):
        show(f"{name}{i}", [wrap(operation(a, b), bits) for a in values for b in values])
for name, values, exact, bits in ("float", FLOATS, to_float, float_bits), ("double", DOUBLES, float, double_bits):
    for i, operation in enumerate(reals):
        show(f"{name}{i}", [bits(exact(operation(a, b))) for a in values for b in values])
show("int to others", [y for x in INTS for y in (x, float_bits(to_float(x)), double_bits(float(x)), wrap(x, 8), x & 0xFFFF, wrap(x, 16))])
show("long to others", [y for x in LONGS for y in (wrap(x, 32), float_bits(to_float(x)), double_bits(float(x)))])
show("float to others", [y for x in FLOATS for y in (to_int(x, 32), to_int(x, 64), double_bits(x), float_bits(-x))])
show("double to others", [y for x in DOUBLES for y in (to_int(x, 32), to_int(x, 64), float_bits(to_float(x)), double_bits(-x))])
