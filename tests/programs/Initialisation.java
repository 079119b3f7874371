/**
 * When classes are initialised, in which order, and what happens when that fails or two threads race for it.
 */
public class Initialisation {
    static StringBuffer trace = new StringBuffer();

    static int step(String what, int value) {
        synchronized (trace) { trace.append(what).append(' '); }
        return value;
    }

    static void expect(String what, String expected) {
        Check.equal(what, trace.toString().trim(), expected);
        trace.setLength(0);
    }

    static class Parent {
        static final int CONSTANT = 5;
        static int a = step("Parent", 1);

        static void method() {}
    }

    interface Faced {
        int FIELD = step("Faced", 7);
    }

    static class Child extends Parent implements Faced {
        static final String TEXT = "constant";
        static int b = a + step("Child", 1);

        int own = step("own", 1);

        Child() {
            this(step("argument", 0));
            step("Child()", 0);
        }

        Child(int i) {
            super();
            step("Child(int)", 0);
        }
    }

    static class Lonely {
        static { step("Lonely", 0); }
    }

    // Each needs the other: who comes first sees the other one complete, and is itself seen half done.
    static class Hen {
        static int eggs = 1 + Egg.hens;
        static int late = 3;
    }

    static class Egg { static int hens = 10 + Hen.eggs + Hen.late; }

    static class Broken {
        static int value = 1 / step("Broken", 0);

        static int get() { return value; }
    }

    static class Refusing {
        static int value = refuse();

        static int refuse() { throw new IllegalAccessError("no"); }
    }

    static int arrived, ready;

    static class Slow {
        static int value;

        static int get() { return value; }

        static {
            step("Slow", 0);
            // This thread passes everywhere, and none of the others may follow it yet.
            for (int way = 0; way < 4; way++) use(way);
            try {
                while (arrived < 8) Thread.sleep(1);
                Thread.sleep(30);
            } catch (InterruptedException e) {
                step("interrupted", 0);
            }
            ready = 42;
        }
    }

    private static synchronized void arrive() { arrived++; }

    private static int use(int way) {
        switch (way) {
            case 0: new Slow(); break;
            case 1: Slow.value++; break;
            case 2: Slow.get(); break;
            default: Slow.value = 7;
        }
        return ready;
    }

    static Early early;
    static boolean calls;

    /** Another thread has an object of it before it is initialised, and waits where it calls a static method. */
    static class Early {
        static int value(int i) { return ready + i; }

        int sum() {
            int sum = 0;
            for (int i = 0; i < 3; i++) sum += value(i);
            return sum;
        }

        static {
            ready = 0;
            early = new Early();
            try {
                while (!calls) Thread.sleep(1);
                Thread.sleep(30);
            } catch (InterruptedException e) {
                step("interrupted", 0);
            }
            ready = 10;
        }
    }

    private static void early() throws InterruptedException {
        final int[] seen = new int[1];
        Thread other = new Thread() {
            public void run() {
                try {
                    while (early == null) Thread.sleep(1);
                } catch (InterruptedException e) {
                    step("interrupted", 0);
                }
                calls = true;
                seen[0] = early.sum();
            }
        };
        other.start();
        new Early();
        other.join();
        Check.equal("seen through an early object", seen[0], 33);
    }

    private static void race() throws InterruptedException {
        final int[] seen = new int[8];
        Thread[] threads = new Thread[seen.length];
        for (int i = 0; i < threads.length; i++) {
            final int own = i;
            threads[i] = new Thread() {
                public void run() {
                    arrive();
                    seen[own] = use(own % 4);
                }
            };
            threads[i].start();
        }
        for (int i = 0; i < threads.length; i++) {
            threads[i].join();
            Check.equal("seen by thread " + i, seen[i], 42);
        }
        expect("one initialisation for all threads", "Slow");
    }

    public static void main(String[] args) throws Exception {
        Check.equal("constants", Child.TEXT + Child.CONSTANT, "constant5");
        Lonely[] array = new Lonely[3];
        Check.that("casts and instanceof", !((Object) array instanceof Lonely));
        expect("constants, arrays and type tests initialise nothing", "");

        Child.method();
        expect("a static method of the superclass initialises only that", "Parent");
        Check.equal("field", Child.b, 2);
        expect("superclass is ready, interface not asked for", "Child");
        new Child();
        expect("fields before the constructor's body, once", "argument own Child(int) Child()");
        Check.equal("interface field", Child.FIELD, 7);
        expect("interface with its field", "Faced");

        Check.equal("circle", Hen.eggs + " " + Egg.hens, "11 10");

        try {
            Broken.get();
            step("nothing", 0);
        } catch (ExceptionInInitializerError e) {
            Check.that("cause", e.getException() instanceof ArithmeticException);
        }
        try {
            new Broken();
            step("nothing", 0);
        } catch (NoClassDefFoundError e) {
            step("again", 0);
        }
        expect("a failed initialiser is not tried again", "Broken again");
        try {
            step("nothing" + Refusing.value, 0);
        } catch (IllegalAccessError e) {
            step(e.getMessage(), 0);
        }
        expect("an error comes out as it is", "no");

        Class.forName("Initialisation$Lonely");
        expect("forName", "Lonely");
        String[] missing = {"no.such.Thing", "[[Lno.such.Thing;"};
        for (int i = 0; i < missing.length; i++) {
            try {
                Class.forName(missing[i]);
            } catch (ClassNotFoundException e) {
                step(e.getMessage(), 0);
            }
        }
        expect("missing classes", "no.such.Thing [[Lno.such.Thing;");
        Check.equal("newInstance", Class.forName("java.util.Vector").newInstance().toString(), "[]");
        Check.equal("class literal", Child.class.getName() + " " + int[][].class + " " + Faced.class,
            "Initialisation$Child class [[I interface Initialisation$Faced");
        Check.that("superclass",
            Child.class.getSuperclass() == Parent.class && Object.class.getSuperclass() == null);
        race();
        early();
        Check.done();
    }
}
