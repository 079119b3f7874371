package java.lang;

public class Thread implements Runnable {
    public static final int MIN_PRIORITY = 1;
    public static final int NORM_PRIORITY = 5;
    public static final int MAX_PRIORITY = 10;

    private static final Object counters = new Object();  // guards the next two
    private static int unnamed;
    private static int running;  // started threads that the end of the program waits for

    private char[] name;  // the machine reads it for its traces
    private Runnable target;
    private int priority = NORM_PRIORITY;
    private boolean daemon;
    private boolean started;
    private boolean alive;

    public Thread() { this(null, nextName()); }

    public Thread(Runnable target) { this(target, nextName()); }

    public Thread(String name) { this(null, name); }

    /** Takes priority and kind from the thread that makes it. */
    public Thread(Runnable target, String name) {
        Thread maker = currentThread();
        if (maker != null) {  // null: this is the main thread's object
            priority = maker.priority;
            daemon = maker.daemon;
        }
        this.target = target;
        this.name = name.toCharArray();
    }

    private static String nextName() {
        synchronized (counters) { return "Thread-" + unnamed++; }
    }

    public static native Thread currentThread();

    public static native void yield();

    public static native void sleep(long millis) throws InterruptedException;

    public static void sleep(long millis, int nanos) throws InterruptedException {
        sleep(roundUp(millis, nanos));
    }

    /** The machine counts in whole milliseconds. */
    static long roundUp(long millis, int nanos) {
        if (nanos < 0 || nanos > 999999) throw new IllegalArgumentException("nanosecond value out of range");
        return nanos > 0 ? millis + 1 : millis;
    }

    /** Prints where the current thread stands. */
    public static void dumpStack() { new Exception("Stack trace").printStackTrace(); }

    /** Makes a thread of the system, which calls `execute` on this object. */
    private native void startThread();

    /** Wakes the thread from `sleep` and `wait`, or else makes its next one end at once. */
    public native void interrupt();

    public native boolean isInterrupted();

    /** Asks the current thread, and clears the mark. */
    public static native boolean interrupted();

    public synchronized void start() {
        if (started) throw new IllegalThreadStateException();
        if (!daemon) count(1);  // first of all: the stack may end there
        alive = true;
        try {
            startThread();
        } catch (OutOfMemoryError e) {
            alive = false;
            if (!daemon) count(-1);
            throw e;
        }
        started = true;
    }

    public void run() {
        if (target != null) target.run();
    }

    /** A started thread's whole life. Called by the machine. */
    private void execute() {
        try {
            run();
        } catch (Throwable e) {
            uncaught(e);
        } finally {
            synchronized (this) {
                alive = false;
                notifyAll();
            }
            if (!daemon) count(-1);
        }
    }

    private static void count(int change) {
        synchronized (counters) {
            running += change;
            counters.notifyAll();
        }
    }

    /** The main thread's object. Called by the machine, on that thread, before anything else. */
    private static Thread attachMain() {
        Thread main = new Thread("main");
        main.started = true;
        main.alive = true;
        return main;
    }

    /** Reports what ends the current thread. Called by the machine for the main thread. */
    private static void uncaught(Throwable e) {
        if (e instanceof ThreadDeath) return;
        synchronized (System.err) {
            System.err.print("Exception in thread \"" + currentThread().getName() + "\" ");
            try {
                e.printStackTrace();
            } catch (Throwable second) {
                System.err.println(e.getClass().getName());  // its toString throws
            }
        }
    }

    /** Returns when only daemons are left. Called by the machine when `main` has ended, in whichever way. */
    private static void awaitOthers() {
        Thread main = currentThread();
        synchronized (main) {
            main.alive = false;
            main.notifyAll();
        }
        synchronized (counters) {
            while (running > 0) {
                try {
                    counters.wait();
                } catch (InterruptedException e) {
                    // goes on waiting
                }
            }
        }
    }

    public final synchronized boolean isAlive() { return alive; }

    public final void join() throws InterruptedException { join(0); }

    /** Waits for the thread's end, at most so long; for ever when `millis` is 0. */
    public final synchronized void join(long millis) throws InterruptedException {
        if (millis < 0) throw new IllegalArgumentException("timeout value is negative");
        long end = System.currentTimeMillis() + millis;
        while (alive) {
            long left = millis == 0 ? 0 : end - System.currentTimeMillis();
            if (millis != 0 && left <= 0) return;
            wait(left);
        }
    }

    public final void join(long millis, int nanos) throws InterruptedException {
        join(roundUp(millis, nanos));
    }

    public final String getName() { return String.valueOf(name); }

    public final void setName(String name) { this.name = name.toCharArray(); }

    public final int getPriority() { return priority; }

    /** Remembered only: the system shares out the processors. */
    public final void setPriority(int priority) {
        if (priority < MIN_PRIORITY || priority > MAX_PRIORITY) throw new IllegalArgumentException();
        this.priority = priority;
    }

    public final boolean isDaemon() { return daemon; }

    public final synchronized void setDaemon(boolean daemon) {
        if (started) throw new IllegalThreadStateException();
        this.daemon = daemon;
    }

    public String toString() { return "Thread[" + getName() + "," + priority + "]"; }
}
