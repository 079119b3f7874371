/** Operations that one machine sequence does together, and neighbours that look like them. */
public class Joined {
    static final int[] INTS = {0, 1, -1, 2, 7, -7, 9, 10, -10, 99, 100, 1000, 65535, -65536, 0x12345678, Integer.MAX_VALUE,
        Integer.MIN_VALUE, Integer.MIN_VALUE + 1};
    static final long[] LONGS = {0, 1, -1, 10, -10, 999, 1000, -1001, 1L << 31, 1L << 32, -(1L << 32), 4294967295L, 999999999999L,
        0x123456789ABCDEFL, Long.MAX_VALUE, Long.MIN_VALUE, Long.MIN_VALUE + 1};
    static final double[] DOUBLES = {0, -0.0, 1, -1, 0.5, 3, Double.NaN, Double.POSITIVE_INFINITY, Double.NEGATIVE_INFINITY};
    static int log;

    static void add(long x) { log = 31 * log + (int) (x ^ x >>> 32); }

    // ---- Quotient and remainder
    static String digits(int v) {
        char[] buffer = new char[12];
        int i = buffer.length;
        do {
            buffer[--i] = (char) ('0' + Math.abs(v % 10));
            v /= 10;
        } while (v != 0);
        return new String(buffer, i, buffer.length - i);
    }
    static void quotients(int a, int b) {
        add(a / 1000 * 7 + a % 1000);
        int rest = a % 60, quotient = a / 60;
        add(rest ^ quotient);
        int changed = a / 7;
        int old = a;
        a = changed;
        add(a % 7 + old % 7);  // of two values
        add((a + b) % 7 / 7 + (a - b) / 7 % 7);  // ... that lie in the same place
        int step = 0;
        try {
            int q = old / b;
            step = 1;
            int r = old % b;
            step = 2;
            add(q * 31 + r);
            r = old % (b - 1);
            step = 3;
            q = old / (b - 1);
            add(q * 31 + r);
            r = a % b;
            b = r | 1;
            add(a / b - r);  // by another divisor
            b = a / b;
            add(a % b);  // ... and another one
        } catch (ArithmeticException e) {
            add(step);
        }
    }
    static int rest;
    static int restOfIndex(int[] a, int i) {  // only behind the access is i known not to be negative
        rest = i % 7;
        return a[i] + i / 7;
    }
    static void quotients(long a, long b) {
        add(a / 1000 * 7 + a % 1000);
        add(a % 86400000 ^ a / 86400000);
        add(a / -10 - a % -10);
        try {
            add(a / b);
            add(a % b);
            add(a % (b - 1) + a / (b - 1));
        } catch (ArithmeticException e) {
            add(99);
        }
    }

    // ---- Ints that become longs, longs of which only the low word is wanted
    static void widths(int a, int b, long c) {
        add((long) a * b);
        add((long) a * b + a);
        add(c * a - b);
        add(a - c);
        add((long) a << 33 | b & 0xFFFFFFFFL);
        add((int) (c >>> 16) ^ (int) (c >> 40) + (int) (c << 7));
        add((int) (c * a) - (int) (c / 1000) + (int) (c + b));
        int high = (int) ((long) a * b >>> 32);
        add(high);
        if ((long) a + b > c) add(1);
        if (a == c) add(2);
        add((long) ((double) a * 3));
    }

    // ---- Bytes, shorts and chars
    static void narrow(byte[] b, short[] s, char[] c, int x) {
        int wide = 0;
        for (int i = 0; i < b.length; i++) {
            b[i] = (byte) (x + i);
            s[i] = (short) (x * b[i]);
            c[i] = (char) (s[i] + (b[i] & 0xFF));
            byte kept = (byte) (x >> i);
            b[i] += kept;
            c[i] ^= (char) kept;  // read twice
            s[i] = (byte) (s[i] >> 3);  // narrower than its element
            wide += (b[i] & 0x7F) + (b[i] & 0x1FF) + (s[i] & 0xFFFF) + (s[i] & 0xFF) + c[i];
            if (x % 8 == 0) wide++;
            if ((x + i) % 2 != 0) wide += 5;
            if ((x - i) % 4 < 0) wide += 7;
        }
        add(wide);
    }

    static int narrowed(byte[] b, int i, int x) {
        int value = 1;
        try {
            value = (byte) x;
            b[i] = (byte) value;
            value = 5;
        } catch (ArrayIndexOutOfBoundsException e) {
            return value;  // narrowed, though the store does not need that
        }
        return value;
    }

