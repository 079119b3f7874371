// Emission of integer instructions, described to the scheduler.

#include <bit>

#include "x86/describe.h"

// Emits integer x86 instructions by pairing an encoder call, wrapped in a lambda, with a Needs
// record that lists registers read as data, registers read for an address, registers written,
// latency and pipe, and for memory operands also class, place and width. The describe function
// copies such a record into the scheduler's input, from which reordering is decided, so a register
// or flag left out of it is a dependency lost. Emitters return a length in bytes, and sequences
// add these up. A base above EDI is an absolute address instead of a register. Calls and several
// jumps bypass scheduling through UnscheduledCode, and the forward jump pair must be used outside
// a scheduling scope.
constexpr uint32_t ANY_PIPE = i386_PIPE_UV | i386_SIMPLE_DECODE;
constexpr uint32_t U_PIPE = i386_PIPE_PU | i386_SIMPLE_DECODE;

// Copies needs into the current input record field by field. Only the pipe depends on the length,
// so it is adjusted in a local copy while needs stays unchanged. The length must therefore be
// known, which means the instruction has been encoded by the time this runs.
void describe(inst_attr *ia, int length, const Needs &needs) {
    cs_record *r = ia->cs_ctrl->input;
    uint32_t use_ALU = needs.use_ALU;
    if (length > 7) {
        if (processor_type == PENTIUM) {
            print_codefile_ia(ia, "PAIRING LOST for CODE > 7 bytes\n");
            const bool was_pairable = use_ALU == i386_PIPE_UV || use_ALU == i386_PIPE_PU;
            // A plain i386_PIPE_UV instruction of 9 bytes becomes i386_PIPE_PU when MMX is
            // supported and i386_PIPE_NONE otherwise; at 12 bytes it becomes i386_PIPE_NONE in
            // both cases.
            if (was_pairable) use_ALU = is_mmx_supported && length <= 11 ? i386_PIPE_PU : i386_PIPE_NONE;
        } else if (processor_type == PENTIUM_PRO) {
            print_codefile_ia(ia, "DECODER CYCLE LOST for CODE > 7 bytes\n");
            use_ALU = i386_PIPE_NONE;
        }
    }
    r->len = length;
    r->rd_dreg = needs.rd_dreg;
    r->rd_areg = needs.rd_areg;
    r->wt_reg = needs.wt_reg;
    r->mem_class = needs.mem_class;
    // The line does not come from needs but from shared state in ia, so whatever access_line holds
    // at this moment is what the record keeps. A caller that wants another line has to change it
    // before emitting.
    r->line = ia->md.lines.access_line;
    r->Mofst = needs.place;
    r->width = needs.width;
    r->latency = needs.latency;
    r->use_ALU = use_ALU;
}

// These two take in the carry left by an earlier instruction. Recording RM_FLAGS as read stops the
// scheduler from putting another flag writer in between, which would break two-word additions and
// subtractions.
static bool reads_carry(int op) { return op == gen_adc || op == gen_sbb; }
static uint32_t carry(int op) { return reads_carry(op) ? uint32_t{RM_FLAGS} : 0; }

// A register that caches nothing and is not part of the address, for a value that is needed for a moment;
// NO_REG when there is none. The allocator does not notice.
//
// Never one that the method would have to save: whether one is wanted depends on the size of the frame, which
// the passes see differently, while both must use the same saved registers.
static int free_register(const inst_attr *ia, uint32_t address) {
    // The address registers are removed as well as those in use, because the caller loads the
    // temporary first and forms the address afterwards.
    const uint32_t free = ESCAPE_REGS & ~(ia->curr_int_reg_status.in_use | address);
    // Takes the lowest set bit: with bits 1 and 2 free, ireg_to_reg gets 1. Callers test the
    // result directly in an if, so NO_REG has to be zero.
    return free ? int{ireg_to_reg(std::countr_zero(free))} : NO_REG;
}

// ================ Moves

int gen_move_gr_gr(inst_attr *ia, int dst, int src) {
    return emit(ia, {reg_mask(src), 0, reg_mask(dst), 1, ANY_PIPE},
                [&] { return _gen_move_gr_gr(ia, dst, src); });
}

// Zero is made with xor, which overwrites the flags. Between a compare and the instruction that
// uses its result, call gen_move_gr_i4_flags instead.
int gen_move_gr_i4(inst_attr *ia, int reg, int32_t value) {
    return value == 0 ? gen_alu_gr_gr(ia, gen_xor, reg, reg) : gen_move_gr_i4_flags(ia, reg, value);
}

// Uses a mov for zero too, and lists no flags as written, so it may stand between a flag writer
// and its reader.
int gen_move_gr_i4_flags(inst_attr *ia, int reg, int32_t value) {
    return emit(ia, {0, 0, reg_mask(reg), 1, ANY_PIPE}, [&] { return _gen_move_gr_i4(ia, reg, value); });
}

