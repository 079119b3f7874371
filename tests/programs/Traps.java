/**
 * What tempts an optimiser to a wrong result: each method looks as if a value, a check or an operation could
 * go, and none can. Every method is compiled at its first call, so one call each is enough.
 */
public class Traps {
    static Object lock = new Object();
    long n;  // the compiler reads ints again where it needs them: they stand for nothing here
    static int count;

    static class Late {
        static int m = 3;
        static { Eager.n = 7; }
    }
    static class Eager { static long n = 2; }
    static class Node {
        Node next;
        int v;
    }
    static class A {
        int v;
        int left;
        A(int left) { this.left = left; }
        boolean stop() { return left-- == 0; }
        void run() { v++; }
        final int one() { return 1; }
    }

    // Values kept across what others may change
    static boolean entered;
    int insideMonitor() {
        long a = n;
        entered = true;
        synchronized (lock) { return (int) (n - a); }
    }
    static long warmEager() { return Eager.n; }
    static int afterInitialiser() {
        long a = Eager.n;
        int b = Late.m;
        return (int) (Eager.n - a) + 10 * b;
    }
    static int readAfterStore(int[] a, int[] b, int i) {
        int x = a[i];
        b[i] = x + 1;
        return a[i] - x;
    }
    static int readAfterCall(Traps t) {
        long x = t.n;
        t.bump();
        return (int) (t.n - x);
    }
    void bump() { n++; }

    static Object done;
    static int spins;
    static void spin() {
        int n = 0;
        while (done == null) n++;
        spins = n;
    }
    long ready;
    void spinOnField() {
        int n = 0;
        while (ready == 0) n++;
        spins = n;
    }

    // Ranges
    static int wraps(int i) {
        int w = 0;
        for (int k = 0; k < 10; k++) {
            if (i < 0) w++;
            i++;
        }
        return w;
    }
    static int bytes() {
        int w = 0;
        for (int i = 0; i < 300; i++)
            if ((byte) i < 0) w++;
        return w;
    }
    static boolean masks(int i) { return Math.max(i & 7, 100) < 50; }
    static boolean masked(int x) { return (x & 0x7fffffff) + 1 < 0; }
    static boolean shifted(int x) { return (x >>> 1) + (x >>> 1) + 1 < 0; }
    static int between(int x) {
        if (x > 5) {
            x = x - Integer.MIN_VALUE;
            if (x > 5) return 1;
        }
        return 0;
    }

    // Bounds checks
    static int merged(int[] a, int i, boolean p, boolean q) {
        int s = a[i];
        if (p) count++;
        i++;
        if (q) count++;
        int t = a[i];
        return s + t;
    }
    static int storedIndex(int[] a, int i) {
        a[i] = i = 5;
        return a[i];
    }
    static int far(int[] a, int i) {
        int s = a[i + 127];
        return s + a[i + 200];
    }
    static int wrapped(int[] a, int i) {
        int s = a[i];
        return s + a[i + 0x7fffffff] + a[i + 1];
    }
    static int order(int[] a, int from, int to) {
        int s = 0;
        for (int i = from; i < to; i++) {
            s += a[i];
            s += a[i + 2];
            s += a[i + 1];
            count++;
        }
        return s;
    }
    static Node tail(Node t) {
        t.next = t = new Node();
        t.v = 4;
        return t;
    }

    // Null
    static A make() { return new A(3); }
    static int loopNull(A x) {
        for (;;) {
            if (x == null) x = make();
            if (x.stop()) return x.v;
            x.run();
        }
    }
    static int unused(A x) {
        int a = x.v;
        count++;
        return x.v;
    }
    static int inlined(A x) { return x.one(); }
    static int joined(A x, boolean p) {
        if (p) count += x.v;
        count += 100;
        return x.v;
    }

