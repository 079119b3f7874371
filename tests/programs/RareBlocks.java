// Compiled at the highest level: a block that only rare ones lead to lies with them.

public class RareBlocks {
    static class Shape {
        int sides = 3;
        int sides(int more) { return sides + more; }
    }
    static Shape usual = new Shape();
    static short[] sums = new short[9];

    // The way past a comparison that always holds is left by the slow copy alone.
    static int addSides(int from, int to) {
        Shape shape = usual;
        short[] a = sums;
        for (int k = from & 1; k <= to; k++) {
            if (shape != usual) break;
            a[k + 2] += shape.sides(1);
        }
        return a[4];
    }
    public static void main(String[] args) { System.out.println(addSides(2, 5) + addSides(1, 6)); }
}
