// run:
// run: VORL_COMPILEOPT=NQCOMMONING
// run: VORL_COMPILEOPT=NQNULLCHECK
// run: VORL_COMPILEOPT=LOOPCOMMONING
// run: COMMONING_MASK=55555555
// run: VORL_COMPILEOPT=NENTRYPAD;NCFLD;NBBSTRAIGHTENING;NLOPT2;NQCOPYPROPA_CLASSVAR
// Values that look as if they were at hand: something in between has changed them, or would have thrown first. Fields
// are longs and references, since ints that nobody stores are read again wherever they are needed.
public class CommonValues {
    long x, y;
    long wide;
    double real;
    byte small;
    volatile int shared;
    int[] a = {3, 1, 4, 1, 5, 9, 2, 6}, b = a;
    int[][] rows = {{1, 2, 3}, {4, 5, 6}, {7, 8, 9}};
    CommonValues next;
    static long count;
    static CommonValues only = new CommonValues();

    void bump() { x++; }
    static void count() { count++; }

    // Two names for one thing
    static long twoLocals(CommonValues p, CommonValues q) {
        long first = p.x;
        q.x = first + 1;
        long second = p.x;
        p.x = 10;
        q.y = 3;
        return first + 10 * second + 100 * q.x + 1000 * p.x;
    }
    int twoFields(int i) {
        int first = a[i];
        b[i] = first + 7;
        return 100 * first + a[i];
    }
    int swappedRows(int i) {
        int first = rows[i][1];
        rows[i] = rows[i + 1];
        int second = rows[i][1];
        rows[i + 1][1] = 50;
        return first + 10 * second + 100 * rows[i][1];
    }
    static long byCall(CommonValues p) {
        long first = p.x + count;
        p.bump();
        count();
        return 100 * first + p.x + count;
    }
    long ofLock() {
        long first = shared + x;
        synchronized (this) {
            x = first + 1;
        }
        return 100 * x + shared;
    }

    // What a store leaves is not always what it was given
    int cut(byte[] bytes, char[] chars, short[] shorts, int v) {
        small = (byte) v;
        bytes[1] = (byte) v;
        chars[1] = (char) v;
        shorts[1] = (short) v;
        return small + bytes[1] + 3 * chars[1] + 5 * shorts[1];
    }
    static boolean cut(float[] f, double d) {
        f[0] = (float) d;
        return f[0] == d;
    }
    long stored(int v) {
        x = v;
        if (x > 3) y = x;
        else y = -x;
        a[1] = (int) y;
        return a[1] + x + y;
    }

    // The local changes, not the memory
    long moved(int i) {
        long sum = a[i] * a[i + 1];
        i++;
        sum += a[i] * a[i + 1];
        CommonValues p = this;
        sum += p.x;
        p = next;
        return sum + p.x;
    }
    static long wide(long v, int n) {
        long sum = (v + 3) * (v - 1);
        if (n > 0) v = v + 1;
        return sum + (v + 3) * (v - 1);
    }
    static int itself(int v) {
        v = v + 1;
        int w = v + 1;
        v = v + 1;
        return 10 * w + v + (v + 1);
    }

    // One way computes it, the other does not
    static int diamond(int u, int v, boolean p) {
        int r = 0;
        if (p) r = u * v + u % 7;
        else count++;
        return r + u * v + u % 7;
    }
    long loops(int n) {
        long sum = 0;
        do {
            sum += x * 31 + a[2];
            if (n == 5) x++;
            if (n == 3) a[2]++;
        } while (--n > 0);
        return sum;
    }

