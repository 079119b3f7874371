#include "sequences/sources.h"

#include <bit>
#include <span>

#include "x86/moves.h"

// ================ Registers

// Whoever asks for one of the volatile registers is about to take the others too: what it displaces goes
// elsewhere.
static uint32_t no_refuge(uint32_t regs) { return std::has_single_bit(regs) ? ESCAPE_REGS : 0; }

// A round of the loop does the same with the local several times: one way there and back costs less than a
// copy for each.
static bool is_wanted_often(const inst_attr *ia, const op_desc &local) {
    constexpr int OFTEN = 3;
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    const cattr *c = bb->code[ia->codeattr_idx];
    const loopattribute *level = ia->minfo->loop_table[bb->loop_id]->inner[bb->nest_level];
    int n = 0;
    for (const bbattribute *in_loop : std::span(level->bb_table, level->n_bb))
        for (cattr *other : operations(in_loop)) {
            if (Get_OPC(other) != Get_OPC(c) || Get_SUBOP(other) != Get_SUBOP(c)) continue;
            for_each_source(other, [&](const dunit *source) { n += words_of(source).has(local.value); });
            if (n >= OFTEN) return true;
        }
    return false;
}

// Where the next round of the loop wants it: it would have to come back.
static bool stays_at_home(const inst_attr *ia, const op_desc &op, uint32_t regs) {
    const int home = is_op_local(op) ? query_init_int_oprnd(ia, op) : NO_REG_IDX;
    return home >= 0 && home == query_int_oprnd(ia, op) && !(regs & ireg_mask(home)) &&
           !is_lastuse_oprnd(op) && !is_wanted_often(ia, op);
}

int read_operand(inst_attr *ia, const op_desc &op, uint32_t regs) {
    if (regs == ANY_REG) return ireg_to_reg(_get_rd_int_oprnd(ia, op));
    if (stays_at_home(ia, op, regs)) return copy_operand(ia, op, VACANT_OP, regs);
    return ireg_to_reg(_set_rd_int_oprnd(ia, op, regs, no_refuge(regs)));
}

int read_source(inst_attr *ia, const op_desc &op, cattr **slot, uint32_t regs) {
    if (!memop_is_used(ia, op, slot)) return read_operand(ia, op, regs);
    memop m;
    memop_from_operand(ia, &m, op, slot);
    return memop_to_registers(ia, &m, regs);
}

int change_source(inst_attr *ia, const op_desc &op, const op_desc &result, cattr **slot, uint32_t regs) {
    return memop_is_used(ia, op, slot) ? read_source(ia, op, slot, regs)
                                       : change_operand(ia, op, result, regs);
}

// The register that the result has now, to be overwritten; NO_REG when it has none in the set, or a held one.
static int take_over_register(inst_attr *ia, const op_desc &result, uint32_t regs) {
    const int home = is_op_local(result) ? query_int_oprnd(ia, result) : NO_REG_IDX;
    const bool fits = home >= 0 && (regs & ireg_mask(home)) && !is_ireg_hot(ia, home);
    return fits ? ireg_to_reg(_get_rd_int_oprnd(ia, result, true)) : int{NO_REG};
}

int copy_operand(inst_attr *ia, const op_desc &operand, const op_desc &result, uint32_t regs) {
    // The last use may be marked here although another source, read later, is the same local.
    op_desc op = operand;
    op.origin = nullptr;
    const int reg = is_same_op(op, result) ? int{NO_REG} : take_over_register(ia, result, regs);
    if (!reg) return ireg_to_reg(set_wt_int_oprnd(ia, op, regs, no_refuge(regs)));
    if (is_op_immediate(op)) {
        gen_move_gr_i4(ia, reg, get_int_immval(op));
    } else {
        const uint32_t held = ia->curr_int_reg_status.hot;
        const int source = read_operand(ia, op);
        gen_move_gr_gr(ia, reg, source);
        release_taken(ia, source, held);  // `k = l << l`: still the count
    }
    return reg;
}

