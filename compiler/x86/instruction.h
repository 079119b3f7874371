// One instruction while an encoder puts it together: bytes at CP and, when somebody reads it, its listing
// line.
#pragma once

#include "x86/encode.h"

struct Instruction {
    inst_attr *ia;
    uint8_t *start;
    uint8_t *at;
    char *text;  // 0: no listing wanted
    char line[256];
};

inline void begin_instruction(Instruction &i, inst_attr *ia) {
    jit_assert(ia->CP);  // 0 within the scheduling scope, outside the functions of x86/emit.h
    i.ia = ia;
    i.start = i.at = ia->CP;
    i.text = ia->listing ? i.line : nullptr;
    i.line[0] = 0;
}

// First pass: as if so many had been emitted.
inline int count_bytes(inst_attr *ia, int length) {
    ia->byte_count += length;
    if (ia->current_bb) ia->bb_bytes[ia->current_bb] += length;
    return length;
}

void print_listing_line(Instruction &i, int length);

inline int end_instruction(Instruction &i) {  // the length
    const int length = i.at - i.start;
    if (i.text) print_listing_line(i, length);
    if (i.ia->pass == 1) return count_bytes(i.ia, length);
    i.ia->CP += length;
    return length;
}

// Appends to the listing text what fits.
void say(Instruction &i, const char *format, ...) __attribute__((format(printf, 2, 3)));
#define SAY(i, ...) ((i).text ? say(i, __VA_ARGS__) : void(0))

inline void put_byte(Instruction &i, int value) { *i.at++ = value; }
inline void put_word(Instruction &i, int value) { put_byte(i, value), put_byte(i, value >> 8); }
inline void put_dword(Instruction &i, uint32_t value) {
    std::memcpy(i.at, &value, 4);
    i.at += 4;
}

constexpr int hardware_number(int reg) {
    constexpr uint8_t numbers[] = {0, 0, 2, 1, 3, 4, 5, 6, 7};
    return numbers[reg & 0xFF];
}
// An opcode extension, given where a register is expected.
constexpr int DIGIT(int digit) {
    constexpr uint8_t registers[] = {EAX, ECX, EDX, EBX, ESP, EBP, ESI, EDI};
    return registers[digit] | REG_UNTRACKED;
}

int condition_code(int cond);  // the low nibble of jcc, setcc and cmovcc

inline void note_register(inst_attr *ia, int reg) {
    if (!(reg & REG_UNTRACKED)) ia->md.USE_REGS |= reg_mask(reg);
}
// ModRM of two registers. `byte_forms`: the numbers name byte registers, whose owners count as used.
void put_direct(Instruction &i, int reg, int rm, bool byte_forms = false);

// Addressing bytes of a memory operand; their text follows what was said before.
void put_memory(Instruction &i, int reg, uint32_t base, int index, int scale, int disp);
// The same into any buffer; `text` may be 0. Gives the number of bytes.
int modrm_and_sib(inst_attr *ia, uint8_t *out, int reg, int base, int index, int scale, int disp,
                  bool force_disp32, bool no_base, Instruction *text);

const char *size_name(int size);  // "dword ptr "
const char *word_name(int reg);   // "ax"
const char *byte_name(int reg);   // "al"; 5 to 8: "ah", "ch", "dh", "bh"
const char *name_by_size(int reg, int size);

// esp moved by the instruction that ended last.
void sp_moved(inst_attr *ia, int by);
