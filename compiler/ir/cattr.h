// The record of one operation, `cattr`, in both its forms.
//
// The front end fills the words up to `resolved` and imm32; bytecode/bytecode.h says what they mean for each
// operation. The quadruple phase fills the rest; quads/quads.h describes that form. What an operation does is
// asked in ir/effects.h.
#pragma once

#include "ir/opcodes.h"
#include "ir/operand.h"
#include "machine/class.h"

struct meantime_info;

struct quadruple_t {
    uint16_t quad_flags;   // QF_
    uint16_t quad_flags2;  // QF2_
    int32_t imm32;         // constant, or the address of its constant-pool slot
    dunit destination;
    unit work;  // scratch operand of the code generator
    union {
        struct {
            dunit first, second;
        } s;
        qoperand *list;  // with the form QF_LIST
    } source;
};

struct cattr {
    uint32_t attr;  // opcode in bits 0 to 7, type nibble in bits 16 to 19, CATTR_ bits
    int32_t op1;  // jump target, constant-pool index, switch low bound or number of pairs; see the accessors
    int32_t op2;  // switch high bound or pair area; chain of definitions in the stack form
    union {
        int32_t index32;  // of SWITCH, JSR, typed GOTO
        struct {
            uint16_t index;   // local, constant-pool index, sub-operation, compare kind, array type
            uint16_t index2;  // increment, dimensions, argument words
        };
    };
    int16_t int_stack_top_in;  // tops of both operand stacks before and after, -1 = empty
    int16_t int_stack_top_out;
    int16_t fp_stack_top_in;
    int16_t fp_stack_top_out;
    int32_t bytecode_index;  // -1 in a record made from nothing
    void *resolved;          // field block, method block or class; 0 when unresolved or not meant
    quadruple_t quadruple;
    meantime_info *meantime_list;
};

// ---- Bits of `attr`. Bits 21 to 27 and 31 mean something else for each group of operations.
enum CattrBits : uint32_t {
    CATTR_OPCODE = 0x000000FF,
    CATTR_TYPE = 0x000F0000,
    CATTR_DEAD_STORE = 0x00100000,

    // Element, field and other accesses.
    CATTR_NO_NULLCHECK = 0x00800000,
    CATTR_NO_BOUNDSCHECK = 0x01000000,
    CATTR_NO_TYPECHECK = 0x04000000,  // AASTORE: the elements take the value

    // LCONST.
    CATTR_LONG_IS_INT = 0x00200000,  // the constant fits in 32 bits

    // Integer operators.
    CATTR_NOT_NEGATIVE = 0x00200000,         // the first operand
    CATTR_SECOND_NOT_NEGATIVE = 0x00400000,  // the second one

    // MEMSET and MEMCOPY.
    CATTR_FILL_START_VALID = 0x00200000,
    CATTR_FILL_END_VALID = 0x00400000,
    CATTR_FROM_NOT_NEGATIVE = 0x00200000,
    CATTR_TO_NOT_NEGATIVE = 0x00400000,
    CATTR_LENGTH_NOT_NEGATIVE = 0x00800000,

    // Invocations.
    CATTR_TRIVIAL_CALLEE = 0x01000000,
    CATTR_INTEGER_INIT = 0x04000000,   // unresolved call of Integer.<init>(I)
    CATTR_ORIGINAL_CALL = 0x08000000,  // the call that is kept beside inlined code: never inlined again

    // ALOAD, from the simulation of the operand stack on.
    CATTR_HANDLE = 0x04000000,        // something is reached through the reference
    CATTR_ARRAY_HANDLE = 0x08000000,  // an element, too

    // From the simulation on: a reference that is passed to an invocation.
    CATTR_PASSED = 0x02000000,

    // What names an entry of the constant pool (P_NAMES_ENTRY).
    CATTR_FIRST_UNRESOLVED = 0x40000000,
    CATTR_UNRESOLVED = 0x80000000,  // resolved at run time
};

// ---- Bits of `quad_flags`.
enum QuadFlags : uint16_t {
    QF_FORM = 0x0003,  // 0 no source, 1 first, 2 both, 3 list
    QF_LIST = 0x0003,
    QF_REMOVED = 0x0100,
    QF_EXCEPTION_FREE = 0xF000,  // all four bits: raises nothing
    QF_NO_BOUNDS = 0x1000,
    QF_NO_NULL = 0x2000,
};

