/** Arithmetic of int and long at its corners, and the conversions between all number types. */
public class Integers {
    private static final int[] INTS = {0, 1, -1, 2, -2, 7, -7, 31, 32, 33, 255, 256, -128, 32767, -32768,
        65535, 65536, 0x55555555, 0x7FFFFFFF, 0x80000000, 0x80000001, 0x7FFFFFFE};
    private static final long[] LONGS = {0, 1, -1, 3, -10, 63, 64, 0xFFFFFFFFL, 0x100000000L, 0x80000000L,
        -0x80000000L, -0x100000001L, 0x123456789ABCDEFL, 0x7FFFFFFFFFFFFFFFL, 0x8000000000000000L,
        0x8000000000000001L};

    /** Each operator against another way to the same result, and all results into one sum. */
    private static long ints() {
        long sum = 0;
        for (int i = 0; i < INTS.length; i++) {
            for (int k = 0; k < INTS.length; k++) {
                int a = INTS[i];
                int b = INTS[k];
                String both = a + ", " + b;
                Check.equal("sum of " + both, a + b, (int) ((long) a + b));
                Check.equal("difference of " + both, a - b, (int) ((long) a - b));
                Check.equal("product of " + both, a * b, (int) ((long) a * b));
                Check.equal("and, or, xor of " + both, (a | b) - (a & b), a ^ b);
                if (b != 0) {
                    Check.equal("quotient of " + both, a / b, (int) ((long) a / b));
                    Check.equal("remainder of " + both, a % b, a - a / b * b);
                }
                int count = b & 31;
                Check.equal("<< of " + both, a << b, (int) ((long) a << count));
                Check.equal(">> of " + both, a >> b, (int) ((long) a >> count));
                Check.equal(">>> of " + both, a >>> b, (int) ((a & 0xFFFFFFFFL) >> count));
                Check.that("order of " + both,
                    (a < b) == ((long) a - b < 0) && (a <= b) == !(a > b) && (a == b) == !(a != b)
                        && (a >= b) == !(a < b));
                sum = sum * 31 + (a + b ^ a * b ^ a << b ^ a >>> b ^ a >> b);
            }
        }
        return sum;
    }

    /** The product from 32 partial sums; no multiplication of longs. */
    private static long product(long a, long b) {
        long product = 0;
        for (; b != 0; b >>>= 1, a += a) {
            if ((b & 1) != 0) product += a;
        }
        return product;
    }

    /** Quotient of magnitudes, by subtraction. */
    private static long quotient(long a, long b) {
        boolean negative = a < 0 != b < 0;
        if (a > 0) a = -a;
        if (b > 0) b = -b;
        long quotient = 0;
        for (int shift = 63; shift >= 0; shift--) {
            long part = b << shift;
            if (part >> shift == b && a <= part) {
                a -= part;
                quotient |= 1L << shift;
            }
        }
        return negative ? -quotient : quotient;
    }

    private static long longs() {
        long sum = 0;
        for (int i = 0; i < LONGS.length; i++) {
            for (int k = 0; k < LONGS.length; k++) {
                long a = LONGS[i];
                long b = LONGS[k];
                String both = a + ", " + b;
                Check.equal("product of " + both, a * b, product(a, b));
                if (b != 0) {
                    Check.equal("quotient of " + both, a / b, quotient(a, b));
                    Check.equal("remainder of " + both, a % b, a - a / b * b);
                }
                Check.equal("difference of " + both, a - b, a + ~b + 1);
                long doubled = a;
                long halved = a;
                for (int n = (int) b & 63; n > 0; n--) {
                    doubled += doubled;
                    halved = (halved - (halved & 1)) / 2;
                }
                Check.equal("<< of " + both, a << b, doubled);
                Check.equal(">> of " + both, a >> b, halved);
                int count = (int) b & 63;
                Check.equal(">>> of " + both, a >>> b, count == 0 ? a : a >> count & (1L << 64 - count) - 1);
                boolean less = a < 0 == b < 0 ? a - b < 0 : a < 0;
                Check.that("order of " + both,
                    a < b == less && a > b == (!less && a != b) && a <= b == (less || a == b));
                sum = sum * 31 + (a + b ^ a * b ^ a << b ^ a >>> b ^ a >> b ^ (a & b) - (a | b));
            }
        }
        return sum;
    }

