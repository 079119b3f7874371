/** Calls through an interface and of methods that subclasses override; the receivers change from call to call. */
public class Dispatch extends Kernel {
    interface Sized {
        int size();
    }

    abstract static class Shape implements Sized {
        int width = 1;

        abstract int corners();

        void grow(int by) { width = width + by & 255; }
    }

    static class Square extends Shape {
        public int size() { return width * width; }

        int corners() { return 4; }
    }

    static class Strip extends Shape {
        public int size() { return 3 * width; }

        int corners() { return 4; }

        void grow(int by) { width = width + 2 * by & 511; }
    }

    static class Star extends Shape {
        public int size() { return width * width / 2; }

        int corners() { return 10; }
    }

    private final Shape[] shapes = new Shape[99];
    private final Sized[] sized = new Sized[99];

    private static int sizes(Sized[] sized) {
        int sum = 0;
        for (int i = 0; i < sized.length; i++) sum += sized[i].size();
        return sum;
    }

    private static int grow(Shape[] shapes, int by) {
        int corners = 0;
        for (int i = 0; i < shapes.length; i++) {
            shapes[i].grow(by);
            corners += shapes[i].corners();
        }
        return corners;
    }

    int round() {
        for (int i = 0; i < shapes.length; i += 3) {
            sized[i] = shapes[i] = new Square();
            sized[i + 1] = shapes[i + 1] = new Strip();
            sized[i + 2] = shapes[i + 2] = new Star();
        }
        int checksum = 0;
        for (int i = 0; i < 300; i++) checksum = 31 * checksum + grow(shapes, i) + sizes(sized);
        return checksum;
    }

    public static void main(String[] args) { new Dispatch().measure(args); }
}
