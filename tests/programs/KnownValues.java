// run:
// run: DISABLE_NULLCHECK=1
// run: DISABLE_ARRAYCHECK=1
// run: DISABLE_TYPEFLOW=1
// run: DISABLE_CLASSFLOW=1
// run: VORL_COMPILEOPT=NCHA
// Checks and branches that look as if their outcome were certain. Each method is compiled at its first call, and prints
// what it gives for arguments around the places where it changes.
public class KnownValues {
    static int calls;
    int v;
    KnownValues next;
    KnownValues(int v) {
        while (v < -1000) v++;  // no constructor with a loop is inlined, so what it makes stays in sight
        this.v = v;
    }

    static void call() { calls++; }

    // ---- An index that was checked, and then changed
    static int onOnePath(int[] a, int i, boolean first, boolean second) {
        int s = a[i];
        if (first) call();
        i++;
        if (second) call();
        return s + a[i];
    }
    static int whileOnStack(int[] a, int i) {
        a[i] = i = 5;
        return a[i];
    }
    static int otherArray(int[] a, int[] b, int i, boolean other) {
        int s = a[i];
        if (other) a = b;
        return s + a[i];
    }
    static int farOffset(int[] a, int i) { return a[i + 127] + a[i + 200]; }
    static int nearOffset(int[] a, int i) { return a[i + 120] + a[i + 127] + a[i + 128] + a[i - 128] + a[i - 129]; }
    static int between(int[] a, int i) {
        int s = 0;
        for (; i < 3; i++) {
            s += 100 * a[i];
            calls++;
            s += 10 * a[i + 2] + a[i + 1];
        }
        return s;
    }
    static int wrappedSum(int[] a, int i) {
        int s = a[i + 3];
        i += 0x7FFFFFFF;
        i += 0x7FFFFFFF;
        i += 2;
        return s + a[i + 3] + a[i + 2];
    }
    static int manySteps(int[] a, int i) {
        int s = a[i];
        for (int k = 0; k < 70; k++) i += 2;
        s += a[i - 127] + a[i - 128];
        for (int k = 0; k < 140; k++) i--;
        return s + a[i];
    }
    static int wideStep(int[] a, int i) {
        i &= 2;
        int s = a[i + 5];
        i += 128;
        return s + a[i - 1];
    }
    static int copied(int[] a, int i) {
        int k = i + 1, s = a[k];
        i = k - 2;
        k = i;
        return s + a[i + 2] + a[k];
    }
    static int shifted(int[] a, int i, int moving) {
        int k = i;
        for (; k > 0 && a[k - 1] > moving; k--) a[k] = a[k - 1];
        a[k] = moving;
        return 100 * a[0] + 10 * a[1] + a[k + 1];
    }

    // ---- Lengths
    static int toLength(int[] a, int[] b, int i) {
        int s = 0;
        for (; i < a.length; i++) s += a[i];
        for (i = -1; i < a.length; i++) {
            if (i == 1) a = b;
            if (i >= 0) s += a[i];
        }
        return s;
    }
    static int fromLength(int[] a, int by) {
        int s = 0;
        for (int i = a.length; i >= 0; i -= by) s = 3 * s + a[i - 1];
        return s;
    }
    static int keptLengths(int[] a, int[] b, int i) {
        int n = a.length, s = 0;
        if (i < n) s += a[i];
        if (i % 3 == 0) a = b;
        if (i % 3 == 1) n++;
        if (i < n) s += 10 * a[i];
        n = a.length;
        for (int k = i - 2; k < n; k += 2) s += 100 * a[k];
        n = n - 1;
        if (i >= n) return s;
        i++;
        return s + 1000 * a[i];
    }
    static int keptLengthOfText(String s, int i) {
        int n = s.length(), sum = 0;
        while (i < n) {
            call();
            sum = 3 * sum + s.charAt(i++);
            if (i == 4) s = s.substring(2);
        }
        return sum + s.charAt(n - 1);
    }
    static int madeHere(int n, int i) {
        int[] a = new int[8];
        a[7] = n;
        a[n & 7] = 3;
        if (n > 20) a = new int[n & 15];
        return a[7] + a[n % 8] + a[i & 7] + a.length;
    }
    static int constants(int[] a) { return a[5] + a[3] + a[0] + a[6]; }
    static int filled(int n) {
        int[] a = new int[n], b = a;
        for (int i = 0; i < 40; i++) a[i] = i;
        int s = 0;
        for (int i = 1; i < 40; i++) s = 7 * s + a[i - 1] + b[i];
        return s + a[40];
    }