int gen_move_gr_mm_cs(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                      uint32_t mem_class) {
    // A quadword load fetches just the low word here; x86 stores it first, so the address stays
    // the same. The high word is the job of gen_load_long_high.
    if (size == SZ_QWORD) size = SZ_DWORD;
    // A byte or word load leaves the other bits of reg as they were. The old value is then an
    // input, and the instruction that produced it must stay ahead of this one.
    const uint32_t kept_part = size == SZ_DWORD ? 0 : reg_mask(reg);
    return emit(ia,
                {kept_part | ordered_to_esp(mem_class), address_regs(base, index, scale), reg_mask(reg), 1,
                 ANY_PIPE, mem_class, access_place(ia, base, disp), uint32_t(size)},
                [&] { return _gen_move_gr_mem(ia, reg, base, index, scale, disp, size, SEG_NONE); });
}

int gen_move_mm_gr_cs(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size,
                      uint32_t mem_class) {
    // The scheduler orders memory accesses by mem_class, so a store must carry the write bit. No
    // register is written, hence the 0 in the third place.
    jit_assert(mem_class & Mem_Write_OP);
    return emit(ia,
                {reg_mask(reg) | ordered_to_esp(mem_class), address_regs(base, index, scale), 0, 1,
                 i386_PIPE_UV, mem_class, access_place(ia, base, disp), uint32_t(size)},
                [&] { return _gen_move_mm_gr(ia, base, index, scale, disp, reg, size); });
}

int gen_move_mm_i4_cs(inst_attr *ia, uint32_t base, int index, int scale, int disp, int32_t value, int size,
                      uint32_t mem_class) {
    jit_assert(mem_class & Mem_Write_OP);
    // A 32-bit displacement together with a 32-bit immediate makes a long instruction: opcode,
    // ModRM byte, 4 and 4 bytes give 10, beyond the 7 at which describe takes pipes away.
    // Splitting off the immediate keeps both parts short.
    const bool is_long_form = !IS_IMM8(disp) || base > EDI || scale > 1;
    // On PENTIUM_PRO a word store is split whatever its address, which avoids an instruction with
    // a 16-bit immediate.
    if (processor_type == PENTIUM_PRO ? size == SZ_WORD || is_long_form : is_long_form) {
        if (int reg = free_register(ia, address_regs(base, index, scale))) {
            // The flag-keeping move is needed even for value 0. The single store below leaves the
            // flags alone, and whether a register happens to be free must not change what the
            // caller finds in them.
            int length = gen_move_gr_i4_flags(ia, reg, value);
            return length + gen_move_mm_gr_cs(ia, base, index, scale, disp, reg, size, mem_class);
        }
    }
    // Reached when the store is short enough or no register is free. A displacement and an
    // immediate in one instruction prevent pairing on the Pentium, so only disp 0 gets a pipe.
    return emit(
        ia,
        {ordered_to_esp(mem_class), address_regs(base, index, scale), 0, latency(2, 1),
         disp ? i386_PIPE_NONE : i386_PIPE_UV, mem_class, access_place(ia, base, disp), uint32_t(size)},
        [&] { return _gen_move_mm_i4(ia, base, index, scale, disp, value, size); });
}

// Shared by the zero-extending and sign-extending loads, which differ only in their encoder.
// Unlike a plain byte or word load, reg is not listed as read, because extension replaces all 32
// bits.
static Needs extending_load(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                            uint32_t mem_class) {
    return {ordered_to_esp(mem_class),
            address_regs(base, index, scale),
            reg_mask(reg),
            latency(1, 3),
            i386_SIMPLE_DECODE,
            mem_class,
            access_place(ia, base, disp),
            uint32_t(size)};
}
int gen_movzx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                    uint32_t mem_class) {
    return emit(ia, extending_load(ia, reg, base, index, scale, disp, size, mem_class),
                [&] { return _gen_movzx_gr_mm(ia, reg, base, index, scale, disp, size); });
}
int gen_movsx_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp, int size,
                    uint32_t mem_class) {
    return emit(ia, extending_load(ia, reg, base, index, scale, disp, size, mem_class),
                [&] { return _gen_movsx_gr_mm(ia, reg, base, index, scale, disp, size); });
}

// Here size is the width of the part taken from src; dst is written as a whole, so its old value
// is no input.
int gen_movsx_gr_gr(inst_attr *ia, int dst, int src, int size) {
    return emit(ia, {reg_mask(src), 0, reg_mask(dst), latency(1, 3), i386_SIMPLE_DECODE},
                [&] { return _gen_movsx_gr_gr(ia, dst, src, size); });
}

