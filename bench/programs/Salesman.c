/*
 * Shortens a round trip through 60 random cities by simulated annealing. Each step picks a stretch
 * of the tour, and cost tells what travelling it backwards would change without measuring the
 * whole tour. Shorter tours are accepted, and longer ones by a chance that shrinks as the heat
 * falls.
 */
#include <math.h>

#include "kernel.h"

struct city {
    double x, y;
};

enum { CITIES = 60 };

static double distance(const struct city *a, const struct city *b) {
    const double dx = a->x - b->x, dy = a->y - b->y;
    return sqrt(dx * dx + dy * dy);
}

// ---- Chance

static double roll(uint32_t *seed) {
    *seed = *seed * 1664525 + 1013904223;
    // The upper 24 bits divided by 2 to the 24th give a number from 0 up to but not including 1.
    return (int)(*seed >> 8) / 16777216.0;
}

static int roll_below(uint32_t *seed, int limit) { return (int)(roll(seed) * limit); }

// ---- The tour

static double length(struct city **tour) {
    double sum = 0;
    for (int i = 0; i < CITIES; ++i) sum += distance(tour[i], tour[i + 1 == CITIES ? 0 : i + 1]);
    return sum;
}

// How much longer it becomes when the part from first to last is travelled backwards.
static double cost(struct city **tour, int first, int last) {
    const struct city *before = tour[first - 1], *after = tour[last + 1 == CITIES ? 0 : last + 1];
    return distance(before, tour[last]) + distance(tour[first], after) - distance(before, tour[first]) -
           distance(tour[last], after);
}

static void turn(struct city **tour, int first, int last) {
    for (; first < last; ++first, --last) {
        struct city *city = tour[first];
        tour[first] = tour[last];
        tour[last] = city;
    }
}

int32_t run_round(void) {
    uint32_t seed = 4711;
    struct city cities[CITIES], *tour[CITIES];
    for (int i = 0; i < CITIES; ++i) {
        cities[i].x = 100 * roll(&seed);
        cities[i].y = 100 * roll(&seed);
        tour[i] = &cities[i];
    }
    const double before = length(tour);
    for (double heat = 20; heat > 0.05; heat *= 0.999) {
        const int first = 1 + roll_below(&seed, CITIES - 1);
        const int last = 1 + roll_below(&seed, CITIES - 1);
        if (first >= last) continue;
        const double more = cost(tour, first, last);
        // A tour longer by 5 at a heat of 20 is accepted if the roll exceeds 0.25, in about three
        // of four cases. A shorter one uses up no roll.
        if (more < 0 || more < heat * roll(&seed)) turn(tour, first, last);
    }
    return (uint32_t)(int)(before * 1000) + 31 * (uint32_t)(int)(length(tour) * 1000);
}
