#include <stdlib.h>

#include "kernel.h"

enum { PUSH, LOAD, STORE, ADD, MULTIPLY, XOR, JUMP_IF_LESS, STOP };

// a = 1; for (i = 0; i < 5000; i = i + 1) a = a * 31 + i ^ a;
// clang-format off
static uint32_t program[] = {
    PUSH, 1, STORE, 0, PUSH, 0, STORE, 1,
    LOAD, 0, PUSH, 31, MULTIPLY, LOAD, 1, ADD, LOAD, 0, XOR, STORE, 0,
    LOAD, 1, PUSH, 1, ADD, STORE, 1,
    LOAD, 1, PUSH, 5000, JUMP_IF_LESS, 8, STOP,
};
// clang-format on

static int32_t run(const uint32_t *program, uint32_t *variables, uint32_t *stack) {
    int top = -1, at = 0;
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
                --top;
                stack[top] += stack[top + 1];
                break;
            case MULTIPLY:
                --top;
                stack[top] *= stack[top + 1];
                break;
            case XOR:
                --top;
                stack[top] ^= stack[top + 1];
                break;
            case JUMP_IF_LESS:
                top -= 2;
                at = (int32_t)stack[top + 1] < (int32_t)stack[top + 2] ? (int)program[at] : at + 1;
                break;
            case STOP:
                return variables[0];
            default:
                abort();
        }
    }
}

int32_t run_round(void) {
    uint32_t variables[2] = {0}, stack[8] = {0};
    return run(program, variables, stack);
}
