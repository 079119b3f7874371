// Encoders of x87 instructions. Registers are ST indexes.

#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/instruction.h"

// ================ Without operand

static int plain(inst_attr *ia, const char *text, int byte1, int byte2) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s", text);
    put_byte(i, byte1);
    put_byte(i, byte2);
    return end_instruction(i);
}
int _gen_fxam(inst_attr *ia) { return plain(ia, "fxam", 0xD9, 0xE5); }
int _gen_fninit(inst_attr *ia) { return plain(ia, "fninit", 0xDB, 0xE3); }
int _gen_fprem1(inst_attr *ia) { return plain(ia, "fprem1", 0xD9, 0xF5); }
int _gen_frndint(inst_attr *ia) { return plain(ia, "frndint", 0xD9, 0xFC); }
int _gen_fsqrt(inst_attr *ia) { return plain(ia, "fsqrt", 0xD9, 0xFA); }
int _gen_fptan(inst_attr *ia) { return plain(ia, "fptan", 0xD9, 0xF2); }
int _gen_fcos(inst_attr *ia) { return plain(ia, "fcos", 0xD9, 0xFF); }
int _gen_fsin(inst_attr *ia) { return plain(ia, "fsin", 0xD9, 0xFE); }
int _gen_fabs(inst_attr *ia) { return plain(ia, "fabs", 0xD9, 0xE1); }
int _gen_fchs(inst_attr *ia) { return plain(ia, "fchs", 0xD9, 0xE0); }
int _gen_fincstp(inst_attr *ia) { return plain(ia, "fincstp", 0xD9, 0xF7); }
int _gen_fdecstp(inst_attr *ia) { return plain(ia, "fdecstp", 0xD9, 0xF6); }
int _gen_fstp_st0(inst_attr *ia) { return plain(ia, "fstp ST(0)", 0xDD, 0xD8); }
int _gen_fnstsw_ax(inst_attr *ia) {
    note_register(ia, EAX);
    return plain(ia, "fnstsw ax", 0xDF, 0xE0);
}
int _gen_sahf(inst_attr *ia) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  sahf");
    put_byte(i, 0x9E);
    return end_instruction(i);
}
int _gen_fld_const(inst_attr *ia, int value) {
    return value ? plain(ia, "fld1", 0xD9, 0xE8) : plain(ia, "fldz", 0xD9, 0xEE);
}
int _gen_fprem(inst_attr *ia, int reg_1, int reg_2) {
    jit_assert((reg_1 == FPR1) && (reg_2 == FPR0));
    return plain(ia, "fprem", 0xD9, 0xF8);
}
int _gen_fcompp(inst_attr *ia, int reg1, int reg2) {
    jit_assert((reg1 == FPR1) && (reg2 == FPR0));
    return plain(ia, "fcompp", 0xDE, 0xD9);
}

// ================ One register, the other is ST(0)

static int with_st(inst_attr *ia, const char *format, int byte1, int byte2, int st) {
    Instruction i;
    begin_instruction(i, ia);
    if (i.text) say(i, "  "), say(i, "%s ST(%d)", format, st);
    put_byte(i, byte1);
    put_byte(i, byte2 + st);
    return end_instruction(i);
}
int _gen_fcom_fr(inst_attr *ia, int i, int reg2) {
    jit_assert(reg2 == FPR0);
    return with_st(ia, "fcom", 0xD8, 0xD0, i);
}
int _gen_fcomp_fr(inst_attr *ia, int i, int reg2) {
    jit_assert(reg2 == FPR0);
    return with_st(ia, "fcomp", 0xD8, 0xD8, i);
}
int _gen_fcomi_fr(inst_attr *ia, int i, int reg2) {
    jit_assert(reg2 == FPR0);
    return with_st(ia, "fcomi ST,", 0xDB, 0xF0, i);
}
int _gen_fcomip_fr(inst_attr *ia, int i, int reg2) {
    jit_assert(reg2 == FPR0);
    return with_st(ia, "fcomip ST,", 0xDF, 0xF0, i);
}
int _gen_fcomipp_fr(inst_attr *ia, int i, int reg2) {
    int length = _gen_fcomip_fr(ia, i, reg2);
    return length + _gen_fstp_st0(ia);
}

int _gen_fxch_fr_fr(inst_attr *ia, int i, int j) {
    if (i == FPR0 || j == FPR0) return with_st(ia, "fxch", 0xD9, 0xC8, i + j);
    int length = _gen_fxch_fr_fr(ia, FPR0, i);
    length += _gen_fxch_fr_fr(ia, FPR0, j);
    return length + _gen_fxch_fr_fr(ia, FPR0, i);
}

