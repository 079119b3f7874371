// run:
// run: VORL_PROCESSOR_TYPE=5

// Every operator and conversion on the corners of its types. A line holds the operation and a sum over all results;
// Arithmetic.py works the same sums out on its own. With an operation's name as argument: each single result.

public class Arithmetic {
    static final int[] INTS = {0, 1, -1, 2, 7, -13, 31, 32, 33, 63, 64, 255, 65535, 1 << 30, Integer.MAX_VALUE,
                               Integer.MIN_VALUE, Integer.MIN_VALUE + 1, 0x12345678};
    static final long[] LONGS = {0, 1, -1, 2, 7, -13, 63, 64, 0xFFFFFFFFL, 0x100000000L, -0x100000000L, 1L << 53,
                                 (1L << 53) + 1, (1L << 24) + 1, 0x7FFFFFBFFFFFFFFFL, Long.MAX_VALUE, Long.MIN_VALUE,
                                 Long.MIN_VALUE + 1, 0x123456789ABCDEF0L, Integer.MIN_VALUE};
    static final float[] FLOATS = {0f, -0f, 1f, -1f, 1.5f, 0.1f, -3.7f, 16777216f, 2147483520f, 2147483648f,
                                   -2147483648f, 9.2e18f, -9.3e18f, 1e38f, -1e38f, Float.MAX_VALUE, 1e-25f,
                                   1f / 0f, -1f / 0f, 0f / 0f};
    static final double[] DOUBLES = {0, -0.0, 1, -1, 1.5, 0.1, -3.7, 2147483647, 2147483647.5, -2147483648.9,
                                     -2147483649.0, 9007199254740993.0, 9.223372036854775e18, 9.3e18, -9.3e18, 1e300,
                                     -1e300, -9223372036854774784.0, Double.MAX_VALUE, 1e-200, 1.0 / 0, -1.0 / 0, 0.0 / 0};

    static String wanted;  // the operation whose results are printed
    static String name;
    static int sum;

    // Results pass through here, so that they have their type's precision before they are looked at.
    static float[] f = new float[1];
    static double[] d = new double[1];

    static void begin(String operation) {
        end();
        name = operation;
        sum = 0;
    }

    static void end() {
        if (name != null) System.out.println(name + " " + Integer.toHexString(sum));
    }

    static void add(long bits) {
        if (name.equals(wanted)) System.out.println("  " + Long.toHexString(bits));
        sum = sum * 31 + (int) (bits ^ bits >>> 32);
    }

    // Below the smallest normal number the last bit may differ when compiled: such results count as 0.
    static void addFloat() { add(Math.abs(f[0]) < 1.17549435E-38f ? 0 : Float.floatToIntBits(f[0])); }

    static void addDouble() { add(Math.abs(d[0]) < 2.2250738585072014E-308 ? 0 : Double.doubleToLongBits(d[0])); }

    static void ints() {
        int n = INTS.length;
        for (int op = 0; op < 13; op++) {
            begin("int" + op);
            for (int i = 0; i < n * n; i++) {
                int a = INTS[i / n], b = INTS[i % n], r = 0;
                try {
                    switch (op) {
                        case 0: r = a + b; break;
                        case 1: r = a - b; break;
                        case 2: r = a * b; break;
                        case 3: r = a / b; break;
                        case 4: r = a % b; break;
                        case 5: r = a << b; break;
                        case 6: r = a >> b; break;
                        case 7: r = a >>> b; break;
                        case 8: r = a & b; break;
                        case 9: r = a | b; break;
                        case 10: r = a ^ b; break;
                        case 11: r = (a < b ? 1 : 0) + (a <= b ? 2 : 0) + (a == b ? 4 : 0) + (a != b ? 8 : 0) + (a > b ? 16 : 0) + (a >= b ? 32 : 0); break;
                        case 12: r = (byte) a * 3 + (short) b * 5 + (char) a * 7 - -a + ~b; break;
                    }
                } catch (ArithmeticException e) {
                    r = e.getMessage().equals("/ by zero") ? 12345 : 0;
                }
                add(r);
            }
        }
    }

