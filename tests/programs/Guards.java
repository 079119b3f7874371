// run: QEMU_SINGLESTEP=1 QEMU_ONE_INSN_PER_TB=1
//
// Loops over calls that have one target until, in their middle, a class is loaded that overrides it.
//
// `bound` is always 0 and leads to the call. The unit test of the class hierarchy compiles the methods whose names begin
// with "bound" as if nobody would override the callee, and runs many copies of the classes that end in 000.

class Guarded000 {
    int kind = 1;
    int m() { return 1; }
}

class Overrides000 extends Guarded000 {
    Overrides000() { kind = 2; }
    int m() { return kind + Guards.zero; }
}

class Loops000 extends Guards {
    volatile Guarded000 object = new Guarded000();

    void override() throws Exception {
        object = (Guarded000) Class.forName("Overrides000").newInstance();
    }

    int loop() { return boundLoop(this, 0); }

    // How often the call gave another answer than the object's own.
    static int boundLoop(Loops000 loops, int bound) {
        int wrong = 0, seen = 0, a = 1, b = 2, c = 3;
        double d = 0.5;
        for (int i = 0; seen < 300; i++) {
            Guarded000 g = loops.object;
            int result;
            if (bound != 0) result = 1;
            else result = g.m();
            if (result != g.kind) wrong++;
            if (g.kind == 2) seen++;
            a += i; b ^= a; c -= b; d += 1;
        }
        return d < 300 || a + (b ^ c) == zero ? wrong + 1000 : wrong;
    }
}

public abstract class Guards implements Runnable {
    static int zero;
    int wrong, ready;

    abstract void override() throws Exception;
    abstract int loop();

    public void run() {
        synchronized (this) {
            ready++;
            notifyAll();
        }
        int n = loop();
        synchronized (this) {
            wrong += n;
        }
    }

    /** Two threads are in the loop when the class is loaded. */
    static int race(String name) throws Exception {
        Guards loops = (Guards) Class.forName(name).newInstance();
        Thread a = new Thread(loops), b = new Thread(loops);
        a.start();
        b.start();
        synchronized (loops) {
            while (loops.ready < 2) loops.wait();
        }
        Thread.sleep(1);
        loops.override();
        a.join();
        b.join();
        return loops.wrong;
    }

    /** The answers that were wrong in all the races. */
    static int races(int n) throws Exception {
        int wrong = 0;
        for (int i = 0; i < n; i++) {
            String number = "00" + i;
            wrong += race("Loops" + number.substring(number.length() - 3));
        }
        return wrong;
    }

    public static void main(String[] args) throws Exception {
        System.out.println(races(1));
    }
}
