#include "kernel.h"

static int steps_of(double a, double b) {
    double x = 0, y = 0;
    int steps = 0;
    for (; steps < 100 && x * x + y * y < 4; ++steps) {
        const double next = x * x - y * y + a;
        y = 2 * x * y + b;
        x = next;
    }
    return steps;
}

int32_t run_round(void) {
    int sum = 0;
    for (int row = 0; row < 24; ++row) {
        for (int column = 0; column < 40; ++column) {
            sum += (row + 1) * steps_of(column / 13.0 - 2.1, row / 10.0 - 1.15);
        }
    }
    return sum;
}
