#include "kernel.h"

// Sums and products are unsigned because they overflow.
int32_t run_round(void) {
    uint64_t state = 42, sum = 0;
    for (int i = 0; i < 40000; ++i) {
        state = state * 6364136223846793005u + 1442695040888963407u;
        const int64_t x = state ^ state >> 29;
        if (x > (int64_t)sum) {
            sum += x >> 7;
        } else {
            sum -= (uint64_t)x << 3 | i;
        }
        if ((i & 7) == 0) sum ^= x / 1000003;
    }
    return sum ^ sum >> 32;
}