// Computes an address without touching memory, so no memory class is given and it cannot fault.
// The flags survive as well, in contrast to an add.
int gen_lea_gr_mm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp) {
    return emit(ia, {0, address_regs(base, index, scale), reg_mask(reg), 1, ANY_PIPE},
                [&] { return _gen_lea_gr_mm(ia, reg, base, index, scale, disp); });
}

int gen_xchg(inst_attr *ia, int reg1, int reg2) {
    const uint32_t both = reg_mask(reg1) | reg_mask(reg2);
    // Each register is both source and target. An exchange with EAX has a one-byte form and counts
    // 2 cycles, so EAX with EBX gives 2 and ECX with EBX gives 3.
    return emit(ia, {both, 0, both, reg1 == EAX || reg2 == EAX ? 2u : 3u, i386_PIPE_NONE},
                [&] { return _gen_xchg_gr_gr(ia, reg1, reg2); });
}

int gen_setcc(inst_attr *ia, int reg, int cond, int size) {
    // the rest of the register stays
    return emit(ia, {RM_FLAGS | reg_mask(reg), 0, reg_mask(reg), 1, i386_SIMPLE_DECODE},
                [&] { return _gen_setcc(ia, reg, cond, size); });
}

int gen_cmovcc(inst_attr *ia, int cond, int dst, int src) {
    jit_assert(IS_CMOV_SUPPORTED);
    // Length 0 is a valid result: nothing is emitted, as the move would have no effect whichever
    // way the condition goes.
    if (dst == src) return 0;
    // dst is listed as read because it keeps its old value when the condition is false.
    return emit(ia, {reg_mask(src) | reg_mask(dst) | RM_FLAGS, 0, reg_mask(dst), 1, i386_PIPE_NONE},
                [&] { return _gen_cmov_gr_gr(ia, cond, dst, src); });
}

// The processor reads the memory operand even if the condition is false, so the address must be
// valid in both cases. This cannot replace a branch that guards a null reference.
int gen_cmovcc_mm(inst_attr *ia, int cond, int reg, uint32_t base, int index, int scale, int disp, int size,
                  uint32_t mem_class) {
    jit_assert(IS_CMOV_SUPPORTED);
    if (size == SZ_QWORD) size = SZ_DWORD;
    return emit(ia,
                {RM_FLAGS | reg_mask(reg) | ordered_to_esp(mem_class), address_regs(base, index, scale),
                 reg_mask(reg), 1, i386_PIPE_NONE, mem_class, access_place(ia, base, disp), uint32_t(size)},
                [&] { return _gen_cmov_gr_mem(ia, cond, reg, base, index, scale, disp, size); });
}

// ================ Memory operands

int gen_move_gr_memop(inst_attr *ia, int reg, const memop &m) {
    // Words of 4 bytes and the low half of 8-byte values need no extension. Bytes and 16-bit
    // values go on to the extending loads, chosen by is_signed, so reg ends up fully defined in
    // either case.
    if (m.size != SZ_BYTE && m.size != SZ_WORD) {
        jit_assert(m.size == SZ_DWORD || m.size == SZ_QWORD);
        return gen_move_gr_mm_cs(ia, reg, m.breg, m.ireg, m.scale, m.offset, m.size, m.mem_class);
    }
    return (m.is_signed ? gen_movsx_gr_mm : gen_movzx_gr_mm)(ia, reg, m.breg, m.ireg, m.scale, m.offset,
                                                             m.size, m.mem_class);
}

// Base and displacement of the second word.
static void second_word(const memop &m, uint32_t &base, int &disp) {
    // An absolute address is held in the base itself and is advanced there: base 0x8000 becomes
    // 0x8004 with disp unchanged. With a register as base the displacement moves instead, from 8
    // to 12 for example.
    const bool is_address = uint32_t(m.breg) > EDI;
    base = m.breg + (is_address ? 4 : 0);
    disp = m.offset + (is_address ? 0 : 4);
}

int gen_load_long_high(inst_attr *ia, int high, const memop &m) {
    jit_assert(m.size == SZ_QWORD);
    uint32_t base;
    int disp;
    second_word(m, base, disp);
    return gen_move_gr_mm_cs(ia, high, base, m.ireg, m.scale, disp, SZ_DWORD, m.mem_class);
}

