// What stands around a call: arguments in their places, nothing else in registers that the callee destroys.
//
// Argument word w of a call lies in operand-stack slot w, word 0 highest; the integer words 0, 1 and 2 travel
// in eax, edx and ecx and leave their slots empty. When no other words are left the caller makes no room at
// all.

#include <algorithm>

#include "regs/regs.h"
#include "trace/trace.h"
#include "sequences/sequences.h"

struct CallWords {
    int integer, fp_values, all;
    bool only_registers() const { return all == integer && integer <= N_PASSED_INT_REG; }
};

static CallWords call_words(cattr *c) {
    CallWords words{};
    for_each_source(c, [&](const dunit *source) {
        if (Get_memclass_dunit(source) != MC_ARGUMENT) return;
        const QuadType type = Get_type_dunit(source);
        const int n = IS_2WORD(type) ? 2 : 1;
        words.all += n;
        if (is_fp_type(type))
            ++words.fp_values;
        else
            words.integer += n;
    });
    return words;
}

static int esp_between_operations(const inst_attr *ia) { return -get_frame_size(ia); }

static void move_esp(inst_attr *ia, int to) {
    const int diff = to - current_sp_offset_ia_md(ia);
    print_codefile_ia(ia, "alloc_regpass: diff=%d (target=%d, physical=%d)\n", diff, to,
                      current_sp_offset_ia_md(ia));
    if (diff != 0) gen_addsub_gr_i4(ia, diff > 0 ? gen_add : gen_sub, ESP, diff > 0 ? diff : -diff);
}

uint32_t prepare_call(inst_attr *ia, cattr **slot, const op_desc &receiver) {
    const CallWords words = call_words(*slot);
    const int in_registers = std::min(words.integer, N_PASSED_INT_REG);
    uint32_t arguments = 0;
    for (int i = 0; i < in_registers; ++i) {
        // A word that had to give way to later copies comes back.
        const int reg = reg_to_ireg(ARGUMENT_REGS[i]);
        op_desc word = VACANT_OP;
        for_each_source(*slot, [&](const dunit *source) {
            const unit &u = source->u;
            if (Get_memclass(u) != MC_ARGUMENT || is_fp_type(Get_type(u))) return;
            const int offset = i - u.d.data_pair.first;
            if (offset == 0 || (offset == 1 && IS_2WORD(Get_type(u))))
                word = {OP_KIND_STACK, OP_TYPE_INT, static_cast<int16_t>(u.d.data_pair.second + offset), i,
                        source};
        });
        _set_rd_int_oprnd(ia, word, ireg_mask(reg), ESCAPE_REGS);
        _assoc_int_oprnd(ia, word, reg, false, true);
        arguments |= ireg_mask(reg);
    }
    // What the call dispatches on need not pass through memory, nor outlive the call.
    uint32_t kept = arguments;
    if (is_op_local(receiver)) {
        const int reg = query_int_oprnd(ia, receiver);
        if (reg >= 0 && is_lastuse_oprnd(receiver)) kept |= ireg_mask(reg);
    }
    _flush_int_regs(ia, ESCAPE_REGS & ~kept, ALL_REGS);
    _flush_fp_regs(ia);
    if (!words.only_registers()) move_esp(ia, esp_between_operations(ia) - 4 * words.all);
    return arguments;
}

// Whether another call of the block soon wants room for its arguments.
static bool makes_room_again(const inst_attr *ia, cattr **slot) {
    constexpr int FARTHEST = 40;
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    cattr **const end = std::min(bb->code + bb->n_code, slot + FARTHEST);
    while (++slot < end)
        if (!Get_REMOVED(*slot) && Is_invoke_cattr(*slot) && !call_words(*slot).only_registers()) return true;
    return false;
}

void release_call_arguments(inst_attr *ia, cattr **slot) {
    const CallWords words = call_words(*slot);
    pop_stack(ia, words.integer, words.fp_values);
    if (current_sp_offset_ia_md(ia) == esp_between_operations(ia) || makes_room_again(ia, slot)) return;
    move_esp(ia, esp_between_operations(ia));
}
