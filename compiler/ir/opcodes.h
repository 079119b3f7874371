// Opcodes, sub-operations, compare kinds and the small enumerations of the intermediate form.
#pragma once

#include <cstdint>

enum Opcode : uint8_t {
#define OPCODE(name, pops, pushes, raises, literals, properties) OPC_##name,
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
    JMP_FEQ,  // of two floats, whose compare has set the flags
    JMP_FNE,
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
enum Acmp1Op {
    ACMP1_OP_NULL,    // with null
    ACMP1_OP_METHOD,  // the receiver's method with that in op2
    ACMP1_OP_CLASS,   // its class with that of op2
};
enum MonitorOp { MONITOR_OP_ENTER, MONITOR_OP_EXIT };
enum SyncenterOp { SYNCENTER_OP_OBJECT = 1, SYNCENTER_OP_CLASS };  // in local op1; of method op1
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
    INVOKE_OP_ONLY_TARGET,  // quadruples: virtual, but no loaded class overrides the method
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

// ---- What the opcode alone says of an operation. Where the record has a say, too, ask ir/effects.h.
enum OpProperty : uint32_t {
    P_COPIES = 1u << 0,             // the result is the single source
    P_WIDENS = 1u << 1,             // ... as a value of the larger type that holds it exactly
    P_MAKES_CONSTANT = 1u << 2,     // the result is the literal source
    P_FOLDS = 1u << 3,              // can be computed while compiling when the sources are literals
    P_PASSES_ARGUMENT = 1u << 4,    // copies an argument to where the next invocation wants it
    P_RECEIVES_ARGUMENT = 1u << 5,  // copies an argument of this method into its local
    P_READS_LOCAL = 1u << 6,        // stack form: the local `index`
    P_WRITES_LOCAL = 1u << 7,
    P_NAMES_ENTRY = 1u << 8,      // of the constant pool; may be unresolved
    P_INDEXES = 1u << 9,          // reaches one element: the array is the first source, the index the second
    P_DEREFERENCES = 1u << 10,    // its reference, the first source, must not be null
    P_LOADS = 1u << 11,           // the result comes from memory
    P_CALLS = 1u << 12,           // runs Java code
    P_ENTERS_RUNTIME = 1u << 13,  // calls a routine that runs none
    P_BRANCHES = 1u << 14,        // ends its block in one of two: the fall-through or the target
    P_ENDS_BLOCK = 1u << 15,
    P_LEAVES_METHOD = 1u << 16,

    // Whose values it reads, and which may differ after it.
    P_READS_FIELDS = 1u << 20,
    P_READS_STATICS = 1u << 21,
    P_READS_ELEMENTS = 1u << 22,
    P_CHANGES_FIELDS = 1u << 23,
    P_CHANGES_STATICS = 1u << 24,
    P_CHANGES_ELEMENTS = 1u << 25,
    P_CHANGES_ALL = P_CHANGES_FIELDS | P_CHANGES_STATICS | P_CHANGES_ELEMENTS,
    // It changes nothing, but what it has checked must not be read before it.
    P_GUARDS_FIELDS = 1u << 26,
    P_GUARDS_ELEMENTS = 1u << 28,
    P_GUARDS_REFERENCE = 1u << 29,  // all that is reached through its source
};

// What an operation of the quadruple form may raise, as the exception-free bits of `quad_flags` say it.
enum Raises : uint16_t {
    RAISES_ANY = 0,
    RAISES_NULLPOINTER = 0x1000,
    RAISES_BOUNDS = 0x2000,
    RAISES_OTHER = 0x3000,
    RAISES_NOTHING = 0xF000,
    RAISES_ANY_LATE = 1,  // anything as long as it is unresolved
    RAISES_NOTHING_LATE = RAISES_NOTHING | RAISES_ANY_LATE,
    RAISES_OTHER_LATE = RAISES_OTHER | RAISES_ANY_LATE,
};

enum LiteralPlaces : uint8_t {
    LIT_1 = 0x01,  // the first source may be a literal
    LIT_2 = 0x02,
    LIT_3 = 0x04,
    LIT_4 = 0x08,
    LIT_SMALL = 0x10,  // one that the operand itself holds, not the record's imm32
    LIT_ONE = 0x20,    // the other source must be a local
};

// Words of the operand stack that values of these kinds take; -1 when the record decides.
constexpr int stack_words(const char *kinds) {
    if (*kinds == '?') return -1;
    int n = 0;
    for (; *kinds; ++kinds) n += *kinds == 'J' || *kinds == 'D' ? 2 : 1;
    return n;
}

struct OpcodeRow {
    const char *pops, *pushes;  // see ir/opcodes.def
    uint16_t raises;
    uint8_t literals;
    int8_t n_popped;  // words; -1 when the record decides
    uint32_t properties;
};
inline constexpr OpcodeRow opcode_table[N_OPCODES] = {
#define OPCODE(name, pops, pushes, raises, literals, properties) \
    {pops, pushes, raises, literals, stack_words(pops), properties},
#include "ir/opcodes.def"
#undef OPCODE
};

// The same in the two stacks of the simulation: a slot for an int or reference, two for a long ...
constexpr int int_slots(const char *kinds) {
    int n = 0;
    for (; *kinds; ++kinds) n += *kinds == 'J' ? 2 : *kinds != 'F' && *kinds != 'D';
    return n;
}
// ... and one for a float or double.
constexpr int fp_slots(const char *kinds) {
    int n = 0;
    for (; *kinds; ++kinds) n += *kinds == 'F' || *kinds == 'D';
    return n;
}

extern const char *const opc_name_table[N_OPCODES];   // "OPC_ILOAD"
extern const char *const subop_name_table[N_SUBOPS];  // entry 0 is the empty text
extern const char *const subop_sign_table[N_SUBOPS];
