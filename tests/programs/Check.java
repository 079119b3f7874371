/** For test programs that know their results: prints what differs, and at the end how many were checked. */
class Check {
    private static int checks;
    private static int failures;

    static synchronized void that(String what, boolean holds) {
        checks++;
        if (holds) return;
        failures++;
        System.out.println("wrong: " + what);
    }

    static void equal(String what, int actual, int expected) {
        that(what + " is " + actual + ", not " + expected, actual == expected);
    }

    static void equal(String what, long actual, long expected) {
        that(what + " is " + actual + ", not " + expected, actual == expected);
    }

    /** Bit by bit, but for NaNs: -0.0 is not 0.0. */
    static void equal(String what, double actual, double expected) {
        that(what + " is " + actual + ", not " + expected,
            Double.doubleToLongBits(actual) == Double.doubleToLongBits(expected)
                || actual != actual && expected != expected);
    }

    static void equal(String what, float actual, float expected) {
        that(what + " is " + actual + ", not " + expected,
            Float.floatToIntBits(actual) == Float.floatToIntBits(expected)
                || actual != actual && expected != expected);
    }

    static void equal(String what, Object actual, Object expected) {
        that(what + " is " + actual + ", not " + expected,
            actual == null ? expected == null : actual.equals(expected));
    }

    static void done() {
        System.out.println(checks + " checks, " + failures + " failures");
        if (failures > 0) System.exit(1);
    }
}
