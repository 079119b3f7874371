// run:
// run: VORL_COMPILEOPT=NCHA
// run: VORL_COMPILEOPT=NINLINING
// run: MORAV_RESOLVE=late

/** Type tests before and after a class is extended, of arrays and null, where the object is read right behind them. */
public class Casts {
    interface Named {
        String name();
    }

    static class Plain implements Named, Cloneable {
        int value = 7;

        public String name() { return "plain"; }
    }

    static class Extended extends Plain {
        Extended() { value = 8; }

        public String name() { return "extended"; }
    }

    static class Further extends Extended {
        public String name() { return "further"; }
    }

    static class Other {
        int value = 9;
    }

    static int kept;

    static int read(Object o) { return ((Plain) o).value; }

    static Object pass(Object o) { return (Plain) o; }

    static int test(Object o) { return (o instanceof Plain ? 1 : 0) + (o instanceof Named ? 2 : 0) + (o instanceof Cloneable ? 4 : 0); }

    static String name(Object o) { return ((Named) o).name(); }

    static Object copy(Object o) { return (Cloneable) o; }

    static int sum(Object o) { return ((int[]) o)[0] + ((int[]) o).length; }

    /** What happens between the cast and the access stays where it is. */
    static int keep(Object o, int n) {
        Plain plain = (Plain) o;
        kept = n;
        return plain.value;
    }

    /** The handler sees the local as it was when null was found. */
    static int handle(Object o, int n) {
        int local = n;
        try {
            Plain plain = (Plain) o;
            local += 5;
            local += plain.value;
        } catch (NullPointerException e) {
            return -local;
        } catch (ClassCastException e) {
            return -1000 - local;
        }
        return local;
    }

    static String result(int kind, Object o) {
        try {
            switch (kind) {
                case 0: return "" + read(o);
                case 1: return "" + (pass(o) == o);
                case 2: return "" + test(o);
                case 3: return name(o);
                case 4: return "" + (copy(o) == o);
                case 5: return "" + sum(o);
                case 6: return "" + keep(o, 5);
                default: return "" + handle(o, 30);
            }
        } catch (RuntimeException e) {
            return e.toString();
        }
    }

    static void show(String what, Object o) {
        System.out.print(what + ":");
        for (int kind = 0; kind < 8; kind++) {
            kept = 0;
            for (int i = 0; i < 3; i++) {
                String first = result(kind, o), second = result(kind, o);
                if (!first.equals(second)) System.out.print(" changes");
                if (i == 2) System.out.print(" " + first);
            }
            System.out.print(kept == 0 ? "," : " kept,");
        }
        System.out.println();
    }

    static void showAll() {
        show("plain", new Plain());
        show("null", null);
        show("other", new Other());
        show("no ints", new int[0]);
        show("ints", new int[] {3, 4});
        show("bytes", new byte[1000]);
        show("plains", new Plain[] {new Plain()});
        show("rows", new int[2][3]);
    }

    public static void main(String[] args) {
        showAll();
        for (int i = 0; i < 2; i++) {
            show("extended", new Extended());
            show("further", new Further());
            showAll();
        }
    }
}
