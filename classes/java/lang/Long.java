package java.lang;

public final class Long extends Number {
    public static final long MIN_VALUE = 0x8000000000000000L;
    public static final long MAX_VALUE = 0x7FFFFFFFFFFFFFFFL;
    public static Class TYPE;  // long.class, set by the machine

    private final long value;

    public Long(long value) { this.value = value; }

    public Long(String s) { value = parseLong(s); }

    public int intValue() { return (int) value; }
    public long longValue() { return value; }
    public float floatValue() { return value; }
    public double doubleValue() { return value; }

    public int hashCode() { return (int) (value ^ value >>> 32); }

    public boolean equals(Object other) { return other instanceof Long && ((Long) other).value == value; }

    public String toString() { return toString(value); }

    public static String toString(long l) {
        if (l == (int) l) return Integer.toString((int) l);
        char[] text = new char[20];
        int first = text.length;
        long rest = l < 0 ? l : -l;  // the negative numbers reach one further
        // Nine digits at a time, since ints are divided faster than longs.
        while (rest < -999999999) {
            long above = rest / 1000000000;
            int nine = (int) (above * 1000000000 - rest);
            for (int end = first - 9; first > end; nine /= 10) text[--first] = (char) ('0' + nine % 10);
            rest = above;
        }
        int top = (int) (l < 0 ? rest : -rest);
        Integer.write(top, text, first);
        first -= Integer.textLength(top);
        return new String(text, first, text.length - first);
    }

    /** A radix out of range counts as 10. */
    public static String toString(long l, int radix) {
        if (l == (int) l) return Integer.toString((int) l, radix);
        if (radix < Character.MIN_RADIX || radix > Character.MAX_RADIX) radix = 10;
        char[] digits = new char[65];
        int first = digits.length;
        long rest = l < 0 ? l : -l;
        do {
            digits[--first] = Character.forDigit((int) -(rest % radix), radix);
            rest /= radix;
        } while (rest != 0);
        if (l < 0) digits[--first] = '-';
        return new String(digits, first, digits.length - first);
    }

    public static String toHexString(long l) { return toUnsignedString(l, 4); }
    public static String toOctalString(long l) { return toUnsignedString(l, 3); }
    public static String toBinaryString(long l) { return toUnsignedString(l, 1); }

    /** Each digit stands for so many bits. */
    static String toUnsignedString(long l, int bits) {
        char[] digits = new char[64];
        int first = digits.length;
        do {
            digits[--first] = Character.forDigit((int) l & (1 << bits) - 1, 1 << bits);
            l >>>= bits;
        } while (l != 0);
        return new String(digits, first, digits.length - first);
    }

    public static long parseLong(String s) { return parseLong(s, 10); }

    public static long parseLong(String s, int radix) { return parse(s, radix, MIN_VALUE, MAX_VALUE); }

    /** Digits with at most a minus before them, for a number from `least` (below 0) to `most`. */
    static long parse(String s, int radix, long least, long most) {
        if (s == null) throw new NumberFormatException("null");
        if (radix < Character.MIN_RADIX || radix > Character.MAX_RADIX) {
            throw new NumberFormatException("radix " + radix + " out of range");
        }
        boolean negative = s.startsWith("-");
        long limit = negative ? least : -most;
        long lastProduct = limit / radix;
        long result = 0;  // negated on the way, since the negative numbers reach one further
        int i = negative ? 1 : 0;
        if (i == s.length()) throw new NumberFormatException(s);
        for (; i < s.length(); i++) {
            int digit = Character.digit(s.charAt(i), radix);
            if (digit < 0 || result < lastProduct) throw new NumberFormatException(s);
            result *= radix;
            if (result < limit + digit) throw new NumberFormatException(s);
            result -= digit;
        }
        return negative ? result : -result;
    }

    /** As `parse`, but for a prefix that tells the radix: 0x, 0X or # 16, 0 before more digits 8, none 10. */
    static long decode(String s, long least, long most) {
        String sign = s.startsWith("-") ? "-" : "";
        int i = sign.length();
        int radix = 10;
        if (s.startsWith("0x", i) || s.startsWith("0X", i)) {
            radix = 16;
            i += 2;
        } else if (s.startsWith("#", i)) {
            radix = 16;
            i++;
        } else if (s.startsWith("0", i) && s.length() > i + 1) {
            radix = 8;
            i++;
        }
        if (s.startsWith("-", i)) throw new NumberFormatException(s);
        return parse(sign.concat(s.substring(i)), radix, least, most);
    }

    public static Long valueOf(String s) { return new Long(parseLong(s)); }

    public static Long valueOf(String s, int radix) { return new Long(parseLong(s, radix)); }
}
