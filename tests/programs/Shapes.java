/**
 * Methods of every shape, small enough to be read as operations: their blocks are printed and compared, and run by the
 * tests' own evaluator, for arguments of all kinds.
 */
public class Shapes {
    static int counter;
    static long total;
    static double scale = 0.5;
    int field;
    long wide;
    double real;
    Shapes next;

    static int nestedLoops(int n) {
        int sum = 0;
        for (int i = 0; i < (n & 15); i++) {
            for (int j = i; j > 0; j--) sum += i * j;
            sum ^= i;
        }
        return sum;
    }

    static int loopFromTheStart(int n) {
        do n -= 3; while (n > 0 && n < 100);
        return n;
    }

    static int continued(int n) {
        int sum = 0;
        outer:
        for (int i = 0; i < 20; i++) {
            for (int j = 0; ; j++) {
                if (j > i) continue outer;
                if (((i + j) ^ n) % 7 == 3) continue;
                if (sum > 500) break outer;
                sum += j;
            }
        }
        return sum;
    }

    static int gcd(int a, int b) {
        while (b != 0) {
            int rest = a % b;
            a = b;
            b = rest;
        }
        return a;
    }

    static int dense(int n) {
        switch (n) {
            case -3: return 7;
            case -1:
            case 0: n += 5;
            case 2: return n * 3;
            default: return n;
        }
    }

    static int sparse(int n) {
        int r = 1;
        switch (n) {
            case Integer.MIN_VALUE: r = 2; break;
            case -1: r = 3; break;
            case 7: r = 4;
            case 1000: r += 5; break;
            case Integer.MAX_VALUE: return 6;
        }
        return r * 10;
    }

    static int switchInLoop(int n) {
        int state = 0;
        for (int i = 0; i < 12; i++) {
            switch (state) {
                case 0: state = (n >> i & 1) + 1; break;
                case 1: state = i & 3; continue;
                case 2: n += state; state = 3; break;
                case 3: state = 0;
            }
            counter += state;
        }
        return n + state;
    }

    static int caught(int a, int b) {
        int where = 0;
        try {
            where = 1;
            a /= b;
            where = 2;
            try {
                where += a;
                b = 100 % (a - 3);
                where += 3;
            } catch (ArithmeticException e) {
                where += 10;
                if (a == 3) throw e;
            }
            where += 4;
        } catch (ArithmeticException e) {
            where += 20;
        }
        return where * 1000 + b;
    }

    static int notCaught(int a, int b) {
        try {
            return a / b;
        } catch (NullPointerException e) {
            return 1;
        }
    }

    static int cleanUp(int a, int b) {
        counter = 0;
        for (int i = 0; i < 4; i++) {
            try {
                if (i == a) continue;
                if (i == b) return counter * 10;
                counter += 12 / (i - (a + b & 3));
            } catch (ArithmeticException e) {
                counter += 100;
                if (b < 0) break;
            } finally {
                counter++;
                try {
                    if (a > 100) counter /= a - b;
                } finally {
                    counter += 2;
                }
            }
        }
        return counter;
    }

    static int alwaysThrows(int a) {
        try {
            if (a == 0) return 1;
            a = 5 / (a & 1);
        } finally {
            if (a > 3) throw new IllegalStateException();
            throw new ArrayStoreException();
        }
    }

    static long longs(long a, long b) {
        long r = a * b + (a - b << 3) - (a >> 5) + (b >>> 60) ^ ~a;
        if (a < b) r = -r | 1;
        if (b != 0) r += a / b + a % b;
        total += r & 0xFFFF0000FFFFL;
        return r ^ 0x123456789ABCDEFL;
    }

    static double doubles(double a, double b) {
        double r = a * b - a / (b + 2.5) + a % 7.0;
        if (a < b) r = -r;
        if (!(a >= b)) r += 1.0;
        return r * scale + (float) a;
    }

    static float floats(float a, int b) {
        float r = (a + 2f) * b - 1f / 3f;
        return r > a ? r % 100f : r <= 0f ? -r : 0f;
    }

