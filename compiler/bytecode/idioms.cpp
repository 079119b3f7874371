// The pass over the linked blocks, and how it edits them.

#include "bytecode/idioms.h"

#include <algorithm>
#include <utility>

int past_goto(const methodinformation *minfo, int bb) {
    const bbattribute *jump = minfo->bb_table[bb];
    return jump->n_code == 1 && Get_OPC(jump->code[0]) == OPC_GOTO ? jump->fwd_entry[0] : bb;
}

cattr *new_operation(methodinformation *minfo, Opcode opcode, int index) {
    auto *c = wmem_new<cattr>(minfo->wsid);
    c->attr = opcode;
    c->index = index;
    c->bytecode_index = -1;
    return c;
}

cattr *new_int_constant(methodinformation *minfo, int32_t value) {
    cattr *c = new_operation(minfo, OPC_ICONST);
    Set_IMM32(c, value);
    return c;
}

void replace_tail(methodinformation *minfo, bbattribute *bb, int kept, std::initializer_list<cattr *> tail) {
    const int n_code = kept + tail.size();
    auto **code = wmem_new<cattr *>(minfo->wsid, n_code);
    std::copy(tail.begin(), tail.end(), std::copy_n(bb->code, kept, code));
    minfo->n_code += n_code - bb->n_code;
    bb->code = code;
    bb->n_code = n_code;
}

void lead_to(methodinformation *minfo, bbattribute *bb, std::initializer_list<int32_t> successors) {
    const int32_t *old = bb->fwd_entry;
    int n_old = bb->n_fwd_entry;
    bb->n_fwd_entry = successors.size();
    bb->fwd_entry = wmem_new<int32_t>(minfo->wsid, successors.size());
    std::copy(successors.begin(), successors.end(), bb->fwd_entry);
    for (const int32_t to : successors) ++minfo->bb_table[to]->n_bwd_entry;
    // Blocks that are no longer reached wait in a list, linked by `pass_word`: there may be thousands in a
    // row.
    for (bbattribute *lost = nullptr;;) {
        for (int i = 0; i < n_old; ++i) {
            bbattribute *to = minfo->bb_table[old[i]];
            if (--to->n_bwd_entry > 0 || to == term_bb_minfo(minfo)) continue;
            to->attr |= BBATTR_UNREACHABLE_CODE;
            to->pass_word[0] = reinterpret_cast<uintptr_t>(lost);
            lost = to;
        }
        if (!lost) return;
        old = lost->fwd_entry;
        n_old = std::exchange(lost->n_fwd_entry, 0);
        replace_tail(minfo, lost, 0, {});
        lost = reinterpret_cast<bbattribute *>(lost->pass_word[0]);
    }
}

void replace_idioms(methodinformation *minfo) {
    // Where the interpreter enters, a block has an edge more than its predecessors show.
    if (Is_attr_minfo(minfo, MATTR_NO_OPTIMIZE | MATTR_TRANSFER_POINT)) return;
    constexpr int ADDED_STACK = 3;  // operands that were not on the stack together before
    if (minfo->maxstack > UINT16_MAX - ADDED_STACK || minfo->nlocals == UINT16_MAX) return;
    const bool operations = !(minfo->option_a & A_NPSEUDOOP);
    const bool tables = operations && !(minfo->option_b & B_NLDCTABLE);
    const bool chains = !(minfo->option_a & A_NSCEVAL);
    const int scratch = minfo->nlocals;
    bool any = false, uses_scratch = false;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (Get_OPC(last_code_bbattr(bb)) == OPC_SWITCH) {
            uses_scratch |= tables && convert_switch_to_table(minfo, bb, scratch);
        } else if (bb->n_fwd_entry == 2) {
            any |= (operations && convert_diamond(minfo, bb)) || (chains && short_circuit_or(minfo, bb));
        }
    }
    minfo->nlocals += uses_scratch;
    if (any || uses_scratch) minfo->maxstack += ADDED_STACK;
}
