// run:
// run: VORL_COMPILEOPT=NQCOPYPROPA
// run: VORL_COMPILEOPT=NQDEADSTORE
// run: DISABLE_COPYPROPA_FINAL=1 DISABLE_PROPAGATE_BETWEEN_BB=1 DISABLE_CALC_CONST=1
/** Constants and copies that travel through locals, and values that nobody reads. */
public class Folding {
    static int zero = 0; static Object o = "text"; static int[] none;
    static class Late { static int runs; static int v = note(); static int note() { System.out.println("initialised"); return ++runs; } }
    static int divide() { int x = 7, z = 0; return x / z; }
    static int rem() { int x = 7, z = 0; return x % z; }
    static int min() { int x = 0x80000000, m = -1; return x / m + x % m; }
    static int shift() { int one = 1, n = 33; return one << n | -8 >> n | -8 >>> (n + 30); }
    static long lshift() { long one = 1; int n = 65; return one << n ^ (-one >> n) ^ (-one >>> n + 60); }
    static int nan() { double d = 0.0 / zero; double n = 0.0; n = n / n; return (int) d + (int) n; }
    static double inf() { double one = 1, z = -0.0; return one / z; }
    static float finf() { float one = 1, z = -0.0f; return one / z; }
    static int big() { double d = 3.0e10; float f = -3e10f; return (int) d ^ (int) f; }
    static long lbig() { double d = 3.0e30; return (long) d + 1; }
    static double quarter(double x) { double f = 4.0; return x / f + x * 0.25 - x / -1.0; }
    static float third() { float a = 1, b = 3; return a / b; }
    static double mixed() { int i = 3; long l = 5; float f = 2.5f; return i * l + f * i - (double) l / i; }
    static int bytes() { int x = 511; return (byte) x + (char) -x + (short) (x << 8); }
    static boolean cmp() { int a = 5, b = 6; long l = 7, m = 7; return a < b && l == m && !(a > b) && (a & b) != 5; }
    static int branch(int n) { int k = 3; int s = 0; while (n-- > 0) { if (k == 3) s += n; else s -= n * k; if (k > 5) k = s; } return s + k; }
    static int over(int n) { int k = 3; for (int i = 0; i < n; i++) { if (i == 5) k = 4; n -= k & 1; } return k; }
    static void unused(int n, Object x, int[] a) {
        int z = zero, t = 9;
        try { int q = t / z; System.out.println("no"); } catch (ArithmeticException e) { System.out.println("div"); }
        try { long q = (long) t % z; System.out.println("no"); } catch (ArithmeticException e) { System.out.println("rem"); }
        try { int q = a[n]; System.out.println("no"); } catch (RuntimeException e) { System.out.println(e); }
        try { int q = none[n]; System.out.println("no"); } catch (RuntimeException e) { System.out.println(e); }
        try { int q = none.length; System.out.println("no"); } catch (RuntimeException e) { System.out.println(e); }
        try { Integer q = (Integer) x; System.out.println("no"); } catch (ClassCastException e) { System.out.println("cast"); }
        try { int[] q = new int[-n]; System.out.println("no"); } catch (RuntimeException e) { System.out.println(e); }
        try { String s = null; int q = "abc".indexOf(s); System.out.println("no"); } catch (RuntimeException e) { System.out.println(e); }
        try { String s = null; int q = s.indexOf(3); System.out.println("no"); } catch (RuntimeException e) { System.out.println(e); }
        int q = Late.v;
    }
    int field, other;
    static int effects(Folding c, Folding d) {
        int n = 0;
        try { d.other = 1; int u = c.field; d.other = 2; u = c.other; } catch (NullPointerException e) { n = d.other; }
        return n;
    }
    static int handler(int b) { int s = 0; try { s = 1; s = 10 / b; s = 2; s = s / b; } catch (ArithmeticException e) { return s; } return s + 100; }
    static int handler2(int[] a, int i) { int s = 3, t = s; try { t = 4; s = a[i]; t = 5; s = a[i + 1]; t = 6; } catch (RuntimeException e) { return s * 10 + t; } return -1; }
    static int fresh(int i) { int[] a = new int[10]; a[3] = 4; a[9] = i; int n = a.length; return a[3] + a[i] + n; }
    static int outside() { int[] a = new int[10]; int n = 10; try { a[n] = 1; } catch (ArrayIndexOutOfBoundsException e) { return 1; } return 0; }
    static long longs(long x) { long a = x, b = a; a = a + 1; long c = b; b = a; return c * 1000 + b * 100 + a; }
    static int swap(int x, int y) { int t = x; x = y; y = t; t = x; x = y; return x * 100 + y * 10 + t; }
    static int loop(int n) { int a = 1, b = 2; while (n-- > 0) { int t = a; a = b; b = t; } return a * 10 + b; }
    static long sub(int n) { long r = 0; int k = 7; for (int i = 0; i < n; i++) { try { r += k; if (i == 3) continue; k++; } finally { r = r * 3 + k; } } return r; }
    static int sw() { int k = 2; switch (k) { case 1: return 1; case 2: return 22; default: return 3; } }
    static int ways() {
        int low = 3, high = 5, out = 6, least = 0x80000000, none = 8, n = 0;
        switch (low) { case 3: n += 1; break; case 4: n += 2; break; case 5: n += 3; break; default: n += 4; }
        switch (high) { case 3: n += 10; break; case 4: n += 20; break; case 5: n += 30; break; default: n += 40; }
        switch (out) { case 3: n += 100; break; case 4: n += 200; break; case 5: n += 300; break; default: n += 400; }
        switch (least) { case 0x80000000: n += 1000; break; case 7: n += 2000; break; case 0x7FFFFFFF: n += 3000; break; default: n += 4000; }
        switch (none) { case 0x80000000: n += 10000; break; case 7: n += 20000; break; case 0x7FFFFFFF: n += 30000; }
        return n;
    }
    static String text(Object x) { Object n = null; return "" + (n == null) + (x == null ? "a" : "b") + (x != n); }
    static void show(double d) { System.out.println(Double.doubleToLongBits(d)); }
    static void show(float f) { System.out.println(Float.floatToIntBits(f)); }
    static void computed() {  // none of these results stands in the class file
        double a = 0.1, b = 0.2, c = 3, h = 1e300, t = 5e-324, z = -0.0; float f = 0.1f, g = 0.7f, m = 16777217, e = 1e-40f; int i = 123456789; long l = 9007199254740993L;
        show(a + b); show(a - b); show(a * b); show(c / b); show(c % b); show(-a); show(h * h); show(t / c); show(z * c); show(b - b); show(z + z);
        show(f + g); show(f - g); show(f * g); show(g / f); show(g % f); show(-f); show(m + f); show(e * g); show(f * e);
        show((float) a); show((double) f); show((float) i); show((double) i / 7); show((float) l); show((double) l); show((float) h); show((float) t);
        show(Math.sqrt(b)); show(Math.abs(-a)); show(Math.floor(-b)); show(Math.ceil(-b)); show(Math.max(a, b)); show(Math.min(z, 0.0));
        show(Math.sin(a)); show(Math.cos(c)); show(Math.tan(-b)); show(Math.exp(c)); show(Math.log(b)); show(Math.pow(c, a)); show(Math.pow(a, 2)); show(Math.exp(-h)); show(Math.log(z)); show(Math.pow(-a, b)); show(f * (float) Math.cos(g));
        System.out.println((int) h + (int) (float) -h + (int) (a / z) + (long) (a * 1e19) + (a + b == 0.3 ? 1 : 2) + (f + g > a + 0.7 ? 10 : 20));
    }

