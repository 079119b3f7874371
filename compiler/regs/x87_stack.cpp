// The x87 registers. They form a stack: a load pushes, most arithmetic pops, only an exchange reorders.
//
//   - At the bottom of the window lie `N_FP_CACHE_REG` cached locals and constants; the window then starts
//     at 0. Operand-stack entry i lies at position N_FP_CACHE_REG + i.
//   - Without cached locals the window may start higher: entries below it are in their frame slots.
//   - Reading a local or constant pushes a copy, which is a new operand-stack entry.
//   - Calls and returns find the stack empty but for a returned value.

#include <algorithm>

#include "ir/effects.h"
#include "regs/reg_state.h"
#include "x86/emit.h"
#include "x86/moves.h"

void check_fp_window(const inst_attr *ia) {
    jit_assert(0 <= ia->hw_fp_stack_bottom && ia->hw_fp_stack_bottom <= ia->hw_fp_stack_top);
    jit_assert(0 <= N_FREE_HW_FP_STACK(ia) && N_FREE_HW_FP_STACK(ia) <= NUMBER_OF_FP_WORK_REG);
    jit_assert(ia->N_FP_CACHE_REG == 0 || ia->hw_fp_stack_bottom == 0);
}

// ================ Operand-stack entries

void push_fp_entry(inst_attr *ia, const op_desc &op) {
    if (op.value < ia->FP_STACK_TOP) return;
    ia->fp_entry_is_double[op.value] = is_op_double(op);
    ia->FP_STACK_TOP = op.value + 1;
    ia->TRACE_STACK_TOP = std::max<int>(ia->TRACE_STACK_TOP, op.trace_index + 1 + is_op_double(op));
}

void pop_fp_entry(inst_attr *ia) {
    if (ia->FP_STACK_TOP == 0) return;
    --ia->FP_STACK_TOP;
    const bool is_double = ia->fp_entry_is_double[ia->FP_STACK_TOP];
    ia->TRACE_STACK_TOP = std::max(ia->TRACE_STACK_TOP - 1 - is_double, 0);
}

// A released entry may leave its record.
void clear_fp_stack(inst_attr *ia) {
    for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg)
        if (is_op_ST(ireg_op(ia, reg)) && !is_set(ia->curr_int_reg_status.in_use, reg)) vacate_ireg(ia, reg);
    for (int slot = 0; slot < NUMBER_OF_FP_WORK_REG; ++slot)
        if (is_op_ST(freg_op(ia, slot)) && !is_set(ia->curr_fp_reg_status.in_use, slot))
            vacate_freg(ia, slot);
}

// ================ Positions

void _swap_fregs(inst_attr *ia, int a, int b) {
    std::swap(freg_op(ia, a), freg_op(ia, b));
    const packed_status status = get_status(ia->curr_fp_reg_status, a);
    set_status(ia->curr_fp_reg_status, a, get_status(ia->curr_fp_reg_status, b));
    set_status(ia->curr_fp_reg_status, b, status);
}

static int push_position(inst_attr *ia) {
    const int position = ia->hw_fp_stack_top++;
    set_masks(ia->curr_fp_reg_status.in_use, fp_slot(position), true);
    check_fp_window(ia);
    return position;
}

// Always the new top.
int _alloc_free_freg(inst_attr *ia) {
    print_codefile_ia(ia, "     HW_FP_STACK_TOP=%d, HW_FP_STACK_BOTTOM=%d, FP_STACK_TOP=%d\n",
                      ia->hw_fp_stack_top, ia->hw_fp_stack_bottom, ia->FP_STACK_TOP);
    check_fp_window(ia);
    if (IS_EMPTY_HW_FP_STACK(ia)) {
        jit_assert(ia->N_FP_CACHE_REG == 0);
        ia->hw_fp_stack_bottom = ia->hw_fp_stack_top = ia->FP_STACK_TOP;
    } else if (IS_FULL_HW_FP_STACK(ia)) {
        jit_assert(ia->N_FP_CACHE_REG == 0);
        spillout_hw_fp_stack_bottom(ia);
    }
    const int position = push_position(ia);
    print_codefile_ia(ia, "REG: _alloc_free_freg, returns freg[%2d]\n", position);
    return position;
}

