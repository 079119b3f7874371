/*
 * Finds shortest paths over a grid of 900 places with some extra roads, using Dijkstra's
 * algorithm. search starts from one place and fills in distance and before for the others, taking
 * the nearest open place from a heap each time. Places know their position in the heap, so one
 * that comes nearer can move up without being looked for. The map is drawn once and kept for later
 * rounds.
 */
#include <limits.h>
#include <stdlib.h>

#include "kernel.h"

struct place {
    struct road *roads;
    int distance;
    int position;  // in the heap, or -1
    struct place *before;
};

struct road {
    struct place *to;
    int length;
    struct road *next;
};

enum { SIZE = 30, PLACES = SIZE * SIZE };
static struct place places[PLACES];

// ---- The map

static void connect(struct place *from, struct place *to, int length) {
    struct road *road = malloc(sizeof *road);
    *road = (struct road){to, length, from->roads};
    from->roads = road;
}

static void join(struct place *a, struct place *b, int length) {
    connect(a, b, length);
    connect(b, a, length);
}

static void draw_map(void) {
    for (int i = 0; i < PLACES; ++i) {
        // Lengths run from 3 to 13 sideways and from 2 to 14 downwards. The grid alone links every
        // place to every other, so each search reaches them all.
        if (i % SIZE > 0) join(&places[i - 1], &places[i], 3 + i * 7 % 11);
        if (i >= SIZE) join(&places[i - SIZE], &places[i], 2 + i * 5 % 13);
        if (i % 17 == 0) join(&places[i], &places[i * 31 % PLACES], 25);
    }
}

// ---- The heap

struct heap {
    int size;
    struct place *places[PLACES];
};

static void put(struct heap *heap, struct place *place, int position) {
    heap->places[position] = place;
    place->position = position;
}

// A new place, or one that has come nearer.
static void rise(struct heap *heap, struct place *place) {
    int position = place->position < 0 ? heap->size++ : place->position;
    while (position > 0) {
        struct place *above = heap->places[(position - 1) / 2];
        if (above->distance <= place->distance) break;
        put(heap, above, position);
        position = (position - 1) / 2;
    }
    put(heap, place, position);
}

static struct place *remove_nearest(struct heap *heap) {
    struct place **places = heap->places;
    struct place *nearest = places[0], *last = places[--heap->size];
    int position = 0;
    while (true) {
        int child = 2 * position + 1;
        if (child >= heap->size) break;
        if (child + 1 < heap->size && places[child + 1]->distance < places[child]->distance) ++child;
        if (last->distance <= places[child]->distance) break;
        put(heap, places[child], position);
        position = child;
    }
    put(heap, last, position);
    // This must come after the last put: when one place was left, it is both nearest and last, and
    // put has just given it position 0.
    nearest->position = -1;
    return nearest;
}

// ---- The round

static void search(struct place *start) {
    for (int i = 0; i < PLACES; ++i) {
        places[i].distance = INT_MAX;
        places[i].position = -1;
    }
    start->distance = 0;
    start->before = NULL;
    // Its size is back to 0 when a search ends, so the next one can reuse it as it is.
    static struct heap heap;
    rise(&heap, start);
    while (heap.size > 0) {
        struct place *place = remove_nearest(&heap);
        for (const struct road *road = place->roads; road; road = road->next) {
            const int distance = place->distance + road->length;
            // Lengths are positive, so a place already removed cannot come nearer and is not added
            // again.
            if (distance >= road->to->distance) continue;
            road->to->distance = distance;
            road->to->before = place;
            rise(&heap, road->to);
        }
    }
}

int32_t run_round(void) {
    if (!places[0].roads) draw_map();
    uint32_t checksum = 0;
    for (int i = 0; i < 4; ++i) {
        search(&places[i * 211]);
        for (int k = 0; k < PLACES; k += 40) {
            int steps = 0;
            // Counts the places on the path, both ends included, so the start itself gives 1.
            for (const struct place *at = &places[k]; at; at = at->before) ++steps;
            checksum = 31 * checksum + places[k].distance + steps;
        }
    }
    return checksum;
}