// Loads the low word into treg1 and the high word into treg2. The order of the two loads is chosen
// so that the first does not destroy a register that the second needs for its address. Without a
// treg2, only the low word is loaded.
int gen_load_long(inst_attr *ia, int treg1, int treg2, const memop &m) {
    jit_assert(treg1 != 0);
    jit_assert(treg1 != treg2);
    if (treg2 == NO_REG) return gen_move_gr_memop(ia, treg1, m);
    // A narrower value is widened by copying it and shifting the sign through the copy: 0xFFFFFFFE
    // gives a high word of 0xFFFFFFFF, and 5 gives 0. This path changes the flags.
    if (m.size != SZ_QWORD) {
        int length = gen_move_gr_memop(ia, treg1, m);
        length += gen_move_gr_gr(ia, treg2, treg1);
        return length + gen_shift_gr_i4(ia, SHIFT_SAR, treg2, 31);
    }
    // The index register counts only with a nonzero scale; otherwise m.ireg is not part of the
    // address.
    const auto in_address = [&](int reg) { return m.breg == reg || (m.scale && m.ireg == reg); };
    if (!in_address(treg1)) {
        int length = gen_move_gr_memop(ia, treg1, m);
        return length + gen_load_long_high(ia, treg2, m);
    }
    if (!in_address(treg2)) {
        int length = gen_load_long_high(ia, treg2, m);
        return length + gen_move_gr_memop(ia, treg1, m);
    }
    // Both targets are address registers, so neither load may go first. For [EAX+EDX] into EAX and
    // EDX, lea puts the sum into EDX, EAX is loaded from [EDX], and the last load replaces EDX
    // from [EDX+4], when the address is no longer needed.
    int length = gen_lea_gr_mm(ia, treg2, m.breg, m.ireg, m.scale, m.offset);
    length += gen_move_gr_mm_cs(ia, treg1, treg2, 0, 0, 0, SZ_DWORD, m.mem_class);
    return length + gen_move_gr_mm_cs(ia, treg2, treg2, 0, 0, 4, SZ_DWORD, m.mem_class);
}

// ================ Arithmetic

int gen_alu_gr_gr(inst_attr *ia, int op, int dst, int src) {
    // Compares and tests leave dst alone, whereas the description below records it as written, so
    // they branch off first.
    if (op == gen_cmp) return gen_cmp_gr_gr(ia, dst, src);
    if (op == gen_test) return gen_test_gr_gr(ia, dst, src);
    // Subtracting a register from itself, or xoring it with itself, gives 0 whatever it held, so
    // nothing is listed as read and the scheduler need not wait for its last writer. An sbb does
    // not qualify, since its result still depends on the carry.
    const bool clears = (op == gen_xor || op == gen_sub || op == gen_subc) && dst == src;
    return emit(ia,
                {clears ? 0 : reg_mask(dst) | reg_mask(src) | carry(op), 0, reg_mask(dst) | RM_FLAGS, 1,
                 reads_carry(op) ? uint32_t{i386_PIPE_PU} : ANY_PIPE},
                [&] { return _gen_ARITHMETIC_gr_gr(ia, op, dst, src, SZ_DWORD); });
}

// Tells whether the operand would keep its value. adc and sbb with 0 are not in the list because
// they still add or subtract the carry.
static bool changes_nothing(int op, int32_t value) {
    return op == gen_and ? value == -1
                         : value == 0 && (op == gen_add || op == gen_sub || op == gen_or || op == gen_xor);
}

int gen_alu_gr_i4(inst_attr *ia, int op, int reg, int32_t value) {
    if (op == gen_cmp) return gen_cmp_gr_i4(ia, reg, value);
    if (op == gen_test) return gen_test_gr_i4(ia, reg, value);
    // Skipping the instruction also leaves the flags as they were. A caller that wants to branch
    // on the result has to set them by other means, such as gen_cmp_gr_i4.
    if (changes_nothing(op, value)) return 0;
    // Both forms leave 0 and the same zero, sign, carry and overflow flags, but xor carries no
    // immediate and does not depend on the old value.
    if (op == gen_and && value == 0) return gen_alu_gr_gr(ia, gen_xor, reg, reg);
    return emit(ia,
                {reg_mask(reg) | carry(op), 0, reg_mask(reg) | RM_FLAGS, 1,
                 reads_carry(op) ? uint32_t{i386_PIPE_PU} : ANY_PIPE},
                [&] { return _gen_ARITHMETIC_gr_i4(ia, op, reg, value, SZ_DWORD); });
}

int gen_addsub_gr_i4(inst_attr *ia, int op, int reg, int32_t val) {
    jit_assert((op == gen_add) || (op == gen_sub));
    // Zero is excluded by the assertion, as this function has no shortcut like that of
    // gen_alu_gr_i4 and would emit an addition without effect.
    jit_assert(val != 0);
    return emit(ia, {reg_mask(reg), 0, reg_mask(reg) | RM_FLAGS, latency(1, 0), ANY_PIPE},
                [&] { return _gen_ARITHMETIC_gr_i4(ia, op, reg, val, SZ_DWORD); });
}

int gen_alu_gr_xmm(inst_attr *ia, int op, int reg, uint32_t base, int index, int scale, int disp,
                   uint32_t mem_class) {
    if (op == gen_cmp) return gen_cmp_gr_xmm(ia, reg, base, index, scale, disp, mem_class);
    return emit(ia,
                {reg_mask(reg) | carry(op) | ordered_to_esp(mem_class), address_regs(base, index, scale),
                 reg_mask(reg) | RM_FLAGS, 2, reads_carry(op) ? i386_PIPE_PU : i386_PIPE_UV,
                 mem_class | MEM_ALU, access_place(ia, base, disp), SZ_DWORD},
                [&] { return _gen_ARITHMETIC_gr_xmm(ia, op, reg, base, index, scale, disp, SZ_DWORD); });
}

