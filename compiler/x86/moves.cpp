// Moves between registers, the slots of the frame and constants; and where the slots are.
//
// The first pass numbers the frame's locals as the method does and notes which are used there; the second
// packs those. Its frame is never larger, so no displacement grows.

#include "x86/moves.h"

#include <algorithm>

#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/data_table.h"
#include "x86/emit.h"
#include "x86/frame.h"

// ================ Places

static void count_use(inst_attr *ia, int local) {
    const uint32_t attr = ia->current_bb ? ia->BB_tbl[ia->current_bb]->attr : 0;
    const bool in_loop = (attr & (BBATTR_WITHIN_LOOP | BBATTR_WITHIN_INVALID_LOOP)) == BBATTR_WITHIN_LOOP;
    uint16_t &count = ia->spill_table[local].count;
    count = std::min(count + (in_loop ? 256 : 1), 0xFFFF);
}

int local_index_to_c_ofst(inst_attr *ia, int local, bool is_two_word) {
    jit_assert(0 <= local && local + is_two_word < ia->minfo->nlocals);
    const int args_size = ia->minfo->args_size, size = is_two_word ? 8 : 4;
    if (ia->md.without_frame) miss_frame(ia, local < args_size);
    if (local < args_size) return 4 * (args_size - local) + 4 - size;
    int index = local;
    if (ia->pass == 1) {
        for (int i = local; i <= local + is_two_word; ++i) count_use(ia, i);
    } else {
        index = ia->spill_table[local].slot;
        jit_assert(args_size <= index && index < ia->n_spilled_locals);
    }
    return 4 * (args_size - index) - getFrameSizeWithoutLocals(ia) - size;
}

int stack_index_to_c_ofst(const inst_attr *ia, int slot, bool is_two_word) {
    jit_assert(0 <= slot && !ia->md.without_frame);
    return -get_frame_size(ia) - 4 * slot - (is_two_word ? 8 : 4);
}

void assign_spill_slots(inst_attr *ia) {
    const int n_locals = ia->minfo->nlocals, args_size = ia->minfo->args_size;
    ia->n_spilled_locals = args_size;
    for (int i = args_size; i < n_locals; ++i)
        if (ia->spill_table[i].count) ia->spill_table[i].slot = ia->n_spilled_locals++;
    jit_assert(n_locals >= ia->n_spilled_locals);
    print_codefile_ia(ia, "Reduced LOCAL VARS in FRAME from %d to %d\n", n_locals, ia->n_spilled_locals);
    print_codefile_ia(ia, "Local Spill Offset Table for %s/%s\n", ia->mb->fb.clazz->name, ia->mb->fb.name);
    print_codefile_ia(ia, "    Orig ofst      New ofst      Spill count\n");
    for (int i = args_size; i < n_locals; ++i)
        print_codefile_ia(ia, "       %3d            %3d          %3d\n", i, ia->spill_table[i].slot,
                          ia->spill_table[i].count);
}

// What the scheduler must know of a store that a handler may look at.
static uint32_t store_class(const inst_attr *ia, uint32_t mem_class) {
    const bool in_try = ia->current_bb && Is_intry_bbattr(ia->BB_tbl[ia->current_bb]);
    return in_try ? mem_class | MEM_WRITE_IN_TRY : mem_class;
}

// ================ Locals

static int local_place(inst_attr *ia, int local, bool is_two_word, const char *mover) {
    const int c_ofst = local_index_to_c_ofst(ia, local, is_two_word);
    print_genfile_ia(ia, "%s vindex=%d, c_ofst=%d, sp_offset=%d\n", mover, local, c_ofst,
                     current_sp_offset_ia_md(ia));
    return c_ofst - current_sp_offset_ia_md(ia);
}

void gen_move_ireg_local(inst_attr *ia, int reg, int local) {
    const int d = local_place(ia, local, false, "gen_move_ireg_local");
    gen_move_gr_mm_cs(ia, ireg_to_reg(reg), ESP, 0, 0, d, SZ_DWORD, LOCAL_LOAD);
}

void gen_move_local_ireg(inst_attr *ia, int local, int reg) {
    const int d = local_place(ia, local, false, "gen_move_local_ireg");
    gen_move_mm_gr_cs(ia, ESP, 0, 0, d, ireg_to_reg(reg), SZ_DWORD, store_class(ia, LOCAL_STORE));
}

