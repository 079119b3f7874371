import java.util.Vector;

/** Eight threads on shared monitors: nothing is lost, nobody waits for ever. */
public class Monitors {
    private static final int THREADS = 8;

    private static int count;
    private int own;

    static synchronized void countStatic() { count++; }

    synchronized void countOwn(int depth) {
        own++;
        if (depth > 0) countOwn(depth - 1);
    }

    /** Room for one: `put` waits while it is full, `take` while it is empty. */
    static class Slot {
        private Object content;

        synchronized void put(Object o) throws InterruptedException {
            while (content != null) wait();
            content = o;
            notifyAll();
        }

        synchronized Object take() throws InterruptedException {
            while (content == null) wait();
            Object taken = content;
            content = null;
            notifyAll();
            return taken;
        }
    }

    interface Job {
        void run(int thread) throws Exception;
    }

    private static void inThreads(final Job job) throws InterruptedException {
        Thread[] threads = new Thread[THREADS];
        for (int i = 0; i < THREADS; i++) {
            final int own = i;
            threads[i] = new Thread("worker " + i) {
                public void run() {
                    try {
                        job.run(own);
                    } catch (Exception e) {
                        Check.that("no " + e, false);
                    }
                }
            };
            threads[i].start();
        }
        for (int i = 0; i < THREADS; i++) threads[i].join();
    }

    private static void counters() throws InterruptedException {
        final Monitors shared = new Monitors();
        final int[] cells = new int[3];
        final Vector vector = new Vector();
        inThreads(new Job() {
            public void run(int thread) {
                for (int i = 0; i < 2000; i++) {
                    countStatic();
                    shared.countOwn(i % 4);
                    synchronized (cells) { cells[i % 3]++; }
                    if (i % 100 == 0) vector.addElement(new Integer(thread));
                }
            }
        });
        Check.equal("static", count, THREADS * 2000);
        Check.equal("recursive", shared.own, THREADS * 2000 * 5 / 2);
        Check.equal("block", cells[0] + cells[1] + cells[2], THREADS * 2000);
        Check.equal("vector", vector.size(), THREADS * 20);
    }

    private static void handOver() throws InterruptedException {
        final Slot slot = new Slot();
        final int[] sums = new int[THREADS];
        inThreads(new Job() {
            public void run(int thread) throws InterruptedException {
                for (int i = 1; i <= 250; i++) {
                    if (thread % 2 == 0)
                        slot.put(new Integer(i));
                    else
                        sums[thread] += ((Integer) slot.take()).intValue();
                }
            }
        });
        int sum = 0;
        for (int i = 0; i < THREADS; i++) sum += sums[i];
        Check.equal("handed over", sum, THREADS / 2 * 250 * 251 / 2);
    }

    /** More entries than the lock word counts, then all the way out. */
    private static int deep(Object lock, int depth) {
        synchronized (lock) { return depth == 0 ? 0 : deep(lock, depth - 1) + 1; }
    }

    private static void deepEntries() throws InterruptedException {
        final Object lock = new Object();
        Check.equal("entries", deep(lock, 1000), 1000);
        inThreads(new Job() {
            public void run(int thread) { Check.equal("entries", deep(lock, 300), 300); }
        });
    }

    static class Weight {
        int n = 3;
        synchronized int get() { return n; }
        synchronized void add(int k) { n += k; }
    }

    private static double weigh(Weight weight, double x) {
        double sum = 0;
        int n = 0;
        for (int i = 0; i < 50; i++) {
            sum += x * 0.5;
            n += weight.get();
            x = sum * 0.25 + x;
            weight.add(n & 1);
        }
        return sum + n;
    }
    private static double weighDeep(Weight weight, int depth) {
        synchronized (weight) { return depth == 0 ? weigh(weight, 1.25) : weighDeep(weight, depth - 1); }
    }

    /** Values stay in floating-point registers while a monitor is entered more often than its word counts, or has a record. */
    private static void computations() {
        double expected = weigh(new Weight(), 1.25);
        for (int depth = 250; depth < 260; depth++) {
            Weight weight = new Weight();
            Check.equal("at depth " + depth, weighDeep(weight, depth), expected);
            weight.n = 3;
            Check.equal("once more", weigh(weight, 1.25), expected);
        }
    }

    private static void interrupts() throws InterruptedException {
        final Object lock = new Object();
        final String[] ends = new String[2];
        Thread waiting = new Thread() {
            public void run() {
                synchronized (lock) {
                    try {
                        lock.wait();
                        ends[0] = "woken";
                    } catch (InterruptedException e) {
                        ends[0] = "interrupted";
                    }
                }
                try {
                    Thread.sleep(60000);
                    ends[1] = "slept";
                } catch (InterruptedException e) {
                    ends[1] = "interrupted";
                }
            }
        };
        waiting.start();
        waiting.interrupt();
        for (int i = 0; i < 1000 && ends[0] == null; i++) Thread.sleep(5);
        Check.equal("wait", ends[0], "interrupted");
        waiting.interrupt();
        waiting.join(30000);
        Check.equal("sleep", ends[1], "interrupted");

        synchronized (lock) {
            long start = System.currentTimeMillis();
            lock.wait(20);
            long waited = System.currentTimeMillis() - start;
            Check.that("waited " + waited + " milliseconds", waited >= 19);
        }
    }

