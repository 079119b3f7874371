#include "kernel.h"

enum { SIZE = 100000 };
static uint32_t table[256];
static int8_t data[SIZE];

__attribute__((constructor)) static void make_tables(void) {
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t word = i;
        for (int bit = 0; bit < 8; ++bit) word = (word & 1) == 0 ? word >> 1 : word >> 1 ^ 0xEDB88320;
        table[i] = word;
    }
    for (uint32_t i = 0; i < SIZE; ++i) data[i] = (int32_t)(i * i) >> 3;
}

static uint32_t crc_of(const int8_t *data, int size) {
    uint32_t crc = -1;
    for (int i = 0; i < size; ++i) crc = table[(crc ^ data[i]) & 0xFF] ^ crc >> 8;
    return ~crc;
}

int32_t run_round(void) { return crc_of(data, SIZE); }
