// run:
// run: DISABLE_PRIVATIZE=1
// run: DISABLE_PRIVATIZE=0 DISABLE_NULLCHECK=1 DISABLE_ARRAYCHECK=1 DISABLE_TYPEFLOW=1 DISABLE_CLASSFLOW=1
// Fields that a loop reads and writes: every write is seen at once, by other names, handlers and threads.
public class Fields implements Runnable {
    int count;
    long sum;
    Fields next;
    int[] a = new int[5];
    static Fields shared = new Fields();
    static long total;
    int ticks;

    // Corners asks for the rank of the last two.
    interface Old { int rank = 1; }
    interface New extends Old { int rank = 2; }
    static class Own implements New { static int rank = 30; }
    static class Heir extends Own { }
    static class Faced implements New { }

    static int throwsHalfWay(Fields f, int n) {
        try {
            for (int i = 0; i < n; i++) {
                f.sum += i;
                f.next = new Fields();
                f.next.count = i;
                total += f.sum;
                f.a[i] = i;
            }
        } catch (ArrayIndexOutOfBoundsException e) {
            return (int) (1000 * f.sum + 10 * total + f.next.count);
        }
        return -1;
    }

    static long twoNames(Fields f, Fields g, int n) {
        long s = 0;
        for (int i = 0; i < n; i++) {
            f.sum += i;
            g.sum ^= 5;
            s = 3 * s + f.sum;
            f.a = g.a;
            g.a = new int[i + 1];
            s += f.a.length;
        }
        return s;
    }

    void step() { sum *= 3; next = next.next; }

    static long withCalls(Fields f, int n) {
        long s = 0;
        for (int i = 0; i < n; i++) {
            s += f.sum;
            f.step();
            s = 3 * s + f.sum + (f.next == f ? 1 : 0);
        }
        return s;
    }

    static long otherObject(Fields f, int n) {
        long s = 0;
        for (int i = 0; i < n; i++) {
            s = 7 * s + f.sum;
            f.sum = s;
            if (i % 3 == 1) f = f.next;
        }
        return s;
    }

    // Does nothing when the loop runs no round.
    static long perhapsNull(Fields f, int n) {
        long s = 1;
        for (int i = 0; i < n; i++) s += f.sum++;
        return s;
    }

    // The last sum is stored before somebody asks whether it is 0.
    static int roundsTo0(int n, int step) {
        shared.count = 4;
        for (int i = 0; i < 5; i++) {
            n -= step;
            shared.count = n;
            if (n == 0) return i;
        }
        return -1;
    }

    // ---- Two threads talk through plain fields, each in a loop that calls nothing
    Fields answer;
    long question;

    public void run() {
        for (long expected = 1; expected <= 3; expected++) {
            while (shared.question < expected) shared.ticks++;
            shared.answer = new Fields();
        }
    }

    static int talk() throws Exception {
        Thread other = new Thread(shared);
        other.start();
        int answers = 0;
        for (int i = 1; i <= 3; i++) {
            shared.answer = null;
            shared.question = i;
            while (shared.answer == null) shared.ticks++;
            answers++;
        }
        other.join();
        return answers;
    }

    // Written in a loop that goes on until somebody has seen it.
    static class Watcher extends Thread {
        Fields f;
        boolean seen;
        Watcher(Fields f) { this.f = f; }
        public void run() {
            while (f.sum < 1000) f.ticks++;
            seen = true;
        }
    }
    static boolean watched() throws Exception {
        Fields f = new Fields();
        Watcher w = new Watcher(f);
        w.start();
        while (!w.seen) f.sum++;
        w.join();
        return f.sum >= 1000;
    }

    public static void main(String[] args) throws Exception {
        Fields f = new Fields(), g = new Fields();
        f.next = g;
        g.next = f;
        System.out.println(throwsHalfWay(new Fields(), 9) + " " + throwsHalfWay(new Fields(), 3));
        System.out.println(twoNames(f, g, 7) + " " + twoNames(f, f, 7));
        System.out.println(withCalls(f, 9));
        System.out.println(otherObject(f, 20) + " " + f.sum + " " + g.sum);
        System.out.println(perhapsNull(f, 5) + " " + perhapsNull(null, 0));
        try {
            System.out.println(perhapsNull(null, 1));
        } catch (NullPointerException e) {
            System.out.println("null");
        }
        System.out.println(roundsTo0(6, 2) + " " + roundsTo0(6, 4));
        System.out.println(talk() + " " + watched());
    }
}