// ---- Bits of `quad_flags2`.
enum QuadFlags2 : uint16_t {
    QF2_NULLCHECK = 0x0001,  // the null check is a test of its own, not left to the following access
    QF2_REUSE_STACKTOP = 0x0002,
    QF2_REMOVABLE = 0x0004,  // may go when its result is unused
    QF2_IMM32_OCCUPIED = 0x0008,
    QF2_AFTER_ALLOCATION = 0x0010,  // class check behind an allocation
    QF2_MAY_WAIT = 0x0020,          // SYNCENTER, SYNCEXIT: a single thread leaves the monitor alone
    QF2_NO_SUBCLASS = 0x0040,       // CLASSTYPECHECK: none is needed before a class extends `resolved`
                               // CHECKCAST, INSTANCEOF: nothing extended the class when the code was made
    QF2_NULL_FAULTS = 0x0080,   // CHECKCAST: in place of the access that follows, from bytecode imm32
    QF2_WITHIN_RANGE = 0x0100,  // DOP2: also in a register, the result is within the range of a double
};

// ---- Opcode and type nibble
inline Opcode Get_OPC(const cattr *c) { return static_cast<Opcode>(c->attr & CATTR_OPCODE); }
inline void Set_OPC(cattr *c, int opc) { c->attr = (c->attr & ~CATTR_OPCODE) | opc; }
inline int Get_TYPE(const cattr *c) { return (c->attr & CATTR_TYPE) >> 16; }
inline void Set_TYPE(cattr *c, int type) { c->attr = (c->attr & ~CATTR_TYPE) | type << 16; }
inline int Get_OTHERS_OP(const cattr *c) { return Get_TYPE(c); }
inline int Get_INVOKE_OP(const cattr *c) { return Get_TYPE(c); }
inline int Get_SWITCH_OP(const cattr *c) { return Get_TYPE(c); }
inline int Get_STLD_TYPE(const cattr *c) { return Get_TYPE(c); }

// ---- Operands of the stack form
inline int Get_XLOAD_INDEX(const cattr *c) { return c->index; }
inline int Get_XSTORE_INDEX(const cattr *c) { return c->index; }
inline int Get_IINC_INDEX(const cattr *c) { return c->index; }
inline int Get_IINC_VALUE(const cattr *c) { return static_cast<int16_t>(c->index2); }
inline int Get_RET_INDEX(const cattr *c) { return c->index; }
inline int Get_SUBOP(const cattr *c) { return c->index; }
inline int Get_COMPARE(const cattr *c) { return static_cast<int16_t>(c->index); }
inline int Get_INVOKE_INDEX(const cattr *c) { return c->index; }
inline int Get_INVOKE_ARGS(const cattr *c) { return c->index2 & 0xFF; }  // words, the receiver included
inline int Get_XGETFIELD_INDEX(const cattr *c) { return c->op1; }
inline int Get_XPUTFIELD_INDEX(const cattr *c) { return c->op1; }
inline int Get_XGETSTATIC_INDEX(const cattr *c) { return c->index; }
inline int Get_XPUTSTATIC_INDEX(const cattr *c) { return c->index; }
inline int Get_GOTO_TARGET(const cattr *c) { return c->op1; }  // a block, as the next two
inline int Get_JSR_TARGET(const cattr *c) { return c->op1; }
inline int Get_XCMP_TARGET(const cattr *c) { return c->op1; }
inline int Get_CHAPATCH_TARGET(const cattr *c) { return c->op1; }  // the block with the general call
inline methodblock *Get_CHAPATCH_MB(const cattr *c) { return reinterpret_cast<methodblock *>(c->op2); }
constexpr int CHAPATCH_INTERFACE = 5;  // kind of an interface call
inline bool Is_interface_chapatch(const cattr *c) { return c->index2 == CHAPATCH_INTERFACE; }
inline int Get_JSR_JINDEX(const cattr *c) { return c->index32; }
inline int Get_GOTO_BASEBB(const cattr *c) { return c->index32; }
inline int Get_TBLSWITCH_LOW(const cattr *c) { return c->op1; }
inline int Get_TBLSWITCH_HIGH(const cattr *c) { return c->op2; }
inline int Get_LUPSWITCH_NPAIRS(const cattr *c) { return c->op1; }
inline const int32_t *Get_LDCTABLE_TABLE(const cattr *c) { return reinterpret_cast<const int32_t *>(c->op1); }
inline int Get_LDCTABLE_NPAIRS(const cattr *c) { return c->index32; }  // its words
inline int Get_SWITCH_ENTRY(const cattr *c) { return c->index32; }     // the default's, in the jump table
inline int Get_IMM32(const cattr *c) { return c->quadruple.imm32; }
inline int Get_INDEX_OFFSET(const cattr *c) { return c->op1; }  // of an element access, once live/ has run
inline void *Get_INVOKE_STACKMAP(const cattr *c) { return reinterpret_cast<void *>(c->op1); }

