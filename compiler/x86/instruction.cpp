// What all encoders share: listing, addressing bytes, registers in use, changes of esp, padding.

#include "x86/instruction.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <initializer_list>

#include "trace/trace.h"
#include "x86/sp_map.h"

constexpr int LISTING_COLUMN = 41;

// ================ Names

const char *word_name(int reg) { return reg_name(reg) + 1; }
const char *byte_name(int reg) {
    static const char *const names[] = {"--", "al", "dl", "cl", "bl", "ah", "ch", "dh", "bh"};
    return names[reg & 0xFF];
}
const char *name_by_size(int reg, int size) {
    return size == SZ_DWORD ? reg_name(reg) : size == SZ_WORD ? word_name(reg) : byte_name(reg);
}
const char *size_name(int size) {
    return size == SZ_BYTE ? "byte ptr " : size == SZ_WORD ? "word ptr " : "dword ptr ";
}

int reg_to_high_byte(int reg) {
    switch (reg) {
        case EAX:
            return AH;
        case EDX:
            return DH;
        case ECX:
            return CH;
        case EBX:
            return BH;
    }
    jit_assert(0);
}
int high_byte_to_reg(int reg) {
    switch (reg) {
        case AH:
            return EAX;
        case CH:
            return ECX;
        case DH:
            return EDX;
        case BH:
            return EBX;
    }
    jit_assert(0);
}

// ================ Listing

void say(Instruction &i, const char *format, ...) {
    size_t used = std::strlen(i.line);
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(i.line + used, sizeof i.line - used, format, arguments);
    va_end(arguments);
}

// Appends the whole piece or nothing.
static void append_bounded(char *text, const char *piece, size_t limit) {
    if (std::strlen(text) + std::strlen(piece) < limit) std::strcat(text, piece);
}

void print_listing_line(Instruction &i, int length) {
    int width = 0;
    for (const char *c = i.line; *c; ++c) width += *c == '\t' ? 4 : 1;
    if (width < LISTING_COLUMN) {
        say(i, "%*s", (LISTING_COLUMN - width) % 4, "");
        for (int tabs = (LISTING_COLUMN - width) / 4; tabs > 0; --tabs) say(i, "\t");
    }
    char bytes[2 * 16 + 1] = "";
    for (int b = 0; b < length && b < 16; ++b) std::snprintf(bytes + 2 * b, 3, "%02x", i.start[b]);

    if (is_CS_scope(i.ia)) {
        cs_record *record = i.ia->cs_ctrl->input;
        append_bounded(record->text, i.line, LISTING_TEXT);
        char place[40];
        std::snprintf(place, sizeof place, "; cax=%d seq=%d\t", i.ia->codeattr_idx, i.ia->cs_ctrl->n_entry);
        append_bounded(record->text, place, LISTING_TEXT);
        append_bounded(record->text, bytes, LISTING_TEXT);
    } else {
        print_codefile_ia(i.ia, "%s; %08x: %s\n", i.line, static_cast<unsigned>(uintptr_t(i.start)), bytes);
    }
}

// ================ Addressing

void put_direct(Instruction &i, int reg, int rm, bool byte_forms) {
    put_byte(i, 0xC0 | hardware_number(reg) << 3 | hardware_number(rm));
    for (int named : {reg, rm}) {
        if (byte_forms && !(named & REG_UNTRACKED) && named >= AH) named = high_byte_to_reg(named);
        note_register(i.ia, named);
    }
}

static void say_displacement(Instruction &i, int disp, bool is_byte, bool behind_register) {
    if (!behind_register) {
        if (disp == 0)
            say(i, "0");
        else
            say(i, "%08xh", disp);
    } else if (disp < 0) {
        say(i, is_byte ? "-%02xh" : "-%08xh", -static_cast<unsigned>(disp));
    } else {
        say(i, is_byte ? "+%02xh" : "+%08xh", disp);
    }
}

