// compiles: Natives..callBack 1

/** Native methods of the program's own, in libNatives.so, and how they mix with Java. */
public class Natives {
    static native double mix(byte b, long l, float f, char c, double d, int i, long m);
    static native long wide(long a, long b);
    native float half(float f);
    static native byte low(int i);
    static native char letter(int i);
    static native boolean is_odd(int i);
    native synchronized Natives me();
    static native int sum(int[] values);
    static native synchronized void fail(int n);
    static native int callBack(int n);

    static int back(long shifted, int n, byte low) {
        if (shifted >> 32 != n || low != n) return -1000;
        if (n == 13) throw new IllegalArgumentException("thirteen");
        return n == 0 ? 0 : callBack(n - 1);
    }

    private static String failure(int n) {
        try {
            if (n < 0) fail(n);
            return "" + callBack(n);
        } catch (RuntimeException e) {
            return e.toString();
        }
    }

    /** The monitor of a synchronized native is free again, whatever happened inside. */
    private static boolean isFree(final Object monitor) throws InterruptedException {
        final boolean[] entered = new boolean[1];
        Thread other = new Thread() {
            public void run() {
                synchronized (monitor) {
                    entered[0] = true;
                }
            }
        };
        other.start();
        other.join(5000);
        return entered[0];
    }

    public static void main(String[] args) throws InterruptedException {
        for (int i = 0; i < 2; i++) {
            try {
                low(1);
                Check.that("linked before its library", false);
            } catch (UnsatisfiedLinkError e) {
                Check.equal("missing", e.getMessage(), "low");
            }
        }
        try {
            System.loadLibrary("Nowhere");
            Check.that("loaded from nowhere", false);
        } catch (UnsatisfiedLinkError e) {
            Check.equal("missing", e.getMessage(), "Nowhere");
        }
        System.loadLibrary("Natives");

        Natives object = new Natives();
        for (int i = 0; i < 3; i++) {
            Check.equal("mix", "" + mix((byte) -3, 1L << 33, 0.5f, 'A', 0.25, -7, -1L << 34), "-1.7179783285286532E16");
            Check.equal("wide", wide(Long.MIN_VALUE, 1), Long.MAX_VALUE);
            Check.equal("half", "" + object.half(0.3f), "0.15");
            Check.equal("low", low(0x1FF), -1);
            Check.equal("letter", letter(-1), 0xFFFF);
            Check.that("is_odd", is_odd(3) && !is_odd(4) && is_odd(3) == is_odd(5));
            Check.that("me", object.me() == object);
            Check.equal("sum", sum(new int[] {1, 20, 300}), 321);
            Check.equal("nested", failure(5), "6");
            Check.equal("thrown through", failure(20), "java.lang.IllegalArgumentException: thirteen");
            Check.equal("thrown by", failure(-1), "java.lang.IllegalStateException: native");
        }
        Check.that("monitors", isFree(object) && isFree(object.getClass()));
        Check.done();
    }
}
