// run:
// run: VORL_COMPILEOPT=NLOOPCOMMONING
// run: VORL_COMPILEOPT=NQCOMMONING
// run: VORL_COMPILEOPT=LOOPCOMMONING
// run: VORL_COMPILEOPT=LOOPCOMMONING;NQCOMMONING
// Loops whose rounds repeat parts of each other, and others that only look so: what is the same in all rounds may be
// done once, but exceptions come where they came, and stores are seen.
public class Rounds {
    static int counter;
    static int[] shared = {1, 2, 3, 4, 5, 6, 7, 8};
    static int limit = 6;
    static long wide = 3;
    int x = 5, n = 4;
    int[] cells = {2, 7, 1, 8};
    int[][] rows = {{1, 2, 3, 4}, {5, 6, 7, 8}, null, {9, 10}};
    Rounds next;

    static class Late {
        static int x = note();
        static int note() { counter += 1000; return 4; }
    }

    static int[][] table(int n, int m) {
        int[][] t = new int[Math.max(0, n % 8) + 1][Math.max(0, m % 8) + 1];
        for (int i = 0; i < t.length; i++)
            for (int k = 0; k < t[i].length; k++) t[i][k] = i * 10 + k;
        return t;
    }

    // A row before, after and beside accesses that may throw
    static int product(int n, int m) {
        int[][] a = table(n, m), b = table(m, n);
        int all = 0;
        for (int row = 0; row < 5; row++)
            for (int column = 0; column < 4; column++) {
                int sum = 0;
                for (int i = 0; i < 4; i++) {
                    sum += a[row][i] * b[i][column];
                    counter += sum;
                }
                all = 31 * all + sum;
            }
        return all;
    }
    static int distance(int n, int m) {
        int[][] t = table(n, n + 1);
        int[] from = {3, 1, 4, 1, 5}, to = {2, 7, 1, 8};
        for (int i = 1; i <= m % 7; i++)
            for (int k = 1; k < 5; k++) {
                int best = t[i - 1][k - 1];
                counter++;
                if (from[i - 1] != to[k - 1]) best++;
                if (t[i - 1][k] + 1 < best) best = t[i - 1][k] + 1;
                if (t[i][k - 1] + 1 < best) best = t[i][k - 1] + 1;
                t[i][k] = best;
                counter += best;
            }
        return t[n & 3][2];
    }
    static int lateRow(int n, int m) {
        int[][] t = {{1, 2, 3}, null, {4}};
        int sum = 0;
        for (int k = 0; k < (m & 7); k++) {
            shared[k] += 1;
            counter += shared[k];
            sum += t[n & 3][k];
        }
        return sum;
    }
    static int neverEntered(int n, int m) {
        int[] none = null;
        int sum = 0;
        for (int k = m; k < 0; k += 1 << 28) {
            counter++;
            if (n == 7) sum += none[k & 1];
        }
        for (int k = 0; k < n - 1000; k++) sum += none[3];
        return sum;
    }

    // What the loop changes itself
    static int replacedRows(int n, int m) {
        int[][] t = table(7, 7);
        int sum = 0;
        for (int k = 0; k < 7; k++) {
            sum = 3 * sum + t[m & 3][k];
            if (k == (n & 7)) t[m & 3] = t[5];
        }
        return sum;
    }
    static int aliases(int n, int m) {
        int[] a = {1, 2, 3, 4, 5, 6, 7, 8}, b = (n & 1) == 0 ? a : shared;
        int sum = 0;
        for (int k = 0; k < 8; k++) {
            sum = 5 * sum + a[m & 7];
            b[k] = sum & 15;
        }
        return sum;
    }
    static int fields(int n, int m) {
        Rounds r = new Rounds(), other = (n & 1) == 0 ? r : new Rounds();
        int sum = 0;
        for (int k = 0; k < r.n; k++) {
            sum += r.x * r.cells[m & 3] + r.rows[k & 1][k];
            if (k == 2) other.x = m;
            if (k == 1 && n > 100) r.n = 3;
        }
        return sum;
    }
    static int viaCalls(int n, int m) {
        int sum = 0;
        for (int k = 0; k < 6; k++) {
            sum += shared[n & 7] + limit;
            if (k == (m & 7)) bump(n & 7);
        }
        limit = 6;
        return sum;
    }
    static void bump(int i) { shared[i]++; limit--; }

