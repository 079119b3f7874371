// Copies of floats that nobody computes with: as ints, past the x87 unit.
//
// That spares the conversion to the unit's format and back. Doubles go through the unit: two moves are no
// shorter, and a processor that loads what two stores have written waits for both to reach the cache.

#include <cstring>

#include "ir/effects.h"
#include "regs/regs.h"
#include "sequences/accesses.h"
#include "sequences/fp_operands.h"
#include "sequences/joined.h"
#include "sequences/sources.h"
#include "trace/trace.h"
#include "x86/line_map.h"
#include "x86/moves.h"

namespace {

bool is_float(const op_desc &op) { return is_op_fp_kind(op) && !is_op_double(op); }

// Where the value is: behind an address, in a slot of the frame, or in the code.
struct Word {
    enum { ELSEWHERE, MEMORY, FRAME, CONSTANT } form;
    op_desc value;
    memop memory;
    int32_t constant;
};

Word find_word(inst_attr *ia, op_desc value, cattr **slot) {
    Word word = {Word::ELSEWHERE, value, {}, 0};
    if (cattr **load = memop_is_used(ia, value, slot)) {
        if (Get_OPC(*load) == OPC_F2D) return word;
        if (const op_desc copied = folded_copy(ia, value, slot); !is_op_vacant(copied)) {
            value = copied;
        } else {
            word.form = Word::MEMORY;
            memop_from_operand(ia, &word.memory, value, slot);
            return word;
        }
    }
    word.value = value;
    if (is_op_immediate(value)) {
        word.form = Word::CONSTANT;
        std::memcpy(&word.constant, fp_constant(value), sizeof word.constant);
    } else if (is_op_local(value) && query_fp_oprnd(ia, value) < 0) {
        word.form = Word::FRAME;
    }
    return word;
}

// A work register with it.
int load_word(inst_attr *ia, const Word &word) {
    const int reg = new_register(ia);
    if (word.form == Word::FRAME)
        gen_move_ireg_local(ia, reg_to_ireg(reg), word.value.value);
    else
        gen_move_gr_memop(ia, reg, word.memory);
    leave_line_of_access(ia);
    return reg;
}

void release_word(inst_attr *ia, Word &word) {
    if (word.form == Word::MEMORY) memop_release(ia, &word.memory);
}

}  // namespace

bool gen_copy_fp_value(inst_attr *ia, const op_desc &value, const memop &to, cattr **slot) {
    if (!is_float(value) || memory_changed(*slot) == MEMORY_ALL) return false;  // a volatile one: at once
    Word word = find_word(ia, value, slot);
    if (word.form == Word::ELSEWHERE) return false;
    if (word.form == Word::CONSTANT) {
        gen_store_constant(ia, to, 0, word.constant);
    } else {
        const int reg = load_word(ia, word);
        gen_store_register(ia, to, 0, reg);
        release(ia, reg);
    }
    release_word(ia, word);
    return true;
}

bool gen_copy_fp_argument(inst_attr *ia, const op_desc &dst, const op_desc &value, cattr **slot) {
    if (!is_float(dst) || !is_float(value)) return false;
    Word word = find_word(ia, value, slot);
    if (word.form == Word::ELSEWHERE) return false;
    if (word.form == Word::CONSTANT) {
        gen_move_stack_ival(ia, dst.trace_index, word.constant);
    } else {
        const int reg = load_word(ia, word);
        gen_move_stack_ireg(ia, dst.trace_index, reg_to_ireg(reg));
        release(ia, reg);
    }
    release_word(ia, word);
    return true;
}

bool gen_load_fp_into_frame(inst_attr *ia, const op_desc &dst, const memop &m, cattr **slot) {
    if (!is_float(dst) || !is_op_local(dst) || !is_only_copied(ia, slot)) return false;
    if (memory_changed(*slot) == MEMORY_ALL) return false;  // a volatile one: at once
    const int position = query_cached_fp_oprnd(ia, dst);
    if (0 <= position && position < ia->N_FP_CACHE_REG) return false;
    const int reg = new_register(ia);
    gen_move_gr_memop(ia, reg, m);
    gen_move_local_ireg(ia, dst.value, reg_to_ireg(reg));
    release(ia, reg);
    forget_overlapped_fp_values(ia, dst);
    if (position >= 0) forget_fp_value(ia, position);
    drop_dead_fp_values(ia);
    return true;
}
