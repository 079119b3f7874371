/**
 * What generated classes extend: the state that their methods work on, and the checksum over all that they
 * do.
 */
abstract class Generated {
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
    static Thing plain, special;

    private static int sum;

    /** How many methods the class tests. */
    abstract int count();

    /** Calls the method of this number several times, and adds up its results. */
    abstract void test(int method);

    static void start() {
        sum = 0;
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
    }

    static int end() {
        add(i0 ^ i1 * 3 ^ i2 * 5 ^ b0 * 7 ^ s0 * 11 ^ c0 * 13 ^ (z0 ? 17 : 0));
        add(l0);
        add(l1);
        add(f0);
        add(d0);
        for (int i = 0; i < 8; i++) {
            add(ia[i] ^ ba[i] * 3 ^ sa[i] * 5 ^ ca[i] * 7 ^ (za[i] ? 11 : 0) ^ iaa[1][i] * 13);
            add(la[i]);
            add(fa[i]);
            add(da[i]);
        }
        plain.addFields();
        special.addFields();
        return sum;
    }

    static void add(int i) { sum = sum * 31 + i; }

    static void add(long l) { add((int) l ^ (int) (l >>> 32) * 7); }

    static void add(float f) { add(Float.floatToIntBits(f)); }

    static void add(double d) { add(Double.doubleToLongBits(d)); }

    static void add(boolean z) { add(z ? 1 : 0); }

    static void add(Thing t) { add(t == null ? -1 : t.own); }

    static void add(Throwable e) { add(e.getClass().getName().hashCode()); }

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

    private int hidden(int x) { return x - own; }

    int callsHidden(int x) { return hidden(x + 1) + 1; }

    /** Nobody overrides these. */
    int single(int x) { return (x += i) - own * x; }

    final int checked(int x) {
        if ((x & 15) == 7) throw new ArithmeticException();
        return i += x;
    }

    synchronized final int divided(int x) { return own / (x & 3); }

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
