// run:
// run: VORL_COMPILEOPT=NBCOPT
// run: VORL_COMPILEOPT=QUD_DU
// run: VORL_DEBUGFILE=/dev/null VORL_ILFILE=/dev/null VORL_CODEFILE=/dev/null VORL_GENFILE=/dev/null VORL_MAPFILE=/dev/null
/** Nested try, catch and finally: which blocks run, in which order, and what comes out. */
public class Finally {
    private static StringBuffer trace = new StringBuffer();

    private static void step(String what) { trace.append(what).append(' '); }

    private static void expect(String what, String expected) {
        Check.equal(what, trace.toString().trim(), expected);
        trace = new StringBuffer();
    }

    private static int fail(String message) { throw new IllegalStateException(message); }

    /** Leaves three nested regions in the way that `how` names. */
    private static int leave(int how) {
        int value = 1;
        for (int i = 0; i < 3; i++) {
            try {
                step("a" + i);
                try {
                    step("b");
                    try {
                        value += i;
                        if (how == 0) return value;
                        if (how == 1) break;
                        if (how == 2) continue;
                        if (how == 3) fail("inner");
                        if (how == 4 && i == 1) return 10 / (value - value);
                    } catch (ArithmeticException e) {
                        step("divided");
                        throw new IllegalStateException("from catch");
                    } finally {
                        step("c");
                        value *= 10;  // too late for `return value`
                    }
                } finally {
                    step("d");
                    if (how == 5 && i == 2) fail("from finally");
                }
                step("e");
            } catch (IllegalStateException e) {
                step(e.getMessage());
                if (how == 3 && i == 1) return -1;
            } finally {
                step("f");
            }
        }
        return value;
    }

    /** A return in finally wins over a return and over an exception. */
    private static int override(boolean thrown) {
        while (true) {
            try {
                try {
                    if (thrown) fail("lost");
                    return 1;
                } finally {
                    step("inner");
                    if (!thrown) break;
                }
            } finally {
                step("outer");
                return 2;
            }
        }
    }

    /** The value of each type is kept over the finally block. */
    private static long keepLong(long a) {
        try {
            return a + 1;
        } finally {
            a = 0;
            step("long");
        }
    }

    private static double keepDouble(double a) {
        try {
            return a / 2;
        } finally {
            a = 0;
            step("double");
        }
    }

    private static String keepString(String a) {
        try {
            return a + "!";
        } finally {
            a = null;
            step("string");
        }
    }

    private static final Object lock = new Object();

    /** Whether the monitor is free again after every way out of its block. */
    private static int locked(int how) {
        for (int i = 0; i < 2; i++) {
            synchronized (lock) {
                synchronized (lock) {
                    if (how == 0) return 1;
                    if (how == 1) continue;
                    if (how == 2) fail("locked");
                }
            }
        }
        return 0;
    }

    private static void free(String how) throws InterruptedException {
        final boolean[] entered = new boolean[1];
        Thread other = new Thread() {
            public void run() {
                synchronized (lock) { entered[0] = true; }
            }
        };
        other.start();
        other.join(10000);
        Check.that("lock is free after " + how, entered[0]);
    }

    /** What finally writes is read behind it, whatever its type. */
    private static double written(int i, double d, long l, float f) {
        try {
            i++;
        } finally {
            i += 10;
            d = d * 2 + 1;
            l = ~l;
            f = 0.5f;
        }
        return i + d + l + f;
    }

    /** The handler in the finally block shares its end; what follows needs as much of the stack as the method has. */
    private static int guarded(int a, int b) {
        try {
            a += b;
        } finally {
            try {
                a /= b;
                if (a > 100) return a;
            } catch (ArithmeticException e) {
                a = 50;
            } finally {
                a++;
            }
        }
        return a + (b + (a - (b + (a * (b + (a - b))))));
    }

    private int value;
    private static Finally first = new Finally(), second = new Finally();

    /** The way from the handler in the finally block meets the one without exception. */
    private static void choose(int n) {
        Finally to = first, other = second;
        try {
            n++;
        } finally {
            try {
                to.value = 1;
            } catch (RuntimeException e) {
                to = other;
            }
            to.value = other.value > 1 ? 2 : n * n + n * n;
        }
    }

    /** Only the handler reaches the end of the finally block. */
    private static int handled(int a) {
        try {
            a++;
        } finally {
            try {
                throw new IllegalStateException();
            } catch (IllegalStateException e) {
                a *= 10;
            }
        }
        return a;
    }

    /** The inner finally block has no end; the handler belongs to the outer one. */
    private static int handledOutside(int a) {
        try {
            a++;
        } finally {
            try {
                try {
                    a += 2;
                } finally {
                    fail("inner");
                }
            } catch (IllegalStateException e) {
                a *= 10;
            }
        }
        return a;
    }

    /** Two finally blocks leave for the same place, which nothing else reaches. */
    private static int leaves(int n) {
        out: {
            try {
                try {
                    n++;
                } finally {
                    if (n > 6) break out;
                }
            } finally {
                if (n > 3) break out;
            }
            return n;
        }
        int sum = 0;
        for (int i = 0; i < n; i++) {
            if (i % 3 == 0) sum += 10;
            else if (i % 3 == 1) sum *= 2;
            else sum -= n;
        }
        return sum;
    }

