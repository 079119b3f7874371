#include "kernel.h"

enum { LENGTH = 400 };
static uint16_t from[LENGTH], to[LENGTH];
static int table[LENGTH + 1][LENGTH + 1];

__attribute__((constructor)) static void make_texts(void) {
    for (int i = 0; i < LENGTH; ++i) {
        from[i] = 'a' + i * i % 19;
        to[i] = 'a' + i * i % 23;
    }
}

int32_t run_round(void) {
    for (int i = 0; i <= LENGTH; ++i) table[i][0] = table[0][i] = i;
    for (int i = 1; i <= LENGTH; ++i) {
        for (int k = 1; k <= LENGTH; ++k) {
            int best = table[i - 1][k - 1];
            if (from[i - 1] != to[k - 1]) ++best;
            if (table[i - 1][k] + 1 < best) best = table[i - 1][k] + 1;
            if (table[i][k - 1] + 1 < best) best = table[i][k - 1] + 1;
            table[i][k] = best;
        }
    }
    return table[LENGTH][LENGTH];
}
