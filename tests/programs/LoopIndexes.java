// run:
// run: VORL_COMPILEOPT=NLOOPVERSIONING
// run: VORL_COMPILEOPT=NQCOMMONING
/**
 * Loops whose indexes are sums of several locals, grow in some rounds only, or come from two ends, with arrays that
 * are just long enough, or not. Each leaves the same exception and contents, and touches nothing else.
 */
public class LoopIndexes {
    private static final int LARGEST = 0x7fffffff, SMALLEST = 0x80000000;
    private static int last;

    /** One loop over `a`; `k` and `n` are what it likes. */
    private abstract static class Case {
        final String name;
        Case(String name) { this.name = name; }
        abstract int run(int[] a, int k, int n);
    }

    static int flat(int[] a, int row, int width) {
        int s = 0;
        for (int j = 0; j < width; j++) s = s * 3 + a[row * width + j]++;
        return s;
    }

    static int stencil(int[] a, int row, int width) {
        for (int x = 1; x < width - 1; x++) {
            int i = row * width + x;
            a[i] = a[i - width] + a[i - 1] + a[i + 1] + a[i + width - 1];
            last = i;
        }
        return a[width];
    }

    static int backwards(int[] a, int k, int n) {
        int s = 0;
        for (int i = 0; i < n; i++) s = s * 5 + a[k - i];
        for (int i = n; i > 0; i--) s = s * 5 + a[k + i];
        return s;
    }

    static int filter(int[] a, int k, int n) {
        for (int i = 0; i < n; i++)
            if ((i & 3) != 2) a[k++] = i;
        return k;
    }

    static int fasterThanCounter(int[] a, int k, int n) {
        for (int i = 0; i < n; i++) {
            a[k] = i;
            if (i % 3 == 0) k++;
            k++;
        }
        return k;
    }

    static int reverse(int[] a, int i, int j) {
        for (; i < j; i++, j--) {
            int t = a[i];
            a[i] = a[j];
            a[j] = t;
            last = j;
        }
        return i;
    }

    static int apart(int[] a, int i, int j) {
        while (i < j) {
            a[j]++;
            j++;
            i += 2;
        }
        return i;
    }

    static int multiples(int[] a, int step, int n) {
        int i;
        for (i = step; i < n; i += step) {
            a[i] = step;
            if ((last = i) < 0) break;
        }
        return i;
    }

    static int masked(int[] a, int k, int n) {
        int s = 0;
        for (int i = k; i < n; i++) {
            s += a[i & 7] + a[(s ^ i) >>> 29];
            a[(byte) i & 15] = s + a[i & -2];
        }
        return s;
    }

    static int pairs(int[] a, int k, int n) {
        int s = 0;
        for (int i = k; i + 1 < n; i += 2) s += a[i] * a[i + 1];
        for (int i = k; i < n; i++) a[i + 1] = a[i] + a[i + 2];
        return s;
    }

    static int filled(int[] a, int k, int n) {
        int i;
        for (i = k; i < n; i++) a[i] = 77;
        return i;
    }

    static int filledAtLeastOnce(int[] a, int k, int n) {
        int i = k;
        do {
            a[i] = 78;
            i++;
        } while (i < n);
        return i;
    }

    /** Only a negative index gets into the loop. */
    static int filledToZero(int[] a, int k) {
        int i;
        for (i = k; i < 0; i++) a[i] = 7;
        return i;
    }

    static int filledShorts(int[] a, int k, int n) {
        short[] s = new short[a.length];
        byte[] b = new byte[a.length];
        char[] c = new char[a.length];
        int i, sum = 0;
        for (i = 2; i < n; i++) s[i] = -3;
        for (i = k; i < 5; i++) b[i] = -7;
        for (i = 0; i < 6; i++) c[i] = '\uffff';
        for (i = 0; i < a.length; i++) sum = sum * 7 + s[i] + b[i] + c[i];
        return sum;
    }

