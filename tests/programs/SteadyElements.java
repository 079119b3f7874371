/**
 * Loops that read the same row or the same limit in each round: rows that are missing, too short, or several times
 * the same, elements that the loop itself changes under another name, and loads that are never reached. Each leaves
 * the same exception and contents.
 */
public class SteadyElements {
    private static final int[] PLACES = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11};
    private static int[][] other;

    /** One loop over the rows `t`; `i` and `n` are what it likes. */
    private abstract static class Case {
        final String name;
        Case(String name) { this.name = name; }
        abstract int run(int[][] t, int i, int n);
    }

    static int path(int[][] t, int i, int n) {
        for (int j = 1; j < n; j++) t[i][j] = Math.min(t[i - 1][j - 1], t[i][j - 1]) + t[i - 1][j] + j;
        return t[i][0];
    }

    static int sometimes(int[][] t, int i, int n) {
        int s = 0;
        for (int j = 0; j < n; j++) {
            t[0][j]++;
            if (j % 3 == 2) s += t[i][j] + t[i + 1][2];
        }
        return s;
    }

    static int never(int[][] t, int i, int n) {
        int s = 0;
        for (int j = 0; j < n; j++) {
            s += t[0][j];
            if (s < 0) s += t[i + 100][j] + t[-1][j];
        }
        return s;
    }

    static int ownLimit(int[][] t, int i, int n) {
        int[] a = t[0], b = t[i];
        for (int j = 0; j < b[1]; j++) a[j] = j < 4 ? n : j;
        return a[1];
    }

    static int newArray(int[] a, int[] b, int n) {
        int[] best = new int[n + 1];
        for (int c = n; c >= a[0]; c--) best[c] = Math.max(best[c], best[c - a[0]] + b[1]) + c;
        if (n == 5) a = best;
        for (int c = 0; c < a[2]; c++) best[c] += a[2] - 1;
        return best[n] + best[0];
    }

    static int madeOrNot(int a, int b, int c, int[] x, int[] y) {
        if (c == 5) x = new int[8];
        for (int j = 0; j < y[1]; j++) x[j] = y[1] - 1;
        return x[0] + a + b;
    }

    static int exchanged(int[][] t, int i, int n) {
        int s = 0;
        for (int j = 0; j < n; j++) {
            s = s * 3 + t[i][j];
            if (j == 2) t[i] = t[0];
        }
        return s;
    }

    static int exchangedElsewhere(int[][] t, int i, int n) {
        int s = 0;
        for (int j = 0; j < n; j++) {
            s = s * 3 + t[i][j];
            other[i] = t[0];
        }
        return s;
    }

    static int deep(int[][][] t, int i, int n) {
        int s = 0;
        for (int j = 0; j < n; j++) s += t[i][i + 1][j] += j;
        return s;
    }

    static int neighbours(int[][] t, int y, int x) {
        int n = 0;
        for (int dy = -1; dy <= 1; dy++)
            for (int dx = -1; dx <= 1; dx++)
                if ((dx != 0 || dy != 0) && t[y + dy][x + dx] > 3) n++;
        return n;
    }

    static int multiply(int[][] t, int i, int n) {
        for (int j = 0; j < n; j++) {
            int s = 0;
            for (int k = 0; k < n; k++) s += t[i][k] * t[k][j];
            t[0][j] = s;
        }
        return t[0][0];
    }

    /** Only the loop finds out whether there are rows. */
    static int asked(Object rows, int n) {
        int s = rows.hashCode() & 0;
        for (int j = 0; j < n; j++)
            if (rows instanceof int[][]) s += ((int[][]) rows)[1][j];
        return s;
    }

    /** There are more indexes than are looked at before a loop, so the row that limits it is not loaded there. */
    static int crowded(int[][] t, int n) {
        int[] a = new int[12], p = PLACES;
        int b = p[0], c = p[1], d = p[2], e = p[3], f = p[4], g = p[5], h = p[6], i = p[7], k = p[8], l = p[9], m = p[10],
            o = p[11], s = 0, j = -5;
        do {
            a[b]++; a[c]++; a[d]++; a[e]++; a[f]++; a[g]++; a[h]++; a[i]++; a[k]++; a[l]++; a[m]++; a[o]++;
            s += 3;
        } while (++j < t[1].length);
        return s + a[n];
    }

    private static volatile boolean done;

    /** Another thread changes the element between two readings. There is no room to ask for it before the loop. */
    static long difference(int[] far, byte[] a, byte[] b, byte[] c, byte[] d, byte[] e, int f, int g, int h, int i,
                           int k, long l) {
        long s = far[0];
        for (int j = 0; j < b.length; j++) {
            b[j]++;
            s += (s + j) / l;
            int first = far[0];
            s += (s - j) / l;
            a[far[0] - first]++;
            b[f]++; b[g]++; b[h]++; b[i]++; b[k]++; c[f]++; c[g]++; c[h]++; c[i]++; c[k]++;
            d[f]++; d[g]++; d[h]++; d[i]++; d[k]++; e[f]++; e[g]++; e[h]++; e[i]++; e[k]++;
        }
        return s;
    }
    static int changedNeighbours() throws InterruptedException {
        final int[] far = {0};
        byte[][] all = new byte[400][200];
        Thread other = new Thread() {
            public void run() {
                while (!done) far[0] ^= 20000;
            }
        };
        other.start();
        for (int i = 0; i < 100; i++)
            try {
                difference(far, all[200], new byte[10000], new byte[5], new byte[5], new byte[5], 0, 1, 2, 3, 4, 3);
            } catch (ArrayIndexOutOfBoundsException e) {
                // or not, as the threads go
            }
        done = true;
        other.join();
        int n = 0;
        for (int i = 0; i < all.length; i++)
            for (int k = 0; k < 200; k++)
                if (i != 200 && all[i][k] != 0) n++;
        return n;
    }

    private static final Case[] CASES = {
        new Case("crowded") { int run(int[][] t, int i, int n) { return crowded(t, n); } },
        new Case("asked") { int run(int[][] t, int i, int n) { return asked(i < 0 ? (Object) new int[] {7, 7} : t, n); } },
        new Case("path") { int run(int[][] t, int i, int n) { return path(t, i, n); } },
        new Case("sometimes") { int run(int[][] t, int i, int n) { return sometimes(t, i, n); } },
        new Case("never") { int run(int[][] t, int i, int n) { return never(t, i, n); } },
        new Case("own limit") { int run(int[][] t, int i, int n) { return ownLimit(t, i, n); } },
        new Case("new array") { int run(int[][] t, int i, int n) { return newArray(t[0], t[i], n); } },
        new Case("made or not") { int run(int[][] t, int i, int n) { return madeOrNot(i, n, n, t[0], t[i]); } },
        new Case("exchanged") { int run(int[][] t, int i, int n) { return exchanged(t, i, n); } },
        new Case("elsewhere") { int run(int[][] t, int i, int n) { return exchangedElsewhere(t, i, n); } },
        new Case("deep") { int run(int[][] t, int i, int n) { return deep(new int[][][] {t, t, null, t}, i, n); } },
        new Case("neighbours") { int run(int[][] t, int i, int n) { return neighbours(t, i, n - 1); } },
        new Case("multiply") { int run(int[][] t, int i, int n) { return multiply(t, i, n); } },
    };

    /** Each letter is a row: a digit its length, `-` none, `=` the first one again. */
    private static int[][] make(String shape) {
        int[][] t = new int[shape.length()][];
        for (int i = 0; i < t.length; i++) {
            char c = shape.charAt(i);
            if (c == '=') t[i] = t[0];
            if (c < '0' || c > '9') continue;
            t[i] = new int[c - '0'];
            for (int j = 0; j < t[i].length; j++) t[i][j] = (i * 5 + j * 3) % 7;
        }
        return t;
    }

    public static void main(String[] args) throws InterruptedException {
        String[] shapes = {"88888888", "8885", "8-88", "8=8=", "3888", "", "0888", "88=5-", "99999"};
        for (int c = 0; c < CASES.length; c++)
            for (int s = 0; s < shapes.length; s++) {
                StringBuffer line = new StringBuffer(CASES[c].name + " " + shapes[s] + ":");
                for (int i = -1; i < 4; i++)
                    for (int n = 0; n < 10; n += n == 0 ? 5 : 3) {
                        int[][] t = other = make(shapes[s]);
                        String result;
                        try {
                            result = String.valueOf(CASES[c].run(t, i, n));
                        } catch (RuntimeException e) {
                            result = e.getClass().getName().substring(10, 15) + e.getMessage();
                        }
                        int sum = 0;
                        for (int y = 0; y < t.length; y++)
                            for (int x = 0; t[y] != null && x < t[y].length; x++) sum = sum * 31 + t[y][x];
                        line.append(' ').append(result).append('/').append(sum);
                    }
                System.out.println(line);
            }
        System.out.println(changedNeighbours());
    }
}
// run:
// run: VORL_COMPILEOPT=NLOOPVERSIONING
// run: VORL_COMPILEOPT=NQCOMMONING
