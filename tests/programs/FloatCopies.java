// run:
// run: VORL_PROCESSOR_TYPE=4
// run: VORL_COMPILEOPT=NSCHEDULE
// Floats and doubles that go from place to place, whole or while others compute with them.
public class FloatCopies {
    static double total = 0.5;
    static volatile double seen = 1.5;
    static float small = -2.25f;
    static final double NOTHING = Double.NaN, BELOW = -0.0;
    double x = 1e300, y = Double.MIN_VALUE;
    volatile double z;
    float f = Float.MIN_VALUE, g = 3;
    FloatCopies next;

    static double pass(double a, int i, float b, double c, long l, float d) {
        return i == 0 ? a : i == 1 ? b : i == 2 ? c : i == 3 ? l : d;
    }
    static double deep(int n, double a, float b) { return n == 0 ? a - b : deep(n - 1, a, b) + 1; }

    static void swap(double[] a, int i, int j) {
        double old = a[i];
        a[i] = a[j];
        a[j] = old;
    }
    static void swap(float[] a, int i, int j) {
        float old = a[i];
        a[i] = a[j];
        a[j] = old;
    }
    static double rotate(double[] a) {
        double first = a[0], sum = 0;
        for (int i = 1; i < a.length; i++) {
            a[i - 1] = a[i];
            sum += a[i] - first;
        }
        a[a.length - 1] = first;
        return sum;
    }
    static void turn(FloatCopies o, double[] a, float[] b, int i) {
        double x = o.x;
        o.x = o.y;
        o.y = x;
        total = a[i];
        a[i] = total + x;
        seen = o.y;
        o.z = seen;
        a[i + 1] = o.z;
        a[i] = a[i];
        b[i] = o.f;
        o.f = o.g;
        o.g = small;
        small = b[i + 1];
        b[i + 1] = 0;
        b[i + 2] = (float) 1e10;
        a[i + 2] = 0;
        a[i + 3] = b[i];
        a[i + 4] = 12345.678;
        o.next.x = o.x;
        o = o.next;
        o.y = BELOW;
        o.z = NOTHING;
    }

    // Which exception comes, and what was done before.
    static String fails(FloatCopies o, double[] a, double[] b, int i, int j) {
        double t = total;
        try {
            total = 1;
            b[j] = a[i];
            total = 2;
            o.x = a[j];
            total = 3;
            a[i] = o.next.y;
            total = 4;
        } catch (RuntimeException e) {
            return e.getClass().getName() + total + " " + t;
        }
        return "none" + total + " " + t;
    }
    static void copy(double[] a, double[] b, int i, int j) { b[j] = a[i]; }
    static void copy(FloatCopies o, double[] b, int j) { b[j] = o.y; }
    static void copy(double[] b, FloatCopies o, int j) { o.y = b[j]; }
    static String which(int k) {
        double[] a = {1, 2, 3};
        FloatCopies o = new FloatCopies();
        try {
            switch (k) {
                case 0: copy(null, a, 9, 9); break;
                case 1: copy(a, null, 9, 9); break;
                case 2: copy(a, null, 1, 9); break;
                case 3: copy(a, a, 1, 9); break;
                case 4: copy((FloatCopies) null, a, 9); break;
                case 5: copy(o, a, 9); break;
                case 6: copy(a, (FloatCopies) null, 9); break;
                case 7: copy(a, (FloatCopies) null, 2); break;
                default: copy(a, a, 0, 2);
            }
        } catch (RuntimeException e) {
            return e.toString();
        }
        return "" + a[0] + a[1] + a[2] + o.y;
    }

    static void print(double[] a) {
        for (int i = 0; i < a.length; i++) System.out.print(Long.toHexString(Double.doubleToLongBits(a[i])) + " ");
        System.out.println();
    }

    public static void main(String[] args) {
        double[] a = {1.25, -0.0, Double.NaN, Double.NEGATIVE_INFINITY, 5e-324, 1e308, 0.1, 7};
        float[] b = {1.25f, -0f, Float.NaN, Float.POSITIVE_INFINITY, 1e-45f, 3.4e38f, 0.1f};
        for (int round = 0; round < 3; round++) {
            for (int i = 0; i < 7; i++) {
                swap(a, i, (i * 5 + round) & 7);
                swap(b, i, (i * 3 + round) % 7);
            }
            FloatCopies o = new FloatCopies();
            o.next = new FloatCopies();
            System.out.println(rotate(a));
            turn(o, a, b, round);
            print(a);
            print(new double[] {o.x, o.y, o.z, o.f, o.g, o.next.x, o.next.y, o.next.z, total, seen, small});
            for (int i = 0; i < b.length; i++) System.out.print(Integer.toHexString(Float.floatToIntBits(b[i])) + " ");
            for (int i = 0; i < 5; i++) System.out.print(pass(a[i], i, b[i], o.x, (long) o.g, o.next.f) + " ");
            System.out.println(deep(5, a[round + 4], b[1]));
            for (int i = 0; i < 4; i++)
                System.out.println(fails(i == 1 ? null : o, a, i == 2 ? null : new double[3], i == 3 ? 9 : 1, i));
        }
        for (int k = 0; k < 9; k++) System.out.println(which(k));
    }
}