    static final int[] KEPT = upTo(5), NONE = null;
    static int[] exchanged = upTo(5);
    static int ofStatics(int i) {
        int s = KEPT[i & 3] + exchanged[i & 3] + KEPT[i & 7];
        exchanged = new int[3];
        for (int k = KEPT.length - 1; k >= i - 2; k--) s = 3 * s + KEPT[k];
        return s + (i == 4 ? NONE[0] : exchanged[i & 3]);
    }
    static class Early {
        static int before = size();  // compiled while the class has no array yet
        static final int[] MADE = upTo(9);
        static int size() { return MADE == null ? -1 : MADE.length + MADE[8]; }
    }

    // ---- Ranges
    static int pastTheLargest(int i) {
        int w = 0;
        for (int k = 0; k < 10; k++) {
            if (i < 0) w++;
            i++;
        }
        return w;
    }
    static int pastTheSmallest(int i) {
        int w = 0;
        for (int k = 0; k < 10; k++) {
            if (i > 0) w++;
            i -= 3;
        }
        return w;
    }
    static int bytes() {
        int w = 0;
        for (int i = 0; i < 300; i++) {
            int b = (byte) i;
            if (i != 17) calls++;
            if (b < 0) w++;
            if ((short) (i * 200) > 32000 || (char) -i == 0) w += 1000;
        }
        return w;
    }
    static int limits(int i) {
        int m = Math.max(i & 7, 100), n = Math.min(i | 64, 50), h = (i & 0x7FFFFFFF) + 1, w = 0;
        for (int k = 0; k < 2; k++) {
            if (m < 50) w++;
            if (n > 50) w += 10;
            if (h < 0) w += 100;
            if (i + 1 < i) w += 1000;
            if (Math.max(i & 7, 3) > 3) w += 10000;
            if (Math.min(i & 7, 3) < 3) w += 100000;
        }
        return w;
    }
    static int turnedBits(int i) {
        return (7 - (i & 7)) + 10 * (7 - (i & 15)) + 1000 * (8 - (i & 7)) + 31 * (15 - (i >>> 28)) - (6 - (i & 3));
    }
    static int stones(int[] a, int i) {
        while (i < a.length && a[i] == 3) i++;
        return i < a.length && a[i] == 1 ? i : 0;
    }
    static int decidedByCall(int[] a, int i) {
        int n = 5, last = 4, sum = 0;
        for (int k = 0; k < 5; k++) {
            int before = n;
            last = n = stones(a, i + k);
            if (last == 0) {
                sum += before;
                continue;
            }
            sum = sum * 7 + n + before;
        }
        return sum * 100 + n * 10 + last;
    }
    static int offsetCompared(int[] a, int i) {
        if (i + 3 < 2 && i - 1 > 0) return a[i & 3];
        return i < 4 ? -1 : 2;
    }
    static int divided(int i) {
        int s = 0;
        for (int k = -9; k < 9; k++) s = 3 * s + (k + i) / 4 + (k + i) % 4 + k / 8 + k % 5;
        return s + i / 2 + i % 16;
    }
    static int chosen(int key, int[] a) {
        int i = key;
        switch (key) {
            case 0: case 5: i += 2;
            case 7: i -= 1; break;
            case 100: i = 3; break;
            default: i = -i;
        }
        return a[i];
    }

