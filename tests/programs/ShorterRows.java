/**
 * Another thread exchanges rows of a table for shorter ones while loops go over them: an exception at worst,
 * never a write elsewhere. An argument says for how many seconds.
 */
public class ShorterRows extends Thread {
    private static final int ROWS = 4, LENGTH = 64;
    private static final int[][] table = new int[ROWS][LENGTH];
    private static volatile boolean ends;

    static void fill(int[][] table, int k, int n) {
        for (int i = 0; i < n; i++) table[k][i] = i;
    }

    static int add(int[][] table, int k, int n) {
        int sum = 0;
        for (int i = 1; i < n; i++) {
            table[k][i] += table[k + 1][i - 1];
            sum += table[k][i];
        }
        return sum;
    }

    static void turn(int[][] table, int n) {
        for (int k = 0; k < table.length; k++)
            for (int i = n - 1; i >= 0; i--) table[k][i] = -i;
    }

    /** The rows lie between arrays that nobody may touch. */
    public void run() {
        int[][] rows = new int[ROWS * 16][], between = new int[rows.length][];
        for (int i = 0; i < rows.length; i++) {
            rows[i] = new int[i % 3 == 0 ? LENGTH : i % 7];
            between[i] = new int[5];
            for (int k = 0; k < between[i].length; k++) between[i][k] = 0x12345678;
        }
        for (int round = 0; !ends; round++) {
            table[round % ROWS] = rows[round % rows.length];
            int[] next = between[round % rows.length];
            for (int i = 0; i < next.length; i++)
                if (next[i] != 0x12345678) {
                    System.out.println("wrote elsewhere");
                    return;
                }
        }
    }

    public static void main(String[] args) throws InterruptedException {
        long end = System.currentTimeMillis() + (args.length > 0 ? Integer.parseInt(args[0]) * 1000L : 300);
        Thread other = new ShorterRows();
        other.start();
        for (int round = 0; System.currentTimeMillis() < end; round++) {
            for (int i = 0; i < 100; i++) {
                try {
                    fill(table, round % ROWS, LENGTH);
                    add(table, round % (ROWS - 1), LENGTH);
                    turn(table, LENGTH);
                } catch (ArrayIndexOutOfBoundsException e) {
                    // the row has just become shorter
                }
            }
        }
        ends = true;
        other.join();
        System.out.println("done");
    }
}