    static int largest(int[] a, int k, int n) {
        int best = k;
        for (int i = 1; i < n; i++)
            if ((a[i] ^ 13) > (a[best] ^ 13)) best = i;
        for (int i = n; i >= 0; i--)
            if (a[i] < a[best + 1]) best = i;
        return best;
    }

    /** What is only counted has its final value after any number of rounds, one included. */
    static int counted(int[] a, int k, int n) {
        int threes = k, downs = 5, others = 0, i = k;
        do {
            a[i]++;
            threes += 3;
            downs -= 7;
            if (a[i] > 20) others++;
            i++;
        } while (i < n);
        for (i = k; i < n; i++) {
            a[i]--;
            if (a[i] == 31) break;
            others += 1000;
        }
        return threes * 100 + downs * 10 + others;
    }

    // ---- What looks like a counter, or like the same in all rounds, and is not

    static int bothMove(int[] a, int k, int n) {
        int s = 0;
        for (int j = 0; k < n; k++, j++) s = s * 3 + a[k + j];
        return s;
    }

    static int chosenOnce(int[] a, int k, int n) {
        int s = 0, at = 1;
        for (int i = k; i < n; i++) {
            s += a[i] + a[at + 1];
            at = n;
        }
        return s;
    }

    static int exchanged(int[] a, int k, int n) {
        int s = 0;
        int[] row = a, other = {5, 6, 7};
        for (int i = k; i < n; i++) {
            s = s * 3 + a[i] + row[k];
            row = other;
        }
        return s;
    }

    static int oneOrTwo(int[] a, int k, int n) {
        int s = 0;
        for (int i = k; i < n; i++, k += 2) {
            s += a[k];
            if ((s & 1) != 0) i++;
        }
        return s;
    }

    static int seldomTested(int[] a, int i, int n) {
        int s = 0;
        do {
            if (s % 5 == 0) {
                if (i >= n) break;
                s++;
            }
            s += a[i++];
        } while (s < 10000);
        return s;
    }

    static int nearby(int[] a, int k, int n) {
        int s = 0, j = 0, at = 1;
        for (int i = k; i < n; i++) {
            s += a[at];
            if ((i & 1) != 0) at = i + (i & 2);
        }
        at = 1;
        for (int i = 0; i < n; i++, j += 3) {
            s += a[at];
            if ((i & 1) != 0) at = i; else if (i > 1) at = j;
        }
        at = 1;
        for (int i = 0; i < n; i++) {
            s += a[at];
            if ((i & 1) == 0) at = i - (~i & 2);
        }
        return s;
    }

    /** For each `k` another index that begins or goes on a little apart from the counter. */
    static int followers(int[] a, int k, int n) {
        int s = 0, at = 0, last = -1;
        switch (k) {
            case 1:
                for (int i = 0; i < n; i++, at = i + (i & 1)) s += a[at];
                return s;
            case 2:
                for (int i = n & 1; i < n; last = i++) s += a[last];
                return s;
            case 3:
                at = 9;
                for (int i = 0; i < n; i++, at = i) s += a[at];
                return s;
        }
        at = last = 1;
        for (int i = 0; i < n; i++, at = last, last = n) s += a[at - last];
        return s;
    }

    /** What is tested before these loops does not bound their first index. */
    static int testedBefore(int[] a, int k, int n) {
        int s = 0, i = n & 7, j = n >> 1 & 7, x = n + 1, y = k;
        switch (k) {
            case 1:
                if (j < a.length) do s += a[i++]; while (i < a.length);
                do {
                    i = x;
                    j = y;
                    x *= 3;
                    y *= 5;
                    if (j < a.length) do s += a[i++]; while (i < a.length);
                } while (x < 9);
                if (k < n) do s += a[k + 6]; while (++k < --n - 5);
                return s;
            case 2:
                if (n < 9) do s += a[n++]; while (n < 4);
                if (a.length > 2) do s += a[n++]; while (n < a.length);
                return s;
            case 3:
                if (n < 9 && n <= a.length) do s += a[n++]; while (n < a.length);
                return s;
        }
        i = 0;
        if (k < a.length) do s += a[i++]; while (i < a.length);
        return s;
    }