    static char letter;
    static byte small;
    short middle;
    static boolean isOdd(int i) { return (i & 1) != 0; }
    static int declared(char c, byte b, short s, boolean f) {
        letter = c;
        small = b;
        KnownValues x = new KnownValues(3);
        x.middle = s;
        int n = c / 8 + c % 10 + b / 8 + b % 10 + s / 8 + s % 16;
        for (int i = 0; i < 2; i++) n = 3 * n + letter / 8 + small % 16 + x.middle / 10 + (char) (letter >> 1) + (byte) (small >> 1);
        return f == isOdd(n) ? n : -n;
    }
    static int byCase(int key) {
        int s = 0;
        for (int i = 0; i < 2; i++) {
            switch (key) {
                case 3: s = key * 7;
                case 4: s += key; key += 2; break;
                case 800: key++;
                case 5: case 6: s = 100 * key; break;
                default: s -= key;
            }
            if (key == 7) s = s * key + i;
        }
        return s * 10 + key;
    }

    // ---- References
    static int untilStopped(KnownValues x) {
        for (;;) {
            if (x == null) x = new KnownValues(3);
            if (x.v-- == 0) return calls;
            calls++;
            if (x.v == 1 && calls < 6) x = x.next;
        }
    }
    static int list(int n) {
        KnownValues first = new KnownValues(0), last = first;
        for (int i = 1; i < n; i++) last.next = last = new KnownValues(i);
        int s = 0;
        for (KnownValues x = first; x != null; x = x.next) s = 2 * s + x.v;
        return s;
    }
    static int afterCatch(KnownValues x, int[] a, int i) {
        int s = 0;
        try {
            s = x.v;
            x = x.next;
            i += 3;
            s += a[i];
            x.v++;
            i = 2;
            s += a[i];
        } catch (RuntimeException e) {
            s = 1000;
        }
        if (x != null) s += x.v;
        return s + a[i];
    }

    // ---- Classes. With NCHA an inlined body is entered by a test of the receiver's method.
    int kind(int i) { return v + 10 * i + calls; }
    static class Other extends KnownValues {
        Other(int v) { super(v); }
        int kind(int i) { return 1000 + v - i; }
    }
    static class Heir extends KnownValues {
        Heir(int v) { super(v); }
    }
    static int knownClasses(int n) {
        int s = 0;
        for (int i = 0; i < n; i++) {
            KnownValues own = new KnownValues(i), other = new Other(i), heir = new Heir(i);
            s = 3 * s + own.kind(1);
            s = 3 * s + other.kind(2);
            s = 3 * s + heir.kind(3);
        }
        return s;
    }
    static int classByPath(KnownValues given, int n) {
        int s = 0;
        for (int i = 0; i < n; i++) {
            KnownValues x = new KnownValues(i), y = null;
            if (i % 3 == 1) x = new Other(i);
            s = 3 * s + x.kind(1);
            if (i != 5) y = new Other(2);
            s = 3 * s + y.kind(2);
            KnownValues z = given;
            if (i == 1) z = new KnownValues(3);
            s = 3 * s + z.kind(3);
        }
        return s;
    }

