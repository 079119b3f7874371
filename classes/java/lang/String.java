package java.lang;

/**
 * The first three fields are fixed: the machine and the compiler read them.
 *
 * Every method tests its ranges before it touches a character: the compiler leaves out the bounds checks on
 * char arrays in this class, on the callers' arrays too.
 */
public final class String {
    private final char[] value;  // may be shared with other strings, never changes
    private final int offset;
    private final int count;

    public String() { this(0, 0, new char[0]); }

    public String(String s) { this(s.offset, s.count, s.value); }

    public String(char[] chars) { this(0, chars.length, copy(chars, 0, chars.length)); }

    public String(char[] chars, int offset, int count) { this(0, count, copy(chars, offset, count)); }

    public String(StringBuffer buffer) { this(buffer.toString()); }

    public String(byte[] utf8) { this(utf8, 0, utf8.length); }

    /** Takes the bytes for UTF-8; U+FFFD stands for each that does not fit in. */
    public String(byte[] utf8, int offset, int count) {
        checkRange(offset, count, utf8.length);
        char[] chars = new char[count];
        int n = 0;
        for (int i = offset, end = offset + count; i < end;) {
            int b = utf8[i++] & 0xFF;
            int more = b < 0x80 ? 0 : b < 0xC2 ? -1 : b < 0xE0 ? 1 : b < 0xF0 ? 2 : b < 0xF5 ? 3 : -1;
            int code = more <= 0 ? b : b & 0x3F >> more;
            if (i + more > end) more = -1;
            for (int k = 0; k < more; k++) {
                if ((utf8[i + k] & 0xC0) != 0x80) {
                    more = -1;
                    break;
                }
                code = code << 6 | utf8[i + k] & 0x3F;
            }
            if (more == 2 && code < 0x800 || more == 3 && (code < 0x10000 || code > 0x10FFFF)) more = -1;
            if (more < 0) {
                chars[n++] = '\uFFFD';
            } else if (code >= 0x10000) {
                chars[n++] = (char) (0xD7C0 + (code >> 10));
                chars[n++] = (char) (0xDC00 + (code & 0x3FF));
                i += more;
            } else {
                chars[n++] = (char) code;
                i += more;
            }
        }
        this.value = chars;
        this.offset = 0;
        this.count = n;
    }

    /** Shares `value`, which nobody may change any more. */
    String(int offset, int count, char[] value) {
        this.value = value;
        this.offset = offset;
        this.count = count;
    }

    private static char[] copy(char[] chars, int offset, int count) {
        checkRange(offset, count, chars.length);
        char[] result = new char[count];
        System.arraycopy(chars, offset, result, 0, count);
        return result;
    }

    private static void checkRange(int offset, int count, int length) {
        if (offset < 0) throw new StringIndexOutOfBoundsException(offset);
        if (count < 0) throw new StringIndexOutOfBoundsException(count);
        if (offset > length - count) throw new StringIndexOutOfBoundsException(offset + count);
    }

    public int length() { return count; }

    public char charAt(int index) {
        if (index < 0 || index >= count) throw new StringIndexOutOfBoundsException(index);
        return value[offset + index];
    }

    public void getChars(int begin, int end, char[] to, int toIndex) {
        if (begin < 0) throw new StringIndexOutOfBoundsException(begin);
        if (end > count) throw new StringIndexOutOfBoundsException(end);
        if (begin > end) throw new StringIndexOutOfBoundsException(end - begin);
        System.arraycopy(value, offset + begin, to, toIndex, end - begin);
    }

    /** All characters, to where there is room for them. */
    void copyTo(char[] to, int index) { System.arraycopy(value, offset, to, index, count); }

    public char[] toCharArray() { return copy(value, offset, count); }

