// Which stores may change an element of an array that has been read before.
#pragma once

#include "ir/method.h"

// Which array a local holds, as far as that never changes: the one that it got as a parameter, or what a
// single operation of the method makes. Two locals that differ in this never hold the same one.
struct ArrayOrigins {
    static constexpr int32_t PARAMETER = -1, UNKNOWN = -2;  // else the operation's number
    const int32_t *of = nullptr;                            // by local; null: the method makes no arrays

    bool differ(int a, int b) const { return of && of[a] != of[b] && of[a] != UNKNOWN && of[b] != UNKNOWN; }
};
ArrayOrigins find_array_origins(const methodinformation *minfo);

struct ElementLoad {
    uint8_t opcode, type;  // Get_TYPE of IALOAD
    int32_t array;         // the local; -1: none
};
bool changes_element(const cattr *c, const ElementLoad &load, const ArrayOrigins &origins);
