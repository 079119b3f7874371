// Encoders of jumps, calls, pushes and pops.

#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/instruction.h"
#include "x86/line_map.h"

// By jump condition: the second nibble of 7x, 0F 8x, 0F 9x, 0F 4x.
static constexpr struct {
    uint8_t code;
    const char *name;
} conditions[] = {
    {0, ""},    {0, ""},     {0x4, "e"}, {0x5, "ne"}, {0xC, "lt"}, {0xE, "le"}, {0xF, "gt"}, {0xD, "ge"},
    {0x7, "a"}, {0x3, "ae"}, {0x2, "b"}, {0x6, "be"}, {0x2, "c"},  {0x3, "nc"}, {0x8, "s"},  {0x9, "ns"},
};

const char *condition_name(int cond) { return conditions[cond].name; }

int condition_code(int cond) {
    jit_assert((JMP_UNCOND <= cond) && (cond <= JMP_NSIGN));
    return conditions[cond].code;
}

int _gen_jcc(inst_attr *ia, int cond, uint32_t target, int size) {
    const int code = condition_code(cond);
    const int near_length = cond == JMP_UNCOND ? 5 : 6;
    Instruction i;
    begin_instruction(i, ia);
    if (ia->pass == 1) {  // which form it will be depends on addresses
        i.at += size == 1 ? 2 : near_length;
        i.text = nullptr;
        return end_instruction(i);
    }

    const bool known = target != TARGET_PATCHED_LATER;
    const int from_short = target - uintptr_t(ia->CP + 2);
    const bool is_short = size == 1 || (known && IS_IMM8(from_short));
    if (is_short) {
        if (known) jit_assert(IS_IMM8(from_short));
        put_byte(i, cond == JMP_UNCOND ? 0xEB : 0x70 | code);
        put_byte(i, known ? from_short : int(target));
    } else {
        if (cond == JMP_UNCOND)
            put_byte(i, 0xE9);
        else
            put_byte(i, 0x0F), put_byte(i, 0x80 | code);
        put_dword(i, known ? target - uintptr_t(ia->CP + near_length) : target);
    }

    if (i.text) {
        say(i, cond == JMP_UNCOND ? "  jmp " : "  j%s ", condition_name(cond));
        if (is_short) say(i, "short");
        if (known) say(i, " %08xh", target);
    }
    return end_instruction(i);
}

static int end_call(inst_attr *ia, int length) {
    note_line(ia, ia->md.place.line);
    return length;
}

static int through_register(inst_attr *ia, const char *mnemonic, int digit, int reg) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s %s", mnemonic, reg_name(reg));
    put_byte(i, 0xFF);
    put_direct(i, DIGIT(digit), reg);
    return end_instruction(i);
}

static int through_memory(inst_attr *ia, const char *mnemonic, int digit, uint32_t base, int index, int scale,
                          int disp) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s ", mnemonic);
    put_byte(i, 0xFF);
    put_memory(i, DIGIT(digit), base, index, scale, disp);
    return end_instruction(i);
}

int _gen_jmp_gr(inst_attr *ia, int reg) { return through_register(ia, "jmp", 4, reg); }
int _gen_call_gr(inst_attr *ia, int reg) { return end_call(ia, through_register(ia, "call", 2, reg)); }
int _gen_jmp_mem(inst_attr *ia, uint32_t base, int index, int scale, int disp) {
    return through_memory(ia, "jmp", 4, base, index, scale, disp);
}

static int through_word_at(inst_attr *ia, const char *mnemonic, int digit, int reg, int disp) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  %s [%s+%d]", mnemonic, reg_name(reg), disp);
    put_byte(i, 0xFF);
    i.at += modrm_and_sib(ia, i.at, DIGIT(digit), reg, 0, 0, disp, false, false, nullptr);
    return end_instruction(i);
}
int _gen_jmp_mreg(inst_attr *ia, int reg, int disp) { return through_word_at(ia, "jmp", 4, reg, disp); }
int _gen_call_mreg(inst_attr *ia, int reg, int disp) {
    return end_call(ia, through_word_at(ia, "call", 2, reg, disp));
}

int _gen_call_through(inst_attr *ia, uint32_t word) {
    return end_call(ia, through_memory(ia, "call", 2, word, 0, 0, 0));
}

static int call_rel32(inst_attr *ia, uint32_t target, const char *name) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  call %s", name);
    put_byte(i, 0xE8);
    put_dword(i, target == TARGET_PATCHED_LATER ? target : target - uintptr_t(ia->CP + 5));
    return end_call(ia, end_instruction(i));
}

int _gen_call(inst_attr *ia, uint32_t target) { return call_rel32(ia, target, ""); }

int _gen_call_runtime(inst_attr *ia, int slot) {
    const bool exists = 0 <= slot && slot < RUNTIME_SLOTS;
    jit_assert(exists);
    return call_rel32(ia, uintptr_t(get_ofs_table()[slot]), runtime_slot_name(slot));
}

int _gen_ret(inst_attr *ia) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  ret");
    put_byte(i, 0xC3);
    return end_instruction(i);
}

// ================ Stack

static int end_stack_instruction(Instruction &i, int sp_change) {
    int length = end_instruction(i);
    sp_moved(i.ia, sp_change);
    return length;
}

int _gen_push_gr(inst_attr *ia, int reg) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  push %s", reg_name(reg));
    put_byte(i, 0x50 + hardware_number(reg));
    note_register(ia, reg);
    return end_stack_instruction(i, -4);
}

int _gen_pop_gr(inst_attr *ia, int reg) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  pop %s", reg_name(reg));
    put_byte(i, 0x58 + hardware_number(reg));
    note_register(ia, reg);
    return end_stack_instruction(i, 4);
}

int _gen_push_i4(inst_attr *ia, int32_t value) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  push %08xh", value);
    if (IS_IMM8(value))
        put_byte(i, 0x6A), put_byte(i, value);
    else
        put_byte(i, 0x68), put_dword(i, value);
    return end_stack_instruction(i, -4);
}

int _gen_push_mem(inst_attr *ia, uint32_t base, int disp) {
    Instruction i;
    begin_instruction(i, ia);
    SAY(i, "  push ");
    put_byte(i, 0xFF);
    put_memory(i, DIGIT(6), base, 0, 0, disp);
    return end_stack_instruction(i, -4);
}
