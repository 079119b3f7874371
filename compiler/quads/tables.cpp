// Properties of opcodes and operand types in the quadruple form, for all passes.

#include "quads/quads.h"

uint32_t quadruple_opc_table[N_OPCODES];
uint16_t quadruple_type_table[8][N_QT_COLUMNS];

static constexpr uint32_t properties[N_OPCODES] = {
#define OPCODE(name, properties, pops, pushes, cpaccess) properties,
#include "ir/opcodes.def"
#undef OPCODE
};

// By operand type, columns as in QuadTypeColumn.
static constexpr uint16_t type_rows[8][N_QT_COLUMNS] = {
    {},
    {OPC_IMOVE, OPC_IGETFIELD, OPC_IPUTFIELD, OPC_IGETSTATIC, OPC_IPUTSTATIC, OPC_ICONST, OPC_IALOAD,
     OPC_IASTORE, 0x10, 0},
    {OPC_AMOVE, OPC_AGETFIELD, OPC_APUTFIELD, OPC_AGETSTATIC, OPC_APUTSTATIC, OPC_ACONST, OPC_AALOAD,
     OPC_AASTORE, 0x20, 0},
    {OPC_LMOVE, OPC_LGETFIELD, OPC_LPUTFIELD, OPC_LGETSTATIC, OPC_LPUTSTATIC, OPC_LCONST, OPC_LALOAD,
     OPC_LASTORE, 0x30, 1},
    {OPC_DMOVE, OPC_DGETFIELD, OPC_DPUTFIELD, OPC_DGETSTATIC, OPC_DPUTSTATIC, OPC_DCONST, OPC_DALOAD,
     OPC_DASTORE, 0x40, 1},
    {OPC_FMOVE, OPC_FGETFIELD, OPC_FPUTFIELD, OPC_FGETSTATIC, OPC_FPUTSTATIC, OPC_FCONST, OPC_FALOAD,
     OPC_FASTORE, 0x50, 0},
    {OPC_AMOVE, 0, 0, 0, 0, 0, OPC_EALOAD, OPC_EASTORE, 0x60, 0},
    {OPC_AMOVE, 0, 0, 0, 0, 0, OPC_EALOAD, OPC_EASTORE, 0x70, 0},
};

void init_quadruple_opc_table() {
    for (int i = 0; i < N_OPCODES; i++) quadruple_opc_table[i] = properties[i];
    for (int type = 0; type < 8; type++)
        for (int column = 0; column < N_QT_COLUMNS; column++)
            quadruple_type_table[type][column] = type_rows[type][column];
}