    static int conversions(double a, long b) {
        return (int) a + (byte) b * 3 + (char) b - (short) (int) (float) a + (int) (long) (float) b + (int) ((long) a >> 32);
    }

    static int compares(float a, double b) {
        int r = 0;
        if (a < 1f) r |= 1;
        if (a > 1f) r |= 2;
        if (b <= 1.0) r |= 4;
        if (b >= 1.0) r |= 8;
        if (a == b) r |= 16;
        if (a != a) r |= 32;
        return r;
    }

    static int arrays(int n, int i) {
        int[] ints = new int[n & 7];
        byte[] bytes = {1, -2, 3};
        char[][] chars = new char[2][3];
        long[] longs = new long[4];
        ints[i] = bytes[i & 3];
        chars[1][i] += ints[i] + 65;
        longs[i]--;
        longs[1] += chars[1][i]++;
        return ints.length + chars[1][i] + (int) (longs[1] ^ longs[i]);
    }

    static int objects(int n) {
        Shapes list = null;
        for (int i = 0; i < (n & 7); i++) {
            Shapes s = new Shapes();
            s.next = list;
            s.field += i;
            s.wide = s.field++ * 3L;
            s.real += s.wide;
            list = s;
        }
        int sum = 0;
        for (Shapes s = list; s != null; s = s.next) sum = sum * 3 + s.field + (int) s.real;
        Object o = n > 5 ? (Object) list : new int[1];
        if (o instanceof Shapes) sum += ((Shapes) o).next.field;
        if (n == 3) sum += ((Shapes) o).field;
        return sum;
    }

    static int storeCheck(int n) {
        Object[] a = new String[2];
        a[0] = "text";
        if (n > 0) a[1] = new Shapes();
        return ((String) a[0]).length();
    }

    static int locked(int n) {
        Object lock = new Object();
        synchronized (lock) {
            if (n == 1) return 5;
            synchronized (lock) {
                n = 10 / n;
            }
        }
        return n;
    }

    static int conditions(int a, int b) {
        boolean x = a > b, y = a == 0 || b == 0, z = x != y && !(a < 0 && b < 0);
        return (x ? 1 : 0) + (y ? 2 : 0) + (z ? 4 : 0) + (a < b ? a : b) + (x & y | z ^ x ? 8 : 0);
    }

    static int calls(int n, long wide) {
        total = 0;
        int r = nestedLoops(n) + (int) longs(wide, n);
        if (n > 0 && n < 9) r += calls(n - 1, wide + n);
        return r + (int) Math.abs(total % 1000) + String.valueOf(n).length();
    }

    static int twoRegions(int a) {
        int r = 0;
        try {
            r = 6 / a;
        } catch (ArithmeticException e) {
            r = 1;
        }
        try {
            r += 6 / (a - 1);
        } catch (ArithmeticException e) {
            if (r > 0) throw e;
        }
        return r;
    }

    static int subroutine(int a) {
        try {
            if (a > 3) return a;
            a = 6 / a;
        } finally {
            counter += a;
        }
        return -a;
    }

    public static void main(String[] args) {
        long sum = 0;
        for (int i = -4; i < 9; i++) {
            sum = sum * 31 + nestedLoops(i) + loopFromTheStart(i) + continued(i) + gcd(i, 12) + dense(i) + sparse(i);
            sum = sum * 31 + switchInLoop(i) + caught(i, 3 - i) + cleanUp(i, 2) + (long) doubles(i, 3.0) + conditions(i, 2);
            sum = sum * 31 + (long) floats(i, 3) + conversions(i * 1e9, i * 77777777777L) + compares(i, i / 2.0) + calls(i, i);
            sum = sum * 31 + longs(i, 1000000007L) + (i == 0 ? 0 : subroutine(i) + locked(i)) + (i == 3 ? 0 : objects(i));
            System.out.println(sum);
        }
    }
}
