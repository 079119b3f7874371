// Opcodes, sub-operations, compare kinds and the small enumerations of the intermediate form.
#pragma once

#include <cstdint>

enum Opcode : uint8_t {
#define OPCODE(name, properties, pops, pushes, cpaccess) OPC_##name,
#include "ir/opcodes.def"
#undef OPCODE
    N_OPCODES,
};

// Sub-operation of IOP2, IOP1, LOP2, ..., F2I, D2L. Binary operators are OPB_, unary ones OPU_; the numbers
// are one row.
enum SubOp : uint16_t {
    OP_NONE,
#define SUBOP(name, text, sign) OP_##name,
#include "ir/subops.def"
#undef SUBOP
    N_SUBOPS,
};

// Compare kinds and jump conditions.
enum JumpKind : uint16_t {
    JMP_UNCOND = 1,
    JMP_EQ,
    JMP_NE,
    JMP_LT,
    JMP_LE,
    JMP_GT,
    JMP_GE,
    JMP_AB,  // unsigned from here on
    JMP_AE,
    JMP_B,
    JMP_BE,
    JMP_C,
    JMP_NC,
    JMP_S,
    JMP_NSIGN,
    JMP_LLT,  // of two longs
    JMP_LLE,
    JMP_LGT,
    JMP_LGE,
};

// ---- Type nibble of a record (bits 16 to 19), by opcode.
enum OthersOp {
    OTHERS_OP_RETURN = 1,
    OTHERS_OP_RET,
    OTHERS_OP_CHECKCLINITED,
    OTHERS_OP_BREAKPOINT,
    OTHERS_OP_NOP
};
enum SwitchOp { SWITCH_OP_TABLE, SWITCH_OP_LOOKUP };
enum IaloadOp { IALOAD_OP_I = 1, IALOAD_OP_A, IALOAD_OP_B, IALOAD_OP_S, IALOAD_OP_C, IALOAD_OP_UB };
enum MonitorOp { MONITOR_OP_ENTER, MONITOR_OP_EXIT };
enum InvokeOp {
    INVOKE_OP_STATIC = 1,
    INVOKE_OP_STATIC_QUICK,
    INVOKE_OP_NONVIRTUAL,
    INVOKE_OP_NONVIRTUAL_QUICK,
    INVOKE_OP_SUPER_QUICK,
    INVOKE_OP_VIRTUAL,
    INVOKE_OP_VIRTUAL_QUICK,
    INVOKE_OP_VIRTUAL_QUICK_W,
    INVOKE_OP_VIRTUAL_OBJECT_QUICK,  // a method of java/lang/Object
    INVOKE_OP_INTERFACE,             // unresolved
    INVOKE_OP_INTERFACE_QUICK,
};
enum GotoOp {
    GOTO_OP_VOID = 1,
    GOTO_OP_INT,
    GOTO_OP_LONG,
    GOTO_OP_FLOAT,
    GOTO_OP_DOUBLE,
    GOTO_OP_REF
};                                 // 0: plain
constexpr int ELEMENT_UBYTE = 12;  // element type behind those of machine/object.h

// ---- Properties of opcodes in the quadruple form.
enum QuadProperty : uint32_t {
    QP_COPY = 0x1,       // the destination receives the single source, widened by the widening conversions
    QP_PROPAGATE = 0x2,  // candidate of copy and constant propagation
    QP_WRITES_MEMORY = 0x8,
    QP_LEAVES_METHOD = 0x10,
    QP_ENDS_BLOCK = 0x20,
    QP_ARGUMENT_COPY = 0x40,
    QP_DEREFERENCES = 0x80,  // its object source must not be null
    QP_READS_MEMORY = 0x100,
    QP_LITERAL_SOURCE = 0x200,
    QP_CALLS = 0x400,
    QP_GETFIELD = 0x800,
    QP_PUTFIELD = 0x1000,
    QP_GETSTATIC = 0x2000,
    QP_PUTSTATIC = 0x4000,
    QP_FOLDABLE = 0x8000,
    QP_ENTRY_COPY = 0x10000,
    QP_ENTRY_COPY2 = 0x80000,
};

enum QuadTypeColumn {
    QT_MOVE,
    QT_GETFIELD,
    QT_PUTFIELD,
    QT_GETSTATIC,
    QT_PUTSTATIC,
    QT_CONST,
    QT_ALOAD,
    QT_ASTORE,
    QT_TAG,
    QT_2WORD,
    N_QT_COLUMNS
};

// Filled once by init_quadruple_opc_table (quads/), read-only afterwards.
extern uint32_t quadruple_opc_table[N_OPCODES];
extern uint16_t quadruple_type_table[8][N_QT_COLUMNS];  // by operand type

// Stack effect of an opcode in operand-stack words; -1 where the record decides.
struct opc_spec {
    int8_t npop, npush, cpaccess;
};
extern const opc_spec jit_OPC_spec[N_OPCODES + 1];  // the last row is 99, 99, 99

extern const char *const opc_name_table[N_OPCODES];   // "OPC_ILOAD"
extern const char *const subop_name_table[N_SUBOPS];  // entry 0 is the empty text
extern const char *const subop_sign_table[N_SUBOPS];
