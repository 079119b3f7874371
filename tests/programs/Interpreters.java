/** Loops around a switch: each operation goes on to the next, and one of them finds that there is none. */
public class Interpreters {
    private static final int PUSH = 0, ADD = 1, MULTIPLY = 2, DUPLICATE = 3, SWAP = 4, JUMP_IF_LESS = 5, DROP_CODE = 6, DIVIDE = 7,
                             END = 8;

    private byte[] code;

    private int run(byte[] program, int start) {
        int[] stack = new int[8];
        int top = 0;
        int at = 0;
        code = program;
        stack[0] = start;
        while (true) {
            switch (code[at++]) {
            case PUSH:
                stack[++top] = code[at++];
                break;
            case ADD:
                top--;
                stack[top] += stack[top + 1];
                break;
            case MULTIPLY:
                top--;
                stack[top] *= stack[top + 1];
                break;
            case DUPLICATE:
                stack[top + 1] = stack[top];
                top++;
                break;
            case SWAP:
                int above = stack[top];
                stack[top] = stack[top - 1];
                stack[top - 1] = above;
                break;
            case JUMP_IF_LESS:
                int target = code[at++];
                if (stack[top--] < 100) at = target;
                break;
            case DROP_CODE:
                code = null;
                break;
            case DIVIDE:
                try {
                    top--;
                    stack[top] /= stack[top + 1];
                } catch (ArithmeticException e) {
                    stack[top] = -1;
                }
                break;
            case END:
                return stack[top];
            default:
                stack[top]++;
            }
        }
    }

    /** The handler goes back to the switch, too, but is not guarded itself. */
    private static int forgiving(byte[] program, int value) {
        int at = 0, failures = 0;
        while (true) {
            try {
                switch (program[at++]) {
                case PUSH: value += program[at++]; continue;
                case ADD: value++; continue;
                case MULTIPLY: value *= 3; continue;
                case DUPLICATE: value += value; continue;
                case SWAP: value = -value; continue;
                case DIVIDE: value = 100 / value; continue;
                case END: return value;
                }
            } catch (RuntimeException e) {
                if (++failures > 3) return value * 100 + at;
            }
        }
    }

    private interface Part {
        int kind();
    }

    private static class Numbered implements Part {
        private final int kind;

        Numbered(int kind) { this.kind = kind; }

        public int kind() { return kind; }
    }

    private static class Listener {
        void begin(int kind) {}
    }

    private final Listener listener = new Listener();
    private int sum;

    /** Several ways lead to this switch, too, but in no loop. */
    private void read(Part part, boolean isKnown) {
        if (isKnown) listener.begin(part.kind());
        else listener.begin(0);
        switch (part.kind()) {
        case 0: for (int i = 0; i < 3; i++) sum += i * part.kind() + 1; break;
        case 1: sum++; break;
        case 2: sum += part.kind(); break;
        case 3: sum *= part.kind(); break;
        case 4: sum ^= part.kind(); break;
        }
    }

    private static final byte[][] PROGRAMS = {
        {END},
        {PUSH, 3, MULTIPLY, PUSH, 1, ADD, DUPLICATE, JUMP_IF_LESS, 0, END},
        {PUSH, 5, SWAP, 9, -1, 127, -128, END},
        {PUSH, 0, DIVIDE, PUSH, 7, DIVIDE, END},
        {PUSH, 0, DIVIDE},
        {PUSH},
        {PUSH, 1},
        {PUSH, 1, ADD},
        {PUSH, 1, MULTIPLY},
        {DUPLICATE},
        {PUSH, 1, SWAP},
        {DUPLICATE, JUMP_IF_LESS, 50},
        {DROP_CODE, END},
        {77},
        {ADD, END},
        {DUPLICATE, DUPLICATE, DUPLICATE, DUPLICATE, DUPLICATE, DUPLICATE, DUPLICATE, DUPLICATE, END},
        {},
    };

    public static void main(String[] args) {
        Interpreters machine = new Interpreters();
        for (int kind = 0; kind < 6; kind++) machine.read(new Numbered(kind), kind == 3);
        System.out.println(machine.sum);
        for (int i = 0; i < PROGRAMS.length; i++) {
            for (int start = -1; start < 2; start++) {
                System.out.println(forgiving(PROGRAMS[i], start));
                try {
                    System.out.println(i + ": " + machine.run(PROGRAMS[i], start));
                } catch (RuntimeException e) {
                    e.printStackTrace(System.out);
                }
            }
        }
    }
}