int modrm_and_sib(inst_attr *ia, uint8_t *out, int reg, int base, int index, int scale, int disp,
                  bool force_disp32, bool no_base, Instruction *text) {
    const bool has_sib = scale != 0 || (!no_base && (base & 0xFF) == ESP);
    if (scale & ~(1 | 2 | 4 | 8) || scale & (scale - 1)) {
        std::fprintf(stderr, "Unsupported scale %d in modrm_and_sib\n", scale);
        std::exit(-1);
    }
    const int log2_scale = scale ? __builtin_ctz(scale) : 0;

    enum { NO_DISP = 0x00, DISP8 = 0x40, DISP32 = 0x80 };  // the mod field
    int mod;
    if (no_base)
        mod = NO_DISP;  // base number 5 then means a bare 32-bit displacement
    else if (force_disp32 || !IS_IMM8(disp))
        mod = DISP32;
    else if (disp != 0 || (base & 0xFF) == EBP)
        mod = DISP8;
    else
        mod = NO_DISP;

    const int base_number = hardware_number(no_base ? int{EBP} : base);
    uint8_t *at = out;
    *at++ = mod | hardware_number(reg) << 3 | (has_sib ? hardware_number(ESP) : base_number);
    if (has_sib) *at++ = log2_scale << 6 | hardware_number(scale ? index : int{ESP}) << 3 | base_number;
    if (mod == DISP8) {
        *at++ = disp;
    } else if (no_base || mod == DISP32) {
        std::memcpy(at, &disp, 4);
        at += 4;
    }

    note_register(ia, reg);
    if (!no_base) note_register(ia, base);
    if (scale) note_register(ia, index);

    if (text && text->text) {
        say(*text, "[");
        if (!no_base) say(*text, "%s", reg_name(base));
        if (scale) say(*text, "%s%s*%d", no_base ? "" : "+", reg_name(index), scale);
        if (no_base || mod != NO_DISP) say_displacement(*text, disp, mod == DISP8, !no_base || scale);
        say(*text, "]");
    }
    return at - out;
}

void put_memory(Instruction &i, int reg, uint32_t base, int index, int scale, int disp) {
    const bool is_address = (base & ~REG_UNTRACKED) > EDI;
    if (is_address) disp = base;
    i.at += modrm_and_sib(i.ia, i.at, reg, base, index, scale, disp, false, is_address || base == NO_REG, &i);
}

// ================ esp

void sp_moved(inst_attr *ia, int by) {
    int offset = ia->md.current_sp_offset + by;
    set_sp_offset(ia, offset);
    if (ia->pass == 1 || !ia->minfo) return;
    sp_entry *entry = create_sp_entry(ia, offset);
    if (is_CS_scope(ia)) ia->cs_ctrl->input->sp_node = entry;
}

// ================ Data and padding

int _gen_raw_byte(inst_attr *ia, int value) {
    Instruction i;
    begin_instruction(i, ia);
    put_byte(i, value);
    return end_instruction(i);
}

int _gen_raw_dword(inst_attr *ia, uint32_t value) {
    Instruction i;
    begin_instruction(i, ia);
    put_dword(i, value);
    return end_instruction(i);
}

int _gen_nop_padding(inst_attr *ia, int n) {
    static const struct {
        uint8_t length;
        uint8_t bytes[7];
        const char *text;
    } fillers[] = {
        {7, {0x8D, 0xA4, 0x24, 0, 0, 0, 0}, "  lea esp, [esp+00000000h]"},
        {6, {0x8D, 0x80, 0, 0, 0, 0}, "  lea eax, [eax+00000000h]"},
        {4, {0x8D, 0x64, 0x24, 0}, "  lea esp, [esp+00h]"},
        {3, {0x8D, 0x24, 0x24}, "  lea esp, [esp]"},
        {2, {0x8D, 0x00}, "  lea eax, [eax]"},
        {1, {0x90}, "  nop"},
    };
    int left = n;
    for (const auto &filler : fillers) {
        while (left >= filler.length) {
            Instruction i;
            begin_instruction(i, ia);
            SAY(i, "%s", filler.text);
            for (int b = 0; b < filler.length; ++b) put_byte(i, filler.bytes[b]);
            left -= end_instruction(i);
        }
    }
    return n;
}

int _gen_align(inst_attr *ia, int lead, int boundary) {
    const uintptr_t cp = reinterpret_cast<uintptr_t>(ia->CP);
    const int pad = (boundary - (cp + lead) % boundary) % boundary;
    print_codefile("cp: 0x%x, aligned_cp: 0x%x to %d-byte boundary (pad_size=%d)\n", unsigned(cp),
                   unsigned(cp + lead), boundary, pad);
    return ia->pass == 1 ? count_bytes(ia, boundary) : _gen_nop_padding(ia, pad);
}