    // Exceptions come when they would
    static long late(CommonValues p, int n) {
        long sum = 0;
        try {
            for (int i = 0; i < 3; i++) {
                sum++;
                if (i == n) sum += p.x;
            }
            count += 10;
            sum += p.x;
        } catch (NullPointerException e) {
            return -sum;
        }
        return sum;
    }
    static long skips(CommonValues p, int[] visited) {
        long sum = 0;
        for (int i = 0;; i++) {
            visited[i]++;
            if (p == null) continue;
            sum += p.next.x + 1;
            if (sum > 1) return sum;
        }
    }
    static int unused(CommonValues p, int[] a, int i) {
        try {
            int first = a[i];
            count++;
            long second = p.x;
            count += 100;
            first = a[i + 1];
            count += 10000;
            second = p.x;
        } catch (RuntimeException e) {
            return 1;
        }
        return 0;
    }
    static int inHandler(int[] a, int i) {
        int state = 0;
        try {
            state = a[i];
            state = a[i] + a[i + 1];
            state = 100;
            state = a[i] + a[i + 1] + a[i + 2];
        } catch (ArrayIndexOutOfBoundsException e) {
            return 1000 * state + a[0];
        }
        return state;
    }
    static long castFirst(Object o, boolean p) {
        if (p) count++;
        try {
            return ((CommonValues) o).x + ((CommonValues) o).next.x;
        } catch (ClassCastException e) {
            return -1;
        }
    }

    // More than fit into one run
    static int many(int u, int v, int w) {
        int sum = 0;
        for (int i = 0; i < 3; i++) {
            sum += (u + v) * (u + w) + (u ^ v) * (u ^ w) + (u | v) * (u | w) + (u & v) * (u & w) + (u - v) * (u - w);
            sum += (u * 3 ^ v * 5) + (u * 5 ^ v * 7) + (u * 7 ^ v * 9) + (u * 9 ^ v * 11) + (u * 11 ^ v * 13);
            sum += (w * 3 ^ v * 5) + (w * 5 ^ v * 7) + (w * 7 ^ v * 9) + (w * 9 ^ v * 11) + (w * 11 ^ v * 13);
            sum += (u << 1) + (u << 2) + (u << 3) + (v << 1) + (v << 2) + (v << 3) + (w << 1) + (w << 2) + (w << 3);
            if (i == 1) u++;
            sum ^= (u + v) * (u + w) + (u ^ v) * (u ^ w) + (u | v) * (u | w) + (u & v) * (u & w) + (u - v) * (u - w);
            sum ^= (u * 3 ^ v * 5) + (u * 5 ^ v * 7) + (u * 7 ^ v * 9) + (u * 9 ^ v * 11) + (u * 11 ^ v * 13);
            sum ^= (w * 3 ^ v * 5) + (w * 5 ^ v * 7) + (w * 7 ^ v * 9) + (w * 9 ^ v * 11) + (w * 11 ^ v * 13);
            sum ^= (u << 1) + (u << 2) + (u << 3) + (v << 1) + (v << 2) + (v << 3) + (w << 1) + (w << 2) + (w << 3);
        }
        return sum;
    }

    // Loops that wait for another thread
    static Object done;
    Object ready;
    static final int WAITS = 40;
    static final Object[] box = new Object[2];
    static final int[] cells = new int[1];
    static final int[] limit = {Integer.MAX_VALUE};
    static int[] latest = new int[2];
    static final int[] divisor = {1}, places = {0};
    static final CommonValues[] linked = {new CommonValues()};
    static final short[] quotients = new short[8];
    static int state, ended;
    int size;

    // Only an exception ends these
    static int divides(int[] by, int n) {
        int sum = 0;
        try {
            for (int i = 0; i <= n; i++) sum += 10 / by[0];
        } catch (ArithmeticException e) {
        }
        return sum;
    }
    static int finds(int[] places, int[] a, int n) {
        int sum = 0;
        try {
            for (int i = 0; i < n; i += 2) sum += a[places[0]];
        } catch (ArrayIndexOutOfBoundsException e) {
        }
        return sum;
    }
    static int follows(CommonValues[] linked, int n) {
        int sum = 0;
        try {
            for (int i = 0; i <= n; i++) sum += linked[0].x;
        } catch (NullPointerException e) {
        }
        return sum;
    }
    static int shares(int n, int by) {
        int sum = 0;
        int[] now;
        for (int i = 0; i < n; i++)
            if ((now = latest)[0] != 0) sum += now[1] / by;
        return sum;
    }
    /** Each round has a test, but the largest int always meets the other one. */
    static int alternates(int[] done, int n, int m) {
        int i = 0;
        for (;; i++) {
            if ((i & 1) == 0) {
                if (i >= n) break;
            } else if (i + 1 >= m) {
                break;
            }
            if (done[0] != 0) break;
        }
        return i;
    }
    static int mixed(int n) {
        n = (n ^ n >>> 20) * 31;
        n = (n ^ n >>> 7) + 12;
        return (n ^ n << 3) * 7;
    }
    static boolean isReached(int goal, short[] quotients, int patience) {
        int i = 0;
        while (state != goal && i < patience) quotients[++i & 7] += 1000 / (i | 1);
        return i < patience;
    }

