// Conversions between integers and floating-point numbers.
//
// Numbers that a processor cannot convert to int or long give 0x80000000 in the highest word; the code behind
// the last block then finds out what Java wants.

#include "ir/processor.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/fp_operands.h"
#include "x86/sp_map.h"
#include "sequences/sequences.h"

// ================ To float and double

// A double holds every int, a float does not.
static void gen_loaded_int(inst_attr *ia, const op_desc &dst, int top) {
    gen_set_fp_result(ia, dst, top, is_op_double(dst));
}

static void store_to_spill(inst_attr *ia, int disp, int32_t value) {
    gen_move_mm_i4_cs(ia, ESP, 0, 0, disp, value, SZ_DWORD, STACK_STORE);
}

// An integer that a folded load would load. The unit reads none of a byte.
static int load_folded_integer(inst_attr *ia, const op_desc &src, cattr **slot) {
    memop m;
    memop_from_operand(ia, &m, src, slot);
    int top;
    if (m.size < SZ_DWORD) {
        const int reg = memop_to_registers(ia, &m, ANY_REG), disp = reserve_fp_spill(ia, SZ_DWORD);
        gen_move_mm_gr_cs(ia, ESP, 0, 0, disp, reg, SZ_DWORD, STACK_STORE);
        _free_int_reg(ia, reg_to_ireg(reg));
        top = _alloc_fp_reg(ia);
        gen_fild_mm(ia, ESP, 0, 0, disp, SZ_DWORD, STACK_LOAD);
    } else {
        top = _alloc_fp_reg(ia);
        gen_fild_memop(ia, m);
        memop_release(ia, &m);
    }
    return top;
}

void gen_i2fd(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot) {
    if (memop_is_used(ia, src, slot)) return gen_loaded_int(ia, dst, load_folded_integer(ia, src, slot));
    if (is_op_immediate(src)) {
        const int disp = reserve_fp_spill(ia, SZ_DWORD);
        store_to_spill(ia, disp, get_int_immval(src));
        const int top = _alloc_fp_reg(ia);
        gen_fild_mm(ia, ESP, 0, 0, disp, SZ_DWORD, STACK_LOAD);
        return gen_loaded_int(ia, dst, top);
    }
    jit_assert(is_op_local(src));
    _spillout_int_oprnd(ia, src, false);
    const int top = _alloc_fp_reg(ia);
    gen_move_fregi_local(ia, top, src.value, false);
    gen_loaded_int(ia, dst, top);
    invalidate_lastuse_oprnd(ia, src);
}

void gen_l2fd(inst_attr *ia, const op_desc &dst, const op_pair &src, cattr **slot) {
    if (is_op_vacant(src.high)) return gen_i2fd(ia, dst, src.low, slot);
    int top;
    if (memop_is_used(ia, src.low, slot)) {
        top = load_folded_integer(ia, src.low, slot);
    } else if (is_op_immediate(src.low)) {
        const int disp = reserve_fp_spill(ia, SZ_QWORD);
        store_to_spill(ia, disp, get_int_immval(src.low));
        store_to_spill(ia, disp + 4, get_int_immval(src.high));
        top = _alloc_fp_reg(ia);
        gen_fild_mm(ia, ESP, 0, 0, disp, SZ_QWORD, STACK_LOAD);
    } else {
        jit_assert(is_op_local(src.low) && is_op_local(src.high) && src.low.value == src.high.value + 1);
        _spillout_int_oprnd(ia, src.low, false);
        _spillout_int_oprnd(ia, src.high, false);
        top = _alloc_fp_reg(ia);
        gen_move_fregi_local(ia, top, src.high.value, true);
    }
    gen_set_fp_result(ia, dst, top, false);
    invalidate_lastuse_oprnd(ia, src);
}

// ================ To int and long

// A conversion whose result has to be looked at.
struct invalid_fop_site {
    invalid_fop_site *next;
    uint8_t *behind_jump;  // second pass
    int32_t c_ofst;        // where the result lies, from esp at method entry
    int16_t sp_offset;
    bool is_long;
};

// Offsets of the control words, all with 53 bits.
constexpr int TO_NEAREST = 0, TO_ZERO = 2;

