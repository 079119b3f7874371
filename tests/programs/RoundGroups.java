/**
 * Small loops over all lengths and limits at the ends of the ints: how often they go round, where they are left, and
 * what their counters hold afterwards.
 */
public class RoundGroups {
    private static final int LARGEST = 0x7fffffff, SMALLEST = 0x80000000;
    private static int after;

    static int up(int from, int to) {
        int s = 0, i;
        for (i = from; i < to; i++) {
            s = s * 3 + (i ^ 5);
            if (s == 1 << 20 || i - from > 40) break;
        }
        after = i;
        return s;
    }

    static int upTo(int from, int to) {
        int s = 0, i = from;
        do {
            s += i & 7;
            i += 3;
        } while (i <= to && s < 100);
        after = i;
        return s;
    }

    static int down(int from, int to) {
        int s = 0, i;
        for (i = from; i >= to; i -= 2) {
            s ^= i;
            if (from - i > 50) break;
        }
        after = i;
        return s;
    }

    static int plain(int n) {
        int s = 1;
        for (int i = 0; i < n; i++) s = s * 5 ^ i;
        return s;
    }

    static int steps(int from, int to, int by) {
        int n = 0, i;
        for (i = from; i < to; i += by) if (++n > 60) break;
        after = i;
        return n;
    }

    static int mark(byte[] a, int by) {
        int k;
        for (k = by; k < a.length; k += by) a[k]++;
        return k;
    }

    // A length may be so close to the largest int that a few steps more are none.
    static int downToLength(byte[] a) {
        int s = 0;
        for (int i = LARGEST; i > a.length; i -= 100000000) s = s * 3 + i;
        return s;
    }

    static int prefix(int[] a, int[] p, int n) {
        for (int i = 0; i < n; i++) p[i + 1] = p[i] + a[i];
        return p[n];
    }

    static int search(int[] a, int x) {
        for (int i = a.length - 1; i >= 0; i--) if (a[i] == x) return i;
        return -1;
    }

    static double sum(double[] a, int n) {
        double s = 0;
        for (int i = 0; i < n; i++) s += a[i] * i;
        return s;
    }

    static int everyThird(int[] a) {
        int s = 0, i;
        for (i = a.length - 1; i >= 0; i -= 3) s = s * 7 + a[i];
        after = i;
        for (i = 1; i < a.length; i += 3) s = s * 7 + a[i];
        after = after * 50 + i;
        return s;
    }

    // Elements on both sides of the step.
    static int pairs(int[] a) {
        int s = 0, i = 0;
        while (i < a.length - 1) {
            s = s * 7 + a[i];
            i++;
            s ^= a[i];
        }
        return s;
    }

    static int rows(int[][] t, int column) {
        int s = 0;
        for (int i = 0; i < t.length; i++) s += t[i][column];
        return s;
    }

    // The first test of `i` is known to fail, so rounds begin behind it and end with it.
    static int guarded(int from, int to) {
        int i = (from & 1) + 2;
        while (i < to) {
            if (i >= 200) throw new ArithmeticException("" + i);
            i += 3;
        }
        return i;
    }

    // One comparison tests both ends: what is negative leaves the loop, too.
    static int inside(int i, int[] a) {
        int s = a[0];
        do s += i++; while (i >= 0 && i < a.length);
        return s;
    }

    private int start;

    // Only the compiler's later passes know where it starts: beyond its end.
    static int once() {
        RoundGroups o = new RoundGroups();
        o.start = 500;
        int s = 0, i = o.start;
        do {
            s += i;
            i++;
        } while (i < 100);
        return s;
    }

    static int byElement(int[] a, int n) {
        a[2] = 50;
        int s = 0, i = 0, rounds = 0;
        do {
            s += i;
            if (++rounds > 1000) break;
            i += a[2];
        } while (i < n);
        return s;
    }

    static int same(int a) {
        if (a == -77) System.out.println(a);
        return a;
    }

    // Leaves numbers on the stack, where a method finds them that reads a local too early.
    static int litter(int a) {
        int b = same(a), c = same(a), d = same(a), e = same(a), f = same(a), g = same(a), h = same(a), i = same(a);
        same(1);
        return b + c + d + e + f + g + h + i;
    }

