/** Calls of every kind; the unit test of inlining asks which of them may disappear. */
public class CallSites implements Runnable {
    int x = 3;

    static int plain(int n) { return n * 3 + 1; }
    static int raises(int n) { if (n > 100) throw new IllegalArgumentException(); return n + 1; }
    static int catches(int n) { try { return 10 / n; } catch (ArithmeticException e) { return 0; } }
    synchronized int locks(int n) { x += n; return x; }
    final int getter() { return x; }
    int single(int n) { return x * n; }
    int overridden(int n) { return x + n; }
    public void run() { x++; }

    static int callsPlain(int n) { return plain(n) + plain(n + 1); }
    static int recursive(int n) { return n <= 0 ? 0 : recursive(n - 1) + n; }
    static int dispatches(CallSites c) { return c.single(2); }
    static int callsDispatching(CallSites c) { return dispatches(c) + 1; }

    static int caller(CallSites c, Runnable r) {
        if (c == null) return 5;
        int s = plain(4) + raises(5) + catches(0) + c.locks(6) + c.getter() + c.single(7) + c.overridden(8);
        r.run();
        return s + caller(null, null) + callsPlain(s) + recursive(9) + callsDispatching(c);
    }

    public static void main(String[] args) {
        CallSites c = new OverridingSites();
        for (int i = 0; i < 3; i++) System.out.println(caller(c, c));
    }
}

class OverridingSites extends CallSites {
    int overridden(int n) { return x - n; }
}
