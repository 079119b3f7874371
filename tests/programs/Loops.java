// run:
// run: VORL_COMPILEOPT=NDUPLPCNTR
// run: VORL_COMPILEOPT=NBBMERGE
// run: VORL_COMPILEOPT=NCOMMONING;NNOTRED
/** Loops of all shapes, with no, one and many rounds; loops that fill arrays. */
public class Loops {
    private static int steps;

    private static boolean next(int limit) { return ++steps < limit; }

    // ---- Two ways out, three levels deep

    private static int whileLoops(int n, int stop) {
        int sum = 0, i = 0;
        while (i < n) {
            if (sum > stop) break;
            int j = i;
            while (j < n && sum != stop) {
                int k = 0;
                while (k < j) {
                    if (k * j == stop) break;
                    sum += k++;
                }
                sum += 2 * j++;
            }
            sum += 3 * i++;
        }
        return sum * 100 + i;
    }

    private static int doLoops(int n, int stop) {
        int sum = 0, i = 0;
        do {
            if (sum > stop) break;
            int j = i;
            do {
                int k = 0;
                do {
                    if (k * j == stop) break;
                    sum += k++;
                } while (k < j);
                sum += 2 * j++;
            } while (j < n && sum != stop);
            sum += 3 * i++;
        } while (i < n);
        return sum * 100 + i;
    }

    private static int forLoops(int n, int stop) {
        int sum = 0;
        for (int i = 0; i < n && sum <= stop; i++) {
            for (int j = i; j < n; j++) {
                if (sum == stop) continue;
                for (int k = 0; k < j; k++) {
                    if (k * j == stop) return -sum;
                    sum += k;
                }
                sum += 2 * j;
            }
            sum += 3 * i;
        }
        return sum;
    }

    /** The test has an effect of its own, and the loop no body. */
    private static int onlyTests(int limit) {
        steps = 0;
        while (next(limit)) {}
        while (next(limit) || next(2 * limit)) {}
        return steps;
    }

    /** Enters the loop in its middle. */
    private static int entered(int how, int n) {
        int sum = 0, i = 0;
        switch (how) {
            case 0:
                i = 3;
            case 1:
                for (; i < n; i++) sum += i;
                break;
            default:
                for (;;) {
                    if (i >= n) return sum;
                    sum += 2 * i++;
                    if (sum > 50) return -sum;
                }
        }
        return sum + i;
    }

    private static int firstZero(int[] a) {
        int i = 0;
        while (a[i] != 0) i++;
        return i;
    }

    private static int caught(int[] a) {
        try {
            return firstZero(a);
        } catch (ArrayIndexOutOfBoundsException e) {
            return -1;
        } catch (NullPointerException e) {
            return -2;
        }
    }

    private static int manyOperations(int a, int b, int[] c) {
        for (int i = 0; i < c.length; i++) {
            a = (((a + b << 1) + b >> 2) + a ^ b) - (((b + a << 3) - b ^ a) + b >>> 1) + (a - b << 2);
            b = ((a ^ b) + (b << 1) - a + (b >>> 3) ^ a + b << 1) - (a + (b ^ a << 1) + b);
            c[i] += a ^ b;
        }
        return a - b;
    }

    private static int truth;

    /** One to four negations, of a local and of a field. */
    private static int negations(int x, int n) {
        int sum = 0;
        for (int i = 0; i < n; i++) {
            int one = x == 0 ? 1 : 0, two = one == 0 ? 1 : 0, three = two == 0 ? 1 : 0;
            truth = three == 0 ? 1 : 0;
            int y = x + i;
            y = y == 0 ? 1 : 0;
            y = y == 0 ? 1 : 0;
            truth = truth == 0 ? 1 : 0;
            truth = truth == 0 ? 1 : 0;
            sum = sum * 32 + one + 2 * two + 4 * three + 8 * truth + 16 * y;
        }
        return sum;
    }

    // ---- Fills: each returns its counter

