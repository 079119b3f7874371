// What the registers hold where blocks meet.
//
// The first edge that reaches a block fixes the state in which it starts; code on later edges brings the
// registers into it. Most blocks just go on with what their predecessor left. The entry of a loop level,
// reached from outside, chooses anew: the locals used most in the level get the registers, for all its
// rounds. The x87 positions that it gives to its locals are the same in all blocks of the level; above them
// lies what the first predecessor has left there.
//
// Handlers, subroutines and the blocks behind a jsr are entered from nobody knows where: with empty
// registers.

#include <algorithm>
#include <bit>
#include <span>

#include "ir/effects.h"
#include "regs/reg_state.h"

namespace {

bool is_in_valid_loop(const bbattribute *bb) { return Is_inloop_bbattr(bb) && !Is_invalidloop_bbattr(bb); }

// The innermost loop level around the block, or null.
const loopattribute *level_of(const inst_attr *ia, const bbattribute *bb) {
    return is_in_valid_loop(bb) ? ia->minfo->loop_table[bb->loop_id]->inner[bb->nest_level] : nullptr;
}

bool is_within(const loopattribute *level, const bbattribute *level_entry, const bbattribute *bb) {
    return is_in_valid_loop(bb) && bb->loop_id == level_entry->loop_id && bb->nest_level <= level->level;
}

// The entry state of the level's first block: what all rounds of the loop agree on.
const reg_info *home_state(const inst_attr *ia, const bbattribute *bb) {
    const loopattribute *level = level_of(ia, bb);
    return level && level->ent ? ia->BB_tbl[level->ent]->reg_info : nullptr;
}

// ================ Copies of the current state

void drop_ireg(reg_info *state, int reg) {
    state->curr_int_reg[reg] = VACANT_OP;
    set_status(state->curr_int_reg_status, reg, 0);
}

void drop_fp_stack(reg_info *state) {
    std::fill_n(state->curr_fp_reg, NUMBER_OF_FP_WORK_REG, VACANT_OP);
    state->curr_fp_reg_status = {};
    state->hw_fp_stack_bottom = state->hw_fp_stack_top = state->N_FP_CACHE_REG = 0;
}

bool may_be_dirty(const inst_attr *ia, const bbattribute *to, int local) {
    return !Is_intry_bbattr(to) || !is_exception_live_local(ia, local);
}

// Only locals and constants are worth handing on, and only what is read behind the edge.
reg_info *state_for(inst_attr *ia, const bbattribute *to) {
    reg_info *state = save_register_info(ia);
    reg_status &s = state->curr_int_reg_status;
    for (int reg : set_bits(s.in_use)) {
        const op_desc &op = state->curr_int_reg[reg];
        const bool is_live = is_op_local(op) && is_entry_live_local(ia, to->bb_id, op.value);
        if (!has_value(s, reg) || !(is_live || is_op_immediate(op))) {
            drop_ireg(state, reg);
        } else {
            const bool dirty = is_set(s.dirty, reg) && may_be_dirty(ia, to, op.value);
            set_status(s, reg, PS_U | PS_IN_USE | PS_VALID | (dirty ? PS_DIRTY : 0) | (is_live ? 0 : PS_R));
        }
    }
    return state;
}

// ================ The entry of a loop level

// A rare call stores and brings back what its loop keeps in registers.
bool holds_calls(const loopattribute *level) {
    return std::any_of(level->bb_table, level->bb_table + level->n_bb, [](const bbattribute *bb) {
        return (bb->attr2 & (BBATTR2_CALLS | BBATTR2_RARE_PATH)) == BBATTR2_CALLS;
    });
}

// A product of longs takes eax and edx as a call does, but leaves the x87 stack alone.
bool needs_empty_fp_stack(const loopattribute *level) {
    for (const bbattribute *bb : std::span(level->bb_table, level->n_bb)) {
        if (bb->attr2 & BBATTR2_RARE_PATH) continue;
        for (const cattr *c : operations(bb))
            if (loses_registers(c) && !(Get_OPC(c) == OPC_LOP2 && Get_SUBOP(c) == OP_MUL)) return true;
    }
    return false;
}

bool is_power_of_2(const dunit *literal) {
    const MemClass memclass = Get_memclass_dunit(literal);
    return (memclass == MC_POS_LITERAL || memclass == MC_NEG_LITERAL) &&
           std::has_single_bit(data_dunit(literal));
}

// A division takes eax and edx: the level's locals would be stored and loaded again around each.
bool divides(const loopattribute *level) {
    for (const bbattribute *bb : std::span(level->bb_table, level->n_bb)) {
        if (bb->attr2 & BBATTR2_RARE_PATH) continue;
        for (const cattr *c : operations(bb))
            if (Get_OPC(c) == OPC_IOP2 && (Get_SUBOP(c) == OP_DIV || Get_SUBOP(c) == OP_REM) &&
                !(is_literal(src2_cattr(c)) && is_power_of_2(src2_cattr(c))))
                return true;
    }
    return false;
}

struct LevelEntry {
    inst_attr *ia;
    const bbattribute *to;
    reg_info *state;
    uint32_t regs;  // that the level may use for its locals
    int room;       // how many of them are left

