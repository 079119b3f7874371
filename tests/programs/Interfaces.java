/** Threads call through an interface while class after class comes that implements it. */
public class Interfaces implements Runnable {
    interface Part { int times(int n, int m); }

    static class P0 implements Part { public int times(int n, int m) { return n * 1 + m; } }
    static class P1 implements Part { public int times(int n, int m) { return n * 2 + m; } }
    static class P2 implements Cloneable, Part { public int times(int n, int m) { return n * 3 + m; } }
    static class P3 extends P1 { public int times(int n, int m) { return n * 4 + m; } }
    static class P4 extends P2 { }
    static class P5 implements Part { public int times(int n, int m) { return n * 6 + m; } }
    static class P6 implements Part { public int times(int n, int m) { return n * 7 + m; } }
    static class P7 extends P6 implements Part { }

    static final int[] FACTORS = {1, 2, 3, 4, 3, 6, 7, 7};
    static final Part[] parts = new Part[FACTORS.length];
    static volatile int ready;
    int wrong, calls;

    public void run() {
        for (int i = 0; calls < 200 || ready < parts.length; i = i * 5 + 1 & 0xFFFF) {
            int n = ready;
            if (n == 0) continue;
            int which = i % n;
            if (parts[which].times(i, n) != i * FACTORS[which] + n) wrong++;
            if (n == parts.length) calls++;
        }
    }

    static String nobody(Part part, int n) {
        int steps = 0;
        try {
            steps = n;
            return "" + part.times(steps++, steps);
        } catch (NullPointerException e) {
            return "none after " + steps;
        }
    }

    public static void main(String[] args) throws Exception {
        System.out.println(nobody(null, 3));
        Interfaces[] callers = new Interfaces[3];
        Thread[] threads = new Thread[callers.length];
        for (int i = 0; i < threads.length; i++) (threads[i] = new Thread(callers[i] = new Interfaces())).start();
        for (int i = 0; i < parts.length; i++) {
            parts[i] = (Part) Class.forName("Interfaces$P" + i).newInstance();
            ready = i + 1;
            Thread.sleep(3);
        }
        for (int i = 0; i < threads.length; i++) {
            threads[i].join();
            System.out.println(callers[i].wrong + " wrong");
        }
        System.out.println(nobody(null, 3) + ", " + nobody(parts[3], 3));
    }
}
