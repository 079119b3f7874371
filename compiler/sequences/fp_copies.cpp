// Copies of floats and doubles that nobody computes with: by words, past the x87 unit.
//
// The bits stay what they are, and a word costs less than the conversion to the unit's format and back.

#include <cstring>

#include "ir/effects.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "sequences/accesses.h"
#include "sequences/fp_operands.h"
#include "sequences/joined.h"
#include "sequences/sources.h"
#include "trace/trace.h"
#include "x86/moves.h"

namespace {

int words_in(const op_desc &value) { return is_op_double(value) ? 2 : 1; }

// The local that holds word `i`, the lower one first.
int word_of_local(const op_desc &value, int i) { return value.value + words_in(value) - 1 - i; }

// Where the words are: behind an address, in a slot of the frame, or in the code.
struct Words {
    enum { ELSEWHERE, MEMORY, FRAME, CONSTANT } form;
    op_desc value;
    memop memory;
    int32_t constant[2];
};

Words find_words(inst_attr *ia, op_desc value, cattr **slot) {
    Words words = {Words::ELSEWHERE, value, {}, {}};
    if (cattr **load = memop_is_used(ia, value, slot)) {
        if (Get_OPC(*load) == OPC_F2D) return words;
        if (const op_desc copied = folded_copy(ia, value, slot); !is_op_vacant(copied)) {
            value = copied;
        } else {
            words.form = Words::MEMORY;
            memop_from_operand(ia, &words.memory, value, slot);
            return words;
        }
    }
    if (is_op_immediate(value)) {
        words.form = Words::CONSTANT;
        std::memcpy(words.constant, fp_constant(value), 4 * words_in(value));
    } else if (is_op_local(value) && query_fp_oprnd(ia, value) < 0) {
        words.form = Words::FRAME;
    }
    return words;
}

void load_word(inst_attr *ia, const Words &words, int i, int reg) {
    if (words.form == Words::FRAME)
        gen_move_ireg_local(ia, reg_to_ireg(reg), word_of_local(words.value, i));
    else if (i == 0)
        gen_move_gr_memop(ia, reg, words.memory);
    else
        gen_load_long_high(ia, reg, words.memory);
}

}  // namespace

bool gen_copy_fp_value(inst_attr *ia, const op_desc &value, const memop &to, cattr **slot) {
    if (!is_op_fp_kind(value) || memory_changed(*slot) == MEMORY_ALL)
        return false;  // a volatile one: at once
    const Words words = find_words(ia, value, slot);
    if (words.form == Words::ELSEWHERE) return false;
    if (words.form == Words::CONSTANT) {
        for (int i = 0; i < words_in(value); ++i) gen_store_constant(ia, to, i, words.constant[i]);
    } else {
        const int reg = new_register(ia);
        for (int i = 0; i < words_in(value); ++i) {
            load_word(ia, words, i, reg);
            gen_store_register(ia, to, i, reg);
        }
        release(ia, reg);
    }
    if (words.form == Words::MEMORY) {
        memop from = words.memory;
        memop_release(ia, &from);
    }
    return true;
}

bool gen_copy_fp_argument(inst_attr *ia, const op_desc &dst, const op_desc &value, cattr **slot) {
    const Words words = find_words(ia, value, slot);
    if (words.form == Words::ELSEWHERE || is_op_double(dst) != is_op_double(value)) return false;
    const int n = words_in(value), reg = words.form == Words::CONSTANT ? int{NO_REG} : new_register(ia);
    for (int i = n - 1; i >= 0; --i) {  // the stack grows downwards
        const int place = dst.trace_index + n - 1 - i;
        if (words.form == Words::CONSTANT) {
            gen_move_stack_ival(ia, place, words.constant[i]);
        } else {
            load_word(ia, words, i, reg);
            gen_move_stack_ireg(ia, place, reg_to_ireg(reg));
        }
    }
    if (reg) release(ia, reg);
    if (words.form == Words::MEMORY) {
        memop from = words.memory;
        memop_release(ia, &from);
    }
    return true;
}

bool gen_load_fp_into_frame(inst_attr *ia, const op_desc &dst, const memop &m, cattr **slot) {
    if (!is_op_fp_kind(dst) || !is_op_local(dst) || !is_only_copied(ia, slot)) return false;
    if (memory_changed(*slot) == MEMORY_ALL) return false;  // a volatile one: at once
    const int position = query_cached_fp_oprnd(ia, dst);
    if (0 <= position && position < ia->N_FP_CACHE_REG) return false;
    const int reg = new_register(ia);
    for (int i = 0; i < words_in(dst); ++i) {
        i == 0 ? gen_move_gr_memop(ia, reg, m) : gen_load_long_high(ia, reg, m);
        gen_move_local_ireg(ia, word_of_local(dst, i), reg_to_ireg(reg));
    }
    release(ia, reg);
    forget_overlapped_fp_values(ia, dst);
    if (position >= 0) forget_fp_value(ia, position);
    drop_dead_fp_values(ia);
    return true;
}
