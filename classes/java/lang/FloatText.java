package java.lang;

/**
 * Floating-point numbers as text and back, exactly: printed are the fewest digits, but at least two, that
 * only this number reads back from; read is the number nearest to the text.
 *
 * A type is given by the bits of its significand, the hidden one included, and the exponent of its smallest
 * number.
 */
final class FloatText {
    private FloatText() {}

    /**
     * The text for a number that has few digits and needs no exponent, else null. Product and quotient are
     * rounded once: the first decimal that reads back as the number is its text, for none of up to 15 digits
     * has another so near.
     */
    static String printShort(double number) {
        if (number < 1e-3 || number >= 1e7) return null;
        int power = 10;
        for (int places = 1; places < 9 && number * power < 1e9; places++, power *= 10) {
            int all = (int) (number * power + 0.5);
            if ((double) all / power != number) continue;
            char[] digits = new char[Integer.textLength(all)];
            Integer.write(all, digits, digits.length);
            return layOut(digits, digits.length, digits.length - places);
        }
        return null;
    }

    /** The text for significand x 2^exponent, both above 0 in the form that the type keeps them. */
    static String print(long significand, int exponent, int precision, int leastExponent) {
        // The number is rest / unit. Every number nearer to it than `above` / unit and `below` / unit reads
        // back as it; so do those in just this distance when the significand is even.
        Natural rest = new Natural(significand);
        Natural unit = new Natural(1);
        Natural above = new Natural(1);
        Natural below = new Natural(1);
        boolean closeBelow = significand == 1L << precision - 1 && exponent > leastExponent;
        int scale = closeBelow ? 2 : 1;
        rest.shiftLeft(scale + Math.max(exponent, 0));
        unit.shiftLeft(scale + Math.max(-exponent, 0));
        above.shiftLeft(scale - 1 + Math.max(exponent, 0));
        below.shiftLeft(Math.max(exponent, 0));
        int inclusive = (significand & 1) == 0 ? 0 : 1;

        // Makes it 0.ddd x 10^point. The first guess is right or one too small.
        int point =
            (int) Math.ceil((exponent + new Natural(significand).bits() - 1) * 0.30102999566398 - 1e-10);
        unit.multiplyByPowerOfTen(point);
        rest.multiplyByPowerOfTen(-point);
        above.multiplyByPowerOfTen(-point);
        below.multiplyByPowerOfTen(-point);
        if (rest.comparePlus(above, unit) >= inclusive) {
            unit.multiplyAndAdd(10, 0);
            point++;
        }

        char[] digits = new char[20];
        int count = 0;
        boolean low;  // the digits so far read back as the number,
        boolean high;  // or they do when the last one is raised
        int digit;
        do {
            rest.multiplyAndAdd(10, 0);
            above.multiplyAndAdd(10, 0);
            below.multiplyAndAdd(10, 0);
            digit = rest.divideToDigit(unit);
            low = below.compareTo(rest) >= inclusive;
            high = rest.comparePlus(above, unit) >= inclusive;
            digits[count++] = (char) ('0' + digit);
        } while (!low && !high);

        if (count > 1) {
            int raised = (digit & 1) != 0 ? 0 : 1;  // in the middle between both, the even one
            if (high && (!low || rest.comparePlus(rest, unit) >= raised)) digits[count - 1]++;
        } else {
            // One would do; of two digits, take the nearest.
            if (digit == 0) {
                rest.multiplyAndAdd(10, 0);
                digit = rest.divideToDigit(unit);
                point--;
            }
            rest.multiplyAndAdd(10, 0);
            int both = 10 * digit + rest.divideToDigit(unit);
            if (rest.comparePlus(rest, unit) >= 0) both++;
            if (both == 100) {
                both = 10;
                point++;
            }
            digits[0] = (char) ('0' + both / 10);
            digits[1] = (char) ('0' + both % 10);
            count = both % 10 == 0 ? 1 : 2;
        }
        return layOut(digits, count, point);
    }

