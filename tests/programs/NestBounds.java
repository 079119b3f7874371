// run:
// run: VORL_COMPILEOPT=NLOOPVERSIONING
// run: VORL_COMPILEOPT=NDUPLPCNTR
/**
 * Loops inside each other whose indexes depend on more than one counter. Arrays are missing, too short by one or two, just
 * long enough, or longer; starts and limits lie around both ends of the ints, too. Each nest leaves the same exception,
 * counters and contents, and touches nothing else.
 */
public class NestBounds {
    private static final int LARGEST = 0x7fffffff, SMALLEST = 0x80000000;
    private static int outer, inner, count;
    private static int[] other;

    /** One nest; `n` is what its limits are made of, `from` where it starts. */
    private abstract static class Case {
        final String name;
        Case(String name) { this.name = name; }
        abstract int run(int[] a, int[] b, int from, int n);
    }

    static int triangle(int[] a, int[] b, int from, int n) {
        int s = 0;
        for (int i = from; i < n; i++) {
            for (int j = 0; j < i; j++) s += a[j]++;
            b[i] = s;
        }
        return s;
    }

    static int upTo(int[] a, int[] b, int from, int n) {
        int s = 0;
        for (int i = from; i < n; i++)
            for (int j = from; j <= i; j++) s = s * 3 + a[j] + b[i];
        return s;
    }

    static int select(int[] a, int from, int n) {
        int moved = 0;
        for (int i = from; i < n; i++) {
            int best = i;
            for (int j = i + 1; j < n; j++)
                if (a[j] < a[best]) best = j;
            int t = a[i];
            a[i] = a[best];
            a[best] = t;
            if (best != i) moved++;
        }
        return moved;
    }

    static int bubble(int[] a, int from, int n) {
        int moved = 0;
        for (int i = n - 1; i > from; i--)
            for (int j = from; j < i; j++)
                if (a[j] > a[j + 1]) {
                    int t = a[j];
                    a[j] = a[j + 1];
                    a[j + 1] = t;
                    moved++;
                }
        return moved;
    }

    static int pascal(int[] a, int from, int n) {
        for (int i = from; i <= n; i++) {
            a[i] = 1;
            for (int j = i - 1; j > 0; j--) a[j] += a[j - 1];
        }
        return a[0];
    }

    static int sieve(int[] a, int from, int n) {
        int found = 0;
        for (int i = from; i < n; i++)
            if (a[i] >= 0) {
                found++;
                for (int k = i + i; k < n; k += i) {
                    a[k] = -1;
                    if (++count > 200) return -found;  // i is 0, or less
                }
            }
        return found;
    }

    /** The outer counter is the first to leave its array, or the inner one. */
    static int noted(int[] a, int[] b, int from, int n) {
        try {
            for (outer = from; outer < n; outer++)
                for (inner = 0; inner < n; inner++) {
                    b[inner] += a[outer];
                    count++;
                }
        } catch (RuntimeException e) {
            return -1000 + outer * 31 + inner;
        }
        return count;
    }

    static int throwsInside(int[] a, int[] b, int from, int n) {
        int s = 0;
        for (int i = from; i < n; i++) {
            a[i]++;
            for (int j = 0; j < n; j++) {
                if (i >= b.length) throw new IllegalArgumentException("" + i + " " + j);
                b[i] += j;
                s += 100 / (a[j] - 20);
            }
        }
        return s;
    }

    /** What is left out of most rounds, and where they end, says nothing of all of them. */
    static int border(int[] a, int[] b, int from, int n) {
        int s = 0;
        for (int i = from; i < LARGEST; i++) {
            if (i == n) break;
            if (i < n - 1) s += a[i + 1];
            if (i > from) s += a[i - 1];
            for (int j = 0; j < n; j++) b[j] += s;
        }
        return s;
    }

    static int changed(int[] a, int[] b, int from, int n) {
        int s = 0;
        for (int i = from; i < n; i++) {
            for (int j = 0; j < n; j++) s += a[j]++ + a[i];
            if (i == from + 1) a = b;
            if (i == from + 2) b = new int[n - 1];
            for (int j = 0; j <= i; j += 2) s += b[j]++;
        }
        return s;
    }

    static int limitMoves(int[] a, int from, int n) {
        int s = 0;
        for (int i = from; i < n; i++) {
            for (int j = i; j < n; j++) s += a[j];
            if (s % 3 == 0) n++;
            if (++count > 60) break;
        }
        return s + n;
    }

    static int wraps(int[] a, int[] b, int from, int n) {
        int s = 0;
        for (int i = from; i <= n; i++) {
            int j = i + 3;
            do {
                s += a[j & 7];
                b[j - 2] = s;
                j++;
            } while (j < i + 5);
            if (++count > 40) break;
        }
        return s;
    }

    static int deep(int[] a, int[] b, int from, int n) {
        int s = 0, steps = 0;
        for (int i = from; i < n; i++) {
            s += b[i];
            for (int j = i; j < n; j++) {
                steps += 3;
                for (int k = 0; k <= j; k++) s += a[k] * b[j - k] + a[i];
            }
            steps++;
        }
        return s * 31 + steps;
    }