static void make_work_freg(inst_attr *ia, int position) {
    const int slot = fp_slot(position);
    freg_op(ia, slot) = {OP_KIND_REGISTER, OP_TYPE_FLOAT, 0, slot, nullptr};
    set_status(ia->curr_fp_reg_status, slot, PS_HELD);
}

int _alloc_fp_reg(inst_attr *ia) {
    print_codefile_ia(ia, "REG: _alloc_fp_reg, reg_bit=0x%x, non_escape_regs=0x%x\n", 0xFFFF, 0);
    const int position = _alloc_free_freg(ia);
    make_work_freg(ia, position);
    return position;
}

void _free_fp_reg(inst_attr *ia, int position) {
    print_codefile_ia(ia, "REG: _free_fp_reg, freg[%2d], invalidate=0, invalid_regs=0, spill=1\n", position);
    const int slot = fp_slot(position);
    reg_status &s = ia->curr_fp_reg_status;
    const op_desc op = freg_op(ia, slot);
    jit_assert(is_set(s.in_use, slot) && is_set(s.hot, slot) && is_op_fp_kind(op));
    if (is_op_ST(op) || is_op_register(op)) {
        jit_assert(position == ia->hw_fp_stack_top - 1);
        if (is_op_ST(op)) pop_fp_entry(ia);
        vacate_freg(ia, slot);
        --ia->hw_fp_stack_top;
        return check_fp_window(ia);
    }
    set_masks(s.hot, slot, false);
}

// ================ To and from memory

// The slot must be the top.
void _spillout_freg(inst_attr *ia, int slot, bool force_spill) {
    reg_status &s = ia->curr_fp_reg_status;
    const int top = ia->hw_fp_stack_top - 1;
    jit_assert(slot == fp_slot(top) && !is_set(s.hot, slot) && is_set(s.in_use, slot));
    const op_desc op = freg_op(ia, slot);
    if (is_op_ST(op)) {
        jit_assert(is_set(s.dirty, slot));
        gen_move_stack_freg(ia, op.trace_index, top, is_op_double(op), true);
    } else if (is_op_local(op) && has_value(s, slot) &&
               (is_set(s.dirty, slot) || (force_spill && !is_set(s.r, slot)))) {
        gen_move_local_freg(ia, op.value, top, is_op_double(op), true);
    } else {
        jit_assert(is_op_local(op) || is_op_immediate(op));
        gen_discard_hw_fp_stack(ia, 1);
    }
    vacate_freg(ia, slot);
    --ia->hw_fp_stack_top;
}

void spillout_hw_fp_stack_bottom(inst_attr *ia) {
    print_codefile_ia(ia, "REG: spillout_hw_fp_stack_bottom, count=%d\n", 1);
    const int position = ia->hw_fp_stack_bottom, slot = fp_slot(position);
    const op_desc op = freg_op(ia, slot);
    jit_assert(is_op_ST(op) && !is_set(ia->curr_fp_reg_status.hot, slot));
    gen_spillout_freg_stack(ia, op.trace_index, position, is_op_double(op));  // moves the bottom up
    vacate_freg(ia, slot);
}

void _load_fp_oprnd(inst_attr *ia, int position, const op_desc &op) {
    print_codefile_ia(ia, "REG: _load_fp_oprnd, op=[%c%c %2d], frdx[%2d]\n", OP_LETTERS(op),
                      fp_slot(position));
    const void *value = reinterpret_cast<const void *>(op.value);
    switch (op.kind) {
        case OP_KIND_LOCAL:
            return gen_move_freg_local(ia, position, op.value, is_op_double(op));
        case OP_KIND_CONST:
            return gen_move_freg_fconst(ia, position, op.value);
        case OP_KIND_CONST_TABLE:
            return gen_move_freg_fval_table(ia, position, value, is_op_double(op));
        case OP_KIND_CONST_ADDR:
            return gen_move_freg_fval_ref(ia, position, value, is_op_double(op));
        default:
            jit_assert(0);
    }
}

