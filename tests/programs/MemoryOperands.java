// Operations that read fields, elements and constants from memory themselves, where the local of the load that they
// replace still has a register, or its words are those of the result.
public class MemoryOperands {
    static double[] numbers = {0.5, -3.25, 1e300};
    static double one = 1.0;
    long l = 0x123456789ABCDEFL;
    int i = 77;

    static double round(double x) { return x + 0.25; }

    // The product takes the place of the call's result.
    static int constants(double x) {
        double y = 0.0;
        for (int k = 0; k < 1; k++) {
            y = round(numbers[1]);
            if (1.0 * x > 0.0) return 1;
        }
        return y < 0 ? 2 : 3;
    }

    // The object lies where the first half of the long goes.
    static long halves(MemoryOperands a, MemoryOperands b) {
        long mask = 1L;
        MemoryOperands chosen = one <= 1.0 ? b : a;
        return (mask & chosen.l) / (mask | 1);
    }

    static long both(MemoryOperands[] row, int k) {
        long sum = row[k].l ^ row[k + 1].l;
        int n = row[k].i - row[k + 1].i;
        return sum + n * row[k].i;
    }

    // The count goes where the result comes.
    int shifted(int n) {
        n = i << n;
        return n;
    }

    // What is computed beside an element takes the place of its index.
    static int besideElements(int[] t, int c, int x) {
        int s = 0;
        for (int k = 0; k < 9; k++) {
            c = t[(c ^ x) & 7] ^ c >>> 3;
            s += t[c + x & 7] - (x << 2) + (t[x + k & 7] & s + k);
            x = t[c & 7] * (c + x & 15) - t[x + c & 7] + (t[k - 1 & 7] ^ t[k + 1 & 7]);
        }
        return s ^ c;
    }

    // The index changes beside an element that waits for its product: its row is still wanted then.
    static int besideRow(int[][] rows, int[] t, int n, int x) {
        int sum = 0;
        for (int k = 0; k < n; k++) {
            int i = x & 7;
            rows[0][0] = t[i];
            int element = rows[k & 1][k & 3], other = t[i];
            i = x + 2;
            int product = element * x, mixed = other ^ i;
            sum += product * 31 + mixed;
            x += k;
        }
        return sum;
    }

    static int[] elements = {1, 2, 3, -4, 5, -6, 7, 8};
    static long distance = 33;

    // Half of the distance goes where the index was.
    static int byLong(int i) { return elements[i & 7] >>> distance; }

    // The long that names the element changes half by half.
    static long besideItself(long[] t, long l) { return l - t[(int) l]; }

    // The handler finds the divisor, where the quotient would be.
    static int divisor(int[] t, int i) {
        int x = 77;
        try {
            x = t[i];
            x = 5 / x;
        } catch (ArithmeticException e) {
            return x;
        }
        return x;
    }

    // The index changes before the element has become a double.
    static double widened(float[] row, int i, double sum) {
        while (i < row.length) {
            double element = row[i];
            i++;
            sum += element;
        }
        return sum;
    }

    // The value that `last` has lost is still in its register when an element becomes `next` by way of it.
    static double handedOn(float[] a, float[] b) {
        float last = 7;
        double next = 0.5, sum = 0;
        for (int i = 0; i < a.length; i++) {
            sum += next * next;
            sum *= next;
            sum += next;
            if (i != 1) sum += last;
            last = a[i];
            next = last;
            last = b[i];
        }
        return sum;
    }

    // Other values take all registers, and the index is still wanted when its element comes.
    static int besideIndex(short[] t, int i) {
        int a = 3, b = 5, c = 7, d = 9, e = 12, f = 8;
        while (i < t[i]) {
            i++;
            a += b;
            b += c;
            c ^= d;
            d += e;
            e ^= f;
            f += a;
        }
        return a ^ b ^ c ^ d ^ e ^ f ^ i;
    }

    static int besideLong(int a, int b, int c, long[] t, long l) {
        int d = a * 3, e = b ^ c;
        a += b;
        b ^= c;
        c += d;
        return l < t[(int) l] ? a ^ b * c ^ d * e : a * b ^ c * d ^ e;
    }

    // Nothing else is compared with the element, and the register of the index is the one to go.
    static int belowIndex(long[] t, int[] order) {
        int n = 0;
        for (int i = 0; i < order.length; i++) {
            int k = order[i];
            if (t[k] < k) n++;
            n += k;
        }
        return n;
    }

    // So is the address when the second half of the long comes.
    static int placeItself(long[] t, long l, int a) {
        int b = a * 3, c = a ^ 2, d = a + 3, e = a - 5, f = a | 7;
        for (int k = 0; k < 7; k++) {
            a += b;
            b ^= c;
            c += d;
            d ^= e;
            e += f;
            f ^= a;
            t[(int) l] = l;
            a += b;
            b ^= c;
            c += d;
            d ^= e;
            e += f;
            f ^= a;
            l = l + a & 7;
        }
        return a ^ b ^ c ^ d ^ e ^ f;
    }

    static void underPressure() {
        short[] steps = {3, 1, 5, 9, 2};
        long[] next = {3, 0, 5, 2}, places = {-1, -1, -1, -1, -1, -1, -1, -1};
        for (int i = 0; i < 4; i++) System.out.println(besideIndex(steps, i) + " " + besideLong(i, 3, 4, next, i));
        System.out.println(belowIndex(next, new int[] {3, 1, 0, 2, 3, 1}));
        System.out.print(placeItself(places, 3, 20));
        for (int i = 0; i < 8; i++) System.out.print(" " + places[i]);
        System.out.println();
    }

    public static void main(String[] args) {
        underPressure();
        MemoryOperands a = new MemoryOperands(), b = new MemoryOperands();
        b.l = 5;
        b.i = -9;
        System.out.println(constants(1.0) + " " + constants(-1.0) + " " + constants(0.0 / 0.0));
        System.out.println(halves(a, b) + " " + halves(b, a));
        int[] table = {3, 1 << 30, -4, 1, 5, -9, 2, 6};
        System.out.println(besideElements(table, 7, 1) + " " + besideElements(table, -1, 1 << 29));
        System.out.print(besideRow(new int[][] {{1, 2, 3, 4}, table}, table, 9, 5) + " ");
        System.out.println(a.shifted(3) + " " + b.shifted(33));
        System.out.println(both(new MemoryOperands[] {a, b, a}, 0) + " " + both(new MemoryOperands[] {a, b, a}, 1));
        for (int i = 0; i < 8; i++) System.out.print(byLong(i) + " ");
        for (long l = 0; l < 2; l++) System.out.print(besideItself(new long[] {a.l, -a.l}, l & a.l) + " ");
        float[] floats = {1.5f, 2.25f, 4, 8};
        System.out.println(divisor(new int[] {2, 0}, 0) + " " + divisor(new int[] {2, 0}, 1));
        System.out.println(widened(floats, 1, 100) + " " + handedOn(floats, new float[] {3, 5, 6, 9}));
    }
}
