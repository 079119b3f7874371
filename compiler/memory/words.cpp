// Filling arrays of words.

#include <algorithm>

#include "memory/bits.h"
#include "trace/assert.h"

uint32_t *fill_word_array(uint32_t *words, uint32_t value, uint32_t bytes) {
    jit_assert((bytes & 0x03) == 0);
    return std::fill_n(words, bytes / 4, value);
}