// ================ Operands

// Entry `op`, spilled to its slot, comes back above or below the window.
static int reload_entry(inst_attr *ia, const op_desc &op) {
    const int position = ia->N_FP_CACHE_REG + op.value;
    if (IS_EMPTY_HW_FP_STACK(ia)) {
        jit_assert(ia->N_FP_CACHE_REG == 0);
        ia->hw_fp_stack_bottom = ia->hw_fp_stack_top = op.value;
    }
    const bool on_top = position == ia->hw_fp_stack_top;
    jit_assert(on_top || (ia->N_FP_CACHE_REG == 0 && position == ia->hw_fp_stack_bottom - 1));
    if (IS_FULL_HW_FP_STACK(ia)) {
        jit_assert(ia->N_FP_CACHE_REG == 0);
        if (on_top)
            spillout_hw_fp_stack_bottom(ia);
        else
            _spillout_freg(ia, fp_slot(ia->hw_fp_stack_top - 1), false);
    }
    gen_spillin_freg_stack(ia, position, op.trace_index, is_op_double(op));
    freg_op(ia, fp_slot(position)) = op;
    set_status(ia->curr_fp_reg_status, fp_slot(position), PS_HELD | PS_DIRTY);
    return position;
}

// A copy of a local or constant becomes a new operand-stack entry.
static int push_copy(inst_attr *ia, const op_desc &op) {
    const int position = _alloc_free_freg(ia), source = _query_fp_oprnd(ia, op, false);
    if (source >= 0 && has_value(ia->curr_fp_reg_status, source))
        gen_move_freg_freg(ia, position, _freg_num(ia, source));
    else
        _load_fp_oprnd(ia, position, op);
    const op_desc entry = {OP_KIND_STACK, op.type, static_cast<int16_t>(ia->TRACE_STACK_TOP),
                           ia->FP_STACK_TOP, op.origin};
    push_fp_entry(ia, entry);
    freg_op(ia, fp_slot(position)) = entry;
    set_status(ia->curr_fp_reg_status, fp_slot(position), PS_HELD | PS_DIRTY);
    return position;
}

static int hold(inst_attr *ia, int position, const char *caller) {
    set_masks(ia->curr_fp_reg_status.hot, fp_slot(position), true);
    print_codefile_ia(ia, "REG: %s, returns freg[%2d]\n", caller, position);
    return position;
}

int _get_rd_fp_oprnd(inst_attr *ia, const op_desc &op) {
    print_codefile_ia(ia, "REG: _get_rd_fp_oprnd, op=[%c%c %2d], pref_regs=%x, is_dest=%d\n", OP_LETTERS(op),
                      -1, 0);
    jit_assert(is_op_fp_kind(op));
    const int slot = _query_fp_oprnd(ia, op, false);
    const bool found = slot >= 0 && is_set(ia->curr_fp_reg_status.valid, slot);
    const int position = found          ? _freg_num(ia, slot)
                         : is_op_ST(op) ? reload_entry(ia, op)
                                        : push_copy(ia, op);
    if (is_op_ST(op)) push_fp_entry(ia, op);
    return hold(ia, position, "_get_rd_fp_oprnd");
}

int get_wt_fp_oprnd(inst_attr *ia, const op_desc &op) {
    print_codefile_ia(ia, "REG: get_wt_fp_oprnd, op=[%c%c %2d], is_dest=%d\n", OP_LETTERS(op), 0);
    return hold(ia, is_op_ST(op) ? _get_rd_fp_oprnd(ia, op) : push_copy(ia, op), "get_wt_fp_oprnd");
}

// ================ Values above those of the loop

// Every operation finds room for two values of its own.
constexpr int N_WORK_POSITIONS = 2;