    /** The limit goes the same way. */
    static int chased(int[] a, int i, int j) {
        for (int k = i, m = j; k < m; k += 2, m++) a[k]++;
        for (; j > i; j -= 3, i -= 2) a[j]++;
        return j;
    }

    // ---- Sums that wrap

    static int inwards(int[] a, int i, int j) {
        for (; i < j - 5; i++, j--) a[i]++;
        return i;
    }

    static int eitherWay(int[] a, int i, int n) {
        int s = 0, by = a.length - 11;
        for (; i > n; i--) s += a[i - by];
        for (; i < n; i++) s += a[i + by];
        return s;
    }

    static int anyStep(int[] a, int i, int step) {
        int s = 0, left = 30;
        do {
            if (--left < 0) break;
            s += a[i];
            i += step;
        } while (i < 9);
        return s;
    }

    static int testedInside(int[] a, int i, int n) {
        int s = 0;
        for (;;) {
            if ((s & 3) == 1) s += 5; else s = s * 3 + 1;
            if (i + 5 >= n) break;
            s += a[i++];
        }
        return s;
    }

    // ---- A limit that a field holds; calls that may come later

    private int size;
    private int[] elements;

    int get(int i) { return elements[i]; }
    int sum() {
        int s = 0;
        for (int i = 0; i < size; i++) s += elements[i];
        return s;
    }
    int sumOfCalls() {
        int s = 0;
        for (int i = 0; i < size; i++) s = s * 3 + get(i);
        return s;
    }
    int shrinking() {
        int i;
        for (i = 0; i < size; i++) {
            elements[i]++;
            size--;
        }
        return i;
    }

    private static int rounds;
    void failing(int by) {
        for (int i = 0; i < elements.length; i++) {
            size += i;
            elements[i] = size;
            rounds += 2;
            elements[i] += 100 / (i - by);
            size ^= elements[i];
        }
    }

    /** Loaded while `sumOfCalls` has long been compiled. */
    static class Doubled extends LoopIndexes {
        int get(int i) {
            if (i == 2) super.size--;
            return 2 * super.get(i);
        }
    }

    static LoopIndexes holder(String name, int[] a, int n) throws Exception {
        LoopIndexes h = (LoopIndexes) Class.forName(name).newInstance();
        h.elements = a;
        h.size = n;
        return h;
    }

    // ---- What is run

    private static void show(Case loop, int length, int k, int n) {
        int[] before = new int[16], a = length < 0 ? null : new int[length], after = new int[16];
        for (int i = 0; i < length; i++) a[i] = i * 7 + 3;
        last = -1;
        String result;
        try {
            result = "" + loop.run(a, k, n);
        } catch (RuntimeException e) {
            result = e.toString();
        }
        int sum = 0;
        for (int i = 0; i < length; i++) sum = sum * 31 + a[i];
        for (int i = 0; i < 16; i++)
            if (before[i] != 0 || after[i] != 0) result += " WROTE ELSEWHERE";
        System.out.println(loop.name + " " + length + " " + k + " " + n + ": " + result + ", " + last + ", " + sum);
    }

