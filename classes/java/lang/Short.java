package java.lang;

public final class Short extends Number {
    public static final short MIN_VALUE = -32768;
    public static final short MAX_VALUE = 32767;
    public static Class TYPE;  // short.class, set by the machine

    private final short value;

    public Short(short value) { this.value = value; }

    public Short(String s) { value = parseShort(s); }

    public int intValue() { return value; }
    public long longValue() { return value; }
    public float floatValue() { return value; }
    public double doubleValue() { return value; }

    public int hashCode() { return value; }

    public boolean equals(Object other) { return other instanceof Short && ((Short) other).value == value; }

    public String toString() { return Integer.toString(value); }

    public static String toString(short value) { return Integer.toString(value); }

    public static short parseShort(String s) { return parseShort(s, 10); }

    public static short parseShort(String s, int radix) {
        return (short) Long.parse(s, radix, MIN_VALUE, MAX_VALUE);
    }

    /** Reads the forms of the language's constants, too: 0x1F, #1F, 037. */
    public static Short decode(String s) { return new Short((short) Long.decode(s, MIN_VALUE, MAX_VALUE)); }

    public static Short valueOf(String s) { return new Short(parseShort(s)); }

    public static Short valueOf(String s, int radix) { return new Short(parseShort(s, radix)); }
}
