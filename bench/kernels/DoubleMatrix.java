/** Product of two matrices of doubles: three nested loops over arrays of arrays. */
public class DoubleMatrix extends Kernel {
    private static final int SIZE = 40;
    private final double[][] a = new double[SIZE][SIZE];
    private final double[][] b = new double[SIZE][SIZE];
    private final double[][] product = new double[SIZE][SIZE];

    DoubleMatrix() {
        for (int i = 0; i < SIZE; i++) {
            for (int k = 0; k < SIZE; k++) {
                a[i][k] = i / 7.0 - k;
                b[i][k] = i * k / 64.0;
            }
        }
    }

    private static void multiply(double[][] a, double[][] b, double[][] product) {
        for (int row = 0; row < SIZE; row++) {
            for (int column = 0; column < SIZE; column++) {
                double sum = 0;
                for (int i = 0; i < SIZE; i++) sum += a[row][i] * b[i][column];
                product[row][column] = sum;
            }
        }
    }

    int round() {
        multiply(a, b, product);
        double checksum = 0;
        for (int i = 0; i < SIZE; i++) checksum = product[i][SIZE - 1 - i] - checksum / 3;
        return (int) checksum;
    }

    public static void main(String[] args) { new DoubleMatrix().measure(args); }
}
