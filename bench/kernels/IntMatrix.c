#include "kernel.h"

enum { SIZE = 60 };
static int a[SIZE][SIZE], b[SIZE][SIZE], product[SIZE][SIZE];

__attribute__((constructor)) static void make_matrices(void) {
    for (int i = 0; i < SIZE; ++i) {
        for (int k = 0; k < SIZE; ++k) {
            a[i][k] = i * 7 - k * 3;
            b[i][k] = i * k - 50;
        }
    }
}

static void multiply(int (*a)[SIZE], int (*b)[SIZE], int (*product)[SIZE]) {
    for (int row = 0; row < SIZE; ++row) {
        for (int column = 0; column < SIZE; ++column) {
            int sum = 0;
            for (int i = 0; i < SIZE; ++i) sum += a[row][i] * b[i][column];
            product[row][column] = sum;
        }
    }
}

int32_t run_round(void) {
    multiply(a, b, product);
    uint32_t checksum = 0;
    for (int i = 0; i < SIZE; ++i) checksum = 31 * checksum + product[i][SIZE - 1 - i];
    return checksum;
}
