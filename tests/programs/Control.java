/** Jumps: switches of every shape, labelled loops, conditions with side effects, large methods. */
public class Control {
    private static int dense(int i) {
        switch (i) {
            case -1:
                return 100;
            case 0:
            case 1:
                i += 10;  // falls through
            case 2:
                return i;
            default:
                return -i;
            case 4:
                i = 7;
                break;
            case 6:
                return 106;
        }
        return i;
    }

    private static String sparse(int i) {
        switch (i) {
            case Integer.MIN_VALUE:
                return "least";
            case -1000:
                return "-1000";
            case 0:
                return "0";
            case 1:
                return "1";
            case 1 << 20:
                return "2^20";
            case Integer.MAX_VALUE:
                return "most";
        }
        return "none";
    }

    private static int edge(int i) {
        switch (i) {
            case 0x7FFFFFFD:
                return 1;
            case 0x7FFFFFFE:
                return 2;
            case 0x7FFFFFFF:
                return 3;
            default:
                return 0;
        }
    }

    private static int low(int i) {
        switch (i) {
            case 0x80000000:
                return 1;
            case 0x80000001:
                return 2;
            case 0x80000002:
                return 3;
            default:
                return 0;
        }
    }

    private static int single(char c) {
        switch (c) {
            case 'x':
                return 1;
        }
        switch (c) {
            default:
                return 2;
        }
    }

    private static void switches() {
        int[] in = {-2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 0x7FFFFFFF};
        int[] out = {2, 100, 10, 11, 2, -3, 7, -5, 106, -7, -0x7FFFFFFF};
        for (int i = 0; i < in.length; i++) Check.equal("dense " + in[i], dense(in[i]), out[i]);
        int[] keys = {Integer.MIN_VALUE, -1000, 0, 1, 1 << 20, Integer.MAX_VALUE, 2, -1, -999};
        String[] texts = {"least", "-1000", "0", "1", "2^20", "most", "none", "none", "none"};
        for (int i = 0; i < keys.length; i++) Check.equal("sparse " + keys[i], sparse(keys[i]), texts[i]);
        Check.equal("upper edge",
            edge(0x7FFFFFFC) + edge(0x7FFFFFFD) * 10 + edge(0x7FFFFFFF) * 100 + edge(0x80000000), 310);
        Check.equal("lower edge",
            low(0x7FFFFFFF) + low(0x80000000) * 10 + low(0x80000002) * 100 + low(0x80000003), 310);
        Check.equal("single", single('x') * 10 + single('y'), 12);
    }

    private static String labels() {
        StringBuffer text = new StringBuffer();
    outer:
        for (int i = 0;; i++) {
        inner:
            for (int k = 0; k < 5; k++) {
                if (k == i) continue outer;
                if (i == 5) break outer;
                switch (k) {
                    case 1:
                        continue inner;
                    case 3:
                        break inner;
                }
                text.append(i).append(k).append(' ');
            }
            text.append('.');
        }
        int n = 0;
        do {
            if (n == 3) continue;
            text.append(n);
        } while (++n < 5);
    block : {
        if (n == 5) break block;
        text.append("never");
    }
        return text.toString();
    }

    private static int calls;

    private static boolean yes(boolean b) {
        calls++;
        return b;
    }

    private static void conditions() {
        boolean a = yes(false) && yes(true) || yes(true) && !yes(false);
        Check.that("value", a);
        Check.equal("calls", calls, 3);
        calls = 0;
        boolean b = yes(true) | yes(false) & yes(false) ^ yes(true);
        Check.that("all of them", b && calls == 4);
        int i = 3;
        int k = i > 2 ? i < 4 ? 1 : 2 : 3;
        long l = k == 1 ? i : 5L;
        Check.equal("nested", k * 10 + l, 13L);
        Object o = i != 3 ? (Object) "x" : new Integer(4);
        Check.equal("reference", o.toString(), "4");
        Check.that("null tests", (o == null ? null : o) != null);
    }

    /** Forty variables of each kind: high numbers of locals, all alive at the end. */
    private static double many(int a) {
        int a0 = a, a1 = a0 + 1, a2 = a1 * 2, a3 = a2 - a0, a4 = a3 ^ a1, a5 = a4 + a2, a6 = a5 << 1,
            a7 = a6 - a3, a8 = a7 | 1, a9 = a8 % 7;
        long b0 = a9, b1 = b0 + a8, b2 = b1 * a7, b3 = b2 - b0, b4 = b3 ^ b1, b5 = b4 + b2, b6 = b5 << 33,
             b7 = b6 - b3, b8 = b7 | 1, b9 = b8 % 1000;
        double c0 = b9, c1 = c0 + a1, c2 = c1 * 2, c3 = c2 - b9, c4 = c3 / 3, c5 = c4 + c2, c6 = c5 * c1,
               c7 = c6 - c3, c8 = -c7, c9 = c8 % 100;
        float d0 = a9, d1 = d0 + 1, d2 = d1 * 2, d3 = d2 - d0, d4 = d3 / 3, d5 = d4 + d2, d6 = d5 * d1,
              d7 = d6 - d3, d8 = -d7, d9 = d8 % 100;
        for (int i = 0; i < 10; i++) {
            a0 += a9 - i;
            b0 += b9 + a0;
            c0 += c9 / (i + 1);
            d0 += d9 * i;
        }
        return a0 + a1 + a2 + a3 + a4 + a5 + a6 + a7 + a8 + a9 + b0 + b1 + b2 + b3 + b4 + b5 + b6 + b7 + b8
            + b9 + c0 + c1 + c2 + c3 + c4 + c5 + c6 + c7 + c8 + c9 + d0 + d1 + d2 + d3 + d4 + d5 + d6 + d7
            + d8 + d9;
    }

    public static void main(String[] args) {
        switches();
        Check.equal("labels", labels(), "10 20 30 32 40 42 .0124");
        conditions();
        System.out.println(many(5) + many(-1234567));
        Check.done();
    }
}
