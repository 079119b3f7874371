// Bit vectors: arrays of 32-bit words, bit b in word b / 32.
#pragma once

#include <algorithm>
#include <cstdint>

#include "trace/assert.h"

constexpr int bit_words(int n) { return (n + 31) >> 5; }
inline bool get_bit(const uint32_t *bits, int b) { return bits[b >> 5] >> (b & 31) & 1; }
inline void set_bit(uint32_t *bits, int b) { bits[b >> 5] |= 1u << (b & 31); }
inline void clear_bit(uint32_t *bits, int b) { bits[b >> 5] &= ~(1u << (b & 31)); }

// Sets the bit and says whether it was clear.
inline bool mark_bit(uint32_t *bits, int b) {
    const bool fresh = !get_bit(bits, b);
    set_bit(bits, b);
    return fresh;
}

// for (int b : set_bits(word)): from the lowest.
struct set_bits {
    explicit set_bits(uint32_t word) : word(word) {}
    struct iterator {
        uint32_t left;
        int operator*() const { return __builtin_ctz(left); }
        iterator &operator++() { return left &= left - 1, *this; }
        bool operator!=(const iterator &other) const { return left != other.left; }
    };
    iterator begin() const { return {word}; }
    iterator end() const { return {0}; }
    uint32_t word;
};

// Arrays of words. `bytes` is a multiple of 4; both return the place behind the last word written.
inline uint32_t *fill_word_array(uint32_t *words, uint32_t value, uint32_t bytes) {
    jit_assert((bytes & 0x03) == 0);
    return std::fill_n(words, bytes / 4, value);
}
inline uint32_t *clear_word_array(uint32_t *words, uint32_t bytes) {
    return fill_word_array(words, 0, bytes);
}
