// run: 3
// run: VORL_COMPILEOPT=NRECINLINING 3
// run: VORL_COMPILEOPT=NEXTTAILREC 3
// run: VORL_COMPILEOPT=NCHA 3
// run: VORL_COMPILEOPT=NINLINING 3
// run: VORL_COMPILEOPT=NBBRENUMBERING 3

/** Methods that end by calling themselves. */
public class SelfCalls {
    int v = 3;
    static int log;

    // ================ The call is all that is left

    static int gcd(int a, int b) { return b == 0 ? a : gcd(b, a % b); }
    static long swaps(int n, long a, double d, long b, int m) { return n == 0 ? a * 10 + b + (long) d * m : swaps(n - 1, b, d + a, a, m + n); }
    static void counts(int[] a, int i) { if (i < a.length) { a[i] += i; counts(a, i + 1); } }
    static int unchanged(int n, int k, int m) { if (n == 0) return k * 100 + m; log += k; return unchanged(n - 1, k, m + 1); }
    static int incremented(int n, int k) { return n <= 0 ? k : incremented(--n, k++); }
    static int threeWays(int n, int s) {
        if (n == 0) return s;
        if (n % 3 == 0) return threeWays(n - 1, s + 1);
        s *= 2;
        if (n % 3 == 1) return threeWays(n - 1, s);
        return threeWays(n - 1, threeWays(n - 2, 1) + s);
    }
    static int search(int[] a, int low, int high, int key) {
        int middle = (low + high) / 2;
        for (int i = middle; i < middle + 2 && i < high; i++) if (a[i] == key) return i;
        if (high - low < 2) return -1;
        return a[middle] < key ? search(a, middle + 1, high, key) : search(a, low, middle, key);
    }
    static void sort(int[] a, int from, int to) {
        if (from >= to) return;
        int i = from, j = to, pivot = a[(from + to) / 2];
        while (i <= j) {
            while (a[i] < pivot) i++;
            while (a[j] > pivot) j--;
            if (i <= j) { int t = a[i]; a[i++] = a[j]; a[j--] = t; }
        }
        sort(a, from, j);
        sort(a, i, to);
    }

    // ================ Sums

    static int plus(int n) { return n == 0 ? 5 : n * n + plus(n - 1); }
    static int minus(int n) { return n == 0 ? 5 : n * n - minus(n - 1); }
    static int after(int n, int y) { return n == 0 ? 5 : after(n - 1, y * 2) + y; }
    static int lessAfter(int n, int y) { return n == 0 ? 5 : lessAfter(n - 1, y * 2) - y; }
    static int both(int n, int y) { return n <= 0 ? 0 : n - both(n - 1, y) + y; }
    static int bothLess(int n, int y) { return n <= 0 ? 7 : n - bothLess(n - 1, y + 1) - y; }
    static int product(int n, int y) { return n <= 0 ? 1 : n * product(n - 1, y) + y; }
    static int mixed(int n) {
        if (n <= 0) return n;
        if (n % 4 == 0) return n - mixed(n - 3);
        if (n % 4 == 1) return mixed(n - 1) + 1;
        return n % 4 == 2 ? mixed(n - 1) : n * 3 + mixed(n - 2) - n;
    }
    static long longs(long n, long y) { return n <= 0 ? 1L << 40 : n * n - longs(n - 1, y * 3) - y; }
    static long longOnes(long n) { return n <= 0 ? 1 : longOnes(n - 1) + 1L; }
    static int notLast(int n) { return n == 0 ? 1 : 2 * (n + notLast(n - 1)); }
    static int others(int n) { return n <= 0 ? 0 : n - others(n - powers()); }
    static int powers() {
        long product = 1;
        for (int i = 0; i < 3; i++) product *= log | 1;
        return product == 0 ? 2 : 1;
    }
    static int fields(int n) { return n == 0 ? log : fields(n - 1) + log++; }

    // ================ One call comes last, others do not

    static int fib(int n) { return n < 2 ? n : fib(n - 2) + fib(n - 1); }
    static int less(int n) { return n <= 1 ? 3 - n : less(n - 1) - less(n - 3); }
    static int up(int n) { return 20 <= n ? n : up(n + 3) + up(n + 1) - n; }
    static long longFib(long n, int k) { return k < 2 ? n : longFib(n + 1, k - 1) - longFib(n * 3, k - 2) + n; }
    static int ackermann(int m, int n) { return m == 0 ? n + 1 : n == 0 ? ackermann(m - 1, 1) : ackermann(m - 1, ackermann(m, n - 1)); }
    static int three(int x, int y) { return x <= 0 ? y : three(x - 1, three(x - 2, y + 1) ^ three(x - 3, y)); }
    static void writes(int n) { if (n < 1) return; log = log * 3 + n; writes(n - 2); log ^= n; writes(n - 1); }
    static int changes(int n, int k) { if (n < 0) return k; n -= 2; k += changes(n, k); return k - changes(n + 1, -k); }

    // ================ Receivers

    int down(int n) { return n == 0 ? v : down(n - 1); }
    private int own(int n) { return n == 0 ? v : n + own(n - 1); }
    final int replaced(SelfCalls o, int n) { return n == 0 ? v : o.replaced(this, n - 1); }

