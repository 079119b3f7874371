// run: 3
// run: VORL_COMPILEOPT=NINLINING 3
// run: VORL_COMPILEOPT=NTRIVINLINING 3
// run: VORL_COMPILEOPT=NCHA 3

/** Calls that disappear, and what must still happen as if they were there. Larger methods are inlined in loops only. */
public class Inlining {
    int v = 3;
    long wide = 1L << 40;
    static int log;
    static String names = "";

    static void trace(Throwable e) { e.printStackTrace(System.out); }

    // ================ Arguments

    static int digits(int a, int b) { return a * 10 + b; }
    static double mixed(int a, long b, double c, float d, int e) { return a + b * 2 + c * 3 + d * 4 + e * 5; }
    static int writes(int a, int b) { for_now(a); a += b; b = a - b; return a * 100 + b; }
    static void for_now(int a) { log += a; }
    static long swapped(long a, int b, long c) { b++; a = c; return a * b; }
    static int reuses(int a) { float f = a / 2f; return (int) (f * 4); }
    static boolean both(boolean a, boolean b) { return a & b; }
    static int pick(int[] a, int i) { return a[i]; }

    static void arguments(int n) {
        int i = n, x = n;
        int[] a = {1, 2, 3};
        for (int round = 0; round < 3; round++) {
            System.out.println(digits(i++, i) + " " + digits(i, i++) + " " + digits(++i, --i) + " " + i);
            System.out.println(digits(x, x = 2) + " " + digits(x = 7, x) + " " + digits(x, digits(x = 1, x)) + " " + x);
        }
        for (int round = 0; round < 3; round++) {
            System.out.println(mixed(2, 3L, 4.5, x, i) + " " + mixed(x, wideOf(null, x), x, 2.5f, (int) 3L));
            System.out.println(writes(i, x) + " " + i + " " + x + " " + writes(i, i) + " " + writes(5, n));
            System.out.println(swapped(n, i, 1L << 33) + " " + reuses(i++) + " " + both(n > 2, n > 1) + both(i == x, true));
        }
        for (int round = 0; round < 3; round++) {
            int below = 1000 + digits(n, i) * (20 + digits(digits(n, 1), digits(2, digits(i, x))));
            System.out.println(below + pick(a, a[0]++) + pick(a, a[0] = 1) + pick(a, pick(a, 0)) + x++);
        }
    }

    static long wideOf(Inlining o, long otherwise) { return o == null ? otherwise : o.wide; }

    // ================ Receivers

    final int unused() { return 5 + log * 0; }
    final int touched(int k) { log++; return v + k; }
    int single(int k) { return v * k + log; }
    private int own(int k) { return k - v; }
    final int later(int[] a) { a[0]++; return v; }

    static void receivers(Inlining none, int n) {
        int[] a = {0};
        log = 0;
        for (int i = 0; i < 5; i++) {
            try {
                switch (i) {
                    case 0: callsUnused(none); break;
                    case 1: callsTouched(none, n); break;
                    case 2: callsSingle(none, n); break;
                    case 3: callsLater(none, a); break;
                    default: callsOwn(none, n);
                }
            } catch (NullPointerException e) { trace(e); }
        }
        System.out.println(log + " " + a[0]);
    }
    static int callsUnused(Inlining o) { int s = 0; for (int i = 0; i < 2; i++) s += o.unused(); return s; }
    static int callsTouched(Inlining o, int n) { int s = 0; for (int i = 0; i < 2; i++) s += o.touched(log += n); return s; }
    static int callsSingle(Inlining o, int n) { int s = 0; for (int i = 0; i < 2; i++) s += o.single(log += n); return s; }
    static int callsLater(Inlining o, int[] a) { int s = 0; for (int i = 0; i < 2; i++) s += o.later(a); return s; }
    static int callsOwn(Inlining o, int n) { int s = 0; for (int i = 0; i < 2; i++) s += o.own(log += n); return s; }

    // ================ Exceptions and monitors

    synchronized int locked(int n) { if (n == 3) throw new IllegalStateException("locked"); return v + n; }
    static synchronized int lockedClass(int n) { return 12 / n; }
    int inLoop(int n) { int s = 0; for (int i = 0; i <= n; i++) s += locked(i) + lockedClass(n - i + (n == 3 ? 1 : 0)); return s; }
    static int checked(int n) { if (n < 0) throw new IllegalArgumentException("n = " + n); return n * 2; }
    static int checkedTwice(int n) { return checked(n - 2) + checked(n); }
    static int outer(int n) { int s = 0; for (int i = n; i > -9; i--) s += checkedTwice(i); return s; }
    static int element(int[] a, int i) { return a[i]; }
    static int sum(int[] a, int n) { int s = 0; for (int i = 0; i <= n; i++) s += element(a, i); return s; }
    static Object cast(Object o) { return (Integer) o; }
    static int casts(Object[] a) { int n = 0; for (int i = 0; i < a.length; i++) if (cast(a[i]) != null) n++; return n; }