inline bool Is_UnResolve(const cattr *c) { return c->attr & CATTR_UNRESOLVED; }
inline bool Get_IMM32_OCCUPIED(const cattr *c) { return c->quadruple.quad_flags2 & QF2_IMM32_OCCUPIED; }
inline void Set_LCONST_INT(cattr *c) { c->attr |= CATTR_LONG_IS_INT; }
inline void Set_IMM32(cattr *c, int32_t value) {
    c->quadruple.imm32 = value;
    c->quadruple.quad_flags2 |= QF2_IMM32_OCCUPIED;
}

// ---- Families
inline bool does(const cattr *c, uint32_t properties) {  // one of them: P_
    return opcode_table[Get_OPC(c)].properties & properties;
}
inline bool opc_within(const cattr *c, int first, int last) {
    return Get_OPC(c) >= first && Get_OPC(c) <= last;
}
inline bool Is_invoke_cattr(const cattr *c) { return opc_within(c, OPC_IINVOKE, OPC_ANYINVOKE); }
inline bool Is_getfield_cattr(const cattr *c) { return opc_within(c, OPC_IGETFIELD, OPC_AGETFIELD); }
inline bool Is_putfield_cattr(const cattr *c) { return opc_within(c, OPC_IPUTFIELD, OPC_APUTFIELD); }
inline bool Is_getstatic_cattr(const cattr *c) { return opc_within(c, OPC_IGETSTATIC, OPC_AGETSTATIC); }
inline bool Is_putstatic_cattr(const cattr *c) { return opc_within(c, OPC_IPUTSTATIC, OPC_APUTSTATIC); }
inline bool Is_athrow_cattr(const cattr *c) { return Get_OPC(c) == OPC_ATHROW; }
inline bool Is_ret_cattr(const cattr *c) {
    return Get_OPC(c) == OPC_OTHERS && Get_OTHERS_OP(c) == OTHERS_OP_RET;
}
inline bool Is_nop_cattr(const cattr *c) {
    return Get_OPC(c) == OPC_OTHERS && Get_OTHERS_OP(c) == OTHERS_OP_NOP;
}
inline bool Is_return_cattr(const cattr *c) {
    return opc_within(c, OPC_IRETURN, OPC_ARETURN) ||
           (Get_OPC(c) == OPC_OTHERS && Get_OTHERS_OP(c) == OTHERS_OP_RETURN);
}
inline bool Is_branch_cattr(const cattr *c) { return does(c, P_BRANCHES); }
inline bool Is_load_cattr(const cattr *c) { return does(c, P_COPIES) && does(c, P_READS_LOCAL); }
inline bool Is_store_cattr(const cattr *c) {
    return does(c, P_COPIES) && does(c, P_WRITES_LOCAL) && Get_OPC(c) != OPC_STLD;
}

// ---- Quadruple form
inline int Get_UD_FORM(const cattr *c) { return c->quadruple.quad_flags & QF_FORM; }
inline bool Get_UD_NOOPRND(const cattr *c) { return Get_UD_FORM(c) == 0; }
inline bool Get_UD_SINGLEOPRND(const cattr *c) { return Get_UD_FORM(c) == 1; }
inline bool Get_UD_MULTIPLEOPRND(const cattr *c) { return Get_UD_FORM(c) == QF_LIST; }
inline void Set_UD_FORM(cattr *c, int form) {
    c->quadruple.quad_flags = (c->quadruple.quad_flags & ~QF_FORM) | form;
}
inline bool Get_REMOVED(const cattr *c) { return c->quadruple.quad_flags & QF_REMOVED; }
inline bool Get_ALL_EXCEPTION_FREE(const cattr *c) {
    return (c->quadruple.quad_flags & QF_EXCEPTION_FREE) == QF_EXCEPTION_FREE;
}
inline bool Get_REUSE_STACKTOP(const cattr *c) { return c->quadruple.quad_flags2 & QF2_REUSE_STACKTOP; }

