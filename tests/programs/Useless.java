// run: 1
// run: VORL_COMPILEOPT=QUD_DU 1

/** Operations without any use: what they raise and how often they run must still be right. */
public class Useless {
    private static int counter;

    static class Base {}
    static class Derived extends Base {}

    private static int countsOnly(int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) sum += i;  // nobody reads the sum
        int left = n;
        do { left--; } while (left > 0);
        int shifted = 1;
        while (shifted < n) shifted <<= 1;
        int down = 3 * n;
        while (down != 0) down -= 3;
        int last = 0;
        do { last++; } while (last < n);
        return shifted * 100 + last + down;
    }

    private static int feedsItself(int n, int[] values) {
        int a = 1, b = 2, kept = 0;
        for (int i = 0; i < n; i++) {
            int next = a + b;
            a = b * 3;
            b = next ^ i;
            kept += values[i];
        }
        return kept;
    }

    private static String storesElements(int which) {
        Base[] bases = new Base[2];
        bases[0] = new Derived();
        bases[1] = null;
        Object[] objects = which == 0 ? (Object[]) new String[1] : new Object[1];
        Object[] strings = new String[1];
        strings[0] = "fits";
        try {
            objects[0] = new Base();
            return "" + (bases[0] != null) + strings[0];
        } catch (ArrayStoreException e) {
            return "refused";
        }
    }

    private static Object storesFitting() {
        Base[] bases = new Base[2];
        bases[0] = new Derived();
        bases[1] = null;
        return bases[0];
    }

    /** The object is made where somebody else gets to see it. */
    private static Object storesLate(int n) {
        Derived late = new Derived();
        Object[] kept = null;
        if (n > 3) {
            kept = new Base[1];
            kept[0] = late;
        }
        return kept;
    }

    private static void storesWrong() {
        Object[] strings = new String[1];
        strings[0] = new Base();
        counter++;
    }

    private static int makesStrings(StringBuffer given, StringBuffer text) {
        StringBuffer own = new StringBuffer();
        new String(own);
        String unread = new String(own), read = new String(own.append(5));
        unread = new String(text);
        counter++;
        new String(given);
        return read.length();
    }

    private static void divides(int a, int b) {
        int unused = a / b;
        counter++;
    }

    private static void readsLength(int[] array) {
        int unused = array.length;
        counter++;
    }

    private static void readsElement(int[] array, int i) {
        int unused = array[i];
        counter++;
    }

    private static void allocates(int n) {
        int[] unused = new int[n];
        counter++;
    }

    private static void casts(Object o) {
        String unused = (String) o;
        counter++;
    }

    private static String raised(int which) {
        try {
            switch (which) {
            case 0: divides(1, 0); break;
            case 1: readsLength(null); break;
            case 2: readsElement(new int[2], 2); break;
            case 3: allocates(-1); break;
            case 4: casts(new Base()); break;
            case 5: storesWrong(); break;
            case 6: makesStrings(null, new StringBuffer()); break;
            default: divides(7, 2); readsLength(new int[1]); readsElement(new int[2], 1); allocates(3); casts("");
            }
            return "nothing";
        } catch (RuntimeException e) {
            return e.getClass().getName();
        }
    }

    public static void main(String[] arguments) {
        for (int n = 1; n < 40; n += 7) System.out.println(countsOnly(n) + " " + feedsItself(n, new int[40]));
        for (int i = 0; i < 2; i++) System.out.println(storesElements(i) + (storesFitting() != null));
        System.out.println((storesLate(3) != null) + " " + (storesLate(4) != null));
        System.out.println(makesStrings(new StringBuffer(), new StringBuffer()));
        for (int i = 0; i < 8; i++) System.out.println(raised(i) + " " + counter);
    }
}
