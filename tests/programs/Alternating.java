// Casts, type tests, interface calls and stores whose objects change their class each time.
//
// run:
// run: MORAV_RESOLVE=late
// run: VORL_RTFILE=/dev/null VORL_MAPFILE=/dev/null
public class Alternating {
    interface I {
        int f(int n);
    }
    interface J {}
    interface K {}
    static class A {}
    static class B extends A implements I {
        public int f(int n) { return n + 1; }
    }
    static class C extends B implements J, K {
        public int f(int n) { return 3 * n; }
    }
    static class D extends A implements J, I, K {
        public int f(int n) { return n - 3; }
    }
    static class E implements K, J {}

    static Object[] all = {new B(), new C(), new D(), new E(), null, new int[1], new A[1], new B[2],
        new Object[0], new byte[0], new A(), new A[1][1], "text"};

    static int casts(Object o) {
        int answers = 0;
        try {
            if ((A) o == o) answers |= 1;
        } catch (ClassCastException e) {
            answers |= 0x100;
        }
        try {
            if ((I) o == o) answers |= 2;
        } catch (ClassCastException e) {
            answers |= 0x200;
        }
        try {
            if ((A[]) o == o) answers |= 4;
        } catch (ClassCastException e) {
            answers |= 0x400;
        }
        try {
            if ((C) o == o) answers |= 8;
        } catch (ClassCastException e) {
            answers |= 0x800;
        }
        return answers;
    }

    // The doubles stay on the processor's stack while the tests ask.
    static double tests(Object o, double x, double y) {
        double sum = x * y;
        sum = sum * 2 + (o instanceof A ? x : y);
        sum = sum * 2 + (o instanceof K ? x : y);
        sum = sum * 2 + (o instanceof Object[] ? x : y);
        sum = sum * 2 + (o instanceof D ? x : y);
        sum = sum * 2 + (o instanceof Object ? x : y);
        return sum * 2 + (o instanceof byte[] ? x : y);
    }

    static int store(Object[] array, int index, Object value) {
        double half = index * 0.5;
        try {
            array[index] = value;
        } catch (ArrayStoreException e) {
            return -1 - index;
        }
        return (int) (half * 4) + (array[index] == value ? 1 : 0);
    }

    static int calls(I[] objects, int rounds) {
        int n = 1;
        for (int i = 0; i < rounds; i++) n = objects[i % objects.length].f(n) & 0xFFFF;
        return n;
    }

    static String stores() {
        Object[][] arrays = {new Object[2], new A[2], new I[2], new C[2], new Object[2][], new A[2][],
            new String[2], new Cloneable[2]};
        StringBuffer answers = new StringBuffer();
        for (int a = 0; a < arrays.length; a++) {
            for (int i = 0; i < all.length; i++) answers.append(store(arrays[a], i & 1, all[i])).append(' ');
            answers.append('\n');
        }
        return answers.toString();
    }

    public static void main(String[] args) {
        for (int round = 0; round < 2; round++) {
            for (int i = 0; i < all.length; i++)
                System.out.println(
                    i + ": " + Integer.toHexString(casts(all[i])) + " " + tests(all[i], 0.25, 3));
            System.out.print(stores());
        }
        System.out.println(calls(new I[] {new B(), new C(), new D()}, 1000));

        int n = 0;
        for (int i = 0; i < 300000; i++) {
            if ((A) all[i % 3] != null) n++;
            if (all[i % 5] instanceof C) n += 2;
            if (all[2 + i % 3] instanceof K) n += 4;
        }
        System.out.println(n);

        try {
            ((I) all[3]).f(1);
        } catch (ClassCastException e) {
            System.out.println(e.getMessage());
        }
    }
}
