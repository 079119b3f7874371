// Emission of x87 instructions, described to the scheduler. The whole x87 stack is one resource.

#include "x86/describe.h"

// Emits x87 instructions through the same emit and Needs scheme as integer code, with RM_X87
// standing for the register stack as a whole. Compiler registers are turned into stack positions
// by st_f86, and instructions that can only work on the top first assert that their operand is
// there. Loads and stores share memory_needs, which adds address registers, place and width.
// Arithmetic with a memory operand is emitted unscheduled and notes its line for null faults
// itself.
constexpr uint32_t SIMPLE = i386_SIMPLE_DECODE;
constexpr uint32_t COMPLEX = i386_PIPE_NONE;

// These instructions have no operand field for the register, so the caller must have brought it to
// the top, for example with gen_fxch_fr.
static void check_top(inst_attr *inst_attr, int reg) { jit_assert(st_f86(inst_attr, reg) == FPR0); }

// Listing RM_X87 as both read and written chains these instructions in program order. A push or
// pop renumbers the other positions, so swapping two of them would make the encoded positions
// wrong.
template <typename Encode>
static int emit_x87(inst_attr *ia, uint32_t latency, uint32_t use_ALU, Encode encode) {
    return emit(ia, {RM_X87, 0, RM_X87, latency, use_ALU}, encode);
}

// RM_X87 is listed as written for stores too, since a store may pop. The address registers are
// kept apart from the data registers, as in the integer emitters.
static Needs memory_needs(inst_attr *ia, uint32_t base, int index, int scale, int disp, int size,
                          uint32_t mem_class, uint32_t latency, uint32_t use_ALU) {
    return {RM_X87 | ordered_to_esp(mem_class),
            address_regs(base, index, scale),
            RM_X87,
            latency,
            use_ALU,
            mem_class,
            access_place(ia, base, disp),
            uint32_t(size)};
}

// ================ The top

int gen_fninit(inst_attr *ia) {
    return emit_x87(ia, 12, COMPLEX, [&] { return _gen_fninit(ia); });
}
int gen_fprem(inst_attr *ia, int reg_1, int reg_2) {
    return emit_x87(ia, 70, COMPLEX, [&] { return _gen_fprem(ia, st_f86(ia, reg_1), st_f86(ia, reg_2)); });
}
// The divisor is implicitly the position below the top. The processor may deliver only a partial
// remainder, which it reports in the C2 status bit, so a caller that needs the full one has to
// test the status word and repeat.
int gen_fprem1(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 70, COMPLEX, [&] { return _gen_fprem1(ia); });
}
int gen_frndint(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 9, COMPLEX, [&] { return _gen_frndint(ia); });
}
int gen_fsqrt(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 70, SIMPLE, [&] { return _gen_fsqrt(ia); });
}
int gen_fptan(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 16, COMPLEX, [&] {
        int length = _gen_fptan(ia);
        return length + _gen_fprem1(ia);
    });
}
// For operands of magnitude 2^63 or more, the processor sets C2 and leaves the operand in place
// instead of a result. The same holds for gen_fsin.
int gen_fcos(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 16, COMPLEX, [&] { return _gen_fcos(ia); });
}
int gen_fsin(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 16, COMPLEX, [&] { return _gen_fsin(ia); });
}
int gen_fabs(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 1, SIMPLE, [&] { return _gen_fabs(ia); });
}
int gen_fchs(inst_attr *ia, int reg) {
    check_top(ia, reg);
    return emit_x87(ia, 1, COMPLEX, [&] { return _gen_fchs(ia); });
}
// EAX is listed as read because only its low 16 bits are replaced. The x87 stack is read but not
// written.
int gen_fnstsw_ax(inst_attr *ia) {
    return emit(ia, {RM_X87 | RM_EAX, 0, RM_EAX, 0, COMPLEX}, [&] { return _gen_fnstsw_ax(ia); });
}
// Moves the top pointer without copying a value: what was at position 0 is at position 1
// afterwards.
int gen_fdecstp(inst_attr *ia) {
    return emit_x87(ia, 1, SIMPLE, [&] { return _gen_fdecstp(ia); });
}
// Storing the top into itself and popping simply drops the value.
int gen_fstp_st0(inst_attr *ia) {
    return emit_x87(ia, 1, SIMPLE, [&] { return _gen_fstp_st0(ia); });
}
int gen_fld_const(inst_attr *ia, int value) {
    return emit_x87(ia, 2, value ? COMPLEX : SIMPLE, [&] { return _gen_fld_const(ia, value); });
}

