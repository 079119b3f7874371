import java.io.ByteArrayOutputStream;
import java.io.PrintStream;
import java.util.Hashtable;
import java.util.StringTokenizer;

/**
 * Recursion without end, several times and in several threads: each time an error that can be caught, and
 * life goes on.
 */
public class Overflow {
    private static int depth;

    private static int endless(int n) {
        depth = n;
        return endless(n + 1) + 1;
    }

    private static double wide(double a, long b, Object c) {
        try {
            return wide(a + 1, b + 1, c) + a;
        } finally {
            b++;  // runs on the way up, close to the end of the stack
        }
    }

    private int locked;

    private synchronized void synchronizedly() {
        locked++;
        synchronizedly();
    }

    /** What is not released on the way up stops the next thread that comes here. */
    private static void locking(int n) {
        synchronized (Overflow.class) {
            synchronized (Check.class) { locking(n + 1); }
        }
    }

    /** Casts that ask the machine each time. */
    private static int casting(Object a, Object b, Object c) {
        return ((Number[]) a).length + casting(b, c, a);
    }

    /** Exceptions are made and caught at every depth: at the end, where only the machine finds room for them. */
    private static int failing(Object o, int n) {
        try {
            n += ((Integer) o).intValue();
        } catch (ClassCastException e) {
            n++;
        }
        return failing(o, n) + 1;
    }

    private static String dive(int kind) {
        try {
            if (kind == 0) endless(0);
            if (kind == 1) wide(0, 0, "x");
            if (kind == 2) new Overflow().synchronizedly();
            if (kind == 3) locking(0);
            if (kind == 4) casting(new Number[1], new Integer[2], new Double[3]);
            if (kind == 5) failing("x", 0);
            return "came back";
        } catch (StackOverflowError e) {
            return "overflow";
        }
    }

    /** The last call has found no room, so every frame waits for a call. */
    private static void checkTrace() {
        try {
            new Overflow().synchronizedly();
        } catch (StackOverflowError e) {
            ByteArrayOutputStream text = new ByteArrayOutputStream();
            e.printStackTrace(new PrintStream(text));
            String trace = text.toString();
            int first = trace.indexOf('\n') + 1;
            int second = trace.indexOf('\n', first) + 1;
            int third = trace.indexOf('\n', second) + 1;
            Check.equal("trace", trace.substring(first, second), trace.substring(second, third));
        }
    }

    private static final Hashtable[] tables = new Hashtable[4096];  // as deep as the interpreter gets

    private static int filling(int n) {
        tables[n % tables.length].put("new", "");
        return filling(n + 1) + 1;
    }

    /** A table that grows where the stack ends may miss the new entry, but no other. */
    private static void checkTables() {
        for (int i = 0; i < tables.length; i++) {
            tables[i] = new Hashtable(1);
            tables[i].put("old", "");
        }
        try {
            filling(0);
        } catch (StackOverflowError e) {
            for (int i = 0; i < tables.length; i++) Check.equal("table " + i, tables[i].get("old"), "");
        }
    }

    /** What finds no room changes nothing, so that a caller who has more may try again. */
    private static void retry(Object o) {
        try {
            retry(o);
        } catch (StackOverflowError e) {
            if (o == null) new Hashtable();
            if (o instanceof Thread) ((Thread) o).start();
            if (o instanceof StringBuffer) ((StringBuffer) o).append(1234567);
            if (o instanceof StringTokenizer) ((StringTokenizer) o).countTokens();
        }
    }

    /** Shifts the end of the stack: these frames are a little larger than those above them. */
    private static int retryAbove(int frames, Object o, int larger) {
        if (frames > 0) return retryAbove(frames - 1, o, larger) + 1;
        retry(o);
        return 0;
    }

    private static void checkRetries() throws InterruptedException {
        for (int i = 0; i < 20; i++) {
            Thread thread = new Thread();
            retryAbove(i, thread, 0);
            thread.join();
            StringBuffer text = new StringBuffer();
            retryAbove(i, text, 0);
            Check.equal("text", text.toString(), "1234567");
            StringTokenizer tokens = new StringTokenizer("1 2 three", " |");
            retryAbove(i, tokens, 0);
            Check.equal("token", tokens.nextToken(), "1");
        }
    }

    private static int fibonacci(int n) { return n < 2 ? n : fibonacci(n - 1) + fibonacci(n - 2); }

    public static void main(String[] args) throws InterruptedException {
        for (int i = 0; i < 18; i++) {
            Check.equal("dive " + i, dive(i % 6), "overflow");
            Check.equal("life goes on", fibonacci(15), 610);
        }
        Check.that("depth " + depth, depth > 1000);
        checkTrace();
        retry(null);  // the first use of that class
        checkTables();
        checkRetries();

        Thread[] threads = new Thread[6];
        for (int i = 0; i < threads.length; i++) {
            final int kind = i;
            threads[i] = new Thread() {
                public void run() {
                    Check.equal("dive in a thread", dive(kind) + dive(kind), "overflowoverflow");
                }
            };
            threads[i].start();
        }
        for (int i = 0; i < threads.length; i++) threads[i].join();
        Check.done();
    }
}