int _gen_fmove_fr_fr(inst_attr *ia, int reg_t, int reg_s, bool pop) {
    jit_assert((reg_t == FPR0) || (reg_s == FPR0));
    if (reg_s == FPR0 && (reg_t != FPR0 || pop))
        return pop ? with_st(ia, "fstp", 0xDD, 0xD8, reg_t) : with_st(ia, "fst", 0xDD, 0xD0, reg_t);
    return with_st(ia, "fld", 0xD9, 0xC0, reg_s);
}

// ================ Arithmetic of two registers

// `code`: second byte with the result in ST(0). With the result in ST(i), sub and div trade it for that of
// their reversed forms.
static int arithmetic(inst_attr *ia, const char *name, int code, int reg_1, int reg_2, bool pop) {
    jit_assert((reg_1 == FPR0) || (reg_2 == FPR0));
    Instruction i;
    begin_instruction(i, ia);
    if (reg_1 == FPR0 && !pop) {
        SAY(i, "  %s ST, ST(%d)", name, reg_2);
        put_byte(i, 0xD8);
        put_byte(i, code + reg_2);
    } else {
        jit_assert(reg_2 == FPR0);
        if (i.text) {  // "fsubr" pops as "fsubrp"
            say(i, "  %s%s ST(%d), ST", name, pop ? "p" : "", reg_1);
        }
        put_byte(i, pop ? 0xDE : 0xDC);
        put_byte(i, (code >= 0xE0 ? code ^ 8 : code) + reg_1);
    }
    return end_instruction(i);
}
int _gen_fadd_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, "fadd", 0xC0, reg_1, reg_2, pop);
}
int _gen_fmul_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, "fmul", 0xC8, reg_1, reg_2, pop);
}
int _gen_fsub_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, "fsub", 0xE0, reg_1, reg_2, pop);
}
int _gen_fsubr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, "fsubr", 0xE8, reg_1, reg_2, pop);
}
int _gen_fdiv_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, "fdiv", 0xF0, reg_1, reg_2, pop);
}
int _gen_fdivr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, "fdivr", 0xF8, reg_1, reg_2, pop);
}

// ================ Memory

static int with_memory(inst_attr *ia, const char *text, int opcode, int digit, uint32_t base, int index,
                       int scale, int disp) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s ptr ", text);
    put_byte(i, opcode);
    put_memory(i, DIGIT(digit), base, index, scale, disp);
    return end_instruction(i);
}

int _gen_FOP_fr_mm(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int size) {
    static const struct {
        uint8_t digit;
        const char *text[2];
    } operations[] = {
        {0, {"fadd real4", "fadd real8"}},   {4, {"fsub real4", "fsub real8"}},
        {1, {"fmul real4", "fmul real8"}},   {6, {"fdiv real4", "fdiv real8"}},
        {5, {"fsubr real4", "fsubr real8"}}, {7, {"fdivr real4", "fdivr real8"}},
        {2, {"fcom real4", "fcom real8"}},   {3, {"fcomp real4", "fcomp real8"}},
    };
    jit_assert(size == SZ_DWORD || size == SZ_QWORD);
    const bool real8 = size == SZ_QWORD;
    return with_memory(ia, operations[op].text[real8], real8 ? 0xDC : 0xD8, operations[op].digit, base, index,
                       scale, disp);
}

int _gen_FLD_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, bool real4) {
    return with_memory(ia, real4 ? "fld real4" : "fld real8", real4 ? 0xD9 : 0xDD, 0, base, index, scale,
                       disp);
}

int _gen_FST_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, bool pop, bool real4) {
    static const char *const text[2][2] = {{"fst real8", "fst real4"}, {"fstp real8", "fstp real4"}};
    return with_memory(ia, text[pop][real4], real4 ? 0xD9 : 0xDD, pop ? 3 : 2, base, index, scale, disp);
}

int _gen_fild_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, int size) {
    jit_assert(size == SZ_DWORD || size == SZ_QWORD);
    return size == SZ_DWORD ? with_memory(ia, "fild dword", 0xDB, 0, base, index, scale, disp)
                            : with_memory(ia, "fild qword", 0xDF, 5, base, index, scale, disp);
}

int _gen_FIST_mm(inst_attr *ia, uint32_t base, int disp, bool pop, bool dword) {
    jit_assert(pop || dword);
    if (!dword) return with_memory(ia, "fistp qword", 0xDF, 7, base, 0, 0, disp);
    return with_memory(ia, pop ? "fistp dword" : "fist dword", 0xDB, pop ? 3 : 2, base, 0, 0, disp);
}

int _gen_FISTTP_mm(inst_attr *ia, uint32_t base, int disp, bool dword) {
    return with_memory(ia, dword ? "fisttp dword" : "fisttp qword", dword ? 0xDB : 0xDD, 1, base, 0, 0, disp);
}

int _gen_fldcw_mem(inst_attr *ia, int offset) {
    const uintptr_t control_word = reinterpret_cast<uintptr_t>(get_fpu_control_words()) + offset;
    return with_memory(ia, "fldcw word", 0xD9, 5, control_word, 0, 0, 0);
}
