package java.lang;

import java.io.IOException;
import java.io.PrintStream;

public final class System {
    public static final PrintStream out = new PrintStream(new Console(1));
    public static final PrintStream err = new PrintStream(new Console(2));

    private System() {}

    public static native void arraycopy(Object from, int fromIndex, Object to, int toIndex, int count);

    public static native long currentTimeMillis();

    /** The object's own hash code, also where its class has another. */
    public static native int identityHashCode(Object object);

    public static native void exit(int status);

    /** Native methods of the program are looked for in lib`name`.so, in a folder of the class path. */
    public static native void loadLibrary(String name);

    /** Writes all of the range, which lies within `bytes`, to the open file `file`. */
    static native void write(int file, byte[] bytes, int offset, int count) throws IOException;

    /** Nothing to do: the machine's heap has no collector. */
    public static void gc() {}
}
