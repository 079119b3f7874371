/** Product of two matrices of ints: three nested loops over arrays of arrays. */
public class IntMatrix extends Kernel {
    private static final int SIZE = 60;
    private final int[][] a = new int[SIZE][SIZE];
    private final int[][] b = new int[SIZE][SIZE];
    private final int[][] product = new int[SIZE][SIZE];

    IntMatrix() {
        for (int i = 0; i < SIZE; i++) {
            for (int k = 0; k < SIZE; k++) {
                a[i][k] = i * 7 - k * 3;
                b[i][k] = i * k - 50;
            }
        }
    }

    private static void multiply(int[][] a, int[][] b, int[][] product) {
        for (int row = 0; row < SIZE; row++) {
            for (int column = 0; column < SIZE; column++) {
                int sum = 0;
                for (int i = 0; i < SIZE; i++) sum += a[row][i] * b[i][column];
                product[row][column] = sum;
            }
        }
    }

    int round() {
        multiply(a, b, product);
        int checksum = 0;
        for (int i = 0; i < SIZE; i++) checksum = 31 * checksum + product[i][SIZE - 1 - i];
        return checksum;
    }

    public static void main(String[] args) { new IntMatrix().measure(args); }
}
