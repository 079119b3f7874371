/** Who leaves a lock and takes it again at once lets others in, too. */
public class Turns extends Thread {
    private static final int LONGEST = 10000;  // milliseconds
    private static final int TURNS = 10;

    private static final int[] cells = new int[4];
    private static boolean ends;
    private static volatile boolean alone;
    private static volatile int rounds;
    private static long latest;
    private static double x = 1;

    private static boolean works() {
        rounds++;
        for (int i = 0; i < 5000; i++) x = x * 1.0000001 + 1 / x;
        alone = System.currentTimeMillis() > latest;
        return !alone && !ends;
    }

    private static synchronized boolean underClass() { return works(); }

    private synchronized boolean underObject() { return works(); }

    private static boolean underArray() {
        synchronized (cells) { return works(); }
    }

    private final int kind;

    private Turns(int kind) { this.kind = kind; }

    public void run() {
        if (kind == 0) while (underClass()) continue;
        if (kind == 1) while (underObject()) continue;
        if (kind == 2) while (underArray()) continue;
    }

    public static void main(String[] args) throws InterruptedException {
        for (int kind = 0; kind < 3; kind++) {
            Turns owner = new Turns(kind);
            ends = alone = false;
            latest = System.currentTimeMillis() + LONGEST;
            owner.start();
            sleep(20);
            for (int turn = 1; turn <= TURNS; turn++) {
                int before = rounds;
                while (rounds == before && !alone) yield();  // the owner has it again
                synchronized (kind == 0 ? Turns.class : kind == 1 ? owner : (Object) cells) {
                    ends = turn == TURNS;
                }
            }
            owner.join();
            Check.that("let in " + kind, !alone);
        }
        Check.done();
    }
}
