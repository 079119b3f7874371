// run: 1
// run: VORL_PROCESSOR_TYPE=4 1
// run: VORL_COMPILEOPT=NPSEUDOOP;NSCEVAL;NLDCTABLE 1
/** What the compiler makes one operation of: selects, switches that choose a constant, methods of Math. */
public class Idioms {
    private static final int MIN = Integer.MIN_VALUE, MAX = Integer.MAX_VALUE;
    private static final int[] INTS = {0, 1, -1, 2, -7, 100, MIN, MIN + 1, MAX};
    private static final long[] LONGS = {0, 1, -1, 1L << 32, -(1L << 32), MAX, MIN, Long.MIN_VALUE, Long.MAX_VALUE};
    private static final double[] DOUBLES = {0.0, -0.0, 1, -1, 0.5, 2.5, -3.5, 1e10, 4e18, 1e300, Double.MIN_VALUE,
        Double.MAX_VALUE, -Double.MAX_VALUE, Double.POSITIVE_INFINITY, Double.NEGATIVE_INFINITY, Double.NaN};

    private static int checksum;

    private static void add(long value) { checksum = checksum * 31 + (int) (value ^ value >>> 32); }

    private static void show(String what) {
        System.out.println(what + " " + checksum);
        checksum = 0;
    }

    // ---- Selects

    private static void selectInts(int a, int b) {
        int x;
        add(a < b ? b : a);
        add(a < b ? a : b);
        add(a <= b ? b : a);
        add(a > b ? b : a);
        add(a >= b ? b : a);
        add(a < 5 ? 5 : a);
        if (a > b) x = a; else x = b;
        add(x);
        if (a < 100) x = 100; else x = a;
        add(x);
        add(a < 0 ? -a : a);
        add(a <= 0 ? -a : a);
        add(a > 0 ? a : -a);
        add(a >= 0 ? a : -a);
        add(a <= 0 ? a : -a);
        add(a < 0 ? -b : b);
        add(a < b ? -b : b);
        add(b >= a ? a : -a);
        add(a == 0 ? 1 : 0);
        add(a != 0 ? 0 : 1);
        add(a == b ? a : 17);
        add(a != b ? 3 : 4);
        add(a > b ? 1000 : -1000000);
        if (a == 7) x = 5; else x = 7;
        add(x);
        boolean less = a < b, other = !less;
        add((less ? 1 : 0) + (other ? 10 : 20));
        a = a > 3 ? a : x;
        b = a > x ? b : a;
        add(a ^ b);
    }

    private static void selectLongs(long a, long b) {
        long x;
        add(a < b ? b : a);
        add(a < b ? a : b);
        add(a >= b ? b : a);
        add(a < 0 ? -a : a);
        add(0 < a ? a : -a);
        add(0 <= a ? -a : a);
        if (a > b) x = a; else x = b;
        add(x);
        add(a == b ? 5 : 6);
        add(a > 0 ? 1 : 0);
    }

    private static void selectDoubles(double a, double b) {
        add(Double.doubleToLongBits(a < 0.0 ? -a : a));
        add(Double.doubleToLongBits(a <= 0.0 ? -a : a));
        add(Double.doubleToLongBits(a < b ? b : a));
        add(Double.doubleToLongBits(a > b ? b : a));
        add(a == b ? 1 : 0);
    }

    private static Object selectObjects(Object a, Object b) {
        Object x;
        if (a == null) x = b; else x = a;
        Object y = a == b ? "same" : x;
        return y != null ? y : "none";
    }

    /** A handler begins right behind the select. */
    private static int selectBeforeTry(int a, int b, int divisor) {
        int x;
        if (a < b) x = b; else x = a;
        try {
            x = x / divisor;
        } catch (ArithmeticException e) {
            return -x;
        }
        return x;
    }

    private static int selectWithinTry(int a, int b, int divisor) {
        int x = 1;
        try {
            if (a < b) x = b; else x = a;
            x = x / divisor;
            x = a > x ? 12 : 13;
            return x / (a - b);
        } catch (ArithmeticException e) {
            return -x;
        }
    }

    /** Several jumps close this loop, as if loops lay in each other that begin together. */
    private static int selectWhileAny(int[] digits, int n) {
        int carry = 1, i = 0;
        for (; i < n || digits[i] > 8 || carry != 0; i++) {
            int sum = digits[i] + carry;
            carry = sum >= 10 ? 1 : 0;
            digits[i] = sum - carry * 10;
        }
        return i;
    }

    private static int selectInLoops(int n) {
        int x = 0, y = 0;
        for (int i = 0; i < n; i++) {
            if (i > 3) x = i; else x = 3;
            for (int j = 0; j < 3; j++) {
                if (x == j) { y = 5; continue; } else { y = y < x ? x : y; }
            }
        }
        while (n > 0) if (n == 3) n = 1; else n = n < 4 ? 0 : n - 1;
        return x * 100 + y + n;
    }

