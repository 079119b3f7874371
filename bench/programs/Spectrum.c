/*
 * Filters six sounds with a fast Fourier transform: it turns 256 samples into tones, drops the
 * weak ones and turns the rest back. The same recursive transform serves both ways, with roots of
 * opposite sign. Those tables are filled once and kept between rounds.
 */
#include <math.h>

#include "kernel.h"

enum { SIZE = 256 };

struct complex {
    double re, im;
};

static struct complex plus(struct complex a, struct complex b) {
    return (struct complex){a.re + b.re, a.im + b.im};
}
static struct complex minus(struct complex a, struct complex b) {
    return (struct complex){a.re - b.re, a.im - b.im};
}
static struct complex times(struct complex a, struct complex b) {
    return (struct complex){a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
static double power(struct complex c) { return c.re * c.re + c.im * c.im; }

static void find_roots(struct complex *roots, int sign) {
    for (int i = 0; i < SIZE / 2; ++i) {
        const double angle = sign * 2 * M_PI * i / SIZE;
        roots[i] = (struct complex){cos(angle), sin(angle)};
    }
}

/* step times size must be SIZE, and to must not overlap from. Even and odd samples are transformed
   into the two halves of to, then merged. With i below half, i * step stays below SIZE / 2, so
   half a circle of roots is enough; the other half differs just in sign, hence minus. */
static void transform(struct complex *to, const struct complex *from, int step, int size,
                      const struct complex *roots) {
    if (size == 1) {
        *to = *from;
        return;
    }
    const int half = size / 2;
    transform(to, from, 2 * step, half, roots);
    transform(to + half, from + step, 2 * step, half, roots);
    for (int i = 0; i < half; ++i) {
        const struct complex even = to[i], odd = times(to[half + i], roots[i * step]);
        to[i] = plus(even, odd);
        to[half + i] = minus(even, odd);
    }
}

int32_t run_round(void) {
    static struct complex there[SIZE / 2], back[SIZE / 2];
    /* The first root is cos(0) = 1 once filled in, so 0 marks an empty table. */
    if (there[0].re == 0) {
        find_roots(there, 1);
        find_roots(back, -1);
    }
    uint32_t checksum = 0;
    for (int tone = 1; tone <= 6; ++tone) {
        struct complex sound[SIZE], tones[SIZE];
        for (int i = 0; i < SIZE; ++i) sound[i] = (struct complex){i * tone % 32 - 16 + i % 3, 0};
        transform(tones, sound, 1, SIZE, there);
        for (int i = 0; i < SIZE; ++i) {
            if (power(tones[i]) < 40000) tones[i] = (struct complex){0, 0};
        }
        transform(sound, tones, 1, SIZE, back);
        /* Going there and back multiplies each sample by SIZE, which is divided out here. */
        for (int i = 0; i < SIZE; ++i) checksum = 31 * checksum + (int)(sound[i].re / SIZE * 100);
    }
    return checksum;
}
