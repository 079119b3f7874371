/** A map that stays balanced, and knows of its keys only how they compare. */
public class Balanced extends Kernel {
    interface Key {
        int compare(Key other);
    }

    static class Number implements Key {
        final int value;

        Number(int value) { this.value = value; }

        public int compare(Key other) { return value - ((Number) other).value; }
    }

    static class Date implements Key {
        final int year, month, day;

        Date(int days) {
            year = 1900 + days / 372;
            month = 1 + days / 31 % 12;
            day = 1 + days % 31;
        }

        public int compare(Key other) {
            Date date = (Date) other;
            if (year != date.year) return year - date.year;
            return month != date.month ? month - date.month : day - date.day;
        }
    }

    static class Node {
        final Key key;
        int value, height = 1;
        Node left, right;

        Node(Key key, int value) {
            this.key = key;
            this.value = value;
        }

        private static int height(Node node) { return node == null ? 0 : node.height; }

        private void measure() { height = 1 + Math.max(height(left), height(right)); }

        private Node turnRight() {
            Node top = left;
            left = top.right;
            top.right = this;
            measure();
            top.measure();
            return top;
        }

        private Node turnLeft() {
            Node top = right;
            right = top.left;
            top.left = this;
            measure();
            top.measure();
            return top;
        }

        Node balance() {
            int slant = height(left) - height(right);
            if (slant > 1) {
                if (height(left.left) < height(left.right)) left = left.turnLeft();
                return turnRight();
            }
            if (slant < -1) {
                if (height(right.right) < height(right.left)) right = right.turnRight();
                return turnLeft();
            }
            measure();
            return this;
        }
    }

    static class Map {
        private Node root;
        int size;

        void put(Key key, int value) { root = put(root, key, value); }

        private Node put(Node node, Key key, int value) {
            if (node == null) {
                size++;
                return new Node(key, value);
            }
            int order = key.compare(node.key);
            if (order == 0) {
                node.value = value;
                return node;
            }
            if (order < 0)
                node.left = put(node.left, key, value);
            else
                node.right = put(node.right, key, value);
            return node.balance();
        }

        /** Or 0. */
        int get(Key key) {
            Node node = root;
            while (node != null) {
                int order = key.compare(node.key);
                if (order == 0) return node.value;
                node = order < 0 ? node.left : node.right;
            }
            return 0;
        }
    }

    int round() {
        Map numbers = new Map();
        Map dates = new Map();
        for (int i = 0; i < 800; i++) {
            numbers.put(new Number(i * 7919 % 1009), i);
            dates.put(new Date(i * 31 % 5003), i);
        }
        int checksum = numbers.size + dates.size;
        for (int i = 0; i < 2000; i++) {
            checksum = 31 * checksum + numbers.get(new Number(i)) + dates.get(new Date(3 * i));
        }
        return checksum;
    }

    public static void main(String[] args) { new Balanced().measure(args); }
}
