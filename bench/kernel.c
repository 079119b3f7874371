// Times the rounds of a kernel in C as Kernel.java does, with the same arguments and output.

#include "kernel.h"

#include <fpu_control.h>
#include <stdio.h>
#include <stdlib.h>
#include <time.h>

static int64_t nanoseconds(void) {
    struct timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return now.tv_sec * INT64_C(1000000000) + now.tv_nsec;
}

static int64_t sample(int32_t checksum, int64_t least) {
    int rounds = 0;
    const int64_t start = nanoseconds();
    int64_t spent;
    do {
        if (run_round() != checksum) {
            fprintf(stderr, "a later round has another checksum\n");
            exit(1);
        }
        ++rounds;
        spent = nanoseconds() - start;
    } while (spent < least);
    return spent / rounds;
}

int main(int argc, char **argv) {
    // Java's doubles: every result has 53 bits, not the 64 of the processor's registers.
    fpu_control_t mode = (_FPU_DEFAULT & ~_FPU_EXTENDED) | _FPU_DOUBLE;
    _FPU_SETCW(mode);

    const int32_t checksum = run_round();
    printf("%d\n", checksum);
    if (argc < 3) return 0;
    run_round();
    for (int i = 0; i < atoi(argv[1]); ++i) {
        printf("%lld\n", (long long)sample(checksum, atoi(argv[2]) * INT64_C(1000000)));
    }
}