    private static int any(int a, int b, int c) {
        int found = 0;
        if (a != 0 || b != 0) found += 1;
        if (a != 0 || b != 0 || c != 0) found += 2; else found += 4;
        if (a != 0 || b != 1 || c != 0) found += 8;
        for (int i = 0; a != 0 || b != 0 || i < 3; i++) {
            if (i > 4) break;
            if (b != 0 || c != 0) continue;
            found += 100;
        }
        while (a != 0 || b != 0) {
            found += 1000;
            if (a != 0) a = 0; else b = 0;
        }
        return found;
    }

    // ---- Switches that choose a constant

    private static int chosen;
    private int field;

    private static int withGaps(int i) {
        int x = 1;
        switch (i) {
        case 3: x = 10; break;
        case 4: x = 14; break;
        case 5: x = -3; break;
        case 7: x = 1; break;
        case 8: x = MAX; break;
        case 9: x = 17; break;
        case 12: x = 18; break;
        case 13: x = 10; break;
        case 14: x = 55; break;
        case 15: x = 56; break;
        }
        return x;
    }

    /** The last case and the default jump past the else; the other cases are led there at once. */
    private static int beforeElse(int i) {
        int x = 1;
        if (i != 9) {
            switch (i) {
            case 1: x = 10; break;
            case 2: x = 14; break;
            case 3: x = -3; break;
            case 4: x = 1; break;
            case 5: x = 12; break;
            case 7: x = 17; break;
            case 8: x = 18; break;
            case 10: x = 19; break;
            case 11: x = 20;
            }
        } else {
            x = 5;
        }
        return x;
    }

    /** No number is left for the gaps. */
    private static int withExtremes(int i) {
        int x = 1;
        switch (i) {
        case 0: x = MIN; break;
        case 1: x = 14; break;
        case 2: x = -3; break;
        case 4: x = 1; break;
        case 5: x = MAX; break;
        case 6: x = 17; break;
        case 7: x = 18; break;
        case 8: x = 10; break;
        case 9: x = 55; break;
        case 10: x = 56; break;
        }
        return x;
    }

    private static int withDefault(int i) {
        int x;
        switch (i) {
        case MIN: x = 5; break;
        case MIN + 1: x = 6; break;
        case MIN + 2: x = 7; break;
        case MIN + 3: x = 5; break;
        case MIN + 5: x = 9; break;
        case MIN + 6: x = 1; break;
        case MIN + 7: x = 2; break;
        case MIN + 8: x = 3; break;
        case MIN + 9: x = 4; break;
        default: x = 100; break;
        }
        return x;
    }

    private static int atBothEnds(int i) {
        int x = 0;
        switch (i) {
        case MIN: x = 5; break;
        case MIN + 1: x = 6; break;
        case -1: x = 7; break;
        case 0: x = 5; break;
        case 1: x = 9; break;
        case 2: x = 1; break;
        case 3: x = 2; break;
        case 4: x = 3; break;
        case MAX - 1: x = 4; break;
        case MAX: x = 8; break;
        }
        return x;
    }

    private static int twoEnds(int i) {
        int x = 3;
        switch (i) {
        case MIN: x = 5; break;
        case MAX: x = 8; break;
        }
        return x;
    }

    private static void toStatic(int i) {
        switch (i + 1) {
        case 0: chosen = 10; break;
        case 1: chosen = 11; break;
        case 2: chosen = 12; break;
        case 3: chosen = 13; break;
        case 4: chosen = 14; break;
        case 5: chosen = 15; break;
        case 6: chosen = 16; break;
        case 7: chosen = 17; break;
        case 8: chosen = 18; break;
        }
    }

    private static void toField(Idioms to, int i) {
        switch (i) {
        case 0: to.field = 10; break;
        case 1: to.field = 11; break;
        case 2: to.field = 12; break;
        case 3: to.field = 13; break;
        case 4: to.field = 14; break;
        case 5: to.field = 15; break;
        case 6: to.field = 16; break;
        case 7: to.field = 17; break;
        case 8: to.field = 18; break;
        default: to.field = -1;
        }
    }

    private static void toElement(byte[] to, int at, int i) {
        switch (i) {
        case 1: to[at] = 10; break;
        case 2: to[at] = 11; break;
        case 3: to[at] = 12; break;
        case 4: to[at] = 13; break;
        case 5: to[at] = 14; break;
        case 6: to[at] = 15; break;
        case 8: to[at] = 16; break;
        case 9: to[at] = 17; break;
        case 10: to[at] = 18; break;
        }
    }

