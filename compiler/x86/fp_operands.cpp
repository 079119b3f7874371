// How floating-point values reach the top of the x87 stack and leave it.

#include "x86/fp_operands.h"

#include "regs/regs.h"
#include "trace/trace.h"
#include "x86/x86.h"

int get_fp_src_oprnd(inst_attr *ia, const op_desc &op, cattr **slot) {
    if (!memop_is_used(ia, op, slot)) return get_wt_fp_oprnd(ia, op);
    memop m;
    memop_from_operand(ia, &m, op, slot);
    const int top = _alloc_fp_reg(ia);
    gen_fld_memop(ia, m);
    memop_release(ia, 0, &m);
    memop_invalidate_sources(ia, op, VACANT_OP, &m);
    return top;
}

void gen_set_fp_result(inst_attr *ia, const op_desc &dst, int top, bool is_exact) {
    jit_assert(st_f86(ia, top) == FPR0);
    const bool is_double = is_op_double(dst);
    if (is_op_vacant(dst)) {
        gen_fstp_st0(ia);
    } else if (is_op_ST(dst)) {
        gen_move_stack_freg(ia, dst.trace_index, top, is_double, true);
    } else if (!is_cached_fp_oprnd(ia, dst)) {
        gen_move_local_freg(ia, dst.value, top, is_double, true);
    } else {
        // A handler finds the value in memory; a rounded one is there anyway.
        const bool write_thru = !is_exact || Is_intry_bbattr(ia->BB_tbl[ia->current_bb]);
        if (write_thru) gen_move_local_freg(ia, dst.value, top, is_double, !is_exact);
        if (!is_exact) gen_move_freg_local(ia, top, dst.value, is_double);
        gen_fmove_fr_fr(ia, query_cached_fp_oprnd(ia, dst), top, true);
        _assoc_fp_oprnd(ia, dst, top, write_thru);
        return;
    }
    _free_fp_reg(ia, top);
}

int reserve_fp_spill(inst_attr *ia, int size) {
    const uint32_t area = size == SZ_QWORD ? CG_FP_SPILL_8 : CG_FP_SPILL_4;
    jit_assert(ia->pass == 1 || (ia->flags & (CG_FP_SPILL_8 | area)));
    ia->flags |= area;
    const int c_ofst = 4 * get_n_callee_saved(ia) - getFrameSizeWithoutLocals(ia);
    return c_ofst - current_sp_offset_ia_md(ia);
}