    static class Chain {
        Chain next;
        int count(int n) { return next == null ? n : next.count(n + 1); }
        int steps(int n) { return n <= 0 ? -n : steps(n - 3) + 1; }
        int later(int n) throws Exception {
            if (n == 500) Class.forName("SelfCalls$Stopping").newInstance();
            return n == 0 ? 1 : later(n - 1);
        }
        int twice(int n) throws Exception {
            if (n == 12 && next == null) Class.forName("SelfCalls$Growing").newInstance();
            return n < 2 ? n : twice(n - 2) + twice(n - 1);
        }
        Chain(Chain next) { this.next = next; }
    }
    static class Doubling extends Chain {
        Doubling(Chain next) { super(next); }
        int count(int n) { return 2 * super.count(n); }
        int steps(int n) { return n > 10 ? 1000 + super.steps(n) : super.steps(n); }
    }
    static class Growing extends Chain {
        Growing() { super(null); }
        int twice(int n) throws Exception { return n < 5 ? 5 : super.twice(n); }
    }
    static class Stopping extends Chain {
        Stopping() { super(null); }
        int later(int n) throws Exception { return n < 3 ? 77 : super.later(n); }
    }

    // ================ Whatever ends is found out

    static void endless() { endless(); }
    static void nearlyEndless() { if (log != 0) nearlyEndless(); }
    static int endlessly(int n) { return endlessly(n + 1); }
    static int endlessSum(int n) { return 1 + endlessSum(n + 1); }
    static int circles(Chain at, int n) { return at == null ? n : circles(at.next, n + 1); }
    int waits(int n) { return v == 0 ? n : waits(n + 1); }
    static int afterwards(int n) { int k = afterwards(n + 1); return k == 0 ? 1 : afterwards(k); }
    static int lastEndlessly(int n) { return n == 0 ? 1 : lastEndlessly(0) + lastEndlessly(n + 2); }
    static int jumpsOver(int n) { return n < -2147483647 ? 1 : jumpsOver(-2147483648) + jumpsOver(n - 3); }
    static int firstEndlessly(int n) { return n == 0 ? 1 : firstEndlessly(n + 2) + firstEndlessly(0); }
    static int divides(int n) { return n < -3 ? 1 : 12 / n + divides(n - 1); }
    static synchronized int locks(int n) { return n == 0 ? 12 / n : locks(n - 1); }
    static synchronized int locksOften(int n) { return n <= 0 ? 1 : locksOften(n - 1) + locksOften(n - 1); }
    static int catches(int n) { try { return n == 0 ? 12 / n : catches(n - 1); } catch (ArithmeticException e) { return n + 40; } }

    static void overflows(int which) {
        try {
            switch (which) {
                case 0: endless(); break;
                case 1: endlessly(which); break;
                case 2: endlessSum(which); break;
                case 3: Chain ring = new Chain(null); ring.next = new Chain(ring); circles(ring, which); break;
                case 4: new SelfCalls().waits(which); break;
                case 5: afterwards(which); break;
                case 6: lastEndlessly(1); break;
                case 7: System.out.println(jumpsOver(-2147483647)); break;
                case 8: nearlyEndless(); break;
                default: firstEndlessly(1);
            }
        } catch (StackOverflowError e) { System.out.println("overflow"); }
    }

    public static void main(String[] args) throws Exception {
        int n = Integer.parseInt(args[0]);
        int[] a = new int[50];
        counts(a, n);
        System.out.println(gcd(84, 36) + " " + swaps(7, 3L << 33, .5, n, 2) + " " + a[n] + a[49] + " " + unchanged(4, n, 9) + log);
        System.out.println(incremented(4, n) + " " + threeWays(11, n));
        System.out.println(search(a, 0, 50, 40) + " " + search(a, 0, 50, 2) + " " + search(a, 0, 50, 49));
        for (int i = 0; i < a.length; i++) a[i] = i * 37 % 50;
        sort(a, 0, 49);
        for (int i = 0; i < a.length; i++) if (a[i] != i) System.out.println("wrong at " + i);
        for (int i = 0; i < 7; i++) {
            System.out.println(plus(i) + " " + minus(i) + " " + after(i, n) + " " + lessAfter(i, n) + " " + both(i, 1) + " "
                + bothLess(i, 2) + " " + product(i, n) + " " + mixed(i + 13) + " " + longs(i, n) + " " + longOnes(i) + " "
                + notLast(i) + " " + fields(i) + " " + others(i * 100));
        }
        for (int i = 0; i < 16; i += n) {
            writes(i);
            System.out.println(fib(i) + " " + less(i) + " " + up(i) + " " + longFib(n, i) + " " + ackermann(2, i) + " " + three(i, n)
                + " " + log + " " + changes(i, n));
        }
        SelfCalls one = new SelfCalls(), two = new SelfCalls();
        two.v = 8;
        System.out.println(one.down(9) + " " + one.own(9) + " " + one.replaced(two, 3) + " " + one.replaced(two, 4));
        try { one.replaced(null, n); } catch (NullPointerException e) { System.out.println("null"); }
        Chain chain = new Chain(new Chain(new Doubling(new Chain(new Doubling(null)))));
        System.out.println(chain.count(0) + " " + chain.steps(31) + " " + chain.next.next.steps(31));
        System.out.println(new Chain(null).twice(15) + " " + ((Chain) Class.forName("SelfCalls$Growing").newInstance()).twice(15));
        System.out.println(chain.later(1000) + " " + ((Chain) Class.forName("SelfCalls$Stopping").newInstance()).later(1000));
        for (int i = 0; i < 10; i++) overflows(i);
        try { divides(n); } catch (ArithmeticException e) { System.out.println("divided"); }
        for (int i = 0; i < 2; i++) try { locks(n); } catch (ArithmeticException e) { System.out.println("locked"); }
        System.out.println(locksOften(10));
        Thread other = new Thread() {  // waits for ever where the monitor is still held
            public void run() { try { locks(2); } catch (ArithmeticException e) { System.out.println("free"); } }
        };
        other.start();
        other.join();
        System.out.println(catches(n));
    }
}
