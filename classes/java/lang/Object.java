package java.lang;

/**
 * The root of all classes. The order of the first three methods is fixed: the compiler finds them by slot.
 */
public class Object {
    public final native Class getClass();

    public native int hashCode();

    public boolean equals(Object other) { return this == other; }

    public String toString() { return getClass().getName() + "@" + Integer.toHexString(hashCode()); }

    /** A copy of an array or of an object whose class is Cloneable. */
    protected native Object clone() throws CloneNotSupportedException;

    public final native void notify();

    public final native void notifyAll();

    public final void wait() throws InterruptedException { wait(0); }

    /** Waits for ever when `millis` is 0. */
    public final native void wait(long millis) throws InterruptedException;

    public final void wait(long millis, int nanos) throws InterruptedException {
        wait(Thread.roundUp(millis, nanos));
    }

    protected void finalize() throws Throwable {}
}