    // Handlers
    static int assigned(int a, int b) {
        int s = 0;
        try {
            s = 1;
            s = a / b;
        } catch (ArithmeticException e) {
            return s;
        }
        return s;
    }
    static int g(int x) {
        if (x > 2) throw new RuntimeException();
        return x + 1;
    }
    static int kept(int x) {
        try {
            if (x > 0) x = g(x);
            x = g(x + 2);
        } catch (RuntimeException e) {
            return x;
        }
        return -x;
    }
    static int deadDivision(int a, int b) {
        int unused = a % b;
        return a;
    }
    static int deadElement(int[] a, int i) {
        int unused = a[i];
        return i;
    }
    static int deadCast(Object o) {
        String s = (String) o;
        return 1;
    }
    static int deadArray(int n) {
        int[] a = new int[n];
        return n;
    }

    static int comparedWithItself(Node x) {
        boolean unused = x.next == x.next;
        return 1;
    }
    static int dividedByNothing(Node x) {
        int zero = 0;
        return x.v % zero;
    }

    // Arrays as Objects
    static void copy(Object from, Object to, int n) { System.arraycopy(from, 0, to, 0, n); }
    static int byPath(boolean p) {
        Object a, b;
        if (p) {
            a = new int[] {1, 2, 3, 4};
            b = new int[4];
        } else {
            a = new byte[] {5, 6, 7, 8};
            b = new byte[4];
        }
        copy(a, b, 4);
        System.arraycopy(a, 0, b, 1, 3);
        return p ? ((int[]) b)[3] : ((byte[]) b)[3];
    }

    // Literals and tables
    static int literal() {
        int m = Integer.MIN_VALUE, d = 100000;
        return m / d;
    }
    static int minusOne(int d) {
        int m = Integer.MIN_VALUE;
        return m / d + m % d;
    }
    static int ends(int x) {
        switch (x) {
            case Integer.MIN_VALUE:
                return 1;
            case Integer.MAX_VALUE:
                return 2;
        }
        return 3;
    }
    static int constants(int x) {
        int r;
        switch (x) {
            case 0:
                r = 3;
                break;
            case 1:
                r = 9;
                break;
            case 2:
                r = -4;
                break;
            case 3:
                r = 8;
                break;
            default:
                r = 1;
        }
        return r;
    }
    static int select(int a, int b, int[] c) {
        int r = a;
        if (b > a) r = c[0];
        return r;
    }
    static double select(double a, double b) {
        double r = a;
        if (b > a) r = b;
        return r;
    }
    static int empty(int n) {
        int i = 1;
        while (i < n) i <<= 1;
        return i;
    }
    static int emptyDown(int n) {
        int i = n;
        while (i != 0) i -= 3;
        return i;
    }

    interface Part {
        int run();
    }
    /** `expected`: the result, or the exception; and by how much `count` has grown. */
    static void outcome(String what, Part part, String expected, int counted) {
        int before = count;
        String result;
        try {
            result = String.valueOf(part.run());
        } catch (RuntimeException e) {
            result = e.toString();
        }
        Check.equal(what, result, expected);
        Check.equal(what + ", counted", count - before, counted);
    }

