/** Reads lists and evaluates them: functions, their arguments by name, conditions and arithmetic. */
public class Lisp extends Kernel {
    abstract static class Value {
        Value evaluate(Scope scope) { return this; }
    }

    static class Number extends Value {
        final int value;

        Number(int value) { this.value = value; }
    }

    static class Symbol extends Value {
        final String name;
        final Symbol next;  // all that are known
        Value global;

        Symbol(String name, Symbol next) {
            this.name = name;
            this.next = next;
        }

        Value evaluate(Scope scope) {
            for (; scope != null; scope = scope.outer) {
                if (scope.name == this) return scope.value;
            }
            return global;
        }
    }

    static class Pair extends Value {
        final Value head;
        Pair tail;

        Pair(Value head, Pair tail) {
            this.head = head;
            this.tail = tail;
        }

        Value evaluate(Scope scope) { return ((Function) head.evaluate(scope)).call(tail, scope); }
    }

    static class Scope {
        final Symbol name;
        final Value value;
        final Scope outer;

        Scope(Symbol name, Value value, Scope outer) {
            this.name = name;
            this.value = value;
            this.outer = outer;
        }
    }

    abstract static class Function extends Value { abstract Value call(Pair arguments, Scope scope); }

    static class If extends Function {
        Value call(Pair arguments, Scope scope) {
            Number condition = (Number) arguments.head.evaluate(scope);
            Pair ways = arguments.tail;
            return (condition.value != 0 ? ways : ways.tail).head.evaluate(scope);
        }
    }

    static class Define extends Function {
        Value call(Pair arguments, Scope scope) {
            Pair head = (Pair) arguments.head;
            Symbol name = (Symbol) head.head;
            return name.global = new Lambda(head.tail, arguments.tail.head);
        }
    }

    static class Lambda extends Function {
        private final Pair parameters;
        private final Value body;

        Lambda(Pair parameters, Value body) {
            this.parameters = parameters;
            this.body = body;
        }

        Value call(Pair arguments, Scope scope) {
            Scope inner = null;
            for (Pair p = parameters; p != null; p = p.tail, arguments = arguments.tail) {
                inner = new Scope((Symbol) p.head, arguments.head.evaluate(scope), inner);
            }
            return body.evaluate(inner);
        }
    }

    static class Arithmetic extends Function {
        private final char sign;

        Arithmetic(char sign) { this.sign = sign; }

        private int compute(int a, int b) {
            switch (sign) {
                case '+':
                    return a + b;
                case '-':
                    return a - b;
                case '*':
                    return a * b;
                case '%':
                    return a % b;
                case '<':
                    return a < b ? 1 : 0;
                default:
                    return a == b ? 1 : 0;
            }
        }

        Value call(Pair arguments, Scope scope) {
            Number a = (Number) arguments.head.evaluate(scope);
            Number b = (Number) arguments.tail.head.evaluate(scope);
            return new Number(compute(a.value, b.value));
        }
    }

    static class Reader {
        private final String text;
        private int next;
        private Symbol symbols;

        Reader(String text) {
            this.text = text;
            String signs = "+-*%<=";
            for (int i = 0; i < signs.length(); i++) {
                symbol(signs.substring(i, i + 1)).global = new Arithmetic(signs.charAt(i));
            }
            symbol("if").global = new If();
            symbol("define").global = new Define();
        }

        private Symbol symbol(String name) {
            for (Symbol s = symbols; s != null; s = s.next) {
                if (s.name.equals(name)) return s;
            }
            return symbols = new Symbol(name, symbols);
        }

        private char skipBlanks() {
            while (text.charAt(next) == ' ') next++;
            return text.charAt(next);
        }

        boolean hasMore() { return next < text.length(); }

        Value read() {
            char c = skipBlanks();
            if (c == '(') {
                next++;
                Pair list = readTail();
                next++;
                return list;
            }
            int start = next;
            while (text.charAt(next) > ')') next++;
            if (c < '0' || c > '9')
                return symbol(next > start ? text.substring(start, next) : text.substring(start, ++next));
            int value = 0;
            for (int i = start; i < next; i++) value = 10 * value + text.charAt(i) - '0';
            return new Number(value);
        }

        private Pair readTail() {
            if (skipBlanks() == ')') return null;
            Value head = read();
            return new Pair(head, readTail());
        }
    }

    private static final String PROGRAM = "(define (fib n) (if (< n 2) n (+ (fib (- n 1)) (fib (- n 2)))))"
        + "(define (gcd a b) (if (= b 0) a (gcd b (% a b))))"
        + "(define (sum i n s) (if (< n i) s (sum (+ i 1) n (+ s (* (gcd i 360) (gcd n i))))))"
        + "(fib 14)(sum 1 200 0)(gcd 1071 462)";

    int round() {
        Reader reader = new Reader(PROGRAM);
        int checksum = 0;
        while (reader.hasMore()) {
            Value value = reader.read().evaluate(null);
            if (value instanceof Number) checksum = 31 * checksum + ((Number) value).value;
        }
        return checksum;
    }

    public static void main(String[] args) { new Lisp().measure(args); }
}
