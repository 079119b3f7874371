#include "arena.h"
#include "kernel.h"

// ---- Values

struct scope;

enum kind { NUMBER, SYMBOL, PAIR, FUNCTION };

struct value {
    enum kind kind;
    union {
        int number;
        struct {
            const char *name;
            int length;
            struct value *next, *global;  // next: all that are known
        } symbol;
        struct {
            struct value *head, *tail;
        } pair;
        struct {
            struct value *(*call)(const struct value *, struct value *arguments, struct scope *);
            struct value *parameters, *body;
            char sign;
        } function;
    };
};

struct scope {
    const struct value *name;
    struct value *value;
    struct scope *outer;
};

static struct value *new_value(enum kind kind) {
    struct value *value = take(sizeof *value);
    value->kind = kind;
    return value;
}

static struct value *new_number(int number) {
    struct value *value = new_value(NUMBER);
    value->number = number;
    return value;
}

// ---- Evaluation

static struct value *evaluate(struct value *value, struct scope *scope) {
    switch (value->kind) {
        case SYMBOL:
            for (; scope; scope = scope->outer) {
                if (scope->name == value) return scope->value;
            }
            return value->symbol.global;
        case PAIR: {
            const struct value *function = evaluate(value->pair.head, scope);
            return function->function.call(function, value->pair.tail, scope);
        }
        default:
            return value;
    }
}

static struct value *call_if(const struct value *f, struct value *arguments, struct scope *scope) {
    (void)f;
    const struct value *ways = arguments->pair.tail;
    if (!evaluate(arguments->pair.head, scope)->number) ways = ways->pair.tail;
    return evaluate(ways->pair.head, scope);
}

static struct value *call_lambda(const struct value *f, struct value *arguments, struct scope *scope) {
    struct scope *inner = NULL;
    for (const struct value *p = f->function.parameters; p;
         p = p->pair.tail, arguments = arguments->pair.tail) {
        struct scope *next = take(sizeof *next);
        *next = (struct scope){p->pair.head, evaluate(arguments->pair.head, scope), inner};
        inner = next;
    }
    return evaluate(f->function.body, inner);
}

static struct value *call_define(const struct value *f, struct value *arguments, struct scope *scope) {
    (void)f, (void)scope;
    const struct value *head = arguments->pair.head;
    struct value *lambda = new_value(FUNCTION);
    lambda->function.call = call_lambda;
    lambda->function.parameters = head->pair.tail;
    lambda->function.body = arguments->pair.tail->pair.head;
    return head->pair.head->symbol.global = lambda;
}

static int compute(char sign, int a, int b) {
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
            return a < b;
        default:
            return a == b;
    }
}

static struct value *call_arithmetic(const struct value *f, struct value *arguments, struct scope *scope) {
    const int a = evaluate(arguments->pair.head, scope)->number;
    const int b = evaluate(arguments->pair.tail->pair.head, scope)->number;
    return new_number(compute(f->function.sign, a, b));
}

// ---- The reader

struct reader {
    const char *next;
    struct value *symbols;
};

static struct value *symbol(struct reader *reader, const char *name, int length) {
    for (struct value *s = reader->symbols; s; s = s->symbol.next) {
        if (s->symbol.length == length && memcmp(s->symbol.name, name, length) == 0) return s;
    }
    struct value *symbol = new_value(SYMBOL);
    symbol->symbol.name = name;
    symbol->symbol.length = length;
    symbol->symbol.next = reader->symbols;
    return reader->symbols = symbol;
}

static void define_function(struct reader *reader, const char *name,
                            struct value *(*call)(const struct value *, struct value *, struct scope *)) {
    struct value *function = new_value(FUNCTION);
    function->function.call = call;
    function->function.sign = *name;
    symbol(reader, name, call == call_arithmetic ? 1 : strlen(name))->symbol.global = function;
}

static struct value *read_tail(struct reader *reader);

static struct value *read_value(struct reader *reader) {
    while (*reader->next == ' ') ++reader->next;
    const char *start = reader->next;
    if (*start == '(') {
        ++reader->next;
        struct value *list = read_tail(reader);
        ++reader->next;
        return list;
    }
    while (*reader->next > ')') ++reader->next;
    if (*start < '0' || *start > '9') {
        if (reader->next == start) ++reader->next;
        return symbol(reader, start, reader->next - start);
    }
    int number = 0;
    for (const char *c = start; c < reader->next; ++c) number = 10 * number + *c - '0';
    return new_number(number);
}

static struct value *read_tail(struct reader *reader) {
    while (*reader->next == ' ') ++reader->next;
    if (*reader->next == ')') return NULL;
    struct value *pair = new_value(PAIR);
    pair->pair.head = read_value(reader);
    pair->pair.tail = read_tail(reader);
    return pair;
}

// ---- The round

static const char program[] =
    "(define (fib n) (if (< n 2) n (+ (fib (- n 1)) (fib (- n 2)))))"
    "(define (gcd a b) (if (= b 0) a (gcd b (% a b))))"
    "(define (sum i n s) (if (< n i) s (sum (+ i 1) n (+ s (* (gcd i 360) (gcd n i))))))"
    "(fib 14)(sum 1 200 0)(gcd 1071 462)";

int32_t run_round(void) {
    struct reader reader = {program, NULL};
    for (const char *sign = "+-*%<="; *sign; ++sign) define_function(&reader, sign, call_arithmetic);
    define_function(&reader, "if", call_if);
    define_function(&reader, "define", call_define);
    uint32_t checksum = 0;
    while (*reader.next) {
        const struct value *value = evaluate(read_value(&reader), NULL);
        if (value->kind == NUMBER) checksum = 31 * checksum + value->number;
    }
    give_all_back();
    return checksum;
}
