// The words of a call that travel in registers move there all at once.
//
// One after the other they would displace each other, and pass through memory when registers are scarce.

#include <algorithm>
#include <bit>

#include "ir/effects.h"
#include "regs/reg_state.h"
#include "x86/emit.h"
#include "x86/moves.h"

namespace {

using Words = std::span<const argument_word>;

int register_of(const argument_word &word) { return reg_to_ireg(ARGUMENT_REGS[word.entry.value]); }

bool dies_here(Words words, const op_desc &op) {
    return std::any_of(words.begin(), words.end(), [&](const argument_word &word) {
        return is_same_op(word.value, op) && word.value.origin &&
               Get_lastuse_tag(tag_dunit(word.value.origin));
    });
}

// Where values may wait for the end of a call. Outside loops a register that the method has not used so far
// would cost more than memory does: whoever calls the method pays for its save. A method with handlers saves
// all.
uint32_t lasting_registers(const inst_attr *ia) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    if (Is_athrow_cattr(last_code_bbattr(bb))) return 0;
    return Is_inloop_bbattr(bb) || ia->mb->exception_table_length ? uint32_t{CALLEE_SAVED_REGS}
                                                                  : CALLEE_SAVED_REGS & ia->md.USE_REGS;
}

// Its former content goes to one of the others, or to memory.
void leave_register(inst_attr *ia, int reg, uint32_t refuges) {
    const int refuge = _search_free_ireg(ia, refuges, nullptr);
    if (refuge >= 0) {
        gen_move_ireg_ireg(ia, refuge, reg);
        _move_ireg_assoc(ia, refuge, reg);
    } else {
        _spillout_ireg(ia, reg, false);
    }
}

// Nobody reads the local before the next call.
bool waits_for_call(const inst_attr *ia, int local) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    for (int i = ia->codeattr_idx + 1; i < bb->n_code; ++i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        bool reads = false;
        for_each_source(c, [&](const dunit *source) { reads |= words_of(source).has(local); });
        if (reads) return false;
        if (Is_call_cattr(c)) return Is_invoke_cattr(c);
    }
    return false;
}

struct Move {
    int to, from;
};

// A register is written when nobody reads it any more. What is left are cycles, which exchanges resolve.
void move_all(inst_attr *ia, Move *moves, int n) {
    const auto is_read = [&](int reg) {
        return std::any_of(moves, moves + n, [reg](const Move &m) { return m.from == reg; });
    };
    while (n > 0) {
        Move *const end = moves + n;
        Move *next = std::find_if(moves, end, [&](const Move &m) { return !is_read(m.to); });
        if (next != end) {
            gen_move_ireg_ireg(ia, next->to, next->from);
        } else {
            next = moves;
            const Move done = *next;
            gen_xchg(ia, ireg_to_reg(done.to), ireg_to_reg(done.from));
            for (Move *m = moves; m != end; ++m)
                if (m->from == done.to) m->from = done.from;
        }
        *next = moves[--n];
        n = std::remove_if(moves, moves + n, [](const Move &m) { return m.to == m.from; }) - moves;
    }
}

}  // namespace

void pass_in_registers(inst_attr *ia, Words words, const op_desc &dispatched) {
    Move moves[N_PASSED_INT_REG];
    int n_moves = 0;
    uint32_t targets = 0, loaded = 0;
    for (const argument_word &word : words) {
        const int to = register_of(word), from = _query_int_oprnd(ia, word.value, true);
        targets |= ireg_mask(to);
        if (from < 0)
            loaded |= ireg_mask(to);
        else if (from != to)
            moves[n_moves++] = {to, from};
    }
    for (int reg : set_bits(targets & ia->curr_int_reg_status.in_use)) {
        const op_desc &op = ireg_op(ia, reg);
        // What the call dispatches on is still needed, all else where the call leaves it alone.
        if (!is_op_immediate(op) && !is_op_register(op) && !dies_here(words, op))
            leave_register(ia, reg, is_same_op(op, dispatched) ? ANY_REG & ~targets : lasting_registers(ia));
        vacate_ireg(ia, reg);
    }
    move_all(ia, moves, n_moves);
    for (const argument_word &word : words)
        if (is_op_register(word.value) && !is_set(targets, word.value.value))
            vacate_ireg(ia, word.value.value);
    for (const argument_word &word : words) {
        const int reg = register_of(word);
        if (is_set(loaded, reg)) _load_int_oprnd(ia, reg, word.value);
        make_work_ireg(ia, reg);
        _assoc_int_oprnd(ia, word.entry, reg);
    }
}

void make_room_for_argument(inst_attr *ia, const op_desc &value, uint32_t kept) {
    const uint32_t wished = wished_registers(value);
    if (!std::has_single_bit(wished) || is_cached_int_oprnd(ia, value)) return;
    const int reg = std::countr_zero(wished);
    const reg_status &s = ia->curr_int_reg_status;
    const op_desc &op = ireg_op(ia, reg);
    if (!is_set(s.in_use & s.valid, reg) || is_ireg_hot(ia, reg) || !is_op_local(op) ||
        !waits_for_call(ia, op.value))
        return;
    leave_register(ia, reg, lasting_registers(ia) & ~kept);
    vacate_ireg(ia, reg);
}