    bool is_live(int local) const { return is_entry_live_local(ia, to->bb_id, local); }
    uint32_t taken() const { return state->curr_int_reg_status.in_use; }
    void assign(int reg, int local, bool dirty) {
        state->curr_int_reg[reg] = {OP_KIND_LOCAL, OP_TYPE_INT, 0, local, nullptr};
        set_status(state->curr_int_reg_status, reg, PS_U | PS_IN_USE | PS_VALID | (dirty ? PS_DIRTY : 0));
    }
};

// The most used locals, in the registers where they are now if possible.
void assign_int_registers(LevelEntry &e, const loopattribute *level) {
    const reg_info before = *e.state;
    for (int reg = 0; reg < NUMBER_OF_INT_WORK_REG; ++reg) drop_ireg(e.state, reg);
    const local_entry *homeless[NUMBER_OF_INT_WORK_REG];
    int n_homeless = 0;
    for (int i = 0; i < level->n_int_local && e.room > 0; ++i) {
        const local_entry &local = level->int_local_tbl[i];
        if (!e.is_live(local.idx)) continue;
        --e.room;
        const int reg = query_int_oprnd(e.ia, {OP_KIND_LOCAL, OP_TYPE_INT, 0, local.idx, nullptr});
        if (reg >= 0 && is_set(e.regs, reg))
            e.assign(reg, local.idx,
                     is_set(before.curr_int_reg_status.dirty, reg) || local.attrib & LREG_WRITTEN);
        else
            homeless[n_homeless++] = &local;
    }
    for (int i = 0; i < n_homeless; ++i) {
        const uint32_t free = e.regs & ~e.taken();
        const int reg = 31 - __builtin_clz(free);  // calls keep the last ones
        e.assign(reg, homeless[i]->idx, homeless[i]->attrib & LREG_WRITTEN);
    }
    // What else is in registers stays there while the level does not need them.
    for (int reg = NUMBER_OF_INT_WORK_REG - 1; reg >= 0 && e.room > 0; --reg) {
        const op_desc &op = before.curr_int_reg[reg];
        if (!is_op_local(op) || is_set(e.taken(), reg) || !is_set(e.regs, reg)) continue;
        if (query_saved_int_oprnd(e.state, op) >= 0) continue;
        e.assign(reg, op.value, is_set(before.curr_int_reg_status.dirty, reg));
        --e.room;
    }
}

// A local that is a float here and a double there has no register.
bool has_one_fp_type(const local_entry *table, int n, const local_entry &e) {
    const uint32_t kinds = e.attrib & LREG_FP_KINDS;
    if (kinds == LREG_FLOAT_TYPE) return true;
    if (kinds != LREG_DOUBLE1_TYPE) return false;
    const auto is_second = [&](const local_entry &other) {
        return other.idx == e.idx + 1 && (other.attrib & LREG_FP_KINDS) == LREG_DOUBLE2_TYPE;
    };
    return std::any_of(table, table + n, is_second);
}

// Two places remain for an operation's values, three for exp, log and pow. Constants get none: an operation
// takes them from memory for nothing.
void assign_fp_registers(LevelEntry &e, const loopattribute *level) {
    const auto needs_room = [](const bbattribute *bb) { return bb->attr & BBATTR_DOUBLE_EXP; };
    const int most = std::any_of(level->bb_table, level->bb_table + level->n_bb, needs_room) ? 5 : 6;
    drop_fp_stack(e.state);
    int &n = e.state->hw_fp_stack_top;
    for (int i = 0; i < level->n_fp_local && n < most; ++i) {
        const local_entry &local = level->fp_local_tbl[i];
        if (!e.is_live(local.idx) || !has_one_fp_type(level->fp_local_tbl, level->n_fp_local, local))
            continue;
        const OpType type = local.attrib & LREG_FLOAT_TYPE ? OP_TYPE_FLOAT : OP_TYPE_DOUBLE;
        e.state->curr_fp_reg[n] = {OP_KIND_LOCAL, type, 0, local.idx, nullptr};
        set_status(e.state->curr_fp_reg_status, n,
                   PS_U | PS_IN_USE | PS_VALID | (local.attrib & LREG_WRITTEN ? PS_DIRTY : 0));
        ++n;
    }
    e.state->N_FP_CACHE_REG = n;
}

reg_info *level_entry_state(inst_attr *ia, const bbattribute *to, const loopattribute *level) {
    jit_assert(!Is_intry_bbattr(to));  // a handler would miss what only registers hold when the loop begins
    const bool calls = holds_calls(level);
    const uint32_t regs = calls            ? CALLEE_SAVED_REGS
                          : divides(level) ? ANY_REG & ~(RM_EAX | RM_EDX)
                                           : uint32_t{ANY_REG};
    // The others are for the level's own values, which always get two.
    const int n_regs = __builtin_popcount(regs), others = NUMBER_OF_INT_WORK_REG - n_regs;
    const int own = std::max<int>(level->max_inner_ints, 2) - others;
    LevelEntry e = {ia, to, state_for(ia, to), regs, std::clamp(n_regs - own, 1, n_regs)};
    if (level->int_local_tbl) assign_int_registers(e, level);
    if ((calls && needs_empty_fp_stack(level)) || !level->fp_local_tbl)
        drop_fp_stack(e.state);
    else
        assign_fp_registers(e, level);
    return e.state;
}

// ================ Any other block

void copy_fp_stack(reg_info *state, const reg_info *from) {
    std::copy_n(from->curr_fp_reg, NUMBER_OF_FP_WORK_REG, state->curr_fp_reg);
    state->curr_fp_reg_status = from->curr_fp_reg_status;
    state->hw_fp_stack_bottom = from->hw_fp_stack_bottom;
    state->hw_fp_stack_top = from->hw_fp_stack_top;
    state->N_FP_CACHE_REG = from->N_FP_CACHE_REG;
}

// The block goes on with the values that it may read and its first predecessor leaves on the stack, in the
// order that is left when the top takes the place of each that goes, and with room for its own.
void add_current_fp_values(const inst_attr *ia, const bbattribute *to, reg_info *state) {
    constexpr int MOST = NUMBER_OF_FP_WORK_REG - 3;
    const auto overlaps = [](const op_desc &a, const op_desc &b) {
        return is_op_local(a) && a.value <= b.value + is_op_double(b) && b.value <= a.value + is_op_double(a);
    };
    const auto is_taken = [&](const op_desc &op) {
        const op_desc *homes = state->curr_fp_reg;
        return std::any_of(homes, homes + state->hw_fp_stack_top,
                           [&](auto &home) { return overlaps(home, op); });
    };
    int slots[NUMBER_OF_FP_WORK_REG], n = 0;
    for (int p = std::max(ia->hw_fp_stack_bottom, ia->N_FP_CACHE_REG); p < ia->hw_fp_stack_top; ++p)
        slots[n++] = fp_slot(p);
    for (int i = n - 1; i >= 0; --i) {
        const op_desc &op = freg_op(ia, slots[i]);
        const bool goes_on = is_op_local(op) && has_value(ia->curr_fp_reg_status, slots[i]) &&
                             is_entry_live_local(ia, to->bb_id, op.value) && !is_taken(op);
        if (!goes_on) slots[i] = slots[--n];
    }
    for (int i = 0; i < n && state->hw_fp_stack_top < MOST; ++i) {
        const op_desc &op = freg_op(ia, slots[i]);
        if (is_taken(op)) continue;
        const int top = state->hw_fp_stack_top++;
        const bool dirty = is_set(ia->curr_fp_reg_status.dirty, slots[i]) && may_be_dirty(ia, to, op.value);
        state->curr_fp_reg[top] = {OP_KIND_LOCAL, op.type, 0, op.value, nullptr};
        set_status(state->curr_fp_reg_status, top, PS_U | PS_IN_USE | PS_VALID | (dirty ? PS_DIRTY : 0));
    }
}

reg_info *joined_state(inst_attr *ia, const bbattribute *to) {
    reg_info *state = state_for(ia, to);
    if (const reg_info *home = home_state(ia, to))
        copy_fp_stack(state, home);
    else
        drop_fp_stack(state);
    add_current_fp_values(ia, to, state);
    return state;
}

void fix_entry_state(inst_attr *ia, int from, int to) {
    bbattribute *bb = ia->BB_tbl[to];
    if (bb->reg_info) return;
    const loopattribute *level = level_of(ia, bb);
    const bool enters_level = level && level->ent == to && !is_within(level, bb, ia->BB_tbl[from]);
    bb->reg_info = enters_level ? level_entry_state(ia, bb, level) : joined_state(ia, bb);
}

// How often the block's loop level or tile uses each local decides which value makes room for another.
void set_local_table(inst_attr *ia, const bbattribute *bb) {
    ia->INT_LOCAL_TBL = nullptr;
    ia->N_INT_LOCAL = 0;
    if (const loopattribute *level = level_of(ia, bb)) {
        ia->INT_LOCAL_TBL = level->int_local_tbl;
        ia->N_INT_LOCAL = level->n_int_local;
    } else if (bb->tile_id != NON_TILE_ID) {
        const tileinformation &tile = ia->minfo->tile_table[bb->tile_id - 1];
        ia->INT_LOCAL_TBL = tile.int_local_tbl;
        ia->N_INT_LOCAL = tile.n_int_local;
    }
}

}  // namespace

