// run:
// run: VORL_COMPILEOPT=NTRIVINLINING
// Methods that are a constant, a field access or nothing: their calls do what a call would do.

class Accessors {
    int i; long l; float f; double d; Object o; byte b; char c; boolean z; short s;
    static int si = 7; static long sl = 1L << 40; static float sf = 1.5f; static double sd = 2.5; static Object so = "so";
    static final int CONSTANT = Integer.parseInt("12");

    final int getI() { return i; }
    final long getL() { return l; }
    final float getF() { return f; }
    final double getD() { return d; }
    final Object getO() { return o; }
    final byte getB() { return b; }
    final char getC() { return c; }
    final boolean getZ() { return z; }
    final short getS() { return s; }
    final int getIgnoring(long a, double b, int c) { return i; }
    final double getDIgnoring(double a, int b) { return d; }

    final void setI(int x) { i = x; }
    final void setL(long x) { l = x; }
    final void setF(float x) { f = x; }
    final void setD(double x) { d = x; }
    final void setB(byte x) { b = x; }
    final void setC(char x) { c = x; }
    final void setS(short x) { s = x; }
    final void setIIgnoring(int x, double y, long z) { i = x; }
    final void setDIgnoring(double x, double y, long z) { d = x; }
    final void raise() { z = true; }
    final void clearO() { o = null; }

    final long i2l() { return i; }
    final float i2f() { return i; }
    final double i2d() { return i; }
    final int l2i() { return (int) l; }
    final float l2f() { return l; }
    final double l2d() { return l; }
    final int f2i() { return (int) f; }
    final long f2l() { return (long) f; }
    final double f2d() { return f; }
    final int d2i() { return (int) d; }
    final long d2l() { return (long) d; }
    final float d2f() { return (float) d; }

    static int getSI() { return si; }
    static long getSL() { return sl; }
    static float getSF() { return sf; }
    static double getSD() { return sd; }
    static Object getSO() { return so; }
    static int constant() { return CONSTANT; }
    static void setSI(int x) { si = x; }
    static void setSL(long x) { sl = x; }
    static void setSF(float x) { sf = x; }
    static void setSD(double x) { sd = x; }
    static void setSO(Object x) { so = x; }
    static void oneSI() { si = 1; }
    static void clearSO() { so = null; }
    static int of(Accessors a) { return a.i; }

    final void nothing() {}
    final int one() { return 1; }
    final Object none() { return null; }
    final Accessors self() { return this; }
    final Object first(Object x) { return x; }
    static Object second(int a, Object b) { return b; }
    static Object secondOfTwo(double a, Object b) { return b; }
    final int large() { return 123456789; }
    final float third() { return 1f / 3; }
    final String text() { return "text"; }
    final synchronized int locked() { return i; }
    private int hidden() { return i + 0; }
    private int veryHidden() { return i; }
    int useHidden() { return hidden() + veryHidden(); }
}

class Top { int x = 1; int get() { return x; } }
class Middle extends Top { int y = 2; int get() { return y; } }
class Lower extends Middle { }
class Lowest extends Lower { int z = 4; int get() { return z; } int up() { return super.get(); } }

class Loud {
    static int value = 5;
    static { System.out.println("Loud begins"); }
    static int get() { return value; }
    static void nothing() {}
    static int one() { return 1; }
}
class Loud2 { static { System.out.println("Loud2 begins"); } static void nothing() {} }
class Loud3 { static { System.out.println("Loud3 begins"); } static int one() { return 1; } }
class Loud4 { static int x = 3; static { System.out.println("Loud4 begins"); } }
class Quiet { static int get() { return Loud4.x; } }

/** The same with monitors. */
class Locked {
    int i;
    static int si = 3;

    final synchronized int get() { return i; }
    final synchronized void set(int x) { i = x; }
    final synchronized void nothing() { }
    static synchronized int getStatic() { return si; }
    static synchronized void nothingStatic() { }
}

public class Trivial {
    static int steps;

    static int sum(Accessors a, int n) {
        int s = 0;
        for (int k = 0; k < n; k++) {
            a.setI(a.getI() + k);
            a.setL(a.getL() * 3 + k);
            a.setF(a.getF() / 2 + k);
            a.setD(a.getD() / 2 - k);
            a.setB((byte) (a.getB() + 77));
            a.setC((char) (a.getC() + 7777));
            a.setS((short) (a.getS() + 7777));
            a.setIIgnoring(a.getIgnoring(k, 1.0 / k, steps++), a.getDIgnoring(k, steps++), 5L);
            a.setDIgnoring(a.getDIgnoring(2.0, 1) + a.getD(), 1.0, 2L);
            s += a.getI() ^ (int) a.getL() ^ (int) a.getF() ^ (int) a.getD() ^ a.getB() ^ a.getC() ^ a.getS();
            s = s * 31 + steps;
        }
        return s;
    }