    // ---- What is compared with 0 right after it was computed
    static int count(int x) {
        int n = 0, y = x;
        while (x != 0) {
            x &= x - 1;
            n++;
        }
        do {
            n += y & 3;
            y >>>= 2;
        } while (y != 0);
        return n;
    }
    static int down(int n) {
        int s = 1, k = 3 * n;
        do s = s * 31 + n; while (--n != 0);
        do {
            s = s * 31 + k;
            k -= 3;
        } while (k != 0);
        return s;
    }
    static int signs(int a, int b) {
        int r = 0, x = a ^ b;
        if (x < 0) r += 1;
        x = a | 5;
        if (x > 0) r += 2;
        x = b & 0x80000001;
        if (x <= 0) r += 4;
        x = a + b;
        if (x < 0) r += 8;
        a += b;
        if (a < 0) r += 16;
        a -= b;
        if (a >= 0) r += 32;
        a += b;
        if (a == 0) r += 64;
        x = a >>> b;
        if (x != 0) r += 128;
        x = a << 1;
        if (x == 0) r += 256;
        b = b << 5 | b >>> 27;
        if (b < 0) r += 512;
        x = b >> 31;
        return x == 0 ? r : ~r;
    }

    static final Joined SHARED = new Joined();
    volatile int seen;
    int signOfSeen(int a, int b) {
        a &= b;
        seen = a;  // that others see it costs the flags
        if (a == 0) return 1;
        return a < 0 ? 2 : 3;
    }

    // ---- Sums that an address can hold, rotations, and what only looks like them
    static int sums(int x, int y) {
        int a = x * 3 + 1, b = x * 4 + y, c = (y << 3) - 7, d = 5 - x * 9, e = x * 5 + y, f = 2 * x + 2;
        int left = x << 5 | x >>> 27, right = x >>> 8 ^ x << 24, sum = (y << 31) + (y >>> 1);
        int other = x << 6 | x >>> 25, signed = x << 7 | x >> 25, mixed = x << 9 | y >>> 23, halves = x >>> 4 ^ x >>> 28;
        int high = x << 10, low = x >>> 22, one = high | y;
        x = x * 2 + x;
        y = y * 8 + 9;
        x = x << 1 | x >>> 31;
        y = x << 2 | y >>> 30;
        return (((((((((((((a * 31 + b) * 31 + c) * 31 + d) * 31 + e) * 31 + f) * 31 + left) * 31 + right) * 31 + sum) * 31
            + other) * 31 + signed) * 31 + mixed ^ x ^ y) * 31 + halves) * 31 + one) * 31 + low;
    }

    // ---- Floats: what is only stored, what is added up, what is read twice
    float field;
    static float floats(float[] a, Joined object, double d) {
        float sum = 0, product = 1;
        for (int i = 0; i < a.length; i++) {
            a[i] = a[i] * 0.1f + 3;
            sum += a[i] * a[i];
            float both = a[i] / 3;
            object.field = both;
            sum -= both;
            object.field += (float) (d * i);
            product = product * 1.1f + object.field;
            a[i] = i * 16777217;
        }
        return sum / product;
    }

    // ---- Compares of what lies on the stack: in each order, and with what is no number
    static int compares(double[] a, double x) {
        int n = 0;
        for (int i = 0; i < a.length; i++) {
            if (a[i] > x) n += 1;
            if (a[i] < x) n += 10;
            if (!(a[i] >= x)) n += 100;
            if (!(x <= a[i])) n += 1000;
            if (x == a[i]) n += 10000;
            if (a[i] != x) n += 100000;
            if (a[i] > 0) n += 1000000;
            n *= 3;
        }
        return n;
    }

    public static void main(String[] args) {
        for (int i = 0; i < INTS.length; i++) {
            System.out.print(digits(INTS[i]) + " ");
            add(count(INTS[i]) + down((INTS[i] & 31) + 1));
            for (int k = 0; k < INTS.length; k++) {
                quotients(INTS[i], INTS[k]);
                widths(INTS[i], INTS[k], LONGS[(i + k) % LONGS.length]);
                add(sums(INTS[i], INTS[k]));
                add(signs(INTS[i], INTS[k]));
                add(SHARED.signOfSeen(INTS[i], INTS[k]) + narrowed(new byte[9], INTS[k], INTS[i]));
            }
            narrow(new byte[9], new short[9], new char[9], INTS[i]);
            add(Float.floatToIntBits(floats(new float[9], new Joined(), INTS[i] / 7.0)));
        }
        System.out.println(log);
        try {
            restOfIndex(INTS, -5);
        } catch (ArrayIndexOutOfBoundsException e) {
            System.out.println(rest);
        }
        for (int i = 0; i < LONGS.length; i++)
            for (int k = 0; k < LONGS.length; k++) quotients(LONGS[i], LONGS[k]);
        System.out.println(log);
        for (int i = 0; i < DOUBLES.length; i++) System.out.print(compares(DOUBLES, DOUBLES[i]) + " ");
        System.out.println();
    }
}