int gen_alu_xmm_gr(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int reg, int size,
                   uint32_t mem_class) {
    // Has to come before the assertion: a compare only reads memory, so its mem_class need not
    // have the write bit. The remaining operations read, change and store the operand, and their
    // result goes to no register.
    if (op == gen_cmp) return gen_cmp_xmm_gr(ia, base, index, scale, disp, reg, size, mem_class);
    jit_assert(mem_class & Mem_Write_OP);
    return emit(ia,
                {reg_mask(reg) | carry(op) | ordered_to_esp(mem_class), address_regs(base, index, scale),
                 RM_FLAGS, 3, reads_carry(op) ? i386_PIPE_PU : i386_PIPE_UV, mem_class | MEM_ALU,
                 access_place(ia, base, disp), uint32_t(size)},
                [&] { return _gen_ARITHMETIC_xmm_gr(ia, op, base, index, scale, disp, reg, size); });
}

int gen_alu_xmm_i4(inst_attr *ia, int op, uint32_t base, int index, int scale, int disp, int32_t value,
                   int size, uint32_t mem_class) {
    if (op == gen_cmp) return gen_cmp_xmm_i4(ia, base, index, scale, disp, value, size, mem_class);
    // An access that may fault is emitted even when the value stays the same. Adding 0 through a
    // null reference still has to raise the fault, so dropping it would lose the exception.
    if (changes_nothing(op, value) && !(mem_class & MEM_MAY_FAULT)) return 0;
    jit_assert(mem_class & Mem_Write_OP);
    return emit(ia,
                {carry(op) | ordered_to_esp(mem_class), address_regs(base, index, scale), RM_FLAGS, 3,
                 reads_carry(op) ? i386_PIPE_PU : i386_PIPE_UV, mem_class | MEM_ALU,
                 access_place(ia, base, disp), uint32_t(size)},
                [&] { return _gen_ARITHMETIC_xmm_i4(ia, op, base, index, scale, disp, value, size); });
}

int gen_neg(inst_attr *ia, int reg) {
    return emit(ia, {reg_mask(reg), 0, reg_mask(reg) | RM_FLAGS, 1, ANY_PIPE},
                [&] { return _gen_neg_gr(ia, reg); });
}

// The caller must have put the count into ECX. The processor uses its low 5 bits, so 33 shifts by
// 1.
int gen_shift_cl(inst_attr *ia, int op, int reg) {
    // a count of 0 keeps the flags
    return emit(
        ia,
        {reg_mask(reg) | RM_ECX | RM_FLAGS, 0, reg_mask(reg) | RM_FLAGS, latency(1, 4), i386_SIMPLE_DECODE},
        [&] { return _gen_SHIFT_gr_cl(ia, op, reg); });
}

int gen_shift_gr_i4(inst_attr *ia, int op, int reg, int count) {
    // With a count of 0 known here, nothing is emitted. The remaining counts do change the flags,
    // so these are not listed as read, in contrast to gen_shift_cl.
    if (count == 0) return 0;
    return emit(ia, {reg_mask(reg), 0, reg_mask(reg) | RM_FLAGS, 1, U_PIPE},
                [&] { return _gen_SHIFT_gr_i4(ia, op, reg, count); });
}

// Moves bits from src into the gap in dst and leaves src unchanged. The count is taken modulo 32,
// so a two-word shift by 32 or more needs extra steps from the caller.
int gen_shxd_cl(inst_attr *ia, int op, int dst, int src) {
    return emit(
        ia,
        {reg_mask(dst) | reg_mask(src) | RM_ECX | RM_FLAGS, 0, reg_mask(dst) | RM_FLAGS, 4, i386_PIPE_NONE},
        [&] { return _gen_SHIFTD_gr_gr_cl(ia, op, dst, src, ECX); });
}

int gen_shxd_i4(inst_attr *ia, int op, int dst, int src, int count) {
    return emit(ia, {reg_mask(dst) | reg_mask(src), 0, reg_mask(dst) | RM_FLAGS, 4, i386_PIPE_NONE},
                [&] { return _gen_SHIFTD_gr_gr_i4(ia, op, dst, src, count); });
}

