// Arguments on their way into a call and out of the caller's hands, and what a virtual call dispatches on.

#include <algorithm>

#include "regs/regs.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/fp_operands.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// ================ Into a call

static void copy_to_slot(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot) {
    const int place = dst.trace_index;
    if (is_op_immediate(src)) return gen_move_stack_ival(ia, place, get_int_immval(src));
    const bool lies_in_frame = !is_cached_int_oprnd(ia, src) && !memop_is_used(ia, src, slot);
    if (lies_in_frame && gen_push_local(ia, place, src.value)) return;
    const int reg = read_source(ia, src, slot);
    gen_move_stack_ireg(ia, place, reg_to_ireg(reg));
    release(ia, reg);
}

static void copy_fp_to_slot(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot) {
    print_codefile_ia(ia, "gen_argcopy for float\n");
    if (gen_copy_fp_argument(ia, dst, src, slot)) return;
    gen_set_fp_result(ia, dst, get_fp_src_oprnd(ia, src, slot), true);
}

static bool is_passed_in_register(const op_desc &entry) {
    return is_op_int_kind(entry) && entry.value < N_PASSED_INT_REG;
}

void gen_argcopy(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **slot) {
    jit_assert(is_op_ST(dst) && !is_op_ST(src));
    if (is_passed_in_register(dst)) return;
    if (is_op_fp_kind(dst))
        copy_fp_to_slot(ia, dst, src, slot);
    else
        copy_to_slot(ia, dst, src, slot);
    invalidate_lastuse_oprnd(ia, src);
}

static bool is_argument_copy(const cattr *c) {
    return !Get_REMOVED(c) && (opc_within(c, OPC_IARGCOPY, OPC_DARGCOPY) || Get_OPC(c) == OPC_AARGCOPY);
}

// What the call behind the copies dispatches on.
static op_desc dispatched_value(const inst_attr *ia, cattr **slot) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    op_desc value = VACANT_OP;
    while (++slot < bb->code + bb->n_code && (Get_REMOVED(*slot) || !Is_invoke_cattr(*slot))) continue;
    if (slot == bb->code + bb->n_code) return value;
    for_each_source(*slot, [&](const dunit *source) {
        if (is_local_dunit(source)) value = set_operand_int(*slot, source);
    });
    return value;
}

// In a register of its own, on its way: the one in which it travels, when that is free.
static op_desc load_if_folded(inst_attr *ia, const op_desc &entry, const op_desc &value, cattr **slot) {
    if (!memop_is_used(ia, value, slot)) return value;
    const uint32_t own = reg_mask(ARGUMENT_REGS[entry.value]);
    const int reg = read_source(ia, value, slot, ia->curr_int_reg_status.in_use & own ? ANY_REG : own);
    return {OP_KIND_REGISTER, OP_TYPE_INT, 0, reg_to_ireg(reg), nullptr};
}

void gen_register_arguments(inst_attr *ia, cattr **slot) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    cattr **next = slot + 1, **const end = bb->code + bb->n_code;
    while (next < end && Get_REMOVED(*next)) ++next;
    if (next < end && is_argument_copy(*next)) return;

    argument_word words[N_PASSED_INT_REG];
    int n = 0;
    const auto add = [&](const op_desc &entry, const op_desc &value) {
        if (is_passed_in_register(entry)) words[n++] = {entry, load_if_folded(ia, entry, value, slot)};
    };
    for (; slot >= bb->code && (Get_REMOVED(*slot) || is_argument_copy(*slot)); --slot) {
        const cattr *c = *slot;
        if (Get_REMOVED(c) || is_fp_type(GET_TYPE_DEST(c))) continue;
        if (GET_TYPE_DEST(c) == QTYPE_LONG) {
            const op_pair entry = set_operand_long(c, dest_cattr(c)),
                          value = set_operand_long(c, src1_cattr(c));
            add(entry.high, value.high);
            add(entry.low, value.low);
        } else {
            add(set_operand_int(c, dest_cattr(c)), set_operand_int(c, src1_cattr(c)));
        }
    }
    if (n == 0) return;
    std::reverse(words, words + n);  // the highest entry first
    pass_in_registers(ia, {words, size_t(n)}, dispatched_value(ia, slot));
    for (int i = 0; i < n; ++i) invalidate_lastuse_oprnd(ia, words[i].value);
}

// ================ Out of the caller's hands

// A word that came on the stack is the local already.
void gen_receive_argument(inst_attr *ia, const op_desc &local, const op_desc &argument) {
    jit_assert(is_op_ST(argument));
    if (argument.value >= N_PASSED_INT_REG || is_op_vacant(local)) return;
    bind_result(ia, local, new_register(ia, reg_mask(ARGUMENT_REGS[argument.value])));
}

// ================ Dispatch

void gen_methodtable_load(inst_attr *ia, const op_desc &dst, const op_desc &object, cattr **slot) {
    if (throws_on_null(ia, object) || memop_will_be_used(ia, dst, slot)) return;
    gen_load_value(ia, {dst, VACANT_OP}, word_memop(ia, object, offsetof(Object, methods)));
}

void gen_methodblock_load(inst_attr *ia, const op_desc &dst, const op_desc &table, const op_desc &index,
                          cattr **slot) {
    if (memop_will_be_used(ia, dst, slot)) return;
    gen_load_value(ia, {dst, VACANT_OP}, method_memop(ia, table, index));
}

// ================ Guards of inlined bodies: the branch follows

static void compare_with(inst_attr *ia, const op_desc &op, const void *expected, cattr **slot) {
    gen_cmp_II(ia, op, int_constant(intptr_t(expected)), slot, true);
}

static const methodblock *expected_method(cattr **slot) {
    const auto *mb = reinterpret_cast<const methodblock *>((*slot)->op2);
    jit_assert(mb != nullptr);
    return mb;
}

void gen_methodblock_check(inst_attr *ia, const op_desc &op, cattr **slot) {
    compare_with(ia, op, expected_method(slot), slot);
}
void gen_mtaddress_check(inst_attr *ia, const op_desc &op, cattr **slot) {
    compare_with(ia, op, expected_method(slot)->fb.clazz->cbMethodTable, slot);
}
