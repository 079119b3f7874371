#include "arena.h"
#include "kernel.h"

// ---- Formulas

struct node;

struct methods {
    double (*at)(const struct node *, double x);
    struct node *(*derivative)(struct node *);
};

struct node {
    const struct methods *methods;
    union {
        double value;
        struct {
            struct node *left, *right;
        };
    };
};

static inline double at(const struct node *n, double x) { return n->methods->at(n, x); }
static inline struct node *derivative(struct node *n) { return n->methods->derivative(n); }

static struct node *constant(double value);
static struct node *sum(struct node *left, struct node *right);
static struct node *difference(struct node *left, struct node *right);
static struct node *product(struct node *left, struct node *right);
static struct node *quotient(struct node *left, struct node *right);

static double constant_at(const struct node *n, double x) { return (void)x, n->value; }
static double variable_at(const struct node *n, double x) { return (void)n, x; }
static double sum_at(const struct node *n, double x) { return at(n->left, x) + at(n->right, x); }
static double difference_at(const struct node *n, double x) { return at(n->left, x) - at(n->right, x); }
static double product_at(const struct node *n, double x) { return at(n->left, x) * at(n->right, x); }
static double quotient_at(const struct node *n, double x) { return at(n->left, x) / at(n->right, x); }

static struct node *constant_derivative(struct node *n) { return (void)n, constant(0); }
static struct node *variable_derivative(struct node *n) { return (void)n, constant(1); }
static struct node *sum_derivative(struct node *n) { return sum(derivative(n->left), derivative(n->right)); }
static struct node *difference_derivative(struct node *n) {
    return difference(derivative(n->left), derivative(n->right));
}
static struct node *product_derivative(struct node *n) {
    return sum(product(derivative(n->left), n->right), product(n->left, derivative(n->right)));
}
static struct node *quotient_derivative(struct node *n) {
    return quotient(
        difference(product(derivative(n->left), n->right), product(n->left, derivative(n->right))),
        product(n->right, n->right));
}

static const struct methods constants = {constant_at, constant_derivative};
static const struct methods variables = {variable_at, variable_derivative};
static const struct methods sums = {sum_at, sum_derivative};
static const struct methods differences = {difference_at, difference_derivative};
static const struct methods products = {product_at, product_derivative};
static const struct methods quotients = {quotient_at, quotient_derivative};

static struct node *node(const struct methods *methods, struct node *left, struct node *right) {
    struct node *node = take(sizeof *node);
    node->methods = methods;
    node->left = left;
    node->right = right;
    return node;
}

static struct node *constant(double value) {
    struct node *constant = node(&constants, NULL, NULL);
    constant->value = value;
    return constant;
}

static struct node *sum(struct node *left, struct node *right) { return node(&sums, left, right); }
static struct node *difference(struct node *left, struct node *right) {
    return node(&differences, left, right);
}
static struct node *product(struct node *left, struct node *right) { return node(&products, left, right); }
static struct node *quotient(struct node *left, struct node *right) { return node(&quotients, left, right); }

// ---- The parser, at the next character

static struct node *parse_sum(const char **text);

static struct node *parse_operand(const char **text) {
    const char c = *(*text)++;
    if (c == 'x') return node(&variables, NULL, NULL);
    if (c == '(') {
        struct node *inner = parse_sum(text);
        ++*text;
        return inner;
    }
    int value = c - '0';
    while (**text >= '0' && **text <= '9') value = 10 * value + *(*text)++ - '0';
    return constant(value);
}

static struct node *parse_product(const char **text) {
    struct node *left = parse_operand(text);
    while (**text == '*' || **text == '/') {
        const char sign = *(*text)++;
        struct node *right = parse_operand(text);
        left = sign == '*' ? product(left, right) : quotient(left, right);
    }
    return left;
}

static struct node *parse_sum(const char **text) {
    struct node *left = parse_product(text);
    while (**text == '+' || **text == '-') {
        const char sign = *(*text)++;
        struct node *right = parse_product(text);
        left = sign == '+' ? sum(left, right) : difference(left, right);
    }
    return left;
}

// ---- The round

static const char *const formulas[] = {
    "x*x-2", "x*x*x-7*x+5", "(x+3)*(x-4)/(x*x+1)", "x*x*x*x-10*x*x+9", "12/(x+1)-x/5", "((x-1)*x-1)*x-17",
};

static double zero(const struct node *formula, const struct node *slope, double x) {
    for (int i = 0; i < 12; ++i) {
        const double rise = at(slope, x);
        if (rise == 0) break;
        x -= at(formula, x) / rise;
    }
    return x;
}

int32_t run_round(void) {
    uint32_t checksum = 0;
    for (size_t i = 0; i < sizeof formulas / sizeof *formulas; ++i) {
        const char *text = formulas[i];
        struct node *formula = parse_sum(&text);
        struct node *slope = derivative(formula);
        for (int start = -20; start <= 20; ++start) {
            const double x = zero(formula, slope, start);
            if (x > -1000 && x < 1000) checksum = 31 * checksum + (int)(x * 100000);
        }
    }
    give_all_back();
    return checksum;
}
