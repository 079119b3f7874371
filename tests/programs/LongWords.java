// run:
// run: VORL_COMPILEOPT=QUD_DU
/** Longs of which one word is enough, and their neighbours of which it is not. */
public class LongWords {
    static final long[] LONGS = {0, 1, -1, 2, 7, 8, -8, 9, 10, 255, 1L << 31, -(1L << 31), (1L << 31) - 1, 1L << 32, 1L << 33,
        -(1L << 32), 4294967295L, 4294967288L, 0x123456789ABCDEFL, 0x7FFFFFFF00000000L, 0x80000000L << 32 | 1, Long.MAX_VALUE,
        Long.MIN_VALUE, Long.MIN_VALUE + 1};
    static long sum;
    static long field = 88172645463325252L;

    static void add(long x) { sum = 31 * sum + (x ^ x >>> 29); }
    static void add(boolean b) { sum = 3 * sum + (b ? 1 : 2); }

    // ---- Branches on bits, ranges and remainders
    static void compares(long v, long w, int i, int k) {
        if ((v & 1) == 1) add(1);
        if ((v & 8) != 8) add(2);
        if ((v & 8) == 1) add(3);
        if ((v & 12) == 8) add(4);
        if ((v & 0xFFFFFFFFL) == (w & 0xFFFFFFFFL)) add(5);
        if ((v & 0xFFFFFFFFL) < (w & 0xFFFFFFFFL)) add(6);
        if ((v & 0x80000000L) == 0x80000000L) add(7);
        if ((v & 0x80000000L) != 0) add(8);
        if ((v & 1L << 40) != 0) add(9);
        if (v >>> 32 == w >>> 32) add(10);
        if (v >>> 32 > w >>> 32) add(11);
        if (v >>> 33 > w >>> 40) add(12);
        if (v >> 32 >= w >> 32) add(13);
        if (v >> 32 == -1) add(14);
        if ((long) i < k) add(15);
        if (i == w) add(16);
        if (i == (w & 255)) add(17);
        if ((i & 4) == 4) add(18);
        if ((i & Integer.MIN_VALUE) == Integer.MIN_VALUE) add(19);
        if ((i & 6) != 6) add(20);
        if (v % 2 == 0) add(21);
        if (v % 8 != 0) add(22);
        if (v % 1024 == 0 || w % (1 << 30) == 0) add(23);
        if (v % 4 == 1) add(24);
        if (v % 4 == -1) add(25);
        long rest = v % 16;
        if (rest == 0) add(26);
        add(rest);
        v = v % 2;
        if (v == 0) add(27);
        add(v);
    }

    static void constants(long v) {
        add(v == 0); add(v != 1); add(v == -1); add(v == 4294967296L); add(v == 0x7FFFFFFF00000000L);
        add(v < 0); add(v <= 0); add(v > 0); add(v >= 0);
        add(v < 10); add(v <= 9); add(v > 9); add(v >= 10); add(v > -1); add(v <= -1);
        add(v <= 4294967295L); add(v > 4294967295L); add(v > Long.MAX_VALUE - 1); add(v <= Long.MAX_VALUE);
        add(v <= Long.MIN_VALUE); add(v > Long.MIN_VALUE);
        add(0 < v); add(10 >= v); add(4294967295L < v);
    }

    // ---- Only a word of the result is wanted
    static int smaller(int i, long v) {  // it takes the place of the index
        i = (int) Math.min(v, LONGS[i]);
        return i + (int) v;
    }
    static int low(long v, long w, int i) {
        int r = (int) (v + w * i - (v & w)) ^ (int) -v;
        r += (int) (v << 3) - (int) (v << 32) + (int) (v << 40) * 5;
        r ^= (int) (v >>> 16) + (int) (v >> 5) + (int) (v >>> 32) * 3 + (int) (v >> 32) + (int) (v >>> 45) + (int) (w >> 63);
        r += (int) ((v ^ w) >>> 32) + (int) ((v | 5) >> 40) + (int) (((long) i) >>> 32) + (int) ((v + w) >>> 32);
        r ^= (int) ((v ^ w) >>> 16) + (int) ((v & w) >> 7) * 3 + (int) ((v | w) / 3) + (int) (-v % 11) + (int) ((v ^ i) >>> i);
        r ^= (byte) (v >>> 56) + (short) v + (char) (w >>> 8) + ((int) v & 0xFF);
        return r + (int) (v ^ v >>> 32) + (int) (v / 3) + (int) (v % 8) + (int) (v / 8);
    }

