#include <math.h>

#include "kernel.h"

struct point {
    double x, y, old_x, old_y;
    bool fixed;
};

struct spring {
    struct point *a, *b;
    double length;
};

enum { SIZE = 12, POINTS = SIZE * SIZE, SPRINGS = 2 * SIZE * (SIZE - 1) };
static struct point points[POINTS];
static struct spring springs[SPRINGS];

static void move(struct point *p, double wind, double gravity) {
    if (p->fixed) return;
    const double x = p->x + (p->x - p->old_x) * 0.99 + wind;
    const double y = p->y + (p->y - p->old_y) * 0.99 + gravity;
    *p = (struct point){x, y, p->x, p->y, false};
}

static void shift(struct point *p, double dx, double dy) {
    if (p->fixed) return;
    p->x += dx;
    p->y += dy;
}

static double distance(const struct point *a, const struct point *b) {
    const double dx = b->x - a->x, dy = b->y - a->y;
    return sqrt(dx * dx + dy * dy);
}

static void pull(const struct spring *s) {
    const double length = distance(s->a, s->b);
    if (length <= s->length) return;
    const double share = (length - s->length) / length / 2;
    const double dx = (s->b->x - s->a->x) * share, dy = (s->b->y - s->a->y) * share;
    shift(s->a, dx, dy);
    shift(s->b, -dx, -dy);
}

static void hang(void) {
    struct spring *spring = springs;
    for (int i = 0; i < POINTS; ++i) {
        const int x = i % SIZE, y = i / SIZE;
        points[i] = (struct point){x, y, x, y, i == 0 || i == SIZE - 1};
        if (x > 0) *spring++ = (struct spring){&points[i - 1], &points[i], 1};
        if (y > 0) *spring++ = (struct spring){&points[i - SIZE], &points[i], 1};
    }
}

int32_t run_round(void) {
    hang();
    double stretched = 0;
    for (int step = 0; step < 60; ++step) {
        const double wind = step % 20 < 10 ? 0.02 : -0.01;
        for (int i = 0; i < POINTS; ++i) move(&points[i], wind, 0.05);
        for (int k = 0; k < 3; ++k) {
            for (int i = 0; i < SPRINGS; ++i) pull(&springs[i]);
        }
        stretched += distance(springs[step].a, springs[step].b);
    }
    uint32_t checksum = (int)(stretched * 1000);
    for (int i = 0; i < POINTS; ++i)
        checksum = 31 * checksum + (int)(points[i].x * 1000) + (int)(points[i].y * 1000);
    return checksum;
}
