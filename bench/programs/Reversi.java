/** Two players of different taste play reversi; each looks four moves ahead. */
public class Reversi extends Kernel {
    static class Board {
        static final int EDGE = 3;  // 1 and 2 are stones
        private static final int[] DIRECTIONS = {-11, -10, -9, -1, 1, 9, 10, 11};
        final byte[] fields = new byte[100];

        void begin() {
            for (int i = 0; i < 100; i++)
                fields[i] = (byte) (i < 10 || i >= 90 || i % 10 == 0 || i % 10 == 9 ? EDGE : 0);
            fields[44] = fields[55] = 1;
            fields[45] = fields[54] = 2;
        }

        void copy(Board board) { System.arraycopy(board.fields, 0, fields, 0, 100); }

        private int turned(int field, int step, int player) {
            int at = field + step;
            while (fields[at] == 3 - player) at += step;
            return fields[at] == player ? (at - field) / step - 1 : 0;
        }

        /** Whether the move is allowed; then it is made. */
        boolean move(int field, int player) {
            if (fields[field] != 0) return false;
            boolean allowed = false;
            for (int i = 0; i < DIRECTIONS.length; i++) {
                int step = DIRECTIONS[i];
                int n = turned(field, step, player);
                if (n == 0) continue;
                allowed = true;
                for (int k = 1; k <= n; k++) fields[field + k * step] = (byte) player;
            }
            if (allowed) fields[field] = (byte) player;
            return allowed;
        }
    }

    abstract static class Player {
        private static final int DEPTH = 3;
        private final Board[] boards = new Board[DEPTH + 1];
        private final int color;
        private int best;

        Player(int color) {
            this.color = color;
            for (int i = 0; i <= DEPTH; i++) boards[i] = new Board();
        }

        /** What a field is worth for its owner. */
        abstract int worth(int field);

        private int judge(Board board, int player) {
            int sum = 0;
            for (int i = 11; i < 89; i++) {
                int owner = board.fields[i];
                if (owner == 1 || owner == 2) sum += owner == player ? worth(i) : -worth(i);
            }
            return sum;
        }

        private int search(Board board, int player, int depth, int least, int most) {
            if (depth == 0) return judge(board, player);
            Board next = boards[depth];
            next.copy(board);
            boolean moved = false;
            for (int i = 11; i < 89; i++) {
                if (!next.move(i, player)) continue;
                moved = true;
                int value = -search(next, 3 - player, depth - 1, -most, -least);
                next.copy(board);
                if (value <= least) continue;
                least = value;
                if (depth == DEPTH) best = i;
                if (least >= most) break;
            }
            return moved ? least : judge(board, player);
        }

        boolean play(Board board) {
            best = 0;
            search(board, color, DEPTH, -10000, 10000);
            return best != 0 && board.move(best, color);
        }
    }

    static class Greedy extends Player {
        Greedy(int color) { super(color); }

        int worth(int field) { return 1; }
    }

    static class Careful extends Player {
        Careful(int color) { super(color); }

        int worth(int field) {
            int x = field % 10;
            int y = field / 10;
            int edges = (x == 1 || x == 8 ? 1 : 0) + (y == 1 || y == 8 ? 1 : 0);
            return 1 + 5 * edges * edges;
        }
    }

    int round() {
        Board board = new Board();
        board.begin();
        Player first = new Greedy(1);
        Player second = new Careful(2);
        int moves = 0;
        while (moves < 4 && (first.play(board) | second.play(board))) moves++;
        int checksum = moves;
        for (int i = 0; i < 100; i++) checksum = 31 * checksum + board.fields[i];
        return checksum;
    }

    public static void main(String[] args) { new Reversi().measure(args); }
}
