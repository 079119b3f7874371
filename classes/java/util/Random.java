package java.util;

/** The sequence for a seed is part of the language's documents. */
public class Random {
    private long seed;  // 48 bits; the first field: the compiler reads and writes it by its place
    private double nextGaussian;
    private boolean haveNextGaussian;

    public Random() { this(System.currentTimeMillis()); }

    public Random(long seed) { setSeed(seed); }

    public synchronized void setSeed(long seed) {
        this.seed = (seed ^ 0x5DEECE66DL) & (1L << 48) - 1;
        haveNextGaussian = false;
    }

    protected synchronized int next(int bits) {
        seed = seed * 0x5DEECE66DL + 0xBL & (1L << 48) - 1;
        return (int) (seed >>> 48 - bits);
    }

    public void nextBytes(byte[] bytes) {
        for (int i = 0, random = 0; i < bytes.length; i++, random >>= 8) {
            if ((i & 3) == 0) random = next(32);
            bytes[i] = (byte) random;
        }
    }

    public int nextInt() { return next(32); }

    public long nextLong() { return ((long) next(32) << 32) + next(32); }

    public float nextFloat() { return next(24) / (float) (1 << 24); }

    public double nextDouble() { return (((long) next(26) << 27) + next(27)) / (double) (1L << 53); }

    public synchronized double nextGaussian() {
        if (haveNextGaussian) {
            haveNextGaussian = false;
            return nextGaussian;
        }
        double v1;
        double v2;
        double s;
        do {
            v1 = 2 * nextDouble() - 1;
            v2 = 2 * nextDouble() - 1;
            s = v1 * v1 + v2 * v2;
        } while (s >= 1);
        double norm = Math.sqrt(-2 * Math.log(s) / s);
        nextGaussian = v2 * norm;
        haveNextGaussian = true;
        return v1 * norm;
    }
}