    // Not in every round
    static int remainder(int n, int d) {
        int sum = 0;
        for (int k = 0; k < 9; k++) {
            if (d != 0) sum += n % d + n / d;
            sum += k;
        }
        return sum;
    }
    static int remainderInEach(int n, int d) {
        int sum = 0;
        for (int k = 0; k < 5; k++) {
            counter += k;
            sum += n % d;
        }
        return sum;
    }
    static int longRemainder(long n, int d) {
        long sum = 0;
        for (int k = 0; k < 5; k++) {
            counter += k;
            sum += n / (wide - 3 + d);
        }
        return (int) sum;
    }
    static int initialised(int n, int m) {
        int sum = 0;
        for (int k = 0; k < 5; k++) {
            counter++;
            if (n == 123456) sum += Late.x;
        }
        return sum;
    }

    // Shapes
    static int doWhile(int n, int m) {
        int[][] t = table(n, 5);
        int i = m & 7, sum = 0;
        do {
            sum += t[n & 3][i & 3];
            t[n & 3][i & 3] = sum;
            i += 3;
        } while (i < 12);
        return sum + 100 * i;
    }
    static int twoExits(int n, int m) {
        int[][] t = table(6, 6);
        int i = 0, sum = 0;
        while (i < (n & 15) && sum < m) {
            if (t[3][i] == 33) break;
            sum += t[3][i] + t[i][2];
            i++;
        }
        return sum + 1000 * i;
    }
    static int threeDeep(int n, int m) {
        int[][][] cube = new int[4][4][4];
        int sum = 0;
        for (int i = 0; i < (n & 3) + 1; i++)
            for (int j = 0; j < (m & 3) + 1; j++)
                for (int k = 0; k < 4; k++) {
                    cube[i][j][k] += cube[j][i][k] + i + j + k;
                    sum = 7 * sum + cube[i][j][k];
                }
        return sum;
    }
    static int walk(int n, int m) {
        Rounds list = null;
        for (int k = 0; k < (n & 7); k++) {
            Rounds r = new Rounds();
            r.next = list;
            r.x = k;
            list = r;
        }
        int sum = 0;
        for (Rounds r = list; r != null; r = r.next) sum = 3 * sum + r.x * shared[m & 7];
        return sum;
    }
    static double reals(int n, int m) {
        double[] d = {1.5, 2.5, n};
        float[] f = {0.1f, m};
        double sum = 0;
        for (int k = 0; k < 6; k++) sum += d[n & 1] * f[m & 1] + d[2] / 3;
        return sum;
    }

    static void show(String name, int which) {
        int[] values = {0, 1, 2, 3, 4, 5, 7, 12, 1000, -1, -17, 0x7fffffff, 0x80000000};
        int hash = 0, thrown = 0;
        counter = 0;
        for (int i = 0; i < values.length; i++)
            for (int k = 0; k < values.length; k++) {
                try {
                    double result = run(which, values[i], values[k]);
                    long bits = Double.doubleToLongBits(result);
                    hash = 31 * hash + (int) (bits ^ bits >>> 32);
                } catch (RuntimeException e) {
                    hash = 31 * hash + e.getClass().getName().hashCode();
                    thrown++;
                }
                hash = 31 * hash + counter;
            }
        for (int i = 0; i < shared.length; i++) hash = 31 * hash + shared[i];
        System.out.println(name + " " + hash + " " + thrown);
    }
    static long changedOutside(int n, int m) {
        long a = 1, b = 1;
        for (int i = n & 7; i > 0; i--) {
            b = m ^ a;
            for (int k = 0; k < 10; k++) a = 100 % (b | 1);
        }
        return a + b;
    }
    static double run(int which, int n, int m) {
        switch (which) {
            case 0: return product(n, m);
            case 1: return distance(n, m);
            case 2: return lateRow(n, m);
            case 3: return neverEntered(n, m);
            case 4: return replacedRows(n, m);
            case 5: return aliases(n, m);
            case 6: return fields(n, m);
            case 7: return viaCalls(n, m);
            case 8: return remainder(n, m);
            case 9: return remainderInEach(n, m);
            case 10: return longRemainder(n, m);
            case 11: return initialised(n, m);
            case 12: return doWhile(n, m);
            case 13: return twoExits(n, m);
            case 14: return threeDeep(n, m);
            case 15: return walk(n, m);
            case 16: return changedOutside(n, m);
            default: return reals(n, m);
        }
    }

    public static void main(String[] args) {
        String[] names = {"product", "distance", "lateRow", "neverEntered", "replacedRows", "aliases", "fields", "viaCalls",
            "remainder", "remainderInEach", "longRemainder", "initialised", "doWhile", "twoExits", "threeDeep", "walk",
            "changedOutside", "reals"};
        for (int i = 0; i < names.length; i++) show(names[i], i);
    }
}
