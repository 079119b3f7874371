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

    public static void main(String[] args) {
        MemoryOperands a = new MemoryOperands(), b = new MemoryOperands();
        b.l = 5;
        b.i = -9;
        System.out.println(constants(1.0) + " " + constants(-1.0) + " " + constants(0.0 / 0.0));
        System.out.println(halves(a, b) + " " + halves(b, a));
        System.out.println(a.shifted(3) + " " + b.shifted(33));
        System.out.println(both(new MemoryOperands[] {a, b, a}, 0) + " " + both(new MemoryOperands[] {a, b, a}, 1));
    }
}
