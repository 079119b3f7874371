/*
 * Compiles two small scripts to integer code and runs them on a stack machine. The lexer holds one
 * token ahead, and the compiler's functions call each other along the grammar, emitting code as
 * they read, without building a tree. The operands of an operation are emitted before it, so the
 * machine finds their values on top of its stack. Printed values are folded into one checksum that
 * spans both scripts.
 */
#include <stdlib.h>

#include "kernel.h"

enum { PUSH, LOAD, STORE, ADD, SUBTRACT, MULTIPLY, DIVIDE, REST, LESS, JUMP, JUMP_IF_NOT, PRINT, STOP };

// ---- The lexer

struct lexer {
    const char *next;
    char kind;  // 'a': a name, '0': a number, 0: the end, else itself
    int value;
};

static void advance(struct lexer *lexer) {
    while (*lexer->next == ' ') ++lexer->next;
    const char c = *lexer->next;
    lexer->kind = lexer->value = c;
    // The end is not stepped over, so advancing again stays there.
    if (!c) return;
    ++lexer->next;
    if (c >= 'a' && c <= 'z') lexer->kind = 'a';
    // A name ends here with its letter as the value; names are one letter long.
    if (c < '0' || c > '9') return;
    lexer->kind = '0';
    lexer->value = c - '0';
    while (*lexer->next >= '0' && *lexer->next <= '9')
        lexer->value = 10 * lexer->value + *lexer->next++ - '0';
}

static bool skip(struct lexer *lexer, char wanted) {
    if (lexer->kind != wanted) return false;
    advance(lexer);
    return true;
}

// ---- The compiler: statements are "a = b + 1;", "!a;" to print, "?a < b {...}" and "@a < b {...}" once or
// while that is so

struct compiler {
    struct lexer lexer;
    int *code;
    int size, capacity;
};

static void emit(struct compiler *c, int word) {
    // Capacity grows 0, 16, 48. The code may move here, so places in it are kept as indexes and
    // not as pointers.
    if (c->size == c->capacity) {
        c->capacity = 2 * c->capacity + 16;
        c->code = realloc(c->code, c->capacity * sizeof *c->code);
    }
    c->code[c->size++] = word;
}

static void emit_with(struct compiler *c, int operation, int operand) {
    emit(c, operation);
    emit(c, operand);
}

static void sum(struct compiler *c);

static void operand(struct compiler *c) {
    struct lexer *lexer = &c->lexer;
    if (skip(lexer, '(')) {
        sum(c);
        skip(lexer, ')');
        return;
    }
    if (lexer->kind == 'a') {
        emit_with(c, LOAD, lexer->value - 'a');
    } else {
        emit_with(c, PUSH, lexer->value);
    }
    advance(lexer);
}

// Works from left to right: "8 / 4 / 2" becomes 8, 4, DIVIDE, 2, DIVIDE. As sum calls this for its
// parts, these operations bind more tightly than + and -.
static void product(struct compiler *c) {
    operand(c);
    while (c->lexer.kind == '*' || c->lexer.kind == '/' || c->lexer.kind == '%') {
        const int operation = c->lexer.kind == '*' ? MULTIPLY : c->lexer.kind == '/' ? DIVIDE : REST;
        advance(&c->lexer);
        operand(c);
        emit(c, operation);
    }
}

static void sum(struct compiler *c) {
    product(c);
    while (c->lexer.kind == '+' || c->lexer.kind == '-') {
        const int operation = c->lexer.kind == '+' ? ADD : SUBTRACT;
        advance(&c->lexer);
        product(c);
        emit(c, operation);
    }
}

static void statement(struct compiler *c);