    /** Few rounds, but long ones. */
    int work(int[] results) {
        int i;
        for (i = 0; i < results.length && ready == null; i++) {
            int sum = results[i];
            for (int k = 0; k < 1000000; k++) sum = sum * 31 + k;
            results[i] = sum;
        }
        return i;
    }

    void await(int how) {
        int n = 0;
        switch (how) {
            case 0:
                while (done == null) n++;
                break;
            case 1:
                if (ready == null)
                    while (ready == null) n++;
                break;
            case 2:
                do n++;
                while (ready == null);
                break;
            case 3:
                for (;;) {
                    for (int i = 0; i < 3; i++) n += ready != null ? 1 : 2;
                    if (ready != null) break;
                }
                break;
            case 4:
                Object[] flags = {ready};
                for (int i = 0; ready == null || i < 0; i ^= 1) n += flags[0] != null ? 1 : 2;
                break;
            case 5:
                while (n < 3)
                    if (box[1] != null) n++;
                break;
            case 6:
                int[] own = new int[4], from = cells;
                while (n < 3)
                    if (from[0] != 0) own[n++] = 1;
                break;
            case 7:
                for (int i = 0; i < 3; i++)
                    if (box[1] == null) i = -1;
                break;
            case 8:
                for (int i = 0, end = 3; i < end; i++)
                    if (cells[0] == 0) end++;
                break;
            case 9:
                while (box[1] == null || n < 3) n++;
                break;
            case 10:  // in a ring
                for (CommonValues at = next; at != null; at = at.next)
                    if (ready != null) break;
                break;
            case 11:
                for (long i = 1; i > 0; i++)
                    if (ready != null) break;
                break;
            case 12:
                for (int i = 0, end = 3; i < end; i++) {
                    if (ready != null) break;
                    end = i + 5;
                }
                break;
            case 13:
                do {
                    n += 2;
                    if (ready != null) break;
                } while (n != 3);
                break;
            case 14:
                n = how - 14;
                do {
                    n++;
                    if (done != null) break;
                    n--;
                } while (n < 3);
                break;
            case 15:  // no int is larger
                n = how + (Integer.MAX_VALUE - 15);
                for (int i = 0; i <= n; i++)
                    if (latest[i & 1] != 0) break;
                break;
            case 16:  // the counter steps over the one int that is not less
                n = how + (Integer.MAX_VALUE - 16);
                for (int i = 0; i < n; i += 2)
                    if (latest[0] != 0) break;
                break;
            case 17:  // what is counted meanwhile ends nothing
                for (int i = 0, rounds = 0; i < how;) {
                    if (cells[0] == 0) {
                        rounds++;
                        continue;
                    }
                    i++;
                    if (rounds > 2000000000) break;
                }
                break;
            case 18:  // waits for its limit
                for (int i = 0; i <= limit[0]; i++);
                break;
            case 19:  // the end that it counts away from is far behind the largest int
                n = 1;
                do {
                    if (n <= 0) return;
                    n++;
                } while (latest[0] == 0);
                break;
            case 20:  // two counters that move apart
                int low = 0;
                do {
                    if (n < low) return;
                    n++;
                    low--;
                } while (latest[0] == 0);
                break;
            case 21:  // a loop inside steps over the one int that is not less
                int[] sign = cells;
                n = how + (Integer.MAX_VALUE - 21);
                if (sign[0] != 0) break;
                for (int i = 0; i < n;) {
                    if (sign[0] != 0) break;
                    int k = 0;
                    do {
                        i++;
                        k++;
                    } while (k < how * 64);
                }
                break;
            case 22:  // the limit is set when the wait is over
                n = how + (Integer.MAX_VALUE - 22);
                for (int i = 0; i <= n; i++)
                    if (done != null) n = 0;
                break;
            case 23:
                n = divides(divisor, Integer.MAX_VALUE);
                break;
            case 24:
                n = finds(places, new int[2], Integer.MAX_VALUE);
                break;
            case 25:
                n = follows(linked, Integer.MAX_VALUE);
                break;
            case 26:
                n = alternates(cells, Integer.MAX_VALUE, Integer.MAX_VALUE);
                break;
            case 27:  // from here on they give up after a long time
                for (int i = 0; i < 1000000000 && ready == null; i++) n += 1000 / (i | 1);
                if (ready == null) return;
                break;
            case 28:
                for (int i = 0; i < 1000000000 && cells[0] == 0; i++) n += 1000 / (i | 1);
                if (cells[0] == 0) return;
                break;
            case 29:
                boolean answered = false;
                for (int i = 0; i < 1000000000 && !answered; i++) {
                    n += 1000 / (i | 1);
                    if (ready != null) answered = true;
                }
                if (!answered) return;
                break;
            case 30:
                for (int i = 0; i < 1000000000 && n >= 0; i++) {
                    n += 1000 / (i | 1);
                    switch (cells[0]) {
                        case 1: n = -1; break;
                        case 2: n = -2; break;
                    }
                }
                if (n >= 0) return;
                break;
            case 31:
                if (!isReached(2, quotients, 1000000000)) return;
                break;
            case 32:  // what there is to look at grows
                for (int i = 0; i < 1000000000 && n == 0; i++) {
                    for (int k = 0; k < size; k++) n |= quotients[k] | 1;
                    quotients[i & 7] += 1000 / (i | 1);
                }
                if (n == 0) return;
                break;
            case 33:
                for (int i = 0, first = mixed(0); i < 1000000000 && n == 0; i++) {
                    if (mixed(cells[0]) != first) n = 1;
                    quotients[i & 7] += 1000 / (i | 1);
                }
                if (n == 0) return;
                break;
            case 34:
                for (int i = 0, last = 0; i < 1000000000 && n == 0; i++) {
                    n = last + cells[0];
                    if ((i & 1) == 0) quotients[1] += 1000 / (i | 1);
                    last = n;
                    if ((i & 3) == 0) quotients[2]++;
                }
                if (n == 0) return;
                break;
            case 35:  // in an array that is replaced
                for (int i = 0; i < 1000000000 && n == 0; i++) {
                    n = latest[i & 1];
                    quotients[i & 7] += 1000 / (i | 1);
                }
                if (n == 0) return;
                break;
            case 36:
                if (work(new int[5000]) == 5000) return;
                break;
            case 37:  // only the limit tells
                while (n < limit[0]) n++;
                if (n == Integer.MAX_VALUE) return;
                break;
            case 38:
                n = 1000000000;
                for (int i = 0; i < n; i++) n = cells[0] == 0 ? 1000000000 : 0;
                if (n != 0) return;
                break;
            case 39:  // in an array that is replaced, and has a name
                try {
                    shares(1000000000, 0);
                    return;
                } catch (ArithmeticException e) {
                }
                break;
            default:
                CommonValues p = this;
                while (p.ready == null) p = p.next == null ? this : this;
        }
        synchronized (lock) {
            ended++;
        }
    }
    static final Object lock = new Object();

