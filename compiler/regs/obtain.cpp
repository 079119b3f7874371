// The calls by which code sequences get and release registers.

#include "regs/reg_state.h"
#include "x86/moves.h"

// ================ Work registers

int _alloc_int_reg(inst_attr *ia, uint32_t reg_bit, uint32_t non_escape_regs) {
    print_codefile_ia(ia, "REG: _alloc_int_reg, reg_bit=0x%x, non_escape_regs=0x%x\n", reg_bit,
                      non_escape_regs);
    const int reg = _alloc_free_ireg(ia, reg_bit, non_escape_regs, nullptr, false);
    make_work_ireg(ia, reg);
    return reg;
}

void _free_int_reg(inst_attr *ia, int reg, uint32_t invalid_regs, bool spill) {
    print_codefile_ia(ia, "REG: _free_int_reg, ireg[%2d], invalidate=%d, invalid_regs=%x, spill=%d\n", reg,
                      invalid_regs != 0, invalid_regs, spill);
    reg_status &s = ia->curr_int_reg_status;
    const op_desc op = ireg_op(ia, reg);
    jit_assert(is_set(s.in_use, reg) && is_ireg_hot(ia, reg) && is_op_int_kind(op));
    if (is_op_ST(op)) {
        jit_assert(is_set(s.dirty, reg));
        pop_int_entry(ia);
        return vacate_ireg(ia, reg);
    }
    if (is_op_register(op)) return vacate_ireg(ia, reg);
    set_masks(s.hot, reg, false);
    if (!is_set(invalid_regs, reg)) return;
    if (is_op_local(op) && spill) _spillout_ireg(ia, reg, false);
    if (ia->lost && is_op_local(op) && is_set(s.dirty, reg)) ia->lost[op.value] = 1;
    vacate_ireg(ia, reg);
}

// ================ Operands for reading

static int hold(inst_attr *ia, int reg, const char *caller) {
    set_masks(ia->curr_int_reg_status.in_use, reg, true);
    set_masks(ia->curr_int_reg_status.hot, reg, true);
    print_codefile_ia(ia, "REG: %s, returns ireg[%2d]\n", caller, reg);
    return reg;
}

// The operand has been loaded into `reg`, or is going to be defined there.
static void bind_operand(inst_attr *ia, int reg, const op_desc &op) {
    _invalidate_iregs(ia, reg, op);
    ireg_op(ia, reg) = op;
    set_status(ia->curr_int_reg_status, reg,
               PS_HELD | (is_op_ST(op)          ? PS_DIRTY
                          : is_op_immediate(op) ? PS_R
                                                : 0));
}

uint32_t wished_registers(const op_desc &op) {
    const dunit *origin = op.origin;
    if (!is_op_local(op) || !origin || !(tag_dunit(origin) & TAG_MASK_VALID) || !origin->reg_mask)
        return ANY_REG;
    return origin->reg_mask & ANY_REG;
}

int _get_rd_int_oprnd(inst_attr *ia, const op_desc &op, bool is_dest) {
    print_codefile_ia(ia, "REG: _get_rd_int_oprnd, op=[%c%c %2d], pref_regs=%x, is_dest=%d\n", OP_LETTERS(op),
                      wished_registers(op), is_dest);
    jit_assert(is_op_int_kind(op));
    int reg = _query_int_oprnd(ia, op, false);
    if (reg < 0) {
        reg = _search_free_ireg(ia, wished_registers(op), &op);
        if (reg < 0) reg = _alloc_free_ireg(ia, ANY_REG, 0, &op, true);
        if (!is_dest) _load_int_oprnd(ia, reg, op);
        bind_operand(ia, reg, op);
    }
    if (is_op_ST(op)) push_int_entry(ia, op);
    return hold(ia, reg, "_get_rd_int_oprnd");
}

static void copy_value(inst_attr *ia, int to, int from, bool is_dest) {
    if (!is_dest && has_value(ia->curr_int_reg_status, from)) gen_move_ireg_ireg(ia, to, from);
}

// Brings the operand that `from` holds into a register of the set, with its binding.
static int move_into_set(inst_attr *ia, const op_desc &op, int from, uint32_t reg_bit,
                         uint32_t non_escape_regs, bool is_dest) {
    const bool from_is_held = is_ireg_hot(ia, from);  // then it keeps its copy
    int to = _search_free_ireg(ia, reg_bit, &op);
    if (to < 0) {
        to = _spillout_candidate_ireg(ia, reg_bit);
        const int refuge =
            _search_free_ireg(ia, ANY_REG & ~(ireg_mask(from) | non_escape_regs), &ireg_op(ia, to));
        if (refuge >= 0) {
            copy_value(ia, refuge, to, false);
            _move_ireg_assoc(ia, refuge, to);
        } else if (!from_is_held && !(non_escape_regs & ireg_mask(from))) {
            return _swap_assoc_value_iregs(ia, from, reg_bit);
        } else {
            _spillout_ireg(ia, to, false);
        }
    }
    copy_value(ia, to, from, is_dest);
    if (!from_is_held) {
        _move_ireg_assoc(ia, to, from);
        vacate_ireg(ia, from);
        return to;
    }
    // Both hold it; a changed local has one register that answers for it.
    const bool dirty = is_set(ia->curr_int_reg_status.dirty, from);
    ireg_op(ia, to) = op;
    set_status(ia->curr_int_reg_status, to, PS_HELD | (is_op_immediate(op) ? PS_R : 0));
    if (!is_op_immediate(op)) {
        ireg_op(ia, from) = {OP_KIND_REGISTER, OP_TYPE_INT, 0, from, nullptr};
        set_status(ia->curr_int_reg_status, from, PS_HELD);
        set_masks(ia->curr_int_reg_status.dirty, to, dirty);
    }
    return to;
}