    // ---- Arrays of which only some are copied in line
    static int copyEither(boolean ints, int n) {
        Object from, to;
        if (ints) {
            from = upTo(9);
            to = new int[9];
        } else {
            from = "byte array".getBytes();
            to = new byte[10];
        }
        System.arraycopy(from, 1, to, 2, n);
        return ints ? ((int[]) to)[4] : ((byte[]) to)[4];
    }
    static int copyGiven(Object from, Object to, boolean ints, int n) {
        if (ints) {
            from = upTo(9);
            to = new int[9];
        }
        System.arraycopy(from, 1, to, 2, n);
        return ints ? ((int[]) to)[4] : ((byte[]) to)[4];
    }
    static int copyInHandler(int n) {
        Object from = new byte[] {1, 2, 3, 4, 5, 6, 7, 8, 9}, to = new byte[9];
        try {
            from = upTo(9);
            n /= n - 3;
            to = new int[9];
            n /= n - 4;
        } catch (ArithmeticException e) {
            System.arraycopy(from, 0, to, 1, n);
        }
        return to instanceof int[] ? ((int[]) to)[3] : 100 + ((byte[]) to)[3];
    }
    static int copyUnlessMade(int[] a, int n) {
        int[] made = null;
        for (int i = 0; i < n; i++) {
            if (made != null) return -1;
            System.arraycopy(a, 0, a, 1, 2);
            made = null;
        }
        return a[2];
    }
    static int copyOneAfterTheOther(int n) {
        int s = 0;
        {
            int[] from = upTo(9), to = new int[9];
            System.arraycopy(from, n, to, 0, 9 - n);
            s += to[3];
        }
        {
            char[] from = "characters".toCharArray(), to = new char[10];
            System.arraycopy(from, n, to, 0, 9 - n);
            s += 100 * to[3];
        }
        return s;
    }

    interface Case { int run(int i); }

    static void print(String what, Case c, int from, int to) {
        StringBuffer text = new StringBuffer(what);
        for (int i = from; i <= to; i++) {
            calls = 0;
            text.append(' ');
            try {
                text.append(c.run(i));
            } catch (RuntimeException e) {
                String name = e.getClass().getName();
                text.append(name.substring(name.lastIndexOf('.') + 1, name.lastIndexOf('.') + 3));
                text.append(e.getMessage());
            }
            text.append('/').append(calls);
        }
        System.out.println(text);
    }

    static int[] upTo(int n) {
        int[] a = new int[n];
        for (int i = 0; i < n; i++) a[i] = i + 1;
        return a;
    }