    // The null reference comes first, whatever is known of the rest.
    int number; Folding next; long wide;
    static int ofNothing(Folding f) { int z = 0; return f.next.number / z; }
    static int restOfNothing(Folding f) { int z = 0; return f.next.next.number % z; }
    static int noChange(Folding f) { int z = 0; f.next.number ^= z; return 1; }
    static long wideOfNothing(Folding f) { long z = 0; return f.wide / z; }
    static void nulls(int how) {
        Folding f = new Folding();
        f.next = how == 1 ? f : null;
        try {
            if (how == 4) System.out.println(wideOfNothing(f.next));
            System.out.println(how == 0 ? ofNothing(f) : how == 1 ? noChange(f) : how == 2 ? noChange(f) : restOfNothing(f));
        } catch (RuntimeException e) {
            System.out.println(e);
        }
    }

    public static void main(String[] args) {
        for (int how = 0; how < 5; how++) nulls(how);
        computed();
        for (int i = 0; i < 2; i++) {
            try { System.out.println(divide()); } catch (ArithmeticException e) { System.out.println(e); }
            try { System.out.println(rem()); } catch (ArithmeticException e) { System.out.println(e); }
            System.out.println(min()); System.out.println(shift()); System.out.println(lshift()); System.out.println(nan());
            System.out.println(inf()); System.out.println(finf()); System.out.println(big()); System.out.println(lbig());
            System.out.println(quarter(7.5)); System.out.println(third()); System.out.println(mixed()); System.out.println(bytes());
            System.out.println(cmp()); System.out.println(branch(9)); System.out.println(over(30));
            unused(3, o, new int[3]);
            System.out.println(effects(null, new Folding())); System.out.println(effects(new Folding(), new Folding()));
            System.out.println(handler(0)); System.out.println(handler(3)); System.out.println(handler2(new int[]{8, 9}, 1)); System.out.println(handler2(new int[]{8, 9}, 2));
            System.out.println(fresh(9)); System.out.println(outside()); System.out.println(longs(5)); System.out.println(swap(3, 4));
            System.out.println(loop(7)); System.out.println(sub(9)); System.out.println(sw()); System.out.println(ways()); System.out.println(text(o)); System.out.println(text(null));
        }
    }
}
