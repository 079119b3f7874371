// run:
// run: VORL_SKIPSUBOPT=OFF VORL_SKIPMBNAME=odd
// run: VORL_SKIPSUBOPT=OFF VORL_SKIPMBNAME=even
/**
 * Calls between compiled and interpreted methods, in both directions and deep: every argument arrives, and what the
 * caller holds in registers is there afterwards.
 */
public class Registers {
    private static int sum;

    private static void note(int a) { sum = sum * 31 + a; }

    // One split of the arguments over registers and stack after the other. `odd` and `even` call each other, so that with
    // one of them interpreted each call goes over the border.
    private static int odd(int n) { return n == 0 ? 1 : even(n - 1) + 1; }

    private static int even(int n) { return n == 0 ? 0 : odd(n - 1) + 1; }

    private static int odd(int n, int a, int b) { return n == 0 ? a - b : even(n - 1, b, a) ^ n; }

    private static int even(int n, int a, int b) { return n == 0 ? b * 3 : odd(n - 1, a + b, a) + n; }

    private static long odd(int n, long a, int b) { return n == 0 ? a - b : even(n - 1, a + b, b * 3) ^ n; }

    private static long even(int n, long a, int b) { return n == 0 ? b - a : odd(n - 1, a * 5, b + 1) + n; }

    private static long odd(long a, long b, int n) { return n == 0 ? a : even(b + 1, a, n - 1) - a; }

    private static long even(long a, long b, int n) { return n == 0 ? b : odd(b, a ^ n, n - 1) + b; }

    private static double odd(int n, float a, Object o, double b, long c, int d, int e, short f) {
        return n == 0 || o == null ? a + b + c + d * e + f : even(n - 1, a + 1, o, b * 2, c - 3, e, d, (short) (f + 1)) - d;
    }

    private static double even(int n, float a, Object o, double b, long c, int d, int e, short f) {
        return n == 0 ? a * b : odd(n - 1, a / 2, n == 3 ? null : o, b - 1, c * 7, d + e, d, f) + e + f;
    }

    private final int own;

    private Registers(int own) { this.own = own; }

    private int odd(Registers other, int n, int a, long b) { return n == 0 ? own : other.even(this, n - 1, a + own, b << 1) * 3; }

    private int even(Registers other, int n, int a, long b) { return n == 0 ? own + a + (int) b : other.odd(this, n - 1, a, b + own) - a; }

    /** `a` waits for the call in another block, one word above the place of the quotient. */
    private static long shifted(Registers x, long a, int b) {
        a = b & a / 3;
        return wide + x.mix(a, b > 0 ? b : 7);
    }

    private static long wide = 1;

    private long mix(long a, int b) { return a * own + b; }

    /**
     * So many locals that `d` lies far from the end of the frame, until it is known that they need no place there. Four
     * values wait for the call, one for each register that it keeps.
     */
    private static int roomy(int a, int b, int c, int d) {
        int mask = (c | 1) & (d > 3 ? b : 1);
        int e = even(7, 8, 9) + (a * b ^ c) - mask;
        if (e > 0) {
            int f = e ^ c, g = f * e, h = g - f, i = h * g, j = i ^ h, k = j * i, l = k - j, m = l * k, n = m ^ l, o = n * m;
            int p = o - n, q = p * o, r = q ^ p, s = r * q, t = s - r, u = t * s, v = u ^ t, w = v * u, x = w - v, y = x * w;
            int z = y ^ x, aa = z * y, bb = aa - z, cc = bb * aa, dd = cc ^ bb;
            e = dd * cc - a;
        }
        return e;
    }

    /** Seven ints, more than there are registers that calls keep, live over each call of a loop. */
    private static int around(int n) {
        int a = 1, b = 2, c = 3, d = 4, e = 5, f = 6;
        long g = 7;
        Registers x = new Registers(11), y = new Registers(13);
        for (int i = 0; i < n; i++) {
            a += odd(i & 7);
            b ^= even(5) + a;
            c = c * 3 + (int) odd(i & 3, g, b);
            d -= x.odd(y, i % 5, c, a);
            e += d ^ b;
            f = f * 5 + e + (int) even(g, f, i & 3);
            g += f + (long) odd(i & 3, i, x, c, d, e, f, (short) a) + y.even(x, 4, e, g);
            note(a + b + c + d + e + f + (int) g);
        }
        return a ^ b ^ c ^ d ^ e ^ f ^ (int) g;
    }

    private static int weigh(int a, int b, int c, double d) {
        for (int i = 0; i < 3; i++) a = a * 31 + (b ^ c);
        return a == 0 ? weigh(1, b, c, d) : a + (int) d;  // so that no caller takes it in
    }

    private static int weigh(double d, int a, int b, int c) {
        for (int i = 0; i < 3; i++) a = a * 31 + (b ^ c);
        return a == 0 ? weigh(d, 1, b, c) : a - (int) d;
    }

    /**
     * `k` counts on when the words of the call are in their registers already, and takes that of the first, which comes back:
     * in front of the double, and behind it.
     */
    private static int pressed(int n) {
        int a = 1, b = 2, c = 3, k = 8;
        for (int i = 0; i < n; i++) {
            a += b ^ i;
            b += c * a;
            c += weigh(k++, a, b, 4.5);
        }
        for (int i = 0; i < n; i++) {
            a += b ^ i;
            b += c * a;
            c += weigh(4.5, k++, a, b);
        }
        return a ^ b ^ c ^ k;
    }

    public static void main(String[] args) {
        System.out.println(around(200) + " " + sum);
        System.out.println(roomy(3, 4, 5, 6) + " " + roomy(70, 80, 90, 1));
        System.out.println(odd(1000) + " " + even(999));
        System.out.println(pressed(9));
        System.out.println(shifted(new Registers(3), 0x123456789ABCDEFL, -1) + " " + shifted(new Registers(1), -1L << 40, -7));
    }
}
