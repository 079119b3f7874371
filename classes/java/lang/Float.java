package java.lang;

public final class Float extends Number {
    public static final float POSITIVE_INFINITY = 1f / 0f;
    public static final float NEGATIVE_INFINITY = -1f / 0f;
    public static final float NaN = 0f / 0f;
    public static final float MAX_VALUE = 3.40282346638528860e+38f;
    public static final float MIN_VALUE = 1.40129846432481707e-45f;
    public static Class TYPE;  // float.class, set by the machine

    private final float value;

    public Float(float value) { this.value = value; }

    public Float(double value) { this.value = (float) value; }

    public Float(String s) { value = valueOf(s).value; }

    public int intValue() { return (int) value; }
    public long longValue() { return (long) value; }
    public float floatValue() { return value; }
    public double doubleValue() { return value; }

    public static native int floatToIntBits(float value);

    public static native float intBitsToFloat(int bits);

    public static boolean isNaN(float value) { return value != value; }

    public static boolean isInfinite(float value) {
        return value == POSITIVE_INFINITY || value == NEGATIVE_INFINITY;
    }

    public boolean isNaN() { return isNaN(value); }

    public boolean isInfinite() { return isInfinite(value); }

    public int hashCode() { return floatToIntBits(value); }

    /** By the bits: NaN equals itself, and 0.0 differs from -0.0. */
    public boolean equals(Object other) {
        return other instanceof Float && floatToIntBits(((Float) other).value) == floatToIntBits(value);
    }

    public String toString() { return toString(value); }

    public static String toString(float value) {
        if (value != value) return "NaN";
        int bits = floatToIntBits(value);
        String sign = bits < 0 ? "-" : "";
        if (value == 0) return sign + "0.0";
        if (isInfinite(value)) return sign + "Infinity";
        int exponent = bits >>> 23 & 0xFF;
        int significand = bits & (1 << 23) - 1;
        if (exponent != 0) {
            significand |= 1 << 23;
            exponent--;
        }
        return sign + FloatText.print(significand, exponent - 149, 24, -149);
    }

    public static Float valueOf(String s) {
        return new Float(intBitsToFloat((int) FloatText.parse(s, 24, -149)));
    }
}
