/** Arithmetic of 64 bits: products, shifts, compares, and now and then a quotient. */
public class Longs extends Kernel {
    int round() {
        long state = 42;
        long sum = 0;
        for (int i = 0; i < 40000; i++) {
            state = state * 6364136223846793005L + 1442695040888963407L;
            long x = state ^ state >>> 29;
            if (x > sum) {
                sum += x >> 7;
            } else {
                sum -= x << 3 | i;
            }
            if ((i & 7) == 0) sum ^= x / 1000003;
        }
        return (int) (sum ^ sum >>> 32);
    }

    public static void main(String[] args) { new Longs().measure(args); }
}
