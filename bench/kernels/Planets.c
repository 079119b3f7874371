#include <math.h>

#include "kernel.h"

enum { COUNT = 5 };

struct body {
    double x, y, z, vx, vy, vz, mass;
};

static void place(struct body *body, int i) {
    body->x = 3.5 * i - 4;
    body->y = 7.25 - 1.5 * i * i;
    body->z = 0.125 * i;
    body->vx = 0.25 * i;
    body->vy = -0.375 * i;
    body->vz = 0.0625;
    body->mass = i == 0 ? 40 : 0.5 / i;
}

static void attract(struct body *a, struct body *b, double time) {
    const double dx = a->x - b->x, dy = a->y - b->y, dz = a->z - b->z;
    const double square = dx * dx + dy * dy + dz * dz;
    const double force = time / (square * sqrt(square));
    a->vx -= dx * b->mass * force;
    a->vy -= dy * b->mass * force;
    a->vz -= dz * b->mass * force;
    b->vx += dx * a->mass * force;
    b->vy += dy * a->mass * force;
    b->vz += dz * a->mass * force;
}

static void advance(struct body *bodies, double time) {
    for (int i = 0; i < COUNT; ++i) {
        for (int k = i + 1; k < COUNT; ++k) attract(&bodies[i], &bodies[k], time);
    }
    for (int i = 0; i < COUNT; ++i) {
        struct body *body = &bodies[i];
        body->x += time * body->vx;
        body->y += time * body->vy;
        body->z += time * body->vz;
    }
}

int32_t run_round(void) {
    struct body bodies[COUNT];
    for (int i = 0; i < COUNT; ++i) place(&bodies[i], i);
    for (int i = 0; i < 200; ++i) advance(bodies, 0.01);
    double sum = 0;
    for (int i = 0; i < COUNT; ++i) sum += bodies[i].x + 2 * bodies[i].y + 3 * bodies[i].z;
    return (int32_t)(sum * 1000000);
}
