// Tables and lengths of the machine's instructions.

#include "ir/bytecodes.h"

const uint8_t bytecode_length_table[256] = {
#define BYTECODE(name, length, ...) length,
#define QUICK_BYTECODE BYTECODE
#include "machine/bytecodes.def"
};

const char *const bytecode_name_table[256] = {
#define BYTECODE(name, length, ...) #name,
#define QUICK_BYTECODE BYTECODE
#include "machine/bytecodes.def"
};

switch_operands read_switch(const uint8_t *code, int pc) {
    switch_operands s{};
    s.base = code + ((pc + 4) & ~3);
    s.is_table = code[pc] == opc_tableswitch;
    if (s.is_table) {
        s.low = read_s4(s.base + 4);
        s.high = read_s4(s.base + 8);
        s.n = static_cast<uint32_t>(s.high) - static_cast<uint32_t>(s.low) + 1;
    } else {
        s.n = read_s4(s.base + 4);
    }
    return s;
}

int64_t bytecode_length(const uint8_t *code, int pc) {
    switch (code[pc]) {
        case opc_tableswitch:
        case opc_lookupswitch: {
            const switch_operands s = read_switch(code, pc);
            return s.base - (code + pc) + (s.is_table ? 12 + 4LL * s.n : 8 + 8LL * s.n);
        }
        case opc_wide: {
            const int modified = code[pc + 1];
            if (modified == opc_iinc) return 6;
            const bool local = (modified >= opc_iload && modified <= opc_aload) ||
                               (modified >= opc_istore && modified <= opc_astore) || modified == opc_ret;
            return local ? 4 : 0;
        }
        default:
            return bytecode_length_table[code[pc]];
    }
}