    /** Its thread begins before the final field has a value, and waits for that. */
    static class Early extends Thread {
        final int[] data;
        boolean begun, ready;
        int sum;

        Early() {
            start();
            while (!begun) Thread.yield();
            data = new int[] {7};
            ready = true;
        }
        public void run() { sum = add(1) + add(-1); }
        private int add(int n) {
            if (n < 0) n += data[0];
            begun = true;
            while (!ready);
            return n + data[0];
        }
    }

    /** Looks for the second object only where the first search comes to an end. */
    static Object stuck(CommonValues p, boolean first) {
        Object found = null;
        if (first)
            found = p.next;
        else if (p == null)
            for (int n = 0;; n++);
        return found == p.next ? p : found;
    }

    /** Looks before and after a long calculation. */
    boolean isAnsweredMeanwhile() {
        if (ready != null) return false;
        int sum = 0;
        for (int i = 0; i < 10000000; i++) sum = sum * 31 + i;
        size = sum;
        return ready != null;
    }
    static boolean answers() throws InterruptedException {
        for (int i = 0; i < 50; i++) {
            final CommonValues p = new CommonValues();
            Thread other = new Thread() {
                public void run() {
                    try {
                        sleep(5);
                    } catch (InterruptedException e) {
                    }
                    p.ready = lock;
                }
            };
            other.start();
            boolean answered = p.isAnsweredMeanwhile();
            other.join();
            if (answered) return true;
        }
        return false;
    }

