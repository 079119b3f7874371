/** A cloth of points held together by springs hangs from two corners and swings. */
public class Cloth extends Kernel {
    static class Point {
        double x, y;
        private double oldX, oldY;
        final boolean fixed;

        Point(double x, double y, boolean fixed) {
            this.x = oldX = x;
            this.y = oldY = y;
            this.fixed = fixed;
        }

        void move(double wind, double gravity) {
            if (fixed) return;
            double nextX = x + (x - oldX) * 0.99 + wind;
            double nextY = y + (y - oldY) * 0.99 + gravity;
            oldX = x;
            oldY = y;
            x = nextX;
            y = nextY;
        }

        void shift(double dx, double dy) {
            if (fixed) return;
            x += dx;
            y += dy;
        }
    }

    static class Spring {
        private final Point a, b;
        private final double length;

        Spring(Point a, Point b) {
            this.a = a;
            this.b = b;
            length = distance();
        }

        double distance() {
            double dx = b.x - a.x;
            double dy = b.y - a.y;
            return Math.sqrt(dx * dx + dy * dy);
        }

        void pull() {
            double distance = distance();
            if (distance <= length) return;
            double share = (distance - length) / distance / 2;
            double dx = (b.x - a.x) * share;
            double dy = (b.y - a.y) * share;
            a.shift(dx, dy);
            b.shift(-dx, -dy);
        }
    }

    private static final int SIZE = 12;
    private final Point[] points = new Point[SIZE * SIZE];
    private final Spring[] springs = new Spring[2 * SIZE * (SIZE - 1)];

    private void hang() {
        int n = 0;
        for (int i = 0; i < points.length; i++) {
            int column = i % SIZE;
            points[i] = new Point(column, i / SIZE, i == 0 || i == SIZE - 1);
            if (column > 0) springs[n++] = new Spring(points[i - 1], points[i]);
            if (i >= SIZE) springs[n++] = new Spring(points[i - SIZE], points[i]);
        }
    }

    int round() {
        hang();
        double stretched = 0;
        for (int step = 0; step < 60; step++) {
            double wind = step % 20 < 10 ? 0.02 : -0.01;
            for (int i = 0; i < points.length; i++) points[i].move(wind, 0.05);
            for (int k = 0; k < 3; k++) {
                for (int i = 0; i < springs.length; i++) springs[i].pull();
            }
            stretched += springs[step].distance();
        }
        int checksum = (int) (stretched * 1000);
        for (int i = 0; i < points.length; i++) {
            checksum = 31 * checksum + (int) (points[i].x * 1000) + (int) (points[i].y * 1000);
        }
        return checksum;
    }

    public static void main(String[] args) { new Cloth().measure(args); }
}
