/** Primes by crossing out: short loops over an array of flags. */
public class Sieve extends Kernel {
    private static final int SIZE = 100000;
    private final boolean[] composite = new boolean[SIZE];

    int round() {
        boolean[] composite = this.composite;
        for (int i = 0; i < SIZE; i++) composite[i] = false;
        int count = 0;
        int sum = 0;
        for (int i = 2; i < SIZE; i++) {
            if (composite[i]) continue;
            count++;
            sum += i;
            for (int k = i + i; k < SIZE; k += i) composite[k] = true;
        }
        return sum ^ count;
    }

    public static void main(String[] args) { new Sieve().measure(args); }
}