    /** Each level that is tested before it begins would double the code of all inside. */
    static int manyLevels(int[] a, int n) {
        int s = 0;
        for (int b = 0; b < n; b++) for (int c = 0; c < n; c++) for (int d = 0; d < n; d++) for (int e = 0; e < n; e++)
            for (int f = 0; f < n; f++) for (int g = 0; g < n; g++) for (int h = 0; h < n; h++) for (int i = 0; i < n; i++)
                for (int j = 0; j < n; j++) for (int k = 0; k < n; k++) for (int l = 0; l < n; l++) for (int m = 0; m < n; m++)
                    for (int o = 0; o < n; o++) for (int p = 0; p < n; p++) for (int q = 0; q < n; q++) for (int r = 0; r < n; r++)
                        s += a[r] + b;
        return s;
    }

    static int rows(int[][] t, int from, int n) {
        int s = 0;
        for (int y = from; y < n; y++)
            for (int x = 1; x < n; x++) {
                t[y][x] += t[y][x - 1] + t[0][x];
                if (t[y][x] % 7 == 5) t[1] = t[0];
                s = s * 3 + t[y][x];
            }
        return s;
    }

    private static final Case[] CASES = {
        new Case("triangle") { int run(int[] a, int[] b, int from, int n) { return triangle(a, b, from, n); } },
        new Case("one array") { int run(int[] a, int[] b, int from, int n) { return triangle(a, a, from, n); } },
        new Case("up to") { int run(int[] a, int[] b, int from, int n) { return upTo(a, b, from, n); } },
        new Case("select") { int run(int[] a, int[] b, int from, int n) { return select(a, from, n); } },
        new Case("bubble") { int run(int[] a, int[] b, int from, int n) { return bubble(a, from, n); } },
        new Case("pascal") { int run(int[] a, int[] b, int from, int n) { return pascal(a, from, n); } },
        new Case("sieve") { int run(int[] a, int[] b, int from, int n) { return sieve(a, from, n); } },
        new Case("noted") { int run(int[] a, int[] b, int from, int n) { return noted(a, b, from, n); } },
        new Case("throws") { int run(int[] a, int[] b, int from, int n) { return throwsInside(a, b, from, n); } },
        new Case("border") { int run(int[] a, int[] b, int from, int n) { return border(a, b, from, n); } },
        new Case("changed") { int run(int[] a, int[] b, int from, int n) { return changed(a, b, from, n); } },
        new Case("limit moves") { int run(int[] a, int[] b, int from, int n) { return limitMoves(a, from, n); } },
        new Case("wraps") { int run(int[] a, int[] b, int from, int n) { return wraps(a, b, from, n); } },
        new Case("deep") { int run(int[] a, int[] b, int from, int n) { return deep(a, b, from, n); } },
        new Case("rows") { int run(int[] a, int[] b, int from, int n) { return rows(new int[][] {a, b, a, other, b, a, b}, from, n); } },
    };

    private static int[] filled(int length) {
        int[] a = length < 0 ? null : new int[length];
        for (int i = 0; i < length; i++) a[i] = i * 7 % 11;
        return a;
    }

    private static int sum(int[] a) {
        int sum = 0;
        for (int i = 0; a != null && i < a.length; i++) sum = sum * 31 + a[i];
        return sum;
    }

    private static String result(Case nest, int length, int second, int from, int n) {
        int[] before = filled(9), a = filled(length), between = filled(9), b = filled(second), after = filled(9);
        other = filled(n & 7);
        outer = inner = count = 0;
        String result;
        try {
            result = "" + nest.run(a, b, from, n);
        } catch (RuntimeException e) {
            result = e.getClass().getName().substring(10, 14) + e.getMessage();
        }
        boolean stays = sum(before) == sum(filled(9)) && sum(between) == sum(before) && sum(after) == sum(before);
        return " " + result + "/" + (sum(a) ^ sum(b) * 7) + (stays ? "" : " WROTE ELSEWHERE");
    }

    public static void main(String[] args) {
        System.out.println("many levels " + manyLevels(filled(2), 1));
        int[][] ranges = {{0, 6}, {1, 6}, {2, 7}, {-1, 5}, {5, 6}, {6, 6}, {7, 3}, {0, 0}, {0, 1}, {0, LARGEST}, {LARGEST - 2, LARGEST},
            {SMALLEST, SMALLEST + 2}, {SMALLEST, 3}, {3, SMALLEST}, {LARGEST, SMALLEST}};
        for (int c = 0; c < CASES.length; c++)
            for (int r = 0; r < ranges.length; r++) {
                int from = ranges[r][0], n = ranges[r][1], size = n < 0 || n > 10 ? 6 : n;
                StringBuffer line = new StringBuffer(CASES[c].name + " " + from + " " + n + ":");
                for (int length = size - 2; length <= size + 2; length++)
                    for (int second = size - 1; second <= size + 1; second++) line.append(result(CASES[c], length, second, from, n));
                line.append(result(CASES[c], -1, size, from, n)).append(result(CASES[c], size, -1, from, n));
                System.out.println(line);
            }
    }
}
