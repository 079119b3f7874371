#include "kernel.h"

static int calls;

static int takeuchi(int x, int y, int z) {
    ++calls;
    if (y >= x) return z;
    return takeuchi(takeuchi(x - 1, y, z), takeuchi(y - 1, z, x), takeuchi(z - 1, x, y));
}

int32_t run_round(void) {
    calls = 0;
    const int result = takeuchi(18, 12, 6);
    return result + calls;
}