void gen_move_freg_local(inst_attr *ia, int top, int local, bool is_double) {
    jit_assert(st_f86(ia, top) == FPR0);
    const int d = local_place(ia, local, is_double, "gen_move_freg_local");
    (is_double ? gen_fld_real8 : gen_fld_real4)(ia, ESP, 0, 0, d, LOCAL_LOAD);
}

// The low word of a long is the second of its locals, at the lower address.
void gen_move_fregi_local(inst_attr *ia, int top, int local, bool is_qword) {
    jit_assert(st_f86(ia, top) == FPR0);
    const int d = local_place(ia, local, is_qword, "gen_move_fregi_local");
    gen_fild_mm(ia, ESP, 0, 0, d, is_qword ? SZ_QWORD : SZ_DWORD, LOCAL_LOAD);
}

void gen_move_local_freg(inst_attr *ia, int local, int top, bool is_double, bool pop) {
    const int d = local_place(ia, local, is_double, "gen_move_local_freg");
    (is_double ? gen_fst_real8 : gen_fst_real4)(ia, top, ESP, 0, 0, d, pop, store_class(ia, LOCAL_STORE));
}

// ================ Operand-stack slots

// Distance of the slot from esp, after room has been made for it.
static int make_room(inst_attr *ia, int slot, bool is_two_word) {
    const int dist = stack_index_to_c_ofst(ia, slot, is_two_word) - current_sp_offset_ia_md(ia);
    if (dist >= 0) return dist;
    jit_assert(dist <= -4);
    gen_addsub_gr_i4(ia, gen_sub, ESP, -dist);
    return 0;
}

static bool is_next_word(const inst_attr *ia, int slot) {
    return stack_index_to_c_ofst(ia, slot, false) == current_sp_offset_ia_md(ia) - 4;
}

void gen_move_ireg_stack(inst_attr *ia, int reg, int slot) {
    const int dist = stack_index_to_c_ofst(ia, slot, false) - current_sp_offset_ia_md(ia);
    jit_assert(dist >= 0);
    gen_move_gr_mm_cs(ia, ireg_to_reg(reg), ESP, 0, 0, dist, SZ_DWORD, STACK_LOAD);
}

void gen_move_stack_ireg(inst_attr *ia, int slot, int reg) {
    print_genfile_ia(ia, "gen_move_stack_ireg vindex=%d, c_ofst=%d, max_c_ofst=%d\n", slot,
                     stack_index_to_c_ofst(ia, slot, false), current_sp_offset_ia_md(ia));
    if (is_next_word(ia, slot)) {
        gen_push_gr(ia, ireg_to_reg(reg));
        return;
    }
    const int dist = make_room(ia, slot, false);
    gen_move_mm_gr_cs(ia, ESP, 0, 0, dist, ireg_to_reg(reg), SZ_DWORD, store_class(ia, STACK_STORE));
}

void gen_move_stack_ival(inst_attr *ia, int slot, int32_t value) {
    print_genfile_ia(ia, "gen_move_stack_ival vindex=%d, c_ofst=%d, max_c_ofst=%d, sp_offset=%d\n", slot,
                     stack_index_to_c_ofst(ia, slot, false), current_sp_offset_ia_md(ia),
                     current_sp_offset_ia_md(ia));
    if (is_next_word(ia, slot)) {
        gen_push_i4(ia, value);
        return;
    }
    const int dist = make_room(ia, slot, false);
    gen_move_mm_i4_cs(ia, ESP, 0, 0, dist, value, SZ_DWORD, store_class(ia, STACK_STORE));
}

bool gen_push_local(inst_attr *ia, int slot, int local) {
    if (!is_next_word(ia, slot)) return false;
    const int d = local_place(ia, local, false, "gen_push_local");
    gen_push_mem(ia, ESP, d);
    return true;
}

void gen_move_stack_freg(inst_attr *ia, int slot, int top, bool is_double, bool pop) {
    print_genfile_ia(ia, "gen_move_stack_freg vindex=%d, c_ofst=%d, max_c_ofst=%d\n", slot,
                     stack_index_to_c_ofst(ia, slot, is_double), current_sp_offset_ia_md(ia));
    const int dist = make_room(ia, slot, is_double);
    (is_double ? gen_fst_real8 : gen_fst_real4)(ia, top, ESP, 0, 0, dist, pop, store_class(ia, STACK_STORE));
}

