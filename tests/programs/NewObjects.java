/** Values of all kinds wait in registers while objects are made, also when there is no memory left. */
public class NewObjects {
    static class Cell {
        double value;
        Cell next;

        Cell(double value, Cell next) {
            this.value = value;
            this.next = next;
        }
    }

    /** One of them leaves no room for another when the heap is full. */
    static class Large extends Cell {
        long a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, r, s, t, u, v, w, x, y, z;

        Large(double value) { super(value, null); }
    }

    /** More than once the thread needs another piece of the heap. */
    static String chain(int n, double a, double b, long l) {
        double sum = 0, product = 1, c = a * b, d = a - b;
        float f = 0.5f;
        int x = n, y = 7, z = 3;
        Cell last = null;
        for (int i = 0; i < n; i++) {
            Cell cell = new Cell(sum + c, last);
            sum = sum * 0.5 + cell.value * 0.25 + d;
            product = product * 0.75 + new Cell(c, cell).next.value * new Cell(sum, null).value;
            x ^= i * y;
            y += z;
            l = l * 31 + x / (new Cell(d, last).value > 0 ? 3 : 2);
            f = f * 0.5f + (int) new Cell(i, null).value;
            if (product > 1e20) product = new Cell(i, null).value;
            last = i % 100 == 0 ? null : cell;
        }
        return sum + " " + product + " " + f + " " + x + " " + y + " " + l + " " + last.value;
    }

    // ---- No memory
    static Cell full(double a, double b) { return new Cell(a * b + new Large(a).value / b, new Large(a - b)); }

    static int refused(double a, int n) {
        int times = 0;
        for (int i = 0; i < n; i++) {
            double sum = a + i;
            int step = i;
            try {
                step += 10;
                sum = sum * 2 + new Large(sum - a).value;
                step += 100;
            } catch (OutOfMemoryError e) {
                if (step == i + 10 && sum == a + i) times++;
            }
            try {
                full(a * i, a);
            } catch (OutOfMemoryError e) {
                times++;
            }
        }
        return times;
    }

    static class Full implements Runnable {
        int refused;

        public void run() {
            refused(0.5, 5);
            for (int size = 30000000; size > 0; size /= 100) {
                try {
                    for (Object[] last = null;;) last = new Object[size];
                } catch (OutOfMemoryError e) {
                }
            }
            refused(0.5, 2000);  // what is set aside for the errors themselves
            refused = refused(0.5, 50);
        }
    }

    /** Has a piece of the heap of its own, from which it can tell what happened. */
    static class Witness implements Runnable {
        public void run() {
            System.out.println("begins");
            Full full = new Full();
            Thread thread = new Thread(full);
            thread.start();
            try {
                thread.join();
            } catch (InterruptedException e) {
            }
            System.out.println(full.refused);
        }
    }

    public static void main(String[] args) {
        System.out.println(chain(3000, 0.3, 0.7, 5));
        System.out.println(chain(9050, 1.25, -3, -1));
        new Thread(new Witness()).start();
    }
}
