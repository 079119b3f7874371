// The assembler: one function for each form of an instruction.
//
// Each takes the context first and gives the instruction's length. The second pass writes the bytes at CP and
// advances it; the first pass only counts them. Registers are encoder numbers (ir/registers.h). A memory
// operand is (base, index, scale, displacement): a base above 8 is an absolute address, which takes the
// displacement's place; index 0 and scale 0 mean none. What changes esp keeps `current_sp_offset` and the map
// of esp up to date.
//
// Names end with the operands, the destination first: gr is an integer register, fr an x87 one, i4 a
// constant, mm memory, and xmm memory with an index where mm has none. Nothing here knows MMX or SSE.
//
// Code sequences call the wrappers of x86/emit.h, which choose better forms and let the scheduler reorder;
// these functions are for code whose bytes are counted on: patched sites, stubs, prologues. The instruction
// set is whole for its families, so some forms wait for a user.
#pragma once

#include "ir/codegen.h"

// ---- Operations
enum AluOp {
    gen_add,  // by 1, too: inc and dec have to wait for the carry, which they keep
    gen_sub,
    gen_and,
    gen_or,
    gen_xor,
    gen_addc,  // the carry is wanted: not even the sum with 0 is left out
    gen_adc,
    gen_subc,  // the same
    gen_sbb,
    gen_cmp,
    gen_test,
};
enum ShiftOp { SHIFT_SAL, SHIFT_SAR, SHIFT_SHR, SHIFT_SHLD, SHIFT_SHRD, SHIFT_ROL };
enum FpMemoryOp { FOP_ADD, FOP_SUB, FOP_MUL, FOP_DIV, FOP_SUBR, FOP_DIVR, FOP_COM, FOP_COMP };
enum Segment { SEG_CS, SEG_SS, SEG_DS, SEG_ES, SEG_FS, SEG_GS, SEG_NONE };

inline bool IS_IMM8(int32_t value) { return value == static_cast<int8_t>(value); }
int reg_to_high_byte(int reg);  // EAX to AH ...
int high_byte_to_reg(int reg);  // ... and back
const char *condition_name(int cond);

// ---- Jumps and calls. TARGET_PATCHED_LATER as the target is written unchanged.
// size 1: short; else near, or short when the second pass sees the target close behind it.
int _gen_jcc(inst_attr *ia, int cond, uint32_t target, int size);
int _gen_jmp_gr(inst_attr *ia, int reg);
int _gen_jmp_mreg(inst_attr *ia, int reg, int disp);  // through the word at [reg + disp]
int _gen_jmp_mem(inst_attr *ia, uint32_t base, int index, int scale, int disp);
int _gen_call(inst_attr *ia, uint32_t target);
int _gen_call_gr(inst_attr *ia, int reg);
int _gen_call_mreg(inst_attr *ia, int reg, int disp);
int _gen_call_through(inst_attr *ia, uint32_t word);  // which holds the target
int _gen_call_runtime(inst_attr *ia, int slot);
int _gen_ret(inst_attr *ia);

// ---- Stack
int _gen_push_gr(inst_attr *ia, int reg);
int _gen_push_i4(inst_attr *ia, int32_t value);
int _gen_push_mem(inst_attr *ia, uint32_t base, int disp);
int _gen_pop_gr(inst_attr *ia, int reg);

// ---- Moves
int _gen_move_gr_gr(inst_attr *ia, int dst, int src);  // nothing when equal
int _gen_move_gr_i4(inst_attr *ia, int reg, int32_t value);
int _gen_move_gr_mem(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                     int segment);
// The size follows from the scale: 1 byte, 2 word, 4 and 8 dword; without one a dword, or a word when the
// index is 2.
int _gen_move_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp);
int _gen_move_mm_gr(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size);
int _gen_move_mm_i4(inst_attr *ia, uint32_t base, int index, int scale, int disp, int32_t value, int size);
// A dword at base + disp.
inline int _gen_load(inst_attr *ia, int reg, uint32_t base, int disp) {
    return _gen_move_gr_mm(ia, reg, base, 0, 0, disp);
}
inline int _gen_store(inst_attr *ia, uint32_t base, int disp, int reg) {
    return _gen_move_mm_gr(ia, base, 0, 0, disp, reg, SZ_DWORD);
}
int _gen_movzx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
int _gen_movsx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size);
int _gen_movsx_gr_gr(inst_attr *ia, int dst, int src, int size);
int _gen_lea_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp);
int _gen_setcc(inst_attr *ia, int reg, int cond, int size);  // SZ_BYTEH: the high byte of reg
int _gen_cmov_gr_gr(inst_attr *ia, int cond, int dst, int src);
int _gen_cmov_gr_mem(inst_attr *ia, int cond, int reg, uint32_t base, int index, int scale, int disp,
                     int size);
