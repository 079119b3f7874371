// run:
// run: VORL_COMPILEOPT=NINLINING
// compiles: \[Calls(?!\S*\[(hidden|secret|overridden)\]) 26
/**
 * Which method a call reaches: virtual, super, private, static, interface; arguments and results of every
 * type.
 */
public class Calls {
    interface Shape {
        int SIDES = 4;

        String name();

        double area();
    }

    interface Solid extends Shape, Named {
        double volume();
    }

    interface Named {
        String name();
    }

    static abstract class Base implements Shape {
        // `area` is left to the subclasses, and called here through the class.
        public String toString() { return name() + " " + area() + " " + secret(); }

        private String secret() { return "base's"; }

        String overridden(int i) { return "Base int"; }

        String overridden(long l) { return "Base long"; }

        static String hidden() { return "Base"; }
    }

    static class Square extends Base {
        final double side;

        Square(double side) { this.side = side; }

        public String name() { return "square"; }

        public double area() { return side * side; }

        String secret() { return "square's"; }

        String overridden(int i) { return "Square int, " + super.overridden(i); }

        static String hidden() { return "Square"; }
    }

    static class Cube extends Square implements Solid {
        Cube(double side) { super(side); }

        public String name() { return "cube on " + super.name(); }

        public double area() { return 6 * super.area(); }

        public double volume() { return side * super.area(); }

        String overridden(int i) { return "Cube int, " + super.overridden(i); }
    }

    /** Calls the overridden method from the constructor, before the subclass has its value. */
    static class Early {
        final String seen;

        Early() { seen = describe(); }

        String describe() { return "early"; }
    }

    static class Late extends Early {
        private int value = 5;
        private final int constant = 7;

        String describe() { return value + " " + constant; }
    }

    private static String mix(
        byte b, long l, char c, double d, short s, float f, boolean z, Object o, int i) {
        return b + " " + l + " " + c + " " + d + " " + s + " " + f + " " + z + " " + o + " " + i;
    }

    private double sum(int n, double a, long b, float c) {
        return n == 0 ? a + b + c : sum(n - 1, a + 1, b * 2, c / 2);
    }

    private static int four(int a, int b, int c, int d) { return a + 10 * b + 100 * c + 1000 * d; }

    private static int five(int a, int b, int c, int d, int e) { return four(b, c, d, e) - a; }

    private static boolean even(int n) { return n == 0 || odd(n - 1); }

    private static boolean odd(int n) { return n != 0 && even(n - 1); }

    private static int ackermann(int m, int n) {
        return m == 0 ? n + 1 : ackermann(m - 1, n == 0 ? 1 : ackermann(m, n - 1));
    }

    /** One call site, many classes: through the interface and through the class. */
    private static String polymorphic() {
        Shape[] shapes = {new Square(2), new Cube(2), new Shape(){public String name(){return "nameless";
    }

    public double area() { return SIDES; }
}
}
;
StringBuffer text = new StringBuffer();
for (int i = 0; i < 9; i++) text.append(shapes[i % 3].name()).append(shapes[i * 2 % 3].area()).append(';');
return text.toString();
}

/** Interfaces are not checked before the call: what lacks the method is found out there. */
private static void onNothing() {
    Shape none = null;
    int caught = 0;
    try {
        none.name();
    } catch (NullPointerException e) {
        caught++;
    }
    try {
        ((Base) none).overridden(1);
    } catch (NullPointerException e) {
        caught++;
    }
    try {
        ((Calls) (Object) none).sum(0, 0, 0, 0);
    } catch (NullPointerException e) {
        caught++;
    }
    Check.equal("calls on null", caught, 3);
}

public static void main(String[] args) {
    Cube cube = new Cube(3);
    Base base = cube;
    Check.equal("virtual and private", base.toString(), "cube on square 54.0 base's");
    Check.equal("package's own", cube.secret(), "square's");
    Check.equal("super twice", base.overridden(1), "Cube int, Square int, Base int");
    Check.equal("overloaded", base.overridden(1L), "Base long");
    Check.equal("static", Base.hidden() + Square.hidden() + Cube.hidden(), "BaseSquareSquare");
    Check.equal("through an interface's interface", ((Solid) (Object) cube).volume() + ((Named) cube).name(),
        "27.0cube on square");
    Check.equal("from the constructor", new Late().seen, "0 7");
    Check.equal("polymorphic site", polymorphic(),
        "square4.0;cube on square4.0;nameless24.0;square4.0;cube on square4.0;nameless24.0;square4.0;cube on square4.0;nameless24.0;");
    Check.equal("all types", mix((byte) -1, -1L << 40, 'x', 0.5, (short) -300, 1.5f, true, null, 1 << 30),
        "-1 -1099511627776 x 0.5 -300 1.5 true null 1073741824");
    Check.equal("recursion with wide arguments", new Calls().sum(10, 0.5, 3, 1024), 10.5 + 3072 + 1);
    Check.equal("fewer words on the stack, then more", five(1, 2, 3, 4, 5) + four(6, 7, 8, 9) + new Calls().sum(0, 0.5, 1, 2),
        5431 + 9876 + 3.5);
    Check.that("mutual recursion", even(3000) && odd(1001) && !odd(10));
    Check.equal("ackermann", ackermann(2, 50), 103);
    onNothing();
    Check.done();
}
}
