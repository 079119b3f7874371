// Who makes the arguments of a call.
//
// An argument that is a constant, or a local that nobody changes up to the call, needs no local of its own in
// the inlined body, as long as the callee does not write its parameter.

#include <algorithm>

#include "inline/inliner.h"
#include "ir/signature.h"
#include "memory/bits.h"
#include "memory/pool.h"

constexpr int FARTHEST = 200;  // in operations: nobody looks further for who makes an argument

static Opcode store_opcode(char type) {
    switch (type) {
        case 'J':
            return OPC_LSTORE;
        case 'F':
            return OPC_FSTORE;
        case 'D':
            return OPC_DSTORE;
        case 'L':
        case '[':
            return OPC_ASTORE;
        default:
            return OPC_ISTORE;
    }
}

static bool is_wide(int store) { return store == OPC_LSTORE || store == OPC_DSTORE; }

// visit(local) for each local word that the operation writes.
template <typename Visit>
static void for_each_written_local(const cattr *c, Visit visit) {
    if (!does(c, P_WRITES_LOCAL)) return;
    visit(c->index);
    if (is_wide(Get_OPC(c))) visit(c->index + 1);
}

void analyze_parameters(methodinformation *callee) {
    const methodblock *mb = callee->mb;
    callee->code_for_args = wmem_new<uint8_t>(callee->wsid, mb->args_size + 1);
    callee->n_args = 0;
    if (!is_static(mb)) callee->code_for_args[callee->n_args++] = OPC_ASTORE;
    for (char type : parameters(mb->fb.signature))
        callee->code_for_args[callee->n_args++] = store_opcode(type);
    callee->defined_args = wmem_new<uint32_t>(callee->wsid, bit_words(callee->nlocals + 1));
    for (const bbattribute *bb : reachable_blocks(callee))
        for (int i = 0; i < bb->n_code; ++i)
            for_each_written_local(bb->code[i], [&](int local) { set_bit(callee->defined_args, local); });
}

StackEffect stack_effect(const cattr *c) {
    const OpcodeRow &op = opcode_table[Get_OPC(c)];
    if (Get_OPC(c) == OPC_ANYINVOKE) return {-1, 0};
    if (Is_invoke_cattr(c)) return {Get_INVOKE_ARGS(c), stack_words(op.pushes)};
    if (Get_OPC(c) == OPC_MULTIANEWARRAY) return {c->index2, 1};
    if (Get_OPC(c) == OPC_POPN) return {c->index, 0};
    if (Get_OPC(c) == OPC_OTHERS || Get_OPC(c) == OPC_GOTO) return {0, 0};
    if (*op.pops == '?' || *op.pushes == '?') return {-1, 0};
    return {stack_words(op.pops), stack_words(op.pushes)};
}

const int32_t *stack_heights(const methodinformation *m) {
    auto *heights = wmem_new<int32_t>(m->wsid_local, m->n_bb);
    std::fill_n(heights, m->n_bb, -1);
    heights[1] = 0;
    for (int i = 1; i < m->n_dfs_list - 1; ++i) {
        const bbattribute *bb = m->bb_table[m->dfs_list[i]];
        int height = heights[bb->bb_id];
        if (height < 0) return nullptr;
        for (int k = 0; k < bb->n_code; ++k) {
            const StackEffect effect = stack_effect(bb->code[k]);
            if (effect.pops < 0) return nullptr;
            height += effect.pushes - effect.pops;
        }
        if (height != 0 && bb->n_code > 0 && Is_return_cattr(last_code_bbattr(bb))) return nullptr;
        for (int k = 0; k < bb->n_fwd_entry; ++k) heights[bb->fwd_entry[k]] = height;
    }
    return heights;
}

namespace {

// What the operation at `i` says of the argument that it pushes alone.
int argument_flags(const inline_call *call, int i, const uint32_t *changed) {
    const cattr *c = call->site->bb->code[i];
    if (Is_load_cattr(c)) {
        const bool wide = Get_OPC(c) == OPC_LLOAD || Get_OPC(c) == OPC_DLOAD;
        const bool is_changed = get_bit(changed, c->index) || (wide && get_bit(changed, c->index + 1));
        const bool is_this = Get_OPC(c) == OPC_ALOAD && c->index == call->in->this_local;
        return ARG_LOAD | (is_changed ? 0 : ARG_UNCHANGED_LOAD) | (is_this ? ARG_NOT_NULL : 0);
    }
    // String constants belong to the constant pool of their class.
    return does(c, P_MAKES_CONSTANT) && Get_OPC(c) != OPC_SCONST ? ARG_CONSTANT : 0;
}

// The receiver of a constructor is the new object.
bool is_copy_of_new(cattr *const *code, int i) {
    return Get_OPC(code[i]) == OPC_DUP && i > 0 && Get_OPC(code[i - 1]) == OPC_NEW;
}

}  // namespace

void analyze_invoke_parameters(methodinformation *minfo, const inline_call *call) {
    mlist *site = call->site;
    const methodinformation *callee = call->callee;
    site->code_for_args = callee->code_for_args;
    site->parameters = nullptr;
    const int n = callee->n_args;
    if (n == 0) return;
    auto *info = static_cast<parameter_info *>(
        wmem_alloc(minfo->wsid_local, sizeof(parameter_info) + (n - 1) * sizeof(call_argument)));
    site->parameters = info;
    info->n = n;
    for (int i = 0; i < n; ++i) info->arguments[i].code_index = -1;

    auto *changed = wmem_new<uint32_t>(minfo->wsid_local, bit_words(minfo->nlocals));
    cattr *const *code = site->bb->code;
    int height = callee->mb->args_size;  // words from the first argument up
    int argument = n - 1, word = height - 1 - is_wide(callee->code_for_args[n - 1]);
    const int farthest = std::max(0, site->bcidx - FARTHEST);
    for (int i = site->bcidx - 1; i >= farthest && argument >= 0; --i) {
        const StackEffect effect = stack_effect(code[i]);
        if (effect.pops < 0) break;
        const int untouched = height - effect.pushes;
        while (argument >= 0 && word >= untouched) {
            call_argument &a = info->arguments[argument];
            const bool alone = word == untouched && effect.pops == 0 &&
                               effect.pushes == 1 + is_wide(callee->code_for_args[argument]);
            if (alone) {
                a.code_index = i;
                a.flags = argument_flags(call, i, changed);
            } else if (argument == 0 && word == height - 1 && is_copy_of_new(code, i)) {
                a.flags = ARG_NOT_NULL;
            }
            if (--argument >= 0) word -= 1 + is_wide(callee->code_for_args[argument]);
        }
        height = untouched + effect.pops;
        for_each_written_local(code[i], [&](int local) { set_bit(changed, local); });
    }

    for (int i = 0, first = 0; i < n; ++i) {
        call_argument &a = info->arguments[i];
        const bool wide = is_wide(callee->code_for_args[i]), is_receiver = i == 0 && !is_static(callee->mb);
        if (wide) a.flags |= ARG_TWO_WORDS;
        const bool reads_at_source = a.flags & ARG_UNCHANGED_LOAD || (a.flags & ARG_CONSTANT && !is_receiver);
        if (reads_at_source && !writes_argument(callee, first, wide)) a.flags |= ARG_ALIASABLE;
        first += 1 + wide;
    }
}