    static void longs() {
        int n = LONGS.length;
        for (int op = 0; op < 13; op++) {
            begin("long" + op);
            for (int i = 0; i < n * n; i++) {
                long a = LONGS[i / n], b = LONGS[i % n], r = 0;
                try {
                    switch (op) {
                        case 0: r = a + b; break;
                        case 1: r = a - b; break;
                        case 2: r = a * b; break;
                        case 3: r = a / b; break;
                        case 4: r = a % b; break;
                        case 5: r = a << b; break;
                        case 6: r = a >> (int) b; break;
                        case 7: r = a >>> b; break;
                        case 8: r = a & b; break;
                        case 9: r = a | b; break;
                        case 10: r = a ^ b; break;
                        case 11: r = (a < b ? 1 : 0) + (a <= b ? 2 : 0) + (a == b ? 4 : 0) + (a != b ? 8 : 0) + (a > b ? 16 : 0) + (a >= b ? 32 : 0); break;
                        case 12: r = (int) a - -b; break;
                    }
                } catch (ArithmeticException e) {
                    r = 12345;
                }
                add(r);
            }
        }
    }

    static void floats() {
        int n = FLOATS.length;
        for (int op = 0; op < 6; op++) {
            begin("float" + op);
            for (int i = 0; i < n * n; i++) {
                float a = FLOATS[i / n], b = FLOATS[i % n];
                switch (op) {
                    case 0: f[0] = a + b; break;
                    case 1: f[0] = a - b; break;
                    case 2: f[0] = a * b; break;
                    case 3: f[0] = a / b; break;
                    case 4: f[0] = a % b; break;
                    case 5: f[0] = (a < b ? 1 : 0) + (a <= b ? 2 : 0) + (a == b ? 4 : 0) + (a != b ? 8 : 0) + (a > b ? 16 : 0) + (a >= b ? 32 : 0) + (!(a < b) ? 64 : 0); break;
                }
                addFloat();
            }
        }
    }

    static void doubles() {
        int n = DOUBLES.length;
        for (int op = 0; op < 6; op++) {
            begin("double" + op);
            for (int i = 0; i < n * n; i++) {
                double a = DOUBLES[i / n], b = DOUBLES[i % n];
                switch (op) {
                    case 0: d[0] = a + b; break;
                    case 1: d[0] = a - b; break;
                    case 2: d[0] = a * b; break;
                    case 3: d[0] = a / b; break;
                    case 4: d[0] = a % b; break;
                    case 5: d[0] = (a < b ? 1 : 0) + (a <= b ? 2 : 0) + (a == b ? 4 : 0) + (a != b ? 8 : 0) + (a > b ? 16 : 0) + (a >= b ? 32 : 0) + (!(a < b) ? 64 : 0); break;
                }
                addDouble();
            }
        }
    }

    static void conversions() {
        begin("int to others");
        for (int i = 0; i < INTS.length; i++) {
            add(INTS[i]);
            f[0] = INTS[i];
            addFloat();
            d[0] = INTS[i];
            addDouble();
            add((byte) INTS[i]);
            add((char) INTS[i]);
            add((short) INTS[i]);
        }
        begin("long to others");
        for (int i = 0; i < LONGS.length; i++) {
            add((int) LONGS[i]);
            f[0] = LONGS[i];
            addFloat();
            d[0] = LONGS[i];
            addDouble();
        }
        begin("float to others");
        for (int i = 0; i < FLOATS.length; i++) {
            add((int) FLOATS[i]);
            add((long) FLOATS[i]);
            d[0] = FLOATS[i];
            addDouble();
            f[0] = -FLOATS[i];
            addFloat();
        }
        begin("double to others");
        for (int i = 0; i < DOUBLES.length; i++) {
            add((int) DOUBLES[i]);
            add((long) DOUBLES[i]);
            f[0] = (float) DOUBLES[i];
            addFloat();
            d[0] = -DOUBLES[i];
            addDouble();
        }
    }

    public static void main(String[] args) {
        wanted = args.length > 0 ? args[0] : null;
        ints();
        longs();
        floats();
        doubles();
        conversions();
        end();
    }
}
