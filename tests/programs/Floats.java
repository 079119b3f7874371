/**
 * Arithmetic and comparisons of float and double, with infinities, NaN and both zeros, and the library's
 * mathematics.
 */
public class Floats {
    private static final double INFINITY = Double.POSITIVE_INFINITY;
    private static final double NAN = Double.NaN;

    // Never final: the source compiler would compute with them.
    private static double zero = 0.0;
    private static double one = 1.0;
    private static double inf = INFINITY;
    private static double nan = NAN;
    private static float fzero = 0f;
    private static float fone = 1f;
    private static float finf = Float.POSITIVE_INFINITY;
    private static float fnan = Float.NaN;

    private static void special() {
        double[][] rows = {
            // what, expected
            {one / zero, INFINITY},
            {-one / zero, -INFINITY},
            {one / -zero, -INFINITY},
            {zero / zero, NAN},
            {inf - inf, NAN},
            {inf * zero, NAN},
            {inf / inf, NAN},
            {one / inf, 0.0},
            {-one / inf, -0.0},
            {zero - zero, 0.0},
            {-zero - zero, -0.0},
            {-zero + zero, 0.0},
            {0.0 - zero, 0.0},
            {-(zero), -0.0},
            {zero * -one, -0.0},
            {inf % one, NAN},
            {one % zero, NAN},
            {one % inf, 1.0},
            {-one % one, -0.0},
            {5.5 % (one + one), 1.5},
            {-5.5 % (one + one), -1.5},
            {5.5 % -(one + one), 1.5},
            {1e300 % (one + 6), 1.0},
            {nan + one, NAN},
            {0.1 * one + 0.2, 0.30000000000000004},
            {one / 3, 0.3333333333333333},
            {1e16 * one + 1, 1e16},
            {4.35 * one * 100, 434.99999999999994},
        };
        for (int i = 0; i < rows.length; i++) Check.equal("double row " + i, rows[i][0], rows[i][1]);

        float[][] floats = {
            {fone / fzero, finf},
            {-fone / fzero, -finf},
            {fzero / fzero, fnan},
            {finf - finf, fnan},
            {finf * fzero, fnan},
            {-fzero - fzero, -0f},
            {-(fzero), -0f},
            {fone % finf, 1f},
            {-fone % fone, -0f},
            {fnan * fzero, fnan},
            {5.5f % (fone + 1), 1.5f},
            {0.1f * fone + 0.2f, 0.3f},
            {fone / 3, 0.33333334f},
            {16777216f * fone + 1, 16777216f},
            {1.1f * fone * 1.1f, 1.21f},
            {(float) (0.1f * (double) fone), 0.1f},
        };
        for (int i = 0; i < floats.length; i++) Check.equal("float row " + i, floats[i][0], floats[i][1]);
    }

    /** The bits: <, <=, ==, >=, >, !=. Both as values and as jumps. */
    private static int compare(double a, double b) {
        int values = (a < b ? 1 : 0) | (a <= b ? 2 : 0) | (a == b ? 4 : 0) | (a >= b ? 8 : 0)
            | (a > b ? 16 : 0) | (a != b ? 32 : 0);
        int jumps = 0;
        if (!(a < b)) jumps |= 1;
        if (!(a <= b)) jumps |= 2;
        if (!(a == b)) jumps |= 4;
        if (!(a >= b)) jumps |= 8;
        if (!(a > b)) jumps |= 16;
        if (!(a != b)) jumps |= 32;
        return (jumps ^ 63) == values ? values : -1;
    }

    private static int compare(float a, float b) {
        int values = (a < b ? 1 : 0) | (a <= b ? 2 : 0) | (a == b ? 4 : 0) | (a >= b ? 8 : 0)
            | (a > b ? 16 : 0) | (a != b ? 32 : 0);
        int jumps = 0;
        if (!(a < b)) jumps |= 1;
        if (!(a <= b)) jumps |= 2;
        if (!(a == b)) jumps |= 4;
        if (!(a >= b)) jumps |= 8;
        if (!(a > b)) jumps |= 16;
        if (!(a != b)) jumps |= 32;
        return (jumps ^ 63) == values ? values : -1;
    }

