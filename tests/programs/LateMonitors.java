// run: VORL_COMPILEOPT=NQSYNCOPT
// run:

/** Inlined synchronized methods of shared objects that call somebody now and then, who looks whether the monitor is held. */
public class LateMonitors {
    static Gate first = new Gate(), second = new Gate();
    static int[] cells = new int[4];
    static int held, calls;

    static class Gate {
        int sum;

        synchronized int size() { return sum; }
        synchronized int cell(int i) { return cells[i] + sum; }
        synchronized void add(int n) {
            if (n % 3 == 0) look(this);
            sum += n;
        }
        synchronized void addTwice(int n) {
            if (n % 2 == 0) look(this);
            sum += n;
            if (n % 3 == 0) look(this);
            sum += n;
        }
        synchronized int checked(int i) {
            if (i < 0 || i > 3) throw new IllegalArgumentException(look(this) + "at " + i);
            return cells[i] + sum;
        }
        synchronized int pass(int n, Gate next) {
            sum += n;
            if (n % 4 == 0) look(this);
            int there = next.size();
            if (n % 5 == 0) look(this);
            return there;
        }
        synchronized int hand(int n, Gate next) {
            next.add(n);
            if (n % 4 == 0) look(this);
            return next.cell(n & 7);
        }
        synchronized void always(int n) { look(this); sum += n; }
        final synchronized int told(int n) { look(this); return sum + n; }
        final synchronized int less(int n) { return sum - n; }
        final synchronized int seldom(int n, Gate next) { return n % 3 == 0 ? next.told(n) : sum; }
        final Gate more() { sum++; return this; }
    }

    static String look(Object o) {
        calls++;
        o.notify();
        held++;
        return "";
    }

    /** Nobody holds it now. */
    static void isFree(Object o) {
        try {
            o.notify();
            Check.that("free", false);
        } catch (IllegalMonitorStateException e) {
            calls++;
        }
    }

    static int simple(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            first.add(i);
            sum += first.size() + second.size();
            second.addTwice(i);
            second.always(i);
        }
        return sum;
    }
    static int nested(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) sum += first.pass(i, second) - second.pass(i + 1, first);
        return sum;
    }
    static int raised(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            try {
                sum += first.cell(i % 6) + second.checked(i % 7 - 1);
                sum += first.hand(i, second);
            } catch (ArrayIndexOutOfBoundsException e) {
                sum += 1000;
            } catch (IllegalArgumentException e) {
                sum += e.getMessage().length();
            }
        }
        return sum;
    }
    static int leaves(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) sum += first.hand(i, second) + first.seldom(i, second) + first.checked(i - 1);
        return sum;
    }

    static int[] somebody(int n) {
        try {
            return new int[n];
        } finally {
            calls++;
        }
    }
    static int ignores(int[] a) { return 5; }
    /** What nobody reads lies where the monitor is noted next. */
    static int unread(Gate gate, int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) sum += ignores(somebody(i)) * gate.told(i);
        return sum;
    }

    /** Two rounds that are written out: the monitor is kept from call to call, but in each round at other places. */
    static int kept(Gate gate, int n) {
        int sum = 0;
        for (int i = 0; i < 2; i++) {
            sum += gate.less(i);
            if (i == 1 && n > 0) calls++;
            sum += gate.less(n);
            if (i == 0 && n > 0) calls++;
            sum += gate.less(5);
        }
        return sum;
    }

    static int square(int n) { return n * n; }
    /** The monitor is not kept over a call, another value where it was noted, and another gate of the same name. */
    static int notKept(Gate[] gates) {
        Gate gate = first;
        int sum = 0;
        for (int i = 0; i < gates.length; i++) {
            sum += gate.less(i);
            isFree(gate);
            sum += gate.less(sum);
            sum ^= square(sum + i);
            sum += gate.told(i);
            gate = gates[i];
            sum += gate.told(i);
        }
        return sum;
    }

    /** The gate lies where its monitor is noted next. */
    static int chained(Gate[] gates) {
        int sum = 0;
        for (int i = 0; i < gates.length; i++) sum += gates[i].more().told(i);
        return sum;
    }

    static void runAll(int seed) {
        first.sum = second.sum = held = calls = 0;
        Gate[] gates = {second, first};
        int result = simple(10) * 31 + nested(21) * 7 + raised(50) + unread(first, 5) + kept(first, seed)
                + notKept(gates) * 3 + chained(gates);
        try {
            leaves(10);
        } catch (IllegalArgumentException e) {
            result++;
        }
        isFree(first);
        isFree(second);
        System.out.println(seed + " " + result + " " + first.sum + " " + second.sum + " " + held + " " + calls);
    }

    public static void main(String[] args) throws InterruptedException {
        for (int i = 0; i < 3; i++) runAll(i);
        Thread other = new Thread() {  // while it lives, monitors are taken at once
            public synchronized void run() {
                try {
                    wait(100);
                } catch (InterruptedException e) {
                    return;
                }
            }
        };
        other.start();
        for (int i = 3; i < 6; i++) runAll(i);
        other.join();
        runAll(6);
        Check.done();
    }
}