// With what depends on it; answers where the jump behind that stands.
static int condition(struct compiler *c) {
    sum(c);
    if (skip(&c->lexer, '<')) {
        sum(c);
        emit(c, LESS);
    }
    // The target is not known yet, so 0 holds its place until the block has been compiled. For "?p
    // { !n; }" at the start of the code, the words are LOAD p, JUMP_IF_NOT and its target, LOAD n,
    // PRINT; the target in word 3 becomes 7.
    emit_with(c, JUMP_IF_NOT, 0);
    const int exit = c->size - 1;
    skip(&c->lexer, '{');
    while (!skip(&c->lexer, '}')) statement(c);
    c->code[exit] = c->size;
    return exit;
}

static void statement(struct compiler *c) {
    struct lexer *lexer = &c->lexer;
    if (skip(lexer, '?')) {
        condition(c);
    } else if (skip(lexer, '@')) {
        // start is read before the condition is emitted, so each pass through the loop tests it
        // anew.
        const int start = c->size, exit = condition(c);
        emit_with(c, JUMP, start);
        // Replaces the target set by condition, which would land on the jump back and never leave
        // the loop.
        c->code[exit] = c->size;
    } else if (skip(lexer, '!')) {
        sum(c);
        emit(c, PRINT);
        skip(lexer, ';');
    } else {
        const int variable = lexer->value - 'a';
        advance(lexer);
        skip(lexer, '=');
        sum(c);
        emit_with(c, STORE, variable);
        skip(lexer, ';');
    }
}

// ---- The machine

struct machine {
    int stack[32], variables[26];
    uint32_t printed;
};

static void run(struct machine *m, const int *next) {
    const int *code = next;
    // top points at the topmost value, so an empty stack has it one below the first slot.
    int *top = m->stack - 1;
    while (true) {
        switch (*next++) {
            case PUSH:
                *++top = *next++;
                break;
            case LOAD:
                *++top = m->variables[*next++];
                break;
            case STORE:
                m->variables[*next++] = *top--;
                break;
            case ADD:
                // After top is lowered, *top is the left operand and top[1] the right one; the
                // result replaces the left.
                --top, *top += top[1];
                break;
            case SUBTRACT:
                --top, *top -= top[1];
                break;
            case MULTIPLY:
                --top, *top *= top[1];
                break;
            case DIVIDE:
                --top, *top /= top[1];
                break;
            case REST:
                --top, *top %= top[1];
                break;
            case LESS:
                --top, *top = *top < top[1];
                break;
            case JUMP:
                next = code + *next;
                break;
            case JUMP_IF_NOT:
                // A value other than 0 steps over the target; targets count words from the start
                // of the code.
                next = *top-- ? next + 1 : code + *next;
                break;
            case PRINT:
                m->printed = 31 * m->printed + *top--;
                break;
            default:
                return;
        }
    }
}

static void compile_and_run(struct machine *machine, const char *text) {
    struct compiler compiler = {.lexer.next = text};
    // statement expects the first token to be read already.
    advance(&compiler.lexer);
    while (compiler.lexer.kind) statement(&compiler);
    emit(&compiler, STOP);
    run(machine, compiler.code);
    free(compiler.code);
}

// ---- The round

static const char primes[] =
    "n = 2; @n < 300 { p = 1; d = 2;"
    " @d * d < n + 1 { ?n % d < 1 { p = 0; d = n; } d = d + 1; } ?p { !n; } n = n + 1; }";
// For an odd n, 3 * n + 1 is even, so the halving that follows is exact and both count as one
// step. 3 goes 5, 8, 4, 2, 1 and prints 5.
static const char halves_and_triples[] =
    "i = 1; @i < 60 { n = i; s = 0;"
    " @1 < n { ?n % 2 { n = 3 * n + 1; } n = n / 2; s = s + 1; } !s; i = i + 1; }";

int32_t run_round(void) {
    struct machine machine = {0};
    compile_and_run(&machine, primes);
    // The variables still hold what the first script left, but this one sets each of its own
    // before reading it.
    compile_and_run(&machine, halves_and_triples);
    return machine.printed;
}