int _gen_xchg_gr_gr(inst_attr *ia, int reg1, int reg2);
int _gen_xchg_gr_mm(inst_attr *ia, int reg, uint32_t base, int disp);
int _gen_lock_prefix(inst_attr *ia);
int _gen_cmpxchg_mm_gr(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size);
int _gen_stos(inst_attr *ia, int size);
int _gen_rep_stos(inst_attr *ia, int size);
int _gen_rep_movs(inst_attr *ia, int size);
// fs:[0] heads the thread's chain of exception handlers.
int _gen_move_gr_fs(inst_attr *ia, int reg, int disp);
int _gen_move_fs_gr(inst_attr *ia, int reg);
int _gen_move_eax_fs0(inst_attr *ia);
int _gen_move_fs0_eax(inst_attr *ia);
int _gen_move_fs0_esp(inst_attr *ia);

// ---- Arithmetic. Sizes are OperandSize; SZ_BYTEH takes AH to BH, but for the immediate form, which takes
// EAX to EBX. Compare and test are operations like the others; test has no form with a memory and a register.
int _gen_ARITHMETIC_gr_gr(inst_attr *ia, int op, int dst, int src, int size);
int _gen_ARITHMETIC_gr_i4(inst_attr *ia, int op, int reg, int32_t value, int size);
int _gen_ARITHMETIC_gr_xmm(inst_attr *ia, int op, int reg, uint32_t base, int index, int scale, int disp,
                           int size);
int _gen_ARITHMETIC_xmm_gr(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int reg,
                           int size);
int _gen_ARITHMETIC_xmm_i4(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp,
                           int32_t value, int size);
int _gen_neg_gr(inst_attr *ia, int reg);
int _gen_SHIFT_gr_cl(inst_attr *ia, int op, int reg);
int _gen_SHIFT_gr_i4(inst_attr *ia, int op, int reg, int count);
int _gen_SHIFTD_gr_gr_cl(inst_attr *ia, int op, int dst, int src, int count_reg);
int _gen_SHIFTD_gr_gr_i4(inst_attr *ia, int op, int dst, int src, int count);  // nothing for 0
int _gen_cdq(inst_attr *ia);
int _gen_div_gr(inst_attr *ia, int reg);
int _gen_idiv_gr(inst_attr *ia, int reg);
int _gen_mul_gr(inst_attr *ia, int reg);
int _gen_imul_gr(inst_attr *ia, int reg);  // edx:eax = eax * reg
int _gen_imul_gr_gr(inst_attr *ia, int dst, int src);
int _gen_imul_gr_xmm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp);
int _gen_imul_gr_gr_i4(inst_attr *ia, int dst, int src, int32_t value);