// One factor must already be in EAX, and EDX is overwritten. For 0xFFFFFFFF times 2, mul leaves 1
// in EDX and imul leaves 0xFFFFFFFF, while EAX is 0xFFFFFFFE in both cases.
static Needs product_in_edx_eax(int reg) {
    return {reg_mask(reg) | RM_EAX, 0, RM_EAX | RM_EDX | RM_FLAGS, latency(4, 11), i386_SIMPLE_DECODE};
}
int gen_mul(inst_attr *ia, int reg) {
    return emit(ia, product_in_edx_eax(reg), [&] { return _gen_mul_gr(ia, reg); });
}
int gen_imul(inst_attr *ia, int reg) {
    return emit(ia, product_in_edx_eax(reg), [&] { return _gen_imul_gr(ia, reg); });
}

int gen_imul_gr_gr(inst_attr *ia, int dst, int src) {
    return emit(
        ia, {reg_mask(dst) | reg_mask(src), 0, reg_mask(dst) | RM_FLAGS, latency(4, 11), i386_SIMPLE_DECODE},
        [&] { return _gen_imul_gr_gr(ia, dst, src); });
}

int gen_imul_gr_xmm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp,
                    uint32_t mem_class) {
    return emit(ia,
                {reg_mask(reg) | ordered_to_esp(mem_class), address_regs(base, index, scale),
                 reg_mask(reg) | RM_FLAGS, latency(5, 11), i386_PIPE_NONE, mem_class | MEM_ALU,
                 access_place(ia, base, disp), SZ_DWORD},
                [&] { return _gen_imul_gr_xmm(ia, reg, base, index, scale, disp); });
}

// dst is not read, so src can survive in its own register, unlike the two-operand form, which
// multiplies dst in place.
int gen_imul_gr_gr_i4(inst_attr *ia, int dst, int src, int32_t value) {
    return emit(ia, {reg_mask(src), 0, reg_mask(dst) | RM_FLAGS, latency(4, 11), i386_PIPE_NONE},
                [&] { return _gen_imul_gr_gr_i4(ia, dst, src, value); });
}

int gen_cdq(inst_attr *ia) {
    // This path overwrites the flags, which cdq itself does not, so a caller must not count on
    // them. With -5 in EAX, both paths leave -1 in EDX.
    if (processor_type != PENTIUM_PRO) {  // two instructions that pair
        int length = gen_move_gr_gr(ia, EDX, EAX);
        return length + gen_shift_gr_i4(ia, SHIFT_SAR, EDX, 31);
    }
    return emit(ia, {RM_EAX, 0, RM_EDX, 2, i386_SIMPLE_DECODE}, [&] { return _gen_cdq(ia); });
}

int gen_idiv(inst_attr *ia, int reg) {
    // Comes before emit because describe copies access_line into the record. The fault here is a
    // division: a zero divisor, or 0x80000000 divided by -1, traps on x86, so callers must handle
    // the latter beforehand. EDX must hold the upper half of the dividend, as gen_cdq leaves it.
    // Reading RM_ESP keeps the division in order with pushes and pops.
    leave_line_of_access(ia);
    return emit(ia,
                {reg_mask(reg) | RM_EAX | RM_EDX | RM_ESP, 0, RM_EAX | RM_EDX | RM_FLAGS, latency(17, 41),
                 i386_PIPE_NONE, MEM_MAY_FAULT | MEM_NONE},
                [&] { return _gen_idiv_gr(ia, reg); });
}

// ================ Compares

int gen_cmp_gr_gr(inst_attr *ia, int a, int b) {
    return emit(ia, {reg_mask(a) | reg_mask(b), 0, RM_FLAGS, latency(1, 0), ANY_PIPE},
                [&] { return _gen_cmp_gr_gr(ia, a, b); });
}

// With 0, too: after a `test`, emulators are slow to find out whether the value was greater or less.
int gen_cmp_gr_i4(inst_attr *ia, int reg, int32_t value) {
    return emit(ia, {reg_mask(reg), 0, RM_FLAGS, latency(1, 0), ANY_PIPE},
                [&] { return _gen_cmp_gr_i4(ia, reg, value); });
}

int gen_test_gr_gr(inst_attr *ia, int a, int b) {
    return emit(ia, {reg_mask(a) | reg_mask(b), 0, RM_FLAGS, 0, ANY_PIPE},
                [&] { return _gen_test_gr_gr(ia, a, b); });
}

int gen_test_gr_i4(inst_attr *ia, int reg, int32_t value) {
    // Only EAX has the short form of a test with an immediate that can pair on the Pentium.
    return emit(ia, {reg_mask(reg), 0, RM_FLAGS, 0, reg == EAX ? ANY_PIPE : uint32_t{i386_SIMPLE_DECODE}},
                [&] { return _gen_test_gr_i4(ia, reg, value); });
}

int gen_cmp_gr_xmm(inst_attr *ia, int reg, uint32_t base, int index, int scale, int disp,
                   uint32_t mem_class) {
    return emit(ia,
                {reg_mask(reg) | ordered_to_esp(mem_class), address_regs(base, index, scale), RM_FLAGS, 1,
                 i386_PIPE_UV, mem_class | MEM_ALU, access_place(ia, base, disp), SZ_DWORD},
                [&] { return _gen_ARITHMETIC_gr_xmm(ia, gen_cmp, reg, base, index, scale, disp, SZ_DWORD); });
}