    /** In UTF-8. */
    public byte[] getBytes() {
        char[] chars = value;
        byte[] bytes = new byte[count];
        int n = 0;
        for (; n < bytes.length; n++) {
            char c = chars[offset + n];
            if (c >= 0x80) break;
            bytes[n] = (byte) c;
        }
        if (n == count) return bytes;

        int i = offset + n;
        int end = offset + count;
        byte[] all = new byte[n + 3 * (end - i)];
        System.arraycopy(bytes, 0, all, 0, n);
        while (i < end) {
            int c = chars[i++];
            if (c >= 0xD800 && c < 0xE000) {
                boolean pair = c < 0xDC00 && i < end && chars[i] >= 0xDC00 && chars[i] < 0xE000;
                c = pair ? 0x10000 + (c - 0xD800 << 10) + (chars[i++] - 0xDC00) : '?';
            }
            if (c < 0x80) {
                all[n++] = (byte) c;
                continue;
            }
            if (c < 0x800) {
                all[n++] = (byte) (0xC0 | c >> 6);
            } else {
                if (c < 0x10000) {
                    all[n++] = (byte) (0xE0 | c >> 12);
                } else {
                    all[n++] = (byte) (0xF0 | c >> 18);
                    all[n++] = (byte) (0x80 | c >> 12 & 0x3F);
                }
                all[n++] = (byte) (0x80 | c >> 6 & 0x3F);
            }
            all[n++] = (byte) (0x80 | c & 0x3F);
        }
        bytes = new byte[n];
        System.arraycopy(all, 0, bytes, 0, n);
        return bytes;
    }

    public boolean equals(Object other) {
        if (this == other) return true;
        if (!(other instanceof String)) return false;
        String s = (String) other;
        return count == s.count && matches(0, s, 0, count);
    }

    public boolean equalsIgnoreCase(String s) {
        return s != null && count == s.count && matchesIgnoringCase(0, s, 0, count);
    }

    public boolean regionMatches(int index, String s, int sIndex, int length) {
        return regionMatches(false, index, s, sIndex, length);
    }

    public boolean regionMatches(boolean ignoreCase, int index, String s, int sIndex, int length) {
        if (index < 0 || sIndex < 0 || index > (long) count - length || sIndex > (long) s.count - length)
            return false;
        if (length < 0) return true;  // and far behind the end, where sums wrap
        return ignoreCase ? matchesIgnoringCase(index, s, sIndex, length) : matches(index, s, sIndex, length);
    }

    /** Both ranges lie within their strings. */
    private boolean matches(int index, String s, int sIndex, int length) {
        char[] a = value;
        char[] b = s.value;
        int i = offset + index;
        int k = s.offset + sIndex;
        for (int end = i + length; i < end; i++, k++) {
            if (a[i] != b[k]) return false;
        }
        return true;
    }

    private boolean matchesIgnoringCase(int index, String s, int sIndex, int length) {
        char[] a = value;
        char[] b = s.value;
        int i = offset + index;
        int k = s.offset + sIndex;
        for (int end = i + length; i < end; i++, k++) {
            if (a[i] == b[k]) continue;
            char x = Character.toUpperCase(a[i]);
            char y = Character.toUpperCase(b[k]);
            if (x != y && Character.toLowerCase(x) != Character.toLowerCase(y)) return false;
        }
        return true;
    }

    /**
     * Below, at or above 0, as this string comes before, with or after `s` in the order of character codes.
     */
    public int compareTo(String s) {
        int n = Math.min(count, s.count);
        char[] a = value;
        char[] b = s.value;
        for (int i = offset, k = s.offset, end = i + n; i < end; i++, k++) {
            if (a[i] != b[k]) return a[i] - b[k];
        }
        return count - s.count;
    }

    public int hashCode() {
        char[] chars = value;
        int hash = 0;
        for (int i = offset, end = i + count; i < end; i++) hash = 31 * hash + chars[i];
        return hash;
    }

    public boolean startsWith(String s) { return startsWith(s, 0); }

    public boolean startsWith(String s, int from) {
        return from >= 0 && from <= count - s.count && matches(from, s, 0, s.count);
    }

    public boolean endsWith(String s) { return startsWith(s, count - s.count); }

    public int indexOf(int c) { return indexOf(c, 0); }

