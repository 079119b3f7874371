/**
 * Numbers of ordinary size that grow or shrink until they leave the range of a double, round by round or call by
 * call.
 */
public class Growing {
    private static double smallest() {
        double x = 1;
        while (x / 2 > 0) x /= 2;
        return x;
    }

    private static double largestPower() {
        double x = 1;
        while (!Double.isInfinite(x * 2)) x *= 2;
        return x;
    }

    private static double product(int n) {
        double product = 1;
        for (int i = 2; i <= n; i++) product *= i;
        return product;
    }

    private static double factorial(int n) { return n == 0 ? 1 : n * factorial(n - 1); }

    private static double power(double base, int n) {
        double power = 1;
        while (n-- > 0) power *= base;
        return power;
    }

    private static double powerBySquares(double base, int n) {
        if (n == 0) return 1;
        double half = powerBySquares(base, n / 2);
        return n % 2 == 0 ? half * half : half * half * base;
    }

    private static int rabbits() {
        double young = 1, old = 1;
        int months = 0;
        for (; old != Double.POSITIVE_INFINITY; months++) {
            double all = young + old;
            young = old;
            old = all;
        }
        return months;
    }

    private static int doublings(double x) {
        int n = 0;
        for (; x + x != x; n++) x = x + x;
        return n;
    }

    private static int halvings(double x) {
        int n = 0;
        for (; x > 0; n++) x = -(x * -0.5);
        return n;
    }

    /** Near 0, each round rounds anew. */
    private static double halved(double x, int times) {
        for (int i = 0; i < times; i++) x *= 0.5;
        return x;
    }

    private static int floatHalvings(float x) {
        int n = 0;
        for (; x > 0; n++) x /= 2;
        return n;
    }

    /** Never the same object, so that its field stays in a register. */
    static class Weight {
        double value;

        Weight(double value) { this.value = value; }

        Weight times(double factor) { return new Weight(value * factor); }
    }

    private static int weighings() {
        Weight weight = new Weight(3);
        int n = 0;
        for (; weight.value < Double.POSITIVE_INFINITY; n++) weight = weight.times(7);
        return n;
    }

    private static double series(double x) {
        double sum = 1, term = 1;
        for (int i = 1; i < 3000; i++) {
            term = term * x / i;
            sum += term;
        }
        return sum;
    }

    /** The orbit of a point that flies away. */
    private static int roundsToInfinity(double x, double y) {
        int n = 0;
        for (; x - x == 0; n++) {
            double next = x * x - y * y + 1;
            y = 2 * x * y + 1;
            x = next;
        }
        return n;
    }

    private static double insideTry(double x, int[] stops) {
        double last = x;
        try {
            for (int i = 0;; i++) {
                x *= 16;
                if (x / 16 != last) return i;
                last = x;
                stops[i]++;
            }
        } catch (ArrayIndexOutOfBoundsException e) {
            return x / 16;
        }
    }

    /** The first round ends in the handler. What it hands on is infinite. */
    private static double pastHandler(int[] stops, double first, double factor) {
        double x = first, quotient = 0;
        for (int i = stops.length; i >= 0; i--) {
            try {
                stops[i]++;
                quotient = x * factor;
            } catch (ArrayIndexOutOfBoundsException e) {
                x *= factor;
                factor = 1 / factor;
            }
        }
        return quotient;
    }

    static double share, before;

    private static double halfShare() { return share = share / 2; }

    private static double rabbitsInFields() {
        double all = before + share;
        before = share;
        share = all;
        return all;
    }

    private static int roundsInFields() {
        int n = 0;
        for (share = 1; halfShare() > 0;) n++;
        for (share = before = 1; rabbitsInFields() < Double.POSITIVE_INFINITY;) n += 10000;
        return n;
    }

    /** Each element is made from the one before it. */
    private static int lastElement(double[] elements) {
        elements[0] = 1;
        for (int i = 1; i < elements.length; i++) {
            double next = elements[i - 1] / 2;
            elements[i] = next;
            if (next == 0) return i;
        }
        return -1;
    }

