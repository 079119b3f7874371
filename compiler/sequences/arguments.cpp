// Arguments on their way into a call and out of the caller's hands, and what a virtual call dispatches on.

#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/fp_operands.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// ================ Into a call

static void copy_to_slot(inst_attr *ia, const op_desc &dst, const op_desc &src) {
    const int slot = dst.trace_index;
    if (is_op_immediate(src)) return gen_move_stack_ival(ia, slot, get_int_immval(src));
    if (!is_cached_int_oprnd(ia, src) && gen_push_local(ia, slot, src.value)) return;
    const int reg = _get_rd_int_oprnd(ia, src);
    gen_move_stack_ireg(ia, slot, reg);
    _free_int_reg(ia, reg);
}

static void copy_fp_to_slot(inst_attr *ia, const op_desc &dst, const op_desc &src) {
    print_codefile_ia(ia, "gen_argcopy for float\n");
    gen_set_fp_result(ia, dst, get_loaded_fp_oprnd(ia, src), true);
}

void gen_argcopy(inst_attr *ia, const op_desc &dst, const op_desc &src, cattr **) {
    jit_assert(is_op_ST(dst) && !is_op_ST(src));
    if (is_op_fp_kind(dst))
        copy_fp_to_slot(ia, dst, src);
    else if (dst.value < N_PASSED_INT_REG)
        bind_result(ia, dst, change_operand(ia, src, dst, reg_mask(ARGUMENT_REGS[dst.value])));
    else
        copy_to_slot(ia, dst, src);
    invalidate_lastuse_oprnd(ia, src);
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
    const int offset = offsetof(methodtable, methods) + 4 * get_int_immval(index);
    gen_load_value(ia, {dst, VACANT_OP}, word_memop(ia, table, offset));
}

// ================ Guards of inlined bodies: the branch follows

static void compare_with(inst_attr *ia, const op_desc &op, const void *expected) {
    const int reg = read_operand(ia, op);
    gen_cmp_gr_i4(ia, reg, intptr_t(expected));
    release(ia, reg);
    invalidate_lastuse_oprnd(ia, op);
}

static const methodblock *expected_method(cattr **slot) {
    const auto *mb = reinterpret_cast<const methodblock *>((*slot)->op2);
    jit_assert(mb != nullptr);
    return mb;
}

void gen_methodblock_check(inst_attr *ia, const op_desc &op, cattr **slot) {
    compare_with(ia, op, expected_method(slot));
}
void gen_mtaddress_check(inst_attr *ia, const op_desc &op, cattr **slot) {
    compare_with(ia, op, expected_method(slot)->fb.clazz->cbMethodTable);
}
