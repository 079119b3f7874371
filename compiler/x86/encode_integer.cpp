// Encoders of integer arithmetic.

#include <cstdio>

#include "trace/trace.h"
#include "x86/instruction.h"

// The eight classic operations share one layout: op << 3 begins the opcode of every form. `test` stands
// apart.
static constexpr struct {
    const char *name;
    uint8_t digit;
} operations[] = {
    {"add", 0}, {"sub", 5}, {"and", 4}, {"or", 1},  {"xor", 6},  {"add", 0},
    {"adc", 2}, {"sub", 5}, {"sbb", 3}, {"cmp", 7}, {"test", 0},
};

static int wide(int size) { return size == SZ_WORD || size == SZ_DWORD; }

static void check_operation(int op, int last) { jit_assert(gen_add <= op && op <= last); }

static void check_memory_size(int size) {
    if (size == SZ_BYTE || size == SZ_WORD || size == SZ_DWORD) return;
    std::fprintf(stderr, "_gen_ARITHMETIC_xmm_i4: wrong operand size=%d\n", size);
    jit_assert(0);
}

static void put_immediate(Instruction &i, int32_t value, int size) {
    switch (size) {
        case SZ_WORD:
            SAY(i, "%04xh", value & 0xFFFF);
            put_word(i, value);
            break;
        case SZ_DWORD:
            SAY(i, "%08xh", value);
            put_dword(i, value);
            break;
        default:
            SAY(i, "%02xh", value & 0xFF);
            put_byte(i, value);
    }
}

// The opcode of an operation with an immediate, and the size that the immediate takes.
static int immediate_size(int op, int32_t value, int size) {
    return !wide(size) || (op != gen_test && IS_IMM8(value)) ? int{SZ_BYTE} : size;
}
static int immediate_opcode(int op, int32_t value, int size) {
    if (op == gen_test) return 0xF6 | wide(size);
    return !wide(size) ? 0x80 : immediate_size(op, value, size) == SZ_BYTE ? 0x83 : 0x81;
}

int _gen_ARITHMETIC_gr_gr(inst_attr *ia, int op, int dst, int src, int size) {
    check_operation(op, gen_test);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s, %s", operations[op].name, name_by_size(dst, size), name_by_size(src, size));
    if (size == SZ_WORD) put_byte(i, 0x66);
    put_byte(i, (op == gen_test ? 0x84 : operations[op].digit << 3 | 2) | wide(size));
    put_direct(i, dst, src, !wide(size));
    return end_instruction(i);
}

// The register field of a byte operation may name a high byte, whose owner is the register in use.
static void put_memory_with(Instruction &i, int reg, int size, uint32_t base, int index, int scale,
                            int disp) {
    if (!wide(size) && reg >= AH) {
        note_register(i.ia, high_byte_to_reg(reg));
        reg |= REG_UNTRACKED;
    }
    put_memory(i, reg, base, index, scale, disp);
}

int _gen_ARITHMETIC_gr_xmm(inst_attr *ia, int op, int reg, uint32_t base, int index, int scale, int disp,
                           int size) {
    check_operation(op, gen_cmp);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s, ", operations[op].name, name_by_size(reg, size));
    if (size == SZ_WORD) put_byte(i, 0x66);
    put_byte(i, operations[op].digit << 3 | 2 | wide(size));
    put_memory_with(i, reg, size, base, index, scale, disp);
    return end_instruction(i);
}

int _gen_ARITHMETIC_xmm_gr(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int reg,
                           int size) {
    check_operation(op, gen_cmp);
    check_memory_size(size);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s", operations[op].name, size_name(size));
    if (size == SZ_WORD) put_byte(i, 0x66);
    put_byte(i, operations[op].digit << 3 | wide(size));
    put_memory_with(i, reg, size, base, index, scale, disp);
    SAY(i, ", %s", name_by_size(reg, size));
    return end_instruction(i);
}

int _gen_ARITHMETIC_xmm_i4(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp,
                           int32_t value, int size) {
    check_operation(op, gen_test);
    check_memory_size(size);
    Instruction i;
    begin_instruction(i, ia);
    if (size == SZ_WORD) put_byte(i, 0x66);
    SAY(i, "  %s %s", operations[op].name, size_name(size));
    put_byte(i, immediate_opcode(op, value, size));
    put_memory(i, DIGIT(operations[op].digit), base, index, scale, disp);
    SAY(i, ", ");
    put_immediate(i, value, immediate_size(op, value, size));
    return end_instruction(i);
}