    /** From 10^-3 to below 10^7 as a plain number, else with an exponent. */
    private static String layOut(char[] digits, int count, int point) {
        StringBuffer text = new StringBuffer(26);
        int whole = point > -3 && point <= 7 ? point : 1;  // digits before the point
        if (whole <= 0) {
            text.append("0.");
            for (int i = whole; i < 0; i++) text.append('0');
            text.append(digits, 0, count);
        } else {
            for (int i = 0; i < whole; i++) text.append(i < count ? digits[i] : '0');
            text.append('.');
            if (count > whole) {
                text.append(digits, whole, count - whole);
            } else {
                text.append('0');
            }
        }
        if (whole != point) text.append('E').append(point - 1);
        return text.toString();
    }

    /** The bits of the number that `text` names. */
    static long parse(String text, int precision, int leastExponent) {
        String s = text.trim();
        int length = s.length();
        int i = 0;
        boolean negative = s.startsWith("-");
        if (negative || s.startsWith("+")) i++;
        int signBit = precision == 24 ? 31 : 63;
        long sign = negative ? 1L << signBit : 0;
        long infinity = (1L << signBit) - (1L << precision - 1);
        if (s.startsWith("Infinity", i) && length == i + 8) return sign | infinity;
        if (s.startsWith("NaN", i) && length == i + 3) return infinity | 1L << precision - 2;

        Natural number = new Natural(0);
        int digits = 0;  // all
        int point = -1;  // how many of them stand before the point
        for (; i < length; i++) {
            char c = s.charAt(i);
            if (c == '.' && point < 0) {
                point = digits;
            } else if (c >= '0' && c <= '9') {
                number.multiplyAndAdd(10, c - '0');
                digits++;
            } else {
                break;
            }
        }
        if (digits == 0) throw new NumberFormatException(text);
        long exponent = point < 0 ? 0 : point - digits;
        if (i < length && (s.charAt(i) == 'e' || s.charAt(i) == 'E')) {
            boolean minus = s.startsWith("-", ++i);
            if (minus || s.startsWith("+", i)) i++;
            int first = i;
            int value = 0;
            for (; i < length && s.charAt(i) >= '0' && s.charAt(i) <= '9'; i++) {
                value = Math.min(10 * value + s.charAt(i) - '0', 100000000);
            }
            if (i == first) throw new NumberFormatException(text);
            exponent += minus ? -value : value;
        }
        if (i < length) throw new NumberFormatException(text);

        if (number.isZero() || exponent + digits < -400) return sign;
        if (exponent + number.bits() / 4 > 400) return sign | infinity;
        long bits = nearest(number, (int) exponent, precision, leastExponent);
        return sign | (bits < 0 || bits > infinity ? infinity : bits);
    }

    /**
     * number x 10^exponent, rounded to the type; a number that is too large gives bits at or above
     * infinity's, up to the sign bit.
     */
    private static long nearest(Natural number, int exponent, int precision, int leastExponent) {
        Natural divisor = new Natural(1);
        number.multiplyByPowerOfTen(exponent);
        divisor.multiplyByPowerOfTen(-exponent);

        // 2^size <= number / divisor < 2^(size + 1), or one less.
        int size = number.bits() - divisor.bits();
        if (size > 1025) return Long.MAX_VALUE;
        int binary = Math.max(size - precision + 1, leastExponent);  // exponent of the result's last bit
        // Bring the quotient below 2, so that its bits come out one by one, then one more for those of one
        // less.
        divisor.shiftLeft(Math.max(binary + precision - 1, 0));
        number.shiftLeft(Math.max(-(binary + precision - 1), 0));
        if (number.compareTo(divisor) < 0 && binary > leastExponent) {
            number.shiftLeft(1);
            binary--;
        }
        long significand = 0;
        for (int i = 0; i < precision; i++) {
            significand <<= 1;
            if (number.compareTo(divisor) >= 0) {
                number.subtract(divisor);
                significand++;
            }
            number.shiftLeft(1);
        }
        int half = number.compareTo(divisor);
        if (half > 0 || half == 0 && (significand & 1) != 0) significand++;
        // A significand that grew by a bit, or lacks the hidden one, changes the exponent by itself.
        return ((long) (binary - leastExponent) << precision - 1) + significand;
    }
}