    static void waits() throws InterruptedException {
        final CommonValues all = new CommonValues();
        all.next = all;
        Thread[] threads = new Thread[WAITS];
        for (int i = 0; i < WAITS; i++) {
            final int how = i;
            threads[i] = new Thread() {
                public void run() { all.await(how); }
            };
            threads[i].start();
        }
        Thread never = new Thread() {
            public void run() { stuck(null, false); }
        };
        never.setDaemon(true);
        never.start();
        Thread.sleep(300);
        done = all.ready = box[1] = lock;
        state = all.size = 2;
        cells[0] = 1;
        divisor[0] = 0;
        places[0] = 2;
        linked[0] = null;
        limit[0] = Integer.MIN_VALUE;
        latest = new int[] {1, 1};
        for (int i = 0; i < WAITS; i++) threads[i].join();
        System.out.println("ended " + ended + ", still there: " + never.isAlive());
    }

    public static void main(String[] args) throws InterruptedException {
        CommonValues p = new CommonValues(), q = new CommonValues();
        p.next = q;
        q.next = p;
        System.out.println(twoLocals(p, p) + " " + twoLocals(p, q));
        System.out.println(p.twoFields(2) + " " + p.swappedRows(0) + " " + p.swappedRows(1));
        System.out.println(byCall(p) + " " + p.ofLock());
        System.out.println(p.cut(new byte[2], new char[2], new short[2], 0x123456) + " " + cut(new float[1], 0.1));
        System.out.println(p.stored(2) + " " + p.stored(5) + " " + p.moved(3));
        System.out.println(wide(1L << 33, 0) + " " + wide(1L << 33, 1) + " " + itself(5));
        System.out.println(diamond(17, 5, true) + " " + diamond(17, 5, false) + " " + p.loops(7));
        System.out.println(late(null, 1) + " " + late(null, 5) + " " + late(p, 1) + " " + count);
        int[] a = {7, 8, 9};
        int[] visited = new int[3];
        try {
            skips(null, visited);
        } catch (RuntimeException e) {
            System.out.println(visited[2] + " " + e);
        }
        System.out.println(unused(p, a, 1) + " " + unused(null, a, 1) + " " + unused(p, a, 2) + " " + unused(p, a, 3)
                           + " " + count);
        for (int i = -1; i < 4; i++) System.out.println(i + ": " + inHandler(a, i));
        System.out.println(castFirst(p, true) + " " + castFirst(a, true) + " " + castFirst("text", false));
        System.out.println(many(3, 5, 7) + " " + many(-3, 1 << 30, 77));
        waits();
        System.out.println("answered: " + answers());
        Early early = new Early();
        early.join();
        System.out.println(early.sum);
    }
}
