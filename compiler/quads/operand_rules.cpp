// One row for each opcode whose operands follow from its stack effect alone.

#include "quads/operand_rules.h"

static constexpr OperandRule I(Place p) { return {QTYPE_INT, p}; }
static constexpr OperandRule A(Place p) { return {QTYPE_OBJECT, p}; }
static constexpr OperandRule L(Place p) { return {QTYPE_LONG, p}; }
static constexpr OperandRule F(Place p) { return {QTYPE_FLOAT, p}; }
static constexpr OperandRule D(Place p) { return {QTYPE_DOUBLE, p}; }
static constexpr OperandRule EA(Place p) { return {QTYPE_EADDR, p}; }
static constexpr OperandRule VM(Place p) { return {QTYPE_VMPTR, p}; }
static constexpr OperandRule NONE{};
static constexpr bool UNRESOLVED = true;

// clang-format off
static constexpr QuadRule rules[] = {
    {OPC_ILOAD, I(R0), {I(OWN)}},
    {OPC_LLOAD, L(R1), {L(OWN)}},
    {OPC_FLOAD, F(Y0), {F(OWN_FP)}},
    {OPC_DLOAD, D(Y0), {D(OWN_FP)}},
    {OPC_ALOAD, A(R0), {A(OWN)}},
    {OPC_ELOAD, EA(R0), {EA(OWN2)}},
    {OPC_ISTORE, I(OWN), {I(E0)}},
    {OPC_LSTORE, L(OWN), {L(E1)}},
    {OPC_FSTORE, F(OWN_FP), {F(X0)}},
    {OPC_DSTORE, D(OWN_FP), {D(X0)}},
    {OPC_ASTORE, A(OWN), {A(E0)}},
    {OPC_ESTORE, EA(OWN2), {EA(E0)}},

    {OPC_IOP2, I(R0), {I(E1), I(E0)}},
    {OPC_IOP1, I(R0), {I(E0)}},
    {OPC_LOP2, L(R1), {L(E3), L(E1)}},
    {OPC_LOP15, L(R1), {L(E2), I(E0)}},
    {OPC_LOP1, L(R1), {L(E1)}},
    {OPC_FOP2, F(Y0), {F(X1), F(X0)}},
    {OPC_FOP1, F(Y0), {F(X0)}},
    {OPC_DOP2, D(Y0), {D(X1), D(X0)}},
    {OPC_DOP1, D(Y0), {D(X0)}},

    {OPC_I2L, L(R1), {I(E0)}},
    {OPC_I2F, F(Y0), {I(E0)}},
    {OPC_I2D, D(Y0), {I(E0)}},
    {OPC_L2I, I(R0), {L(E1)}},
    {OPC_L2F, F(Y0), {L(E1)}},
    {OPC_L2D, D(Y0), {L(E1)}},
    {OPC_F2I, I(R0), {F(X0)}},
    {OPC_F2L, L(R1), {F(X0)}},
    {OPC_F2D, D(Y0), {F(X0)}},
    {OPC_D2I, I(R0), {D(X0)}},
    {OPC_D2L, L(R1), {D(X0)}},
    {OPC_D2F, F(Y0), {D(X0)}},

    {OPC_ICMP1, NONE, {I(E0)}},
    {OPC_ICMP2, NONE, {I(E1), I(E0)}},
    {OPC_ACMP1, NONE, {A(E0)}},
    {OPC_ACMP2, NONE, {A(E1), A(E0)}},
    {OPC_LCMP2, I(R0), {L(E3), L(E1)}},
    {OPC_FCMP2, I(R0), {F(X1), F(X0)}},
    {OPC_DCMP2, I(R0), {D(X1), D(X0)}},
    {OPC_SWITCH, NONE, {I(E0)}},

    {OPC_IALOAD, I(R0), {A(E1), I(E0)}},
    {OPC_LALOAD, L(R1), {A(E1), I(E0)}},
    {OPC_FALOAD, F(Y0), {A(E1), I(E0)}},
    {OPC_DALOAD, D(Y0), {A(E1), I(E0)}},
    {OPC_AALOAD, A(R0), {A(E1), I(E0)}},
    {OPC_IASTORE, NONE, {A(E2), I(E1), I(E0)}},
    {OPC_LASTORE, NONE, {A(E3), I(E2), L(E1)}},
    {OPC_FASTORE, NONE, {A(E1), I(E0), F(X0)}},
    {OPC_DASTORE, NONE, {A(E1), I(E0), D(X0)}},
    {OPC_AASTORE, NONE, {A(E2), I(E1), A(E0)}},
    {OPC_EADDR, EA(R0), {A(E1), I(E0)}},
    {OPC_ARRAYLENGTH, I(R0), {A(E0)}},

    {OPC_IGETFIELD, I(R0), {A(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_LGETFIELD, L(R1), {A(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_FGETFIELD, F(Y0), {A(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_DGETFIELD, D(Y0), {A(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_AGETFIELD, A(R0), {A(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_IPUTFIELD, NONE, {A(E1), I(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_LPUTFIELD, NONE, {A(E2), L(E1)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_FPUTFIELD, NONE, {A(E0), F(X0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_DPUTFIELD, NONE, {A(E0), D(X0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_APUTFIELD, NONE, {A(E1), A(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_IGETSTATIC, I(R0), {}, RAISES_NOTHING, UNRESOLVED},
    {OPC_LGETSTATIC, L(R1), {}, RAISES_NOTHING, UNRESOLVED},
    {OPC_FGETSTATIC, F(Y0), {}, RAISES_NOTHING, UNRESOLVED},
    {OPC_DGETSTATIC, D(Y0), {}, RAISES_NOTHING, UNRESOLVED},
    {OPC_AGETSTATIC, A(R0), {}, RAISES_NOTHING, UNRESOLVED},
    {OPC_IPUTSTATIC, NONE, {I(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_LPUTSTATIC, NONE, {L(E1)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_FPUTSTATIC, NONE, {F(X0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_DPUTSTATIC, NONE, {D(X0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_APUTSTATIC, NONE, {A(E0)}, RAISES_NOTHING, UNRESOLVED},

    {OPC_IRETURN, I(RETURNED), {I(E0)}},
    {OPC_LRETURN, L(RETURNED), {L(E1)}},
    {OPC_FRETURN, F(RETURNED), {F(X0)}},
    {OPC_DRETURN, D(RETURNED), {D(X0)}},
    {OPC_ARETURN, A(RETURNED), {A(E0)}},
    {OPC_ATHROW, NONE, {A(E0)}, RAISES_OTHER},

    {OPC_NEW, A(R0), {}, RAISES_NOTHING, UNRESOLVED},
    {OPC_NEWARRAY, A(R0), {I(E0)}, RAISES_OTHER},
    {OPC_ANEWARRAY, A(R0), {I(E0)}, RAISES_OTHER, UNRESOLVED},
    {OPC_CHECKCAST, NONE, {A(E0)}, RAISES_NULLPOINTER},
    {OPC_INSTANCEOF, I(R0), {A(E0)}, RAISES_NOTHING, UNRESOLVED},
    {OPC_MONITOR, NONE, {A(E0)}, RAISES_OTHER},

    {OPC_IMOVE, I(KEPT), {I(KEPT)}},
    {OPC_LMOVE, L(KEPT), {L(KEPT)}},
    {OPC_AMOVE, A(KEPT), {A(KEPT)}},
    {OPC_FMOVE, F(KEPT_FP), {F(KEPT_FP)}},
    {OPC_DMOVE, D(KEPT_FP), {D(KEPT_FP)}},
    {OPC_IARGCOPY, I(ARGUMENT), {I(KEPT)}},
    {OPC_LARGCOPY, L(ARGUMENT), {L(KEPT)}},
    {OPC_AARGCOPY, A(ARGUMENT), {A(KEPT)}},
    {OPC_FARGCOPY, F(ARGUMENT), {F(KEPT_FP)}},
    {OPC_DARGCOPY, D(ARGUMENT), {D(KEPT_FP)}},
    {OPC_SPSET, A(ARGUMENT), {}, RAISES_ANY},

    {OPC_NULLCHECK, NONE, {A(KEPT)}, RAISES_NULLPOINTER},
    {OPC_SIZELOAD, I(KEPT), {A(KEPT)}},
    {OPC_SIZECHECK, NONE, {I(KEPT), I(KEPT)}, RAISES_BOUNDS},
    {OPC_SIZECHECK_RANGE, NONE, {I(KEPT), I(KEPT)}, RAISES_BOUNDS},
    {OPC_TARGETTYPELOAD, I(KEPT), {EA(KEPT), I(KEPT)}},
    {OPC_CLASSTYPECHECK, NONE, {I(KEPT), A(KEPT)}, RAISES_OTHER},
    {OPC_OBJECTLINK, A(E0), {}, RAISES_ANY},
    {OPC_METHODTABLELOAD, VM(KEPT), {A(KEPT)}},
    {OPC_METHODBLOCKLOAD, VM(KEPT), {VM(KEPT), VM(LITERAL)}},
    {OPC_METHODBLOCKCHECK, NONE, {VM(KEPT)}},
    {OPC_MTADDRESSCHECK, NONE, {VM(KEPT)}},
    {OPC_CHA_PATCH, NONE, {}},
    {OPC_SYNCEXIT, NONE, {L(OWN2)}, RAISES_ANY},

    {OPC_ACMOVE_I, A(R0), {I(E3), I(E2), A(E1), A(E0)}},
    {OPC_ICMOVE_I, I(R0), {I(E3), I(E2), I(E1), I(E0)}},
    {OPC_LCMOVE_I, L(R1), {I(E5), I(E4), L(E3), L(E1)}},
    {OPC_FCMOVE_I, F(Y0), {I(E1), I(E0), F(X1), F(X0)}},
    {OPC_DCMOVE_I, D(Y0), {I(E1), I(E0), D(X1), D(X0)}},
};
// clang-format on

static constexpr struct RuleIndex {
    const QuadRule *of[N_OPCODES] = {};
    constexpr RuleIndex() {
        for (const QuadRule &rule : rules) of[rule.opcode] = &rule;
    }
} rule_index;

const QuadRule *quad_rule(int opcode) { return rule_index.of[opcode]; }
