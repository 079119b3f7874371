// run:
// run: VORL_PROCESSOR_TYPE=4
// run: VORL_COMPILEOPT=NQCOMMONING
// Floating-point values of which a loop leaves only the last one, and those that only look so.
public class LastRounds {
    static double shared = 0.5, other;
    static volatile double seen;
    double sum, last, mean;
    float single;
    LastRounds next;
    static long seed = 42;
    static double random(double max) { return max * (seed = (seed * 3877 + 29573) % 139968) / 139968; }

    static double onlyLast(int n) {
        double r = 0;
        while (n-- > 0) r = random(100);
        return r;
    }
    static double previous(int n) {  // the value of the round before is read
        double r = 1, before = 0;
        while (n-- > 0) {
            before = r;
            r = random(10) / 3;
        }
        return before + r;
    }
    static double sums(int n, double x) {
        double r = 1, s = 0, t = 0;
        for (int i = 0; i < n; i++) {
            r = r * x;
            s += r / 2;
            t = s * s + i;
        }
        return r + s + t;
    }
    static double twoWays(double[] a, double limit) {
        double r = 0, half = 0;
        int i = 0;
        do {
            half = a[i] / 2;
            if (half > limit) break;
            r = half * half;
        } while (++i < a.length);
        return r * 1000 + half + i;
    }
    static double swapped(int n, double a, double b) {
        double d = 0, e = 0;
        for (int i = 0; i < n; i++) {
            d = a * 3;
            e = b - a;
            double t = a;
            a = b;
            b = t;
        }
        return d * 100 + e;
    }
    void moments(double[] v) {
        for (int i = 0; i < v.length; i++) {
            sum += v[i];
            mean = sum / (i + 1);
            last = v[i];
            single = (float) (v[i] * 1.1);
        }
    }
    static void aliased(LastRounds a, LastRounds b, int n) {
        for (int i = 0; i < n; i++) {
            a.sum += i * 0.5;
            b.sum += a.sum;
            a.last = b.mean + i;
            b.last = a.last * 2;
        }
    }
    static void elements(double[] a, double[] b, int k, int n) {
        for (int i = 0; i < n; i++) {
            a[k] += b[i] * 0.5;
            b[k + 1] = i / 4.0;
        }
        for (int i = 0; i < n; i++) a[k] = i * 1.5;
        for (int i = 0; i < n; i++) a[i] = k * 1.5 + i;
        for (int i = 0; i < n; i++) shared = other + i * 0.25;
        for (int i = 0; i < n; i++) seen = i * 0.25;
    }
    // The store happened in the rounds before the exception.
    static String raised(LastRounds o, double[] a, int n) {
        double r = 0;
        try {
            for (int i = 0; i < n; i++) {
                r = i * 2.5;
                o.sum += a[i];
                o.last = r + o.sum;
            }
        } catch (RuntimeException e) {
            return e.getClass().getName() + r + " " + (o == null ? 0 : o.last);
        }
        return r + " " + o.last;
    }
    static void fails(LastRounds o, double[] a, int n) {
        for (int i = 0; i < n; i++) {
            o.last = i * 0.75;
            o.sum = o.last + a[i];
        }
    }
    static double caughtInside(int n) {
        double r = 0;
        int i = 0;
        for (; i < n; i++) {
            r = i * 1.25 + 1;
            try {
                if (10 / (5 - i) == 100) n = 0;
            } catch (ArithmeticException e) {
                break;
            }
        }
        return r + i;
    }
    static double nested(int n) {
        double r = 0, s = 0;
        for (int i = 0; i < n; i++) {
            for (int k = 0; k <= i; k++) {
                r = (i + 1) / (k + 2.0);
                shared = r * r;
            }
            s += r + shared;
        }
        return s;
    }
    static float floats(float[] a, float x) {
        float r = 0, s = 0;
        for (int i = 0; i < a.length; i++) {
            s = s * x + a[i];
            r = s / 3;
            a[0] = r;
        }
        return r - s;
    }

    public static void main(String[] args) {
        for (int round = 0; round < 4; round++) {
            System.out.println(onlyLast(round * 3) + " " + previous(round) + " " + previous(round + 5));
            System.out.println(sums(round * 2, 1.1) + " " + swapped(round, 2, 5) + " " + nested(round + 1));
            double[] v = {3, 1, 4, 1, 5, 9, 2, 6};
            System.out.println(twoWays(v, round) + " " + twoWays(v, 99) + " " + caughtInside(round * 3));
            LastRounds o = new LastRounds(), p = new LastRounds();
            o.moments(v);
            o.moments(new double[round]);
            System.out.println(o.sum + " " + o.mean + " " + o.last + " " + o.single);
            aliased(o, o, 3 + round);
            aliased(o, p, 3 + round);
            System.out.println(o.sum + " " + o.last + " " + p.sum + " " + p.last);
            elements(v, v, round, 5);
            for (int i = 0; i < v.length; i++) System.out.print(v[i] + " ");
            elements(v, new double[] {1, 2, 3, 4, 5, 6, 7, 8}, round, 5);
            for (int i = 0; i < v.length; i++) System.out.print(v[i] + " ");
            System.out.println(shared + " " + seen);
            System.out.println(raised(o, v, 5 + 2 * round) + " " + raised(round == 1 ? null : p, v, 3));
            try {
                fails(p, v, 9);
            } catch (ArrayIndexOutOfBoundsException e) {
                System.out.println(p.last + " " + p.sum);
            }
            System.out.println(floats(new float[] {1.5f, 2, 3.25f, round}, 0.1f));
        }
    }
}