// Writes the top without its fraction. On some processors a change of the control word takes as long as many
// divisions, or next to nothing, by where the instruction stands.
static void store_cut(inst_attr *ia, int top, int disp, bool is_long) {
    if (!is_long && !has_fisttp) {
        gen_fldcw_mem(ia, TO_ZERO);
        gen_fist_dword(ia, top, ESP, disp, STACK_STORE);
        gen_fldcw_mem(ia, TO_NEAREST);
        return;
    }
    const int copy = _alloc_fp_reg(ia);  // the other forms pop
    gen_fld_fr(ia, top);
    if (has_fisttp) {
        gen_fisttp(ia, copy, ESP, disp, is_long ? SZ_QWORD : SZ_DWORD, STACK_STORE);
    } else {
        gen_fldcw_mem(ia, TO_ZERO);
        gen_fistp_qword(ia, copy, ESP, disp, STACK_STORE);
        gen_fldcw_mem(ia, TO_NEAREST);
    }
    _free_fp_reg(ia, copy);
}

// Converts the top, which stays, into the spill area; gives its displacement.
static int convert_to_spill(inst_attr *ia, int top, bool is_long) {
    const int disp = reserve_fp_spill(ia, is_long ? SZ_QWORD : SZ_DWORD);
    store_cut(ia, top, disp, is_long);

    UnscheduledCode here(ia);
    _gen_cmp_mm_i4(ia, ESP, is_long ? disp + 4 : disp, INT32_MIN);
    _gen_jcc(ia, JMP_EQ, TARGET_PATCHED_LATER, 2);
    auto *site = wmem_new<invalid_fop_site>(ia->minfo->wsid);
    *site = {ia->invalid_fop_sites, ia->CP, disp + current_sp_offset_ia_md(ia),
             static_cast<int16_t>(current_sp_offset_ia_md(ia)), is_long};
    ia->invalid_fop_sites = site;
    return disp;
}

static void take_word(inst_attr *ia, const op_desc &dst, int disp) {
    if (is_op_vacant(dst)) return;
    const int reg = _get_rd_int_oprnd(ia, dst, true);
    gen_move_gr_mm_cs(ia, ireg_to_reg(reg), ESP, 0, 0, disp, SZ_DWORD, STACK_LOAD);
    _assoc_int_oprnd(ia, dst, reg);
}

static void convert(inst_attr *ia, const op_pair &dst, bool is_long, const op_desc &src, cattr **slot) {
    if (!is_op_vacant(dst.low) || !is_op_vacant(dst.high)) {
        const int top = get_fp_src_oprnd(ia, src, slot);
        const int disp = convert_to_spill(ia, top, is_long);
        gen_fstp_st0(ia);
        _free_fp_reg(ia, top);
        take_word(ia, dst.low, disp);
        take_word(ia, dst.high, disp + 4);
    }
    invalidate_lastuse_oprnd(ia, src);
}

void gen_f2i(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot) {
    convert(ia, {dst, VACANT_OP}, false, src, slot);
}
void gen_f2l(inst_attr *ia, const op_pair &dst, const op_desc &src, cattr **slot) {
    convert(ia, dst, true, src, slot);
}

// ST(0) is still the value that was converted.
static void recover(inst_attr *ia, const invalid_fop_site &site) {
    if (ia->pass != 1) {
        const int distance = ia->CP - site.behind_jump;
        std::memcpy(site.behind_jump - 4, &distance, sizeof distance);
    }
    const auto back = reinterpret_cast<uintptr_t>(site.behind_jump);
    const auto place = [&] { return site.c_ofst - current_sp_offset_ia_md(ia); };
    continue_at_sp_offset(ia, site.sp_offset);
    if (site.is_long) {  // most numbers with this high word are what they should be
        _gen_cmp_mm_i4(ia, ESP, place(), 0);
        _gen_jcc(ia, JMP_NE, back, 2);
    }
    _gen_push_gr(ia, EAX);
    _gen_push_gr(ia, EDX);
    _gen_call_runtime(ia, ofs_get_correct_f2i);
    _gen_move_mm_gr(ia, ESP, 0, 0, place(), site.is_long ? EDX : EAX, SZ_DWORD);
    if (site.is_long) _gen_move_mm_gr(ia, ESP, 0, 0, place() + 4, EAX, SZ_DWORD);
    _gen_pop_gr(ia, EDX);
    _gen_pop_gr(ia, EAX);
    _gen_jcc(ia, JMP_UNCOND, back, 2);
}

void gen_invalid_fop_recovery(inst_attr *ia) {
    for (const invalid_fop_site *site = ia->invalid_fop_sites; site; site = site->next) recover(ia, *site);
}
