// run:
// run: VORL_PROCESSOR_TYPE=4
// run: VORL_PROCESSOR_TYPE=5
// run: VORL_COMPILEOPT=NSCHEDULE
/**
 * Doubles that live together: they end in any order, are compared, passed on, and meet others where ways
 * join.
 */
public class Doubles {
    double x, y, z;
    int n;

    // ---- They end above and below each other
    static double weave(double a, double b, double c, double d) {
        double e = a + b;
        double f = a - c;
        double g = b * d;
        double h = e * e;  // e goes on
        double i = f * f;  // f ends
        double j = g / e;
        return (j - i) * (h - Math.sqrt(g * g + h)) + d / (e + 3);
    }
    void rotate(double a, double b, double c) {
        double u = x * a - y;
        double v = y * b - z;
        double w = z * c - x;
        x = u;
        y = v;
        z = w;
    }
    void mirror(double a) {
        double u = x + a, v = y + a, w = z + a;
        z = u;
        y = v;
        x = w * w;
    }
    static double inLoop(double[] values, double factor) {
        double sum = 0, largest = -1e300;
        for (int i = 0; i < values.length; i++) {
            double old = sum;
            double value = values[i] * factor, square = value * value;
            if (value > largest) largest = value;
            sum = old + Math.sqrt(square) - (square - value) / 4;
        }
        return sum * largest;
    }
    static double caught(double a, double b, int[] array, int i) {
        double sum = a + b, difference = a - b;
        try {
            double product = sum * difference;
            array[i]++;
            sum = difference;
            array[i + 5]++;
            return sum - difference + product;
        } catch (ArrayIndexOutOfBoundsException e) {
            return sum * 1000 + difference;
        }
    }
    static double replaced(double a, double b, int[] array, int i) {
        double moved = a * 3, result = 1;
        try {
            result = moved;
            array[i]++;
            result = 2;
        } catch (ArrayIndexOutOfBoundsException e) {
            result += 0.5;
        }
        double product = a * b, quotient = a / b, rest = 3;
        try {
            rest = product - quotient;
            array[i]--;
            rest = 4;
        } catch (ArrayIndexOutOfBoundsException e) {
            rest += 0.5;
        }
        return result * 1000 + rest;
    }

    // They end beneath the others, beside what is not on the stack.
    static double beneath(double a, double b) {
        double e = a * b, f = a + b, g = a - b;
        if (e < 5) f++;
        double h = b * b, k = f * g;
        if (h > 2) k++;
        double l = g % 7;
        return k - l * 3 + f;
    }

    // ---- Equal, or not, or not to be compared
    static int equality(double a, double b) {
        int result = 0;
        if (a == b) result |= 1;
        if (a != b) result |= 2;
        if (!(a == b)) result |= 4;
        if (a == 0) result |= 8;
        if (b != 0 && a == a) result |= 16;
        boolean same = a == b;
        double next = a;
        int rounds = 0;
        do {
            next = rounds == 2 ? b : next + 1;
            rounds++;
        } while (next != b && rounds < 5);
        for (next = a; next == a && rounds < 9; rounds++) next = rounds < 7 ? a : b;
        return same ? -result - 32 * rounds : result + 32 * rounds;
    }

    // ---- What several ways leave on the operand stack is stored, and read once more
    static int meet(boolean way, int a, int b) {
        int x, y;
        int sum = (x = way ? a : b) + 10 * (x = 5) + 100 * x;
        y = x = way ? b : a;
        x++;
        return 31 * sum + 7 * y + x;
    }
    static double meet(boolean way, double a, double b) {
        double x, y;
        double sum = (x = way ? a : b) + 10 * (x = 5) + 100 * x;
        y = x = way ? b : a;
        x++;
        while (x < y + 3) x = (way ? x : y) + 4;
        return 31 * sum + 7 * y + x;
    }

    // ---- The sign of a sum that wraps
    int signs(int a, int b) {
        int result = 0;
        n = a;
        if (--n < 0) result |= 1;
        if ((n = a + b) >= 0) result |= 2;
        if ((n = a - b) > 0) result |= 4;
        if ((n = b + a) <= 0) result |= 8;
        int k = a;
        k -= 1;
        if (k >= 0) result |= 16;
        if ((n = a & b) < 0) result |= 32;
        if ((n = a >> 3) == 0) result |= 64;
        for (int i = b & 7; --i >= 0;) result += 128;
        return result + n;
    }

    static int wrap(int a, int b) {
        a += b;
        if (a < 0) b = 3;
        b -= a;
        if (b >= 0) a = 7;
        a -= 1;
        return a >= 0 ? a ^ b : a + b;
    }

    public static void main(String[] args) {
        double[] values = {
            0, -0.0, 1, -1.5, 3, Double.NaN, Double.POSITIVE_INFINITY, Double.NEGATIVE_INFINITY, 1e-310};
        int[] ints = {0, 1, -1, 5, -8, Integer.MAX_VALUE, Integer.MIN_VALUE};
        Doubles d = new Doubles();
        for (int i = 0; i < values.length; i++) {
            double a = values[i], b = values[(i + 2) % 5], c = values[(i + 3) % 5];
            d.x = a;
            d.y = b + 0.25;
            d.z = c;
            d.rotate(c, a, 2);
            d.mirror(b);
            System.out.println(weave(a, b, c, 0.7) + " " + d.x + " " + d.y + " " + d.z + " "
                + inLoop(values, i) + " " + inLoop(new double[] {1, 4, b}, i - 3.5) + " "
                + caught(a, b, new int[7], i) + " " + replaced(i, 4, ints, i) + " "
                + meet(i % 2 == 0, b, c) + " " + beneath(a, b));
            for (int k = 0; k < values.length; k++) System.out.print(equality(a, values[k]) + " ");
            System.out.println();
        }
        for (int i = 0; i < ints.length; i++) {
            for (int k = 0; k < ints.length; k++) {
                System.out.print(d.signs(ints[i], ints[k]) + "," + wrap(ints[i], ints[k]) + ","
                    + meet(k > 2, ints[i], ints[k]) + " ");
            }
            System.out.println();
        }
    }
}