void prepare_reg_alloc(inst_attr *ia) {
    const bbattribute *entry = ia->BB_tbl[0];
    print_codefile_ia(ia, "REG: prepare_reg_alloc, n_fwd_entry=%d\n", entry->n_fwd_entry);
    reg_info *empty = save_register_info(ia);
    jit_assert(!empty->curr_int_reg_status.in_use && !empty->curr_fp_reg_status.in_use);
    for (int i = 0; i < entry->n_fwd_entry; ++i) ia->BB_tbl[std::abs(entry->fwd_entry[i])]->reg_info = empty;
    for (bbattribute *bb : reachable_blocks(ia->minfo))
        if (bb->attr2 & BBATTR2_JSR_RETURN) bb->reg_info = empty;
}

void BB_reg_initialize(inst_attr *ia, int bb) {
    print_codefile_ia(ia, "REG: BB_reg_initialize, bbidx=%d\n", bb);
    const bbattribute *block = ia->BB_tbl[bb];
    jit_assert(block->reg_info);
    restore_register_info(ia, block->reg_info);
    const reg_info *home = home_state(ia, block);
    if (home) std::copy_n(home->curr_int_reg, NUMBER_OF_INT_WORK_REG, ia->init_int_reg);
    ia->init_int_reg_status = home ? home->curr_int_reg_status : reg_status{};
    ia->INT_STACK_TOP = ia->FP_STACK_TOP = ia->TRACE_STACK_TOP = 0;
    if (ia->next_use) {
        std::fill_n(ia->last_access, ia->minfo->nlocals, 0);
        std::transform(block->meantime_in, block->meantime_in + ia->minfo->nlocals, ia->next_use,
                       [](int16_t distance) { return distance < 0 ? MEANTIME_FAR : distance; });
    }
    set_local_table(ia, block);
}

