package java.lang;

public final class Boolean {
    public static final Boolean TRUE = new Boolean(true);
    public static final Boolean FALSE = new Boolean(false);
    public static Class TYPE;  // boolean.class, set by the machine

    private final boolean value;

    public Boolean(boolean value) { this.value = value; }

    public Boolean(String s) { value = "true".equalsIgnoreCase(s); }

    public boolean booleanValue() { return value; }

    public int hashCode() { return value ? 1231 : 1237; }

    public boolean equals(Object other) {
        return other instanceof Boolean && ((Boolean) other).value == value;
    }

    public String toString() { return String.valueOf(value); }

    public static Boolean valueOf(String s) { return new Boolean(s); }
}