int _set_rd_int_oprnd(inst_attr *ia, const op_desc &op, uint32_t reg_bit, uint32_t non_escape_regs,
                      bool is_dest) {
    print_codefile_ia(
        ia, "REG: _set_rd_int_oprnd, op=[%c%c %2d], reg_bit=0x%x, non_escape_regs=0x%x, is_dest=%d\n",
        OP_LETTERS(op), reg_bit, non_escape_regs, is_dest);
    jit_assert(reg_bit != 0 && is_op_int_kind(op));
    int reg = _query_int_oprnd(ia, op, false);
    if (reg < 0) {
        reg = _alloc_free_ireg(ia, reg_bit, non_escape_regs, &op, is_op_ST(op));
        if (!is_dest) _load_int_oprnd(ia, reg, op);
        bind_operand(ia, reg, op);
    } else if (!is_set(reg_bit, reg)) {
        reg = move_into_set(ia, op, reg, reg_bit, non_escape_regs, is_dest);
    }
    if (is_op_ST(op)) push_int_entry(ia, op);
    return hold(ia, reg, "_set_rd_int_oprnd");
}

// ================ Operands to be overwritten

// Whether this operand is the last to read its local, in this operation and behind it.
static bool dies_here(const inst_attr *ia, const op_desc &op) {
    if (!is_op_local(op) || !op.origin || !Get_lastuse_tag(tag_dunit(op.origin)) || ia->current_bb == 0)
        return false;
    cattr *c = ia->BB_tbl[ia->current_bb]->code[ia->codeattr_idx];
    bool read_again = false;
    for_each_source(
        c, [&](const dunit *source) { read_again |= source != op.origin && words_of(source).has(op.value); });
    return !read_again;
}

static int work_copy(inst_attr *ia, const op_desc &op, uint32_t reg_bit, uint32_t non_escape_regs,
                     bool is_dest) {
    int reg = _query_int_oprnd(ia, op, false);
    if (is_op_ST(op)) {  // the entry itself is consumed
        if (reg < 0 || !is_set(reg_bit, reg))
            return _set_rd_int_oprnd(ia, op, reg_bit, non_escape_regs, is_dest);
        push_int_entry(ia, op);
        return reg;
    }
    if (reg < 0) {
        reg = _alloc_free_ireg(ia, reg_bit, non_escape_regs, &op, false);
        if (!is_dest) _load_int_oprnd(ia, reg, op);
        make_work_ireg(ia, reg);
        return reg;
    }

    const bool may_take = is_set(reg_bit, reg) && !is_ireg_hot(ia, reg);
    const uint32_t others = reg_bit & ~ireg_mask(reg);
    if (may_take && (dies_here(ia, op) || num_of_free_int_regs(ia, others) == 0)) {
        if (!dies_here(ia, op)) _spillout_ireg(ia, reg, false);
        make_work_ireg(ia, reg);
        return reg;
    }
    // The cache must survive the search for a register.
    const bool was_hot = is_ireg_hot(ia, reg);
    set_masks(ia->curr_int_reg_status.hot, reg, true);
    const int copy = _alloc_free_ireg(ia, others, non_escape_regs, &op, false);
    set_masks(ia->curr_int_reg_status.hot, reg, was_hot);
    copy_value(ia, copy, reg, is_dest);
    make_work_ireg(ia, copy);
    return copy;
}

int set_wt_int_oprnd(inst_attr *ia, const op_desc &op, uint32_t reg_bit, uint32_t non_escape_regs,
                     bool is_dest) {
    print_codefile_ia(ia,
                      "REG: set_wt_int_oprnd, op=[%c%c %2d], reg_bit=0x%x, non_escape_regs=0x%x, is_dest=%d, "
                      "as_work=%d\n",
                      OP_LETTERS(op), reg_bit, non_escape_regs, is_dest, 1);
    jit_assert(reg_bit != 0 && is_op_int_kind(op));
    return hold(ia, work_copy(ia, op, reg_bit & ANY_REG, non_escape_regs, is_dest), "set_wt_int_oprnd");
}

int get_wt_int_oprnd(inst_attr *ia, const op_desc &op, bool is_dest) {
    print_codefile_ia(ia, "REG: get_wt_int_oprnd, op=[%c%c %2d], is_dest=%d, as_work=%d\n", OP_LETTERS(op),
                      is_dest, 1);
    jit_assert(is_op_int_kind(op));
    return hold(ia, work_copy(ia, op, ANY_REG, 0, is_dest), "get_wt_int_oprnd");
}
