// A family of classes for Stress: copies of it differ in their number. Their first uses are raced for by all
// threads.

interface Face00000 {
    int LIMIT = Integer.parseInt("00000") % 50 + 10;

    int face(int x);

    long wide(long x);
}

class Fault00000 extends Exception {
    final int code;

    Fault00000(int code) {
        super("fault " + code);
        this.code = code;
    }
}

class Base00000 extends Stress.Stable implements Face00000 {
    static final int NUMBER = Integer.parseInt("00000");
    static long total;
    static double share = 0.5;
    static String text = "family";
    static int[] cells = {1, 2, 3, 4, 5, 6, 7, 8};

    int small = 5, added = 1;
    long large = 1L << 40;
    float real = 1.5f;
    Object link;

    static synchronized void count(int n) { total += n; }

    static int mixed(int a, long b, double c) { return a * 3 + (int) (b >> 8) + (int) (c * 8); }

    public int face(int x) { return x + NUMBER; }

    public long wide(long x) { return x * large + small; }

    synchronized int guarded(int n) throws Fault00000 {
        small++;
        try {
            if (n == 0) throw new Fault00000(NUMBER);
            return n > 4 ? n : guarded(n - 1) + 1;
        } finally {
            small--;
        }
    }

    private int own(int x) { return x ^ small; }

    int callOwn(int x) { return own(x) + own(x + 1); }

    int add(int x) { return x + 1; }
}

class Sub00000 extends Base00000 {
    static int made;

    Sub00000() {
        link = this;
        synchronized (cells) { made++; }
    }

    int scale(int x) { return super.scale(x) ^ NUMBER; }

    public int face(int x) { return super.face(x) * 2; }
}

/** Is loaded while others call what it overrides. */
class Late00000 extends Base00000 {
    Late00000() { added = 2; }

    int add(int x) { return x + 2; }
}

/** Has more than one interface, and one that Base has too. */
class Other00000 implements Cloneable, Face00000 {
    public int face(int x) { return x - 1; }

    public long wide(long x) { return -x; }

    protected Object clone() throws CloneNotSupportedException { return super.clone(); }
}

class Fresh00000 implements Stress.Family {
    private static Base00000 newest = new Base00000();
    private static boolean arrives;

    private static synchronized boolean isFirst() {
        boolean first = !arrives;
        arrives = true;
        return first;
    }

    /** The first share brings an object of a new class. Whoever finds it must reach its own method. */
    private static int meetNewest() throws Exception {
        int wrong = 0, calls = 0;
        for (int i = 0; calls < 100; i++) {
            if (i == 1000 && isFirst()) newest = (Base00000) Class.forName("Late00000").newInstance();
            Base00000 met = newest;
            if (met.add(i) != i + met.added) wrong++;
            if (met.added == 2) calls++;
        }
        return wrong;
    }

    private static int faces(Face00000 face, int x) {
        int fold = 0;
        for (int i = 0; i < Face00000.LIMIT; i++)
            fold = fold * 3 + face.face(x + i) + (int) (face.wide(i) >> 3);
        return fold;
    }

    private static int fields(Base00000 base, int x) {
        base.small += x;
        base.large -= base.small;
        base.real *= 2;
        double sum = Base00000.share + base.real * (Base00000.share + x);
        base.small -= x;
        return (int) (base.large >> 3) + (int) (sum * 4) + base.small + Base00000.text.length();
    }

    private static int types(Object o) {
        int fold = o instanceof Face00000 ? 1 : 0;
        if (o instanceof Sub00000) fold += 2 + ((Sub00000) o).callOwn(3);
        try {
            fold += ((Base00000) o).small;
        } catch (ClassCastException e) {
            fold += 100;
        }
        Face00000[][] table = new Face00000[2][3];
        try {
            ((Object[]) table[1])[2] = o;
        } catch (ArrayStoreException e) {
            fold += 1000;
        }
        return fold + (table[1][2] == o ? 5 : 7) + new Sub00000[3].length;
    }

    private static int faults(Base00000 base, int n) {
        int fold = 0;
        for (int i = 0; i < 8; i++) {
            try {
                fold = fold * 7 + base.guarded(i);
            } catch (Fault00000 e) {
                fold = fold * 11 + e.code + e.getMessage().length();
            }
        }
        try {
            return fold + n / (base.small - 5);
        } catch (ArithmeticException e) {
            return fold - 1;
        } finally {
            Base00000.count(n);
        }
    }

    public int work(int share, Stress.Stable stable) throws Exception {
        Base00000 base = share % 2 == 0 ? new Base00000() : new Sub00000();
        Other00000 other = (Other00000) new Other00000().clone();
        int fold = faces(base, share) * 31 + faces(other, share);
        fold = fold * 31 + fields(base, share);
        fold = fold * 31 + types(base) + types(other) * 3 + types("text") * 5 + types(new Sub00000()) * 7;
        fold = fold * 31 + faults(base, share + 1);
        fold = fold * 31 + Base00000.mixed(share, base.large, base.real) + meetNewest();
        for (int i = 0; i < 8; i++) fold = fold * 3 + base.twice(i) + stable.twice(i) + Base00000.cells[i];
        return fold;
    }

    public int result() {
        synchronized (Base00000.cells) { return (int) Base00000.total * 1000 + Sub00000.made; }
    }
}
