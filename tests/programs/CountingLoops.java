/** Loops that only count: what they leave, wherever they begin and end. */
public class CountingLoops {
    private static final int MAX = Integer.MAX_VALUE, MIN = Integer.MIN_VALUE;

    private static int up(int from, int to, int by) {
        int sum = by, steps = 0, last = -1, fixed = 0, i;
        for (i = from; i < to; i++) {
            sum += by;
            steps -= 3;
            last = i;
            fixed = by + 2;
        }
        return ((sum * 31 + steps) * 31 + last) * 31 + fixed * 7 + i;
    }

    private static int down(int from, int to, int by) {
        int sum = by, before = 0, i;
        for (i = from; i > to; i--) {
            sum -= by;
            before = i + 5;
        }
        return (sum * 31 + before) * 31 + i;
    }

    private static int toZero(int from) {
        int rounds = 0;
        for (int i = from; i >= 0; i--) rounds++;
        return rounds;
    }

    private static int atLeastOnce(int i, int to) {
        int rounds = 0;
        do {
            rounds++;
            i++;
        } while (i < to);
        return rounds * 31 + i;
    }

    private static int nested(int n, int m) {
        int rounds = 0;
        for (int i = 0; i < n; i++)
            for (int j = i; j < m; j++) rounds += 2;
        return rounds;
    }

    /** What an inner loop adds is the same each time. */
    private static int regular(int n, int m) {
        int sum = 1, left = n, last = 0;
        for (int i = 0; i < n; i++) {
            for (int j = 0; j < 10; j++)
                for (int k = m; k > 0; k--) sum += 3;
            left -= 2;
            last = sum;
        }
        return (sum * 31 + left) * 31 + last;
    }

    /** Once the inner loops are computed, the outer one does nothing but count. */
    private static int whole(int from, int to, int by) {
        int sum = by, left = to, i, j = 0;
        for (i = from; i < to; i++) {
            for (j = 7; j > 0; j--)
                for (int k = 0; k < 10; k++) sum += by;
            left -= 2;
        }
        return ((sum * 31 + left) * 31 + i) * 31 + j;
    }

    private static int inEither(int n, boolean first) {
        int even = 0, all = 0;
        for (int i = 0; i < n; i++) {
            if ((i & 1) == 0) even++;
            all++;
        }
        return first ? even : all;
    }

    /** What nobody reads need not be known. */
    private static int unread(int n) {
        int hash = 1;
        float real = 1;
        long wide = n;
        for (int i = 0; i < n; i++) {
            hash = hash * 31 + i;
            real *= 1.5f;
            wide ^= wide << 3;
        }
        hash = n;
        return hash;
    }

    private static double others(int n) {
        double real = 0;
        long wide = 0;
        Object object = null;
        for (int i = 0; i < n; i++) {
            real += 0.1;
            wide += 3000000000L;
            object = "text";
        }
        return object == null ? -1 : real + wide;
    }

    private static int steps(int from, int to) {
        int rounds = 0;
        for (int i = from; i < to; i += 3) rounds++;
        for (int i = from; i != to; i++) rounds++;
        for (int i = from; i <= to; i++) rounds++;
        return rounds;
    }

    private static int seenByHandler(int n, int[] none) {
        int i = 0, sum = 0;
        try {
            for (; i < n; i++) sum += 4;
            sum += none[0];
        } catch (NullPointerException e) {
            return sum * 100 + i;
        }
        return -1;
    }

    private static volatile int turn;

    /** Ends only because somebody else changes the field. */
    private static int waits() {
        Thread other = new Thread() {
            public void run() { turn = 1; }
        };
        other.start();
        int rounds = 0;
        while (turn == 0) rounds = (rounds + 1) & 3;
        return turn;
    }

    public static void main(String[] arguments) {
        int[][] ranges = {{0, 10}, {0, 0}, {0, -1}, {5, 6}, {-3, 4}, {MAX - 5, MAX}, {MAX - 1, MAX}, {MAX, MAX}, {MAX, MIN},
                          {MIN, MIN + 4}, {MIN, MIN}, {0, 1000}, {-7, -2}};
        for (int r = 0; r < ranges.length; r++) {
            int from = ranges[r][0], to = ranges[r][1];
            System.out.println(up(from, to, 7) + " " + up(from, to, MAX) + " " + down(to, from, 5) + " " + whole(from, to, 7));
            if (from != MAX) System.out.println(atLeastOnce(from, to));
            if (to != MAX && to >= from) System.out.println(steps(from, to));
        }
        for (int n = -2; n < 9; n += 2)
            System.out.println(toZero(n) + " " + nested(n, 5) + " " + regular(n, 4) + " " + regular(3, n) + " " + inEither(n, true) + inEither(n, false) + " " + unread(n) + " "
                               + others(n) + " " + seenByHandler(n, null));
        System.out.println(waits());
    }
}
