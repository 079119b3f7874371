#include "kernel.h"

enum { SIZE = 100000 };
static bool composite[SIZE];

int32_t run_round(void) {
    for (int i = 0; i < SIZE; ++i) composite[i] = false;
    uint32_t count = 0, sum = 0;
    for (int i = 2; i < SIZE; ++i) {
        if (composite[i]) continue;
        ++count;
        sum += i;
        for (int k = i + i; k < SIZE; k += i) composite[k] = true;
    }
    return sum ^ count;
}
