/** Volatile fields between threads: a long or double is never half of one value and half of another, and a store is seen before the thread reads on. */
public class Volatile {
    static final long A = 0x1111111111111111L, B = 0x2222222222222222L;
    static final double C = 1.5, D = -1.5e300;

    int before = 1;
    volatile long wide = A;
    volatile double real = C;
    static volatile long sharedWide = A;
    static volatile double sharedReal = C;
    static volatile boolean done;

    void write() {
        while (!done) {
            for (int i = 0; i < 1000; i++) {
                wide = A;
                wide = B;
            }
            for (int i = 0; i < 1000; i++) {
                sharedReal = C;
                sharedReal = D;
            }
            for (int i = 0; i < 1000; i++) {
                sharedWide = A;
                real = C;
                sharedWide = B;
                real = D;
            }
        }
    }

    static boolean fits(long l) { return l == A || l == B; }
    static boolean fits(double d) { return d == C || d == D; }
    double real() { return real; }
    long wide(boolean read) { return read ? wide : A; }

    /** Until the other thread has changed much, but no longer than a second. */
    int read() {
        int halves = 0, changes = 0;
        long before = 0, end = System.currentTimeMillis() + 1000;
        long[] longs = new long[2];
        double[] doubles = new double[2];
        for (int i = 0; changes < 20000 && (i % 1000 != 0 || System.currentTimeMillis() < end); i++) {
            longs[0] = wide;
            longs[1] = sharedWide;
            doubles[0] = real;
            doubles[1] = sharedReal;
            if (longs[0] != before) changes++;
            before = longs[0];
            for (int k = 0; k < 2; k++) if (!fits(longs[k]) || !fits(doubles[k])) halves++;
            if (!fits(wide) || !fits(real()) || !fits(wide(true)) || (sharedWide & 0xFF00000000L) == 0) halves++;
        }
        return halves;
    }

    // ---- One thread writes x and reads y, the other the reverse: at least one sees the other's.

    static volatile int x, y, round, answered;
    static int seen;

    static void answer(int rounds) {
        for (int i = 1; i <= rounds; i++) {
            for (int spins = 0; round != i; spins++) if (spins > 1000) Thread.yield();
            y = 1;
            seen = x;
            answered = i;
        }
    }

    static int ask(int rounds) {
        int missed = 0;
        for (int i = 1; i <= rounds; i++) {
            x = y = 0;
            round = i;
            x = 1;
            int other = y;
            for (int spins = 0; answered != i; spins++) if (spins > 1000) Thread.yield();
            if (other + seen == 0) missed++;
        }
        return missed;
    }

    // ---- Who reads a volatile field sees what was written before it.

    static int plain, kept;
    static volatile int ready;
    static volatile boolean published;
    Volatile next = this;

    static void publish() {
        for (int i = 1; !published; i++) {
            plain = i;
            ready = i;
        }
    }

    /** Until the other thread has been met often, but no longer than a second. */
    static int late(Volatile v) {
        int late = 0, changes = 0;
        long end = System.currentTimeMillis() + 1000;
        for (int i = 0; changes < 100000 && (i % 1000 != 0 || System.currentTimeMillis() < end); i++) {
            int first = ready, then = plain;
            if (first - then > 0) late++;
            kept = then;
            int other = v.next.next.before, last = ready;
            then = plain;
            kept = other;
            if (last > then) late++;
            if (last != first) changes++;
        }
        return late;
    }

    // ---- What else an access may be

    long small;
    volatile long counter;

    long mixed(int n, double a, double b) {
        counter = n;
        counter = counter * n - 5;
        counter++;
        small = counter >> 1;
        try {
            counter = small / n;
        } catch (ArithmeticException e) {
            counter = -1;
        }
        real = a * b + (a - b) * (a + (b - real * (a / (b + counter))));
        return counter + (int) counter + (long) real;
    }

    public static void main(String[] args) throws Exception {
        Volatile one = new Volatile();
        System.out.println(one.mixed(1 << 20, 3, 7) + " " + one.mixed(0, 3, 7) + " " + one.mixed(-3, 0.5, 2));
        try {
            Volatile none = null;
            none.wide = 1;
        } catch (NullPointerException e) {
            System.out.println("null");
        }
        final Volatile v = new Volatile();
        Thread writer = new Thread() { public void run() { v.write(); } };
        writer.start();
        System.out.println(v.read() + " halves");
        done = true;
        writer.join();
        final int rounds = 30000;
        Thread other = new Thread() { public void run() { answer(rounds); } };
        other.start();
        System.out.println(ask(rounds) + " missed");
        other.join();
        Thread publisher = new Thread() { public void run() { publish(); } };
        publisher.start();
        System.out.println(late(v) + " late");
        published = true;
        publisher.join();
    }
}
