/** Products of numbers of many words, as cryptography makes them: each step multiplies ints without sign. */
public class Products extends Kernel {
    static final int WORDS = 32;

    /** z = x * y; the lowest word comes first. */
    static void multiply(int[] x, int[] y, int[] z) {
        for (int k = 0; k < z.length; k++) z[k] = 0;
        for (int i = 0; i < x.length; i++) {
            long factor = x[i] & 0xFFFFFFFFL;
            long carry = 0;
            for (int j = 0, k = i; j < y.length; j++, k++) {
                long t = factor * (y[j] & 0xFFFFFFFFL) + (z[k] & 0xFFFFFFFFL) + carry;
                z[k] = (int) t;
                carry = t >>> 32;
            }
            z[i + y.length] = (int) carry;
        }
    }

    int round() {
        int[] x = new int[WORDS];
        int[] y = new int[WORDS];
        int[] z = new int[2 * WORDS];
        for (int i = 0; i < WORDS; i++) {
            x[i] = -i - 1;
            y[i] = 0x9E3779B9 * i + 1;
        }
        for (int n = 0; n < 40; n++) {
            multiply(x, y, z);
            for (int i = 0; i < WORDS; i++) {
                x[i] = z[i];
                y[i] ^= z[WORDS + i];
            }
        }
        int sum = 0;
        for (int i = 0; i < WORDS; i++) sum = 31 * sum + (x[i] ^ y[i]);
        return sum;
    }

    public static void main(String[] args) { new Products().measure(args); }
}
