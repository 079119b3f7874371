// System.arraycopy against loops: every type of element, overlaps in both directions, every wrong argument.
public class Copies {
    static void copy(boolean[] from, int i, boolean[] to, int j, int n) { System.arraycopy(from, i, to, j, n); }
    static void copy(byte[] from, int i, byte[] to, int j, int n) { System.arraycopy(from, i, to, j, n); }
    static void copy(char[] from, int i, char[] to, int j, int n) { System.arraycopy(from, i, to, j, n); }
    static void copy(int[] from, int i, int[] to, int j, int n) { System.arraycopy(from, i, to, j, n); }
    static void copy(double[] from, int i, double[] to, int j, int n) { System.arraycopy(from, i, to, j, n); }
    static void copy(Object[] from, int i, Object[] to, int j, int n) { System.arraycopy(from, i, to, j, n); }

    static final int SIZE = 41;
    static int copies, wrong;

    static boolean isWrong(int i, int j, int n) {
        return i < 0 || j < 0 || n < 0 || i > SIZE - n || j > SIZE - n;
    }

    // Element k holds k; what it holds afterwards tells where it came from.
    static int expected(int k, boolean same, int i, int j, int n) {
        if (isWrong(i, j, n) || k < j || k >= j + n) return same ? k : 0;
        return i + k - j;
    }

    static void check(boolean raised, int i, int j, int n, int[] result, boolean same, int mask) {
        copies++;
        boolean ok = raised == isWrong(i, j, n);
        for (int k = 0; k < SIZE; k++) ok &= result[k] == (expected(k, same, i, j, n) & mask);
        if (ok) return;
        wrong++;
        System.out.println("from " + i + " to " + j + ", " + n + " elements: wrong");
    }

    static void copyAll(boolean same, int i, int j, int n) {
        for (int type = 0; type < 6; type++) {
            int[] result = new int[SIZE];
            boolean raised = false;
            boolean[] z = new boolean[SIZE], z2 = same ? z : new boolean[SIZE];
            byte[] b = new byte[SIZE], b2 = same ? b : new byte[SIZE];
            char[] c = new char[SIZE], c2 = same ? c : new char[SIZE];
            int[] x = new int[SIZE], x2 = same ? x : new int[SIZE];
            double[] d = new double[SIZE], d2 = same ? d : new double[SIZE];
            Object[] o = new Object[SIZE], o2 = same ? o : new Object[SIZE];
            for (int k = 0; k < SIZE; k++) {
                z[k] = (k & 1) == 1;
                b[k] = (byte) k;
                c[k] = (char) k;
                x[k] = k;
                d[k] = k;
                o[k] = new Integer(k);
            }
            try {
                switch (type) {
                    case 0: copy(z, i, z2, j, n); break;
                    case 1: copy(b, i, b2, j, n); break;
                    case 2: copy(c, i, c2, j, n); break;
                    case 3: copy(x, i, x2, j, n); break;
                    case 4: copy(d, i, d2, j, n); break;
                    default: copy(o, i, o2, j, n);
                }
            } catch (ArrayIndexOutOfBoundsException e) {
                raised = e.getMessage() == null;
            }
            for (int k = 0; k < SIZE; k++) {
                switch (type) {
                    case 0: result[k] = z2[k] ? 1 : 0; break;
                    case 1: result[k] = b2[k]; break;
                    case 2: result[k] = c2[k]; break;
                    case 3: result[k] = x2[k]; break;
                    case 4: result[k] = (int) d2[k]; break;
                    default: result[k] = o2[k] == null ? 0 : ((Integer) o2[k]).intValue();
                }
            }
            check(raised, i, j, n, result, same, type == 0 ? 1 : -1);
        }
    }

    static String raisedBy(Object[] from, Object[] to) {
        try {
            copy(from, 0, to, 0, 3);
            return "nothing";
        } catch (RuntimeException e) {
            return e.toString();
        }
    }

    public static void main(String[] arguments) {
        int[] edges = {-1, 0, 1, 7, 20, SIZE - 1, SIZE, SIZE + 1, Integer.MAX_VALUE, Integer.MIN_VALUE};
        for (int i = 0; i < edges.length; i++)
            for (int j = 0; j < edges.length; j++)
                for (int n = 0; n < edges.length; n += 2) copyAll(false, edges[i], edges[j], edges[n]);
        for (int distance = -18; distance <= 18; distance += 3)
            for (int n = 0; n < 20; n++) copyAll(true, 18, 18 + distance, n);

        Object[] mixed = {"a", "b", new Integer(3)};
        String[] texts = new String[3];
        System.out.println(raisedBy(mixed, texts) + " behind " + texts[0] + texts[1] + texts[2]);
        System.out.println(raisedBy(texts, mixed) + ", " + mixed[2]);
        System.out.println(raisedBy(null, mixed));
        System.out.println(raisedBy(mixed, null));
        System.out.println(copies + " copies, " + wrong + " wrong");
    }
}
