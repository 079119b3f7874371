/** How many edits make one text into another: nested loops over rows of a table. */
public class EditDistance extends Kernel {
    private static final int LENGTH = 400;
    private final char[] from = new char[LENGTH];
    private final char[] to = new char[LENGTH];
    private final int[][] table = new int[LENGTH + 1][LENGTH + 1];

    EditDistance() {
        for (int i = 0; i < LENGTH; i++) {
            from[i] = (char) ('a' + i * i % 19);
            to[i] = (char) ('a' + i * i % 23);
        }
    }

    int round() {
        int[][] table = this.table;
        for (int i = 0; i <= LENGTH; i++) table[i][0] = table[0][i] = i;
        for (int i = 1; i <= LENGTH; i++) {
            for (int k = 1; k <= LENGTH; k++) {
                int best = table[i - 1][k - 1];
                if (from[i - 1] != to[k - 1]) best++;
                if (table[i - 1][k] + 1 < best) best = table[i - 1][k] + 1;
                if (table[i][k - 1] + 1 < best) best = table[i][k - 1] + 1;
                table[i][k] = best;
            }
        }
        return table[LENGTH][LENGTH];
    }

    public static void main(String[] args) { new EditDistance().measure(args); }
}
