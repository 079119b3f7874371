// run: VORL_COMPILEOPT=NINLINING
// run: VORL_COMPILEOPT=NINLINING;UNWIND_STACK
// run: VORL_COMPILEOPT=NINLINING;NSHRINKWRAP
// run:
//
// Methods that return, or raise, before they need a frame: whoever calls them keeps its values, and stack traces name all
// frames.

public class EarlyReturns {
    int value;
    EarlyReturns next;

    EarlyReturns(int value, EarlyReturns next) {
        this.value = value;
        this.next = next;
    }

    static int calls;

    // One return without a frame, two places that build it.
    static int ackermann(int m, int n) {
        if (m == 0) return n + 1;
        if (n == 0) return ackermann(m - 1, 1);
        return ackermann(m - 1, ackermann(m, n - 1));
    }

    // Words beyond the third lie in the caller's frame, and are read from both sides.
    static long many(long a, int b, int c, int d, long e) {
        if (d < c) return e;
        if (b == 0) return a ^ d;
        return many(a + e, b - 1, c, d, e * 3) + many(e, b - 2 < 0 ? 0 : b - 2, d, c, a) - b;
    }

    // More values than the registers that a caller gives away.
    static int crowded(int[] a, int i, int j) {
        int p = a[i], q = a[j], r = a[i + 1], s = a[j + 1], t = a[i + j];
        if (p < q) return (p ^ q) + (r ^ s) * t + (p - r) * (q - s);
        return crowded(a, j, i) + p * q + r * s + t;
    }

    // The early paths need a frame after all, a large one, over which they then reach for `d`.
    static int distant(int a, int b, int c, int d) {
        if (c > 100) return b;
        if (d == 5) {
            int p = a * b, q = a ^ b, r = a - b, s = a | b, t = a & b, u = a + b;
            return (p ^ q) + (r ^ s) * t + (p - r) * (q - s) - u * p + t * u;
        }
        int e = a * 3 ^ b, f = e * 5 ^ b, g = f * 7 ^ b, h = g * 9 ^ b, i = h * 3 ^ b, j = i * 5 ^ b, k = j * 7 ^ b, l = k * 9 ^ b;
        int m = l * 3 ^ a, n = m * 5 ^ a, o = n * 7 ^ a, p = o * 9 ^ a, q = p * 3 ^ a, r = q * 5 ^ a, s = r * 7 ^ a, t = s * 9 ^ a;
        int u = t * 3 ^ b, v = u * 5 ^ b, w = v * 7 ^ b, x = w * 9 ^ b, y = x * 3 ^ b, z = y * 5 ^ b, A = z * 7 ^ b, B = A * 9 ^ b;
        int C = B * 3 ^ a, D = C * 5 ^ a, E = D * 7 ^ a, F = E * 9 ^ a, G = F * 3 ^ a, H = G * 5 ^ a, I = H * 7 ^ a, J = I * 9 ^ a;
        int rest = distant(a, b, 0, 5);
        rest += (e ^ f) * (g ^ h) + (i ^ j) * (k ^ l) + (m ^ n) * (o ^ p) + (q ^ r) * (s ^ t);
        return rest + (u ^ v) * (w ^ x) + (y ^ z) * (A ^ B) + (C ^ D) * (E ^ F) + (G ^ H) * (I ^ J);
    }

    // Both kinds of paths meet in one return.
    static int meeting(EarlyReturns list, int depth) {
        int result = 0;
        if (list != null) {
            if (list.value > depth) result = list.value;
            else result = meeting(list.next, depth + 1) + list.value;
        }
        return result * 7;
    }

    // Raises on its way to the first test, or behind a call.
    static int raising(EarlyReturns list, int[] a, int i) {
        int key = list.value;
        if (a[i] == key) return 100 / (key - i);
        calls++;
        return raising(list.next, a, i + 1) + key * i;
    }

    // A loop right behind the first test.
    static int looping(int n, int step) {
        if (n <= step) return n;
        int sum = 0;
        for (int i = 0; i < n; i += step) sum += looping(i >> 2, step) ^ i;
        return sum;
    }

    // Holds values in all registers while it waits.
    static int catching(EarlyReturns list, int[] a, int i) {
        int b = i * 3 + calls, c = b ^ 0x55, d = c * b, e = d - c, f = e ^ b;
        int result = raising(list, a, i);
        for (int k = 0; k < 3; k++) result = result * b + (c ^ d) - e * f + k;
        return result;
    }

    static void attempt(EarlyReturns list, int[] a, int i) {
        int before = i * 31 + a.length, product = before * a.length, sum = before + product;
        try {
            System.out.println(catching(list, a, i));
        } catch (RuntimeException e) {
            System.out.println(e + " " + before + " " + product + " " + sum + " " + (before ^ sum));
            Inlining.trace(e);
        }
        System.out.println(before * 3 + product * 5 + sum * 7);
    }

    static int depth(int[] counter, EarlyReturns end) {
        if (end != null) return end.value;
        counter[0]++;
        return depth(counter, end) + 1;
    }

    // Who does not find room for its frame has not begun.
    void visit(int[] counter) {
        counter[0]++;
        if (value < 0) return;
        counter[1]++;
        visit(counter);
        calls++;
    }

    public static void main(String[] args) {
        System.out.println(ackermann(2, 9) + " " + looping(200, 3));
        System.out.println(many(0x123456789L, 9, 4, 7, -5) + " " + many(1, 0, 2, 1, 77L << 40));
        int[] a = {5, 9, 2, 8, 1, 7, 3};
        System.out.println(crowded(a, 1, 2) + " " + crowded(a, 2, 1) + " " + crowded(a, 0, 3));
        System.out.println(distant(3, 4, 5, 6) + " " + distant(7, 8, 101, 6));
        EarlyReturns list = null;
        for (int i = 0; i < 9; i++) {
            list = new EarlyReturns(i % 4 + 1, list);
            System.out.println(meeting(list, i / 2));
        }
        attempt(list, a, 0);  // an index out of bounds, two calls deep or more
        attempt(new EarlyReturns(5, null), a, 0);  // an answer
        attempt(new EarlyReturns(6, null), a, 1);  // null
        attempt(new EarlyReturns(2, null), a, 2);  // a division by zero
        attempt(null, a, 3);
        int[] counter = {0};
        try {
            depth(counter, null);
        } catch (StackOverflowError e) {
            System.out.println(counter[0] > 1000);
        }
        int[] visits = {0, 0};
        try {
            new EarlyReturns(0, null).visit(visits);
        } catch (StackOverflowError e) {
            System.out.println(visits[0] - visits[1]);
        }
    }
}
