/** Stars attract each other; those far away count together, as a tree of squares tells. */
public class Galaxy extends Kernel {
    static class Star {
        double x, y, speedX, speedY;
        final double mass;

        Star(double x, double y, double mass) {
            this.x = x;
            this.y = y;
            this.mass = mass;
        }

        void attract(double toX, double toY, double mass) {
            double dx = toX - x;
            double dy = toY - y;
            double square = dx * dx + dy * dy + 0.5;
            double force = mass / (square * Math.sqrt(square));
            speedX += dx * force;
            speedY += dy * force;
        }

        void move() {
            x += speedX * 0.1;
            y += speedY * 0.1;
        }
    }

    static class Square {
        private final double left, top, size;
        private double mass, sumX, sumY;
        private Star only;
        private Square[] parts;

        Square(double left, double top, double size) {
            this.left = left;
            this.top = top;
            this.size = size;
        }

        void add(Star star) {
            if (mass == 0) {
                only = star;
            } else if (size > 0.01) {
                if (parts == null) {
                    parts = new Square[4];
                    part(only).add(only);
                    only = null;
                }
                part(star).add(star);
            }
            mass += star.mass;
            sumX += star.mass * star.x;
            sumY += star.mass * star.y;
        }

        private Square part(Star star) {
            double half = size / 2;
            int column = star.x < left + half ? 0 : 1;
            int row = star.y < top + half ? 0 : 1;
            int i = 2 * row + column;
            if (parts[i] == null) parts[i] = new Square(left + column * half, top + row * half, half);
            return parts[i];
        }

        void pull(Star star) {
            if (only == star) return;
            double x = sumX / mass;
            double y = sumY / mass;
            double dx = x - star.x;
            double dy = y - star.y;
            if (parts == null || size * size < 0.5 * (dx * dx + dy * dy)) {
                star.attract(x, y, mass);
                return;
            }
            for (int i = 0; i < 4; i++) {
                if (parts[i] != null) parts[i].pull(star);
            }
        }
    }

    int round() {
        Star[] stars = new Star[150];
        for (int i = 0; i < stars.length; i++) {
            stars[i] = new Star(i * 37 % 101 - 50, i * 59 % 103 - 51, 1 + i % 3);
        }
        for (int step = 0; step < 5; step++) {
            Square all = new Square(-100, -100, 200);
            for (int i = 0; i < stars.length; i++) all.add(stars[i]);
            for (int i = 0; i < stars.length; i++) all.pull(stars[i]);
            for (int i = 0; i < stars.length; i++) stars[i].move();
        }
        int checksum = 0;
        for (int i = 0; i < stars.length; i++) {
            checksum = 31 * checksum + (int) (stars[i].x * 1000) + (int) (stars[i].y * 1000);
        }
        return checksum;
    }

    public static void main(String[] args) { new Galaxy().measure(args); }
}
