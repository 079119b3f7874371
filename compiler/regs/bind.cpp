// Where an operand is, and which operand a register holds from now on.

#include "regs/reg_state.h"
#include "x86/moves.h"

// ================ Searches

template <int N>
static int find(const op_desc (&records)[N], uint32_t candidates, const op_desc &op) {
    for (int i : set_bits(candidates))
        if (is_same_op(records[i], op)) return i;
    return -1;
}

int _query_int_oprnd(const inst_attr *ia, const op_desc &op, bool valid_only) {
    const reg_status &s = ia->curr_int_reg_status;
    return find(ia->curr_int_reg, valid_only ? s.in_use & s.valid : s.in_use, op);
}

int _query_fp_oprnd(const inst_attr *ia, const op_desc &op, bool valid_only) {
    const reg_status &s = ia->curr_fp_reg_status;
    return find(ia->curr_fp_reg, valid_only ? s.in_use & s.valid : s.in_use, op);
}

int query_init_int_oprnd(const inst_attr *ia, const op_desc &op) {
    return find(ia->init_int_reg, ia->init_int_reg_status.in_use, op);
}

int query_saved_int_oprnd(const reg_info *state, const op_desc &op) {
    return find(state->curr_int_reg, state->curr_int_reg_status.in_use, op);
}

int _freg_num(const inst_attr *ia, int slot) {
    int position = slot + NUMBER_OF_FP_WORK_REG * (ia->hw_fp_stack_top / NUMBER_OF_FP_WORK_REG);
    if (position >= ia->hw_fp_stack_top) position -= NUMBER_OF_FP_WORK_REG;
    jit_assert(ia->hw_fp_stack_bottom <= position && position < ia->hw_fp_stack_top);
    return position;
}

int query_int_oprnd(const inst_attr *ia, const op_desc &op) { return _query_int_oprnd(ia, op, true); }
int query_fp_oprnd(const inst_attr *ia, const op_desc &op) {
    const int slot = _query_fp_oprnd(ia, op, true);
    return slot < 0 ? -1 : _freg_num(ia, slot);
}
int query_cached_fp_oprnd(const inst_attr *ia, const op_desc &op) {
    const int slot = _query_fp_oprnd(ia, op, false);
    return slot < 0 ? -1 : _freg_num(ia, slot);
}
bool is_cached_int_oprnd(const inst_attr *ia, const op_desc &op) {
    return _query_int_oprnd(ia, op, false) >= 0;
}
bool is_cached_fp_oprnd(const inst_attr *ia, const op_desc &op) {
    return _query_fp_oprnd(ia, op, false) >= 0;
}
bool is_initially_cached_int_oprnd(const inst_attr *ia, const op_desc &op) {
    return query_init_int_oprnd(ia, op) >= 0;
}

// ================ Loads

void _load_int_oprnd(inst_attr *ia, int reg, const op_desc &op) {
    print_codefile_ia(ia, "REG: _load_int_oprnd, op=[%c%c %2d], ireg[%2d]\n", OP_LETTERS(op), reg);
    jit_assert(is_op_int_kind(op));
    jit_assert(!ia->lost || !is_op_local(op) || !ia->lost[op.value]);
    if (is_op_local(op))
        gen_move_ireg_local(ia, reg, op.value);
    else if (is_op_ST(op))
        gen_move_ireg_stack(ia, reg, op.trace_index);
    else
        gen_move_ireg_ival(ia, reg, get_int_immval(op));
}

// ================ Other registers that hold the operand

int _invalidate_iregs(inst_attr *ia, int reg, const op_desc &op) {
    int count = 0;
    const reg_status &s = ia->curr_int_reg_status;
    for (int other : set_bits(s.in_use & ~s.hot & ~ireg_mask(reg))) {
        const op_desc &record = ireg_op(ia, other);
        if (record.kind != op.kind || record.value != op.value) continue;
        if (is_op_immediate(op) && record.type != op.type) continue;
        vacate_ireg(ia, other);
        ++count;
    }
    return count;
}

int _invalidate_fregs(inst_attr *ia, int slot, const op_desc &op) {
    int count = 0;
    for (int other = 0; other < NUMBER_OF_FP_WORK_REG; ++other)
        count += other != slot && is_set(ia->curr_fp_reg_status.in_use, other) &&
                 is_same_op(freg_op(ia, other), op);
    jit_assert(count == 0);
    return count;
}

// ================ Binding

// A handler finds in memory what it may read.
static bool is_written_through(const inst_attr *ia, const op_desc &local) {
    return is_in_try_region(ia) && is_exception_live_local(ia, local.value);
}

// Of the operand stack, only the words that a call passes in registers stay in registers.
constexpr int N_CACHED_INT_STACK_ENTRIES = N_PASSED_INT_REG;

