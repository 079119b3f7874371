/**
 * What generated classes extend: the state that their methods work on, arguments for them, and the checksum
 * over all that they do.
 */
abstract class Generated {
    private static final int[] ENDS = {-2147483648, -2147483647, -2147483640, -1073741824, -65536, -129, -7,
        -1, 0, 1, 2, 5, 9, 20, 30, 255, 32768, 0x1FFFFFFF, 0x20000000, 0x3FFFFFFF, 0x40000000, 2147483640,
        2147483646, 2147483647};

    static int i0, i1, i2;
    static long l0, l1;
    static byte b0;
    static short s0;
    static char c0;
    static boolean z0;
    static float f0;
    static double d0;
    static int[] ia;
    static long[] la;
    static byte[] ba;
    static short[] sa;
    static char[] ca;
    static boolean[] za;
    static float[] fa;
    static double[] da;
    static int[][] iaa;
    static Thing plain, special, kept;

    /** Loops that might never end count it down. */
    static int fuel;

    private static int sum, seed;
    private static final Object[] made = new Object[40];
    private static int count;

    /** How often each is called, each time with other arguments. */
    int rounds() { return 12; }

    /** Calls the method of this number, and adds up what it answers. */
    abstract void test(int method) throws Throwable;

    static void start() { sum = 0; }

    /** Sets everything up for one call. */
    static void begin(int round) {
        seed = round * 0x2F6E2B1 + 12345;
        count = 0;
        fuel = 200;
        i0 = 5;
        i1 = -7;
        i2 = 0x12345678;
        l0 = 0x123456789ABCDEFL;
        l1 = -3;
        b0 = -100;
        s0 = 30000;
        c0 = 50000;
        z0 = true;
        f0 = 1.5f;
        d0 = -0.375;
        ia = new int[8];
        la = new long[8];
        ba = new byte[8];
        sa = new short[8];
        ca = new char[8];
        za = new boolean[8];
        fa = new float[8];
        da = new double[8];
        iaa = new int[][] {ia, {1, 2, 3, 4, 5, 6, 7, 8}};
        for (int i = 0; i < 8; i++) {
            ia[i] = i * 0x11111111 - 3;
            la[i] = (long) i * 0x123456789L - 5;
            ba[i] = (byte) (i * 50);
            sa[i] = (short) (i * 10000);
            ca[i] = (char) (i * 10000);
            za[i] = i % 3 == 0;
            fa[i] = i - 3.5f;
            da[i] = i * 0.25 - 1;
        }
        plain = new Thing(3);
        special = new Special(4);
        plain.next = special;
        special.next = plain;
        kept = null;
    }

    static int next(int n) {
        seed = seed * 1103515245 + 12345;
        return (seed >>> 8) % n;
    }

    static int anInt() { return next(3) == 0 ? ENDS[next(ENDS.length)] : next(24) - 3; }

    /** One of these numbers, or the one before or behind it. */
    static int near(int[] all) { return all[next(all.length)] + (next(3) == 0 ? next(3) - 1 : 0); }

    /** How deep a method may call itself. */
    static int aFew() { return next(9) == 0 ? 300 : next(16) - 1; }

    static long aLong() {
        int kind = next(4);
        return kind == 0 ? anInt()
            : kind == 1  ? (long) anInt() << 32
            : kind == 2  ? (long) anInt() << 31
                         : next(20);
    }

    /** Small and with few bits behind the point, so that sums and products of a few are exact. */
    static double aDouble() { return next(4) == 0 ? 0 : (next(2000) - 1000) / 16.0; }

    static float aFloat() { return (float) aDouble(); }

    static boolean aBoolean() { return next(2) == 0; }

    static Thing aThing() {
        int kind = next(12);
        return kind == 0 ? null : kind < 5 ? plain : kind < 8 ? special : (Thing) keep(new Thing(next(9)));
    }

    static String aText() {
        int kind = next(12);
        return kind == 0 ? null : kind < 3 ? "" : "some text that is cut".substring(next(4), 5 + next(17));
    }

    static int length(String s) { return s == null ? -1 : s.length(); }

    static Object anObject() {
        Object[] all = {null, plain, special, "text", ia, la, iaa, made, aText(), new Integer(7)};
        return all[next(all.length)];
    }