// ================ Registers

static int arithmetic(inst_attr *ia, int (*encode)(inst_attr *, int, int, bool), int reg_1, int reg_2,
                      bool pop, uint32_t latency) {
    // Positions are looked up inside the lambda, so they are those valid when the encoder runs.
    // The encoder receives pop unchanged.
    return emit_x87(ia, latency, SIMPLE,
                    [&] { return encode(ia, st_f86(ia, reg_1), st_f86(ia, reg_2), pop); });
}
int gen_fadd_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, _gen_fadd_fr_fr, reg_1, reg_2, pop, 3);
}
int gen_fsub_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, _gen_fsub_fr_fr, reg_1, reg_2, pop, 1);
}
// The reversed form swaps minuend and subtrahend, which spares an exchange on the stack. With 3 in
// the destination and 10 in the source, the plain form gives -7 and this one 7.
int gen_fsubr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, _gen_fsubr_fr_fr, reg_1, reg_2, pop, 1);
}
int gen_fmul_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, _gen_fmul_fr_fr, reg_1, reg_2, pop, latency(5, 3));
}
int gen_fdiv_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, _gen_fdiv_fr_fr, reg_1, reg_2, pop, latency(17, 39));
}
int gen_fdivr_fr_fr(inst_attr *ia, int reg_1, int reg_2, bool pop) {
    return arithmetic(ia, _gen_fdivr_fr_fr, reg_1, reg_2, pop, 1);
}

int gen_fxch_fr(inst_attr *ia, int reg_1, int reg_2) {
    return emit_x87(ia, 1, SIMPLE, [&] { return _gen_fxch_fr_fr(ia, st_f86(ia, reg_1), st_f86(ia, reg_2)); });
}

int gen_fmove_fr_fr(inst_attr *ia, int target, int source, bool pop) {
    check_top(ia, source);
    // With pop set, the instruction is needed even for equal registers, because the value still
    // has to leave the stack.
    if (target == source && !pop) return 0;
    return emit_x87(ia, 1, SIMPLE, [&] { return _gen_fmove_fr_fr(ia, st_f86(ia, target), FPR0, pop); });
}

int gen_fld_fr(inst_attr *ia, int source) {
    return emit_x87(ia, 1, SIMPLE, [&] { return _gen_fmove_fr_fr(ia, FPR0, st_f86(ia, source) - 1, false); });
}

// ================ Memory

int gen_fldcw_mem(inst_attr *ia, int offset) {
    // The control word sets rounding and precision for later x87 instructions, so RM_X87 is listed
    // as written to keep them behind it. The operand is found by offset alone, without an address
    // register.
    return emit(ia, {RM_X87, 0, RM_X87, 7, COMPLEX, CONST_LOAD, offset, SZ_WORD},
                [&] { return _gen_fldcw_mem(ia, offset); });
}

// The encoder learns only whether size is SZ_DWORD; other sizes are treated as 8-byte values.
static int load(inst_attr *ia, uint32_t base, int index, int scale, int disp, int size, uint32_t mem_class) {
    return emit(ia, memory_needs(ia, base, index, scale, disp, size, mem_class, 1, SIMPLE),
                [&] { return _gen_FLD_mm(ia, base, index, scale, disp, size == SZ_DWORD); });
}
int gen_fld_real4(inst_attr *ia, uint32_t base, int index, int scale, int disp, uint32_t mem_class) {
    return load(ia, base, index, scale, disp, SZ_DWORD, mem_class);
}
int gen_fld_real8(inst_attr *ia, uint32_t base, int index, int scale, int disp, uint32_t mem_class) {
    return load(ia, base, index, scale, disp, SZ_QWORD, mem_class);
}
int gen_fld_memop(inst_attr *ia, const memop &m) {
    // Needed because load would take a byte or word operand for an 8-byte one.
    jit_assert(m.size == SZ_DWORD || m.size == SZ_QWORD);
    return load(ia, m.breg, m.ireg, m.scale, m.offset, m.size, m.mem_class);
}