    // Compiled before the method that calls it in a loop.
    static int catches(int n) { try { return 12 / n; } catch (ArithmeticException e) { return -1; } }
    static int catchesInLoop(int n) { int s = 0; for (int i = -1; i < n; i++) s = s * 10 + catches(i); return s; }

    static void exceptions(final Inlining o, int n) throws Exception {
        System.out.println(catches(0) + " " + catchesInLoop(n) + " " + catches(0));
        for (int i = 0; i < 5; i++) {
            try {
                switch (i) {
                    case 0: o.inLoop(n); break;
                    case 1: o.inLoop(2); break;
                    case 2: outer(n); break;
                    case 3: sum(new int[n], n); break;
                    default: casts(new Object[] {null, "text"});
                }
            } catch (RuntimeException e) { trace(e); }
        }
        Thread other = new Thread() {  // waits for ever where a monitor is still held
            public void run() { System.out.println(o.locked(1) + lockedClass(2)); }
        };
        other.start();
        other.join();
    }

    // ================ Classes

    static class First { static { names += "First "; } static int of(int n) { names += "of "; return n; } }
    static class Second { static { names += "Second "; } static int constant() { return 4; } }
    static class Third { static { names += "Third "; } static void nothing() {} static int three() { return log * 0 + 3; } }
    static int argument(String s) { names += s; return 1; }
    static int initialises(boolean really) {
        if (!really) return 0;
        int s = 0;
        for (int i = 0; i < 2; i++) {
            s += First.of(argument("argument ")) + Second.constant() + Third.three();
            Third.nothing();
        }
        return s;
    }

    static class Top { int a = 1; int get() { return a; } int twice() { return get() * 2; } }
    static class Middle extends Top { int get() { return super.get() + 10; } }
    static class Lower extends Middle {
        int twice() { int s = 100; for (int i = 0; i < 2; i++) s += super.twice(); return s; }
    }
    static class Lowest extends Lower {
        int get() { int s = 1000; for (int i = 0; i < 2; i++) s += super.get(); return s; }
        int twice() { int s = 0; for (int i = 0; i < 3; i++) s = s * 7 + super.twice() + super.get(); return s; }
    }

    static class Chain {
        Chain next;
        int count(int n) { return next == null ? n : next.count(n + 1); }
        Chain(Chain next) { this.next = next; }
    }
    static class Doubling extends Chain {
        Doubling(Chain next) { super(next); }
        int count(int n) { return 2 * super.count(n); }
    }

    // ================ Bodies in a row that raise nothing: inlined outside loops, too

    static class Pair {
        private int a, b; long wide; static int made; static final int STEP = 3;
        Pair(int a, int b) { this.a = a; this.b = b; made += STEP; }
        int a() { return a; }
        int sum() { return a + b * 2; }
        void add(int k) { a += k; b -= k; }
        Pair self() { return this; }
        static long wider(int k, long w) { return w * 3 - k; }
        static double half(double d, float f) { return d / 2 + f; }
    }
    static class Triple extends Pair {
        int c;
        Triple(int a, int b, int c) { super(c, a); this.c = a; wide = wider(b, c); add(7); add(c); }
        int sum() { return super.sum() - c; }
    }
    static int pairs(Pair p, int n) {
        Pair q = new Pair(n, p.a()), r = new Triple(n, 2, q.sum());
        q.add(n++ * 2); r.add(q.a() + (n = 5)); q.self().self().add(n);
        return q.sum() * 1000 + r.sum() * 100 + p.sum() + (int) (r.wide + Pair.wider(n, n) + Pair.half(n, 2.5f)) + Pair.made;
    }
    static int noPair(Pair p) { int k = log; log = 1; k += p.a(); log = 2; return k; }
    static int noSelf(Pair p) { log = 3; p.self(); log = 4; return 1; }
    static int noField(Pair p) { log = 5; int b = p.b; log = 6; return b; }  // by a method of Pair
    static void noPairs(int n) {
        for (int i = 0; i < 3; i++) {
            try { System.out.println(i == 0 ? noPair(null) : i == 1 ? noSelf(null) : noField(null)); } catch (NullPointerException e) { trace(e); System.out.println(log); }
        }
        System.out.println(pairs(new Pair(n, 4), n) + " " + pairs(new Triple(n, 5, 6), n));
    }

    // ================ Loops in loops