    /** Where the sides are still there, and their product is not. */
    static class Field {
        double length = 1, width = 1;

        double area() { return length * width; }
    }

    private static int shrinkings(Field field) {
        int n = 0;
        for (; field.area() > 0; n++) {
            field.length /= 4;
            field.width /= 2;
        }
        return n;
    }

    private static double choices(int n, int k) { return product(n) / (product(k) * product(n - k)); }

    private static int yearsToInfinity(double percent) {
        double balance = 1;
        int years = 0;
        for (; balance < Double.POSITIVE_INFINITY; years++) balance += balance * percent / 100;
        return years;
    }

    private static int remainders() {
        double x = 1;
        int n = 0;
        for (; x % 1e300 >= 0 && n < 3000; n++) x *= 1.5;
        return n;
    }

    private static double sumOfProducts(double[] a, double[] b) {
        double sum = 0;
        for (int i = 0; i < a.length; i++) sum += a[i] * b[i];
        return sum;
    }

    private static double length(double[] a) {
        double sum = 0;
        for (int i = 0; i < a.length; i++) sum += a[i] * a[i];
        return Math.sqrt(sum);
    }

    /** The arithmetic and the geometric one, again and again, until they meet. */
    private static double mean(double a, double b) {
        for (int i = 0; i < 20; i++) {
            double next = (a + b) / 2;
            b = Math.sqrt(a * b);
            a = next;
        }
        return a;
    }

    private static String lengths() {
        double[] a = {1, 2, 3};
        String all = "";
        for (int n = 0; n < 700; n++) {
            for (int i = 0; i < a.length; i++) a[i] *= 3;
            if (n % 100 == 0) all += " " + length(a) + " " + sumOfProducts(a, a) / sumOfProducts(a, a);
        }
        return all;
    }

    /** Nobody knows which one is called. */
    interface Step {
        double next(double x);
    }

    static class Twice implements Step {
        public double next(double x) { return x * 2; }
    }

    static class Both implements Step {
        private final Step one, other;

        Both(Step one, Step other) {
            this.one = one;
            this.other = other;
        }

        public double next(double x) { return one.next(x) + other.next(x); }
    }

    private static int steps(Step step) {
        double x = 1;
        int n = 0;
        for (; x < Double.POSITIVE_INFINITY; n++) x = step.next(x);
        return n;
    }

    private static double twoTo(int n) {
        if (n == 0) return 1;
        double half = twoTo(n - 1);
        return half + half;
    }

    private static int largestExponent() {
        int n = 0;
        while (2 * Math.pow(2, n) < Double.POSITIVE_INFINITY) n++;
        return n;
    }

    private static double average(double[] a) {
        double sum = 0;
        for (int i = 0; i < a.length; i++) sum += a[i];
        return sum / a.length;
    }

    private static double cosine(double[] a, double[] b) {
        double ab = 0, aa = 0, bb = 0;
        for (int i = 0; i < a.length; i++) {
            ab += a[i] * b[i];
            aa += a[i] * a[i];
            bb += b[i] * b[i];
        }
        return ab / Math.sqrt(aa * bb);
    }

    private static boolean isTooMuch(double a, double b) { return a + b == Double.POSITIVE_INFINITY; }

    private static String totals(double x) {
        double[] a = {x, x, x}, b = {1e170, 1, 2};
        return " " + average(a) + " " + cosine(a, b) + " " + isTooMuch(x, x);
    }

    /** Only the caller knows that the limit is infinite. */
    private static int addends(double[] a, double limit) {
        double sum = 0;
        int n = 0;
        for (; sum < limit && n < 3000; n++) sum += a[0];
        return n;
    }

