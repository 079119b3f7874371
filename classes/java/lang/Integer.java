package java.lang;

public final class Integer extends Number {
    public static final int MIN_VALUE = 0x80000000;
    public static final int MAX_VALUE = 0x7FFFFFFF;
    public static Class TYPE;  // int.class, set by the machine

    private final int value;

    public Integer(int value) { this.value = value; }

    public Integer(String s) { value = parseInt(s); }

    public int intValue() { return value; }
    public long longValue() { return value; }
    public float floatValue() { return value; }
    public double doubleValue() { return value; }

    public int hashCode() { return value; }

    public boolean equals(Object other) {
        return other instanceof Integer && ((Integer) other).value == value;
    }

    public String toString() { return toString(value); }

    public static String toString(int i) {
        char[] text = new char[textLength(i)];
        write(i, text, text.length);
        return new String(0, text.length, text);
    }

    /** Characters of the decimal form. */
    static int textLength(int i) {
        int rest = i < 0 ? i : -i;  // the negative numbers reach one further
        int digits = 1;
        for (int power = -10; digits < 10 && rest <= power; power *= 10) digits++;
        return i < 0 ? digits + 1 : digits;
    }

    /** Writes the decimal form before `end`. */
    static void write(int i, char[] to, int end) {
        int rest = i < 0 ? i : -i;
        do {
            int tenth = rest / 10;
            to[--end] = (char) ('0' + 10 * tenth - rest);
            rest = tenth;
        } while (rest != 0);
        if (i < 0) to[--end] = '-';
    }

    /** A radix out of range counts as 10. */
    public static String toString(int i, int radix) {
        if (radix < Character.MIN_RADIX || radix > Character.MAX_RADIX) radix = 10;
        char[] digits = new char[33];
        int first = digits.length;
        int rest = i < 0 ? i : -i;
        do {
            digits[--first] = Character.forDigit(-(rest % radix), radix);
            rest /= radix;
        } while (rest != 0);
        if (i < 0) digits[--first] = '-';
        return new String(digits, first, digits.length - first);
    }

    public static String toHexString(int i) { return Long.toUnsignedString(i & 0xFFFFFFFFL, 4); }
    public static String toOctalString(int i) { return Long.toUnsignedString(i & 0xFFFFFFFFL, 3); }
    public static String toBinaryString(int i) { return Long.toUnsignedString(i & 0xFFFFFFFFL, 1); }

    public static int parseInt(String s) { return parseInt(s, 10); }

    public static int parseInt(String s, int radix) {
        // What is short can't be too large, and is computed in ints.
        int length = s == null ? 0 : s.length();
        if (radix == 10 && length > 0 && length < 10) {
            int result = 0;
            int i = 0;
            for (; i < length; i++) {
                int digit = s.charAt(i) - '0';
                if (digit < 0 || digit > 9) break;
                result = 10 * result + digit;
            }
            if (i == length) return result;
        }
        return (int) Long.parse(s, radix, MIN_VALUE, MAX_VALUE);
    }

    /** Reads the forms of the language's constants, too: 0x1F, #1F, 037. */
    public static Integer decode(String s) { return new Integer((int) Long.decode(s, MIN_VALUE, MAX_VALUE)); }

    public static Integer valueOf(String s) { return new Integer(parseInt(s)); }

    public static Integer valueOf(String s, int radix) { return new Integer(parseInt(s, radix)); }
}
