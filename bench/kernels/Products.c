#include "kernel.h"

enum { WORDS = 32 };

// z = x * y; the lowest word comes first.
static void __attribute__((noinline)) multiply(const uint32_t *x, const uint32_t *y, uint32_t *z) {
    for (int k = 0; k < 2 * WORDS; ++k) z[k] = 0;
    for (int i = 0; i < WORDS; ++i) {
        const uint64_t factor = x[i];
        uint64_t carry = 0;
        for (int j = 0, k = i; j < WORDS; ++j, ++k) {
            const uint64_t t = factor * y[j] + z[k] + carry;
            z[k] = t;
            carry = t >> 32;
        }
        z[i + WORDS] = carry;
    }
}

int32_t run_round(void) {
    uint32_t x[WORDS], y[WORDS], z[2 * WORDS];
    for (int i = 0; i < WORDS; ++i) {
        x[i] = -i - 1;
        y[i] = 0x9E3779B9u * i + 1;
    }
    for (int n = 0; n < 40; ++n) {
        multiply(x, y, z);
        for (int i = 0; i < WORDS; ++i) {
            x[i] = z[i];
            y[i] ^= z[WORDS + i];
        }
    }
    uint32_t sum = 0;
    for (int i = 0; i < WORDS; ++i) sum = 31 * sum + (x[i] ^ y[i]);
    return sum;
}