int _gen_ARITHMETIC_gr_i4(inst_attr *ia, int op, int reg, int32_t value, int size) {
    check_operation(op, gen_test);
    if (op == gen_and) jit_assert((value != -1) && (value != 0));
    const int named = size == SZ_BYTEH ? reg_to_high_byte(reg) : reg;
    Instruction i;
    begin_instruction(i, ia);
    if (size == SZ_WORD) put_byte(i, 0x66);
    SAY(i, "  %s %s, ", operations[op].name, name_by_size(named, size));
    if (reg == EAX && size != SZ_BYTEH && (size == SZ_BYTE || !IS_IMM8(value))) {
        put_byte(i, (op == gen_test ? 0xA8 : operations[op].digit << 3 | 4) | wide(size));
        put_immediate(i, value, size);
        note_register(ia, reg);
    } else {
        put_byte(i, immediate_opcode(op, value, size));
        put_direct(i, DIGIT(operations[op].digit), named, !wide(size));
        put_immediate(i, value, immediate_size(op, value, size));
    }
    const int length = end_instruction(i);

    if ((reg & 0xFF) == ESP && size == SZ_DWORD) {
        if (op == gen_add || op == gen_addc) sp_moved(ia, value);
        if (op == gen_sub || op == gen_subc) sp_moved(ia, -value);
    }
    return length;
}

// ================ One register: F7 /digit

static int group3(inst_attr *ia, const char *text, int digit, int reg) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s%s", text, reg_name(reg));
    put_byte(i, 0xF7);
    put_direct(i, DIGIT(digit), reg);
    return end_instruction(i);
}
int _gen_neg_gr(inst_attr *ia, int reg) { return group3(ia, "neg ", 3, reg); }
int _gen_mul_gr(inst_attr *ia, int reg) { return group3(ia, "mul EAX, ", 4, reg); }
int _gen_imul_gr(inst_attr *ia, int reg) { return group3(ia, "imul EAX, ", 5, reg); }
int _gen_div_gr(inst_attr *ia, int reg) { return group3(ia, "div eax, ", 6, reg); }
int _gen_idiv_gr(inst_attr *ia, int reg) { return group3(ia, "idiv eax, ", 7, reg); }

int _gen_cdq(inst_attr *ia) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  cdq");
    put_byte(i, 0x99);
    note_register(ia, EDX);
    return end_instruction(i);
}

int _gen_imul_gr_gr(inst_attr *ia, int dst, int src) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  imul %s, %s", reg_name(dst), reg_name(src));
    put_byte(i, 0x0F);
    put_byte(i, 0xAF);
    put_direct(i, dst, src);
    return end_instruction(i);
}

int _gen_imul_gr_xmm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  imul %s, ", reg_name(reg));
    put_byte(i, 0x0F);
    put_byte(i, 0xAF);
    put_memory_with(i, reg, SZ_DWORD, base, index, scale, disp);
    return end_instruction(i);
}

int _gen_imul_gr_gr_i4(inst_attr *ia, int dst, int src, int32_t value) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  imul %s, %s, %d", reg_name(dst), reg_name(src), value);
    put_byte(i, IS_IMM8(value) ? 0x6B : 0x69);
    put_direct(i, dst, src);
    if (IS_IMM8(value))
        put_byte(i, value);
    else
        put_dword(i, value);
    return end_instruction(i);
}

// ================ Shifts

static int shift_digit(int op) {
    switch (op) {
        case SHIFT_SAL:
            return 4;
        case SHIFT_SAR:
            return 7;
        case SHIFT_SHR:
            return 5;
        case SHIFT_ROL:
            return 0;
    }
    jit_assert(0);
}
static const char *shift_name(int op) {
    static const char *const names[] = {"sal", "sar", "shr", "shld", "shrd", "rol"};
    return names[op];
}

int _gen_SHIFT_gr_cl(inst_attr *ia, int op, int reg) {
    const int digit = shift_digit(op);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s, cl", shift_name(op), reg_name(reg));
    put_byte(i, 0xD3);
    put_direct(i, DIGIT(digit), reg);
    return end_instruction(i);
}

int _gen_SHIFT_gr_i4(inst_attr *ia, int op, int reg, int count) {
    const int digit = shift_digit(op);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s, %d", shift_name(op), reg_name(reg), count);
    put_byte(i, count == 1 ? 0xD1 : 0xC1);
    put_direct(i, DIGIT(digit), reg);
    if (count != 1) put_byte(i, count);
    return end_instruction(i);
}

int _gen_SHIFTD_gr_gr_cl(inst_attr *ia, int op, int dst, int src, int count_reg) {
    jit_assert(op == SHIFT_SHLD || op == SHIFT_SHRD);
    jit_assert(count_reg == ECX);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s, %s, cl", shift_name(op), reg_name(dst), reg_name(src));
    put_byte(i, 0x0F);
    put_byte(i, op == SHIFT_SHLD ? 0xA5 : 0xAD);
    put_direct(i, src, dst);
    return end_instruction(i);
}

int _gen_SHIFTD_gr_gr_i4(inst_attr *ia, int op, int dst, int src, int count) {
    jit_assert(op == SHIFT_SHLD || op == SHIFT_SHRD);
    if (count == 0) return 0;
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s, %s, %d", shift_name(op), reg_name(dst), reg_name(src), count);
    put_byte(i, 0x0F);
    put_byte(i, op == SHIFT_SHLD ? 0xA4 : 0xAC);
    put_direct(i, src, dst);
    put_byte(i, count);
    return end_instruction(i);
}