    static String conversions(Accessors a) {
        return a.i2l() + " " + a.i2f() + " " + a.i2d() + " " + a.l2i() + " " + a.l2f() + " " + a.l2d() + " "
            + a.f2i() + " " + a.f2l() + " " + a.f2d() + " " + a.d2i() + " " + a.d2l() + " " + a.d2f();
    }

    static double onStack(Accessors a, double x, float y) {
        return x * (y + a.getF()) + (x - a.d2i()) * (a.getD() - a.f2d() * (x + a.i2d()));
    }

    static String statics() {
        Accessors.setSI(Accessors.getSI() + 1);
        Accessors.setSL(Accessors.getSL() + 1);
        Accessors.setSF(Accessors.getSF() + 1);
        Accessors.setSD(Accessors.getSD() + 1);
        String s = Accessors.getSI() + " " + Accessors.getSL() + " " + Accessors.getSF() + " " + Accessors.getSD() + " "
            + Accessors.getSO() + " " + Accessors.constant();
        Accessors.setSO("other");
        s += " " + Accessors.getSO();
        Accessors.oneSI();
        Accessors.clearSO();
        return s + " " + Accessors.getSI() + " " + Accessors.getSO();
    }

    static String constants(Accessors a) {
        a.nothing();
        a.raise();
        a.clearO();
        return a.one() + " " + a.none() + " " + (a.self() == a) + " " + a.first("f") + " " + Accessors.second(3, "s")
            + " " + Accessors.secondOfTwo(3, "no") + " " + a.large() + " " + a.third() + " " + a.text() + " " + a.getZ()
            + " " + a.getO() + " " + a.locked() + " " + a.useHidden();
    }

    // Each raises, and nothing behind the call happens.
    static int nulls(Accessors a, int which) {
        int s = 0;
        try {
            s = 1;
            switch (which) {
                case 0: a.nothing(); break;
                case 1: a.one(); break;
                case 2: a.getI(); break;
                case 3: a.setI(steps += 100); break;
                case 4: a.self(); break;
                case 5: s = a.large(); break;
                case 6: a.raise(); break;
                case 7: Accessors.of(a); break;
                case 8: a.d2i(); break;
                case 9: a.first(null); break;
                case 10: s = (int) a.getL(); break;
                case 11: a.text(); break;
                case 12: a.clearO(); break;
            }
            s = 2;
        } catch (NullPointerException e) {
            return s;
        }
        return 3;
    }

    static void loop(int n) {
        for (; n > 0; n--) Loud2.nothing();
    }

    static void initialise(int step) {
        System.out.println("step " + step);
        if (step == 1) System.out.println(Loud.get());
        if (step == 2) loop(3);
        if (step == 3) System.out.println(Loud3.one());
        if (step == 4) System.out.println(Quiet.get());
    }

    static int locked(Locked l, int x) {
        steps++;
        l.nothing();
        steps++;
        Locked.nothingStatic();
        l.set(x + Locked.getStatic());
        return l.get();
    }

    /** Another thread finds the monitors free. */
    static void locked() throws InterruptedException {
        final Locked l = new Locked();
        System.out.println(locked(l, 4));
        Thread other = new Thread() { public void run() { System.out.println(locked(l, 5)); } };
        other.start();
        other.join();
        steps = 0;
        try {
            locked(null, 1);
        } catch (NullPointerException e) {
            System.out.println("null at step " + steps);
        }
    }

    // ---- Calls that only pass on: the constant must not be read as an instruction, for which -2 stands, too.

    private int passed;
    int add(int n) {
        for (int i = 0; i < 3; i++) passed += n;
        return passed;
    }
    static int addLess(Trivial t) { return t.add(-2); }
    private void passOn(Trivial t) { addLess(t); }
    int passed() {
        passOn(this);
        return passed;
    }

    public static void main(String[] args) throws InterruptedException {
        Accessors a = new Accessors();
        System.out.println(sum(a, 1000));
        System.out.println(conversions(a));
        a.setD(1e10);
        a.setF(Float.NaN);
        System.out.println(conversions(a));
        a.setF(2.25f);
        System.out.println(onStack(a, 1.5, 0.5f));
        System.out.println(statics());
        System.out.println(constants(a));
        String s = "";
        for (int i = 0; i < 13; i++) s += " " + nulls(null, i) + nulls(a, i);
        System.out.println(s + " " + steps);
        Lowest lowest = new Lowest();
        System.out.println(lowest.up() + " " + lowest.get());
        for (int i = 0; i < 5; i++) initialise(i);
        locked();
        System.out.println(new Trivial().passed());
    }
}
