package java.lang;

public final class Double extends Number {
    public static final double POSITIVE_INFINITY = 1d / 0d;
    public static final double NEGATIVE_INFINITY = -1d / 0d;
    public static final double NaN = 0d / 0d;
    public static final double MAX_VALUE = 1.79769313486231570e+308;
    public static final double MIN_VALUE = 4.94065645841246544e-324;
    public static Class TYPE;  // double.class, set by the machine

    private final double value;

    public Double(double value) { this.value = value; }

    public Double(String s) { value = valueOf(s).value; }

    public int intValue() { return (int) value; }
    public long longValue() { return (long) value; }
    public float floatValue() { return (float) value; }
    public double doubleValue() { return value; }

    public static native long doubleToLongBits(double value);

    public static native double longBitsToDouble(long bits);

    public static boolean isNaN(double value) { return value != value; }

    public static boolean isInfinite(double value) {
        return value == POSITIVE_INFINITY || value == NEGATIVE_INFINITY;
    }

    public boolean isNaN() { return isNaN(value); }

    public boolean isInfinite() { return isInfinite(value); }

    public int hashCode() {
        long bits = doubleToLongBits(value);
        return (int) (bits ^ bits >>> 32);
    }

    /** By the bits: NaN equals itself, and 0.0 differs from -0.0. */
    public boolean equals(Object other) {
        return other instanceof Double && doubleToLongBits(((Double) other).value) == doubleToLongBits(value);
    }

    public String toString() { return toString(value); }

    public static String toString(double value) {
        if (value != value) return "NaN";
        long bits = doubleToLongBits(value);
        String sign = bits < 0 ? "-" : "";
        if (value == 0) return sign + "0.0";
        if (isInfinite(value)) return sign + "Infinity";
        String text = FloatText.printShort(Math.abs(value));
        if (text != null) return sign.concat(text);
        int exponent = (int) (bits >>> 52) & 0x7FF;
        long significand = bits & (1L << 52) - 1;
        if (exponent != 0) {
            significand |= 1L << 52;
            exponent--;
        }
        return sign + FloatText.print(significand, exponent - 1074, 53, -1074);
    }

    public static Double valueOf(String s) {
        return new Double(longBitsToDouble(FloatText.parse(s, 53, -1074)));
    }
}
