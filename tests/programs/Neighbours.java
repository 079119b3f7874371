/** Elements side by side: which access fails, what has been done before it, and that nothing beside the array changes. */
public class Neighbours {
    private static final int MAX = Integer.MAX_VALUE, MIN = Integer.MIN_VALUE;
    private static int done;

    private static int sum(int[] a, int k) { return a[k] + a[k + 1] + a[k + 2] + a[k + 3]; }
    private static int around(int[] a, int k) { return a[k] * 7 - a[k - 1] - a[k + 1] * 3 + a[k + 2]; }
    private static int falling(int[] a, int k) { return a[k + 2] * 3 + a[k + 1] * 5 + a[k]; }
    private static int constants(int[] a) { return a[0] + a[2] * 3 + a[1] * 5 + a[4]; }

    private static int stores(int[] a, int k) {
        a[k + 1] = 1;
        a[k] += 2;
        a[k + 2] = a[k + 1] + 4;
        a[k - 1]++;
        return a[k + 3]--;
    }

    private static int twoArrays(int[] a, int[] b, int k) {
        return a[k] * b[k] + a[k + 1] * b[k + 1] + a[k + 2] * b[k + 2];
    }

    private static int sameArray(int[] a, int k) {
        int[] b = a;
        b[k] = 5;
        a[k + 1] = b[k] + 1;
        b[k + 2] = a[k + 1] + 1;
        return b[k + 3];
    }

    private static int exchanged(int[] a, int[] b, int k) {
        int sum = a[k] + a[k + 1];
        a = b;
        sum += a[k + 2] * 3 + a[k + 3];
        k++;
        return sum + a[k] + a[k - 1] + a[k + 2];
    }

    private static int unwanted(int[] a, int k) {
        int none = a[k];
        none = a[k + 1];
        none = a[k + 4];
        none = a[k + 2];
        return k;
    }

    private static int handled(int[] a, int k, int divisor) {
        int seen = 1;
        try {
            seen += a[k];
            done = seen;
            seen = seen * 10 + a[k + 1] / divisor;
            a[k + 2] = seen;
            seen = seen * 10 + a[k + 3];
        } catch (ArrayIndexOutOfBoundsException e) {
            return -seen * 1000 - Integer.parseInt(e.getMessage()) % 1000;
        } catch (ArithmeticException e) {
            return -seen;
        }
        return seen;
    }

    private static long wide(long[] a, byte[] b, int k) {
        a[k] = b[k] + a[k + 1];
        b[k + 1] = (byte) a[k + 2];
        a[k + 1] = b[k + 2] * 5L;
        return a[k] + b[k + 3] + a[k + 3];
    }

    private static double reals(double[] a, double[] b) {
        a[0] += b[0] * 2;
        a[1] += b[1] * 2;
        a[2] += b[2] * 2;
        return a[0] + a[1] * a[2];
    }

    private static int walked(int[] a, int k) {
        int sum = 0;
        while (sum < 100) {
            sum += a[k] + a[k + 1] * 2 + a[k + 2] + 1;
            k = a[k] & 7;
        }
        return sum;
    }

    private static long call(int which, int[] a, int[] b, long[] c, byte[] d, double[] e, int k) {
        switch (which) {
        case 0: return sum(a, k);
        case 1: return around(a, k);
        case 2: return falling(a, k);
        case 3: return constants(a);
        case 4: return stores(a, k);
        case 5: return twoArrays(a, b, k);
        case 6: return sameArray(a, k);
        case 7: return exchanged(a, b, k);
        case 8: return unwanted(a, k);
        case 9: return handled(a, k, 1);
        case 10: return handled(a, k, k);
        case 11: return wide(c, d, k);
        case 12: return (long) reals(e, new double[] {1, 2, 3});
        case 13: return (long) reals(new double[] {1, 2, 3}, e);
        default: return walked(a, k);
        }
    }

    public static void main(String[] arguments) {
        int[] starts = {0, 1, 2, 3, 4, -1, -2, -3, -4, MAX, MAX - 1, MAX - 2, MAX - 3, MIN, MIN + 1, MIN + 3};
        for (int which = 0; which < 15; which++) {
            StringBuffer line = new StringBuffer();
            for (int i = 0; i < starts.length * 8; i++) {
                int length = i / starts.length;
                int[] before = new int[1], a = new int[length], between = new int[1], b = new int[6 - length / 2], behind = new int[1];
                long[] c = new long[length];
                byte[] d = new byte[length];
                double[] e = new double[length];
                for (int j = 0; j < length; j++) a[j] = j + 3;
                done = 0;
                String result;
                try {
                    result = "" + call(which, i == 99 ? null : a, b, c, d, e, starts[i % starts.length]);
                } catch (RuntimeException x) {
                    result = x.getClass().getName().substring(10, 15) + x.getMessage();
                }
                int rest = before[0] + between[0] + behind[0] + done;
                for (int j = 0; j < length; j++) rest = rest * 7 + a[j] + (int) c[j] + d[j] + (int) e[j];
                line.append(result).append('/').append(rest).append(' ');
            }
            System.out.println(line);
        }
    }
}
