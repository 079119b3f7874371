package java.lang;

public final class Byte extends Number {
    public static final byte MIN_VALUE = -128;
    public static final byte MAX_VALUE = 127;
    public static Class TYPE;  // byte.class, set by the machine

    private final byte value;

    public Byte(byte value) { this.value = value; }

    public Byte(String s) { value = parseByte(s); }

    public int intValue() { return value; }
    public long longValue() { return value; }
    public float floatValue() { return value; }
    public double doubleValue() { return value; }

    public int hashCode() { return value; }

    public boolean equals(Object other) { return other instanceof Byte && ((Byte) other).value == value; }

    public String toString() { return Integer.toString(value); }

    public static String toString(byte value) { return Integer.toString(value); }

    public static byte parseByte(String s) { return parseByte(s, 10); }

    public static byte parseByte(String s, int radix) {
        return (byte) Long.parse(s, radix, MIN_VALUE, MAX_VALUE);
    }

    /** Reads the forms of the language's constants, too: 0x1F, #1F, 037. */
    public static Byte decode(String s) { return new Byte((byte) Long.decode(s, MIN_VALUE, MAX_VALUE)); }

    public static Byte valueOf(String s) { return new Byte(parseByte(s)); }

    public static Byte valueOf(String s, int radix) { return new Byte(parseByte(s, radix)); }
}
