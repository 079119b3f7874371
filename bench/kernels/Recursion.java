/** A function of three arguments that does little but call itself. */
public class Recursion extends Kernel {
    private static int calls;

    private static int takeuchi(int x, int y, int z) {
        calls++;
        if (y >= x) return z;
        return takeuchi(takeuchi(x - 1, y, z), takeuchi(y - 1, z, x), takeuchi(z - 1, x, y));
    }

    int round() {
        calls = 0;
        return takeuchi(18, 12, 6) + calls;
    }

    public static void main(String[] args) { new Recursion().measure(args); }
}
