// Most operations have the operands that their stack form pops and pushes; the others have a row.

#include "quads/form/operand_rules.h"

#include <array>

#include "ir/opcodes.h"

// These short forms pair a place with a type, so that a row below reads as destination first, then
// sources.
static constexpr OperandRule I(Place p) { return {QTYPE_INT, p}; }
static constexpr OperandRule A(Place p) { return {QTYPE_OBJECT, p}; }
static constexpr OperandRule L(Place p) { return {QTYPE_LONG, p}; }
static constexpr OperandRule F(Place p) { return {QTYPE_FLOAT, p}; }
static constexpr OperandRule D(Place p) { return {QTYPE_DOUBLE, p}; }
static constexpr OperandRule EA(Place p) { return {QTYPE_EADDR, p}; }
static constexpr OperandRule VM(Place p) { return {QTYPE_VMPTR, p}; }
static constexpr OperandRule NONE{};

// A row here replaces what the stack effect would give. KEPT rows are for operations whose slots
// the transformation has written into the operands; since KEPT reads the operand's own unit, such
// rows can have at most two sources.
static constexpr QuadRule exceptions[] = {
    {OPC_ELOAD, EA(R0), {EA(OWN2)}},
    {OPC_ESTORE, EA(OWN2), {EA(E0)}},
    {OPC_IRETURN, I(RETURNED), {I(E0)}},
    {OPC_LRETURN, L(RETURNED), {L(E1)}},
    {OPC_FRETURN, F(RETURNED), {F(X0)}},
    {OPC_DRETURN, D(RETURNED), {D(X0)}},
    {OPC_ARETURN, A(RETURNED), {A(E0)}},
    {OPC_CHECKCAST, NONE, {A(E0)}},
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
    {OPC_SPSET, A(ARGUMENT), {}},
    {OPC_NULLCHECK, NONE, {A(KEPT)}},
    {OPC_SIZELOAD, I(KEPT), {A(KEPT)}},
    {OPC_SIZECHECK, NONE, {I(KEPT), I(KEPT)}},
    {OPC_SIZECHECK_RANGE, NONE, {I(KEPT), I(KEPT)}},
    {OPC_TARGETTYPELOAD, I(KEPT), {EA(KEPT), I(KEPT)}},
    {OPC_CLASSTYPECHECK, NONE, {I(KEPT), A(KEPT)}},
    {OPC_OBJECTLINK, A(E0), {}},
    {OPC_METHODTABLELOAD, VM(KEPT), {A(KEPT)}},
    {OPC_METHODBLOCKLOAD, VM(KEPT), {VM(KEPT), VM(LITERAL)}},
    {OPC_METHODBLOCKCHECK, NONE, {VM(KEPT)}},
    {OPC_MTADDRESSCHECK, NONE, {VM(KEPT)}},
    {OPC_SYNCEXIT, NONE, {L(OWN2)}},
};

static constexpr QuadType type_of(char kind) {
    switch (kind) {
        case 'I':
            return QTYPE_INT;
        case 'J':
            return QTYPE_LONG;
        case 'F':
            return QTYPE_FLOAT;
        case 'D':
            return QTYPE_DOUBLE;
        case 'E':
            return QTYPE_EADDR;
        // Any letter not listed above counts as an object reference.
        default:
            return QTYPE_OBJECT;
    }
}

// The value whose slots end `ints` or `fps` below the top of its stack.
static constexpr OperandRule popped(char kind, int ints, int fps) {
    if (is_fp_type(type_of(kind))) return {type_of(kind), static_cast<Place>(X0 + fps)};
    // For pops "AIJ" the long has nothing above it and is E1, the int has two slots above it and
    // is E2, and the object is E3.
    return {type_of(kind), static_cast<Place>(E0 + ints + (kind == 'J'))};
}

static constexpr OperandRule pushed(char kind) {
    return {type_of(kind), is_fp_type(type_of(kind)) ? Y0 : kind == 'J' ? R1 : R0};
}

static constexpr OperandRule own(char kind) {
    return {type_of(kind), is_fp_type(type_of(kind)) ? OWN_FP : OWN};
}

static constexpr QuadRule rule_from_stack_effect(int opcode) {
    const OpcodeRow &op = opcode_table[opcode];
    // A stack effect that is not fixed gives an empty rule with opcode 0. Such an operation needs
    // a row in `exceptions` or a case in generate_operation.
    if (*op.pops == '?' || *op.pushes == '?') return {};
    QuadRule rule{static_cast<uint8_t>(opcode), NONE, {}};
    // The string lists the deepest value first, so the part behind a letter tells how many slots
    // lie above that value.
    for (int i = 0; op.pops[i]; i++)
        rule.sources[i] = popped(op.pops[i], int_slots(op.pops + i + 1), fp_slots(op.pops + i + 1));
    if (*op.pushes) rule.destination = pushed(*op.pushes);
    // A load pops nothing, so its source is the local, with the type of what it pushes. A store
    // likewise takes its destination's type from what it pops.
    if (op.properties & P_READS_LOCAL && *op.pushes) rule.sources[0] = own(*op.pushes);
    if (op.properties & P_WRITES_LOCAL && *op.pops) rule.destination = own(*op.pops);
    return rule;
}

static constexpr std::array<QuadRule, N_OPCODES> rules = [] {
    std::array<QuadRule, N_OPCODES> all{};
    for (int opcode = 0; opcode < N_OPCODES; opcode++) all[opcode] = rule_from_stack_effect(opcode);
    // Comes after the loop so that the rows win over the derived rules.
    for (const QuadRule &rule : exceptions) all[rule.opcode] = rule;
    return all;
}();

// An empty rule holds opcode 0 and so fails the comparison for any other opcode, which yields
// nullptr. The opcode must be below N_OPCODES, as nothing here checks it.
const QuadRule *quad_rule(int opcode) { return rules[opcode].opcode == opcode ? &rules[opcode] : nullptr; }
