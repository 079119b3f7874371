// Jumps to labels, and places that hold their addresses: emitted, sized, patched.

#include "x86/jumps.h"

#include <utility>

#include "trace/trace.h"
#include "x86/x86.h"

static bool is_placed(const inst_attr *ia, int label) {
    return label < ia->minfo->n_bb && ia->BB_tbl[label]->attr & BBATTR_MARKED;
}

uintptr_t address_of_label(const inst_attr *ia, int label) {
    const int n_bb = ia->minfo->n_bb;
    return label < n_bb ? ia->bb_address[label] : ia->links.records[label - n_bb].address;
}

// A record of the first pass is found again by its number.
static patch_record &next_record(inst_attr *ia) {
    const int i = ia->next_patch++;
    if (i == ia->patches.n) {
        jit_assert(ia->pass == 1);
        ia->patches.add();
    }
    return ia->patches[i];
}

// Carry tells that one is less, or that they are unordered.
static void gen_equality_jump(inst_attr *ia, int cond, int label) {
    UnscheduledCode here(ia);
    if (cond == JMP_FNE) {
        gen_jump_to_label(ia, JMP_B, label);
        return gen_jump_to_label(ia, JMP_NE, label);
    }
    const ForwardJump over = gen_jcc_forward(ia, JMP_B);
    gen_jump_to_label(ia, JMP_EQ, label);
    gen_land_here(ia, over);
}

void gen_jump_to_label(inst_attr *ia, int cond, int label) {
    if (cond == JMP_FEQ || cond == JMP_FNE) return gen_equality_jump(ia, cond, label);
    print_codefile_ia(ia, "  GOTO target_bb=%d\n", label);
    UnscheduledCode here(ia);
    if (is_placed(ia, label)) {
        _gen_jcc(ia, cond, ia->pass == 1 ? TARGET_PATCHED_LATER : address_of_label(ia, label), 2);
        return;
    }
    patch_record &record = next_record(ia);
    if (ia->pass != 1 && record.is_needless) return;
    const bool is_short = ia->pass != 1 && record.is_short;
    print_codefile_ia(ia, "  %s %s JMP\n", is_short ? "SHORT" : "LONG",
                      cond == JMP_UNCOND ? "UNCOND" : "COND");
    _gen_jcc(ia, cond, TARGET_PATCHED_LATER, is_short ? 1 : 2);
    record.destbb = label;
    record.cp = ia->CP;
    record.base = ia->pass == 1 ? ia->byte_count : reinterpret_cast<uintptr_t>(ia->CP);
}

// The field that ends at CP gets the address itself.
static void record_address(inst_attr *ia, int label) {
    patch_record &record = next_record(ia);
    record.destbb = label;
    record.cp = ia->CP;
    record.base = 0;
}

void gen_block_address(inst_attr *ia, int reg, int label) {
    UnscheduledCode here(ia);
    _gen_move_gr_i4(ia, reg, TARGET_PATCHED_LATER);
    record_address(ia, label);
}

void gen_block_address_data(inst_attr *ia, int label) {
    _gen_raw_dword(ia, TARGET_PATCHED_LATER);
    record_address(ia, label);
}

void decide_jump_sizes(inst_attr *ia) {
    print_codefile_ia(ia, "Entering JITbackPatch0 n=%d\n", ia->patches.n);
    for (patch_record &record : ia->patches) {
        if (record.base == 0) continue;
        const int32_t distance = address_of_label(ia, record.destbb) - record.base;
        record.is_short = IS_IMM8(distance);
        record.is_needless = distance == 0;  // what lies between makes no code
    }
}

void patch_jumps(inst_attr *ia) {
    print_codefile_ia(ia, "Entering JITbackPatch n=%d\n", ia->patches.n);
    jit_assert(ia->next_patch == ia->patches.n);
    for (const patch_record &record : ia->patches) {
        if (record.is_needless) continue;
        const uintptr_t destination = address_of_label(ia, record.destbb);
        const int32_t value = destination - record.base;
        print_codefile_ia(ia, "    cp: 0x%x destbb: %d dest: 0x%x short?: %d\n",
                          unsigned(uintptr_t(record.cp)), record.destbb, unsigned(destination),
                          record.is_short);
        if (record.is_short) {
            jit_assert(IS_IMM8(value) && record.cp[-1] == uint8_t(TARGET_PATCHED_LATER));
            record.cp[-1] = value;
        } else {
            jit_assert(std::memcmp(record.cp - 4, &TARGET_PATCHED_LATER, 4) == 0);
            std::memcpy(record.cp - 4, &value, 4);
        }
    }
}

// ================ Conditions

static int exchange(int cond, std::initializer_list<std::pair<int, int>> pairs) {
    for (const auto &[a, b] : pairs) {
        if (cond == a) return b;
        if (cond == b) return a;
    }
    jit_assert(0);
}

int negate_jmp_cond(int cond) {
    return exchange(cond, {{JMP_EQ, JMP_NE},
                           {JMP_LT, JMP_GE},
                           {JMP_LE, JMP_GT},
                           {JMP_AB, JMP_BE},
                           {JMP_AE, JMP_B},
                           {JMP_C, JMP_NC},
                           {JMP_S, JMP_NSIGN},
                           {JMP_FEQ, JMP_FNE}});
}

int mirror_jmp_cond(int cond) {
    if (cond == JMP_EQ || cond == JMP_NE) return cond;
    return exchange(cond, {{JMP_LT, JMP_GT}, {JMP_LE, JMP_GE}, {JMP_AB, JMP_B}, {JMP_AE, JMP_BE}});
}
