// Free integer registers; and when there is none, which value has to make room, and where it goes.

#include <algorithm>

#include "regs/reg_state.h"
#include "x86/moves.h"

// ================ Records from one register to another

void _move_ireg_assoc(inst_attr *ia, int dst, int src) {
    ireg_op(ia, dst) = ireg_op(ia, src);
    if (is_op_register(ireg_op(ia, dst))) ireg_op(ia, dst).value = dst;
    set_status(ia->curr_int_reg_status, dst, get_status(ia->curr_int_reg_status, src));
}

void swap_ireg_assoc(inst_attr *ia, int a, int b) {
    std::swap(ireg_op(ia, a), ireg_op(ia, b));
    const packed_status status = get_status(ia->curr_int_reg_status, a);
    set_status(ia->curr_int_reg_status, a, get_status(ia->curr_int_reg_status, b));
    set_status(ia->curr_int_reg_status, b, status);
}

// `reg` holds a value that an instruction needs in a register of the set.
int _swap_assoc_value_iregs(inst_attr *ia, int reg, uint32_t reg_bit) {
    const int other = _spillout_candidate_ireg(ia, reg_bit);
    const bool here = has_value(ia->curr_int_reg_status, reg),
               there = has_value(ia->curr_int_reg_status, other);
    if (here && there)
        gen_exchange_ireg_ireg(ia, reg, other);
    else if (here)
        gen_move_ireg_ireg(ia, other, reg);
    else if (there)
        gen_move_ireg_ireg(ia, reg, other);
    swap_ireg_assoc(ia, reg, other);
    return other;
}

// ================ Free registers

// The register in which the next round of the loop wants the operand, while it is free. In use, it is no
// candidate for others.
static int search_initial_ireg(const inst_attr *ia, uint32_t &reg_bit, const op_desc &op) {
    const int reg = query_init_int_oprnd(ia, op);
    if (reg < 0 || !is_set(reg_bit, reg)) return -1;
    if (!is_set(ia->curr_int_reg_status.in_use, reg)) return reg;
    reg_bit &= ~ireg_mask(reg);
    return -1;
}

int _search_free_ireg(inst_attr *ia, uint32_t reg_bit, const op_desc *op) {
    print_codefile_ia(ia, "REG: _search_free_ireg, reg_bit=0x%x, op=[%c%c %2d]\n", reg_bit,
                      OP_LETTERS(op ? *op : VACANT_OP));
    if (op) {
        const int initial = search_initial_ireg(ia, reg_bit, *op);
        if (initial >= 0) return initial;
    }
    const uint32_t free = ANY_REG & reg_bit & ~ia->curr_int_reg_status.in_use;
    return free ? __builtin_ctz(free) : -1;
}

int _alloc_free_ireg(inst_attr *ia, uint32_t reg_bit, uint32_t non_escape_regs, const op_desc *op,
                     bool prefer_initial_reg) {
    jit_assert(reg_bit != 0 && (op || !prefer_initial_reg));
    int reg = -1;
    if (prefer_initial_reg) {
        uint32_t candidates = reg_bit;
        reg = search_initial_ireg(ia, candidates, *op);
    }
    if (reg < 0) reg = _search_free_ireg(ia, reg_bit, nullptr);
    if (reg < 0) {
        const int victim = _spillout_candidate_ireg(ia, reg_bit);
        if (Is_athrow_cattr(last_code_bbattr(ia->BB_tbl[ia->current_bb ? ia->current_bb : 1]))) {
            print_codefile_ia(ia, "REG: _alloc_free_ireg, ends_with_athrow: set non_escape_regs=ALL_REG\n");
            non_escape_regs = ALL_REGS;
        }
        const int refuge =
            _search_free_ireg(ia, ANY_REG & ~(non_escape_regs | ireg_mask(victim)), &ireg_op(ia, victim));
        if (refuge >= 0) {
            if (has_value(ia->curr_int_reg_status, victim)) gen_move_ireg_ireg(ia, refuge, victim);
            _move_ireg_assoc(ia, refuge, victim);
        } else {
            _spillout_ireg(ia, victim, false);
        }
        reg = victim;
    }
    vacate_ireg(ia, reg);
    print_codefile_ia(ia, "REG: _alloc_free_ireg, returns ireg[%2d]\n", reg);
    return reg;
}

// ================ The victim

// What is easiest to do without ranks highest.
static int spill_rank(const inst_attr *ia, const op_desc &op) {
    if (is_op_ST(op)) return 2;
    if (!is_op_local(op)) return 4;
    if (is_read_by(ia, op.value, 0, 1)) return 0;  // it would be back at once
    return is_initially_cached_int_oprnd(ia, op) ? 1 : 3;
}

static int uses_in_region(const inst_attr *ia, int local) {
    for (int i = 0; i < ia->N_INT_LOCAL; ++i)
        if (ia->INT_LOCAL_TBL[i].idx == local) return ia->INT_LOCAL_TBL[i].cnt;
    return 0;
}

// Of two of the same rank. At a tie a value that needs no store.
static bool goes_before(const inst_attr *ia, int reg, int best) {
    const op_desc &op = ireg_op(ia, reg), &other = ireg_op(ia, best);
    if (is_op_ST(op)) return op.trace_index < other.trace_index;
    if (!is_op_local(op)) return false;
    int order = 0;  // above 0: `op` is needed later, or less
    if (ia->next_use) {
        const auto distance = [ia](int local) {
            return ia->last_access[local] + ia->next_use[local] - ia->codeattr_idx;
        };
        order = distance(op.value) - distance(other.value);
    } else if (ia->INT_LOCAL_TBL) {
        order = uses_in_region(ia, other.value) - uses_in_region(ia, op.value);
    }
    const uint32_t dirty = ia->curr_int_reg_status.dirty;
    return order > 0 || (order == 0 && is_set(dirty, best) && !is_set(dirty, reg));
}

int _spillout_candidate_ireg(inst_attr *ia, uint32_t reg_bit) {
    print_codefile_ia(ia, "REG: _spillout_candidate_ireg, reg_bit=%04x\n", reg_bit);
    int best = -1, best_rank = -1;
    for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg) {
        if (!is_set(reg_bit, reg) || is_ireg_hot(ia, reg)) continue;
        const int rank = spill_rank(ia, ireg_op(ia, reg));
        if (rank < best_rank || (rank == best_rank && !goes_before(ia, reg, best))) continue;
        best = reg;
        best_rank = rank;
    }
    jit_assert(best >= 0);
    print_codefile_ia(ia, "REG: _spillout_candidate_ireg, returns ireg[%2d]\n", best);
    return best;
}

void _spillout_ireg(inst_attr *ia, int reg, bool force_spill) {
    reg_status &s = ia->curr_int_reg_status;
    jit_assert(!is_ireg_hot(ia, reg));
    if (!is_set(s.in_use, reg)) return;
    const op_desc &op = ireg_op(ia, reg);
    const bool dirty = is_set(s.dirty, reg);
    jit_assert(!is_op_ST(op) || dirty);
    if (!dirty && !(force_spill && !is_set(s.r, reg))) return;
    if (is_op_ST(op)) {
        gen_move_stack_ireg(ia, op.trace_index, reg);
    } else {
        jit_assert(is_op_local(op));
        gen_move_local_ireg(ia, op.value, reg);
    }
    set_masks(s.dirty, reg, false);
}