    public static void main(String[] args) throws Exception {
        final Traps t = new Traps();
        final int[] seen = new int[1];
        Thread other = new Thread() {
            public void run() { seen[0] = t.insideMonitor(); }
        };
        synchronized (lock) {
            other.start();
            while (!entered) Thread.sleep(1);
            t.n = 5;
        }
        other.join();
        Check.equal("insideMonitor", seen[0], 5);
        Thread waiting = new Thread() {
            public void run() {
                spin();
                t.spinOnField();
            }
        };
        waiting.setDaemon(true);
        waiting.start();
        Thread.sleep(100);
        done = lock;
        Thread.sleep(100);
        t.ready = 1;
        waiting.join(60000);
        Check.that("spin ends", !waiting.isAlive());
        warmEager();
        Check.equal("afterInitialiser", afterInitialiser(), 35);
        int[] same = {1, 2, 3};
        Check.equal("readAfterStore", readAfterStore(same, same, 1), 1);
        Check.equal("readAfterCall", readAfterCall(t), 1);
        Check.equal("wraps", wraps(Integer.MAX_VALUE - 3), 6);
        Check.equal("bytes", bytes(), 128);
        Check.that("masks", !masks(5));
        Check.that("masked, all bits", masked(-1));
        Check.that("masked", !masked(5));
        Check.that("shifted", shifted(-1));
        Check.equal("between", between(6), 0);
        final int[] a = new int[8], big = new int[300];
        for (int i = 0; i < 8; i++) a[i] = i + 1;
        final String outside = "java.lang.ArrayIndexOutOfBoundsException: ",
                     none = "java.lang.NullPointerException";
        outcome("merged", new Part() {
            public int run() { return merged(a, 7, true, true); }
        }, outside + 8, 2);
        outcome("storedIndex", new Part() {
            public int run() { return storedIndex(a, 2); }
        }, "6", 0);
        Check.equal("storedIndex, a[2]", a[2], 5);
        outcome("far", new Part() {
            public int run() { return far(big, 100); }
        }, outside + 300, 0);
        outcome("wrapped", new Part() {
            public int run() { return wrapped(a, 1); }
        }, outside + Integer.MIN_VALUE, 0);
        outcome("order, from -1", new Part() {
            public int run() { return order(a, -1, 4); }
        }, outside + -1, 0);
        outcome("order, to 9", new Part() {
            public int run() { return order(a, 5, 9); }
        }, outside + 8, 1);
        Node first = new Node(), last = tail(first);
        Check.that("tail", first.next == last && last.next == null);
        outcome("loopNull", new Part() {
            public int run() { return loopNull(null); }
        }, "3", 0);
        outcome("unused", new Part() {
            public int run() { return unused(null); }
        }, none, 0);
        outcome("inlined", new Part() {
            public int run() { return inlined(null); }
        }, none, 0);
        outcome("joined", new Part() {
            public int run() { return joined(null, false); }
        }, none, 100);
        Check.equal("assigned", assigned(3, 0), 1);
        Check.equal("kept", kept(1), 2);
        outcome("deadDivision", new Part() {
            public int run() { return deadDivision(3, 0); }
        }, "java.lang.ArithmeticException: / by zero", 0);
        outcome("deadElement", new Part() {
            public int run() { return deadElement(a, 8); }
        }, outside + 8, 0);
        outcome("deadCast", new Part() {
            public int run() { return deadCast(lock); }
        }, "java.lang.ClassCastException: java.lang.Object", 0);
        outcome("deadArray", new Part() {
            public int run() { return deadArray(-1); }
        }, "java.lang.NegativeArraySizeException", 0);
        outcome("comparedWithItself", new Part() {
            public int run() { return comparedWithItself(null); }
        }, "java.lang.NullPointerException", 0);
        outcome("dividedByNothing", new Part() {
            public int run() { return dividedByNothing(null); }
        }, "java.lang.NullPointerException", 0);
        Check.equal("byPath, ints", byPath(true), 3);
        Check.equal("byPath, bytes", byPath(false), 7);
        Check.equal("literal", literal(), -21474);
        Check.equal("minusOne", minusOne(-1), Integer.MIN_VALUE);
        Check.equal("ends, least", ends(Integer.MIN_VALUE), 1);
        Check.equal("ends, most", ends(Integer.MAX_VALUE), 2);
        Check.equal("ends", ends(0), 3);
        int[] constants = {3, 9, -4, 8, 1};
        for (int i = 0; i < constants.length; i++)
            Check.equal("constants(" + i + ")", constants(i), constants[i]);
        outcome("select", new Part() {
            public int run() { return select(1, 0, null); }
        }, "1", 0);
        Check.equal("select, not a number", select(1.0, Double.NaN), 1.0);
        Check.equal("empty", empty(1000), 1024);
        Check.equal("emptyDown", emptyDown(12), 0);
        Check.done();
    }
}