    /** Infinite limits, made before the loops and by the outer one. */
    private static int between(double[] a, double x) {
        double above = x * x;
        int n = 0;
        for (int k = 0; k < a.length; k++) {
            double square = a[k] * a[k], below = -square;
            int i = 0;
            if (square == Double.POSITIVE_INFINITY) n += 10;
            while (i < a.length && a[i] * x >= below && a[i] * x <= above) i++;
            n += i;
        }
        return n;
    }

    /** The limit is made before a loop whose rounds may end in a handler. */
    private static int reaching(double[] a, double x) {
        double limit = x * x;
        int n = 0;
        for (int i = 0; i <= a.length; i++) {
            try {
                if (a[i] * x == limit) n++;
            } catch (ArrayIndexOutOfBoundsException e) {
                n += 10;
            }
        }
        return n;
    }

    private static int integers() {
        double x = 1;
        int n = 0;
        for (; x < Double.POSITIVE_INFINITY && n < 3000; n++) x = Math.rint(x * 2);
        return n;
    }

    private static int afterEachRound() {
        double x = 1;
        int n = 0;
        for (;;) {
            try {
                if (n > 3000) return -n;
            } finally {
                x *= 2;
                n++;
                if (x == Double.POSITIVE_INFINITY) return n;
            }
        }
    }

    /** On which side of the line from 0 to a the point lies. */
    private static int side(double[] a, double x, double y) {
        double area = a[0] * y - a[1] * x;
        return area > 0 ? 1 : area < 0 ? -1 : 0;
    }

    private static boolean isShorter(double[] a, double[] b) { return a[0] * a[0] + a[1] * a[1] < b[0] * b[0] + b[1] * b[1]; }

    /** How far x can go and come back. */
    private static int waysBack(double x, double base, double step) {
        int n = 0;
        for (; x / base * base == x && n < 3000; n++) x /= base;
        for (x = 1 / base; (x * base + step) / base <= x + step && n < 6000; n++) x *= base;
        for (x = 1; x / 2 * 2 == x && n < 9000; n++) x /= 3;
        return n;
    }

    /** Each round begins with what the tries of the last one have left; the second half undoes the first. */
    private static double retries(int n, double up) {
        double x = 1;
        int lost = 0;
        for (int i = 0; i < n; i++) {
            double start = x, factor = i < n / 2 ? up : 1 / up;
            do {
                x = start * factor;
                factor /= 2;
            } while (factor > 2);
            while (factor < 0.1) {
                factor *= 2;
                lost++;
            }
        }
        return x + lost;
    }

    /** The same with rounds that begin with a sum, and a test behind it. */
    private static double corrections(int n, double up, double error) {
        double x = 1;
        for (int i = 0;; i++) {
            double start = x + error;
            if (i == n) return x;
            double factor = i < n / 2 ? up : 1 / up;
            do {
                x = start * factor;
                factor /= 2;
            } while (factor > 2);
            while (factor < 0.1) factor *= 2;
        }
    }

    private static int trips(double x, double base) {
        int n = 0;
        for (; x * base / base == x && n < 3000; n++) x *= base;
        return n;
    }

    /** Each x is still there when its trip is over. */
    private static String trips(double[] a, double base) {
        String all = "";
        for (int i = 0; i < a.length; i++) {
            double x = a[i];
            all += " " + trips(x, base) + " from " + x;
        }
        return all;
    }

    /** A loop inside sends each share on its trips. */
    private static int tripsInside(double[] bases) {
        int n = 0;
        for (double x = share = 1; x < 1e300; x = share *= 8) {
            for (int i = 0; i < bases.length; i++) {
                if (x * bases[i] / bases[i] == x) n++;
            }
        }
        return n;
    }

    /** What a loop adds up is read by the next one. */
    private static int rests(double[] a) {
        double sum = 0;
        int n = 0;
        for (int i = 0; i < a.length; i++) sum += a[i];
        for (int i = 0; i < a.length; i++) {
            if (sum - a[i] < Double.POSITIVE_INFINITY) n++;
        }
        return n;
    }

