package java.lang;

public final class Math {
    public static final double E = 2.7182818284590452354;
    public static final double PI = 3.14159265358979323846;

    private static java.util.Random random;

    private Math() {}

    public static native double sin(double a);
    public static native double cos(double a);
    public static native double tan(double a);
    public static native double asin(double a);
    public static native double acos(double a);
    public static native double atan(double a);
    public static native double atan2(double y, double x);
    public static native double exp(double a);
    public static native double log(double a);
    public static native double sqrt(double a);
    public static native double pow(double a, double b);
    public static native double IEEEremainder(double a, double b);
    public static native double ceil(double a);
    public static native double floor(double a);

    /** To the nearest whole number, from the middle to the even one. */
    public static native double rint(double a);

    /** 0 for NaN; what lies beyond the range of the result gives its nearest end. */
    public static int round(float a) { return (int) floor(a + 0.5); }

    public static long round(double a) {
        double below = floor(a);
        return (
            long) (a - below >= 0.5 ? below + 1 : below);  // a + 0.5 would round where a has no bits to spare
    }

    public static synchronized double random() {
        if (random == null) random = new java.util.Random();
        return random.nextDouble();
    }

    public static int abs(int a) { return a < 0 ? -a : a; }
    public static long abs(long a) { return a < 0 ? -a : a; }
    public static float abs(float a) { return a <= 0 ? 0 - a : a; }  // 0 - a, since -a keeps the sign of -0
    public static double abs(double a) { return a <= 0 ? 0 - a : a; }

    public static int max(int a, int b) { return a >= b ? a : b; }
    public static long max(long a, long b) { return a >= b ? a : b; }

    public static float max(float a, float b) {
        if (a != a) return a;
        if (a == 0 && b == 0) return a + b;  // -0 only when both are
        return a >= b ? a : b;
    }

    public static double max(double a, double b) {
        if (a != a) return a;
        if (a == 0 && b == 0) return a + b;
        return a >= b ? a : b;
    }

    public static int min(int a, int b) { return a <= b ? a : b; }
    public static long min(long a, long b) { return a <= b ? a : b; }

    public static float min(float a, float b) {
        if (a != a) return a;
        if (a == 0 && b == 0) return -(-a - b);  // -0 when either is
        return a <= b ? a : b;
    }

    public static double min(double a, double b) {
        if (a != a) return a;
        if (a == 0 && b == 0) return -(-a - b);
        return a <= b ? a : b;
    }
}
