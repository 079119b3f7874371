/** Compiles a small language into code for a machine with a stack, and runs it. */
public class Script extends Kernel {
    static final int PUSH = 0, LOAD = 1, STORE = 2, ADD = 3, SUBTRACT = 4, MULTIPLY = 5, DIVIDE = 6, REST = 7,
                     LESS = 8, JUMP = 9, JUMP_IF_NOT = 10, PRINT = 11, STOP = 12;

    static class Lexer {
        private final String text;
        private int next;
        char kind;  // 'a': a name, '0': a number, 0: the end, else itself
        int value;

        Lexer(String text) {
            this.text = text;
            advance();
        }

        void advance() {
            while (next < text.length() && text.charAt(next) == ' ') next++;
            if (next == text.length()) {
                kind = 0;
                return;
            }
            char c = text.charAt(next++);
            kind = c;
            value = c;
            if (c >= 'a' && c <= 'z') kind = 'a';
            if (c < '0' || c > '9') return;
            kind = '0';
            value = c - '0';
            while (next < text.length() && text.charAt(next) >= '0' && text.charAt(next) <= '9') {
                value = 10 * value + text.charAt(next++) - '0';
            }
        }

        boolean skip(char wanted) {
            if (kind != wanted) return false;
            advance();
            return true;
        }
    }

    /**
     * Statements are "a = b + 1;", "!a;" to print, "?a < b {...}" and "@a < b {...}" once or while that is
     * so.
     */
    static class Compiler {
        private final Lexer lexer;
        private int[] code = new int[16];
        private int size;

        Compiler(String text) { lexer = new Lexer(text); }

        private void emit(int word) {
            if (size == code.length) {
                int[] more = new int[2 * size];
                System.arraycopy(code, 0, more, 0, size);
                code = more;
            }
            code[size++] = word;
        }

        private void emit(int operation, int operand) {
            emit(operation);
            emit(operand);
        }

        int[] compile() {
            while (lexer.kind != 0) statement();
            emit(STOP);
            return code;
        }

        private void statement() {
            if (lexer.skip('?')) {
                condition();
            } else if (lexer.skip('@')) {
                int start = size;
                int exit = condition();
                emit(JUMP, start);
                code[exit] = size;
            } else if (lexer.skip('!')) {
                sum();
                emit(PRINT);
                lexer.skip(';');
            } else {
                int variable = lexer.value - 'a';
                lexer.advance();
                lexer.skip('=');
                sum();
                emit(STORE, variable);
                lexer.skip(';');
            }
        }

        /** With what depends on it; answers where the jump behind that stands. */
        private int condition() {
            sum();
            if (lexer.skip('<')) {
                sum();
                emit(LESS);
            }
            emit(JUMP_IF_NOT, 0);
            int exit = size - 1;
            lexer.skip('{');
            while (!lexer.skip('}')) statement();
            code[exit] = size;
            return exit;
        }

        private void sum() {
            product();
            while (lexer.kind == '+' || lexer.kind == '-') {
                int operation = lexer.kind == '+' ? ADD : SUBTRACT;
                lexer.advance();
                product();
                emit(operation);
            }
        }

        private void product() {
            operand();
            while (lexer.kind == '*' || lexer.kind == '/' || lexer.kind == '%') {
                int operation = lexer.kind == '*' ? MULTIPLY : lexer.kind == '/' ? DIVIDE : REST;
                lexer.advance();
                operand();
                emit(operation);
            }
        }

        private void operand() {
            if (lexer.skip('(')) {
                sum();
                lexer.skip(')');
                return;
            }
            if (lexer.kind == 'a')
                emit(LOAD, lexer.value - 'a');
            else
                emit(PUSH, lexer.value);
            lexer.advance();
        }
    }

    static class Machine {
        private final int[] stack = new int[32];
        private final int[] variables = new int[26];
        int printed;

        void run(int[] code) {
            int top = -1;
            int next = 0;
            while (true) {
                switch (code[next++]) {
                    case PUSH:
                        stack[++top] = code[next++];
                        break;
                    case LOAD:
                        stack[++top] = variables[code[next++]];
                        break;
                    case STORE:
                        variables[code[next++]] = stack[top--];
                        break;
                    case ADD:
                        top--;
                        stack[top] += stack[top + 1];
                        break;
                    case SUBTRACT:
                        top--;
                        stack[top] -= stack[top + 1];
                        break;
                    case MULTIPLY:
                        top--;
                        stack[top] *= stack[top + 1];
                        break;
                    case DIVIDE:
                        top--;
                        stack[top] /= stack[top + 1];
                        break;
                    case REST:
                        top--;
                        stack[top] %= stack[top + 1];
                        break;
                    case LESS:
                        top--;
                        stack[top] = stack[top] < stack[top + 1] ? 1 : 0;
                        break;
                    case JUMP:
                        next = code[next];
                        break;
                    case JUMP_IF_NOT:
                        next = stack[top--] == 0 ? code[next] : next + 1;
                        break;
                    case PRINT:
                        printed = 31 * printed + stack[top--];
                        break;
                    default:
                        return;
                }
            }
        }
    }

    private static final String PRIMES = "n = 2; @n < 300 { p = 1; d = 2;"
        + " @d * d < n + 1 { ?n % d < 1 { p = 0; d = n; } d = d + 1; } ?p { !n; } n = n + 1; }";
    private static final String HALVES_AND_TRIPLES = "i = 1; @i < 60 { n = i; s = 0;"
        + " @1 < n { ?n % 2 { n = 3 * n + 1; } n = n / 2; s = s + 1; } !s; i = i + 1; }";

    int round() {
        Machine machine = new Machine();
        machine.run(new Compiler(PRIMES).compile());
        machine.run(new Compiler(HALVES_AND_TRIPLES).compile());
        return machine.printed;
    }

    public static void main(String[] args) { new Script().measure(args); }
}
