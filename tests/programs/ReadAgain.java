// run:
// run: VORL_COMPILEOPT=NENTRYPAD
// run: VORL_COMPILEOPT=LOOPCOMMONING
// Memory that another thread changes all the time is read again and again: whatever is made of one reading must fit it.
// An index that was tested before it changed would write far outside of the array, and a reference might be no String.
public class ReadAgain extends Thread {
    static final int FAR = 1 << 28;
    static volatile boolean done;
    int at = 3, value = 3;
    int[] places = {3, 3};
    double real = 3;
    static double size;
    Object[] things = {"text"};

    public void run() {
        while (!done) {
            at = places[1] = FAR;
            real = value = 5;
            things[0] = this;
            at = places[1] = 3;
            real = value = 3;
            things[0] = "text";
        }
    }

    static void byField(ReadAgain o, int[] a) { a[o.at] = a[o.at] + 1; }
    static void byElement(ReadAgain o, int[] a) { a[o.places[1]] = a[o.places[1]] + 1; }
    static void behindBranch(ReadAgain o, int[] a) {
        if (a[o.at] >= 0) a[o.at] = 0;
    }
    static void inLoop(ReadAgain o, int[] a) {
        for (int i = 0; i < 3; i++) a[o.at] = i;
    }
    static boolean differs(ReadAgain o) {
        int first, second;
        int of = (first = o.value) * 7, again = (second = o.value) * 7;
        return of != first * 7 || again != second * 7;
    }
    static boolean mixes(ReadAgain o) {
        size = o.real * o.real;
        double value, square = (value = o.real) * value;
        return square != 9 && square != 25;
    }
    static boolean differs(ReadAgain o, int[] pair) {
        pair[0] = (pair[1] = o.value) * 7;
        int first = pair[0] - pair[1] * 7;
        pair[0] = (pair[1] = o.value) * 7;
        return first != 0 || pair[0] != pair[1] * 7;
    }
    static boolean compares(ReadAgain o) {
        int wrong = 0;
        for (int i = 0; i < o.places.length; i++) {
            double value = o.real;
            if ((o.real > 4 ? o.real : 0) > 20) wrong++;
            if ((value > 4 ? value : 0) != (value == 3 ? 0 : 5)) wrong++;
        }
        return wrong != 0;
    }
    static boolean readsInside(ReadAgain o) {
        int wrong = 0;
        for (int i = 0; i < o.places.length; i++) {
            int value = o.value;
            for (int k = 0; k < o.places.length; k++) {
                int again = o.value;
                if (again * 7 < 0 || value * 7 - value != (value == 3 ? 18 : 30)) wrong++;
            }
        }
        return wrong != 0;
    }

    static boolean copies(ReadAgain o, Object[] strings) {
        try {
            System.arraycopy(o.things, 0, strings, 0, 1);
        } catch (ArrayStoreException noString) {
        }
        return strings[0] == o;
    }

    static void access(int kind, ReadAgain o, int[] a) {
        try {
            switch (kind) {
                case 0: byField(o, a); break;
                case 1: byElement(o, a); break;
                case 2: behindBranch(o, a); break;
                default: inLoop(o, a);
            }
        } catch (ArrayIndexOutOfBoundsException outside) {
        }
    }

    public static void main(String[] args) throws InterruptedException {
        ReadAgain o = new ReadAgain();
        o.start();
        int[] a = new int[8], pair = new int[2];
        String[] strings = new String[1];
        int wrong = 0;
        for (long end = System.currentTimeMillis() + 500; System.currentTimeMillis() < end;)
            for (int i = 0; i < 4000; i++) {
                access(i & 3, o, a);
                if (differs(o) || mixes(o) || differs(o, pair) || compares(o) || readsInside(o)) wrong++;
                if (copies(o, strings)) wrong++;
            }
        done = true;
        o.join();
        for (int i = 0; i < a.length; i++)
            if (i != 3 && a[i] != 0) wrong++;
        System.out.println(wrong);
    }
}