    private static void switches() {
        int[] ends = {MIN, MIN + 1, MIN + 4, MIN + 9, MIN + 10, MAX - 1, MAX};
        byte[] bytes = new byte[2];
        Idioms object = new Idioms();
        for (int i = -20; i < 20 + ends.length; i++) {
            int key = i < 20 ? i : ends[i - 20];
            add(withGaps(key));
            add(beforeElse(key));
            add(withExtremes(key));
            add(withDefault(key));
            add(atBothEnds(key));
            add(twoEnds(key));
            toStatic(key);
            toField(object, key);
            toElement(bytes, i & 1, key);
            add(chosen + object.field + bytes[0] * 256 + bytes[1]);
            try {
                toElement(bytes, 2, key);
                add(1);
                toField(null, key);
            } catch (ArrayIndexOutOfBoundsException e) {
                add(2);
            } catch (NullPointerException e) {
                add(3);
            }
        }
        show("switches");
    }

    // ---- Methods of Math

    private static double function(int which, double x, double y) {
        switch (which) {
        case 0: return Math.sin(x);
        case 1: return Math.cos(x);
        case 2: return Math.tan(x);
        case 3: return Math.exp(x);
        case 4: return Math.log(x);
        case 5: return Math.sqrt(x);
        case 6: return Math.rint(x);
        case 7: return Math.pow(x, y);
        default: return Math.abs(x);
        }
    }

    private static double around;

    /** The same with six other values on the processor's stack of eight. */
    private static double crowded(int which, double x, double y) {
        double a = which + 1, b = which + 2, c = which + 3, d = which + 4, e = which + 5, f = which + 6;
        double value = 0, rest = 0;
        for (int i = 0; i < 2; i++) {
            double sum = (a - b) + (c - d) * (e - f);
            switch (which) {
            case 0: rest = a * (b + (c - (d * (e + (f - (value = Math.sin(x))))))); break;
            case 1: rest = a * (b + (c - (d * (e + (f - (value = Math.cos(x))))))); break;
            case 2: rest = a * (b + (c - (d * (e + (f - (value = Math.tan(x))))))); break;
            case 3: rest = a * (b + (c - (d * (e + (f - (value = Math.exp(x))))))); break;
            case 4: rest = a * (b + (c - (d * (e + (f - (value = Math.log(x))))))); break;
            case 5: rest = a * (b + (c - (d * (e + (f - (value = Math.sqrt(x))))))); break;
            case 6: rest = a * (b + (c - (d * (e + (f - (value = Math.rint(x))))))); break;
            case 7: rest = a * (b + (c - (d * (e + (f - (value = Math.pow(x, y))))))); break;
            default: rest = a * (b + (c - (d * (e + (f - (value = Math.abs(x)))))));
            }
            a = sum;
        }
        around = rest;
        return value;
    }

    private static void functions() {
        for (int which = 0; which < 9; which++) {
            for (int i = 0; i < DOUBLES.length; i++) {
                for (int j = 0; j < (which == 7 ? DOUBLES.length : 1); j++) {
                    add(Double.doubleToLongBits(function(which, DOUBLES[i], DOUBLES[j])));
                    add(Double.doubleToLongBits(crowded(which, DOUBLES[i], DOUBLES[j])));
                    // Beyond its range a value may stay finite until it is stored.
                    if (Math.abs(DOUBLES[i]) < 100 && Math.abs(DOUBLES[j]) < 100) add(Double.doubleToLongBits(around));
                }
            }
            show("function " + which);
        }
        for (int i = 0; i < DOUBLES.length; i++) add(Float.floatToIntBits(Math.abs((float) DOUBLES[i])));
        for (int i = 0; i < INTS.length; i++) {
            for (int j = 0; j < INTS.length; j++) {
                add(Math.abs(INTS[i]) ^ Math.max(INTS[i], INTS[j]) + 3 * Math.min(INTS[i], INTS[j]));
                add(Math.abs(LONGS[i]) ^ Math.max(LONGS[i], LONGS[j]) + 3 * Math.min(LONGS[i], LONGS[j]));
            }
        }
        show("whole numbers");
    }

    public static void main(String[] arguments) {
        for (int i = 0; i < INTS.length; i++) {
            for (int j = 0; j < INTS.length; j++) {
                selectInts(INTS[i], INTS[j]);
                selectLongs(LONGS[i], LONGS[j]);
                add(selectBeforeTry(INTS[i], INTS[j], j % 3));
                add(selectWithinTry(INTS[i], INTS[j], j % 3));
                add(any(i % 3, j % 3, (i + j) % 2));
            }
            add(selectInLoops(i));
            add(selectWhileAny(new int[] {9, 9, i, 9, 3, 0, 0, 0, 0, 0}, i / 2));
        }
        show("selects");
        for (int i = 0; i < DOUBLES.length; i++) {
            for (int j = 0; j < DOUBLES.length; j++) selectDoubles(DOUBLES[i], DOUBLES[j]);
        }
        show("selects of doubles");
        String a = "a", b = "b";
        System.out.println("" + selectObjects(a, b) + selectObjects(null, b) + selectObjects(a, a)
            + selectObjects(a, null) + selectObjects(null, null));
        switches();
        functions();
    }
}