// Memory is the left operand, so "less" afterwards means that memory is less than reg. After
// gen_cmp_gr_xmm it means the opposite, and swapping the two requires swapping the condition.
int gen_cmp_xmm_gr(inst_attr *ia, uint32_t base, int index, int scale, int disp, int reg, int size,
                   uint32_t mem_class) {
    return emit(ia,
                {reg_mask(reg) | ordered_to_esp(mem_class), address_regs(base, index, scale), RM_FLAGS, 2,
                 i386_PIPE_UV, mem_class | MEM_ALU, access_place(ia, base, disp), uint32_t(size)},
                [&] { return _gen_cmp_xmm_gr(ia, base, index, scale, disp, reg, size); });
}

int gen_cmp_xmm_i4(inst_attr *ia, uint32_t base, int index, int scale, int disp, int32_t value, int size,
                   uint32_t mem_class) {
    // With ESP as base the single form takes 11 bytes: opcode, ModRM, SIB, 4 for disp and 4 for
    // the value. Split, it is a 5-byte move and a 7-byte compare.
    if (!IS_IMM8(disp) && size == SZ_DWORD && !scale && (base == ESP || base > EDI)) {
        if (int reg = free_register(ia, address_regs(base, 0, 0))) {  // two short instructions for a long one
            // The move may turn into an xor for value 0. Its effect on the flags does no harm,
            // since the compare sets them anew.
            int length = gen_move_gr_i4(ia, reg, value);
            return length + gen_cmp_xmm_gr(ia, base, index, scale, disp, reg, size, mem_class);
        }
    }
    return emit(ia,
                {ordered_to_esp(mem_class), address_regs(base, index, scale), RM_FLAGS, 2, i386_PIPE_UV,
                 mem_class | MEM_ALU, access_place(ia, base, disp), uint32_t(size)},
                [&] { return _gen_cmp_xmm_i4(ia, base, index, scale, disp, value, size); });
}

// Compare, a jump over one move, the move.
template <typename Move>
static int conditional_move_by_jump(inst_attr *ia, int a, int b, int cond, Move move) {
    // Raw encoders are used because this runs inside the lambda of one emit: compare, jump and
    // move form a single unit that the scheduler cannot pull apart. Without b, a is compared with
    // 0. When cond holds, the move is skipped and dst keeps its value.
    int length = b == NO_REG ? _gen_test_gr_gr(ia, a, a) : _gen_cmp_gr_gr(ia, a, b);
    length += _gen_jcc(ia, cond, TARGET_PATCHED_LATER, 1);
    // The one-byte displacement is the last byte of the jump, so its address must be taken before
    // the move is emitted.
    uint8_t *displacement = ia->CP - 1;
    const int skipped = move();
    // The displacement counts from the end of the jump and so equals the length of the move: 5 for
    // a mov with a 32-bit immediate. In pass 1 only the length matters.
    if (ia->pass != 1) *displacement = skipped;
    return length + skipped;
}

int gen_set_reg_cond(inst_attr *ia, int a, int b, int cond, int dst, int32_t value) {
    return emit(
        ia, {reg_mask(dst) | reg_mask(a) | reg_mask(b), 0, reg_mask(dst) | RM_FLAGS, 1, i386_PIPE_NONE}, [&] {
            // An xor for value 0 is fine at this point, as the jump has already used the flags.
            return conditional_move_by_jump(ia, a, b, cond, [&] {
                return value ? _gen_move_gr_i4(ia, dst, value)
                             : _gen_ARITHMETIC_gr_gr(ia, gen_xor, dst, dst, SZ_DWORD);
            });
        });
}

int gen_move_reg_cond(inst_attr *ia, int a, int b, int cond, int dst, int src) {
    return emit(ia,
                {reg_mask(dst) | reg_mask(src) | reg_mask(a) | reg_mask(b), 0, reg_mask(dst) | RM_FLAGS, 1,
                 i386_PIPE_NONE},
                [&] {
                    return conditional_move_by_jump(ia, a, b, cond,
                                                    [&] { return _gen_move_gr_gr(ia, dst, src); });
                });
}

// ================ Stack