    /** What the finally blocks write is known behind the loop, to which only they lead. */
    private static int goesOn(int n) {
        int s = n;
        for (int i = 0; i < 2; i++) {
            try {
                try {
                    s = s * 3 + 3;
                } finally {
                    if (n == 2) continue;
                }
            } finally {
                s = s * 3 + 4;
            }
            fail("not left");
        }
        return s;
    }

    /** The second block is called only where nobody arrives, and by its own handler. */
    private static int leavesFirst(int n) {
        for (;;) {
            try {
                if (n > 3) break;
                n++;
            } finally {
                if (n == 2 || 33 <= 255) return n;
            }
            try {
                n = 5 / n;
            } finally {
                n++;
            }
        }
        return 0;
    }

    private int seven() { return 7; }

    /** Two blocks go on at the same place, which nobody else reaches. */
    private static int goOnTogether(Finally object, int n) {
        behind: {
            if (n > 1) {
                try {
                    return n;
                } finally {
                    if (n < 5) break behind;
                }
            }
            try {
                return -n;
            } finally {
                if (n < 5) break behind;
            }
        }
        return object.seven();
    }

    /** Nothing behind the first finally block is reached, not even what leads into the second one. */
    private static double endsFirst(double d) {
        try {
            step("first");
        } finally {
            if (true) return d / 2;
        }
        try {
            step("second");
        } finally {
            step("third");
        }
        return d;
    }

    /** The finally block comes to its end only by a break from the one inside it. */
    private static int endedInside(int n) {
        try {
            n *= 2;
        } finally {
            while (true) {
                try {
                    step("" + n);
                } finally {
                    if (--n < 0) break;
                }
            }
        }
        return n - 5;
    }

    public static void main(String[] args) throws InterruptedException {
        Check.equal("leavesFirst", leavesFirst(1) + leavesFirst(7), 9);
        Check.equal("return", leave(0), 1);
        expect("return", "a0 b c d f");
        Check.equal("break", leave(1), 10);
        expect("break", "a0 b c d f");
        Check.equal("continue", leave(2), ((1 * 10 + 1) * 10 + 2) * 10);
        expect("continue", "a0 b c d f a1 b c d f a2 b c d f");
        Check.equal("exception", leave(3), -1);
        expect("exception", "a0 b c d inner f a1 b c d inner f");
        Check.equal("exception in catch", leave(4), ((1 * 10 + 1) * 10 + 2) * 10);
        expect("exception in catch", "a0 b c d e f a1 b divided c d from catch f a2 b c d e f");
        Check.equal("exception in finally", leave(5), ((1 * 10 + 1) * 10 + 2) * 10);
        expect("exception in finally", "a0 b c d e f a1 b c d e f a2 b c d from finally f");
        Check.equal("return over exception", override(true), 2);
        expect("return over exception", "inner outer");
        Check.equal("return over break", override(false), 2);
        expect("return over break", "inner outer");

        Check.equal("long", keepLong(0xFFFFFFFFL), 0x100000000L);
        Check.equal("double", keepDouble(3), 1.5);
        Check.equal("string", keepString("a"), "a!");
        expect("kept values", "long double string");

        Check.equal("written in finally", written(1, 3, 1L << 40, 2), 12 + 7 - 1099511627777.0 + 0.5);

        Check.equal("return from finally", guarded(399, 3), 134);
        Check.equal("division in finally", guarded(7, 0), 51 + (51 - 51 * 51));
        Check.equal("through finally", guarded(4, 2), 4 + (2 + (4 - (2 + 4 * (2 + (4 - 2))))));

        choose(4);
        Check.equal("chosen behind a catch", first.value, 50);
        Check.equal("not chosen", second.value, 0);
        Check.equal("end of finally by its handler", handled(3), 40);
        Check.equal("finally without end", handledOutside(3), 60);
        Check.equal("end of finally by another one's break", endedInside(1), -6);
        expect("end of finally by another one's break", "2 1 0");
        Check.equal("continue from finally", goesOn(2), 292);
        Check.equal("left by nobody", leaves(2), 3);
        Check.equal("left by the outer finally", leaves(3), 26);
        Check.equal("left by the inner finally", leaves(8), 77);

        Check.equal("ends first", endsFirst(3), 1.5);
        expect("ends first", "first");

        Check.equal("go on together", goOnTogether(first, 1) + goOnTogether(first, 2) + goOnTogether(null, 5), 19);
        try {
            Check.equal("without an object", goOnTogether(null, 2), 0);
        } catch (NullPointerException e) {
            step("no object");
        }
        expect("without an object", "no object");

        Check.equal("return from synchronized", locked(0), 1);
        free("return");
        Check.equal("continue from synchronized", locked(1), 0);
        free("continue");
        try {
            locked(2);
        } catch (IllegalStateException e) {
            step(e.getMessage());
        }
        expect("exception from synchronized", "locked");
        free("exception");
        Check.done();
    }
}
