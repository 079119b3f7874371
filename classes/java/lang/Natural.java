package java.lang;

/** A whole number of any size, from 0 on, that changes in place. */
final class Natural {
    private static final long LOW = 0xFFFFFFFFL;

    private int[] words;  // lowest first
    private int count;  // of words in use: the last of them is not 0

    Natural(long value) {
        words = new int[8];
        while (value != 0) {
            words[count++] = (int) value;
            value >>>= 32;
        }
    }

    private Natural(Natural other) {
        words = (int[]) other.words.clone();
        count = other.count;
    }

    private void reserve(int n) {
        if (n <= words.length) return;
        int[] larger = new int[n + n / 2];
        System.arraycopy(words, 0, larger, 0, count);
        words = larger;
    }

    boolean isZero() { return count == 0; }

    /** How many bits it takes to write the number. */
    int bits() {
        if (count == 0) return 0;
        int bits = 32 * count;
        for (int top = words[count - 1]; top > 0; top <<= 1) bits--;
        return bits;
    }

    void multiplyAndAdd(int factor, int summand) {
        long carry = summand;
        for (int i = 0; i < count; i++) {
            carry += (words[i] & LOW) * factor;
            words[i] = (int) carry;
            carry >>>= 32;
        }
        if (carry != 0) {
            reserve(count + 1);
            words[count++] = (int) carry;
        }
    }

    void multiplyByPowerOfTen(int exponent) {
        for (; exponent >= 9; exponent -= 9) multiplyAndAdd(1000000000, 0);
        for (; exponent > 0; exponent--) multiplyAndAdd(10, 0);
    }

    void shiftLeft(int bits) {
        if (count == 0) return;
        int whole = bits >> 5;
        int part = bits & 31;
        reserve(count + whole + 1);
        words[count] = 0;
        for (int i = count; i >= 0; i--) {
            int below = part == 0 || i == 0 ? 0 : words[i - 1] >>> 32 - part;
            words[i + whole] = words[i] << part | below;
        }
        for (int i = 0; i < whole; i++) words[i] = 0;
        count += whole + 1;
        if (words[count - 1] == 0) count--;
    }

    void add(Natural other) {
        reserve(Math.max(count, other.count) + 1);
        while (count < other.count) words[count++] = 0;
        long carry = 0;
        for (int i = 0; i < count; i++) {
            carry += (words[i] & LOW) + (i < other.count ? other.words[i] & LOW : 0);
            words[i] = (int) carry;
            carry >>>= 32;
        }
        if (carry != 0) words[count++] = 1;
    }

    /** Takes off `other`, which is not the larger one. */
    void subtract(Natural other) {
        long borrow = 0;
        for (int i = 0; i < count; i++) {
            borrow += (words[i] & LOW) - (i < other.count ? other.words[i] & LOW : 0);
            words[i] = (int) borrow;
            borrow >>= 32;
        }
        while (count > 0 && words[count - 1] == 0) count--;
    }

    /** Below, at or above 0, as this number is smaller than, equal to or larger than `other`. */
    int compareTo(Natural other) {
        if (count != other.count) return count - other.count;
        for (int i = count - 1; i >= 0; i--) {
            if (words[i] != other.words[i]) return (words[i] & LOW) < (other.words[i] & LOW) ? -1 : 1;
        }
        return 0;
    }

    /** Compares the sum of this and `summand` with `other`. */
    int comparePlus(Natural summand, Natural other) {
        Natural sum = new Natural(this);
        sum.add(summand);
        return sum.compareTo(other);
    }

    /** The quotient, below 10; leaves the remainder. */
    int divideToDigit(Natural divisor) {
        int digit = 0;
        for (; compareTo(divisor) >= 0; digit++) subtract(divisor);
        return digit;
    }
}
