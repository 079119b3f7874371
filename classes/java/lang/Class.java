package java.lang;

/**
 * The machine's class record serves as the object, so this class has no fields and no constructor to call.
 */
public final class Class {
    private Class() {}

    /**
     * Finds or loads the class, and initialises it. Array classes are named like "[I" and
     * "[Ljava.lang.String;".
     */
    public static native Class forName(String name) throws ClassNotFoundException;

    /** With dots, in the form that `forName` takes. */
    public native String getName();

    public native Object newInstance() throws InstantiationException, IllegalAccessException;

    /** null for Object and for interfaces. */
    public native Class getSuperclass();

    public native boolean isInterface();

    public native boolean isInstance(Object object);

    public boolean isArray() { return getName().charAt(0) == '['; }

    /** Whether it is that of int, void and their like, which no object has. */
    public native boolean isPrimitive();

    public String toString() {
        return (isPrimitive() ? "" : isInterface() ? "interface " : "class ") + getName();
    }
}
