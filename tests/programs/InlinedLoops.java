/** Methods with loops, called from loops. */
public class InlinedLoops {
    static int count(int n) { int c = 0; while (n != 0) { n &= n - 1; c++; } return c; }
    static int forever(int n) { for (;;) { n++; if (n < 0) throw new ArithmeticException(); } }
    static int spins(int n) { while (true) n += 3; }
    static long nested(int a, int b) { long s = 0; for (int i = 0; i < a; i++) for (int k = i; k < b; k++) { if ((k & 7) == 5) continue; s += i * k; } return s; }
    static int first(int[] a, int key) { for (int i = 0; i < a.length; i++) if (a[i] == key) return i; return -1; }
    static synchronized int locked(int[] a, int n) { int s = 0; do s += a[n]; while (--n >= 0); return s; }
    static double series(int n) { double s = 0; for (int i = 1; i <= n; i++) s += 1.0 / i; return s; }
    public static void main(String[] args) {
        int[] a = new int[20];
        for (int i = 0; i < a.length; i++) a[i] = i * i % 17;
        long s = 0; double d = 0;
        for (int i = 0; i < 200; i++) {
            s += count(i * 12345) + nested(i & 7, 9) * 3 + first(a, i % 19);
            d += series(i % 9);
            try { s += locked(a, i % 23); } catch (ArrayIndexOutOfBoundsException e) { s += 7; }
            if (i == 500) s += spins(i);
            int k = 0;
            while (k < i) { k += 1 + count(k); s += k; }
        }
        try { for (int i = Integer.MAX_VALUE - 5; i > 0; i += 2) { s += forever(i); s++; } } catch (ArithmeticException e) { s += 3; }
        try { for (int i = 18; i < 30; i++) s += locked(a, i); } catch (ArrayIndexOutOfBoundsException e) { s += 11; }
        System.out.println(s + " " + d);
    }
}
