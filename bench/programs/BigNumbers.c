#include "arena.h"
#include "kernel.h"

enum { BASE = 10000 };

struct natural {
    int length;
    int digits[];  // the lowest first
};

static struct natural *new_natural(int length) {
    struct natural *n = take(sizeof *n + length * sizeof *n->digits);
    n->length = length;
    return n;
}

static struct natural *trim(struct natural *n) {
    while (n->length > 1 && n->digits[n->length - 1] == 0) --n->length;
    return n;
}

static struct natural *natural(int value) {
    struct natural *n = new_natural(2);
    n->digits[0] = value % BASE;
    n->digits[1] = value / BASE;
    return trim(n);
}

static struct natural *plus(const struct natural *a, const struct natural *b) {
    if (a->length < b->length) {
        const struct natural *shorter = a;
        a = b;
        b = shorter;
    }
    struct natural *sum = new_natural(a->length + 1);
    int carry = 0;
    for (int i = 0; i < sum->length; ++i) {
        const int digit = (i < a->length ? a->digits[i] : 0) + (i < b->length ? b->digits[i] : 0) + carry;
        carry = digit >= BASE;
        sum->digits[i] = digit - carry * BASE;
    }
    return trim(sum);
}

static struct natural *times(const struct natural *a, const struct natural *b) {
    struct natural *product = new_natural(a->length + b->length);
    for (int i = 0; i < a->length; ++i) {
        int carry = 0;
        int *digits = product->digits + i;
        for (int k = 0; k < b->length; ++k) {
            const int digit = digits[k] + a->digits[i] * b->digits[k] + carry;
            carry = digit / BASE;
            digits[k] = digit % BASE;
        }
        digits[b->length] = carry;
    }
    return trim(product);
}

static char *write(const struct natural *n) {
    char *text = take(4 * n->length + 1), *end = text;
    for (int unit = BASE / 10, top = n->digits[n->length - 1]; unit > 0; unit /= 10) {
        if (top >= unit || unit == 1) *end++ = '0' + top / unit % 10;
    }
    for (int i = n->length - 2; i >= 0; --i) {
        for (int unit = BASE / 10; unit > 0; unit /= 10) *end++ = '0' + n->digits[i] / unit % 10;
    }
    return text;
}

// ---- The round

static struct natural *fibonacci(int n) {
    struct natural *a = natural(0), *b = natural(1);
    for (int i = 0; i < n; ++i) {
        struct natural *sum = plus(a, b);
        a = b;
        b = sum;
    }
    return a;
}

static struct natural *factorial(int n) {
    struct natural *product = natural(1);
    for (int i = 2; i <= n; ++i) product = times(product, natural(i));
    return product;
}

static struct natural *power(struct natural *base, int exponent) {
    struct natural *result = natural(1);
    for (; exponent > 0; exponent >>= 1) {
        if (exponent & 1) result = times(result, base);
        base = times(base, base);
    }
    return result;
}

static uint32_t checksum(const struct natural *n) {
    const char *text = write(n);
    uint32_t sum = strlen(text);
    for (; *text; ++text) sum = 31 * sum + *text;
    return sum;
}

int32_t run_round(void) {
    const uint32_t result =
        checksum(fibonacci(500)) + 3 * checksum(factorial(150)) + 5 * checksum(power(natural(1997), 150));
    give_all_back();
    return result;
}
