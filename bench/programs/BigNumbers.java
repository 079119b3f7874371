/** Numbers of any length: products, sums, and their decimal digits. */
public class BigNumbers extends Kernel {
    static class Natural {
        private static final int BASE = 10000;
        private final int[] digits;  // the lowest first
        private final int length;

        Natural(int value) {
            digits = new int[] {value % BASE, value / BASE};
            length = value >= BASE ? 2 : 1;
        }

        private Natural(int[] digits, int length) {
            while (length > 1 && digits[length - 1] == 0) length--;
            this.digits = digits;
            this.length = length;
        }

        private int digit(int i) { return i < length ? digits[i] : 0; }

        Natural plus(Natural n) {
            int[] sum = new int[Math.max(length, n.length) + 1];
            int carry = 0;
            for (int i = 0; i < sum.length; i++) {
                int digit = digit(i) + n.digit(i) + carry;
                carry = digit >= BASE ? 1 : 0;
                sum[i] = digit - carry * BASE;
            }
            return new Natural(sum, sum.length);
        }

        Natural times(Natural n) {
            int[] product = new int[length + n.length];
            for (int i = 0; i < length; i++) {
                int carry = 0;
                for (int k = 0; k < n.length; k++) {
                    int digit = product[i + k] + digits[i] * n.digits[k] + carry;
                    carry = digit / BASE;
                    product[i + k] = digit % BASE;
                }
                product[i + n.length] = carry;
            }
            return new Natural(product, product.length);
        }

        public String toString() {
            StringBuffer text = new StringBuffer();
            text.append(digits[length - 1]);
            for (int i = length - 2; i >= 0; i--) {
                for (int unit = BASE / 10; unit > 0; unit /= 10)
                    text.append((char) ('0' + digits[i] / unit % 10));
            }
            return text.toString();
        }
    }

    private static Natural fibonacci(int n) {
        Natural a = new Natural(0);
        Natural b = new Natural(1);
        for (int i = 0; i < n; i++) {
            Natural sum = a.plus(b);
            a = b;
            b = sum;
        }
        return a;
    }

    private static Natural factorial(int n) {
        Natural product = new Natural(1);
        for (int i = 2; i <= n; i++) product = product.times(new Natural(i));
        return product;
    }

    private static Natural power(Natural base, int exponent) {
        Natural result = new Natural(1);
        for (; exponent > 0; exponent >>= 1) {
            if ((exponent & 1) != 0) result = result.times(base);
            base = base.times(base);
        }
        return result;
    }

    private static int checksum(Natural n) {
        String text = n.toString();
        int sum = text.length();
        for (int i = 0; i < text.length(); i++) sum = 31 * sum + text.charAt(i);
        return sum;
    }

    int round() {
        return checksum(fibonacci(500)) + 3 * checksum(factorial(150))
            + 5 * checksum(power(new Natural(1997), 150));
    }

    public static void main(String[] args) { new BigNumbers().measure(args); }
}