    private static void comparisons() {
        int less = 1 | 2 | 32;
        int equal = 2 | 4 | 8;
        int greater = 8 | 16 | 32;
        double[] order = {-INFINITY, -1.5, 0.0, 1e-40, 1.5, INFINITY};
        for (int i = 0; i < order.length; i++) {
            for (int k = 0; k < order.length; k++) {
                int expected = i < k ? less : i == k ? equal : greater;
                Check.equal(order[i] + " with " + order[k], compare(order[i], order[k]), expected);
                if (i != 3 && k != 3)
                    Check.equal(order[i] + "f with " + order[k], compare((float) order[i], (float) order[k]),
                        expected);
            }
            Check.equal(order[i] + " with NaN", compare(order[i], nan), 32);
            Check.equal("NaN with " + order[i] + "f", compare(fnan, (float) order[i]), 32);
        }
        Check.equal("NaN with NaN", compare(nan, nan), 32);
        Check.equal("-0.0 with 0.0", compare(-zero, zero), equal);
    }

    private static void near(String what, double actual, double expected) {
        Check.that(what + " is " + actual + ", not " + expected,
            Math.abs(actual - expected) <= 1e-14 * Math.max(1, Math.abs(expected)));
    }

    private static void library() {
        near("sin", Math.sin(one), 0.8414709848078965);
        near("cos", Math.cos(one), 0.5403023058681398);
        near("tan", Math.tan(one), 1.5574077246549023);
        near("atan", Math.atan(one) * 4, Math.PI);
        near("atan2", Math.atan2(-one, -one) * 4, -3 * Math.PI);
        near("asin", Math.asin(one) * 2, Math.PI);
        near("acos", Math.acos(-one), Math.PI);
        near("exp", Math.exp(one), Math.E);
        near("log", Math.log(10 * one), 2.302585092994046);
        near("pow", Math.pow(2 * one, 0.5), 1.4142135623730951);
        Check.equal("pow of integers", Math.pow(-3 * one, 3), -27.0);
        Check.equal("sqrt", Math.sqrt(2 * one), 1.4142135623730951);
        Check.equal("sqrt of -1", Math.sqrt(-one), NAN);
        Check.equal("log of 0", Math.log(zero), -INFINITY);
        Check.equal("exp of -infinity", Math.exp(-inf), 0.0);
        Check.equal("pow to 0", Math.pow(nan, zero), 1.0);

        double[][] rows = {
            // x, rint, floor, ceil, round, abs
            {0.5, 0, 0, 1, 1, 0.5},
            {1.5, 2, 1, 2, 2, 1.5},
            {2.5, 2, 2, 3, 3, 2.5},
            {-0.5, -0.0, -1, -0.0, 0, 0.5},
            {-1.5, -2, -2, -1, -1, 1.5},
            {-2.5, -2, -3, -2, -2, 2.5},
            {-0.0, -0.0, -0.0, -0.0, 0, 0.0},
            {1e18, 1e18, 1e18, 1e18, 1e18, 1e18},
            {NAN, NAN, NAN, NAN, 0, NAN},
            {-INFINITY, -INFINITY, -INFINITY, -INFINITY, Long.MIN_VALUE, INFINITY},
        };
        for (int i = 0; i < rows.length; i++) {
            double x = rows[i][0];
            Check.equal("rint " + x, Math.rint(x), rows[i][1]);
            Check.equal("floor " + x, Math.floor(x), rows[i][2]);
            Check.equal("ceil " + x, Math.ceil(x), rows[i][3]);
            Check.equal("round " + x, Math.round(x), (long) rows[i][4]);
            Check.equal("abs " + x, Math.abs(x), rows[i][5]);
            Check.equal("abs " + x + "f", Math.abs((float) x), (float) rows[i][5]);
        }
        Check.equal("abs of the least int", Math.abs(Integer.MIN_VALUE), Integer.MIN_VALUE);
        Check.equal("abs of a long", Math.abs(-5000000000L), 5000000000L);
        Check.equal("min of zeros", Math.min(zero, -zero), -0.0);
        Check.equal("max of zeros", Math.max(-zero, zero), 0.0);
        Check.equal("min with NaN", Math.min(one, nan), NAN);
        Check.equal("max of longs", Math.max(-1L, 0x100000000L), 0x100000000L);
        Check.equal("min of ints", Math.min(-1, 1), -1);
        Check.equal("remainder", Math.IEEEremainder(5 * one, 3), -1.0);
    }