    public static void main(String[] args) {
        final int[] a = upTo(6), b = upTo(4), large = upTo(330);
        for (int k = 0; k < 4; k++) {
            final boolean first = k % 2 == 0, second = k / 2 == 0;
            print("one path", new Case() { public int run(int i) { return onOnePath(a, i, first, second); } }, -2, 6);
        }
        print("on the stack", new Case() { public int run(int i) { return whileOnStack(upTo(i), 0); } }, 0, 7);
        print("other array", new Case() { public int run(int i) { return otherArray(a, b, i, i != 2); } }, -1, 6);
        print("far", new Case() { public int run(int i) { return farOffset(large, i); } }, 125, 131);
        print("far below", new Case() { public int run(int i) { return farOffset(large, i); } }, -202, -126);
        print("near", new Case() { public int run(int i) { return nearOffset(large, i); } }, 126, 130);
        print("near above", new Case() { public int run(int i) { return nearOffset(large, i); } }, 200, 211);
        print("between", new Case() { public int run(int i) { return between(a, i); } }, -3, 3);
        print("between, short", new Case() { public int run(int i) { return between(b, i); } }, -3, 3);
        print("wrapped", new Case() { public int run(int i) { return wrappedSum(a, i); } }, -4, 4);
        print("many steps", new Case() { public int run(int i) { return manySteps(large, i); } }, -1, 1);
        print("many steps, end", new Case() { public int run(int i) { return manySteps(large, i); } }, 314, 331);
        print("wide step", new Case() { public int run(int i) { return wideStep(i < 0 ? large : b, i); } }, -4, 1);
        print("wide step, short", new Case() { public int run(int i) { return wideStep(upTo(126 + i), i); } }, 0, 4);
        print("copied", new Case() { public int run(int i) { return copied(a, i); } }, -2, 6);
        print("shifted", new Case() { public int run(int i) { return shifted(upTo(5), i, 2); } }, -1, 6);
        print("to length", new Case() { public int run(int i) { return toLength(a, b, i); } }, -2, 8);
        print("to other length", new Case() { public int run(int i) { return toLength(b, a, i); } }, -2, 8);
        print("from length", new Case() { public int run(int i) { return fromLength(a, i); } }, 1, 8);
        print("kept lengths", new Case() { public int run(int i) { return keptLengths(a, b, i); } }, -3, 8);
        print("kept lengths, larger", new Case() { public int run(int i) { return keptLengths(b, a, i); } }, -3, 8);
        print("kept length of a text", new Case() { public int run(int i) { return keptLengthOfText("length", i); } }, -2, 8);
        print("made here", new Case() { public int run(int i) { return madeHere(i, i); } }, -9, 40);
        print("constants", new Case() { public int run(int i) { return constants(upTo(i)); } }, 0, 8);
        print("filled", new Case() { public int run(int i) { return filled(i); } }, 38, 42);
        print("of statics", new Case() { public int run(int i) {
            exchanged = upTo(4);
            return ofStatics(i);
        } }, 0, 8);
        System.out.println(Early.before + " " + Early.size());
        print("largest", new Case() { public int run(int i) { return pastTheLargest(0x7FFFFFF0 + i); } }, 0, 15);
        print("smallest", new Case() { public int run(int i) { return pastTheSmallest(0x80000000 + i); } }, 0, 35);
        print("bytes", new Case() { public int run(int i) { return bytes(); } }, 0, 0);
        print("limits", new Case() { public int run(int i) { return limits(i); } }, -3, 5);
        print("limits, largest", new Case() { public int run(int i) { return limits(0x7FFFFFFE + i); } }, 0, 2);
        print("turned bits", new Case() { public int run(int i) { return turnedBits(i); } }, -9, 16);
        print("declared", new Case() { public int run(int i) {
            return declared((char) i, (byte) i, (short) i, isOdd(i));
        } }, -9, 9);
        print("declared, largest", new Case() { public int run(int i) {
            return declared((char) i, (byte) i, (short) i, isOdd(i));
        } }, 32760, 32775);
        print("by case", new Case() { public int run(int i) { return byCase(i < 9 ? i : 800); } }, 0, 9);
        print("decided by a call", new Case() { public int run(int i) {
            return decidedByCall(new int[] {1, 3, 0, 3, 3, 1, 1, 2, 3}, i);
        } }, 0, 9);
        print("compared", new Case() { public int run(int i) { return offsetCompared(a, 0x7FFFFFFA + i); } }, 0, 9);
        print("divided", new Case() { public int run(int i) { return divided(i); } }, -20, 20);
        print("chosen", new Case() { public int run(int i) { return chosen(i, a); } }, -7, 8);
        print("chosen, large", new Case() { public int run(int i) { return chosen(i, a); } }, 99, 101);
        print("ints copied", new Case() { public int run(int i) { return copyEither(true, i); } }, -1, 9);
        print("bytes copied", new Case() { public int run(int i) { return copyEither(false, i); } }, -1, 10);
        print("given or made", new Case() { public int run(int i) {
            return copyGiven("byte array".getBytes(), new byte[10], i % 2 == 0, i);
        } }, 0, 9);
        print("copied when caught", new Case() { public int run(int i) { return copyInHandler(i); } }, 2, 6);
        print("copied unless made", new Case() { public int run(int i) { return copyUnlessMade(upTo(5), i); } }, 0, 3);
        print("copied in turn", new Case() { public int run(int i) { return copyOneAfterTheOther(i); } }, -1, 10);
        print("stopped", new Case() { public int run(int i) { return untilStopped(i == 0 ? null : new KnownValues(i)); } }, 0, 4);
        print("list", new Case() { public int run(int i) { return list(i); } }, 0, 6);
        print("known classes", new Case() { public int run(int i) { return knownClasses(i); } }, 1, 3);
        print("class by path", new Case() { public int run(int i) { return classByPath(new Other(4), i); } }, 1, 6);
        print("caught", new Case() { public int run(int i) {
            KnownValues x = new KnownValues(i);
            if (i > 0) x.next = new KnownValues(5);
            return afterCatch(i == 4 ? null : x, a, i - 4);
        } }, -1, 10);
    }
}
