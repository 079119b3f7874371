// run:
// run: VORL_COMPILEOPT=NBCOPT
// run: VORL_COMPILEOPT=NSCHEDULE
// run: VORL_COMPILEOPT=NINLINING
// compiles: LongInit.*<clinit> 11
//
// Loops of static initialisers are entered in their middle by compiled code: locals of all kinds come along, handlers
// catch, exceptions leave, other classes start, and who waits for the class goes on.

public class LongInitializers {
    static class Sums {
        static int i;
        static long l;
        static double d;
        static String text;

        static {
            int a = 1, last = 0;
            long b = 1L << 40;
            float f = 0.5f;
            double g = 1e-3;
            String s = "none";
            int[] table = new int[7];
            for (int k = 0; k < 20000; k++) {
                a = a * 31 + k;
                b += a;
                f = f * 0.5f + (k & 3);
                g += f;
                table[k % 7] += k;
                if (k % 9999 == 0) s = s + k;
                last = k;
            }
            i = a + last + table[3];
            l = b;
            d = g;
            text = s;
        }
    }

    static class Nested {
        static int[][] rows = new int[60][];
        static int n;

        static {
            for (int i = 0; i < rows.length; i++) {
                rows[i] = new int[i];
                for (int j = 0; j < i; j++)
                    for (int k = 0; k < 10; k++) rows[i][j] += (i * j) ^ k;
            }
            while (true) {
                int sum = 0;
                for (int i = 0; i < rows.length; i++)
                    for (int j = 0; j < rows[i].length; j++) sum += rows[i][j];
                n = n * 7 + sum;
                if (++rows[59][0] > 40) break;
            }
        }
    }

    static class Catches {
        static int caught, finished;

        static {
            int[] a = new int[100];
            for (int k = 0; k < 10000; k++) {
                try {
                    a[k % 101]++;
                } catch (ArrayIndexOutOfBoundsException e) {
                    caught += Integer.parseInt(e.getMessage());
                } finally {
                    finished++;
                }
            }
        }
    }

    static class Throws {
        static int reached;
        static int zero;

        static {
            for (int k = 10000; k >= 0; k--) {
                reached = k;
                zero += 10 / k;
            }
        }
    }

    static class Late {
        static int started = ++Starts.order;
        static int value(int k) { return started + k; }
    }

    static class Starts {
        static int order;
        static int sum;

        static {
            for (int k = 0; k < 9000; k++)
                if (k > 8000) sum += Late.value(k) + order;
        }
    }

    static class Waited {
        static int n;

        static {
            for (int k = 0; k < 300000; k++) n += k & 5;
        }
    }

    static class Kinds {  // one slot, first an int, then a double that comes along, then a long
        static double sum;

        static {
            for (int k = 0; k < 100; k++) sum += k;
            {
                double x = 0.5;
                for (int k = 0; k < 9000; k++) x = x * 0.75 + k;
                sum -= x;
            }
            long n = 1;
            for (int k = 0; k < 9000; k++) n = n * 31 + k;
            sum += n;
        }
    }

    static class Bottom {  // the backward jump is a plain one, and the test stands in the middle
        static int n;

        static {
            int k = 0;
            do {
                n += 3;
                if (k > 7000) continue;
                n ^= k;
            } while (++k < 9000);
            for (;;) {
                n--;
                if ((n & 0x3fff) == 5) break;
            }
        }
    }

    static class Locked {
        static int n;

        static {
            synchronized (LongInitializers.class) {
                for (int k = 0; k < 9000; k++) n += k;
            }
            for (int k = 0; k < 9000; k++)
                synchronized (LongInitializers.class) {
                    n ^= k;
                }
        }
    }

    static class Copies {  // the arrays come from before the loop, and are not of the types that it stores
        static int failed;

        static {
            Object from = new long[9], to = new int[9];
            for (int k = 0; k < 9000; k++) {
                if (k == 8000) from = new int[9];
                if (k == 8500) to = new int[9];
                try {
                    System.arraycopy(from, 0, to, 0, 4);
                } catch (ArrayStoreException e) {
                    failed++;
                }
            }
        }
    }

    static class Stores {  // until late, its locals hold what was stored before the loop alone
        static int n;

        static {
            int few = 3;
            int[] a = new int[4], b = a;
            for (int k = 0; k < 9000; k++) {
                for (int i = 0; i < few; i++) n += i ^ k;
                int old = a[1];
                b[1] = old + k;
                n ^= old + a[1];
                if (k == 8000) few = 5;
                if (k == 8300) a = new int[4];
                if (k == 8600) b = new int[4];
            }
        }
    }

    static class Finishes {  // within a subroutine that two places call
        static int n;

        static {
            for (int i = 0; i < 2; i++) {
                try {
                    n = 100 / i;
                } catch (ArithmeticException e) {
                    n = 7;
                } finally {
                    for (int k = 0; k < 9000; k++) n += k ^ i;
                }
            }
        }
    }

    static class FinishesInside {  // the subroutine ends only by a break from the one within the loop
        static int n;

        static {
            try {
                n = 3;
            } finally {
                int k = 0;
                while (true) {
                    try {
                        n += k;
                    } finally {
                        if (++k > 9000) break;
                    }
                }
                n++;
            }
        }
    }

    public static void main(String[] args) throws InterruptedException {
        System.out.println(Sums.i + " " + Sums.l + " " + Sums.d + " " + Sums.text);
        System.out.println(Nested.n);
        System.out.println(Catches.caught + " " + Catches.finished);
        try {
            System.out.println(Throws.reached);
        } catch (ExceptionInInitializerError e) {
            e.getException().printStackTrace(System.out);
        }
        try {
            System.out.println(Throws.reached);
        } catch (NoClassDefFoundError e) {
            System.out.println(e);
        }
        System.out.println(Starts.sum + " " + Starts.order);

        final int[] seen = new int[4];
        Thread[] threads = new Thread[4];
        for (int i = 0; i < 4; i++) {
            final int me = i;
            threads[i] = new Thread() {
                public void run() { seen[me] = Waited.n; }
            };
            threads[i].start();
        }
        for (int i = 0; i < 4; i++) {
            threads[i].join();
            System.out.println(seen[i]);
        }
        System.out.println(Kinds.sum + " " + Bottom.n + " " + Locked.n + " " + Copies.failed + " " + Stores.n + " " +
            Finishes.n + " " + FinishesInside.n);
    }
}