    static int afterLitter(int[] a, int n) {
        litter(5000);
        return byElement(a, n);
    }

    // `k` and `m` are only counted: that may be done once, before the loop.
    static int counted(int[] a, int from, int to, int by) {
        int k = 0, m = 0;
        for (int i = from; i < to; i++) { a[0]++; k += 3; }
        for (int i = from; i <= to; i += 3) { a[0]++; m -= by; }
        for (int i = to; i > from; i -= 2) { a[0]++; k += by; }
        for (int i = to; i >= from; i--) { a[0]++; m += 7; }
        int i = -5;
        do { a[i + 5]++; k -= 9; } while (++i < to);
        i = to;
        do { a[0]++; m += by; i -= 4; } while (i >= from);
        return k * 31 + m;
    }

    public static void main(String[] args) {
        int[] ends = {SMALLEST, SMALLEST + 1, SMALLEST + 20, -9, -1, 0, 1, 2, 3, 4, 5, 13, 18, LARGEST - 20, LARGEST - 3,
            LARGEST - 1, LARGEST};
        for (int i = 0; i < ends.length; i++) {
            StringBuffer line = new StringBuffer("" + ends[i]);
            for (int k = 0; k < ends.length; k++) {
                line.append(' ').append(up(ends[i], ends[k])).append('/').append(after);
                line.append(' ').append(upTo(ends[i], ends[k])).append('/').append(after);
                line.append(' ').append(down(ends[i], ends[k])).append('/').append(after);
                line.append(' ').append(steps(ends[i], ends[k], 1 + (k & 3))).append('/').append(after);
                line.append(' ').append(steps(ends[k], 30, ends[i])).append('/').append(after);
            }
            System.out.println(line);
        }
        for (int n = 0; n < 24; n++) {
            byte[] marks = new byte[n * 3];
            int[] a = new int[n], p = new int[n + n % 2];
            double[] d = new double[n];
            int[][] t = new int[n][n % 7 == 3 ? 2 : 3];
            for (int i = 0; i < n; i++) d[i] = a[i] = t[i][1] = i * 7 % 10;
            if (n % 5 == 4) t[n - 2] = null;
            StringBuffer line = new StringBuffer(n + " " + plain(n) + " " + mark(marks, 1 + n % 4) + " " + search(a, n % 9));
            line.append(' ').append(everyThird(a)).append('/').append(after).append(' ').append(pairs(a));
            try {
                line.append(' ').append(sum(d, n)).append(' ').append(rows(t, n % 3)).append(' ').append(prefix(a, p, n));
                line.append(' ').append(sum(d, n + 1));
            } catch (RuntimeException e) {
                line.append(' ').append(e);
            }
            for (int i = 0; i < p.length; i++) line.append(' ').append(p[i] + marks[i]);
            System.out.println(line);
        }
        for (int to = 0; to < 230; to += to < 20 || to > 190 ? 1 : 20) {
            try {
                System.out.println(to + " " + guarded(to, to) + " " + guarded(to + 1, to));
            } catch (ArithmeticException e) {
                System.out.println(to + " " + e.getMessage());
            }
        }
        for (int i = 0; i < ends.length; i++) {
            try {
                System.out.println(ends[i] + " " + (ends[i] > 0 || i < 5 ? mark(new byte[99], ends[i]) : 0));
            } catch (ArrayIndexOutOfBoundsException e) {
                System.out.println(ends[i] + " " + e.getMessage());
            }
        }
        try {
            System.out.println(downToLength(new byte[1900000000]));
        } catch (OutOfMemoryError e) {
            System.out.println("no room for that");
        }
        int[] few = new int[30];
        System.out.println(once());
        for (int i = -9; i < 12; i++) {
            System.out.println(i + " " + afterLitter(few, i * 37) + " " + inside(i, few) + " " + counted(few, i / 2, i, i * i)
                + " " + counted(few, 3, i, -i));
        }
    }
}
// run:
// run: VORL_COMPILEOPT=NLOOPVERSIONING