    /** Long chains of operations: the least difference in rounding grows until it shows. */
    private static double chaos() {
        double x = 0.3;
        float y = 0.3f;
        double sum = 0;
        for (int i = 0; i < 1000; i++) {
            x = 3.9 * x * (1 - x);
            y = 3.9f * y * (1 - y);
            sum += x / (i + 1) - y * i;
        }
        return sum;
    }

    /** As many values as registers, and the next one is a float that is compared as a double. */
    private static double crowded() {
        double a = one + 1, b = one + 2, c = one + 3, d = one + 4, e = one + 5, f = one + 6;
        if (f == fone) return 0;
        return a - b * c + d / e - f;
    }

    /** Each round computes a square that only `unread` wants; the sum beside it keeps its register. */
    private static double besideUnread(int rounds) {
        double square = 2, sum = 3, unread = 0;
        for (int i = 0; i < rounds; i++) {
            unread = square * 3;
            square = one - i;
            sum += 2;
            square *= square;
            if (i == 100) sum = Math.exp(sum);
        }
        return sum;
    }

    private static double kept;
    private final double[] elements = new double[2];
    private double own;

    /** What is stored has the range of its type from there on, also for who reads it at once. */
    private static void stored(Floats o, double x, double factor, double expected) {
        kept = x * factor;
        Check.equal("static", kept / factor, expected);
        o.elements[1] = x * factor;
        Check.equal("element", o.elements[1] / factor, expected);
        o.own = x;
        o.own *= factor;
        o.own /= factor;
        Check.equal("field", o.own, expected);
        Cell cell = new Cell();
        cell.own = x * factor;
        cell.own /= factor;
        Check.equal("field of an object that stays here", cell.own, expected);
    }

    static class Cell {
        double own;
    }

    /** Each round finds the range of its type, also where the rounds are so few that no loop is left. */
    private static double length(double[] v) {
        double sum = 0;
        for (int i = 0; i < 3; i++) sum += v[i] * v[i];
        return Math.sqrt(sum);
    }

    private static double mean(double[] v) {
        double sum = 0;
        for (int i = 0; i < 3; i++) sum = v[i] + sum;
        return sum / 3;
    }

    /** Ends when what it tries leaves the range. */
    private static int doublings(double x) {
        int n = 0;
        for (; (x * 2 + 1) / 2 <= x + 1 && n < 2000; n++) x *= 2;
        return n;
    }
    private static int halvings(double x) {
        int n = 0;
        for (; x / 2 * 2 == x && n < 2000; n++) x /= 2;
        return n;
    }

    public static void main(String[] args) {
        stored(new Floats(), 1e300, 1e10, INFINITY);
        stored(new Floats(), 1e-300, 1e-100, 0);
        final double smallest = Double.longBitsToDouble(1L << 52);  // half of it has one bit less
        stored(new Floats(), Double.longBitsToDouble((1L << 52) + 1), .5, smallest);
        stored(new Floats(), Double.longBitsToDouble((2L << 52) - 1), .5, 2 * smallest);
        double[] large = {1e308, 1e308, 1e308};
        Check.equal("length", length(large), INFINITY);
        Check.equal("mean", mean(large), INFINITY);
        Check.equal("doublings", doublings(1), 1023);
        Check.equal("halvings", halvings(1), 1074);
        Check.equal("crowded", crowded(), 2 - 3 * 4.0 + 5 / 6.0 - 7);
        Check.equal("beside unread", besideUnread(8), 19);
        special();
        comparisons();
        library();
        System.out.println(chaos());
        Check.done();
    }
}
