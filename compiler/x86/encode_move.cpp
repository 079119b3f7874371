// Encoders of moves: between registers and memory, conditional, exchanging, string moves, through fs.

#include <cstdio>

#include "trace/trace.h"
#include "x86/instruction.h"

static constexpr uint8_t OPERAND_SIZE_PREFIX = 0x66;

[[noreturn]] static void unknown_size(const char *encoder, const char *what, int size) {
    std::fprintf(stderr, "%s: %s=%d\n", encoder, what, size);
    jit_assert(0);
}

// ================ Registers

int _gen_move_gr_gr(inst_attr *ia, int dst, int src) {
    if ((dst & 0xFF) == (src & 0xFF)) return 0;
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  mov %s, %s", reg_name(dst), reg_name(src));
    put_byte(i, 0x8B);
    put_direct(i, dst, src);
    return end_instruction(i);
}

int _gen_move_gr_i4(inst_attr *ia, int reg, int32_t value) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  mov %s, %08xh\t", reg_name(reg), value);
    put_byte(i, 0xB8 + hardware_number(reg));
    put_dword(i, value);
    note_register(ia, reg);
    return end_instruction(i);
}

int _gen_movsx_gr_gr(inst_attr *ia, int dst, int src, int size) {
    Instruction i;
    begin_instruction(i, ia);
    put_byte(i, 0x0F);
    if (size == SZ_BYTE) {
        jit_assert((src == EAX) || (src == EDX) || (src == ECX) || (src == EBX));
        SAY(i, "  movsx %s, %s", reg_name(dst), byte_name(src));
        put_byte(i, 0xBE);
    } else {
        jit_assert(size == SZ_WORD);
        SAY(i, "  movsx %s, %s", reg_name(dst), word_name(src));
        put_byte(i, 0xBF);
    }
    put_direct(i, dst, src);
    return end_instruction(i);
}

int _gen_xchg_gr_gr(inst_attr *ia, int reg1, int reg2) {
    jit_assert(reg1 != reg2);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  xchg %s, %s", reg_name(reg1), reg_name(reg2));
    if (reg1 == EAX || reg2 == EAX) {
        put_byte(i, 0x90 + hardware_number(reg1 == EAX ? reg2 : reg1));
        note_register(ia, reg1), note_register(ia, reg2);
    } else {
        put_byte(i, 0x87);
        put_direct(i, reg1, reg2);
    }
    return end_instruction(i);
}

int _gen_setcc(inst_attr *ia, int reg, int cond, int size) {
    jit_assert((JMP_UNCOND < cond) && (cond <= JMP_NSIGN));
    jit_assert(size == SZ_BYTE || size == SZ_BYTEH);
    const int byte_reg = size == SZ_BYTEH ? reg_to_high_byte(reg) : reg;
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  set%s %s", condition_name(cond), byte_name(byte_reg));
    put_byte(i, 0x0F);
    put_byte(i, 0x90 | condition_code(cond));
    put_direct(i, byte_reg, byte_reg, true);
    return end_instruction(i);
}

int _gen_cmov_gr_gr(inst_attr *ia, int cond, int dst, int src) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  cmov%s %s, %s", condition_name(cond), reg_name(dst), reg_name(src));
    put_byte(i, 0x0F);
    put_byte(i, 0x40 | condition_code(cond));
    put_direct(i, dst, src);
    return end_instruction(i);
}

// ================ Memory

int _gen_cmov_gr_mem(inst_attr *ia, int cond, int reg, uint32_t base, int index, int scale, int disp,
                     int size) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  cmov%s %s, ", condition_name(cond), name_by_size(reg, size));
    if (size == SZ_WORD) put_byte(i, OPERAND_SIZE_PREFIX);
    put_byte(i, 0x0F);
    put_byte(i, 0x40 | condition_code(cond));
    put_memory(i, reg, base, index, scale, disp);
    return end_instruction(i);
}

int _gen_move_gr_mem(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                     int segment) {
    static const struct {
        uint8_t prefix;
        const char *text;
    } segments[] = {{0x2E, "cs:"}, {0x36, "ss:"}, {0x3E, "ds:"}, {0x26, "es:"}, {0x64, "fs:"}, {0x65, "gs:"}};

    if (size != SZ_BYTE && size != SZ_WORD && size != SZ_DWORD)
        unknown_size("_gen_move_gr_mem", "unknown oprnd size", size);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  mov %s, ", name_by_size(reg, size));
    if (segment != SEG_NONE) {
        put_byte(i, segments[segment].prefix);
        SAY(i, "%s", segments[segment].text);
    }
    if (size == SZ_WORD) put_byte(i, OPERAND_SIZE_PREFIX);
    put_byte(i, size == SZ_BYTE ? 0x8A : 0x8B);
    put_memory(i, reg, base, index, scale, disp);
    return end_instruction(i);
}

int _gen_move_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp) {
    int size = SZ_DWORD;
    switch (scale) {
        case 0:
            if (index == SZ_WORD) size = SZ_WORD;
            index = 0;
            break;
        case 1:
            size = SZ_BYTE;
            break;
        case 2:
            size = SZ_WORD;
            break;
        case 4:
        case 8:
            break;
        default:
            unknown_size("_gen_move_gr_mm", "wrong scale", scale);
    }
    if (base > EDI) jit_assert(disp == 0);
    return _gen_move_gr_mem(ia, reg, base, index, scale, disp, size, SEG_NONE);
}