    private static int ints0(int[] a) { int i = 0; for (; i < a.length; i++) a[i] = -7; return i; }
    private static int ints1(int[] a) { int i = 1; while (i < a.length) { a[i] = 70000; i++; } return i; }
    private static int ints2(int[] a) { int i = 2; for (; a.length > i; i++) a[i] = 0; return i; }
    private static int ints3(int[] a) { int i = 3; while (a.length > i) a[i++] = 1; return i; }
    private static int bytes0(byte[] a) { int i = 0; for (; i < a.length; i++) a[i] = -7; return i; }
    private static int bytes1(byte[] a) { int i = 1; for (; i < a.length; i++) a[i] = 9; return i; }
    private static int bytes2(byte[] a) { int i = 2; for (; i < a.length; i++) a[i] = 127; return i; }
    private static int bytes3(byte[] a) { int i = 3; for (; i < a.length; i++) a[i] = -128; return i; }
    private static int chars0(char[] a) { int i = 0; for (; i < a.length; i++) a[i] = 'x'; return i; }
    private static int chars1(char[] a) { int i = 1; for (; i < a.length; i++) a[i] = '\uffff'; return i; }
    private static int chars2(char[] a) { int i = 2; for (; i < a.length; i++) a[i] = 0; return i; }
    private static int chars3(char[] a) { int i = 3; for (; i < a.length; i++) a[i] = '\u8000'; return i; }
    private static int shorts0(short[] a) { int i = 0; for (; i < a.length; i++) a[i] = -1; return i; }
    private static int shorts1(short[] a) { int i = 1; for (; i < a.length; i++) a[i] = 30000; return i; }
    private static int shorts2(short[] a) { int i = 2; for (; i < a.length; i++) a[i] = -30000; return i; }
    private static int shorts3(short[] a) { int i = 3; for (; i < a.length; i++) a[i] = 5; return i; }
    private static int booleans(boolean[] a) { int i = 0; for (; i < a.length; i++) a[i] = true; return i; }
    private static int longs(long[] a) { int i = 0; for (; i < a.length; i++) a[i] = -7; return i; }

    /** Only resembles a fill. */
    private static int others(int[] a, int[] b, int start) {
        int i;
        for (i = start; i < a.length; i++) a[i] = 1;
        for (i = 0; i < b.length; i++) a[i] = 2;
        for (i = 0; i < a.length; i += 2) a[i] = 3;
        for (int k = 0; k < a.length; k++) a[i] = 4;
        return i;
    }

    /** The first store is out of range, though no store is below the length. */
    private static int behindTheEnd(int[] a) {
        int i = 5;
        do {
            a[i] = 0;
            i++;
        } while (i < a.length);
        return i;
    }

    /** The guard says nothing of the first store. */
    private static int behindTheGuard(int[] a) {
        int i = 0;
        if (i < a.length) {
            i++;
            do {
                a[i] = 0;
                i++;
            } while (i < a.length);
        }
        return i;
    }

    private static int rows(int[][] a, int n) {
        int j = -1;
        for (int i = 0; i < a.length; i++) {
            a[i] = new int[n];
            for (j = 0; j < n; j++) a[i][j] = 3;
        }
        return j;
    }

    private byte[][] table;
    private int width;

    private void fieldRows(int length) {
        table = new byte[length][];
        for (int i = 0; i < length; i++) {
            table[i] = new byte[width];
            for (int j = 0; j < width; j++) table[i][j] = -1;
        }
    }

    private static void tables(int n) {
        int[][] a = new int[3][];
        System.out.println(rows(a, n) + " " + text(a[0], n) + text(a[2], n));
        Loops loops = new Loops();
        loops.width = n;
        loops.fieldRows(3);
        System.out.println(text(loops.table[0], n) + text(loops.table[2], n));
    }

