/** Formulas become trees, which are differentiated and searched for their zeros. */
public class Formulas extends Kernel {
    abstract static class Node {
        abstract double at(double x);

        abstract Node derivative();
    }

    static class Constant extends Node {
        final double value;

        Constant(double value) { this.value = value; }

        double at(double x) { return value; }

        Node derivative() { return new Constant(0); }
    }

    static class Variable extends Node {
        double at(double x) { return x; }

        Node derivative() { return new Constant(1); }
    }

    abstract static class Operation extends Node {
        final Node left, right;

        Operation(Node left, Node right) {
            this.left = left;
            this.right = right;
        }
    }

    static class Sum extends Operation {
        Sum(Node left, Node right) { super(left, right); }

        double at(double x) { return left.at(x) + right.at(x); }

        Node derivative() { return new Sum(left.derivative(), right.derivative()); }
    }

    static class Difference extends Operation {
        Difference(Node left, Node right) { super(left, right); }

        double at(double x) { return left.at(x) - right.at(x); }

        Node derivative() { return new Difference(left.derivative(), right.derivative()); }
    }

    static class Product extends Operation {
        Product(Node left, Node right) { super(left, right); }

        double at(double x) { return left.at(x) * right.at(x); }

        Node derivative() {
            return new Sum(new Product(left.derivative(), right), new Product(left, right.derivative()));
        }
    }

    static class Quotient extends Operation {
        Quotient(Node left, Node right) { super(left, right); }

        double at(double x) { return left.at(x) / right.at(x); }

        Node derivative() {
            Node rise =
                new Difference(new Product(left.derivative(), right), new Product(left, right.derivative()));
            return new Quotient(rise, new Product(right, right));
        }
    }

    static class Parser {
        private final String text;
        private int next;

        Parser(String text) { this.text = text; }

        private char peek() { return next < text.length() ? text.charAt(next) : ';'; }

        Node sum() {
            Node left = product();
            while (peek() == '+' || peek() == '-') {
                char sign = text.charAt(next++);
                Node right = product();
                left = sign == '+' ? (Node) new Sum(left, right) : new Difference(left, right);
            }
            return left;
        }

        private Node product() {
            Node left = operand();
            while (peek() == '*' || peek() == '/') {
                char sign = text.charAt(next++);
                Node right = operand();
                left = sign == '*' ? (Node) new Product(left, right) : new Quotient(left, right);
            }
            return left;
        }

        private Node operand() {
            char c = text.charAt(next++);
            if (c == 'x') return new Variable();
            if (c == '(') {
                Node inner = sum();
                next++;
                return inner;
            }
            int value = c - '0';
            while (peek() >= '0' && peek() <= '9') value = 10 * value + text.charAt(next++) - '0';
            return new Constant(value);
        }
    }

    private static final String[] FORMULAS = {"x*x-2", "x*x*x-7*x+5", "(x+3)*(x-4)/(x*x+1)",
        "x*x*x*x-10*x*x+9", "12/(x+1)-x/5", "((x-1)*x-1)*x-17"};

    private static double zero(Node formula, Node slope, double x) {
        for (int i = 0; i < 12; i++) {
            double rise = slope.at(x);
            if (rise == 0) break;
            x -= formula.at(x) / rise;
        }
        return x;
    }

    int round() {
        int checksum = 0;
        for (int i = 0; i < FORMULAS.length; i++) {
            Node formula = new Parser(FORMULAS[i]).sum();
            Node slope = formula.derivative();
            for (int start = -20; start <= 20; start++) {
                double x = zero(formula, slope, start);
                if (x > -1000 && x < 1000) checksum = 31 * checksum + (int) (x * 100000);
            }
        }
        return checksum;
    }

    public static void main(String[] args) { new Formulas().measure(args); }
}
