// run:
// run: VORL_COMPILEOPT=NLOOPVERSIONING
// run: VORL_COMPILEOPT=NLOOPCOMMONING
// run: VORL_COMPILEOPT=NDUPLPCNTR
/**
 * Loops that reach, miss or pass the ends of their arrays. Each leaves the same exception, index and
 * contents, and touches nothing else: the arrays before and after its own are looked at, too.
 */
public class LoopBounds {
    private static final int LARGEST = 0x7fffffff, SMALLEST = 0x80000000;
    private static int last, rounds;
    private static int[] shared;

    /** One loop; `n` is its limit, `from` where it starts. */
    private abstract static class Case { abstract int run(int[] a, int from, int n); }

    private static void show(String name, Case loop, int length, int from, int n) {
        int[] before = filled(16), a = length < 0 ? null : filled(length), after = filled(16);
        last = rounds = -1;
        String result;
        try {
            result = "" + loop.run(a, from, n);
        } catch (RuntimeException e) {
            result = e.toString();
        }
        System.out.println(name + " " + length + " " + from + " " + n + ": " + result + ", " + last + ", "
            + rounds + ", " + sum(a)
            + (sum(before) == sum(after) && sum(after) == sum(filled(16)) ? "" : " WROTE ELSEWHERE"));
    }

    private static int[] filled(int length) {
        int[] a = new int[length];
        for (int i = 0; i < a.length; i++) a[i] = i * 7 + 3;
        return a;
    }

    private static int sum(int[] a) {
        int sum = 0;
        for (int i = 0; a != null && i < a.length; i++) sum = sum * 31 + a[i];
        return sum;
    }

    /** Arrays shorter than the limit, as long, longer, and none. */
    private static void around(String name, Case loop, int from, int n) {
        for (int length = Math.max(n, from) - 2; length <= Math.max(n, from) + 3; length++)
            show(name, loop, length, from, n);
        show(name, loop, -1, from, n);
    }

    // ---- The loops themselves are static: what counts is how they are compiled

    static int flagged(int[] a, int i, int n, boolean done) {
        while (i <= n && !done) a[last = i++] = 1;
        return i;
    }

    static int bothArms(int[] a, int i, int n) {
        int s = 0;
        for (; i < n; i++) {
            if ((i & 1) == 0)
                a[i] = 1;
            else
                a[i] = 2;
            s += a[i];
        }
        return s;
    }

    static int ahead(int[] a, int i, int n) {
        int s = 0;
        for (; i < n; i++) {
            s += a[i + 2];
            rounds = i;
        }
        return s;
    }

    static int behind(int[] a, int i, int n) {
        int s = 0;
        for (; i <= n; i++) {
            s += a[i - 1];
            a[i - 1] = s;
        }
        return s;
    }

    static int innerDo(int[] b, int from, int n) {
        int s = 0;
        for (int round = 0; round < 3; round++) {
            int j = from;
            do {
                b[j] = round;
                s += j++;
            } while (j < n);
        }
        return s;
    }

    static int down(int[] a, int i, int n) {
        int s = 0;
        for (; i >= n; i--) s += a[i] = i;
        for (; i > n - 3; i--) s += a[i + 3]++;
        return s;
    }

    static int steps(int[] a, int from, int n) {
        int s = 0;
        for (int i = from; i < n; i += 3) s += ++a[i];
        for (int i = n; i > from; i -= 2) s += --a[i - 1];
        return s;
    }

    static int uneven(int[] a, int from, int n) {
        int i = from, k = from;
        while (i < n) {
            a[i] += k;
            if (a[k] % 3 != 0) i++;
            k++;
            i++;
            if (i > 1000) return -1;
        }
        return i + k;
    }

    static int twoLimits(int[] a, int from, int n) {
        int s = 0;
        for (int i = from, m = n + 2; i < m && i <= n; i++) {
            if (a[i] == 24) break;
            s += a[i] + a[from] + a[1];
        }
        return s;
    }

    static int nearLargest(int[] a, int i, int n) {
        int s = 0;
        do {
            s += a[(i & 7) + 1];
            if ((rounds = i) < 0) return s;  // it has wrapped
            a[i - (LARGEST - 9)] = s;
            i += 3;
        } while (i <= n);
        return s;
    }

    static int divides(int[] a, int from, int n) {
        int s = 0;
        for (int i = from; i < n; i++) {
            a[i] = s;
            s += 1000 / (a[i + 1] - 24);
            last = i;
        }
        return s;
    }

    static int changesArray(int[] a, int from, int n) {
        int[] b = a;
        for (int i = from; i < n; i++) {
            b[i]++;
            if (i == from + 2) b = new int[n - 1];
        }
        shared = a;
        for (int i = from; i < n; i++) {
            shared[i]++;
            if (i == from + 1) shared = new int[n - 1];
        }
        return b.length;
    }

