package java.lang;

public final class Void {
    public static Class TYPE;  // void.class, set by the machine

    private Void() {}
}
