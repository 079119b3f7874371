/** A machine of eight instructions runs a loop: a switch in a loop, with data that tell where to go. */
public class Interpreter extends Kernel {
    private static final int PUSH = 0, LOAD = 1, STORE = 2, ADD = 3, MULTIPLY = 4, XOR = 5, JUMP_IF_LESS = 6, STOP = 7;

    // a = 1; for (i = 0; i < 5000; i = i + 1) a = a * 31 + i ^ a;
    private final int[] program = {
        PUSH, 1, STORE, 0, PUSH, 0, STORE, 1,
        LOAD, 0, PUSH, 31, MULTIPLY, LOAD, 1, ADD, LOAD, 0, XOR, STORE, 0,
        LOAD, 1, PUSH, 1, ADD, STORE, 1,
        LOAD, 1, PUSH, 5000, JUMP_IF_LESS, 8, STOP
    };

    private static int run(int[] program, int[] variables, int[] stack) {
        int top = -1;
        int at = 0;
        while (true) {
            switch (program[at++]) {
                case PUSH:
                    stack[++top] = program[at++];
                    break;
                case LOAD:
                    stack[++top] = variables[program[at++]];
                    break;
                case STORE:
                    variables[program[at++]] = stack[top--];
                    break;
                case ADD:
                    top--;
                    stack[top] += stack[top + 1];
                    break;
                case MULTIPLY:
                    top--;
                    stack[top] *= stack[top + 1];
                    break;
                case XOR:
                    top--;
                    stack[top] ^= stack[top + 1];
                    break;
                case JUMP_IF_LESS:
                    top -= 2;
                    at = stack[top + 1] < stack[top + 2] ? program[at] : at + 1;
                    break;
                case STOP:
                    return variables[0];
                default:
                    throw new IllegalStateException();
            }
        }
    }

    int round() { return run(program, new int[2], new int[8]); }

    public static void main(String[] args) { new Interpreter().measure(args); }
}
