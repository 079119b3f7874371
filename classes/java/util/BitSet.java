package java.util;

public final class BitSet implements Cloneable {
    private int[] words;  // always an even number

    public BitSet() { this(64); }

    public BitSet(int bits) {
        if (bits < 0) throw new NegativeArraySizeException(String.valueOf(bits));
        words = new int[(bits + 63 >>> 6) * 2];
    }

    private void reach(int count) {
        if (count <= words.length) return;
        int[] larger = new int[2 * Math.max(count + 1 >> 1, words.length)];
        System.arraycopy(words, 0, larger, 0, words.length);
        words = larger;
    }

    private static void check(int bit) {
        if (bit < 0) throw new IndexOutOfBoundsException(String.valueOf(bit));
    }

    public synchronized void set(int bit) {
        check(bit);
        reach((bit >> 5) + 1);
        words[bit >> 5] |= 1 << bit;
    }

    public synchronized void clear(int bit) {
        check(bit);
        if (bit >> 5 < words.length) words[bit >> 5] &= ~(1 << bit);
    }

    public synchronized boolean get(int bit) {
        check(bit);
        return bit >> 5 < words.length && (words[bit >> 5] & 1 << bit) != 0;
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
    public int size() { return words.length << 5; }

    public int hashCode() {
        long hash = 1234;
        for (int i = words.length / 2; --i >= 0;) {
            long pair = (long) words[2 * i + 1] << 32 | words[2 * i] & 0xffffffffL;
            hash ^= pair * (i + 1);
        }
        return (int) (hash >> 32 ^ hash);
    }

    /** Whether the same bits are set. */
    public boolean equals(Object other) {
        if (!(other instanceof BitSet)) return false;
        int[] a = words;
        int[] b = ((BitSet) other).words;
        for (int i = 0; i < Math.max(a.length, b.length); i++) {
            if ((i < a.length ? a[i] : 0) != (i < b.length ? b[i] : 0)) return false;
        }
        return true;
    }

    public Object clone() {
        BitSet copy = new BitSet(0);
        copy.words = (int[]) words.clone();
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
