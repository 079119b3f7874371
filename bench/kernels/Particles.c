#include "kernel.h"

enum { WIDTH = 1000, COUNT = 100 };

struct particle {
    int x, y, dx, dy, bounces;
};

// Each lies by itself, as Java's objects do.
static struct particle places[COUNT], *particles[COUNT];

static void place(struct particle *p, int i) {
    p->x = 7 * i;
    p->y = 9 * i;
    p->dx = i % 11 - 5;
    p->dy = i % 13 - 6;
    p->bounces = 0;
}

static void move(struct particle *p) {
    p->x += p->dx;
    p->y += p->dy;
    if (p->x < 0 || p->x > WIDTH) {
        p->dx = -p->dx;
        ++p->bounces;
    }
    if (p->y < 0 || p->y > WIDTH) {
        p->dy = -p->dy;
        ++p->bounces;
    }
}

static int energy_of(const struct particle *p) { return p->dx * p->dx + p->dy * p->dy; }

__attribute__((constructor)) static void make_particles(void) {
    for (int i = 0; i < COUNT; ++i) particles[i] = &places[i];
}

int32_t run_round(void) {
    for (int i = 0; i < COUNT; ++i) place(particles[i], i);
    uint32_t energy = 0;
    for (int step = 0; step < 1000; ++step) {
        for (int i = 0; i < COUNT; ++i) {
            move(particles[i]);
            energy += energy_of(particles[i]);
        }
    }
    uint32_t checksum = energy;
    for (int i = 0; i < COUNT; ++i) {
        const struct particle *p = particles[i];
        checksum = 31 * checksum + p->x * p->y + p->bounces;
    }
    return checksum;
}
