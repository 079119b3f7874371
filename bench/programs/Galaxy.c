#include <math.h>

#include "arena.h"
#include "kernel.h"

struct star {
    double x, y, speed_x, speed_y, mass;
};

static void attract(struct star *star, double x, double y, double mass) {
    const double dx = x - star->x, dy = y - star->y;
    const double square = dx * dx + dy * dy + 0.5;
    const double force = mass / (square * sqrt(square));
    star->speed_x += dx * force;
    star->speed_y += dy * force;
}

// ---- A tree of squares

struct square {
    double left, top, size;
    double mass, sum_x, sum_y;
    const struct star *only;
    struct square **parts;
};

static struct square *new_square(double left, double top, double size) {
    struct square *square = take(sizeof *square);
    square->left = left;
    square->top = top;
    square->size = size;
    return square;
}

static struct square *part(const struct square *square, const struct star *star) {
    const double half = square->size / 2;
    const int column = star->x >= square->left + half, row = star->y >= square->top + half;
    struct square **part = &square->parts[2 * row + column];
    if (!*part) *part = new_square(square->left + column * half, square->top + row * half, half);
    return *part;
}

static void add(struct square *square, const struct star *star) {
    if (square->mass == 0) {
        square->only = star;
    } else if (square->size > 0.01) {
        if (!square->parts) {
            square->parts = take(4 * sizeof *square->parts);
            add(part(square, square->only), square->only);
            square->only = NULL;
        }
        add(part(square, star), star);
    }
    square->mass += star->mass;
    square->sum_x += star->mass * star->x;
    square->sum_y += star->mass * star->y;
}

static void pull(const struct square *square, struct star *star) {
    if (square->only == star) return;
    const double x = square->sum_x / square->mass, y = square->sum_y / square->mass;
    const double dx = x - star->x, dy = y - star->y;
    if (!square->parts || square->size * square->size < 0.5 * (dx * dx + dy * dy)) {
        attract(star, x, y, square->mass);
        return;
    }
    for (int i = 0; i < 4; ++i) {
        if (square->parts[i]) pull(square->parts[i], star);
    }
}

// ---- The round

enum { STARS = 150 };

int32_t run_round(void) {
    struct star stars[STARS];
    for (int i = 0; i < STARS; ++i) {
        stars[i] = (struct star){i * 37 % 101 - 50, i * 59 % 103 - 51, 0, 0, 1 + i % 3};
    }
    for (int step = 0; step < 5; ++step) {
        struct square *all = new_square(-100, -100, 200);
        for (int i = 0; i < STARS; ++i) add(all, &stars[i]);
        for (int i = 0; i < STARS; ++i) pull(all, &stars[i]);
        for (int i = 0; i < STARS; ++i) {
            stars[i].x += stars[i].speed_x * 0.1;
            stars[i].y += stars[i].speed_y * 0.1;
        }
        give_all_back();
    }
    uint32_t checksum = 0;
    for (int i = 0; i < STARS; ++i)
        checksum = 31 * checksum + (int)(stars[i].x * 1000) + (int)(stars[i].y * 1000);
    return checksum;
}
