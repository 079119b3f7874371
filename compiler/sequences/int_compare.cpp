// Compares of ints and references, and the selects that they decide.

#include <initializer_list>
#include <utility>

#include "ir/processor.h"
#include "trace/trace.h"
#include "x86/moves.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"

static void compare_with_memory(inst_attr *ia, Source *a, const Source &b) {
    memop &m = a->memory;
    memop_local_offset(ia, &m);
    if (b.form == Source::CONSTANT)
        gen_cmp_xmm_i4(ia, m.breg, m.ireg, m.scale, m.offset, b.value, SZ_DWORD, m.mem_class);
    else
        gen_cmp_xmm_gr(ia, m.breg, m.ireg, m.scale, m.offset, b.value, SZ_DWORD, m.mem_class);
}

void gen_cmp_II(inst_attr *ia, const op_desc &op1, const op_desc &op2, cattr **slot, bool release) {
    const bool both_folded = memop_is_used(ia, op1, slot) && memop_is_used(ia, op2, slot);
    Source a = both_folded ? take_in_register(ia, op1, slot) : take_source(ia, op1, slot);
    Source b = take_source(ia, op2, slot);
    if (a.form == Source::CONSTANT || (a.form == Source::MEMORY && b.form == Source::MEMORY))
        move_to_register(ia, &a);
    if (a.form == Source::MEMORY)
        compare_with_memory(ia, &a, b);
    else
        emit_alu(ia, gen_cmp, a.value, &b);
    release_source(ia, &a);
    release_source(ia, &b);
    if (!release) return;
    invalidate_lastuse_oprnd(ia, op1);
    invalidate_lastuse_oprnd(ia, op2);
}

void gen_test_II(inst_attr *ia, const op_desc &op1, const op_desc &op2) {
    const bool exchanged = is_op_immediate(op1);
    const op_desc &value = exchanged ? op2 : op1, &mask = exchanged ? op1 : op2;
    const int reg = read_operand(ia, value);
    if (is_op_immediate(mask)) {
        gen_test_gr_i4(ia, reg, get_int_immval(mask));
    } else {
        const int other = read_operand(ia, mask);
        gen_test_gr_gr(ia, reg, other);
        release(ia, other);
    }
    release(ia, reg);
    invalidate_lastuse_oprnd(ia, op1);
    invalidate_lastuse_oprnd(ia, op2);
}

// ================ Selects: dst = cmp1 cond cmp2 ? value1 : value2

// Of two constants, without a jump: the condition as 0 or -1 masks their difference.
static int select_constant(inst_attr *ia, int cond, const op_desc &cmp1, const op_desc &cmp2, int32_t value1,
                           int32_t value2, cattr **slot) {
    const int reg = load_constant(ia, 0, BYTE_REGS);
    gen_cmp_II(ia, cmp1, cmp2, slot, false);
    if (value1 == 1 && value2 == 0) {
        gen_setcc(ia, reg, cond, SZ_BYTE);
        return reg;
    }
    gen_setcc(ia, reg, negate_jmp_cond(cond), SZ_BYTE);
    if (value1 == 0 && value2 == 1) return reg;
    gen_alu_gr_i4(ia, gen_add, reg, -1);
    gen_alu_gr_i4(ia, gen_and, reg, value1 - value2);
    gen_alu_gr_i4(ia, gen_add, reg, value2);
    return reg;
}

static void move_if(inst_attr *ia, int cond, int reg, int source) {
    if (IS_CMOV_SUPPORTED) {
        gen_cmovcc(ia, cond, reg, source);
        return;
    }
    UnscheduledCode here(ia);
    ForwardJump over = gen_jcc_forward(ia, negate_jmp_cond(cond));
    gen_move_gr_gr(ia, reg, source);
    gen_land_here(ia, over);
}

void gen_cmove_II(inst_attr *ia, const op_desc &dst, const op_desc &cmp1, const op_desc &cmp2,
                  const op_desc &value1, const op_desc &value2, cattr **slot) {
    const auto keeps_old = [&](const op_desc &value) {
        return is_op_vacant(value) || is_same_op(value, dst);
    };
    int cond = Get_COMPARE(*slot), reg;
    const op_desc *moved = &value1, *other = &value2;
    if (is_op_immediate(value1) && is_op_immediate(value2)) {
        reg = select_constant(ia, cond, cmp1, cmp2, get_int_immval(value1), get_int_immval(value2), slot);
    } else {
        if (keeps_old(*moved)) {
            std::swap(moved, other);
            cond = negate_jmp_cond(cond);
        }
        // The register is changed behind the compare, so it may be the home of one of the compared values.
        reg = keeps_old(*other) ? read_operand(ia, dst) : copy_operand(ia, *other, VACANT_OP);
        Source source = take_source(ia, *moved, slot);
        move_to_register(ia, &source);
        gen_cmp_II(ia, cmp1, cmp2, slot, false);
        move_if(ia, cond, reg, source.value);
        release_source(ia, &source, reg);
    }
    bind_result(ia, dst, reg);
    for (const op_desc *op : {&cmp1, &cmp2, &value1, &value2}) end_last_use(ia, *op, dst);
}
