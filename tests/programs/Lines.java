// run:
// run: VORL_COMPILEOPT=NINLINING
// run: VORL_COMPILEOPT=NSCHEDULE
// run: VORL_COMPILEOPT=LOOPCOMMONING
// run: MORAV_RESOLVE=late
// run: VORL_PROCESSOR_TYPE=5

/** Stack traces name the line of each frame, whoever finds the exception, and where a statement has several lines. */
public class Lines {
    int field;
    long wide;
    double real;
    Lines next;
    int[] cells;
    static Object text = "text";
    static int zero;

    static int read(Lines o) {
        return 3 +
            o.field;
    }

    static int chain(Lines o) {
        int sum = o.field;
        sum += o
            .next.field;
        return sum +
            o.next.next.field;
    }

    static void write(Lines o, int n) {
        if (n > 2)
            o.wide = n;
        else
            o.real = n;
    }

    static void choose(Lines o, int n) {
        switch (n) {
            case 0: o.field = 7; break;
            case 1: o.field = 5; break;
            case 2: o.field = 8; break;
            case 3: o.field = 1; break;
            case 4: o.field = 3; break;
            case 5: o.field = 9; break;
            case 6: o.field = 2; break;
            case 7: o.field = 6; break;
            case 8: o.field = 4; break;
            default: o.field = 0;
        }
    }

    static int element(int[] a, int i) {
        int first = a[i];
        int second =
            a[i + 1];
        return first + second
            + a[i + 2];
    }

    /** The call that comes last has its line, too, where another one stands beside it. */
    static int branches(int[] a, int n) {
        if (n < 2) return a[n];
        return branches(a, n - 2) +
            branches(a, n - 1);
    }

    static int last(int[] a, int n) {
        int one = a.length;
        int same =
            a.length;
        if (n == one) return 0;
        return a[same - 1];
    }

    int once;

    /** The second field is looked up when the code gets there. */
    static int unread(Lines o) {
        int unread = o.field;
        return o.once;
    }

    static double total = 1.5;
    static float share = 0.5f;
    float part;

    /** Whether the object is there is asked before the value that it gets is read. */
    static int keepReal(Lines o) {
        int unread = o.field;
        double d = total;
        o.real = d;
        return 1;
    }

    static int keepPart(Lines o) {
        int unread = o.field;
        float f = share;
        o.part = f;
        return 1;
    }

    static int sum(int[] a, int from, int n) {
        int sum = 0;
        for (int i = from; i < n; i++) {
            sum += i;
            sum ^= a[i];
        }
        return sum;
    }

    static int copy(Lines a, Lines b) {
        int n = a.cells.length;
        double d = a.real;
        b.real = d;
        return n
            + b.cells[n];
    }

    static long divide(int a, long b) {
        int x = 7 / a;
        long y = 7L
            % b;
        return x + y;
    }

    static int share(Lines o, int n) {
        int all = o.field;
        return all / n;
    }

    static double scale(Lines o, double d) {
        double scaled = d * o.real;
        return scaled + o.next.real;
    }

    int count(int n) { return (n += field) * 3; }