    static int aLength() { return next(6) == 0 ? next(3) : next(30); }

    /** What was made before may be given again: then two arguments are the same. */
    private static Object another(Object like) {
        if (next(12) == 0) return null;
        if (next(4) > 0 || count == 0) return like;
        Object old = made[next(count)];
        return old != null && old.getClass() == like.getClass() ? old : like;
    }

    /** Remembers an object until the end of the call; what lies behind it is looked at, too. */
    static Object keep(Object o) {
        if (count > made.length - 2) return o;
        made[count++] = o;
        made[count++] = new int[] {70001, 140002, 210003, 280004};
        return o;
    }

    static int[] ints() {
        int[] a = new int[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = next(9) == 0 ? ENDS[next(ENDS.length)] : next(40) - 5;
        return (int[]) another(keep(a));
    }

    static long[] longs() {
        long[] a = new long[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = aLong();
        return (long[]) another(keep(a));
    }

    static byte[] bytes() {
        byte[] a = new byte[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = (byte) anInt();
        return (byte[]) another(keep(a));
    }

    static char[] chars() {
        char[] a = new char[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = (char) anInt();
        return (char[]) another(keep(a));
    }

    static double[] doubles() {
        double[] a = new double[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = aDouble();
        return (double[]) another(keep(a));
    }

    static short[] shorts() {
        short[] a = new short[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = (short) anInt();
        return (short[]) another(keep(a));
    }

    static float[] floats() {
        float[] a = new float[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = aFloat();
        return (float[]) another(keep(a));
    }

    static boolean[] booleans() {
        boolean[] a = new boolean[aLength()];
        for (int i = 0; i < a.length; i++) a[i] = aBoolean();
        return (boolean[]) another(keep(a));
    }

    /** Rows of different lengths, some of them the same one or none. */
    static int[][] rows() {
        int[][] a = new int[next(8) == 0 ? next(4) : 4 + next(4)][];
        for (int i = 0; i < a.length; i++) a[i] = ints();
        return (int[][]) another(keep(a));
    }

    /** Whether this thread holds the object's monitor: after a call only where an exit was lost. */
    static int held(Object o) {
        if (o == null) return 0;
        try {
            o.notify();
            return 1;
        } catch (IllegalMonitorStateException e) {
            return 0;
        }
    }

    static void await(Thread t) {
        try {
            t.join();
        } catch (InterruptedException e) {
            add(e);
        }
    }

    /** Tells that the program came here. */
    static int log(int x) {
        add(x);
        return x;
    }

    /** What is in an array or an object that only its method knows. */
    static int within(Object o) {
        add(o);
        return 1;
    }

    static void add(Object o) {
        if (o instanceof int[]) {
            int[] a = (int[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof long[]) {
            long[] a = (long[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof byte[]) {
            byte[] a = (byte[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof char[]) {
            char[] a = (char[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof double[]) {
            double[] a = (double[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof short[]) {
            short[] a = (short[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof float[]) {
            float[] a = (float[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof boolean[]) {
            boolean[] a = (boolean[]) o;
            for (int i = 0; i < a.length; i++) add(a[i]);
        } else if (o instanceof int[][]) {
            int[][] a = (int[][]) o;
            for (int i = 0; i < a.length; i++) add((Object) a[i]);
        } else if (o instanceof Thing) {
            ((Thing) o).addFields();
        } else if (o instanceof String) {
            add(o.hashCode());
        } else {
            add(o == null ? -1 : -2);
        }
        add(held(o));
    }

    static int sum() { return sum; }

    static void end() {
        for (int i = 0; i < count; i++) add(made[i]);
        add(i0 ^ i1 * 3 ^ i2 * 5 ^ b0 * 7 ^ s0 * 11 ^ c0 * 13 ^ (z0 ? 17 : 0));
        add(l0);
        add(l1);
        add(f0);
        add(d0);
        for (int i = 0; i < 8; i++) {
            add(ba[i] * 3 ^ sa[i] * 5 ^ ca[i] * 7 ^ (za[i] ? 11 : 0));
            add(la[i]);
            add(fa[i]);
            add(da[i]);
        }
        add((Object) ia);
        add((Object) iaa);
        if (plain != null) plain.addFields();
        if (special != null) special.addFields();
        add((Object) kept);
    }

    static void add(int i) { sum = sum * 31 + i; }

    static void add(long l) { add((int) l ^ (int) (l >>> 32) * 7); }

    static void add(float f) { add(Float.floatToIntBits(f)); }

    static void add(double d) { add(Double.doubleToLongBits(d)); }

    static void add(boolean z) { add(z ? 1 : 0); }

    static void add(Thing t) { add(t == null ? -1 : t.own); }

    /**
     * Its message and stack trace, too. Of a method that has called itself only the last frame counts: what
     * calls itself at its end goes round in a loop.
     */
    static void add(Throwable e) {
        add(e.getClass().getName().hashCode());
        if (e instanceof StackOverflowError) return;  // wherever the stack ends
        java.io.ByteArrayOutputStream out = new java.io.ByteArrayOutputStream();
        e.printStackTrace(new java.io.PrintStream(out));
        String text = out.toString(), before = null;
        for (int from = 0, to; (to = text.indexOf('\n', from)) >= 0; from = to + 1) {
            String line = text.substring(from, to),
                   method = line.substring(0, Math.max(line.indexOf('('), 0));
            if (!method.equals(before)) add(line.hashCode());
            before = method;
        }
    }

    /**
     * Cuts a number down, so that sums and products of a few of them neither overflow nor come near zero
     * without being zero: at the ends of the range, compiled code may keep more than the type holds.
     */
    static float cut(float f) {
        if (f - f != 0) return f;
        return f >= 1024 || f <= -1024 ? 0.75f : (int) (f * 1024) / 1024f;
    }

    static double cut(double d) {
        if (d - d != 0) return d;
        return d >= 1048576 || d <= -1048576 ? 0.75 : (long) (d * 1048576) / 1048576.0;
    }
}

interface Callable {
    int viaInterface(int x);
}

class Thing implements Callable {
    final int own;
    int i;
    long l;
    byte b;
    char c;
    float f;
    double d;
    Thing next;

    Thing(int own) {
        this.own = own;
        i = own * 100;
        l = (long) own << 33;
        d = f = own;
    }

    int virtual(int x) { return x * own + i; }

    long wide(long x, int y) { return x - l * y; }

    public int viaInterface(int x) { return x ^ own; }

    synchronized int locked(int x) { return i = x + i; }

    Thing(int own, Thing next) {
        this(own);
        this.next = next;
    }

    synchronized int get() { return i; }

    synchronized Thing set(int x) {
        i = x;
        return this;
    }

    synchronized boolean more(int x) {
        if (i >= x) return false;
        i++;
        return true;
    }

    Thing me() { return this; }

    final Thing last() {
        Thing t = this;
        for (int k = 0; k < 5 && t.next != null; k++) t = t.next;
        return t;
    }

    final Thing self(int n) { return n <= 0 ? this : self((n & 7) - 1); }

    final void link(Thing t) { next = t; }

    final boolean same(Thing t) { return this == t; }

    static Thing or(Thing a, Thing b) { return a == null ? b : a; }

    static Thing most(Thing a, Thing b) { return a.i > b.i ? a : b; }

    static void swap(Thing a, Thing b) {
        int i = a.i;
        a.i = b.i;
        b.i = i;
    }

    /** Another name for the object stays behind, now and then. */
    static Thing kept(Thing t, int n) {
        if (n == 3) Generated.kept = t;
        return t;
    }

    private int hidden(int x) { return x - own; }

    int callsHidden(int x) { return hidden(x + 1) + 1; }

    /** Nobody overrides these. */
    int single(int x) { return (x += i) - own * x; }

    final int checked(int x) {
        if ((x & 15) == 7) throw new ArithmeticException();
        return i += x;
    }

    synchronized final int divided(int x) { return own / (x & 3); }

    public int hashCode() { return own; }

    public String toString() { return "Thing" + own; }

    void addFields() {
        Generated.add(i ^ b * 3 ^ c * 5);
        Generated.add(l);
        Generated.add(f);
        Generated.add(d);
        Generated.add(next);
    }
}

class Special extends Thing {
    Special(int own) { super(own); }

    int virtual(int x) { return super.virtual(x) ^ 0x5555; }

    long wide(long x, int y) { return x + y; }

    public int viaInterface(int x) { return x + 1; }
}
