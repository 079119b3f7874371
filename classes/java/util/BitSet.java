package java.util;

public final class BitSet implements Cloneable {
    private long[] words;

    public BitSet() { this(64); }

    public BitSet(int bits) {
        if (bits < 0) throw new NegativeArraySizeException(String.valueOf(bits));
        words = new long[bits + 63 >>> 6];
    }

    private void reach(int count) {
        if (count <= words.length) return;
        long[] larger = new long[Math.max(count, 2 * words.length)];
        System.arraycopy(words, 0, larger, 0, words.length);
        words = larger;
    }

    private static void check(int bit) {
        if (bit < 0) throw new IndexOutOfBoundsException(String.valueOf(bit));
    }

    public synchronized void set(int bit) {
        check(bit);
        reach((bit >> 6) + 1);
        words[bit >> 6] |= 1L << (bit & 63);
    }

    public synchronized void clear(int bit) {
        check(bit);
        if (bit >> 6 < words.length) words[bit >> 6] &= ~(1L << (bit & 63));
    }

    public synchronized boolean get(int bit) {
        check(bit);
        return bit >> 6 < words.length && (words[bit >> 6] & 1L << (bit & 63)) != 0;
    }

    public synchronized void and(BitSet set) {
        for (int i = 0; i < words.length; i++) words[i] &= i < set.words.length ? set.words[i] : 0;
    }

    public synchronized void or(BitSet set) {
        reach(set.words.length);
        for (int i = 0; i < set.words.length; i++) words[i] |= set.words[i];
    }

    public synchronized void xor(BitSet set) {
        reach(set.words.length);
        for (int i = 0; i < set.words.length; i++) words[i] ^= set.words[i];
    }

    /** The room in bits, not the number of those set. */
    public int size() { return words.length << 6; }

    public int hashCode() {
        long hash = 1234;
        for (int i = words.length; --i >= 0;) hash ^= words[i] * (i + 1);
        return (int) (hash >> 32 ^ hash);
    }

    /** Whether the same bits are set. */
    public boolean equals(Object other) {
        if (!(other instanceof BitSet)) return false;
        long[] a = words;
        long[] b = ((BitSet) other).words;
        for (int i = 0; i < Math.max(a.length, b.length); i++) {
            if ((i < a.length ? a[i] : 0) != (i < b.length ? b[i] : 0)) return false;
        }
        return true;
    }

    public Object clone() {
        BitSet copy = new BitSet(0);
        copy.words = (long[]) words.clone();
        return copy;
    }

    public String toString() {
        StringBuffer text = new StringBuffer("{");
        for (int i = 0; i < size(); i++) {
            if (!get(i)) continue;
            if (text.length() > 1) text.append(", ");
            text.append(i);
        }
        return text.append('}').toString();
    }
}
