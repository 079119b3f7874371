/** Arrays of every element type: default values, narrow stores, copies, several dimensions, type tests. */
public class Arrays {
    private static void elements() {
        boolean[] z = new boolean[3];
        byte[] b = new byte[3];
        char[] c = new char[3];
        short[] s = new short[3];
        int[] i = new int[3];
        long[] l = new long[3];
        float[] f = new float[3];
        double[] d = new double[3];
        Object[] o = new Object[3];
        Check.that("defaults",
            !z[1] && b[1] == 0 && c[1] == 0 && s[1] == 0 && i[1] == 0 && l[1] == 0 && f[1] == 0 && d[1] == 0
                && o[1] == null);
        int n = 0x12345;
        z[1] = true;
        b[1] = (byte) (n + 0x80);
        c[1] = (char) -n;
        s[1] = (short) (n * 8);
        i[1] = -n;
        l[1] = (long) n << 36 | 5;
        f[1] = -n;
        d[1] = 1.0 / n;
        o[1] = d;
        Check.equal("byte", b[1], -59);
        Check.equal("char", c[1], 0xDCBB);
        Check.equal("short", s[1], 0x1A28);
        Check.equal("long", l[1], 0x12345000000005L);
        Check.that("neighbours",
            !z[0] && !z[2] && b[0] == 0 && b[2] == 0 && c[0] == 0 && c[2] == 0 && s[0] == 0 && s[2] == 0
                && i[0] == 0 && i[2] == 0 && l[0] == 0 && l[2] == 0 && f[0] == 0 && f[2] == 0 && d[0] == 0
                && d[2] == 0 && o[0] == null && o[2] == null);
        b[1]++;
        c[1] += 0x2345;
        s[1] >>= 3;
        l[1] -= 6;
        f[1] /= 2;
        d[1] *= n;
        i[1]--;
        Check.equal("byte++", b[1], -58);
        Check.equal("char +=", c[1], 0);
        Check.equal("short >>=", s[1], 0x345);
        Check.equal("long -=", l[1], ((long) n << 36) - 1);
        Check.equal("float /=", f[1], -37282.5f);
        Check.equal("double *=", d[1], 1.0);
        Check.equal("int--", i[1], -0x12346);
    }

    private static String text(int[] array) {
        StringBuffer text = new StringBuffer();
        for (int i = 0; i < array.length; i++) text.append(array[i]);
        return text.toString();
    }

    private static void copies() {
        int[] a = {0, 1, 2, 3, 4, 5, 6, 7};
        System.arraycopy(a, 0, a, 2, 5);
        Check.equal("overlap upward", text(a), "01012347");
        System.arraycopy(a, 2, a, 0, 6);
        Check.equal("overlap downward", text(a), "01234747");
        int[] copy = (int[]) a.clone();
        a[0] = 9;
        Check.equal("clone", text(copy), "01234747");
        int[][] rows = {a, copy};
        Check.that("clone is flat", ((int[][]) rows.clone())[1] == copy);

        Object[] mixed = {"a", "b", new Integer(3), "d"};
        String[] strings = new String[4];
        try {
            System.arraycopy(mixed, 0, strings, 0, 4);
            Check.that("copied an Integer into a String array", false);
        } catch (ArrayStoreException e) {
            Check.that(
                "copied up to the culprit", strings[1] == "b" && strings[2] == null && strings[3] == null);
        }
        int caught = 0;
        int[][] bad = {
            {-1, 0, 1}, {0, -1, 1}, {0, 0, -1}, {6, 0, 3}, {0, 6, 3}, {1, 0, 0x7FFFFFFF}, {9, 0, 0}};
        for (int i = 0; i < bad.length; i++) {
            try {
                System.arraycopy(a, bad[i][0], copy, bad[i][1], bad[i][2]);
            } catch (IndexOutOfBoundsException e) {
                caught++;
            }
        }
        Check.equal("ranges refused", caught, bad.length);
        Check.equal("and nothing copied", text(copy), "01234747");
        System.arraycopy(a, 8, copy, 8, 0);
        try {
            System.arraycopy(a, 0, new long[8], 0, 1);
            Check.that("copied int to long", false);
        } catch (ArrayStoreException e) {
            caught++;
        }
        try {
            System.arraycopy("text", 0, a, 0, 1);
            Check.that("copied a string", false);
        } catch (ArrayStoreException e) {
            caught++;
        }
        Check.equal("types refused", caught, bad.length + 2);
    }

