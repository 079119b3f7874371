package java.lang;

/**
 * Knows the kind and the case of the first 256 characters; all others are neither letters nor digits here.
 */
public final class Character {
    public static final char MIN_VALUE = '\u0000';
    public static final char MAX_VALUE = '\uFFFF';
    public static final int MIN_RADIX = 2;
    public static final int MAX_RADIX = 36;
    public static Class TYPE;  // char.class, set by the machine

    private final char value;

    public Character(char value) { this.value = value; }

    public char charValue() { return value; }

    public int hashCode() { return value; }

    public boolean equals(Object other) {
        return other instanceof Character && ((Character) other).value == value;
    }

    public String toString() { return String.valueOf(value); }

    public static boolean isLowerCase(char c) {
        return c >= 'a' && c <= 'z' || c >= 0xDF && c <= 0xFF && c != 0xF7 || c == 0xAA || c == 0xB5
            || c == 0xBA;
    }

    public static boolean isUpperCase(char c) {
        return c >= 'A' && c <= 'Z' || c >= 0xC0 && c <= 0xDE && c != 0xD7;
    }

    public static boolean isDigit(char c) { return c >= '0' && c <= '9'; }

    public static boolean isLetter(char c) { return isLowerCase(c) || isUpperCase(c); }

    public static boolean isLetterOrDigit(char c) { return isLetter(c) || isDigit(c); }

    public static boolean isSpace(char c) {
        return c == ' ' || c == '\t' || c == '\n' || c == '\f' || c == '\r';
    }

    public static boolean isWhitespace(char c) { return c == ' ' || c >= 9 && c <= 13 || c >= 28 && c <= 31; }

    public static boolean isSpaceChar(char c) { return c == ' ' || c == 0xA0; }

    public static boolean isISOControl(char c) { return c < 0x20 || c >= 0x7F && c <= 0x9F; }

    /** Whether a name may begin with it. */
    public static boolean isJavaIdentifierStart(char c) {
        return isLetter(c) || c == '$' || c == '_' || c >= 0xA2 && c <= 0xA5;
    }

    /** Whether it may stand in a name. */
    public static boolean isJavaIdentifierPart(char c) {
        return isJavaIdentifierStart(c) || isDigit(c) || isISOControl(c) && !isWhitespace(c);
    }

    public static boolean isJavaLetter(char c) { return isJavaIdentifierStart(c); }

    public static boolean isJavaLetterOrDigit(char c) { return isJavaIdentifierPart(c); }

    public static char toLowerCase(char c) {
        if (c < 0x80) return c >= 'A' && c <= 'Z' ? (char) (c + 32) : c;
        return isUpperCase(c) ? (char) (c + 32) : c;
    }

    public static char toUpperCase(char c) {
        if (c < 0x80) return c >= 'a' && c <= 'z' ? (char) (c - 32) : c;
        if (c == 0xFF) return 0x178;
        if (c == 0xB5) return 0x39C;
        return isLowerCase(c) && c != 0xDF && c != 0xAA && c != 0xBA ? (char) (c - 32) : c;
    }

    /** The value of a digit, -1 for what is none in this radix. */
    public static int digit(char c, int radix) {
        if (radix < MIN_RADIX || radix > MAX_RADIX) return -1;
        int digit = c >= '0' && c <= '9' ? c - '0'
            : c >= 'a' && c <= 'z'       ? c - 'a' + 10
            : c >= 'A' && c <= 'Z'       ? c - 'A' + 10
                                         : -1;
        return digit < radix ? digit : -1;
    }

    /** 10 to 35 for the letters A to Z and a to z; -1 for what is no number. */
    public static int getNumericValue(char c) { return digit(c, MAX_RADIX); }

    /** The digit of a value, 0 where there is none. */
    public static char forDigit(int digit, int radix) {
        if (radix < MIN_RADIX || radix > MAX_RADIX || digit < 0 || digit >= radix) return 0;
        return (char) (digit < 10 ? '0' + digit : 'a' + digit - 10);
    }
}
