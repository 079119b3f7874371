// Registers as the encoders and as the register allocator number them, their masks, and operand sizes.
//
// Both numberings share one set of mask bits, so a mask needs no conversion.
#pragma once

#include <cstdint>

// ---- Encoders: 1 to 8. In a byte operation 5 to 8 name the high bytes.
enum Reg : int {
    NO_REG,
    EAX,
    EDX,
    ECX,
    EBX,
    ESP,
    EBP,
    ESI,
    EDI,
    AH = ESP,
    CH = EBP,
    DH = ESI,
    BH = EDI,
};
constexpr const char *reg_name(int reg) {  // "eax"; "---" for none
    constexpr const char *names[] = {"---", "eax", "edx", "ecx", "ebx", "esp", "ebp", "esi", "edi"};
    return names[reg & 0xFF];
}
// With a register number: not noted as used. Also marks an opcode digit.
constexpr int REG_UNTRACKED = 0x10000;

// ---- Register allocator: 0 to 6; esp is never allocated.
enum Ireg : int { IREG_EAX, IREG_EDX, IREG_ECX, IREG_EBX, IREG_EBP, IREG_ESI, IREG_EDI };
constexpr int NO_REG_IDX = -1;
constexpr int NUMBER_OF_INT_WORK_REG = 7;
constexpr int NUMBER_OF_FP_WORK_REG = 8;

constexpr Reg ireg_to_reg(int ireg) { return static_cast<Reg>(ireg + (ireg < IREG_EBP ? 1 : 2)); }
constexpr int reg_to_ireg(int reg) {  // -1 for none and for esp
    constexpr int8_t numbers[16] = {NO_REG_IDX, IREG_EAX, IREG_EDX, IREG_ECX, IREG_EBX,
                                    NO_REG_IDX, IREG_EBP, IREG_ESI, IREG_EDI};
    return numbers[reg & 15];
}

// ---- Masks
enum RegMask : uint32_t {
    RM_EAX = 0x01,
    RM_EDX = 0x02,
    RM_ECX = 0x04,
    RM_EBX = 0x08,
    RM_EBP = 0x10,
    RM_ESI = 0x20,
    RM_EDI = 0x40,
    RM_ESP = 0x80,
    RM_FLAGS = 0x100,  // these two for the scheduler alone
    RM_X87 = 0x200,    // the whole x87 stack
};
constexpr uint32_t ANY_REG = 0x7F;
constexpr uint32_t ESCAPE_REGS = RM_EAX | RM_EDX | RM_ECX;                 // a call destroys them
constexpr uint32_t CALLEE_SAVED_REGS = RM_EBX | RM_EBP | RM_ESI | RM_EDI;  // a call keeps them

constexpr uint32_t ireg_mask(int ireg) { return 1u << ireg; }
constexpr uint32_t reg_mask(int reg) {  // 0 for none
    constexpr uint8_t masks[16] = {0, RM_EAX, RM_EDX, RM_ECX, RM_EBX, RM_ESP, RM_EBP, RM_ESI, RM_EDI};
    return masks[reg & 15];
}

// The order in which saved registers lie in a frame, the first at the lowest address.
constexpr Reg CSR_ORDER[] = {EBP, EBX, ESI, EDI};
constexpr int N_CALLEE_SAVED = 4;

// Argument word i travels in ARGUMENT_REGS[i]; see N_PASSED_INT_REG in ir/operand.h.
constexpr Reg ARGUMENT_REGS[] = {EAX, EDX, ECX};

// ---- x87: ST(0) and ST(1)
constexpr int FPR0 = 0;
constexpr int FPR1 = 1;

// ---- Operand sizes
enum OperandSize : int {
    SZ_BYTE = 1,
    SZ_WORD = 2,
    SZ_BYTEH = 3,  // the high byte of eax, edx, ecx or ebx
    SZ_DWORD = 4,
    SZ_QWORD = 8,
};

static_assert(ireg_to_reg(IREG_EBX) == EBX && ireg_to_reg(IREG_EBP) == EBP && ireg_to_reg(IREG_EDI) == EDI);
static_assert(reg_mask(EBX) == RM_EBX && reg_mask(EBP) == RM_EBP && reg_mask(EDI) == RM_EDI);