static int store(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, bool pop, int size,
                 uint32_t mem_class) {
    // Only the top can be stored to memory. Narrowing to 4 or 8 bytes rounds the value; without
    // pop, the unrounded value stays on the stack.
    check_top(ia, reg);
    return emit(ia, memory_needs(ia, base, index, scale, disp, size, mem_class, 0, COMPLEX),
                [&] { return _gen_FST_mm(ia, base, index, scale, disp, pop, size == SZ_DWORD); });
}
int gen_fst_real4(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, bool pop,
                  uint32_t mem_class) {
    return store(ia, reg, base, index, scale, disp, pop, SZ_DWORD, mem_class);
}
int gen_fst_real8(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, bool pop,
                  uint32_t mem_class) {
    return store(ia, reg, base, index, scale, disp, pop, SZ_QWORD, mem_class);
}

// The x87 unit cannot take an integer from a general register, so the caller must have it in
// memory. It is read as signed, with size passed on to the encoder.
int gen_fild_mm(inst_attr *ia, uint32_t base, int index, int scale, int disp, int size, uint32_t mem_class) {
    return emit(ia, memory_needs(ia, base, index, scale, disp, size, mem_class, 3, COMPLEX),
                [&] { return _gen_fild_mm(ia, base, index, scale, disp, size); });
}
int gen_fild_memop(inst_attr *ia, const memop &m) {
    return gen_fild_mm(ia, m.breg, m.ireg, m.scale, m.offset, m.size, m.mem_class);
}

// Rounds as the control word says: 2.5 becomes 2 in the default mode. The value stays on the
// stack.
int gen_fist_dword(inst_attr *ia, int reg, uint32_t base, int disp, uint32_t mem_class) {
    check_top(ia, reg);
    return emit(ia, memory_needs(ia, base, 0, 0, disp, SZ_DWORD, mem_class, 0, COMPLEX),
                [&] { return _gen_FIST_mm(ia, base, disp, false, true); });
}
// The x87 unit has a 64-bit integer store only in the popping form, so the value is gone
// afterwards. A caller that still needs it must duplicate it first.
int gen_fistp_qword(inst_attr *ia, int reg, uint32_t base, int disp, uint32_t mem_class) {
    check_top(ia, reg);
    return emit(ia, memory_needs(ia, base, 0, 0, disp, SZ_QWORD, mem_class, 0, COMPLEX),
                [&] { return _gen_FIST_mm(ia, base, disp, true, false); });
}

// Truncates toward zero whatever the control word says, so -2.7 becomes -2, and pops in both
// sizes. It requires SSE3. NaN and values out of range give the smallest integer of the target
// size.
int gen_fisttp(inst_attr *ia, int reg, uint32_t base, int disp, int size, uint32_t mem_class) {
    check_top(ia, reg);
    return emit(ia, memory_needs(ia, base, 0, 0, disp, size, mem_class, 0, COMPLEX),
                [&] { return _gen_FISTTP_mm(ia, base, disp, size == SZ_DWORD); });
}

static int memory_arithmetic(inst_attr *ia, int op, int reg, uint32_t base, int index, int scale, int disp,
                             int size) {
    check_top(ia, reg);
    // No description reaches the scheduler here, so this function has to record the line for a
    // fault itself.
    UnscheduledCode here(ia);
    const int length = _gen_FOP_fr_mm(ia, op, base, index, scale, disp, size);
    // A register other than ESP may hold null, so its line is noted. A stack slot or an absolute
    // address above EDI cannot be null and needs no entry.
    if (base <= EDI && base != ESP) note_line(ia, ia->md.lines.access_line);  // null faults
    return length;
}
// The result replaces the top and the stack depth stays the same, as the memory operand is not
// pushed.
int gen_fadd_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return memory_arithmetic(ia, FOP_ADD, reg, base, index, scale, disp, size);
}
int gen_fsub_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return memory_arithmetic(ia, FOP_SUB, reg, base, index, scale, disp, size);
}
int gen_fsubr_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return memory_arithmetic(ia, FOP_SUBR, reg, base, index, scale, disp, size);
}
int gen_fmul_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return memory_arithmetic(ia, FOP_MUL, reg, base, index, scale, disp, size);
}
int gen_fdiv_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return memory_arithmetic(ia, FOP_DIV, reg, base, index, scale, disp, size);
}
// Divides memory by the top instead of the top by memory: with 2 on the stack and 10 in memory,
// gen_fdiv_fr_mm gives 0.2 and this one 5.
int gen_fdivr_fr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size) {
    return memory_arithmetic(ia, FOP_DIVR, reg, base, index, scale, disp, size);
}
