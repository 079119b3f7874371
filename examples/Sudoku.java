/** Solves a sudoku, given as 81 characters row by row with 0 or a point for an empty cell. */
public class Sudoku {
    private static final String PUZZLE = "8........"
        + "..36....."
        + ".7..9.2.."
        + ".5...7..."
        + "....457.."
        + "...1...3."
        + "..1....68"
        + "..85...1."
        + ".9....4..";

    private final int[] cells = new int[81];
    // Which digits stand in each row, column and box, bit by bit.
    private final int[] rows = new int[9];
    private final int[] columns = new int[9];
    private final int[] boxes = new int[9];
    private int tries;

    private static int box(int cell) { return cell / 27 * 3 + cell % 9 / 3; }

    private int taken(int cell) { return rows[cell / 9] | columns[cell % 9] | boxes[box(cell)]; }

    /** Sets a digit or, the same way, takes it back. */
    private void flip(int cell, int digit) {
        rows[cell / 9] ^= 1 << digit;
        columns[cell % 9] ^= 1 << digit;
        boxes[box(cell)] ^= 1 << digit;
        cells[cell] ^= digit;
    }

    /** The empty cell with the fewest possible digits, -1 when all are filled. */
    private int narrowest() {
        int best = -1;
        int most = -1;
        for (int cell = 0; cell < 81; cell++) {
            if (cells[cell] != 0) continue;
            int count = 0;
            for (int bits = taken(cell); bits != 0; bits &= bits - 1) count++;
            if (count > most) {
                most = count;
                best = cell;
            }
        }
        return best;
    }

    private boolean solve() {
        int cell = narrowest();
        if (cell < 0) return true;
        int taken = taken(cell);
        for (int digit = 1; digit <= 9; digit++) {
            if ((taken & 1 << digit) != 0) continue;
            tries++;
            flip(cell, digit);
            if (solve()) return true;
            flip(cell, digit);
        }
        return false;
    }

    private void print() {
        for (int row = 0; row < 9; row++) {
            if (row == 3 || row == 6) System.out.println("------+-------+------");
            StringBuffer line = new StringBuffer();
            for (int i = 0; i < 9; i++) {
                if (i > 0) line.append(i % 3 == 0 ? " | " : " ");
                line.append(cells[9 * row + i]);
            }
            System.out.println(line);
        }
    }

    public static void main(String[] args) {
        String puzzle = args.length > 0 ? args[0] : PUZZLE;
        Sudoku sudoku = new Sudoku();
        for (int cell = 0; cell < 81 && cell < puzzle.length(); cell++) {
            int digit = Character.digit(puzzle.charAt(cell), 10);
            if (digit <= 0) continue;
            if ((sudoku.taken(cell) & 1 << digit) != 0) {
                System.err.println("Two equal digits in a row, column or box");
                System.exit(1);
            }
            sudoku.flip(cell, digit);
        }
        if (sudoku.solve())
            sudoku.print();
        else
            System.out.println("No solution");
        System.out.println(sudoku.tries + " digits tried");
    }
}