    private static String text(Object array, int n) {
        StringBuffer s = new StringBuffer();
        for (int i = 0; i < n; i++) {
            if (array instanceof int[]) s.append(((int[]) array)[i]);
            if (array instanceof byte[]) s.append(((byte[]) array)[i]);
            if (array instanceof char[]) s.append((int) ((char[]) array)[i]);
            if (array instanceof short[]) s.append(((short[]) array)[i]);
            if (array instanceof boolean[]) s.append(((boolean[]) array)[i]);
            if (array instanceof long[]) s.append(((long[]) array)[i]);
            s.append(' ');
        }
        return s.toString();
    }

    private static void fills(int n) {
        int[] ints = new int[n];
        byte[] bytes = new byte[n];
        char[] chars = new char[n];
        short[] shorts = new short[n];
        boolean[] booleans = new boolean[n];
        long[] longs = new long[n];
        for (int start = 0; start < 4; start++) {
            int[] ends = new int[4];
            switch (start) {
                case 0:
                    ends[0] = ints0(ints); ends[1] = bytes0(bytes); ends[2] = chars0(chars); ends[3] = shorts0(shorts);
                    break;
                case 1:
                    ends[0] = ints1(ints); ends[1] = bytes1(bytes); ends[2] = chars1(chars); ends[3] = shorts1(shorts);
                    break;
                case 2:
                    ends[0] = ints2(ints); ends[1] = bytes2(bytes); ends[2] = chars2(chars); ends[3] = shorts2(shorts);
                    break;
                default:
                    ends[0] = ints3(ints); ends[1] = bytes3(bytes); ends[2] = chars3(chars); ends[3] = shorts3(shorts);
            }
            System.out.println(n + " from " + start + " to " + text(ends, 4));
            System.out.println(text(ints, n) + text(bytes, n) + text(chars, n) + text(shorts, n));
        }
        System.out.println(booleans(booleans) + text(booleans, n) + longs(longs) + text(longs, n));
    }

    private static void tryOthers(int[] a, int[] b, int start) {
        try {
            System.out.println(others(a, b, start));
        } catch (ArrayIndexOutOfBoundsException e) {
            System.out.println("out of range");
        } catch (NullPointerException e) {
            System.out.println("null");
        }
        if (a != null) System.out.println(text(a, a.length));
    }

    public static void main(String[] args) {
        for (int n = 0; n < 6; n++) {
            for (int stop = 0; stop < 12; stop++)
                System.out.print(whileLoops(n, stop) + " " + doLoops(n, stop) + " " + forLoops(n, stop) + " ");
            System.out.println(onlyTests(n) + " " + entered(0, n) + " " + entered(1, n) + " " + entered(2, 2 * n));
        }
        System.out.println(caught(new int[] {1, 2, 0}) + " " + caught(new int[] {0}) + " " + caught(new int[3]));
        System.out.println(caught(new int[] {1}) + " " + caught(new int[0]) + " " + caught(null));

        System.out.println(manyOperations(3, 5, new int[9]) + " " + manyOperations(-77, 1234567, new int[20]));
        System.out.println(negations(0, 3) + " " + negations(1, 3) + " " + negations(5, 3) + " " + negations(-1, 3));

        for (int n = 0; n < 18; n++) fills(n);
        for (int n = 0; n < 6; n++) tables(n);
        for (int start = -1; start < 3; start++) {
            tryOthers(new int[4], new int[3], start);
            tryOthers(new int[4], new int[6], start);
        }
        tryOthers(null, new int[3], 0);
        tryOthers(new int[3], null, 0);
        int[] three = {1, 2, 3};
        try {
            System.out.println(behindTheEnd(three));
        } catch (ArrayIndexOutOfBoundsException e) {
            System.out.println("threw " + text(three, 3));
        }
        System.out.println(behindTheEnd(new int[7]));
        System.out.println(behindTheGuard(new int[0]) + " " + behindTheGuard(new int[2]));
        try {
            System.out.println(behindTheGuard(new int[1]));
        } catch (ArrayIndexOutOfBoundsException e) {
            System.out.println("threw");
        }
    }
}
