/**
 * Loops of a few rounds whose number is known when compiling: upwards, downwards, over the ends of the ints, left in
 * the middle, within each other, and with counters that are read afterwards.
 */
public class ShortLoops {
    private static final int LARGEST = 0x7fffffff;
    private static int last;

    static int dot(int[] a, int[] b) {
        int s = 0;
        for (int i = 0; i < 4; i++) s += a[i] * b[3 - i];
        return s;
    }

    static int downwards(int[] a) {
        int s = 0, i;
        for (i = 6; i > 0; i -= 2) s = s * 7 + a[i] + (i > 3 ? i : -i);
        return s * 10 + i;
    }

    static int unequal(int[] a) {
        int i = 1;
        for (; i != 10; i += 3) a[i % 8] += i;
        return i;
    }

    static int overTheEnd(int n) {
        int s = 0;
        for (int i = LARGEST - 2; i > 0; i++) if (++s > 5) return -1;
        for (int i = LARGEST - 1; i <= LARGEST && s < n; i++) s++;
        return s;
    }

    static int leaves(int[] a, int x) {
        int i, n = 0;
        for (i = 0; i < 5; i++) {
            last = i;
            if (a[i] == x) break;
            if (a[i] < 0) continue;
            n += a[i] + i;
            if (n > 40) return n - i;
        }
        return i * 100 + n;
    }

    static int square(int[][] t, int y, int x) {
        int n = 0;
        for (int dy = -1; dy <= 1; dy++)
            for (int dx = -1; dx <= 1; dx++) {
                if (dy == 0 && dx == 0) continue;
                n = n * 2 + t[(y + dy + 4) % 4][x + dx] % 2;
                last = dy * 10 + dx;
            }
        return n;
    }

    static int triangle(long[] a) {
        long s = 0;
        for (int i = 0; i < 4; i++)
            for (int j = 0; j <= i; j++) s = s * 3 + a[i] - a[j] + (j == 2 ? i : 0);
        return (int) (s ^ s >> 32);
    }

    static int once(int[] a) {
        int n = 0;
        for (int i = 0; i < 1; i++) n += a[i];
        for (int i = 3; i < 2; i++) n += a[100 + i];
        int k = 0;
        do n += a[k++]; while (k < 3);
        return n + k;
    }

    static int caught(int[] a) {
        int i = 0, n = 0;
        for (; i < 4; i++) {
            try {
                n += 100 / a[i];
            } catch (ArithmeticException e) {
                n += i * 1000;
            } finally {
                last = i;
            }
        }
        return n;
    }

    static int twice(int[] a, int rounds) {
        int s = 0;
        for (int r = 0; r < rounds; r++) {
            for (int i = 0; i < 3; i++) s += a[i] / (a[i + 1] + 1);
            int t = 1;
            for (int i = 0; i < 3; i++, t += i) a[i] = a[i + 1] + t;
            a[3] = s + a[0] / a[2];
        }
        return s;
    }

    /** The limits are locals that never change, or seem to. */
    static int limits(int[] a, int k) {
        int n = 3, m = 2, s = 0;
        if (k == 3) m = 5;
        for (int i = 0; i < n; i++)
            for (int j = n; j > m - 1; j--) s = s * 5 + a[i] * j;
        for (int i = 0; i < m; i++) s += a[i] ^ i;
        return s;
    }

    /** Begins where another one was left. */
    static int goesOn(int[] a, int k) {
        int i = 0, from, s = 0;
        found: {
            do {
                from = i;
                if (a[from] > -k) break found;
                i++;
            } while (i < 4);
            return -1;
        }
        do {
            s = s * 10 + from;
            from++;
        } while (from < 6);
        return s;
    }

    static int run(int which, int[] a, int k) {
        switch (which) {
            case 0: return dot(a, a);
            case 1: return downwards(a);
            case 2: return unequal(a);
            case 3: return overTheEnd(k);
            case 4: return leaves(a, k);
            case 5: return square(new int[][] {a, {1, 2, 3, 4, 5, 6, 7}, {5, 5, 4, 5, 4, 4}, a}, k, k);
            case 6: return triangle(new long[] {k, -1L << 33, a.length, 7});
            case 7: return once(a);
            case 8: return caught(a);
            case 9: return limits(a, k);
            case 10: return goesOn(a, k);
            default: return twice(a, k);
        }
    }

    public static void main(String[] args) {
        for (int which = 0; which < 12; which++) {
            StringBuffer line = new StringBuffer("" + which);
            for (int n = 0; n < 10; n++)
                for (int k = -1; k < 5; k += 2) {
                    int[] a = new int[n];
                    for (int i = 0; i < n; i++) a[i] = (i * 5 + k) % 9 - 2;
                    last = -5;
                    String result;
                    try {
                        result = "" + run(which, a, k);
                    } catch (RuntimeException e) {
                        result = e.toString().substring(10);
                    }
                    int sum = last;
                    for (int i = 0; i < n; i++) sum = sum * 31 + a[i];
                    line.append(' ').append(result).append('/').append(sum);
                }
            System.out.println(line);
        }
    }
}
// run:
// run: VORL_COMPILEOPT=NDUPLPCNTR
