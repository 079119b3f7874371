import java.util.Vector;

/** The heap grows with the program, and ends with an error that can be caught. */
public class HeapSteps {
    /** Every element is 0 at first; what is written into one array shows in no other. */
    private static int[] fill(int length, int value) {
        int[] array = new int[length];
        for (int i = 0; i < length; i += 1000) {
            if (array[i] != 0) System.out.println("not cleared at " + i);
            array[i] = value;
        }
        array[length - 1] = value;
        return array;
    }

    private static void check(int[][] arrays) {
        for (int i = 0; i < arrays.length; i++)
            for (int k = 0; k < arrays[i].length; k += 1000)
                if (arrays[i][k] != i + 1)
                    System.out.println("array " + i + " holds " + arrays[i][k] + " at " + k);
    }

    static class Waiting extends Thread {
        public void run() {
            synchronized (Waiting.class) {}
        }
    }

    /** The first one without room for its stack can start once the others have ended. */
    private static void start(Thread[] threads) throws InterruptedException {
        int n = 0;
        synchronized (Waiting.class) {
            try {
                for (;; n++) threads[n].start();
            } catch (OutOfMemoryError e) {
                System.out.println(e);
            }
        }
        for (int i = 0; i < n; i++) threads[i].join();
        threads[n].start();
        threads[n].join();
    }

    public static void main(String[] args) throws InterruptedException {
        Thread[] threads = new Thread[4000];
        for (int i = 0; i < threads.length; i++) threads[i] = new Waiting();

        int[][] arrays = new int[12][];
        for (int i = 0; i < arrays.length; i++) arrays[i] = fill(i % 3 == 2 ? 5000000 : 700000 + i, i + 1);
        check(arrays);

        StringBuffer buffer = new StringBuffer(600010);
        buffer.setLength(600000);
        String text = buffer.toString();

        Vector large = new Vector();
        try {
            for (;;) large.addElement(new int[30000000]);
        } catch (OutOfMemoryError e) {
            System.out.println("no large one: " + (large.size() > 0));
        }
        try {
            large.addElement(new int[Integer.MAX_VALUE][]);
        } catch (OutOfMemoryError e) {
            System.out.println(e);
        }
        try {
            for (;;) large.addElement(new int[250000]);
        } catch (OutOfMemoryError e) {
            System.out.println("no smaller one");
        }
        start(threads);
        try {
            buffer.setLength(599999);  // has to leave its array to `text`
        } catch (OutOfMemoryError e) {
            buffer.append('x');
        }
        System.out.println(text.length() + " " + (int) text.charAt(599999));
        check(arrays);
        System.out.println(new String("small ones still fit"));
        for (int i = 0; i < 5; i++) {
            Object[] chain = null;
            try {
                for (;;) {
                    Object[] next = new Object[500];
                    next[0] = chain;
                    chain = next;
                }
            } catch (OutOfMemoryError e) {
                chain = new Object[500];
                System.out.println("who handles it has room, too: " + i);
            }
        }
    }
}
