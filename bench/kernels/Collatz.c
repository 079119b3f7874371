#include "kernel.h"

static int steps_from(int n) {
    int steps = 0;
    while (n != 1) {
        if ((n & 1) == 0) {
            n >>= 1;
        } else {
            n = 3 * n + 1;
        }
        ++steps;
    }
    return steps;
}

int32_t run_round(void) {
    int longest = 0, sum = 0;
    for (int start = 1; start <= 5000; ++start) {
        const int steps = steps_from(start);
        if (steps > longest) longest = steps;
        sum += steps;
    }
    return 1000 * sum + longest;
}
