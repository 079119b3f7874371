/*
 * Renders a small picture by ray tracing and folds its 32 by 24 brightness values into a checksum.
 * For each pixel, look finds the nearest body along a ray, lights the point it hits and follows
 * the mirrored ray from there. Bodies differ through a table of functions, so look and is_lit
 * treat balls and floor alike. Both read the bodies and the sun that run_round sets up first.
 */
#include <math.h>
#include <stddef.h>

#include "kernel.h"

struct vector {
    double x, y, z;
};

static struct vector plus(struct vector a, struct vector b) {
    return (struct vector){a.x + b.x, a.y + b.y, a.z + b.z};
}
static struct vector minus(struct vector a, struct vector b) {
    return (struct vector){a.x - b.x, a.y - b.y, a.z - b.z};
}
static struct vector times(struct vector v, double f) { return (struct vector){v.x * f, v.y * f, v.z * f}; }
static double dot(struct vector a, struct vector b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
static struct vector unit(struct vector v) { return times(v, 1 / sqrt(dot(v, v))); }

struct ray {
    struct vector from, direction;
};

// ---- Bodies

struct body;

// The point passed to normal and brightness lies on the surface; the normal has length one.
struct methods {
    double (*distance)(const struct body *, const struct ray *);  // at most 0: the ray does not meet it
    struct vector (*normal)(const struct body *, struct vector point);
    double (*brightness)(const struct body *, struct vector point);
};

struct body {
    const struct methods *methods;
    struct vector center;
    double radius, mirror;
};

// Needs a direction of length one, since the quadratic leaves its square out. For a ball of radius
// 1 whose center is 5 straight ahead, middle is 5, d is 25 - 25 + 1 = 1 and the distance 4. A ray
// that just grazes the ball counts as a miss.
static double ball_distance(const struct body *ball, const struct ray *ray) {
    const struct vector way = minus(ball->center, ray->from);
    const double middle = dot(way, ray->direction);
    const double d = middle * middle - dot(way, way) + ball->radius * ball->radius;
    return d <= 0 ? 0 : middle - sqrt(d);
}
static struct vector ball_normal(const struct body *ball, struct vector point) {
    return times(minus(point, ball->center), 1 / ball->radius);
}
static double ball_brightness(const struct body *ball, struct vector point) {
    return (void)ball, (void)point, 0.9;
}

static double floor_distance(const struct body *body, const struct ray *ray) {
    (void)body;
    // The floor is the plane y = 0, met only by falling rays: from height 2 with a slope of -0.5
    // the distance is 4.
    return ray->direction.y >= 0 ? 0 : -ray->from.y / ray->direction.y;
}
static struct vector floor_normal(const struct body *body, struct vector point) {
    (void)body, (void)point;
    return (struct vector){0, 1, 0};
}
static double floor_brightness(const struct body *body, struct vector point) {
    (void)body;
    // Squares of side one alternate. Rounding down instead of towards zero keeps the squares next
    // to the axes as wide as the others.
    return (((int)floor(point.x) + (int)floor(point.z)) & 1) == 0 ? 0.3 : 0.8;
}

static const struct methods ball = {ball_distance, ball_normal, ball_brightness};
static const struct methods ground = {floor_distance, floor_normal, floor_brightness};

// ---- The scene

enum { BODIES = 7 };
static struct body bodies[BODIES];
static struct vector sun;

static bool is_lit(struct vector point) {
    const struct ray ray = {point, sun};
    for (int i = 0; i < BODIES; ++i) {
        if (bodies[i].methods->distance(&bodies[i], &ray) > 1e-6) return false;
    }
    return true;
}

static double look(const struct ray *ray, int depth) {
    const struct body *nearest = NULL;
    double least = 1e9;
    for (int i = 0; i < BODIES; ++i) {
        const double distance = bodies[i].methods->distance(&bodies[i], ray);
        // A mirrored ray starts on a surface, where rounding can give a tiny positive distance;
        // the lower limit keeps a body from hitting itself.
        if (distance > 1e-6 && distance < least) {
            least = distance;
            nearest = &bodies[i];
        }
    }
    if (!nearest) return 0.5 + 0.5 * ray->direction.y;
    const struct vector point = plus(ray->from, times(ray->direction, least));
    const struct vector normal = nearest->methods->normal(nearest, point);
    const double slant = dot(normal, sun);
    // A point in shadow keeps 0.2; a lit one gains up to 0.8 as its surface faces the sun.
    const double light = is_lit(point) ? 0.2 + 0.8 * (slant > 0 ? slant : 0) : 0.2;
    const double seen = light * nearest->methods->brightness(nearest, point);
    if (nearest->mirror == 0 || depth == 0) return seen;
    // Mirroring at a normal of length one keeps the length of the direction, which ball_distance
    // relies on.
    const struct vector back = minus(ray->direction, times(normal, 2 * dot(normal, ray->direction)));
    return seen * (1 - nearest->mirror) + nearest->mirror * look(&(struct ray){point, back}, depth - 1);
}

int32_t run_round(void) {
    sun = unit((struct vector){-1, 2, -1});
    bodies[0] = (struct body){.methods = &ground};
    for (int i = 1; i < BODIES; ++i) {
        // Even balls touch the floor and odd ones float one unit above it: ball 1 is centered at
        // (-5, 2, 7).
        bodies[i] = (struct body){&ball, {2 * i - 7, 1 + i % 2, 6 + i % 3}, 1, 0.4};
    }
    uint32_t checksum = 0;
    for (int y = 0; y < 24; ++y) {
        for (int x = 0; x < 32; ++x) {
            const struct ray ray = {{0, 2, -4}, unit((struct vector){(x - 16) / 16.0, (12 - y) / 16.0, 1})};
            checksum = 31 * checksum + (int)(255 * look(&ray, 3));
        }
    }
    return checksum;
}