static bool is_dead(const inst_attr *ia, int position) {
    const int slot = fp_slot(position);
    return position >= ia->N_FP_CACHE_REG && is_op_local(freg_op(ia, slot)) &&
           !is_set(ia->curr_fp_reg_status.valid, slot);
}

// The next operation on the x87 stack after `at`, null: none in this block. Folded loads make no code.
static cattr *next_fp_operation(const inst_attr *ia, int *at) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    while (++*at < bb->n_code) {
        cattr *c = bb->code[*at];
        const dunit *result = dest_cattr(c);
        if (Get_REMOVED(c) || tag_dunit(result) & TAG_FROM_MEMORY) continue;
        bool is_fp = is_fp_type(Get_type_dunit(result));
        for_each_source(c, [&](const dunit *source) { is_fp |= is_fp_type(Get_type_dunit(source)); });
        if (is_fp) return c;
    }
    return nullptr;
}

// Whether a new value serves best on top. Not where the next operation wants what it covers, and can change
// that.
static bool stays_on_top(const inst_attr *ia, const op_desc &local, int top) {
    int at = ia->codeattr_idx;
    cattr *next = N_FREE_HW_FP_STACK(ia) >= N_WORK_POSITIONS ? next_fp_operation(ia, &at) : nullptr;
    if (!next) return false;
    const op_desc covered = top > ia->hw_fp_stack_bottom ? freg_op(ia, fp_slot(top - 1)) : VACANT_OP;
    bool reads_local = false, changes_covered = false;
    for_each_source(next, [&](const dunit *source) {
        const LocalWords words = words_of(source);
        reads_local |= words.has(local.value);
        changes_covered |=
            is_op_local(covered) && words.has(covered.value) && Get_lastuse_tag(tag_dunit(source));
    });
    return reads_local || !changes_covered;
}

// Whether the operation finds its operands' places with one free position.
static bool needs_one_position(cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_FOP2:
        case OPC_DOP2:
            return Get_SUBOP(c) <= OP_MUL || Get_SUBOP(c) == OP_DIV;
        case OPC_FCMP2_JMP:
        case OPC_DCMP2_JMP:
            return !is_same_value(src1_cattr(c), src2_cattr(c));
        default:
            return memory_changed(c) && !Is_call_cattr(c);
    }
}

// Whether the next operations on the stack take the value from the top, with hardly any room left.
static bool is_taken_next(const inst_attr *ia, const op_desc &local) {
    if (N_FREE_HW_FP_STACK(ia) == 0) return false;
    int at = ia->codeattr_idx;
    while (cattr *next = next_fp_operation(ia, &at)) {
        bool is_read = false, dies = false;
        for_each_source(next, [&](const dunit *source) {
            // A folded load may have made another value of the same local: the double of this float.
            if (tag_dunit(source) & TAG_FROM_MEMORY || !words_of(source).has(local.value)) return;
            is_read = true;
            dies |= Get_lastuse_tag(tag_dunit(source));
        });
        if (!is_read || !needs_one_position(next)) return false;
        if (dies) return true;
        if (!words_of(dest_cattr(next)).has(local.value)) return false;
    }
    return false;
}

bool keep_fp_value(inst_attr *ia, const op_desc &local, int top) {
    jit_assert(_query_fp_oprnd(ia, local, false) < 0);
    const bool is_full = N_FREE_HW_FP_STACK(ia) < N_WORK_POSITIONS,
               is_taken = is_full && is_taken_next(ia, local);
    const bool stays = is_taken || stays_on_top(ia, local, top);
    for (int position = top - 1; !stays && position >= ia->hw_fp_stack_bottom; --position) {
        if (!is_dead(ia, position)) continue;
        print_codefile_ia(ia, "ASSOC to INVALID FP local idx=%d, lreg=%d\n", local.value, position);
        gen_fmove_fr_fr(ia, position, top, true);
        _free_fp_reg(ia, top);
        make_bare_fp_reg(ia, position);
        _assoc_fp_oprnd(ia, local, position);
        return true;
    }
    if (is_full && !is_taken) return false;
    print_codefile_ia(ia, "ASSOC FP Stack/Work as Tentative Local Cache idx=%d, lreg=%d\n", local.value, top);
    _assoc_fp_oprnd(ia, local, top);
    return true;
}