    private static void dimensions() {
        int[][][] cube = new int[3][4][5];
        int n = 0;
        for (int i = 0; i < 3; i++) {
            for (int k = 0; k < 4; k++) {
                for (int m = 0; m < 5; m++) cube[i][k][m] = n++;
            }
        }
        Check.equal("cube", cube[2][3][4] + cube[1][0][0], 59 + 20);
        Check.that(
            "rows of their own", cube[0][1] != cube[1][1] && cube[2].length == 4 && cube[2][3].length == 5);
        double[][][] open = new double[2][3][];
        Check.that("open", open[1][2] == null && open[0].length == 3);
        open[1] = new double[][] {{1}, {2, 3}, {}};
        Check.equal("ragged", open[1][1][1] + open[1][2].length, 3.0);
        Check.equal("empty", new String[0][7].length, 0);
        long[][] wide = new long[2][2];
        wide[1][1] = 1L << 40;
        wide[1][1] += wide[1][1]++ + ++wide[1][1];
        Check.equal("wide", wide[1][1], 3 * (1L << 40) + 2);
    }

    private static void types() {
        Object ints = new int[2][2];
        Object strings = new String[2][2];
        Check.that("int[][]",
            ints instanceof int[][] && ints instanceof Object[] && !(ints instanceof Object[][])
                && !(ints instanceof long[][]) && ints instanceof Cloneable && ints instanceof Cloneable[]);
        Check.that("String[][]",
            strings instanceof Object[][] && strings instanceof String[][] && strings instanceof Object[]
                && !(strings instanceof Integer[][]) && !(strings instanceof Runnable[])
                && !(strings instanceof String[]));
        Object[] objects = (Object[]) strings;
        objects[0] = new String[] {"x"};
        objects[1] = null;
        int caught = 0;
        try {
            objects[1] = new Object[1];
        } catch (ArrayStoreException e) {
            caught++;
        }
        try {
            objects[1] = "x";
        } catch (ArrayStoreException e) {
            caught++;
        }
        Runnable[] runnables = new Thread[1];
        runnables[0] = new Thread();
        try {
            runnables[0] = new Runnable() {
                public void run() {}
            };
        } catch (ArrayStoreException e) {
            caught++;
        }
        Check.equal("stores refused", caught, 3);
        Check.equal("names",
            ints.getClass().getName() + strings.getClass().getName() + new char[0].getClass().getName(),
            "[[I[[Ljava.lang.String;[C");
        Check.equal("types without objects",
            boolean.class + " " + byte.class + " " + char.class + " " + short.class + " " + int.class + " "
                + long.class + " " + float.class + " " + double.class + " "
                + void.class + int.class.isPrimitive() + int[].class.isPrimitive()
                + int.class.getSuperclass(),
            "boolean byte char short int long float double voidtruefalsenull");
        Check.that("same class",
            new int[1].getClass() == new int[5].getClass() && ints.equals(ints) && !ints.equals(strings));
    }

    private static int sieve(int limit) {
        boolean[] composite = new boolean[limit + 1];
        int primes = 0;
        for (int i = 2; i <= limit; i++) {
            if (composite[i]) continue;
            primes++;
            for (int k = i + i; k <= limit; k += i) composite[k] = true;
        }
        return primes;
    }

    public static void main(String[] args) {
        elements();
        copies();
        dimensions();
        types();
        Check.equal("primes below 10000", sieve(10000), 1229);
        Check.done();
    }
}
