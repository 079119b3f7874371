// Memory for the many small records of a program in C: taken piece by piece, cleared, and given back all at
// once.
#pragma once

#include <stdlib.h>
#include <string.h>

static char arena[8 << 20];
static size_t arena_used;

static inline void *take(size_t size) {
    void *piece = arena + arena_used;
    arena_used += (size + 7) & ~(size_t)7;
    if (arena_used > sizeof arena) abort();
    return memset(piece, 0, size);
}

static inline void give_all_back(void) { arena_used = 0; }
