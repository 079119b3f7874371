package java.lang;

/**
 * Final, and its `toString` and `indexOf` do nothing but answer: the compiler drops calls whose result is
 * unused.
 */
public final class StringBuffer {
    private char[] value;
    private int count;
    private int shared;    // so many characters at the beginning belong to strings, too, and stay as they are
    private int capacity;  // that callers know: the array takes memory as it is needed

    public StringBuffer() { this(16); }

    public StringBuffer(int capacity) {
        value = new char[capacity];
        this.capacity = capacity;
    }

    public StringBuffer(String s) {
        count = s.length();
        value = new char[capacity = count + 16];
        s.copyTo(value, 0);
    }

    public synchronized int length() { return count; }

    public synchronized int capacity() { return capacity; }

    public synchronized void ensureCapacity(int least) {
        if (least > capacity) grow(least);
    }

    /** What adds characters asks for itself whether there is room, and holds the monitor. */
    private void grow(int least) {
        if (least > capacity) capacity = Math.max(least, 2 * capacity + 2);
        value = enlarge(value, least);
    }

    /** The array with room for so many characters, or a longer one that begins with its characters. */
    private static native char[] enlarge(char[] chars, int least);

    /**
     * Before characters from `index` on change: strings keep the array, and this buffer takes a new one with
     * the first `kept` characters.
     */
    private void own(int index, int kept) {
        if (index >= shared) return;
        char[] chars = new char[kept + 16];
        System.arraycopy(value, 0, chars, 0, kept);
        value = chars;
        shared = 0;
    }

    /** Cuts off, or appends characters of code 0. */
    public synchronized void setLength(int length) {
        if (length < 0) throw new StringIndexOutOfBoundsException(length);
        if (length < count) {
            own(length, length);  // first of all: there may be no memory
            count = length;
            return;
        }
        if (length > value.length) grow(length);
        while (count < length) value[count++] = 0;
    }

    private void check(int index) {
        if (index < 0 || index >= count) throw new StringIndexOutOfBoundsException(index);
    }

    public synchronized char charAt(int index) {
        check(index);
        return value[index];
    }

    public synchronized void setCharAt(int index, char c) {
        check(index);
        own(index, count);
        value[index] = c;
    }

    public synchronized void getChars(int begin, int end, char[] to, int toIndex) {
        if (begin < 0 || begin > end) throw new StringIndexOutOfBoundsException(begin);
        if (end > count) throw new StringIndexOutOfBoundsException(end);
        System.arraycopy(value, begin, to, toIndex, end - begin);
    }

    public synchronized StringBuffer append(String s) {
        if (s == null) s = "null";
        int length = s.length();
        if (length > value.length - count) grow(count + length);
        s.copyTo(value, count);
        count += length;
        return this;
    }

    public synchronized StringBuffer append(char[] chars, int offset, int length) {
        if (length < 0) throw new StringIndexOutOfBoundsException(length);
        if (offset < 0 || offset > chars.length - length) throw new ArrayIndexOutOfBoundsException();
        if (length > value.length - count) grow(count + length);
        System.arraycopy(chars, offset, value, count, length);
        count += length;
        return this;
    }

    public synchronized StringBuffer append(char c) {
        int index = count;
        if (index == value.length) grow(index + 1);
        count = index + 1;
        value[index] = c;
        return this;
    }

    public synchronized StringBuffer append(int i) {
        int length = Integer.textLength(i);
        if (length > value.length - count) grow(count + length);
        Integer.write(i, value, count + length);
        count += length;
        return this;
    }

    public StringBuffer append(Object o) { return append(String.valueOf(o)); }
    public StringBuffer append(char[] chars) { return append(chars, 0, chars.length); }
    public StringBuffer append(boolean b) { return append(String.valueOf(b)); }
    public StringBuffer append(long l) { return append(String.valueOf(l)); }
    public StringBuffer append(float f) { return append(String.valueOf(f)); }
    public StringBuffer append(double d) { return append(String.valueOf(d)); }

    public synchronized StringBuffer insert(int index, String s) {
        if (index < 0 || index > count) throw new StringIndexOutOfBoundsException(index);
        if (s == null) s = "null";
        int length = s.length();
        own(index, count);
        if (length > value.length - count) grow(count + length);
        System.arraycopy(value, index, value, index + length, count - index);
        s.copyTo(value, index);
        count += length;
        return this;
    }

    public StringBuffer insert(int index, Object o) { return insert(index, String.valueOf(o)); }
    public StringBuffer insert(int index, char[] chars) { return insert(index, String.valueOf(chars)); }
    public StringBuffer insert(int index, boolean b) { return insert(index, String.valueOf(b)); }
    public StringBuffer insert(int index, char c) { return insert(index, String.valueOf(c)); }
    public StringBuffer insert(int index, int i) { return insert(index, String.valueOf(i)); }
    public StringBuffer insert(int index, long l) { return insert(index, String.valueOf(l)); }
    public StringBuffer insert(int index, float f) { return insert(index, String.valueOf(f)); }
    public StringBuffer insert(int index, double d) { return insert(index, String.valueOf(d)); }

    public synchronized StringBuffer reverse() {
        own(0, count);
        for (int i = 0, k = count - 1; i < k; i++, k--) {
            char c = value[i];
            value[i] = value[k];
            value[k] = c;
        }
        return this;
    }

    public synchronized String toString() {
        shared = Math.max(shared, count);
        return new String(0, count, value);
    }
}
