/**
 * Calls of methods that are too large to take in and that no class overrides: until one is loaded that does,
 * within the callee, within the arguments, and while other threads are in a loop of such calls.
 */
public class OnlyTargets implements Runnable {
    static class Base {
        int kind = 1;

        // `try` keeps them from being taken in.
        int alone() { try { return kind; } catch (RuntimeException e) { return -1; } }
        int few(int n) { try { return kind == 1 ? n : -7; } catch (RuntimeException e) { return -1; } }
        int many(int n, long l, double d, Object o, int m) {
            try { return kind == 1 ? n + (int) l + (int) d + m : -7; } catch (RuntimeException e) { return -1; }
        }
        int three(int n, int m) { try { return kind == 1 ? n + m : -7; } catch (RuntimeException e) { return -1; } }
        synchronized int deep(int n) throws Exception {
            if (n == 5) OnlyTargets.other = load("Deep");
            return n == 0 ? 0 : OnlyTargets.other.deep(n - 1) + 1;
        }
        int argument(int n, int m) { try { return n; } catch (RuntimeException e) { return -1; } }
        final int sealed(int n) { try { return n + kind; } catch (RuntimeException e) { return -1; } }
    }
    static class Alone extends Base { int alone() { return 2; } }
    static class Few extends Base { int few(int n) { return n + 100; } }
    static class Many extends Base {
        int many(int n, long l, double d, Object o, int m) { return n * 3 + (int) l * 5 + (int) d * 7 + m * 11 + (o == null ? 1 : 0); }
    }
    static class Three extends Few { int three(int n, int m) { return n * 3 + m; } }
    static class Deep extends Base { synchronized int deep(int n) throws Exception { return n == 0 ? 0 : super.deep(n - 1) + 10; } }
    static class Argument extends Base { int argument(int n, int m) { return n * 100 + m; } }

    static Base other = new Base();

    static Base load(String name) throws Exception {
        Base b = (Base) Class.forName("OnlyTargets$" + name).newInstance();
        b.kind = 2;
        return b;
    }

    // ---- Threads that call while the class is loaded

    final int test;
    final boolean[] ready;
    volatile Base object = new Base();
    int wrong;

    OnlyTargets(int test, boolean[] ready) { this.test = test; this.ready = ready; }

    /** How often an answer was not the object's own. */
    int loop() {
        int wrong = 0;
        for (int seen = 0, i = 0; seen < 300; i = (i + 1) & 1023) {
            Base b = object;
            boolean late = b.kind == 2;
            int answer, right;
            switch (test) {
                case 0: answer = b.alone(); right = late ? 2 : 1; break;
                case 1: answer = b.few(i); right = late ? i + 100 : i; break;
                case 2: answer = b.many(i, 2, 3.5, null, 4); right = late ? i * 3 + 76 : i + 9; break;
                default: answer = b.three(i, 5); right = late ? i * 3 + 5 : i + 5;
            }
            if (answer != right) wrong++;
            if (late) seen++;
        }
        return wrong;
    }

    public void run() {
        synchronized (ready) { ready[0] = true; ready.notifyAll(); }
        wrong = loop();
    }

    static int race(int test, String name) throws Exception {
        OnlyTargets[] both = new OnlyTargets[2];
        Thread[] threads = new Thread[2];
        for (int i = 0; i < 2; i++) {
            both[i] = new OnlyTargets(test, new boolean[1]);
            threads[i] = new Thread(both[i]);
            threads[i].start();
            synchronized (both[i].ready) { while (!both[i].ready[0]) both[i].ready.wait(); }
        }
        Thread.sleep(5);
        Base late = load(name);
        both[0].object = both[1].object = late;
        for (int i = 0; i < 2; i++) threads[i].join();
        return both[0].wrong + both[1].wrong;
    }

    static int late(Base b) throws Exception {
        other = load("Argument");
        return 7;
    }

    /** The class is loaded while the arguments are made; the receiver was there before, or comes later. */
    static int arguments(Base b) throws Exception { return b.argument(3, late(b)) + other.argument(4, 5) * 1000; }

    static String nobody(Base b, int n) {
        int steps = 0;
        try {
            steps = n;
            return "" + b.three(steps++, steps);
        } catch (NullPointerException e) {
            return "none after " + steps;
        }
    }

    public static void main(String[] args) throws Exception {
        System.out.println(nobody(null, 3) + ", " + nobody(new Base(), 3));
        String[] names = {"Alone", "Few", "Many", "Three"};
        for (int i = 0; i < names.length; i++) System.out.println(names[i] + ": " + race(i, names[i]) + " wrong");
        System.out.println(arguments(new Base()));
        System.out.println(new Base().deep(9) + " " + new Base().deep(9) + " " + other.deep(9));
        System.out.println(nobody(null, 3) + ", " + nobody(new Base(), 3) + ", " + nobody(load("Three"), 3));
        System.out.println(new Base().sealed(3) + load("Few").sealed(3));
    }
}