    /** What a loop has taken away, turned and changed in one place. */
    private static double left(double[] a) {
        double sum = 0;
        for (int i = 0; i < a.length; i++) sum -= a[i];
        return -sum - a[0];
    }

    /** So many numbers that some lie in memory. */
    private static double crowd(double a, double b, double c, double d, double e, double f, double g, double h) {
        for (int i = 0; i < 700; i++) {
            a *= 2;
            b *= 3;
            c *= 4;
            d *= 5;
            e /= 2;
            f /= 3;
            g /= 4;
            h /= 5;
        }
        return a / b + c / d + (e / f == e / f ? 1 : 2) + (g / h == g / h ? 4 : 8);
    }

    public static void main(String[] args) {
        System.out.println("smallest " + smallest() + ", largest power " + largestPower());
        int last = 0;
        while (product(last + 1) != Double.POSITIVE_INFINITY) last++;
        System.out.println("last factorial " + last + ": " + product(last) + " " + factorial(last));
        System.out.println("quotients " + factorial(200) / factorial(198) + " " + product(200) / product(198));
        for (int n = 300; n <= 400; n += 25) {
            System.out.println("powers of " + n + ": " + power(10, n) / power(10, n - 10) + " "
                + power(0.1, n) / power(0.1, n - 10) + " " + powerBySquares(7, n) / powerBySquares(7, n - 1) + " "
                + powerBySquares(0.25, 2 * n) * power(4, n));
        }
        System.out.println("rabbits " + rabbits() + ", doublings " + doublings(3) + ", halvings " + halvings(3) + " "
            + floatHalvings(3) + ", weighings " + weighings());
        System.out.println("halved " + halved(901e6, 1100) + " " + halved(1651e6, 1100) + " " + halved(7, 1075));
        System.out.println("series " + series(700) + " " + series(720) + " " + series(-2));
        System.out.println("flies away in " + roundsToInfinity(0.5, 1) + " " + roundsToInfinity(3, 0));
        System.out.println("inside try " + insideTry(1, new int[400]) + " " + insideTry(1, new int[100])
            + ", past its handler " + pastHandler(new int[2], 1e300, 1e10));
        System.out.println("in fields " + roundsInFields() + ", in elements " + lastElement(new double[2000])
            + ", shrinkings " + shrinkings(new Field()));
        System.out.println("choices " + choices(100, 50) + " " + choices(200, 100) + ", rich in " + yearsToInfinity(7)
            + ", remainders " + remainders());
        System.out.println("lengths" + lengths() + ", means " + mean(1, 2) + " " + mean(1e200, 1e-200));
        System.out.println("steps " + steps(new Twice()) + " " + steps(new Both(new Twice(), new Twice())) + ", quotient "
            + twoTo(1025) / twoTo(1024) + ", exponent " + largestExponent());
        System.out.println("totals" + totals(3) + totals(1e308) + totals(1e-200));
        double[] a = {1e200, 1e307}, b = {1e250, 1};
        System.out.println("limits " + addends(new double[] {1e307}, Double.POSITIVE_INFINITY) + " " + integers() + " "
            + afterEachRound() + " " + isShorter(a, b) + " " + isShorter(b, a) + " "
            + between(new double[] {-1e200, 1e200}, a[0]) + " " + reaching(a, a[0]) + " "
            + side(new double[] {1e-200, 1e-200}, 1e-200, 3e-200));
        System.out.println("ways back " + waysBack(1, 2, 1) + " " + waysBack(3, 1024, 0) + " " + waysBack(1e-300, 1e100, 1));
        System.out.println("trips" + trips(a, 1e200) + ", retries " + retries(4000, 2) + " " + retries(4000, 0.5)
            + " " + corrections(4000, 2, 1e-9) + ", inside " + tripsInside(new double[] {3, 1e200}) + " "
            + rests(new double[] {1e308, 5e307, 5e307}) + " " + left(new double[] {1e308, 5e307, 5e307}));
        System.out.println("crowd " + crowd(1, 1, 1, 1, 1, 1, 1, 1));
    }
}
