// Writes small routines that are made while programs run, instruction by instruction.
#pragma once

#include <cstdint>
#include <cstring>
#include <initializer_list>

struct RoutineWriter {
    uint8_t *at;

    void bytes(std::initializer_list<int> bytes) {
        for (int b : bytes) *at++ = b;
    }
    void word(int32_t word) {
        std::memcpy(at, &word, sizeof word);
        at += sizeof word;
    }
    void word(const void *address) { word(reinterpret_cast<intptr_t>(address)); }
    void jump(const void *target) {
        bytes({0xE9});
        word(static_cast<const uint8_t *>(target) - (at + 4));
    }
};
