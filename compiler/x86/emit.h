// Emission for code sequences: one function for each instruction.
//
// Each emits at once, or within the scheduling scope hands the instruction and what it reads and writes to
// the scheduler. Some choose a cheaper form; where a form changes the flags, this is said. Integer registers
// are encoder numbers, x87 registers are positions of the allocator's window. `mem_class` says what kind of
// memory is accessed (MemClassBits). All give the length in bytes. The ends of their names are those of
// x86/encode.h.
#pragma once

#include "x86/encode.h"
#include "x86/schedule.h"

// ---- Moves
int gen_move_gr_gr(inst_attr *ia, int dst, int src);              // nothing when equal
int gen_move_gr_i4(inst_attr *ia, int reg, int32_t value);        // 0 becomes xor: changes the flags
int gen_move_gr_i4_flags(inst_attr *ia, int reg, int32_t value);  // keeps the flags
int gen_move_gr_mm_cs(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                      uint32_t mem_class);  // SZ_QWORD: the low word
int gen_move_mm_gr_cs(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size,
                      uint32_t mem_class);
int gen_move_mm_i4_cs(inst_attr *ia, uint32_t base, int index, int scale, int disp, int32_t value, int size,
                      uint32_t mem_class);  // may go through a free register; keeps the flags
int gen_movzx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                    uint32_t mem_class);
int gen_movsx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                    uint32_t mem_class);
int gen_movsx_gr_gr(inst_attr *ia, int dst, int src, int size);
int gen_lea_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp);
int gen_xchg(inst_attr *ia, int reg1, int reg2);
int gen_setcc(inst_attr *ia, int reg, int cond, int size);
int gen_cmovcc(inst_attr *ia, int cond, int dst, int src);
int gen_cmovcc_mm(inst_attr *ia, int cond, int reg, uint32_t base, int index, int scale, int disp, int size,
                  uint32_t mem_class);
// The value of a memory operand, extended to a dword by its size and sign. A qword gives its low word.
int gen_move_gr_memop(inst_attr *ia, int reg, const memop &m);
// Both words of a memory operand; one below 8 bytes is sign-extended. `high` NO_REG: the low word alone.
int gen_load_long(inst_attr *ia, int low, int high, const memop &m);
int gen_load_long_high(inst_attr *ia, int high, const memop &m);

// ---- Arithmetic on dwords
int gen_alu_gr_gr(inst_attr *ia, int op, int dst, int src);
int gen_alu_gr_i4(inst_attr *ia, int op, int reg, int32_t value);     // nothing when it changes nothing
int gen_addsub_gr_i4(inst_attr *ia, int op, int reg, int32_t value);  // gen_add or gen_sub, value not 0
int gen_alu_gr_xmm(inst_attr *ia, int op, int reg, uint32_t base, int index, int scale, int disp,
                   uint32_t mem_class);
int gen_alu_xmm_gr(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int reg, int size,
                   uint32_t mem_class);
int gen_alu_xmm_i4(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int32_t value,
                   int size, uint32_t mem_class);
inline int gen_alu_mm_gr(inst_attr *ia, int op, uint32_t base, int disp, int reg, uint32_t mem_class) {
    return gen_alu_xmm_gr(ia, op, base, 0, 0, disp, reg, SZ_DWORD, mem_class);
}
inline int gen_alu_mm_i4(inst_attr *ia, int op, uint32_t base, int disp, int32_t value, uint32_t mem_class) {
    return gen_alu_xmm_i4(ia, op, base, 0, 0, disp, value, SZ_DWORD, mem_class);
}
int gen_neg(inst_attr *ia, int reg);
int gen_shift_cl(inst_attr *ia, int op, int reg);
int gen_shift_gr_i4(inst_attr *ia, int op, int reg, int count);  // nothing for 0
int gen_shxd_cl(inst_attr *ia, int op, int dst, int src);
int gen_shxd_i4(inst_attr *ia, int op, int dst, int src, int count);
int gen_mul(inst_attr *ia, int reg);   // edx:eax = eax * reg
int gen_imul(inst_attr *ia, int reg);  // the same, signed
int gen_imul_gr_gr(inst_attr *ia, int dst, int src);
int gen_imul_gr_xmm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp,
                    uint32_t mem_class);
int gen_imul_gr_gr_i4(inst_attr *ia, int dst, int src, int32_t value);
int gen_cdq(inst_attr *ia);  // may change the flags
// The trap that a divisor of 0 or an overflow raises is told apart by the registers: the divisor is in ecx,
// ebx, ebp, esi or edi, and gen_cdq comes before.
int gen_idiv(inst_attr *ia, int reg);

// ---- Compares
int gen_cmp_gr_gr(inst_attr *ia, int a, int b);
int gen_cmp_gr_i4(inst_attr *ia, int reg, int32_t value);
int gen_test_gr_gr(inst_attr *ia, int a, int b);
int gen_test_gr_i4(inst_attr *ia, int reg, int32_t value);
int gen_cmp_gr_xmm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, uint32_t mem_class);
int gen_cmp_xmm_gr(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size,
                   uint32_t mem_class);
