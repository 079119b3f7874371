// Reading bytecode: numbers, lengths and operands of the machine's instructions.
#pragma once

#include <cstdint>

enum Bytecode : uint8_t {
#define BYTECODE(name, length, ...) opc_##name,
#define QUICK_BYTECODE BYTECODE
#include "machine/bytecodes.def"
};

extern const uint8_t bytecode_length_table[256];  // 0 for the switches and `wide`
extern const char *const bytecode_name_table[256];

inline int read_u2(const uint8_t *p) { return p[0] << 8 | p[1]; }
inline int read_s2(const uint8_t *p) { return static_cast<int16_t>(read_u2(p)); }
inline int32_t read_s4(const uint8_t *p) {
    return static_cast<int32_t>(static_cast<uint32_t>(read_u2(p)) << 16 | read_u2(p + 2));
}

inline bool Is_condbranch_bytecode(int opcode) {
    return (opcode >= opc_ifeq && opcode <= opc_if_acmpne) || opcode == opc_ifnull ||
           opcode == opc_ifnonnull ||
           (opcode >= opc_ifeq_quick_taken && opcode <= opc_if_icmple_quick_nottaken);
}
inline bool is_invoke_bytecode(int opcode) {
    return (opcode >= opc_invokevirtual && opcode <= opc_invokeinterface) ||
           opcode == opc_invokevirtual_quick || opcode == opc_invokenonvirtual_quick ||
           opcode == opc_invokesuper_quick ||
           (opcode >= opc_invokestatic_quick && opcode <= opc_invokevirtualobject_quick) ||
           opcode == opc_invokevirtual_quick_w;
}

// Operands of a tableswitch or lookupswitch.
struct switch_operands {
    const uint8_t *base;  // the word of the default's offset
    bool is_table;
    int32_t low, high;  // of a tableswitch
    uint32_t n;         // cases
    int32_t default_offset() const { return read_s4(base); }
    int32_t key(uint32_t i) const {
        return is_table ? low + static_cast<int32_t>(i) : read_s4(base + 8 + 8 * i);
    }
    int32_t offset(uint32_t i) const { return read_s4(is_table ? base + 12 + 4 * i : base + 12 + 8 * i); }
};
switch_operands read_switch(const uint8_t *code, int pc);

// Of the instruction at `pc`, `wide` and its instruction counted as one; 0 when `wide` stands before an
// instruction that it cannot modify. The result may run past the end of the code where that is damaged.
int64_t bytecode_length(const uint8_t *code, int pc);