    static int rows(int[][] table, int k, int n) {
        int s = 0;
        for (int i = 1; i <= n; i++) {
            s += table[k][i - 1] * table[k + 1][i];
            table[k + 1][i] = s;
            if (s % 5 == 0) table[k + 1] = table[k];
        }
        return s;
    }

    static int caught(int[] a, int from, int n) {
        int i = from;
        try {
            for (; i < n; i++) a[i] = -i;
        } catch (ArrayIndexOutOfBoundsException e) {
            return -i;
        }
        return i;
    }

    static long wide(long[] a, byte[] b, int n) {
        long s = 0;
        for (int i = 0; i < a.length; i++) {
            s += a[i] += b[i];
            b[i] = (byte) n;
        }
        return s;
    }

    // Nothing but the branch that throws bounds the index, and it may compare with a negative number.
    static int refused(int[] a, int i, int n) {
        int done = 0;
        do {
            if (i >= n) throw new IllegalArgumentException("" + i);
            a[i++] = 1;
        } while (++done < 50);
        return i;
    }

    public static void main(String[] args) {
        Case flagged = new Case() {
            int run(int[] a, int from, int n) { return flagged(a, from, n, false); }
        };
        Case stopped = new Case() {
            int run(int[] a, int from, int n) { return flagged(a, from, n, true); }
        };
        Case arms = new Case() {
            int run(int[] a, int from, int n) { return bothArms(a, from, n); }
        };
        Case ahead = new Case() {
            int run(int[] a, int from, int n) { return ahead(a, from, n); }
        };
        Case behind = new Case() {
            int run(int[] a, int from, int n) { return behind(a, from, n); }
        };
        Case innerDo = new Case() {
            int run(int[] a, int from, int n) { return innerDo(a, from, n); }
        };
        Case down = new Case() {
            int run(int[] a, int from, int n) { return down(a, from, n); }
        };
        Case steps = new Case() {
            int run(int[] a, int from, int n) { return steps(a, from, n); }
        };
        Case uneven = new Case() {
            int run(int[] a, int from, int n) { return uneven(a, from, n); }
        };
        Case limits = new Case() {
            int run(int[] a, int from, int n) { return twoLimits(a, from, n); }
        };
        Case largest = new Case() {
            int run(int[] a, int from, int n) { return nearLargest(a, from, n); }
        };
        Case divides = new Case() {
            int run(int[] a, int from, int n) { return divides(a, from, n); }
        };
        Case changes = new Case() {
            int run(int[] a, int from, int n) { return changesArray(a, from, n); }
        };
        Case caught = new Case() {
            int run(int[] a, int from, int n) { return caught(a, from, n); }
        };
        Case refused = new Case() {
            int run(int[] a, int from, int n) { return refused(a, from, n); }
        };
        Case rows = new Case() {
            int run(int[] a, int from, int n) {
                return rows(new int[][] {a, filled(n), a, filled(n + 1), filled(n + 1), null}, from, n);
            }
        };
        Case wide = new Case() {
            int run(int[] a, int from, int n) {
                return (int) wide(a == null ? null : new long[a.length], new byte[n], from);
            }
        };
        for (int from = -1; from <= 1; from++) {
            around("flagged", flagged, from, 9);
            around("arms", arms, from, 8);
            around("ahead", ahead, from, 8);
            around("behind", behind, from, 8);
            around("steps", steps, from, 8);
            around("uneven", uneven, from, 12);
            around("limits", limits, from, 7);
            around("divides", divides, from, 8);
            around("changes", changes, from, 6);
            around("caught", caught, from, 8);
            around("refused", refused, from, 8);
            around("down", down, 8, from);
        }
        around("stopped", stopped, 0, 9);
        around("wide", wide, 3, 6);
        for (int from = 0; from <= 4; from++) around("rows", rows, from, 6);
        for (int length = 3; length <= 8; length++) {
            show("inner do", innerDo, length, 5, 0);
            show("inner do", innerDo, length, 2, 7);
        }
        int[][] extremes = {{0, LARGEST}, {LARGEST - 2, LARGEST}, {SMALLEST, SMALLEST + 3}, {SMALLEST, 5},
            {LARGEST, SMALLEST}, {3, SMALLEST}, {LARGEST, LARGEST}};
        for (int i = 0; i < extremes.length; i++) {
            int from = extremes[i][0], n = extremes[i][1];
            show("flagged", flagged, 9, from, n);
            show("arms", arms, 9, from, n);
            show("ahead", ahead, 9, from, n);
            show("behind", behind, 9, from, n);
            show("down", down, 9, from, n);
            show("inner do", innerDo, 9, from, n);
            show("limits", limits, 9, from, n);
            show("refused", refused, 9, from, n);
        }
        for (int from = LARGEST - 9; from > 0; from++) show("largest", largest, 10, from, LARGEST);
    }
}