void BB_reg_finalize(inst_attr *ia, int from, int to) {
    print_codefile_ia(ia, "REG: BB_reg_finalize, curr_bbidx0=%d, succ_bbidx=%d\n", from, to);
    if (to < 0) return BB_flush_registers(ia, false);  // nobody knows where a subroutine goes on
    fix_entry_state(ia, from, to);
    gen_change_registers_for_block(ia, to);
}

bool BB_set_register_info(inst_attr *ia, int from, int to) {
    print_codefile_ia(ia, "REG: BB_set_register_info, curr_bbidx=%d, succ_bbidx=%d\n", from, to);
    fix_entry_state(ia, from, to);
    return is_ready_for_block(ia, to);
}

bool BB_go_over(inst_attr *ia, int to, int other) {
    const reg_info *state = ia->BB_tbl[to]->reg_info;
    // Dead in `to`, a value is dropped, or its place holds anything; and loading a constant may change the
    // flags.
    const auto forbids = [&](const op_desc &op) {
        return !is_op_local(op) ||
               (is_entry_live_local(ia, other, op.value) && !is_entry_live_local(ia, to, op.value));
    };
    for (int reg : set_bits(ia->curr_int_reg_status.in_use))
        if (is_op_local(ireg_op(ia, reg)) && forbids(ireg_op(ia, reg))) return false;
    for (int slot : set_bits(ia->curr_fp_reg_status.in_use))
        if (is_op_local(freg_op(ia, slot)) && forbids(freg_op(ia, slot))) return false;
    for (int reg : set_bits(state->curr_int_reg_status.in_use))
        if (forbids(state->curr_int_reg[reg])) return false;
    for (int slot : set_bits(state->curr_fp_reg_status.in_use))
        if (forbids(state->curr_fp_reg[slot])) return false;
    print_codefile_ia(ia, "REG: BB_go_over, succ_bbidx=%d\n", to);
    gen_change_registers_for_block(ia, to);
    restore_register_info(ia, state);
    return true;
}