int _gen_move_mm_gr(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size) {
    if (size != SZ_BYTE && size != SZ_WORD && size != SZ_DWORD)
        unknown_size("_gen_move_mm_gr", "unknown oprnd size", size);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  mov %s", size_name(size));
    if (size == SZ_WORD) put_byte(i, OPERAND_SIZE_PREFIX);
    put_byte(i, size == SZ_BYTE ? 0x88 : 0x89);
    put_memory(i, reg, base, index, scale, disp);
    SAY(i, ", %s", name_by_size(reg, size));
    return end_instruction(i);
}

int _gen_move_mm_i4(inst_attr *ia, uint32_t base, int index, int scale, int disp, int32_t value, int size) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  mov %s", size_name(size));
    if (size == SZ_WORD) put_byte(i, OPERAND_SIZE_PREFIX);
    put_byte(i, size == SZ_BYTE ? 0xC6 : 0xC7);
    put_memory(i, DIGIT(0), base, index, scale, disp);
    switch (size) {
        case SZ_BYTE:
            SAY(i, ", %02xh", value & 0xFF);
            put_byte(i, value);
            break;
        case SZ_WORD:
            SAY(i, ", %04xh", value & 0xFFFF);
            put_word(i, value);
            break;
        case SZ_DWORD:
            SAY(i, ", %08xh", value);
            put_dword(i, value);
            break;
        default:
            unknown_size("_gen_move_mm_i4", "unknown oprnd size", size);
    }
    return end_instruction(i);
}

// Size 0: a byte when the index argument is 1, else a word.
static int moveXx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                        bool is_signed) {
    if (size != 0 && size != SZ_BYTE && size != SZ_WORD)
        unknown_size("_gen_moveXx_gr_mm", "unknown size", size);
    if (size == 0) size = index == SZ_BYTE ? SZ_BYTE : SZ_WORD;
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  mov%cx %s, ", is_signed ? 's' : 'z', reg_name(reg));
    put_byte(i, 0x0F);
    put_byte(i, (is_signed ? 0xBE : 0xB6) | (size == SZ_WORD));
    put_memory(i, reg, base, index, scale, disp);
    return end_instruction(i);
}
int _gen_movzx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return moveXx_gr_mm(ia, reg, base, index, scale, disp, size, false);
}
int _gen_movsx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return moveXx_gr_mm(ia, reg, base, index, scale, disp, size, true);
}

int _gen_lea_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  lea %s, ", reg_name(reg));
    put_byte(i, 0x8D);
    put_memory(i, reg, base, index, scale, disp);
    return end_instruction(i);
}

int _gen_xchg_gr_mm(inst_attr *ia, int reg, uint32_t base, int disp) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  xchg %s, ", reg_name(reg));
    put_byte(i, 0x87);
    put_memory(i, reg, base, 0, 0, disp);
    return end_instruction(i);
}

int _gen_lock_prefix(inst_attr *ia) { return _gen_raw_byte(ia, 0xF0); }

int _gen_cmpxchg_mm_gr(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size) {
    jit_assert(size == SZ_DWORD);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  cmpxchg ");
    put_byte(i, 0x0F);
    put_byte(i, 0xB1);
    put_memory(i, reg, base, index, scale, disp);
    SAY(i, ", %s", reg_name(reg));
    return end_instruction(i);
}

// ================ Strings

static int string_instruction(inst_attr *ia, const char *mnemonic, bool is_repeated, int opcode, int size) {
    jit_assert(size == 1 || size == 2 || size == 4);
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s%c", mnemonic, size == 1 ? 'b' : size == 2 ? 'w' : 'd');
    if (size == SZ_WORD) put_byte(i, OPERAND_SIZE_PREFIX);
    if (is_repeated) put_byte(i, 0xF3);
    put_byte(i, opcode | (size != SZ_BYTE));
    return end_instruction(i);
}
int _gen_stos(inst_attr *ia, int size) { return string_instruction(ia, "stos", false, 0xAA, size); }
int _gen_rep_stos(inst_attr *ia, int size) { return string_instruction(ia, "rep stos", true, 0xAA, size); }
int _gen_rep_movs(inst_attr *ia, int size) { return string_instruction(ia, "rep movs", true, 0xA4, size); }

// ================ fs

int _gen_move_gr_fs(inst_attr *ia, int reg, int disp) {
    return _gen_move_gr_mem(ia, reg, NO_REG, 0, 0, disp, SZ_DWORD, SEG_FS);
}

int _gen_move_fs_gr(inst_attr *ia, int reg) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  mov fs:[0], %s", reg_name(reg));
    put_byte(i, 0x64);
    put_byte(i, 0x89);
    i.at += modrm_and_sib(ia, i.at, reg, 0, 0, 0, 0, false, true, nullptr);
    return end_instruction(i);
}
int _gen_move_fs0_esp(inst_attr *ia) { return _gen_move_fs_gr(ia, ESP | REG_UNTRACKED); }

static int fs0_through_eax(inst_attr *ia, const char *text, int opcode) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "%s", text);
    put_byte(i, 0x64);
    put_byte(i, opcode);
    put_dword(i, 0);
    note_register(ia, EAX);
    return end_instruction(i);
}
int _gen_move_eax_fs0(inst_attr *ia) { return fs0_through_eax(ia, "  mov eax, fs:[0]", 0xA1); }
int _gen_move_fs0_eax(inst_attr *ia) { return fs0_through_eax(ia, "  mov fs:[0], eax", 0xA3); }
