#include "kernel.h"

enum { SIZE = 40 };
static double a[SIZE][SIZE], b[SIZE][SIZE], product[SIZE][SIZE];

__attribute__((constructor)) static void make_matrices(void) {
    for (int i = 0; i < SIZE; ++i) {
        for (int k = 0; k < SIZE; ++k) {
            a[i][k] = i / 7.0 - k;
            b[i][k] = i * k / 64.0;
        }
    }
}

static void multiply(double (*a)[SIZE], double (*b)[SIZE], double (*product)[SIZE]) {
    for (int row = 0; row < SIZE; ++row) {
        for (int column = 0; column < SIZE; ++column) {
            double sum = 0;
            for (int i = 0; i < SIZE; ++i) sum += a[row][i] * b[i][column];
            product[row][column] = sum;
        }
    }
}

int32_t run_round(void) {
    multiply(a, b, product);
    double checksum = 0;
    for (int i = 0; i < SIZE; ++i) checksum = product[i][SIZE - 1 - i] - checksum / 3;
    return (int32_t)checksum;
}