    public static void main(String[] args) throws Exception {
        Case[] cases = {
            new Case("flat") { int run(int[] a, int k, int n) { return flat(a, k, n); } },
            new Case("stencil") { int run(int[] a, int k, int n) { return stencil(a, k, n); } },
            new Case("backwards") { int run(int[] a, int k, int n) { return backwards(a, k, n); } },
            new Case("filter") { int run(int[] a, int k, int n) { return filter(a, k, n); } },
            new Case("faster") { int run(int[] a, int k, int n) { return fasterThanCounter(a, k, n); } },
            new Case("reverse") { int run(int[] a, int k, int n) { return reverse(a, k, n); } },
            new Case("masked") { int run(int[] a, int k, int n) { return masked(a, k, n); } },
            new Case("pairs") { int run(int[] a, int k, int n) { return pairs(a, k, n); } },
            new Case("filled") { int run(int[] a, int k, int n) { return filled(a, k, n); } },
            new Case("filled once") { int run(int[] a, int k, int n) { return filledAtLeastOnce(a, k, n); } },
            new Case("to zero") { int run(int[] a, int k, int n) { return filledToZero(a, k); } },
            new Case("shorts") { int run(int[] a, int k, int n) { return filledShorts(a, k, n); } },
            new Case("counted") { int run(int[] a, int k, int n) { return counted(a, k, n); } },
            new Case("largest") { int run(int[] a, int k, int n) { return largest(a, k, n); } },
            new Case("both move") { int run(int[] a, int k, int n) { return bothMove(a, k, n); } },
            new Case("chosen once") { int run(int[] a, int k, int n) { return chosenOnce(a, k, n); } },
            new Case("exchanged") { int run(int[] a, int k, int n) { return exchanged(a, k, n); } },
            new Case("one or two") { int run(int[] a, int k, int n) { return oneOrTwo(a, k, n); } },
            new Case("seldom tested") { int run(int[] a, int k, int n) { return seldomTested(a, k, n); } },
            new Case("nearby") { int run(int[] a, int k, int n) { return nearby(a, k, n); } },
            new Case("followers") { int run(int[] a, int k, int n) { return followers(a, k, n); } },
            new Case("tested before") { int run(int[] a, int k, int n) { return testedBefore(a, k, n); } },
            new Case("inwards") { int run(int[] a, int k, int n) { return inwards(a, k, n); } },
            new Case("either way") { int run(int[] a, int k, int n) { return eitherWay(a, k, n); } },
            new Case("any step") { int run(int[] a, int k, int n) { return anyStep(a, k, n); } },
            new Case("tested inside") { int run(int[] a, int k, int n) { return testedInside(a, k, n); } },
            new Case("chased") { int run(int[] a, int k, int n) { return chased(a, k, n); } },
            new Case("apart") { int run(int[] a, int k, int n) { return apart(a, k, n); } },
            new Case("multiples") { int run(int[] a, int k, int n) { return multiples(a, k, n); } },
        };
        for (int c = 0; c < cases.length; c++) {
            for (int length = -1; length <= 16; length++) {
                show(cases[c], length, 1, 4);
                show(cases[c], length, 2, 5);
                show(cases[c], length, 3, 8);
                show(cases[c], length, -1, 4);
            }
            if (cases[c].name.equals("apart")) continue;  // would go on for too long
            int[][] extremes = {{LARGEST, 3}, {LARGEST - 2, LARGEST}, {SMALLEST, SMALLEST + 3}, {3, SMALLEST},
                {0x10000, 0x10000}, {0x40000000, 4}, {0x55555556, 3}, {7, LARGEST}, {SMALLEST, 1},
                {-1, LARGEST}};
            for (int i = 0; i < extremes.length; i++) show(cases[c], 12, extremes[i][0], extremes[i][1]);
        }

        int[] a = {1, 2, 3, 4, 5, 6, 7, 8};
        LoopIndexes h = holder("LoopIndexes", a, 8);
        System.out.println(h.sum() + " " + h.sumOfCalls() + " " + h.shrinking() + " " + h.size);
        LoopIndexes doubled = holder("LoopIndexes$Doubled", a, 7);
        System.out.println(doubled.sumOfCalls() + " " + doubled.size + " " + h.sumOfCalls());
        for (int by = 0; by < 9; by += 3) {
            try {
                h.failing(by);
            } catch (ArithmeticException e) {
                System.out.print(e + " ");
            }
            System.out.println(rounds + " " + h.size + " " + a[0] + " " + a[by < 8 ? by : 7] + " " + a[7]);
        }
        h.size = 9;
        try {
            System.out.println(h.sum());
        } catch (ArrayIndexOutOfBoundsException e) {
            System.out.println(e);
        }
        try {
            System.out.println(h.sumOfCalls());
        } catch (ArrayIndexOutOfBoundsException e) {
            System.out.println(e);
        }
    }
}