void make_bare_fp_reg(inst_attr *ia, int position) {
    print_codefile_ia(ia, "POP LASTUSE FP local at FPR%d idx=%d, lreg=%d\n", st_f86(ia, position),
                      freg_op(ia, fp_slot(position)).value, position);
    make_work_freg(ia, position);
}

// An exchange costs less than a copy, which leaves a dead value behind.
int take_fp_value(inst_attr *ia, int position) {
    const int top = ia->hw_fp_stack_top - 1;
    if (position != top) {
        if (is_set(ia->curr_fp_reg_status.hot, fp_slot(top)) || !is_op_local(freg_op(ia, fp_slot(top))))
            return -1;
        gen_exchange_freg_freg(ia, top, position);
        _swap_fregs(ia, fp_slot(top), fp_slot(position));
    }
    make_bare_fp_reg(ia, top);
    return top;
}

void define_fp_value(inst_attr *ia, int position) {
    set_masks(ia->curr_fp_reg_status.valid, fp_slot(position), true);
    set_masks(ia->curr_fp_reg_status.dirty, fp_slot(position), true);
}

void forget_fp_value(inst_attr *ia, int position) {
    _invalidate_fp_cache_regs(ia, ~(1u << fp_slot(position)));
}

void forget_overlapped_fp_values(inst_attr *ia, const op_desc &local) {
    for (int position = ia->hw_fp_stack_top - 1;
         position >= std::max(ia->hw_fp_stack_bottom, ia->N_FP_CACHE_REG); --position) {
        const op_desc &op = freg_op(ia, fp_slot(position));
        const bool overlaps =
            op.value <= local.value + is_op_double(local) && local.value <= op.value + is_op_double(op);
        if (is_op_local(op) && overlaps && !is_same_op(op, local)) forget_fp_value(ia, position);
    }
}

void drop_dead_fp_values(inst_attr *ia) {
    while (!IS_EMPTY_HW_FP_STACK(ia) && is_dead(ia, ia->hw_fp_stack_top - 1)) {
        vacate_freg(ia, fp_slot(ia->hw_fp_stack_top - 1));
        gen_pop_hw_fp_stack(ia);
    }
}

// ================ Returns and calls

static void discard_top(inst_attr *ia) {
    const int slot = fp_slot(ia->hw_fp_stack_top - 1);
    if (is_op_ST(freg_op(ia, slot))) pop_fp_entry(ia);
    gen_pop_hw_fp_stack(ia);
    vacate_freg(ia, slot);
}

void pop_fp_cache_regs(inst_attr *ia, bool is_freturn) {
    print_codefile_ia(ia, "REG: pop_fp_cache_regs, is_freturn=%d\n", is_freturn);
    print_codefile_ia(ia, "     HW_FP_STACK_TOP=%d, HW_FP_STACK_BOTTOM=%d, FP_STACK_TOP=%d\n",
                      ia->hw_fp_stack_top, ia->hw_fp_stack_bottom, ia->FP_STACK_TOP);
    if (is_freturn && !IS_EMPTY_HW_FP_STACK(ia) && ia->hw_fp_stack_top - 1 > ia->hw_fp_stack_bottom) {
        // The returned value, on top, changes places with the lowest one; what lies above goes.
        _swap_fregs(ia, fp_slot(ia->hw_fp_stack_top - 1), fp_slot(ia->hw_fp_stack_bottom));
        gen_exchange_freg_freg(ia, ia->hw_fp_stack_top - 1, ia->hw_fp_stack_bottom);
    }
    while (ia->hw_fp_stack_top - ia->hw_fp_stack_bottom > is_freturn) discard_top(ia);
}