    private static void conversions() {
        Check.equal("(byte) 200", (byte) INTS[10] + (byte) (INTS[10] - 55), -1 - 56);
        Check.equal("(short) 65535", (short) INTS[15], -1);
        Check.equal("(char) -1", (char) INTS[2], 65535);
        Check.equal("(int) long", (int) LONGS[12], 0x89ABCDEF);
        Check.equal("(long) int", (long) INTS[19], -0x80000000L);

        float nan = Float.NaN;
        float[] floats = {0f, -0f, 1.9f, -1.9f, 2147483520f, 2147483648f, -2147483648f, 1e10f, -1e10f,
            9.223372e18f, 1e30f, -1e30f, nan, Float.POSITIVE_INFINITY, Float.NEGATIVE_INFINITY};
        int[] asInts = {0, 0, 1, -1, 2147483520, 0x7FFFFFFF, 0x80000000, 0x7FFFFFFF, 0x80000000, 0x7FFFFFFF,
            0x7FFFFFFF, 0x80000000, 0, 0x7FFFFFFF, 0x80000000};
        long[] asLongs = {0, 0, 1, -1, 2147483520L, 2147483648L, -2147483648L, 10000000000L, -10000000000L,
            Long.MAX_VALUE, Long.MAX_VALUE, Long.MIN_VALUE, 0, Long.MAX_VALUE, Long.MIN_VALUE};
        for (int i = 0; i < floats.length; i++) {
            Check.equal("(int) " + floats[i] + "f", (int) floats[i], asInts[i]);
            Check.equal("(long) " + floats[i] + "f", (long) floats[i], asLongs[i]);
            double same = floats[i];
            Check.equal("(int) " + same, (int) same, asInts[i]);
            Check.equal("(long) " + same, (long) same, asLongs[i]);
            Check.equal("(char) " + same, (char) same, asInts[i] & 0xFFFF);
        }
        double almost = 9007199254740993L;  // halfway between two doubles: to the even one
        Check.equal("(double) 2^53 + 1", (long) almost, 9007199254740992L);
        Check.equal("(float) 2^24 + 1", (int) (float) (INTS[1] + 16777216), 16777216);
        Check.equal("(float) 2^24 + 3", (int) (float) (INTS[1] + 16777218), 16777220);
        Check.equal("(float) long, rounded once", (float) (LONGS[1] + 0x7FFFFFBFFFFFFFFEL), 9.2233715e18f);
        Check.equal("(float) double", (float) (LONGS[1] + 1.0e-50), 1f);
        Check.equal("(float) 1e300", (float) (1e300 * LONGS[1]), Float.POSITIVE_INFINITY);
        Check.equal("(float) -1e-300", (float) (-1e-300 * LONGS[1]), -0f);
    }

    private static void compound() {
        byte b = 127;
        b++;
        Check.equal("byte 127 + 1", b, -128);
        b >>>= 1;  // of the int -128
        Check.equal("byte -128 >>> 1", b, -64);
        short s = 10;
        s *= 6553.75;
        Check.equal("short 10 * 6553.75", s, 1);
        char c = 0;
        c--;
        Check.equal("char 0 - 1", c, 65535);
        int i = 1000000;
        i *= i;
        Check.equal("10^12 as int", i, -727379968);
        i = 5;
        i = i++ + ++i * i--;
        Check.equal("5 + 7 * 7", i, 54);
        long l = 1;
        l <<= 65;
        Check.equal("1L << 65", l, 2L);
        int n = Integer.MAX_VALUE;
        n += 1.5f;
        Check.equal("MAX_VALUE + 1.5f", n, Integer.MAX_VALUE);
    }

    private static void division() {
        int caught = 0;
        for (int i = 0; i < 4; i++) {
            int zero = INTS[0];
            long longZero = LONGS[0];
            try {
                long result = i == 0 ? INTS[5] / zero
                    : i == 1         ? INTS[5] % zero
                    : i == 2         ? LONGS[5] / longZero
                                     : LONGS[5] % longZero;
                System.out.println("no exception, but " + result);
            } catch (ArithmeticException e) {
                if (e.getMessage().equals("/ by zero")) caught++;
            }
        }
        Check.equal("divisions by zero", caught, 4);
    }

    public static void main(String[] args) {
        System.out.println(ints());
        System.out.println(longs());
        conversions();
        compound();
        division();
        Check.done();
    }
}