    public int indexOf(int c, int from) {
        if (from >= count) return -1;
        char[] chars = value;
        for (int i = offset + Math.max(from, 0), end = offset + count; i < end; i++) {
            if (chars[i] == c) return i - offset;
        }
        return -1;
    }

    public int lastIndexOf(int c) { return lastIndexOf(c, count - 1); }

    public int lastIndexOf(int c, int from) {
        char[] chars = value;
        for (int i = Math.min(from, count - 1); i >= 0; i--) {
            if (chars[offset + i] == c) return i;
        }
        return -1;
    }

    public int indexOf(String s) { return indexOf(s, 0); }

    public int indexOf(String s, int from) {
        int last = count - s.count;
        if (from < 0) from = 0;
        if (from > last || s.count == 0) return from > last ? -1 : from;
        char[] chars = value;
        char[] text = s.value;
        int begin = s.offset;
        int length = s.count;
        char first = text[begin];
        for (int i = offset + from, end = offset + last; i <= end; i++) {
            if (chars[i] != first) continue;
            int n = 1;
            while (n < length && chars[i + n] == text[begin + n]) n++;
            if (n == length) return i - offset;
        }
        return -1;
    }

    public int lastIndexOf(String s) { return lastIndexOf(s, count); }

    public int lastIndexOf(String s, int from) {
        for (int i = Math.min(from, count - s.count); i >= 0; i--) {
            if (matches(i, s, 0, s.count)) return i;
        }
        return -1;
    }

    public String substring(int begin) { return substring(begin, count); }

    public String substring(int begin, int end) {
        if (begin < 0) throw new StringIndexOutOfBoundsException(begin);
        if (end > count) throw new StringIndexOutOfBoundsException(end);
        if (begin > end) throw new StringIndexOutOfBoundsException(end - begin);
        return begin == 0 && end == count ? this : new String(offset + begin, end - begin, value);
    }

    public String concat(String s) {
        if (s.count == 0) return this;
        char[] chars = new char[count + s.count];
        copyTo(chars, 0);
        s.copyTo(chars, count);
        return new String(0, chars.length, chars);
    }

    public String replace(char old, char replacement) {
        if (old == replacement || indexOf(old) < 0) return this;
        char[] chars = toCharArray();
        for (int i = 0; i < chars.length; i++) {
            if (chars[i] == old) chars[i] = replacement;
        }
        return new String(0, chars.length, chars);
    }

    public String toLowerCase() {
        char[] chars = toCharArray();
        for (int i = 0; i < chars.length; i++) chars[i] = Character.toLowerCase(chars[i]);
        return new String(0, chars.length, chars);
    }

    public String toUpperCase() {
        char[] chars = toCharArray();
        for (int i = 0; i < chars.length; i++) chars[i] = Character.toUpperCase(chars[i]);
        return new String(0, chars.length, chars);
    }

    /** Without the blanks and control characters at both ends. */
    public String trim() {
        int begin = 0;
        int end = count;
        while (begin < end && value[offset + begin] <= ' ') begin++;
        while (begin < end && value[offset + end - 1] <= ' ') end--;
        return substring(begin, end);
    }

    public String toString() { return this; }

    /** The one string of these characters that constants are, too. */
    public native String intern();

    public static String valueOf(Object object) { return object == null ? "null" : object.toString(); }
    public static String valueOf(char[] chars) { return new String(chars); }
    public static String valueOf(char[] chars, int offset, int count) {
        return new String(chars, offset, count);
    }
    public static String copyValueOf(char[] chars) { return new String(chars); }
    public static String copyValueOf(char[] chars, int offset, int count) {
        return new String(chars, offset, count);
    }
    public static String valueOf(boolean b) { return b ? "true" : "false"; }
    public static String valueOf(char c) { return new String(0, 1, new char[] {c}); }
    public static String valueOf(int i) { return Integer.toString(i); }
    public static String valueOf(long l) { return Long.toString(l); }
    public static String valueOf(float f) { return Float.toString(f); }
    public static String valueOf(double d) { return Double.toString(d); }
}