    static int counts(Lines o, int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            sum += i;
            sum += o.count(n);
        }
        return sum;
    }

    /** Null passes the casts, not what follows. */
    static int cast(Object o, Object other) {
        Lines lines = (Lines) o;
        int sum = other == null ? 1 : 0;
        Lines more = (Lines)
            other;
        return more.field + sum +
            lines.field;
    }

    static Object failed() { return Fails.value; }

    static Object make(int kind, int n) {
        switch (kind) {
            case 0:
                return new int[n];
            case 1:
                return new Lines[n][2];
            case 2:
                return (Lines) text;
            case 3:
                Object[] strings = new String[1];
                strings[0] = "";
                strings[0] = new Lines();
                return strings;
            case 4:
                System.arraycopy(new int[3], 0,
                    new int[2], 0, 3);
                return null;
            case 5:
                return "abc".substring(2)
                    .charAt(5) + "";
            case 6:
                return Fails.value;
            default:
                throw new IllegalStateException("kind " +
                    kind);
        }
    }

    static class Fails {
        static Object value = new Object();

        static {
            value = value.toString().substring(0, 1)
                .substring(2);
        }
    }

    /** What fails while it is made is another exception, with a line here. */
    static class Share extends RuntimeException {
        Share(int n) {
            super("1 of " +
                1 / n);
        }
    }

    interface Shape { int area(int n); }

    static class Square implements Shape {
        public int area(int n) {
            if (n == 0)
                return 1 / n;
            return n * n;
        }
    }

    static int area(Shape s, int n) {
        int twice = s.area(n + 1);
        return twice + s.area(n);
    }

    synchronized int locked(int n) {
        synchronized (cells == null ? (Object) this : cells) {
            return n == 0 ? cells.length
                : locked(n - 1) + 1;
        }
    }

    static int[][] rows = {{1, 2}, {3, 4}};

    /** What never runs is no line of what does. */
    static int rest(int k, int[] row, int[] b) {
        int[][] m = rows;
        for (int i = 1; i < m.length; i++) {
            if (i > i)
                row = m[b[1] & 3];
            for (int j = 0; j < m[1].length; j++)
                k += m[b[1] & 3][k];
        }
        return k;
    }

    static class Node {
        Node peer;

        int count(int n, Node other) { return n; }
    }

    static class Leaf extends Node {
        int count(int n, Node other) { return -n; }
    }

    /** The last argument fails before the call does. */
    static int missing(int n) {
        Node node = new Leaf();
        n += node.count(n, node);
        node = null;
        return node.count(n,
            node
                .peer);
    }

    static class Account {
        int amount;

        int with(int n) { return amount + n; }

        void pay(int n) { amount -= n; }
    }

    static class ClosedAccount extends Account {
        int with(int n) { return n; }

        void pay(int n) {}
    }

    /** The first line finds the null, also once a class overrides the method. */
    static int look(Account account, int n) {
        int unread = account.amount;
        return account.with(n);
    }

    /** The same for an element that two calls share. */
    static int payAll(Account[] accounts, int n) {
        int sum = 0;
        for (int i = 0; i < accounts.length; i++) {
            accounts[i].pay(n);
            sum += accounts[i].with(n);
        }
        return sum;
    }

    final int withField(Lines other) { return other.field + field; }

    final int withNext() { return next.field + field; }

    /** Traces name both: short as they are, they may find a null, and so are not pasted into the calling block. */
    static int ask(Lines o, int n) { return n == 2 ? o.withField(o.next) : o.withNext(); }

    static int down(int n) { return n == 0 ? make(9, 0).hashCode() : further(n) + 1; }

    static int further(int n) { return n % 2 == 0 ? down(n - 1) : down(n - 1) * 2; }

    /** The newest frames of a trace that is longer than what is kept. */
    static void attemptFarDown() {
        try {
            down(600);
        } catch (IllegalStateException e) {
            java.io.ByteArrayOutputStream trace = new java.io.ByteArrayOutputStream();
            e.printStackTrace(new java.io.PrintStream(trace));
            System.out.println(trace.toString().hashCode() + " " + trace.size());
        }
    }

    static void attempt(int kind, int n) {
        Lines one = new Lines(), two = new Lines();
        two.next = one;
        two.cells = new int[2];
        int[] a = {1, 2, 3, 4};
        try {
            int result = 0;
            switch (kind) {
                case 0: result = read(null); break;
                case 1: result = chain(one); break;
                case 2: result = chain(two); break;
                case 3: write(null, n); break;
                case 4: write(null, n * 2); break;
                case 5: result = element(a, n); break;
                case 6: result = element(a, n + 1); break;
                case 7: result = element(a, -n); break;
                case 8: result = element(null, 0); break;
                case 9: result = sum(a, n, 6); break;
                case 10: result = sum(null, n, 6); break;
                case 11: result = copy(one, two); break;
                case 12: result = copy(two, null); break;
                case 13: result = copy(two, one); break;
                case 14: result = copy(two, two); break;
                case 15: result = (int) divide(zero, 1); break;
                case 16: result = (int) divide(1, zero); break;
                case 17: result = area(null, 1); break;
                case 18: result = area(new Square(), zero); break;
                case 19: result = one.locked(n); break;
                case 28: choose(null, n); break;
                case 29: result = last(null, n); break;
                case 30: result = share(one, zero); break;
                case 31: result = (int) scale(null, n); break;
                case 32: result = failed() == null ? 1 : 2; break;
                case 33: result = counts(null, n); break;
                case 34: result = unread(null); break;
                case 35: result = cast(one, null); break;
                case 36: result = cast(null, two); break;
                case 37: result = cast(text, null); break;
                case 38: result = cast(one, text); break;
                case 39: throw new Share(n - 2);
                case 40: result = branches(new int[1], n + 2); break;
                case 41: result = keepReal(null); break;
                case 42: result = keepPart(null); break;
                case 43: result = rest(0, null, null); break;
                case 44: result = missing(n); break;
                case 45:
                    if (n > 2) Class.forName("Lines$ClosedAccount");
                    result = look(null, n);
                    break;
                case 46: result = payAll(new Account[] {new Account(), null}, n); break;
                case 47: result = ask(one, n); break;
                default: make(kind - 20, -n); break;
            }
            System.out.println(result);
        } catch (Throwable e) {
            e.printStackTrace(System.out);
        }
    }

    public static void main(String[] args) {
        for (int n = 2; n < 4; n++)
            for (int kind = 0; kind < 48; kind++) {
                System.out.print(kind + ": ");
                attempt(kind, n);
            }
        attemptFarDown();
    }
}