void gen_spillin_freg_stack(inst_attr *ia, int position, int slot, bool is_double) {
    print_genfile_ia(ia, "gen_spillin_freg_stack, treg=%d, vindex=%d, is_double=%d\n", position, slot,
                     is_double);
    const int dist = stack_index_to_c_ofst(ia, slot, is_double) - current_sp_offset_ia_md(ia);
    jit_assert(dist >= 0);
    const int top = ia->hw_fp_stack_top++;
    (is_double ? gen_fld_real8 : gen_fld_real4)(ia, ESP, 0, 0, dist, STACK_LOAD);
    if (position == top) return;
    jit_assert(position == ia->hw_fp_stack_bottom - 1);
    gen_fmove_fr_fr(ia, position, top, true);  // down into the free register below the window
    --ia->hw_fp_stack_bottom;
    --ia->hw_fp_stack_top;
}

// A full stack loses its bottom: exchanged to the top and popped. The former top then lies deepest; six moves
// of the top into the free register below rotate it back to ST(0) and all others to where they were.
void gen_spillout_freg_stack(inst_attr *ia, int slot, int position, bool is_double) {
    jit_assert(position == ia->hw_fp_stack_bottom && IS_FULL_HW_FP_STACK(ia));
    const int top = ia->hw_fp_stack_top - 1;
    gen_fxch_fr(ia, top, position);
    gen_move_stack_freg(ia, slot, top, is_double, true);
    ++ia->hw_fp_stack_bottom;
    for (int i = 0; i < NUMBER_OF_FP_WORK_REG - 2; ++i) gen_fmove_fr_fr(ia, position, top, true);
}

// ================ Integer registers

void gen_move_ireg_ireg(inst_attr *ia, int dst, int src) {
    gen_move_gr_gr(ia, ireg_to_reg(dst), ireg_to_reg(src));
}

void gen_exchange_ireg_ireg(inst_attr *ia, int reg1, int reg2) {
    const uint32_t free = ANY_REG & ~ia->curr_int_reg_status.in_use & ~(ireg_mask(reg1) | ireg_mask(reg2));
    if (!free) {
        gen_xchg(ia, ireg_to_reg(reg1), ireg_to_reg(reg2));
        return;
    }
    const int work = __builtin_ctz(free);
    gen_move_ireg_ireg(ia, work, reg1);
    gen_move_ireg_ireg(ia, reg1, reg2);
    gen_move_ireg_ireg(ia, reg2, work);
}

void gen_move_ireg_ival(inst_attr *ia, int reg, int32_t value) {
    gen_move_gr_i4(ia, ireg_to_reg(reg), value);
}

int32_t get_int_immval(const op_desc &immediate) {
    jit_assert(is_op_immediate(immediate));
    if (is_op_const(immediate)) return immediate.value;
    return *reinterpret_cast<const int32_t *>(immediate.value);
}

// ================ x87 registers

void gen_move_freg_freg(inst_attr *ia, int dst, int src) {
    if (st_f86(ia, dst) == FPR0)
        gen_fld_fr(ia, src);
    else
        gen_fmove_fr_fr(ia, dst, src, false);
}

void gen_exchange_freg_freg(inst_attr *ia, int reg1, int reg2) { gen_fxch_fr(ia, reg1, reg2); }

void gen_pop_hw_fp_stack(inst_attr *ia) {
    gen_fstp_st0(ia);
    --ia->hw_fp_stack_top;
}

void gen_discard_hw_fp_stack(inst_attr *ia, int n) {
    for (int i = std::min(n, ia->hw_fp_stack_top - ia->hw_fp_stack_bottom); i > 0; --i) gen_fstp_st0(ia);
}

void gen_move_freg_fconst(inst_attr *ia, int top, int code) {
    jit_assert(st_f86(ia, top) == FPR0 && code >= 0 && code <= 2);
    if (code < 2)
        gen_fld_const(ia, code);
    else
        gen_fld_real4(ia, reinterpret_cast<uintptr_t>(get_fp_constants()) + 8, 0, 0, 0, CONST_LOAD);
}

void gen_move_freg_fval_ref(inst_attr *ia, int top, const void *value, bool is_double) {
    jit_assert(st_f86(ia, top) == FPR0);
    (is_double ? gen_fld_real8 : gen_fld_real4)(ia, reinterpret_cast<uintptr_t>(value), 0, 0, 0, CONST_LOAD);
}

void gen_move_freg_fval_table(inst_attr *ia, int top, const void *value, bool is_double) {
    jit_assert(st_f86(ia, top) == FPR0);
    UnscheduledCode here(ia);
    _gen_FLD_mm(ia, ADDRESS_PATCHED_LATER, 0, 0, 0, !is_double);
    add_datatable_entry(ia, ia->CP, value, is_double ? SZ_QWORD : SZ_DWORD);
}