// Dword forms with fewer arguments.
inline int _gen_cmp_gr_gr(inst_attr *ia, int a, int b) {
    return _gen_ARITHMETIC_gr_gr(ia, gen_cmp, a, b, SZ_DWORD);
}
inline int _gen_cmp_gr_i4(inst_attr *ia, int reg, int32_t value) {
    return _gen_ARITHMETIC_gr_i4(ia, gen_cmp, reg, value, SZ_DWORD);
}
inline int _gen_cmp_gr_mm(inst_attr *ia, int reg, uint32_t base, int disp) {
    return _gen_ARITHMETIC_gr_xmm(ia, gen_cmp, reg, base, 0, 0, disp, SZ_DWORD);
}
inline int _gen_cmp_mm_gr(inst_attr *ia, uint32_t base, int disp, int reg) {
    return _gen_ARITHMETIC_xmm_gr(ia, gen_cmp, base, 0, 0, disp, reg, SZ_DWORD);
}
inline int _gen_cmp_mm_i4(inst_attr *ia, uint32_t base, int disp, int32_t value) {
    return _gen_ARITHMETIC_xmm_i4(ia, gen_cmp, base, 0, 0, disp, value, SZ_DWORD);
}
inline int _gen_cmp_xmm_gr(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size) {
    return _gen_ARITHMETIC_xmm_gr(ia, gen_cmp, base, index, scale, disp, reg, size);
}
inline int _gen_cmp_xmm_i4(inst_attr *ia, uint32_t base, int index, int scale, int disp, int32_t value,
                           int size) {
    return _gen_ARITHMETIC_xmm_i4(ia, gen_cmp, base, index, scale, disp, value, size);
}
inline int _gen_test_gr_gr(inst_attr *ia, int a, int b, int size = SZ_DWORD) {
    return _gen_ARITHMETIC_gr_gr(ia, gen_test, a, b, size);
}
inline int _gen_test_gr_i4(inst_attr *ia, int reg, int32_t value, int size = SZ_DWORD) {
    return _gen_ARITHMETIC_gr_i4(ia, gen_test, reg, value, size);
}
inline int _gen_test_mm_i4(inst_attr *ia, uint32_t base, int disp, int32_t value) {
    return _gen_ARITHMETIC_xmm_i4(ia, gen_test, base, 0, 0, disp, value, SZ_DWORD);
}
inline int _gen_ARITHMETIC_gr_mm(inst_attr *ia, int op, int reg, uint32_t base, int disp) {
    return _gen_ARITHMETIC_gr_xmm(ia, op, reg, base, 0, 0, disp, SZ_DWORD);
}
inline int _gen_ARITHMETIC_mm_gr(inst_attr *ia, int op, uint32_t base, int disp, int reg) {
    return _gen_ARITHMETIC_xmm_gr(ia, op, base, 0, 0, disp, reg, SZ_DWORD);
}
inline int _gen_ARITHMETIC_mm_i4(inst_attr *ia, int op, uint32_t base, int disp, int32_t value) {
    return _gen_ARITHMETIC_xmm_i4(ia, op, base, 0, 0, disp, value, SZ_DWORD);
}

// ---- x87. Registers are ST indexes; one of two register operands is ST(0).
int _gen_fldcw_mem(inst_attr *ia, int offset);  // of the word among get_fpu_control_words
int _gen_fxam(inst_attr *ia);
int _gen_fninit(inst_attr *ia);
int _gen_fprem(inst_attr *ia, int st1, int st0);
int _gen_fprem1(inst_attr *ia);
int _gen_frndint(inst_attr *ia);
int _gen_fsqrt(inst_attr *ia);
int _gen_fptan(inst_attr *ia);
int _gen_fcos(inst_attr *ia);
int _gen_fsin(inst_attr *ia);
int _gen_fabs(inst_attr *ia);
int _gen_fchs(inst_attr *ia);
int _gen_fnstsw_ax(inst_attr *ia);
int _gen_fincstp(inst_attr *ia);
int _gen_fdecstp(inst_attr *ia);
int _gen_fstp_st0(inst_attr *ia);
int _gen_fld_const(inst_attr *ia, int value);  // 0 or 1
int _gen_fcompp(inst_attr *ia, int st1, int st0);
int _gen_fcom_fr(inst_attr *ia, int i, int st0);
int _gen_fcomp_fr(inst_attr *ia, int i, int st0);
int _gen_fcomi_fr(inst_attr *ia, int i, int st0);
int _gen_fcomip_fr(inst_attr *ia, int i, int st0);
int _gen_fcomipp_fr(inst_attr *ia, int i, int st0);
int _gen_sahf(inst_attr *ia);  // ah, from the status word, to the flags
// reg_1 op= reg_2; with `pop` reg_2 is ST(0) and goes. subr and divr exchange the operands of the operation.
int _gen_fadd_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int _gen_fsub_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int _gen_fsubr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int _gen_fmul_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int _gen_fdiv_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int _gen_fdivr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop);
int _gen_fxch_fr_fr(inst_attr *ia, int i, int j);  // keeps ST(0) when neither is it
int _gen_fmove_fr_fr(inst_attr *ia, int target, int source, bool pop);
int _gen_FOP_fr_mm(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int size);
int _gen_FLD_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, bool real4);
int _gen_FST_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, bool pop, bool real4);
int _gen_fild_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, int size);
int _gen_FIST_mm(inst_attr *ia, uint32_t base, int disp, bool pop, bool dword);
int _gen_FISTTP_mm(inst_attr *ia, uint32_t base, int disp, bool dword);

// ---- Data and padding
int _gen_raw_byte(inst_attr *ia, int value);
int _gen_raw_dword(inst_attr *ia, uint32_t value);
int _gen_nop_padding(inst_attr *ia, int n);
// Pads so that what stands `lead` bytes behind the padding lies on a boundary. The first pass counts
// `boundary`.
int _gen_align(inst_attr *ia, int lead, int boundary);
