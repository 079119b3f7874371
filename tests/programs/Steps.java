/** Variables that step on in the middle of an expression which still uses their old value. */
public class Steps {
    private static int merge(int[] a, int[] b, int[] to) {
        int i = 0, k = 0, n = 0;
        while (i < a.length && k < b.length) to[n++] = a[i] <= b[k] ? a[i++] : b[k++];
        while (i < a.length) to[n++] = a[i++];
        while (k < b.length) to[n++] = b[k++];
        return n;
    }

    private static int mixed(int[] a, int i) {
        int old = i++;
        a[old] = i;
        a[i++] = a[i] + i;
        a[i] = i++ * 10 + i;
        a[--i] += i-- - i;
        int next = i;
        i += 3;
        a[next & 7] ^= a[i & 7] + next;
        return i++ * 100 + i + old;
    }

    private static int longs(long[] a, long step) {
        long x = step++;
        a[(int) x & 7] = x + step;
        a[(int) (x = step++) & 7] = x;
        return (int) (step + x);
    }

    /** The handler must see how far the variables came. */
    private static String caught(int[] from, int[] to, int divisor) {
        int i = 0, k = 3;
        try {
            for (;;) to[k++] = from[i++] / divisor--;
        } catch (ArrayIndexOutOfBoundsException e) {
            return "bounds " + i + " " + k + " " + divisor;
        } catch (ArithmeticException e) {
            return "division " + i + " " + k + " " + divisor;
        }
    }

    private static String undivided(int x, int divisor) {
        int y = 1000;
        try {
            for (;; divisor--) {
                x += 77;
                x %= divisor;
                y -= x;
                y /= divisor - 1;
            }
        } catch (ArithmeticException e) {
            return x + " " + y;
        }
    }

    private static int escaped;

    private static int raise(int[] a, int i) {
        int k = i;
        i += 2;
        escaped = i;
        return a[k] + i;
    }

    public static void main(String[] arguments) {
        int[] to = new int[9];
        System.out.println(merge(new int[] {1, 4, 4, 9}, new int[] {0, 2, 4, 10, 11}, to));
        for (int i = 0; i < 5; i++) to[i] += mixed(to, i);
        long[] longs = new long[8];
        for (long step = -3; step < 9; step++) to[5] += longs(longs, step);
        for (int i = 0; i < 8; i++) System.out.print(to[i] + " " + longs[i] + " ");
        System.out.println();
        int[] five = {60, 50, 40, 30, 20};
        System.out.println(caught(five, new int[9], 3) + ", " + caught(five, new int[5], 9) + ", "
            + caught(five, new int[20], 9));
        System.out.println(undivided(5, 9) + ", " + undivided(5, 0));
        try {
            raise(five, 3);
            raise(five, 5);
        } catch (ArrayIndexOutOfBoundsException e) {
            System.out.println("escaped " + escaped);
        }
    }
}