inline dunit *dest_cattr(cattr *c) { return &c->quadruple.destination; }
inline dunit *src1_cattr(cattr *c) { return &c->quadruple.source.s.first; }
inline dunit *src2_cattr(cattr *c) { return &c->quadruple.source.s.second; }
inline qoperand *srcs_cattr(cattr *c) { return c->quadruple.source.list; }
inline const dunit *dest_cattr(const cattr *c) { return &c->quadruple.destination; }
inline const dunit *src1_cattr(const cattr *c) { return &c->quadruple.source.s.first; }
inline const dunit *src2_cattr(const cattr *c) { return &c->quadruple.source.s.second; }
inline dunit *src_srcs(qoperand *node) { return &node->source; }

inline MemClass GET_MEMCLASS_DEST(const cattr *c) { return Get_memclass_dunit(dest_cattr(c)); }
inline MemClass GET_MEMCLASS_SRC1(const cattr *c) { return Get_memclass_dunit(src1_cattr(c)); }
inline MemClass GET_MEMCLASS_SRC2(const cattr *c) { return Get_memclass_dunit(src2_cattr(c)); }
inline QuadType GET_TYPE_DEST(const cattr *c) { return Get_type_dunit(dest_cattr(c)); }
inline QuadType GET_TYPE_SRC1(const cattr *c) { return Get_type_dunit(src1_cattr(c)); }
inline int GET_DEST(const cattr *c) { return data_dunit(dest_cattr(c)); }
inline int GET_SRC1(const cattr *c) { return data_dunit(src1_cattr(c)); }
inline int GET_SRC2(const cattr *c) { return data_dunit(src2_cattr(c)); }

// Calls `visit(dunit *)` for each source, in order.
template <typename Visit>
void for_each_source(cattr *c, Visit visit) {
    switch (Get_UD_FORM(c)) {
        case 1:
            visit(src1_cattr(c));
            break;
        case 2:
            visit(src1_cattr(c)), visit(src2_cattr(c));
            break;
        case QF_LIST:
            for (qoperand *node = srcs_cattr(c); node; node = node->next) visit(src_srcs(node));
    }
}

// Makes an int, or a long that is one, the operand's value.
inline void set_int_literal(cattr *c, dunit *operand, int32_t value) {
    if (value >= 0 && value <= UINT16_MAX) return set_unit(operand->u, MC_POS_LITERAL, QTYPE_INT, value);
    if (value < 0 && value >= -UINT16_MAX) return set_unit(operand->u, MC_NEG_LITERAL, QTYPE_INT, -value);
    set_unit(operand->u, MC_IdxLITERAL, QTYPE_INT, UINT16_MAX);
    Set_IMM32(c, value);
}

// In the stack form: the load of a local becomes that of what it holds.
inline void load_constant(cattr *load, int32_t value) {
    load->attr = OPC_ICONST;
    load->index32 = 0;
    Set_IMM32(load, value);
}

// An operation that nobody needs stays in its block, empty, until `remove_nops`: others are known by their
// position.
inline void remove_record(cattr *c) {
    c->attr = OPC_OTHERS | OTHERS_OP_NOP << 16;
    c->op1 = c->op2 = c->index32 = 0;
    c->resolved = nullptr;
    c->quadruple = {};
    c->quadruple.quad_flags = QF_REMOVED | QF_EXCEPTION_FREE;
}

// `user`, which reads what `load` has loaded, can take it from memory itself: ir/foldable_loads.cpp. Passes
// mark both ends with TAG_FROM_MEMORY; nobody else may read the value, and nothing between them change it.
bool can_fold_load(const cattr *load, const cattr *user);

static_assert(sizeof(cattr) == 84 && offsetof(cattr, bytecode_index) == 24 &&
              offsetof(cattr, quadruple) == 32);