static Needs push_needs(inst_attr *ia, uint32_t reads) {
    // A push lowers ESP before storing, so at a current offset of -8 the word lands at -12. A pop
    // reads at the current offset itself.
    return {reads, RM_ESP, RM_ESP, 1, i386_PIPE_UV, STACK_STORE, current_sp_offset_ia_md(ia) - 4, SZ_DWORD};
}
int gen_push_gr(inst_attr *ia, int reg) {
    return emit(ia, push_needs(ia, reg_mask(reg)), [&] { return _gen_push_gr(ia, reg); });
}
int gen_push_i4(inst_attr *ia, int32_t value) {
    return emit(ia, push_needs(ia, 0), [&] { return _gen_push_i4(ia, value); });
}
int gen_pop_gr(inst_attr *ia, int reg) {
    return emit(ia,
                {0, RM_ESP, reg_mask(reg) | RM_ESP, 1, i386_PIPE_UV, STACK_LOAD, current_sp_offset_ia_md(ia),
                 SZ_DWORD},
                [&] { return _gen_pop_gr(ia, reg); });
}
int gen_push_mem(inst_attr *ia, uint32_t base, int disp) {
    // The object is named so that it lives until the encoder has returned; an unnamed temporary
    // would be gone before the call.
    UnscheduledCode here(ia);
    return _gen_push_mem(ia, base, disp);
}

// ================ Jumps and calls

int gen_jcc_cs(inst_attr *ia, int cond, int size, int throw_index, uint32_t read_regs) {
    const int displacement = size == 1 ? 1 : 4;
    const bool scheduled = is_CS_scope(ia);
    // A scheduled jump has no final position yet, so the record carries what is needed to patch it
    // later. Outside scheduling, the position is noted directly after emission.
    if (scheduled) {
        ia->cs_ctrl->input->patch_pos = displacement;
        ia->cs_ctrl->input->throw_index = throw_index;
    }
    // Reading RM_ESP and the fault class keep the jump in order with stack changes and other
    // faulting instructions. Through read_regs the caller names registers whose values must be
    // ready when the jump is taken.
    const int length = emit(
        ia,
        {RM_FLAGS | RM_ESP | read_regs, 0, 0, 1, i386_PIPE_PV | i386_SIMPLE_DECODE, MEM_MAY_FAULT | MEM_NONE},
        [&] { return _gen_jcc(ia, cond, TARGET_PATCHED_LATER, size); });
    // Pass 1 notes a byte count, later passes the address of the displacement field: CP - 4 for
    // the long form, CP - 1 for the short one. A negative throw_index means there is no entry to
    // fill.
    if (!scheduled && throw_index >= 0)
        ia->md.throws[throw_index].patch = ia->pass == 1 ? ia->byte_count : uintptr_t(ia->CP) - displacement;
    return length;
}

int gen_jcc_near(inst_attr *ia, int cond, uint32_t target) {
    UnscheduledCode here(ia);
    return _gen_jcc(ia, cond, target, 2);
}
int gen_jcc_short(inst_attr *ia, int cond, uint32_t target) {
    UnscheduledCode here(ia);
    return _gen_jcc(ia, cond, target, 1);
}
int gen_jmp_gr(inst_attr *ia, int reg) {
    UnscheduledCode here(ia);
    return _gen_jmp_gr(ia, reg);
}
int gen_call_mm(inst_attr *ia, int reg, int disp) {
    UnscheduledCode here(ia);
    return _gen_call_mreg(ia, reg, disp);
}
int gen_call_rel32(inst_attr *ia, uint32_t target) {
    UnscheduledCode here(ia);
    return _gen_call(ia, target);
}
int gen_call_runtime(inst_attr *ia, int slot) {
    UnscheduledCode here(ia);
    return _gen_call_runtime(ia, slot);
}
int gen_test_mm_i4(inst_attr *ia, uint32_t base, int disp, int32_t value) {
    UnscheduledCode here(ia);
    return _gen_test_mm_i4(ia, base, disp, value);
}
int gen_move_fs0_eax(inst_attr *ia) {
    UnscheduledCode here(ia);
    return _gen_move_fs0_eax(ia);
}

ForwardJump gen_jcc_forward(inst_attr *ia, int cond, bool is_near) {
    // The returned pointer refers to a place in the code buffer, which holds only if the
    // instruction is not moved afterwards.
    jit_assert(!is_CS_scope(ia));
    _gen_jcc(ia, cond, TARGET_PATCHED_LATER, is_near ? 2 : 1);
    return {ia->pass == 1 ? nullptr : ia->CP - (is_near ? 4 : 1), is_near};
}

void gen_land_here(inst_attr *ia, ForwardJump jump) {
    jit_assert(!is_CS_scope(ia));
    // Null is the mark of pass 1, where there is nothing to patch.
    if (!jump.displacement) return;
    // Counted from the end of the displacement field: a short field at 100 and CP at 121 give 20.
    const int32_t distance = ia->CP - (jump.displacement + (jump.is_near ? 4 : 1));
    if (jump.is_near) {
        std::memcpy(jump.displacement, &distance, 4);
    } else {
        // A short jump reaches at most 127 bytes forward. Code that may grow beyond this needs
        // is_near at the jump.
        jit_assert(IS_IMM8(distance));
        *jump.displacement = distance;
    }
}
