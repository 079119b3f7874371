// The constant tables made from the opcode list.

#include "ir/opcodes.h"

const char *const opc_name_table[N_OPCODES] = {
#define OPCODE(name, pops, pushes, raises, literals, properties) "OPC_" #name,
#include "ir/opcodes.def"
#undef OPCODE
};

const char *const subop_name_table[N_SUBOPS] = {
    "",
#define SUBOP(name, text, sign) text,
#include "ir/subops.def"
#undef SUBOP
};

const char *const subop_sign_table[N_SUBOPS] = {
    ".???.",
#define SUBOP(name, text, sign) sign,
#include "ir/subops.def"
#undef SUBOP
};