    static class Cell {
        private int sum;
        synchronized int get() { return sum; }
        synchronized void add(int n) { sum += n; }
        synchronized int move(int[] steps, int i) { add(steps[i]); add(-1); return get(); }
        synchronized int read(int[] steps, int i) { return steps[i]; }
    }

    static int inARow(Cell first, Cell second, int[] steps, int i) {
        Cell cell = first;
        cell.add(2);
        cell.add(1);
        cell = second;
        cell.add(5);
        return cell.read(steps, i) + cell.get() + first.read(steps, i);
    }

    /** Calls that take a monitor which their caller holds, or has just given back; some end in an exception. */
    private static void smallMethods() throws InterruptedException {
        final Cell moved = new Cell(), first = new Cell(), second = new Cell();
        final int[] steps = {3, 4};
        inThreads(new Job() {
            public void run(int thread) {
                for (int i = 0; i < 1500; i++) {
                    try { moved.move(steps, i % 3); } catch (ArrayIndexOutOfBoundsException e) { moved.add(1); }
                    try { inARow(first, second, steps, i % 3); } catch (ArrayIndexOutOfBoundsException e) { second.add(1); }
                }
            }
        });
        Check.equal("moved", moved.get(), THREADS * 500 * (2 + 3 + 1));
        Check.equal("first", first.get(), THREADS * 1500 * 3);
        Check.equal("second", second.get(), THREADS * (1500 * 5 + 500));
    }

    static class Desk {
        static synchronized int visit() { return isHeld(); }
        static int isHeld() {
            try {
                Desk.class.notify();
                return 1;
            } catch (IllegalMonitorStateException e) {
                return 0;
            }
        }
    }
    /** Who holds the monitor of one class does not hold that of another. */
    static synchronized int visitDesk() { return Desk.visit(); }

    /** Takes a monitor that the thread which starts it holds. */
    static class Guest extends Thread {
        static Guest guest;
        final Host host;
        final int kind;
        volatile boolean isIn;

        Guest(Host host, int kind) {
            this.host = host;
            this.kind = kind;
        }
        public void run() {
            switch (kind) {
                case 0: host.enter(this, 0); break;
                case 1: Host.enterClass(this, 0); break;
                default: synchronized (host) { isIn = true; }
            }
        }
        static void arrive(Host host, int kind) {
            guest = new Guest(host, kind);
            guest.start();
            try {
                Thread.sleep(10);
            } catch (InterruptedException e) {
                return;
            }
            Check.that("the monitor was held", !guest.isIn);
        }
    }

    static class Host {
        int guests;
        synchronized void enter(Guest self, int kind) {
            guests++;
            if (self == null) Guest.arrive(this, kind); else self.isIn = true;
        }
        static synchronized void enterClass(Guest self, int kind) {
            if (self == null) Guest.arrive(null, kind); else self.isIn = true;
        }
        synchronized void enterTwice(int kind) { enter(null, kind); }
    }

    /** While there is one thread it takes monitors in a way of its own. It is alone again after each of these. */
    private static void firstThreads() throws InterruptedException {
        Host host = new Host();
        for (int i = 0; i < 10; i++) {
            switch (i % 5) {
                case 0: host.enter(null, 0); break;
                case 1: Host.enterClass(null, 1); break;
                case 2: synchronized (host) { Guest.arrive(host, 0); } break;
                case 3: host.enterTwice(2); break;
                default: synchronized (host) { host.enter(null, 2); }
            }
            Guest.guest.join();
            Check.that("the monitor was left", Guest.guest.isIn);
        }
        Check.equal("guests", host.guests, 6 + 4);
    }

    /** Waits for whoever is inside, and does nothing there. */
    static final class Gate extends Thread {
        volatile boolean isPassed;
        synchronized void enter() {}
        private void pass() { enter(); }
        void walk() { pass(); }
        public void run() {
            walk();
            isPassed = true;
        }
    }

    private static void gates() throws InterruptedException {
        new Gate().walk();
        for (int i = 0; i < 2; i++) {
            Gate gate = new Gate();
            synchronized (gate) {
                gate.start();
                Thread.sleep(10);
                Check.that("the gate was closed", !gate.isPassed);
            }
            gate.join();
        }
    }

    /** Each waits until all are there. */
    private static void meeting() throws InterruptedException {
        final Thread[] threads = new Thread[200];
        final int[] met = new int[1];
        for (int i = 0; i < threads.length; i++) {
            threads[i] = new Thread() {
                public void run() {
                    synchronized (met) {
                        met[0]++;
                        met.notifyAll();
                        try {
                            while (met[0] < threads.length) met.wait();
                        } catch (InterruptedException e) {
                            Check.that("no " + e, false);
                        }
                    }
                }
            };
            threads[i].setDaemon(true);
            threads[i].start();
        }
        for (int i = 0; i < threads.length; i++) threads[i].join();
    }

    public static void main(String[] args) throws InterruptedException {
        Check.equal("class whose monitor nobody holds", Desk.isHeld(), 0);
        Check.equal("class whose monitor is held, too", visitDesk(), 1);
        firstThreads();
        meeting();
        gates();
        counters();
        smallMethods();
        handOver();
        deepEntries();
        computations();
        interrupts();
        Thread uncaught = new Thread() {
            public void run() { throw new ThreadDeath(); }
        };
        uncaught.start();
        uncaught.join();
        Check.that("ended", !uncaught.isAlive());
        Check.equal("name", Thread.currentThread().getName(), "main");
        Check.done();
    }
}
