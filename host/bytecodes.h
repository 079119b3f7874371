// Numbers and operand forms of the bytecodes that class files may hold.
#pragma once

#include <cstdint>

namespace host {

enum Bytecode : uint8_t {
#define BYTECODE(name, length, form, pops, pushes) op_##name,
#include "machine/bytecodes.def"
};
constexpr int N_BYTECODES = op_jsr_w + 1;

// Operands are read big-endian, unaligned.
inline int read_s1(const uint8_t *p) { return static_cast<int8_t>(p[0]); }
inline int read_u2(const uint8_t *p) { return p[0] << 8 | p[1]; }
inline int read_s2(const uint8_t *p) { return static_cast<int16_t>(p[0] << 8 | p[1]); }
inline int32_t read_s4(const uint8_t *p) {
    int32_t word;
    __builtin_memcpy(&word, p, 4);
    return __builtin_bswap32(word);
}

// First operand of a switch: the next multiple of 4, counted from the start of the code.
inline const uint8_t *switch_operands(const uint8_t *code, const uint8_t *pc) {
    return code + ((pc - code + 4) & ~3);
}

}  // namespace host
