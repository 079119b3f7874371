// How floating-point values reach the top of the x87 stack and leave it.

#include "sequences/fp_operands.h"

#include "ir/processor.h"
#include "regs/regs.h"
#include "trace/trace.h"
#include "sequences/sequences.h"
#include "x86/line_map.h"

// ================ Sources

int dying_fp_oprnd(const inst_attr *ia, const op_desc &op) {
    if (!is_lastuse_oprnd(op)) return -1;
    const int position = query_fp_oprnd(ia, op);
    return position >= ia->N_FP_CACHE_REG ? position : -1;
}

bool is_fp_top_oprnd(const inst_attr *ia, const op_desc &op) {
    const int position = query_fp_oprnd(ia, op);
    return position >= 0 && st_f86(ia, position) == FPR0;
}

int get_loaded_fp_oprnd(inst_attr *ia, const op_desc &op) {
    const int position = dying_fp_oprnd(ia, op), top = position >= 0 ? take_fp_value(ia, position) : -1;
    return top >= 0 ? top : get_wt_fp_oprnd(ia, op);
}

int get_fp_src_oprnd(inst_attr *ia, const op_desc &op, cattr **slot) {
    if (!memop_is_used(ia, op, slot)) return get_loaded_fp_oprnd(ia, op);
    if (const op_desc copied = folded_copy(ia, op, slot); !is_op_vacant(copied)) {
        const int top = get_fp_src_oprnd(ia, copied, slot);
        invalidate_lastuse_oprnd(ia, copied);
        return top;
    }
    memop m;
    memop_from_operand(ia, &m, op, slot);
    const int top = _alloc_fp_reg(ia);
    gen_fld_memop(ia, m);
    leave_line_of_access(ia);
    memop_release(ia, &m);
    return top;
}

FpPair get_fp_src_oprnds(inst_attr *ia, const op_desc &below, const op_desc &top, cattr **slot) {
    if (is_same_op(below, top)) {  // the first copy leaves the operand where it is
        const int copy = get_wt_fp_oprnd(ia, below);
        return {copy, get_wt_fp_oprnd(ia, top)};
    }
    const int first = dying_fp_oprnd(ia, below), second = dying_fp_oprnd(ia, top);
    const int last = ia->hw_fp_stack_top - 1;
    if (first >= 0 && second >= 0 && first + second == 2 * last - 1) {
        make_bare_fp_reg(ia, first);
        make_bare_fp_reg(ia, second);
        if (first == last) gen_exchange_freg_freg(ia, first, second);
        return {last - 1, last};
    }
    if (second >= 0 && second == last) {
        make_bare_fp_reg(ia, second);
        const int copy = get_fp_src_oprnd(ia, below, slot);
        gen_exchange_freg_freg(ia, copy, second);
        return {second, copy};
    }
    const int lower = get_fp_src_oprnd(ia, below, slot);
    return {lower, get_fp_src_oprnd(ia, top, slot)};
}

// ================ Destinations

void gen_set_fp_result(inst_attr *ia, const op_desc &dst, int top, bool is_exact) {
    jit_assert(st_f86(ia, top) == FPR0);
    const bool is_double = is_op_double(dst);
    if (is_op_vacant(dst) || is_op_ST(dst)) {
        if (is_op_ST(dst))
            gen_move_stack_freg(ia, dst.trace_index, top, is_double, true);
        else
            gen_fstp_st0(ia);
        _free_fp_reg(ia, top);
        return drop_dead_fp_values(ia);
    }

    forget_overlapped_fp_values(ia, dst);
    const bool in_try = Is_intry_bbattr(ia->BB_tbl[ia->current_bb]);
    const int position = query_cached_fp_oprnd(ia, dst);
    if (position >= 0 && (is_exact || position < ia->N_FP_CACHE_REG)) {
        // A handler finds the value in memory; a rounded one is there anyway.
        const bool write_thru = !is_exact || in_try;
        if (write_thru) gen_move_local_freg(ia, dst.value, top, is_double, !is_exact);
        if (!is_exact) gen_move_freg_local(ia, top, dst.value, is_double);
        gen_fmove_fr_fr(ia, position, top, true);
        _assoc_fp_oprnd(ia, dst, top, write_thru);
    } else if (!is_exact || in_try || !keep_fp_value(ia, dst, top)) {
        gen_move_local_freg(ia, dst.value, top, is_double, true);
        _free_fp_reg(ia, top);
        if (position >= 0) forget_fp_value(ia, position);
    }
    drop_dead_fp_values(ia);
}

// The processor foresees that both are equal, and goes on with what was computed before memory answers. No
// number counts as equal, too.
void gen_keep_in_range(inst_attr *ia, int top) {
    jit_assert(st_f86(ia, top) == FPR0);
    const int disp = reserve_fp_spill(ia, SZ_QWORD);
    const bool compares = IS_CMOV_SUPPORTED && !IS_FULL_HW_FP_STACK(ia);
    UnscheduledCode here(ia);
    const auto load = [&] { _gen_FLD_mm(ia, ESP, 0, 0, disp, false); };
    _gen_FST_mm(ia, ESP, 0, 0, disp, !compares, false);
    if (!compares) return load();
    load();
    _gen_fcomip_fr(ia, FPR1, FPR0);
    const ForwardJump if_equal = gen_jcc_forward(ia, JMP_EQ);
    _gen_fstp_st0(ia);
    load();
    gen_land_here(ia, if_equal);
}

// ================ Scratch memory

int reserve_fp_spill(inst_attr *ia, int size) {
    const uint32_t area = size == SZ_QWORD ? CG_FP_SPILL_8 : CG_FP_SPILL_4;
    jit_assert(ia->pass == 1 || (ia->flags & (CG_FP_SPILL_8 | area)));
    ia->flags |= area;
    const int c_ofst = 4 * get_n_callee_saved(ia) - getFrameSizeWithoutLocals(ia);
    return c_ofst - current_sp_offset_ia_md(ia);
}
