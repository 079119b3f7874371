import java.util.Hashtable;
import java.util.Random;
import java.util.Vector;

/**
 * Threads of mixed work while classes are being loaded: Stress FAMILIES THREADS.
 *
 * The classes come in families, Fresh00001 to the last, which nobody knows before they are loaded by name.
 * Each of eight shares of the work goes through all of them, one thread a share, or one after the other with
 * THREADS = 1. Both must print the same, a line for each family.
 */
public class Stress {
    static final int SHARES = 8;

    /** What a family of classes does in each share, and what is left when all shares are through. */
    interface Family {
        int work(int share, Stable stable) throws Exception;

        int result();
    }

    /** Lets the shares pass in turn, so that what they leave does not depend on who came first. */
    static class Gate {
        private int arrived, next, sum;

        synchronized void pass(int share, int value) throws InterruptedException {
            while (next != share) wait();
            sum = sum * 31 + value;
            next++;
            notifyAll();
        }

        /** Every other family is begun by all at once; into the rest they run as they come. */
        synchronized void meet() throws InterruptedException {
            arrived++;
            notifyAll();
            while (arrived < SHARES) wait();
        }

        synchronized int sum() { return next == SHARES ? sum : -1; }
    }

    /** Its methods look final until a family overrides them while others call them. */
    static class Stable {
        int factor = 3;

        int scale(int x) { return x * factor + 1; }

        int twice(int x) { return scale(scale(x)); }

        Stable other() { return this; }
    }

    static class Slot {
        private Object content;

        synchronized void put(Object o) throws InterruptedException {
            while (content != null) wait();
            content = o;
            notifyAll();
        }

        synchronized Object take() throws InterruptedException {
            while (content == null) wait();
            Object taken = content;
            content = null;
            notifyAll();
            return taken;
        }
    }

    private static Gate[] gates;
    private static Family[] families;
    private static boolean together;
    private static int differences;

    static Family family(int number) throws Exception {
        String name = "Fresh" + String.valueOf(100000 + number).substring(1);
        Family fresh = (Family) Class.forName(name).newInstance();
        synchronized (families) {
            if (families[number] == null) families[number] = fresh;
        }
        return fresh;
    }

    static synchronized void complain(String text) {
        differences++;
        System.out.println(text);
    }

    // ---- Work that needs no new classes

    static int numbers(int seed) {
        Random random = new Random(seed);
        long product = 1;
        double sum = 0;
        int[] cells = new int[64];
        for (int i = 0; i < 400; i++) {
            int r = random.nextInt();
            product = product * (r | 1) + (r >>> 7);
            sum += Math.sqrt(r & 0xFFFF) / (1 + (i & 7));
            cells[r & 63] += (int) (product >> 40) / (i + 1);
        }
        int fold = (int) product ^ (int) (product >>> 32) ^ (int) (sum * 16);
        for (int i = 0; i < cells.length; i++) fold = fold * 31 + cells[i];
        return fold;
    }

    static int texts(int seed) {
        StringBuffer text = new StringBuffer();
        Hashtable places = new Hashtable();
        Vector words = new Vector();
        for (int i = 0; i < 30; i++) {
            String word = Integer.toString(seed * (i + 1) % 1000, 16).toUpperCase();
            if (places.get(word) == null) places.put(word, new Integer(i));
            words.insertElementAt(word, words.size() / 2);
            text.append(word).append((char) ('a' + i % 26));
        }
        int fold = text.toString().hashCode();
        for (int i = 0; i < words.size(); i++) {
            fold = fold * 7 + ((Integer) places.get(words.elementAt(i))).intValue()
                + words.indexOf(words.elementAt(i));
        }
        return fold;
    }

    private static int depth(int limit) { return limit == 0 ? 0 : depth(limit - 1) + 1; }

    /** Goes to the end of the stack; how deep that is depends on who runs it. */
    private static int bottomless(int x) { return bottomless(x + 1) + 1; }

    static int faults(int seed) {
        int fold = depth(seed & 255);
        int[] cells = new int[8];
        Object[] texts = new String[4];
        for (int i = 0; i < 12; i++) {
            try {
                switch (i % 6) {
                    case 0:
                        fold += cells[seed & 15];
                        break;
                    case 1:
                        fold /= seed & 1;
                        break;
                    case 2:
                        texts[i & 3] = i < 6 ? (Object) "text" : new Integer(i);
                        break;
                    case 3:
                        fold += ((String) texts[(seed + i) & 3]).length();
                        break;
                    case 4:
                        fold += new int[(seed & 7) - 3].length;
                        break;
                    default:
                        fold += ((Integer) (Object) (i < 6 ? (Object) "x" : new Integer(5))).intValue();
                }
            } catch (ArrayIndexOutOfBoundsException e) {
                fold = fold * 31 + e.getMessage().hashCode();
            } catch (RuntimeException e) {
                fold = fold * 31 + e.getClass().getName().hashCode();
            } finally {
                fold++;
            }
        }
        if (seed % 64 == 5) {
            try {
                bottomless(0);
            } catch (StackOverflowError e) {
                fold ^= 0x5555;
            }
        }
        return fold;
    }

    /** Another thread takes what this one puts. */
    static int handOver(final int seed) throws InterruptedException {
        final Slot there = new Slot(), back = new Slot();
        Thread partner = new Thread() {
            public void run() {
                try {
                    for (int i = 0; i < 5; i++)
                        back.put(new Integer(((Integer) there.take()).intValue() * 3 + i));
                } catch (InterruptedException e) {
                    complain("interrupted");
                }
            }
        };
        partner.start();
        int fold = seed;
        for (int i = 0; i < 5; i++) {
            there.put(new Integer(fold));
            fold ^= ((Integer) back.take()).intValue();
        }
        partner.join();
        return fold;
    }

    // ---- The shares

    private static void share(int share) throws Exception {
        Stable stable = new Stable();
        for (int i = 1; i < gates.length; i++) {
            int seed = i * SHARES + share;
            if (together && i % 2 == 0) gates[i].meet();
            int value = family(i).work(share, stable);
            switch (seed % 5) {
                case 0:
                    value ^= numbers(seed);
                    break;
                case 1:
                    value ^= texts(seed);
                    break;
                case 2:
                    value ^= handOver(seed);
                    break;
                default:
                    value ^= faults(seed);
            }
            for (int k = 0; k < 20; k++) value = value * 5 + stable.other().twice(k);
            gates[i].pass(share, value);
        }
    }

    private static Thread start(final int share) {
        Thread thread = new Thread("share " + share) {
            public void run() {
                try {
                    share(share);
                } catch (Throwable e) {
                    e.printStackTrace();
                    complain("share " + share + ": " + e);
                    System.exit(1);
                }
            }
        };
        thread.start();
        return thread;
    }

    public static void main(String[] args) throws Exception {
        int count = Integer.parseInt(args[0]);
        together = Integer.parseInt(args[1]) > 1;
        families = new Family[count + 1];
        gates = new Gate[count + 1];
        for (int i = 0; i <= count; i++) gates[i] = new Gate();
        Thread[] threads = new Thread[SHARES];
        for (int i = 0; i < SHARES; i++) {
            threads[i] = start(i);
            if (!together) threads[i].join();
        }
        for (int i = 0; i < SHARES; i++) threads[i].join();
        for (int i = 1; i <= count; i++)
            System.out.println(i + " " + gates[i].sum() + " " + families[i].result());
        System.out.println(differences + " differences");
    }
}
