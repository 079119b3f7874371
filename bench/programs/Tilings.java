/**
 * Covers a board with dominoes and corners in all ways: a net of links from which columns are taken and put
 * back.
 */
public class Tilings extends Kernel {
    static class Link {
        Link left, right, up, down;
        Column column;

        Link() { left = right = up = down = this; }

        void insertLeftOf(Link link) {
            left = link.left;
            right = link;
            left.right = link.left = this;
        }
    }

    static class Column extends Link {
        private int size;

        void add(Link link) {
            link.column = this;
            link.up = up;
            link.down = this;
            up.down = link;
            up = link;
            size++;
        }

        void cover() {
            right.left = left;
            left.right = right;
            for (Link row = down; row != this; row = row.down) {
                for (Link link = row.right; link != row; link = link.right) {
                    link.down.up = link.up;
                    link.up.down = link.down;
                    link.column.size--;
                }
            }
        }

        void uncover() {
            for (Link row = up; row != this; row = row.up) {
                for (Link link = row.left; link != row; link = link.left) {
                    link.column.size++;
                    link.down.up = link;
                    link.up.down = link;
                }
            }
            right.left = this;
            left.right = this;
        }
    }

    static class Board {
        private final Link root = new Link();
        private final Column[] fields;
        private final int width;

        Board(int width, int height) {
            this.width = width;
            fields = new Column[width * height];
            for (int i = 0; i < fields.length; i++) {
                fields[i] = new Column();
                fields[i].insertLeftOf(root);
            }
        }

        /** A piece lies at `at` and, as seen from there, on the fields of the steps. */
        void addPiece(int at, int[] steps) {
            Link first = new Link();
            fields[at].add(first);
            for (int i = 0; i < steps.length; i++) {
                Link link = new Link();
                link.insertLeftOf(first);
                fields[at + steps[i]].add(link);
            }
        }

        void addPieces() {
            int[][] wide = {{1}, {1, width}, {1, width + 1}, {width, width + 1}};
            for (int at = 0; at < fields.length; at++) {
                boolean right = at % width < width - 1;
                boolean below = at + width < fields.length;
                for (int i = 0; i < wide.length; i++) {
                    if (right && (below || i == 0)) addPiece(at, wide[i]);
                }
                if (below) addPiece(at, new int[] {width});
                if (right && below) addPiece(at + 1, new int[] {width - 1, width});
            }
        }

        private Column smallest() {
            Column best = (Column) root.right;
            for (Link link = best.right; link != root; link = link.right) {
                if (((Column) link).size < best.size) best = (Column) link;
            }
            return best;
        }

        int count() {
            if (root.right == root) return 1;
            Column column = smallest();
            int count = 0;
            column.cover();
            for (Link row = column.down; row != column; row = row.down) {
                for (Link link = row.right; link != row; link = link.right) link.column.cover();
                count += count();
                for (Link link = row.left; link != row; link = link.left) link.column.uncover();
            }
            column.uncover();
            return count;
        }
    }

    int round() {
        int checksum = 0;
        for (int width = 3; width <= 5; width++) {
            Board board = new Board(width, 4);
            board.addPieces();
            checksum = 31 * checksum + board.count();
        }
        return checksum;
    }

    public static void main(String[] args) { new Tilings().measure(args); }
}