void _assoc_int_oprnd(inst_attr *ia, const op_desc &op, int reg, bool write_thru, bool with_self) {
    print_codefile_ia(ia, "REG: _assoc_int_oprnd, op=[%c%c %2d], ireg[%2d], write_thru=%d, with_self=%d\n",
                      OP_LETTERS(op), reg, write_thru, with_self);
    reg_status &s = ia->curr_int_reg_status;
    jit_assert(is_op_int_kind(op));
    jit_assert(is_op_ST(op) || is_op_local(op) || (is_op_immediate(op) && with_self));
    jit_assert(reg >= 0 && is_ireg_hot(ia, reg));
    jit_assert(!with_self || is_same_op(op, ireg_op(ia, reg)));

    const bool dirty = !with_self || is_set(s.dirty, reg), read = with_self && is_set(s.r, reg);
    if (is_op_ST(op)) {
        push_int_entry(ia, op);
    } else if (is_op_local(op) && !with_self && is_op_ST(ireg_op(ia, reg))) {
        pop_int_entry(ia);
    }
    if (ia->lost && is_op_local(op)) ia->lost[op.value] = 0;
    if (!is_op_immediate(op)) {
        _invalidate_iregs(ia, reg, op);
        ireg_op(ia, reg) = op;
    }
    set_status(s, reg, PS_U | PS_IN_USE | PS_VALID);
    set_masks(s.dirty, reg, dirty);
    set_masks(s.r, reg, read);

    if (is_op_ST(op) && op.value >= N_CACHED_INT_STACK_ENTRIES) {
        _spillout_ireg(ia, reg, false);
        vacate_ireg(ia, reg);
    } else if (is_op_local(op) && !with_self && (write_thru || is_written_through(ia, op))) {
        gen_move_local_ireg(ia, op.value, reg);
        set_masks(s.dirty, reg, false);
    }
}

static void bind_freg(inst_attr *ia, int slot, const op_desc &op, bool with_self) {
    reg_status &s = ia->curr_fp_reg_status;
    const packed_status kept = with_self ? get_status(s, slot) & (PS_DIRTY | PS_R) : int{PS_DIRTY};
    _invalidate_fregs(ia, slot, op);
    freg_op(ia, slot) = op;
    set_status(s, slot, PS_U | PS_IN_USE | PS_VALID | kept);
}

// A cached local lies below the stack entries.
static void sink_below_entry(inst_attr *ia, int position) {
    if (ia->FP_STACK_TOP != 1 || position != ia->hw_fp_stack_top - 1 || position == ia->hw_fp_stack_bottom)
        return;
    const int slot = fp_slot(position), below = fp_slot(position - 1);
    if (!is_op_ST(freg_op(ia, below))) return;
    const reg_status &s = ia->curr_fp_reg_status;
    const bool real = has_value(s, slot) || has_value(s, below);
    _swap_fregs(ia, slot, below);
    if (real) gen_exchange_freg_freg(ia, position, position - 1);
}

void _assoc_fp_oprnd(inst_attr *ia, const op_desc &op, int position, bool write_thru, bool with_self) {
    print_codefile_ia(ia, "REG: _assoc_fp_oprnd, op=[%c%c %2d], freg[%2d], write_thru=%d, with_self=%d\n",
                      OP_LETTERS(op), position, write_thru, with_self);
    const int slot = fp_slot(position);
    reg_status &s = ia->curr_fp_reg_status;
    jit_assert(is_op_ST(op) || is_op_local(op) || (is_op_immediate(op) && with_self));
    jit_assert(position >= 0 && is_set(s.hot, slot));
    jit_assert(!with_self || is_same_op(op, freg_op(ia, slot)));

    if (is_op_ST(op)) {
        if (op.value < ia->FP_STACK_TOP && op.value == ia->FP_STACK_TOP - 1) {
            const bool was_double = ia->fp_entry_is_double[op.value];
            ia->TRACE_STACK_TOP += is_op_double(op) - was_double;
        }
        push_fp_entry(ia, op);
        ia->fp_entry_is_double[op.value] = is_op_double(op);
        return bind_freg(ia, slot, op, with_self);
    }

    const int holder = _query_fp_oprnd(ia, op, false);
    if (is_op_immediate(op)) {
        jit_assert(holder == slot);
        return set_status(s, slot, PS_U | PS_IN_USE | PS_VALID | (get_status(s, slot) & (PS_DIRTY | PS_R)));
    }
    const bool through = write_thru || is_written_through(ia, op);
    if (holder >= 0 && holder != slot) {  // the value was popped into the register that caches the local
        jit_assert(is_op_ST(freg_op(ia, slot)) || is_op_register(freg_op(ia, slot)));
        set_masks(s.dirty, holder, !through);
        set_masks(s.valid, holder, true);
        if (is_op_ST(freg_op(ia, slot))) pop_fp_entry(ia);
        vacate_freg(ia, slot);
        --ia->hw_fp_stack_top;
        return;
    }
    jit_assert(holder == slot || !with_self);
    if (is_op_ST(freg_op(ia, slot))) pop_fp_entry(ia);
    jit_assert(holder == slot || ia->FP_STACK_TOP <= 1);
    bind_freg(ia, slot, op, with_self);
    if (through) set_masks(s.dirty, slot, false);  // the sequence has stored it
    if (holder != slot) sink_below_entry(ia, position);
}

// ================ Next uses

bool is_read_by(const inst_attr *ia, int local, int first, int last) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    bool is_read = false;
    for (int i = ia->codeattr_idx, n = 0; i < bb->n_code && n <= last && !is_read; ++i) {
        if (Get_REMOVED(bb->code[i]) || n++ < first) continue;
        for_each_source(bb->code[i], [&](const dunit *source) { is_read |= words_of(source).has(local); });
    }
    return is_read;
}

void update_local_next_use(inst_attr *ia, cattr *c) {
    if (!ia->next_use) return;
    auto note = [ia](const dunit *operand) {
        const LocalWords words = words_of(operand);
        for (int i = words.first; i < words.end(); ++i) {
            ia->next_use[i] = operand->next_use;
            ia->last_access[i] = ia->codeattr_idx;
        }
    };
    for_each_source(c, note);
    note(dest_cattr(c));
}
