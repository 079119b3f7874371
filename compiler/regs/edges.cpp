// Code that turns one state of the registers into another: on the edge into a block whose entry state is
// fixed, and where out-of-line code returns to the state in which it was left.
//
// First the values that the target keeps in memory go there; then registers move, all at once in effect; then
// what only memory holds is loaded. Integer registers and the x87 stack know nothing of each other.

#include "regs/reg_state.h"
#include "x86/emit.h"
#include "x86/moves.h"

namespace {

constexpr int NOWHERE = -1;
constexpr int WITHIN_BLOCK = -1;

// The state to be reached, at the entry of block `bb` or WITHIN_BLOCK.
struct Target {
    const reg_info *state;
    int bb;
    bool needs(const inst_attr *ia, const op_desc &op) const {
        return bb == WITHIN_BLOCK || !is_op_local(op) || is_entry_live_local(ia, bb, op.value);
    }
};

// Changed here, but unchanged or absent in the target: memory has to learn the value.
bool must_store(const inst_attr *ia, const Target &t, const op_desc &op, const reg_status &here, int i,
                const reg_status &there, int j) {
    return is_op_local(op) && is_set(here.dirty, i) && has_value(here, i) && t.needs(ia, op) &&
           (j == NOWHERE || !is_set(there.dirty, j));
}

// ================ Integer registers

bool must_store_int(const inst_attr *ia, const Target &t, int i, int j) {
    return must_store(ia, t, ireg_op(ia, i), ia->curr_int_reg_status, i, t.state->curr_int_reg_status, j);
}

bool needs_int_change(const inst_attr *ia, const Target &t) {
    const reg_status &here = ia->curr_int_reg_status, &there = t.state->curr_int_reg_status;
    for (int i : set_bits(with_values(here) & here.dirty)) {
        const op_desc &op = ireg_op(ia, i);
        if (is_set(there.in_use & there.dirty, i) && is_same_op(op, t.state->curr_int_reg[i])) continue;
        if (must_store_int(ia, t, i, query_saved_int_oprnd(t.state, op))) return true;
    }
    for (int j : set_bits(with_values(there))) {
        if (!has_value(ia->curr_int_reg_status, j) || !is_same_op(ireg_op(ia, j), t.state->curr_int_reg[j]))
            return true;
    }
    return false;
}

struct Moves {
    int to[NUMBER_OF_INT_WORK_REG];  // NOWHERE: the register's value is not wanted, or gone
    uint32_t settled;                // registers that hold what they shall
};

// What the target does not hold leaves its register.
Moves settle_int_values(inst_attr *ia, const Target &t) {
    Moves m{};
    for (int i = 0; i < NUMBER_OF_INT_WORK_REG; ++i) {
        m.to[i] = NOWHERE;
        if (!has_value(ia->curr_int_reg_status, i)) continue;
        const op_desc &op = ireg_op(ia, i);
        const int j = query_saved_int_oprnd(t.state, op);
        if (must_store_int(ia, t, i, j))
            gen_move_local_ireg(ia, op.value, i);
        else if (is_op_ST(op) && j == NOWHERE)
            gen_move_stack_ireg(ia, op.trace_index, i);
        if (j == i)
            m.settled |= ireg_mask(i);
        else
            m.to[i] = j;
    }
    return m;
}

// The register whose value goes to `i`.
int source_of(const Moves &m, int i) {
    for (int source = 0; source < NUMBER_OF_INT_WORK_REG; ++source)
        if (m.to[source] == i) return source;
    return NOWHERE;
}

void move(inst_attr *ia, Moves &m, int to, int from) {
    gen_move_ireg_ireg(ia, to, from);
    m.to[from] = NOWHERE;
    m.settled |= ireg_mask(to);
}

// From the end of a chain backwards, nothing is overwritten that still has to move.
void move_chains(inst_attr *ia, Moves &m) {
    for (int i = 0; i < NUMBER_OF_INT_WORK_REG; ++i) {
        if (m.to[i] != NOWHERE) continue;
        int to = i;
        for (int from; (from = source_of(m, to)) != NOWHERE; to = from) move(ia, m, to, from);
    }
}

// What is left are cycles. The last value of one waits in a free register; without one, exchanges do.
void move_cycle(inst_attr *ia, Moves &m, int first) {
    const int last = source_of(m, first);
    uint32_t busy = m.settled;
    for (int i = 0; i < NUMBER_OF_INT_WORK_REG; ++i)
        if (m.to[i] != NOWHERE) busy |= ireg_mask(i);
    const uint32_t free = ANY_REG & ~busy;
    if (!free) {
        for (int to = last; to != first;) {
            const int from = source_of(m, to);
            gen_xchg(ia, ireg_to_reg(to), ireg_to_reg(from));
            m.to[from] = NOWHERE;
            m.settled |= ireg_mask(to);
            to = from;
        }
        m.to[last] = NOWHERE;
        m.settled |= ireg_mask(first);
        return;
    }
    const int work = __builtin_ctz(free);
    print_codefile_ia(ia, "-- use reg[%2d] for work\n", work);
    gen_move_ireg_ireg(ia, work, last);
    for (int to = last; to != first;) {
        const int from = source_of(m, to);
        move(ia, m, to, from);
        to = from;
    }
    gen_move_ireg_ireg(ia, first, work);
    m.to[last] = NOWHERE;
    m.settled |= ireg_mask(first);
}

void gen_change_int_registers(inst_attr *ia, const Target &t) {
    print_codefile_ia(ia, "REG: gen_change_int_registers\n");
    Moves m = settle_int_values(ia, t);
    move_chains(ia, m);
    for (int i = 0; i < NUMBER_OF_INT_WORK_REG; ++i)
        if (m.to[i] != NOWHERE) move_cycle(ia, m, i);
    for (int j = 0; j < NUMBER_OF_INT_WORK_REG; ++j) {
        const op_desc &op = t.state->curr_int_reg[j];
        if (has_value(t.state->curr_int_reg_status, j) && !is_set(m.settled, j) && !is_op_register(op))
            _load_int_oprnd(ia, j, op);
    }
}

// ================ The x87 stack

int find_fp(const reg_info *state, const op_desc &op) {
    for (int p = state->hw_fp_stack_bottom; p < state->hw_fp_stack_top; ++p)
        if (is_same_op(state->curr_fp_reg[fp_slot(p)], op)) return p;
    return NOWHERE;
}

bool must_store_fp(const inst_attr *ia, const Target &t, int p) {
    const op_desc &op = freg_op(ia, fp_slot(p));
    const int wanted = find_fp(t.state, op);
    return must_store(ia, t, op, ia->curr_fp_reg_status, fp_slot(p), t.state->curr_fp_reg_status,
                      wanted == NOWHERE ? NOWHERE : fp_slot(wanted));
}

// A dead value keeps its place in the target, and may be anything there.
bool may_stay(const inst_attr *ia, const Target &t, int p) {
    const op_desc &op = freg_op(ia, fp_slot(p));
    return find_fp(t.state, op) != NOWHERE &&
           (has_value(ia->curr_fp_reg_status, fp_slot(p)) || !t.needs(ia, op));
}

bool needs_fp_change(const inst_attr *ia, const Target &t) {
    const int n = ia->hw_fp_stack_top - ia->hw_fp_stack_bottom;
    if (n != t.state->hw_fp_stack_top - t.state->hw_fp_stack_bottom) return true;
    for (int i = 0; i < n; ++i) {
        const int p = ia->hw_fp_stack_bottom + i;
        if (find_fp(t.state, freg_op(ia, fp_slot(p))) != t.state->hw_fp_stack_bottom + i) return true;
        if (!may_stay(ia, t, p) || must_store_fp(ia, t, p)) return true;
    }
    return false;
}

void bring_to_top(inst_attr *ia, int position) {
    const int top = ia->hw_fp_stack_top - 1;
    if (position == top) return;
    gen_exchange_freg_freg(ia, top, position);
    _swap_fregs(ia, fp_slot(top), fp_slot(position));
}

// The top takes the value's place.
void drop_below_top(inst_attr *ia, int position) {
    const int top = ia->hw_fp_stack_top - 1;
    gen_fmove_fr_fr(ia, position, top, true);
    _swap_fregs(ia, fp_slot(top), fp_slot(position));
    vacate_freg(ia, fp_slot(top));
    --ia->hw_fp_stack_top;
}

// Only the top can be stored.
void settle_fp_values(inst_attr *ia, const Target &t) {
    for (int p = ia->hw_fp_stack_top - 1; p >= ia->hw_fp_stack_bottom; --p) {
        const bool store = must_store_fp(ia, t, p), stays = may_stay(ia, t, p);
        if (stays && !store) continue;
        if (!store && p < ia->hw_fp_stack_top - 1) {
            drop_below_top(ia, p);
            continue;
        }
        bring_to_top(ia, p);
        const int top = ia->hw_fp_stack_top - 1;
        const op_desc op = freg_op(ia, fp_slot(top));
        if (store) gen_move_local_freg(ia, op.value, top, is_op_double(op), !stays);
        if (stays) continue;
        vacate_freg(ia, fp_slot(top));
        if (store)
            --ia->hw_fp_stack_top;
        else
            gen_pop_hw_fp_stack(ia);
    }
}

void load_missing_fp_values(inst_attr *ia, const Target &t) {
    for (int p = t.state->hw_fp_stack_bottom; p < t.state->hw_fp_stack_top; ++p) {
        const op_desc &op = t.state->curr_fp_reg[fp_slot(p)];
        if (find_fp(ia, op) != NOWHERE) continue;
        const int top = ia->hw_fp_stack_top++;
        freg_op(ia, fp_slot(top)) = op;
        set_status(ia->curr_fp_reg_status, fp_slot(top), PS_U | PS_IN_USE | PS_VALID);
        _load_fp_oprnd(ia, top, op);
    }
}

// Both stacks hold the same values. Each exchange with the top brings one of them to its place.
void order_fp_values(inst_attr *ia, const Target &t) {
    const int shift = ia->hw_fp_stack_bottom - t.state->hw_fp_stack_bottom, top = ia->hw_fp_stack_top - 1;
    const auto place = [&](int p) { return find_fp(t.state, freg_op(ia, fp_slot(p))) + shift; };
    for (int p = ia->hw_fp_stack_bottom; p < top; ++p)
        while (place(p) != p) bring_to_top(ia, place(top) == top ? p : place(top));
}

void gen_change_fp_registers(inst_attr *ia, const Target &t) {
    print_codefile_ia(ia, "REG: gen_change_fp_registers\n");
    settle_fp_values(ia, t);
    load_missing_fp_values(ia, t);
    order_fp_values(ia, t);
}

void change(inst_attr *ia, const Target &t) {
    if (needs_int_change(ia, t)) gen_change_int_registers(ia, t);
    if (needs_fp_change(ia, t)) gen_change_fp_registers(ia, t);
}

}  // namespace

void gen_change_registers(inst_attr *ia, const reg_info *target) {
    change(ia, {target, WITHIN_BLOCK});
    restore_register_info(ia, target);
}

// The state itself is taken up where the block starts.
void gen_change_registers_for_block(inst_attr *ia, int bb) { change(ia, {ia->BB_tbl[bb]->reg_info, bb}); }

bool is_ready_for_block(const inst_attr *ia, int bb) {
    const Target t = {ia->BB_tbl[bb]->reg_info, bb};
    return !needs_int_change(ia, t) && !needs_fp_change(ia, t);
}
