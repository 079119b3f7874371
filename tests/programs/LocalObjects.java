// run:
// run: VORL_COMPILEOPT=NINLINING

/** Objects that nobody sees but the method that made them, and those that somebody sees after all. */
public class LocalObjects {
    static Object seen;
    static int log;

    static class Point {
        int x, y;
        long wide;
        double real;
        float single;
        byte small;
        Point next;
        Point(int x, int y) { this.x = x; this.y = y; }
        Point() {}
        int sum() { return x + y; }
        Point plus(Point other) { return new Point(x + other.x, y + other.y); }
        boolean same(Object other) { return other instanceof Point && ((Point) other).x == x; }
        void move(int by) { x += by; y -= by; }
    }
    static final class Pair extends Point implements Cloneable {
        Pair(int x) { super(x, 2 * x); }
    }

    static int fields(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            Point p = new Point();
            if (p.wide != 0 || p.real != 0 || p.single != 0 || p.next != null || p.small != 0) return -1;
            p.wide = (long) i << 33;
            p.real = i / 4.0;
            p.single = (float) p.real + 1;
            p.small = (byte) (i * 100);
            if (i % 3 == 0) p.next = new Point(i, (int) (p.wide >> 32));
            p.x++;
            sum += p.x + p.small + (int) (p.real * 8 + p.single) + (p.next == null ? 7 : p.next.sum());
        }
        return sum;
    }

    /** An older object of the same place is still in use. */
    static String generations(int n) {
        Point last = new Point(1, 1), before = last;
        for (int i = 0; i < n; i++) {
            before = last;
            last = last.plus(new Point(i, -i));
        }
        Point kept = null;
        int changes = 0;
        for (int i = 0; i < n; i++) {
            Point p = new Point(i, i);
            if (kept != null && kept.x != p.x) changes++;
            if (i % 2 == 0) kept = p;
            p.move(1);
        }
        return last.x + " " + before.x + " " + last.y + " " + changes + " " + kept.x;
    }

    /** Wanted on one way only, with what the fields hold by then. */
    static int sometimes(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            Point p = new Point(i, 3);
            p.move(i);
            if (i % 5 == 4) {
                p.y += 100;
                sum += show(p, i, p.x);
                sum += p.y;  // changed by others
            } else {
                sum += p.sum();
            }
        }
        return sum;
    }

    static int show(Point p, int a, int b) {
        for (int i = 0; i < 2; i++) p.y += a;
        seen = p;
        return a + b;
    }

    static int returned(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            Point p = early(i);
            sum += p == null ? 1 : p.x + p.y;
        }
        return sum;
    }

    static Point early(int i) {
        Point p = new Point(i, 2 * i);
        if (i % 3 == 0) return null;
        if (p.x > 7) return p;
        return p.sum() > 4 ? new Pair(i) : null;
    }

    static int classes(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            Point p = new Pair(i);
            Object o = p;
            if (o instanceof Pair) sum++;
            if (o instanceof Cloneable) sum += 10;
            if (o instanceof Runnable || o instanceof String || o == null) sum += 1000;
            if (p.same(new Point(i, 0)) && !p.same(new Integer(i))) sum += 100;
            sum += ((Pair) o).sum();
            try {
                Object other = new Point(i, i);
                sum += ((Pair) other).x;
            } catch (ClassCastException e) {
                sum += 3;
            }
        }
        return sum;
    }

    /** A handler reads what was there when the exception came. */
    static int handlers(int[] a, int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            Point p = null;
            try {
                p = new Point(i, 5);
                p.x += a[i];
                p.y++;
            } catch (ArrayIndexOutOfBoundsException e) {
                sum += p.x * 1000 + p.y;
            }
            sum += p.y;
        }
        return sum;
    }

    static int identity(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            Point p = new Point(i, i), q = new Point(i, i), r = i % 2 == 0 ? p : q;
            if (p == q) sum += 1000;
            if (p == r) sum++;
            if (r != q) sum += 10;
            synchronized (p) {
                sum += p.x;
            }
            if (p.equals(q) || !p.equals(p)) sum += 1000;
        }
        return sum;
    }

    static int ring(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            Point p = new Point(i, 1), q = new Point(2, i);
            p.next = q;
            q.next = p;
            q.next.next.x += 5;
            sum += p.next.next.next.x + q.x;
        }
        return sum;
    }

    abstract static class Shape {
        int area(Point p) { return p.x * p.y; }
    }
    static class Plain extends Shape {}
    static class Later extends Shape {
        int area(Point p) { seen = p; p.x = 50; return -p.y; }
    }

    /** The call is taken in until a class is loaded that overrides the method. */
    static int overridden(int n, int when) throws Exception {
        Shape shape = new Plain();
        int sum = 0;
        for (int i = 0; i < n; i++) {
            if (i == when) shape = (Shape) Class.forName("LocalObjects$Later").newInstance();
            sum += shape.area(new Point(i, 3));
        }
        return sum;
    }

    static int tables(int n) {
        java.util.Hashtable t = new java.util.Hashtable();
        for (int i = 0; i < n; i++) t.put(new Integer(i * 3), new Integer(i));
        t.put(new Long(7), "long");
        t.put(new Odd(11), "odd");
        t.put(new Integer(-5), "negative");
        int sum = 0;
        for (int i = -6; i < 3 * n; i++) {
            Object value = t.get(new Integer(i));
            if (value instanceof Integer) sum += ((Integer) value).intValue();
            else if (value != null) System.out.println(i + " " + value);
        }
        return sum + log;
    }

    /** Equal to an Integer, and keeps what it was asked about. */
    static class Odd {
        final int n;
        Odd(int n) { this.n = n; }
        public int hashCode() { return n; }
        public boolean equals(Object other) { seen = other; log++; return other.hashCode() == n; }
    }

    public static void main(String[] args) throws Exception {
        for (int round = 0; round < 3; round++) {
            System.out.println(fields(40) + " " + generations(9) + " " + sometimes(23) + " " + ((Point) seen).y);
            System.out.println(returned(12) + " " + classes(6) + " " + handlers(new int[] {4, 5, 6}, 5));
            System.out.println(identity(7) + " " + ring(5) + " " + tables(20) + " " + seen);
        }
        System.out.println(overridden(10, 6) + " " + ((Point) seen).x + " " + overridden(4, 1));
    }
}