int gen_cmp_xmm_i4(inst_attr *ia, uint32_t base, int index, int scale, int disp, int32_t value, int size,
                   uint32_t mem_class);
// cmp a, b (b NO_REG: with 0); unless `cond` holds, dst = value, or dst = src. One unit for the scheduler.
int gen_set_reg_cond(inst_attr *ia, int a, int b, int cond, int dst, int32_t value);
int gen_move_reg_cond(inst_attr *ia, int a, int b, int cond, int dst, int src);

// ---- Stack
int gen_push_gr(inst_attr *ia, int reg);
int gen_push_i4(inst_attr *ia, int32_t value);
int gen_pop_gr(inst_attr *ia, int reg);
int gen_push_mem(inst_attr *ia, uint32_t base, int disp);  // unscheduled

// ---- Jumps and calls. All but the first stand where they are emitted, behind everything before them.
// The jump of a run-time test to a stub that is not there yet. `throw_index`: the record that learns where
// the displacement is. `read_regs`: registers that the stub reads.
int gen_jcc_cs(inst_attr *ia, int cond, int size, int throw_index, uint32_t read_regs);
int gen_jcc_near(inst_attr *ia, int cond, uint32_t target);
int gen_jcc_short(inst_attr *ia, int cond, uint32_t target);
int gen_jmp_gr(inst_attr *ia, int reg);
int gen_call_mm(inst_attr *ia, int reg, int disp);
int gen_call_rel32(inst_attr *ia, uint32_t target);
int gen_call_runtime(inst_attr *ia, int slot);
int gen_test_mm_i4(inst_attr *ia, uint32_t base, int disp, int32_t value);
int gen_move_fs0_eax(inst_attr *ia);

// A jump forward within a code sequence, or `is_near` from there to a section behind the blocks. The caller
// keeps the scheduling scope closed from the jump to its target (UnscheduledCode).
struct ForwardJump {
    uint8_t *displacement;  // 0 in the first pass
    bool is_near;
};
ForwardJump gen_jcc_forward(inst_attr *ia, int cond, bool is_near = false);
void gen_land_here(inst_attr *ia, ForwardJump jump);

// ---- x87. An operand that can only be the top is given all the same, and checked.
int gen_fldcw_mem(inst_attr *ia, int offset);
int gen_fninit(inst_attr *ia);
int gen_fprem(inst_attr *ia, int reg_1, int reg_2);
int gen_fprem1(inst_attr *ia, int reg);
int gen_frndint(inst_attr *ia, int reg);
int gen_fsqrt(inst_attr *ia, int reg);
int gen_fptan(inst_attr *ia, int reg);  // tangent in ST(1), a value to drop in ST(0)
int gen_fcos(inst_attr *ia, int reg);
int gen_fsin(inst_attr *ia, int reg);
int gen_fabs(inst_attr *ia, int reg);
int gen_fchs(inst_attr *ia, int reg);
int gen_fnstsw_ax(inst_attr *ia);
int gen_fdecstp(inst_attr *ia);
int gen_fstp_st0(inst_attr *ia);
int gen_fld_const(inst_attr *ia, int value);  // 0 or 1
int gen_fadd_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int gen_fsub_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int gen_fsubr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int gen_fmul_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int gen_fdiv_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int gen_fdivr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int gen_fxch_fr(inst_attr *ia, int reg_1, int reg_2);
int gen_fmove_fr_fr(inst_attr *ia, int target, int source, bool pop);  // source is the top
// Pushes a copy of `source`; the window counts the new top already.
int gen_fld_fr(inst_attr *ia, int source);
int gen_fld_real4(inst_attr *ia, uint32_t base, int index, int scale, int disp, uint32_t mem_class);
int gen_fld_real8(inst_attr *ia, uint32_t base, int index, int scale, int disp, uint32_t mem_class);
int gen_fld_memop(inst_attr *ia, const memop &m);
int gen_fst_real4(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, bool pop,
                  uint32_t mem_class);
int gen_fst_real8(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, bool pop,
                  uint32_t mem_class);
int gen_fild_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, int size, uint32_t mem_class);
int gen_fild_memop(inst_attr *ia, const memop &m);
int gen_fist_dword(inst_attr *ia, int reg, uint32_t base, int disp, uint32_t mem_class);
int gen_fistp_qword(inst_attr *ia, int reg, uint32_t base, int disp, uint32_t mem_class);
int gen_fisttp(inst_attr *ia, int reg, uint32_t base, int disp, int size, uint32_t mem_class);
// reg op= memory; reg is the top. Unscheduled.
int gen_fadd_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
int gen_fsub_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
int gen_fsubr_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
int gen_fmul_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
int gen_fdiv_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
int gen_fdivr_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
