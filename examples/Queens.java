/** Puts n queens on an n x n board so that none attacks another, and counts the ways. */
public class Queens {
    private final int size;
    private final int[] column;  // of the queen in each row
    private int solutions;

    private Queens(int size) {
        this.size = size;
        column = new int[size];
    }

    private boolean attacked(int row) {
        for (int other = 0; other < row; other++) {
            int distance = Math.abs(column[other] - column[row]);
            if (distance == 0 || distance == row - other) return true;
        }
        return false;
    }

    private void place(int row) {
        if (row == size) {
            if (solutions++ == 0) print();
            return;
        }
        for (column[row] = 0; column[row] < size; column[row]++) {
            if (!attacked(row)) place(row + 1);
        }
    }

    private void print() {
        for (int row = 0; row < size; row++) {
            StringBuffer line = new StringBuffer();
            for (int i = 0; i < size; i++) line.append(i == column[row] ? " Q" : " .");
            System.out.println(line);
        }
    }

    public static void main(String[] args) {
        Queens queens = new Queens(args.length > 0 ? Integer.parseInt(args[0]) : 8);
        queens.place(0);
        System.out.println(queens.size + " queens: " + queens.solutions + " ways");
    }
}
