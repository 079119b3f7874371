// run:
// run: VORL_COMPILEOPT=QUD_DU
/**
 * Exceptions of the machine and of programs: class, message, the handler that gets them, and the state it
 * finds.
 */
public class Exceptions {
    static class Own extends Exception {
        final int depth;

        Own(int depth) {
            super("depth " + depth);
            this.depth = depth;
        }
    }

    static class Item {
        int field;
        long wide;
        static int[] cells = new int[3];

        synchronized int get() { return field; }
    }

    private static Object nothing;

    private static int raise(int kind, int n) throws Exception {
        Item item = (Item) nothing;
        Object text = "text";
        switch (kind) {
            case 0:
                return item.field;
            case 1:
                item.wide = n;
                return 0;
            case 2:
                return item.get();
            case 3:
                return ((int[]) nothing).length;
            case 4:
                return ((int[]) nothing)[n];
            case 5:
                return Item.cells[n];
            case 6:
                Item.cells[-n] = 1;
                return 0;
            case 7:
                return ((Integer) text).intValue();
            case 8:
                return new int[-n].length;
            case 9:
                return new int[2][-n].length;
            case 10: {
                Object[] strings = new String[1];
                strings[0] = new Item();
                return 0;
            }
            case 11:
                return n / Item.cells[0];
            case 12:
                throw(Exception) nothing;
            case 13:
                synchronized (nothing) { return 0; }
            case 14:
                nothing = new Object();
                try {
                    nothing.notify();
                    return 0;
                } finally {
                    nothing = null;
                }
            case 15:
                return ((int[][]) text)[0][0];
            case 16: {
                long[][] grid = new long[3][2];
                return (int) grid[n][1];
            }
            case 17:
                text.getClass().forName("java.lang.Runnable").newInstance();
                return 0;
            case 18:
                new Item().getClass().getName().charAt(n * 10);
                return 0;
            case 19:
                Object[] row = (Object[]) new Integer[2][];
                row[1] = new int[1];
                return 0;
            case 20:
                return ((Item[]) (Object) Item.cells).length;
            case 21:
                return ((int[]) (Object) new String[n]).length;
            case 22:
                return ((Item[]) (Object) new double[n][n]).length;
            default:
                throw new Own(n);
        }
    }

    private static final String[] EXPECTED = {
        "NullPointerException",
        "NullPointerException",
        "NullPointerException",
        "NullPointerException",
        "NullPointerException",
        "ArrayIndexOutOfBoundsException: 3",
        "ArrayIndexOutOfBoundsException: -3",
        "ClassCastException: java.lang.String",
        "NegativeArraySizeException",
        "NegativeArraySizeException",
        "ArrayStoreException",
        "ArithmeticException: / by zero",
        "NullPointerException",
        "NullPointerException",
        "IllegalMonitorStateException",
        "ClassCastException: java.lang.String",
        "ArrayIndexOutOfBoundsException: 3",
        "InstantiationException: java.lang.Runnable",
        "StringIndexOutOfBoundsException: String index out of range: 30",
        "ArrayStoreException",
        "ClassCastException: [I",
        "ClassCastException: [Ljava.lang.String;",
        "ClassCastException: [[D",
        "Exceptions$Own: depth 3",
    };

    private static void machine() {
        for (int kind = 0; kind < EXPECTED.length; kind++) {
            String caught = "none";
            try {
                raise(kind, 3);
            } catch (Throwable e) {
                caught = e.toString();
                Check.that("trace of kind " + kind, traceOf(e).indexOf("\n\tat Exceptions.raise(") > 0);
                if (caught.startsWith("java.lang.")) caught = caught.substring(10);
                if (caught.startsWith("IllegalMonitorState"))
                    caught = caught.substring(0, 28);  // its message is free
            }
            Check.equal("kind " + kind, caught, EXPECTED[kind]);
        }
    }

    /**
     * Goes down, with work of every type waiting in each frame, throws there, and is caught half the way up.
     */
    private static double down(int depth, int i, long l, double d, float f) throws Own {
        double result;
        try {
            if (depth == 0) throw new Own(i);
            result = down(depth - 1, i + 1, l * 3, d / 2, f + 1) + i;
        } catch (Own e) {
            if (e.depth - i != 10) throw e;
            result = e.depth * 1000;
        } catch (RuntimeException e) {
            result = -1;
        }
        return result + i + l + d + f;
    }

    private static int order(Object o) {
        try {
            try {
                if (o == null) throw new Own(1);
                return ((int[]) o)[5];
            } catch (ClassCastException e) {
                return 1;
            } catch (IndexOutOfBoundsException e) {
                throw new IllegalArgumentException("from a handler");  // not for the handlers beside it
            } catch (RuntimeException e) {
                return 2;
            }
        } catch (IllegalArgumentException e) {
            return 3;
        } catch (Exception e) {
            return 4;
        }
    }

    /** Locals as they were when the exception struck, not as before the try. */
    private static String locals(int[] values) {
        int i = 0;
        long sum = 0;
        double product = 1;
        String last = "none";
        try {
            for (;; i++) {
                sum += values[i];
                product *= values[i];
                last = "at " + i;
            }
        } catch (ArrayIndexOutOfBoundsException e) {
            return i + " " + sum + " " + product + " " + last + " " + e.getMessage();
        }
    }

    /** An expression half evaluated: its first effects stay, the later ones do not happen. */
    private static void partial() {
        int[] a = {1, 2, 3};
        int i = 0;
        try {
            a[i++] = a[i++] + a[i + 5] + i++;
        } catch (ArrayIndexOutOfBoundsException e) {
            Check.equal("index", i, 2);
        }
        Check.equal("unchanged", a[0], 1);
        int[] none = null;
        try {
            none[i = 7] = 1 / (i - 7);  // the division comes before the store
        } catch (ArithmeticException e) {
            Check.equal("index", i, 7);
        }
    }

    private static String traceOf(Throwable e) {
        java.io.ByteArrayOutputStream bytes = new java.io.ByteArrayOutputStream();
        e.printStackTrace(new java.io.PrintStream(bytes));
        return bytes.toString();
    }

    private static void trace() {
        String text = "";
        try {
            down(0, -5, 0, 0, 0);
        } catch (Own e) {
            text = traceOf(e);
        }
        int thrown = text.indexOf("at Exceptions.down");
        int caught = text.indexOf("at Exceptions.trace");
        int main = text.indexOf("at Exceptions.main");
        Check.that("stack trace in order:\n" + text,
            text.startsWith("Exceptions$Own: depth -5\n") && 0 < thrown && thrown < caught && caught < main);
        Check.that("no constructors in it:\n" + text, text.indexOf("<init>") < 0);
    }

    public static void main(String[] args) throws Exception {
        for (int round = 0; round < 3; round++) machine();
        System.out.println(down(25, 0, 1, 1, 1));
        Check.equal("order", order("") + " " + order(new int[1]) + " " + order(null), "1 3 4");
        Check.equal("locals", locals(new int[] {3, 4, 5}), "3 12 60.0 at 2 3");
        partial();
        trace();
        Check.done();
    }
}
