/** Arithmetic and branches over ints that live in registers. */
public class Collatz extends Kernel {
    private static int steps(int n) {
        int steps = 0;
        while (n != 1) {
            if ((n & 1) == 0) {
                n >>= 1;
            } else {
                n = 3 * n + 1;
            }
            steps++;
        }
        return steps;
    }

    int round() {
        int longest = 0;
        int sum = 0;
        for (int start = 1; start <= 5000; start++) {
            int steps = steps(start);
            if (steps > longest) longest = steps;
            sum += steps;
        }
        return 1000 * sum + longest;
    }

    public static void main(String[] args) { new Collatz().measure(args); }
}
