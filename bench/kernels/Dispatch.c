#include "kernel.h"

// A method that is called through an interface or overridden is a pointer to a function in a table.
struct shape;

struct methods {
    int (*size)(const struct shape *);
    int (*corners)(const struct shape *);
    void (*grow)(struct shape *, int by);
};

struct shape {
    const struct methods *methods;
    int width;
};

static int square_size(const struct shape *s) { return s->width * s->width; }
static int strip_size(const struct shape *s) { return 3 * s->width; }
static int star_size(const struct shape *s) { return s->width * s->width / 2; }
static int four_corners(const struct shape *s) { return (void)s, 4; }
static int ten_corners(const struct shape *s) { return (void)s, 10; }
static void grow_shape(struct shape *s, int by) { s->width = (s->width + by) & 255; }
static void grow_strip(struct shape *s, int by) { s->width = (s->width + 2 * by) & 511; }

static const struct methods kinds[] = {
    {square_size, four_corners, grow_shape},
    {strip_size, four_corners, grow_strip},
    {star_size, ten_corners, grow_shape},
};

enum { COUNT = 99 };
static struct shape places[COUNT], *shapes[COUNT];

static int sizes(struct shape **shapes) {
    int sum = 0;
    for (int i = 0; i < COUNT; ++i) sum += shapes[i]->methods->size(shapes[i]);
    return sum;
}

static int grow(struct shape **shapes, int by) {
    int corners = 0;
    for (int i = 0; i < COUNT; ++i) {
        shapes[i]->methods->grow(shapes[i], by);
        corners += shapes[i]->methods->corners(shapes[i]);
    }
    return corners;
}

int32_t run_round(void) {
    for (int i = 0; i < COUNT; ++i) {
        places[i] = (struct shape){&kinds[i % 3], 1};
        shapes[i] = &places[i];
    }
    uint32_t checksum = 0;
    for (int i = 0; i < 300; ++i) {
        const int corners = grow(shapes, i);
        checksum = 31 * checksum + corners + sizes(shapes);
    }
    return checksum;
}
