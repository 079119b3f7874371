/** How long the points of the Mandelbrot set stay near: doubles that live in registers. */
public class Escape extends Kernel {
    private static int steps(double a, double b) {
        double x = 0;
        double y = 0;
        int steps = 0;
        for (; steps < 100 && x * x + y * y < 4; steps++) {
            double next = x * x - y * y + a;
            y = 2 * x * y + b;
            x = next;
        }
        return steps;
    }

    int round() {
        int sum = 0;
        for (int row = 0; row < 24; row++) {
            for (int column = 0; column < 40; column++) {
                sum += (row + 1) * steps(column / 13.0 - 2.1, row / 10.0 - 1.15);
            }
        }
        return sum;
    }

    public static void main(String[] args) { new Escape().measure(args); }
}