    static int find(int[] a, int k) { for (int i = 0; i < a.length; i++) if (a[i] == k) return i; return -1; }
    static long power(long b, int n) { long r = 1; while (n > 0) { if ((n & 1) != 0) r *= b; b *= b; n >>= 1; } return r; }
    static int bits(int n) { int c = 0; do { c += n & 1; n >>>= 1; } while (n != 0); return c; }
    static int square(int[][] a, int n) { int s = 0; for (int y = 0; y < n; y++) for (int x = 0; x < n; x++) s = s * 3 + a[y][x]; return s; }
    static int follows(int[] a, int i) { while (true) { if (a[i] == 0) return i; i += a[i]; } }
    static void spins(boolean really) { while (really) log++; }
    synchronized int sums(int[] a, int n) { int s = v; for (int i = 0; i < n; i++) s += a[i]; return s; }
    static int loops(Inlining o, int[] a, int[][] rows, int n) {
        int s = 0;
        for (int i = 0; i < n; i++) {
            s = s * 7 + find(a, i) + (int) power(i, i + 2) * bits(s + i) + square(rows, i) + follows(a, i) + o.sums(a, i);
            spins(i > n);
            for (int k = i; k < n; k++) s += find(a, k) * bits(k) - find(rows[0], i);
        }
        return s;
    }
    static void allLoops(final Inlining o, int n) throws Exception {
        final int[] a = {1, 3, 0, 2, 1, 0, 9};
        int[][] rows = {{1, 2, 3, 4}, {5, 6, 7, 8}, {9, 1, 2, 3}, {4, 5}};
        System.out.println(loops(o, a, rows, n) + " " + loops(o, a, rows, n + 1));
        int[][] none = {a, null}, few = {a, {1}};
        for (int i = 0; i < 5; i++) {
            try { System.out.println(loops(i == 0 ? null : o, i == 1 ? new int[] {1, 1, 1} : a, i == 2 ? none : i == 3 ? few : rows, 6)); }
            catch (RuntimeException e) { trace(e); }
        }
        Thread other = new Thread() { public void run() { System.out.println(o.sums(a, 3)); } };
        other.start();
        other.join();
    }

    // ================ Answers that the caller turns round

    boolean open;
    boolean isClosed() { return !open; }
    static boolean not(boolean b) { return !b; }

    static int answers(Inlining o) {
        int sum = 0;
        for (int i = 0; i < 20; i++) {
            o.open = i % 3 == 0;
            if (!o.isClosed()) sum += i;
            if (o.isClosed() && not(i > 10)) sum += 100;
            boolean same = !not(o.open), other = !o.isClosed() ^ !not(not(same));
            if (same) sum += 10000;
            if (other) sum += 1000000;
            while (!not(same)) { same = o.isClosed(); sum ^= i; }
        }
        return sum;
    }

    // ================ Recursion

    static boolean even(int n) { return n == 0 || odd(n - 1); }
    static boolean odd(int n) { return n != 0 && even(n - 1); }
    static int evens(int n) { int s = 0; for (int i = 0; i < n; i++) s = 2 * s + (even(i) ? 1 : 0); return s; }
    static int countDown(int n, int y) { return n <= 0 ? 0 : n - countDown(n - 1, y) + y; }
    static int product(int n, int y) { return n <= 0 ? 1 : n * product(n - 1, y) + y; }
    static int gcd(int a, int b) { return b == 0 ? a : gcd(b, a % b); }
    static void endless() { endless(); }
    static int endlessly(int n) { return endlessly(n + 1); }
    int down(int n) { return n == 0 ? v : down(n - 1); }

    static void recursion(int n) {
        System.out.println(evens(10) + " " + odd(7) + " " + countDown(2, 1) + " " + product(4, n) + " " + gcd(84, 36));
        System.out.println(new Inlining().down(9));
        try { endless(); } catch (StackOverflowError e) { System.out.println("overflow"); }
        try { endlessly(n); } catch (StackOverflowError e) { System.out.println("overflow"); }
    }

    // ================ A class that is loaded in a hot loop

    static class Shape {
        int area(int n) { return n + 1; }
        double side(double d) { return d + 1; }
    }
    static int areas(Shape s, int n) throws Exception {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            if (i == n / 2) s = (Shape) Class.forName("Inlining$Square").newInstance();
            sum += s.area(i);
        }
        return sum;
    }
    static class Square extends Shape {
        int area(int n) { return n * n; }
        double side(double d) { return d / 2; }
    }
    /** The call behind the guard gives a double, while the loop keeps others in registers. */
    static double sides(Shape s, int n) {
        double sum = 0;
        for (int i = 0; i < n; i++) sum += s.side(0.5);
        return sum;
    }
    /** The guard stands behind a test of another object, and becomes a jump. */
    static int unread(Inlining other, Shape s, int n) {
        int sum = s.area(0);
        for (int i = 0; i < n; i++) {
            int unused = other.v;
            sum += s.area(i);
        }
        return sum;
    }

    public static void main(String[] args) throws Exception {
        int n = Integer.parseInt(args[0]);
        arguments(n);
        receivers(n > 100 ? new Inlining() : null, n);
        exceptions(new Inlining(), n);
        System.out.println(initialises(false) + names + "- " + initialises(true) + " " + names);
        System.out.println(new Lowest().twice() + " " + new Lower().twice() + " " + new Middle().twice());
        Chain chain = new Chain(new Chain(new Doubling(new Chain(new Doubling(null)))));
        System.out.println(chain.count(0));
        noPairs(n);
        allLoops(new Inlining(), n);
        System.out.println(answers(new Inlining()));
        recursion(n);
        System.out.println(sides(new Shape(), 20) + " " + unread(new Inlining(), new Shape(), 3));
        System.out.println(areas(new Shape(), 1000));
        System.out.println(sides((Shape) Class.forName("Inlining$Square").newInstance(), 20));
        try { System.out.println(unread(null, new Shape(), 3)); } catch (NullPointerException e) { System.out.println("null"); }
    }
}