int change_operand(inst_attr *ia, const op_desc &op, const op_desc &result, uint32_t regs) {
    const bool may_change = is_same_op(op, result) || is_lastuse_oprnd(op);
    return may_change ? read_operand(ia, op, regs) : copy_operand(ia, op, result, regs);
}

int new_register(inst_attr *ia, uint32_t regs) {
    return ireg_to_reg(_alloc_int_reg(ia, regs, no_refuge(regs)));
}

int result_register(inst_attr *ia, const op_desc &result, uint32_t regs) {
    const int reg = take_over_register(ia, result, regs);
    return reg ? reg : new_register(ia, regs);
}

int load_constant(inst_attr *ia, int32_t value, uint32_t regs) {
    const int reg = new_register(ia, regs);
    gen_move_gr_i4(ia, reg, value);
    return reg;
}

void release(inst_attr *ia, int reg) {
    if (is_ireg_hot(ia, reg_to_ireg(reg))) _free_int_reg(ia, reg_to_ireg(reg));
}
void release_taken(inst_attr *ia, int reg, uint32_t held) {
    if (!(held & reg_mask(reg))) release(ia, reg);
}
void discard(inst_attr *ia, int reg) { _free_int_reg(ia, reg_to_ireg(reg), reg_mask(reg), false); }

void bind_result(inst_attr *ia, const op_desc &result, int reg) {
    if (is_op_vacant(result))
        discard(ia, reg);
    else
        _assoc_int_oprnd(ia, result, reg_to_ireg(reg));
}

void end_last_use(inst_attr *ia, const op_desc &source, const op_desc &result) {
    if (!is_same_op(source, result)) invalidate_lastuse_oprnd(ia, source);
}

// ================ Sources

Source take_in_register(inst_attr *ia, const op_desc &op, cattr **slot) {
    const uint32_t held = ia->curr_int_reg_status.hot;
    const int reg = read_source(ia, op, slot);
    return {Source::REGISTER, held, reg, {}};
}

Source take_source(inst_attr *ia, const op_desc &op, cattr **slot) {
    if (is_op_immediate(op)) return {Source::CONSTANT, 0, get_int_immval(op), {}};
    constexpr int SOON = 8;
    const bool lies_in_frame = is_op_local(op) && !is_cached_int_oprnd(ia, op) &&
                               (is_lastuse_oprnd(op) || !is_read_by(ia, op.value, 1, SOON));
    if (!lies_in_frame && !memop_is_used(ia, op, slot)) return take_in_register(ia, op, slot);
    Source source = {Source::MEMORY, 0, 0, {}};
    memop_from_operand(ia, &source.memory, op, slot);
    if (source.memory.size < SZ_DWORD) move_to_register(ia, &source);
    return source;
}

void move_to_register(inst_attr *ia, Source *source) {
    if (source->form == Source::REGISTER) return;
    if (source->form == Source::CONSTANT)
        *source = {Source::REGISTER, 0, load_constant(ia, source->value), {}};
    else
        *source = {Source::REGISTER, 0, memop_to_registers(ia, &source->memory, ANY_REG), {}};
}

void release_source(inst_attr *ia, Source *source, int keep) {
    if (source->form == Source::MEMORY) memop_release(ia, &source->memory, reg_mask(keep));
    if (source->form == Source::REGISTER && source->value != keep)
        release_taken(ia, source->value, source->held);
}

void emit_alu(inst_attr *ia, int alu_op, int reg, Source *source) {
    switch (source->form) {
        case Source::CONSTANT:
            gen_alu_gr_i4(ia, alu_op, reg, source->value);
            break;
        case Source::REGISTER:
            gen_alu_gr_gr(ia, alu_op, reg, source->value);
            break;
        case Source::MEMORY: {
            memop &m = source->memory;
            memop_local_offset(ia, &m);
            gen_alu_gr_xmm(ia, alu_op, reg, m.breg, m.ireg, m.scale, m.offset, m.mem_class);
        }
    }
}
