/** Short lists that are made, read once and forgotten: allocation of small objects. */
public class Lists extends Kernel {
    static class Cell {
        final int value;
        final Cell next;

        Cell(int value, Cell next) {
            this.value = value;
            this.next = next;
        }
    }

    private static Cell numbers(int count) {
        Cell list = null;
        for (int i = 0; i < count; i++) list = new Cell(i, list);
        return list;
    }

    private static Cell reversed(Cell list) {
        Cell result = null;
        for (; list != null; list = list.next) result = new Cell(list.value, result);
        return result;
    }

    private static int checksum(Cell list) {
        int sum = 0;
        for (; list != null; list = list.next) sum = 3 * sum + list.value;
        return sum;
    }

    int round() {
        int sum = 0;
        for (int i = 0; i < 500; i++) sum += checksum(reversed(numbers(i % 40)));
        return sum;
    }

    public static void main(String[] args) { new Lists().measure(args); }
}
