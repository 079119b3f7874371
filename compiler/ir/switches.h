// The keys of a switch.
#pragma once

#include "ir/bytecodes.h"
#include "ir/cattr.h"

// Pairs of key and offset as they stand in the bytecode, behind the default's offset and their number.
inline const uint8_t *bytecode_pairs(const cattr *lookup) {
    return reinterpret_cast<const uint8_t *>(lookup->op2) + 8;
}

inline int32_t key_of_case(const cattr *c, int i) {
    return Get_SWITCH_OP(c) == SWITCH_OP_TABLE ? Get_TBLSWITCH_LOW(c) + i
                                               : read_s4(bytecode_pairs(c) + 8 * i);
}