    // The mask of the low word is 0; the int takes the place of the long's high word.
    static int small = 9;
    static int masked() { return (int) (LONGS[18] & 1L << 63) + 5; }
    static int shiftedBy(double[] by, int i) { return 1 << (long) by[i]; }
    static int shiftedBy(int n) { return 1 << (LONGS[9] & -1L << 32) + n; }
    static byte[] bytes = new byte[2];
    static short[] shorts = new short[2];
    void count() {
        long v = 0xC0000005L;
        int n = -(bytes[1] >> 2);
        shorts[1] = (short) ((int) (v >>> n) + small);
    }
    static class Idle extends LongWords { void count() { } }  // so that calls stay calls

    // Copies of which both words are read, though only one of the result is wanted.
    long seed;
    int next(int bits) {
        seed = seed * 0x5DEECE66DL + 11 & (1L << 48) - 1;
        return (int) (seed >>> 48 - bits);
    }
    static int next(long[] seed, int i) {
        long next = seed[i] * 0x5DEECE66DL + 11 & (1L << 48) - 1;
        seed[i] = next;
        return (int) (next >>> 16) + (int) (next / 7) + (int) (next % 7) + (int) seed[i + 1] + (int) (seed[i] >>> 32);
    }

    // The high word goes round and round, but nobody reads it; in the second one at the end.
    static int hash(long[] values) {
        long h = 17;
        for (int i = 0; i < values.length; i++) h = 31 * h + (values[i] ^ values[i] >>> 32);
        return (int) h;
    }
    static long hashLater(long[] values, boolean whole) {
        long h = 17;
        for (int i = 0; i < values.length; i++) {
            h = 31 * h + values[i];
            if (values[i] == 10) h <<= 2;
        }
        if (whole) return h;
        return (int) h;
    }

    // A handler needs what the way without exception does not.
    static long handled(long v, int[] array, int i) {
        long kept = v * 3;
        int r = 0;
        try {
            kept = v * 5 + 1;
            r = array[i];
            kept = v ^ 7;
            r += (int) kept;
            r += array[i + 1];
            kept = 1;
        } catch (ArrayIndexOutOfBoundsException e) {
            return kept + r;
        }
        return r + (int) kept;
    }

    // ---- Powers of two, masks and shifts that move whole words
    static void powers(long v, int i) {
        add(v / 2); add(v % 2); add(v / 4); add(v % 4); add(v / 1024); add(v % 1024); add(v / (1 << 30)); add(v % (1 << 30));
        add(v / (1L << 31)); add(v % (1L << 31)); add(v / (1L << 40)); add(v % (1L << 40)); add(v / -8); add(v % -8); add(v / 1);
        add(v & 0xFFFFFFFFL); add(v & ~0xFFFFFFFFL); add(v | 0xFFFFFFFFL); add(v ^ 0xFFFFFFFFL); add(v & -16); add(v ^ -1);
        add(v << 32); add(v << 37); add(v >>> 32); add(v >>> 37); add(v >> 32); add(v >> 37); add(v << 63); add(v >> 63);
        add(i & 0xFFFFFFFFL); add((i & 0xFFFFFFFFL) << 32 | i & 0xFFFFFFFFL); add((long) i << 32); add((long) i >>> 32);
        add(v * 8); add(v * 1); add(v * 0); add(v + 0); add(v * 31); add(v * 0x5DEECE66DL); add(v - 0);
        v >>>= 32; add(v); v <<= 33; add(v); v /= 16; add(v); v %= 64; add(v); v &= 15; add(v);
    }

    static int loops(long v) {
        int steps = 0;
        for (long n = v & 0xFFFFF; n > 1; steps++) n = n % 2 == 0 ? n / 2 : 3 * n + 1;
        for (long n = v; n != 0; n >>>= 1) if ((n & 1) == 1) steps++;
        for (long n = v; n != 0; n &= n - 1) steps += 3;
        for (long n = v | 1L << 62; (n & 1) == 0; n >>>= 1) steps += (int) (n >>> 32);
        for (long n = v & 63; n >= 0; n--) steps += (int) n;
        return steps;
    }

    // What is stored and read again at once: the copy's reader may come after the original has changed.
    static int stores(int a, int b) {
        int x = a, y = 0, kept = 0;
        for (int i = 0; i < 9; i++) {
            int t = x + b;
            x = t;
            if ((t & 1) == 1) x = x * 3;
            y += t;
            int old = x;
            x = old - i;
            kept ^= old;
            if (x != 0) y++;
        }
        return x * 31 + y * 7 + kept;
    }

    static void shared(long v) {
        field ^= field << 13; field ^= field >>> 7; field ^= field << 17;
        add(field); add((int) field); add((int) (field >>> 32)); add((field & 1) == 1);
        field += v;
        if (field % 2 == 0) field /= 2;
    }

    // ---- One of its own words
    static long byHighWord(long v) {
        if (v == 0) return sum;
        v += 3;
        v = v * (int) (v >> 32);
        return v;
    }
    // The high word finds an element and dies with the difference; the low one is still wanted.
    static int byDyingWord(long[] array) {
        long v = 0x80000000L, zero = 0;
        v = zero + array[0];
        long difference = v - array[(int) (v >>> 32)];
        int high = (int) (difference >>> 32);
        return high * 31 + (int) v;
    }

    // ---- Longs that are ints: the high word of the carry is 0 in every round, or in all but the first
    static long carries(int[] words, int by, long carry) {
        long factor = by & 0xFFFFFFFFL;
        for (int i = 0; i < words.length; i++) {
            long t = (words[i] & 0xFFFFFFFFL) * factor + carry;
            words[i] = (int) t;
            carry = t >>> 32;
        }
        return carry;
    }
    static long carries(int[] words, int by) { return carries(words, by, by >>> 1 & 0xFFFFFFFFL); }
    static long products(int[] words, int by) {
        long factor = by;
        long sum = 0;
        for (int i = 0; i < words.length; i++) sum = sum * 3 + factor * words[i] + (words[i] & 0xFFFFFFFFL) * factor;
        return sum;
    }
    static long withProduct(int[] words, long v) {
        long word = words[0] & 0xFFFFFFFFL;
        v += word * 15;
        return v;
    }
    static long withElement(long[] array, long v) {  // which is found by the int that it is added to
        long index = v & 7;
        return index + array[(int) index];
    }

    public static void main(String[] args) {
        int[] array = {1, 2, 3};
        for (int round = 0; round < 3; round++) {
            for (int a = 0; a < LONGS.length; a++) {
                long v = LONGS[a];
                constants(v);
                powers(v, (int) v);
                add(loops(v)); add(byHighWord(v)); add(byDyingWord(new long[] {v & 0x1FFFFFFFFL, 7}));
                add(smaller(a ^ 1, v));
                shared(v);
                add(masked()); add(shiftedBy(a)); add(shiftedBy(new double[] {a, 7}, a & 1));
                bytes[1] = (byte) (-4 * a - 1);
                (a % 9 == 8 ? new Idle() : new LongWords()).count();
                add(shorts[1]);
                for (int b = 0; b < LONGS.length; b++) {
                    compares(v, LONGS[b], (int) v, (int) LONGS[b]);
                    add(low(v, LONGS[b], a - b));
                    add(stores((int) v, (int) LONGS[b]));
                }
                for (int i = -1; i < 4; i++) add(handled(v, array, i));
                int[] words = {(int) v, -1, (int) (v >>> 32), 1 << 31};
                add(carries(words, a - 3) + carries(words, -1, v) + withProduct(words, a) + products(words, (int) v) + withElement(LONGS, v));
                for (int i = 0; i < words.length; i++) add(words[i]);
                long[] seed = {v, v >>> 7};
                LongWords random = new LongWords();
                random.seed = v;
                for (int i = 0; i < 3; i++) add(next(seed, 0) * random.next(32) + random.next(7));
                System.out.println(v + " " + sum);
            }
            add(hash(LONGS)); add(hashLater(LONGS, false)); add(hashLater(LONGS, true));
            System.out.println(sum);
        }
    }
}
