// Each operation of a block, in order, to its code sequence; and the ends of blocks.

#include "sequences/dispatch.h"

#include <cstdlib>
#include <utility>

#include "dump/dump.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/address_map.h"
#include "x86/line_map.h"
#include "sequences/joined.h"
#include "sequences/sequences.h"

// ================ Traces

static void print_block(const inst_attr *ia, const bbattribute *bb) {
    if (!ia->listing) return;
    const auto mark = [](uint32_t word, uint32_t bit, char letter) { return word & bit ? letter : ' '; };
    const uint32_t a = bb->attr, b = bb->attr2;
    print_codefile_ia(ia,
                      "BB[%3d]%c%c%c%c%c%c%c%c%c%c%c%c: nBwd=%d, loopID=%d, tileID=%d, nInvk=%d, spOfs=%d, "
                      "cSz=%d\n",
                      bb->bb_id, mark(a, BBATTR_LOOP_ENTRY_POINT, 'E'), mark(a, BBATTR_LOOP_EXIT_POINT, 'X'),
                      mark(a, BBATTR_LOOP_REGION_TOP, 'T'), mark(a, BBATTR_LOOP_REGION_BOTTOM, 'B'),
                      mark(a, BBATTR_WITHIN_LOOP, 'I'), mark(a, BBATTR_WITHIN_INVALID_LOOP, '*'),
                      mark(a, BBATTR_WITHIN_EXCEPTION_HANDLE_CODE, 'H'), ' ',
                      mark(a, BBATTR_WITHIN_TRY_RANGE, 't'), mark(a, BBATTR_ALIGN, 'a'),
                      mark(b, BBATTR2_ENDS_IN_THROW, 'w'), mark(b, BBATTR2_PASSES_CALL, 'c'), bb->n_bwd_entry,
                      bb->loop_id, bb->tile_id, bb->n_invoke_bb, bb->initial_sp_offset, bb->n_code);
}

static void print_operation(const inst_attr *ia, cattr **slot) {
    const cattr *c = *slot;
    map_operation(ia, c);
    if (!ia->listing) return;
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    print_codefile_ia(ia, "GEN_Q: %s (idx: %d)\n", opc_name_table[Get_OPC(c)] + 4, ia->codeattr_idx);
    dump_one_codeattr(ia->minfo, ia->minfo->code_file, bb->bb_id, ia->codeattr_idx, ia->codeattr_idx,
                      bb->attr, bb->mb->fb.clazz->constantpool, slot, false);
}

// ================ Operations

namespace {

struct Operation {
    inst_attr *ia;
    cattr **slot;
    cattr *c;

    op_desc int_dst() const { return set_operand_int(c, dest_cattr(c)); }
    op_desc int1() const { return set_operand_int(c, src1_cattr(c)); }
    op_desc int2() const { return set_operand_int(c, src2_cattr(c)); }
    op_pair long_dst() const { return set_operand_long(c, dest_cattr(c)); }
    op_pair long1() const { return long_source(src1_cattr(c)); }
    op_pair long2() const { return long_source(src2_cattr(c)); }
    // The constant of a folded LCONST stands for its local, and so does the int that a folded I2L widens.
    op_pair long_source(const dunit *operand) const {
        const op_pair value = set_operand_long(c, operand);
        cattr **load = memop_is_used(ia, value.low, slot);
        if (load && Get_OPC(*load) == OPC_I2L) return {set_operand_int(*load, src1_cattr(*load)), VACANT_OP};
        return load && Get_OPC(*load) == OPC_LCONST ? set_operand_long(*load, src1_cattr(*load)) : value;
    }
    op_desc fp_dst() const { return set_operand_fp(c, dest_cattr(c)); }
    op_desc fp1() const { return set_operand_fp(c, src1_cattr(c)); }
    op_desc fp2() const { return set_operand_fp(c, src2_cattr(c)); }
    // Any type: a long in both words, all others in the low one.
    op_pair any(const dunit *operand) const {
        const QuadType type = Get_type_dunit(operand);
        if (type == QTYPE_LONG) return set_operand_long(c, operand);
        return {is_fp_type(type) ? set_operand_fp(c, operand) : set_operand_int(c, operand), VACANT_OP};
    }
    int subop() const { return Get_SUBOP(c); }
};

// An optimiser has made what no sequence emits yet.
[[noreturn]] void give_up_operation(const Operation &o) {
    print_codefile_ia(o.ia, "Bad Single OPCODE found (opcode no=%d at %x)\n", Get_OPC(o.c),
                      o.c->bytecode_index);
    give_up_method("an operation without code");
}

int element_kind(int element_type) {
    switch (element_type) {
        case T_OBJECT:
            return IALOAD_OP_A;
        case T_BOOLEAN:
        case T_BYTE:
            return IALOAD_OP_B;
        case T_SHORT:
            return IALOAD_OP_S;
        case T_CHAR:
            return IALOAD_OP_C;
        default:
            return IALOAD_OP_I;
    }
}

void emit_element_store(const Operation &o) {
    op_desc ops[4];  // array, index, value
    set_operand_list(o.c, ops, 4);
    const int opc = Get_OPC(o.c);
    const bool by_address = opc == OPC_EASTORE;
    const int kind = opc == OPC_IASTORE   ? Get_TYPE(o.c)
                     : opc == OPC_AASTORE ? int{IALOAD_OP_A}
                     : by_address         ? element_kind(Get_TYPE(o.c)) | ELEMENT_BY_ADDRESS
                                          : 0;
    if (!is_op_vacant(ops[3]))
        gen_astore_long(o.ia, kind, ops[0], ops[1], {ops[2], ops[3]}, o.slot);
    else if (is_op_fp_kind(ops[2]))
        gen_astore_fp(o.ia, kind, ops[0], ops[1], ops[2], o.slot);
    else
        gen_astore_int(o.ia, kind, ops[0], ops[1], ops[2], o.slot);
}

void emit_element_load(const Operation &o) {
    const QuadType type = GET_TYPE_DEST(o.c);
    if (type == QTYPE_LONG)
        gen_aload_long(o.ia, o.long_dst(), o.int1(), o.int2(), o.slot);
    else if (is_fp_type(type))
        gen_aload_fp(o.ia, o.fp_dst(), o.int1(), o.int2(), o.slot);
    else
        gen_aload_int(o.ia, o.int_dst(), o.int1(), o.int2(), o.slot);
}

void emit_invoke(const Operation &o) {
    // Only a virtual call has an operand that is no argument: what it dispatches on.
    op_desc receiver = VACANT_OP;
    for_each_source(o.c, [&](const dunit *source) {
        if (is_local_dunit(source)) receiver = set_operand_int(o.c, source);
    });
    const uint32_t arguments = prepare_call(o.ia, o.slot, receiver);
    if (Is_UnResolve(o.c))
        gen_unresolved_invoke(o.ia, receiver, o.slot);
    else
        gen_resolved_invoke(o.ia, receiver, arguments, o.slot);
    release_call_arguments(o.ia, o.slot);
    gen_invoke_result(o.ia, o.any(dest_cattr(o.c)), o.slot);
}

// One word after the other, the last one first.
void emit_argument_copy(const Operation &o) {
    const op_pair dst = o.any(dest_cattr(o.c)), src = o.any(src1_cattr(o.c));
    if (GET_TYPE_DEST(o.c) == QTYPE_LONG) {
        gen_argcopy(o.ia, dst.low, src.low, o.slot);
        gen_argcopy(o.ia, dst.high, src.high, o.slot);
    } else {
        gen_argcopy(o.ia, dst.low, src.low, o.slot);
    }
    gen_register_arguments(o.ia, o.slot);
}

void emit_received_argument(const Operation &o) {
    const op_pair local = o.any(dest_cattr(o.c)), argument = o.any(src1_cattr(o.c));
    if (GET_TYPE_DEST(o.c) == QTYPE_LONG) gen_receive_argument(o.ia, local.high, argument.high);
    gen_receive_argument(o.ia, local.low, argument.low);
}

// The subroutine finds everything in memory, and so does the block behind it.
void emit_jsr(const Operation &o) {
    const int exit = o.ia->minfo->n_bb - 1;
    const int behind = o.ia->BB_tbl[o.ia->current_bb]->fwd_entry[0];
    const op_desc address = o.int_dst();
    const int reg = _get_rd_int_oprnd(o.ia, address, true);
    if (behind == exit)  // it never returns
        gen_move_gr_i4(o.ia, ireg_to_reg(reg), 0);
    else
        gen_block_address(o.ia, ireg_to_reg(reg), behind);
    _assoc_int_oprnd(o.ia, address, reg);
    BB_reg_finalize(o.ia, o.ia->current_bb, -1);
    gen_jmp_to_bb(o.ia, JMP_UNCOND, Get_JSR_TARGET(o.c));
}

void emit_others(const Operation &o) {
    inst_attr *ia = o.ia;
    switch (Get_OTHERS_OP(o.c)) {
        case OTHERS_OP_RETURN:
            return gen_return_void(ia);
        case OTHERS_OP_RET: {
            BB_reg_finalize(ia, ia->current_bb, -1);
            const int reg = _get_rd_int_oprnd(ia, o.int1());
            gen_jmp_gr(ia, ireg_to_reg(reg));
            return _free_int_reg(ia, reg);
        }
        case OTHERS_OP_CHECKCLINITED:
            return gen_class_initialization(ia, o.slot);
        case OTHERS_OP_BREAKPOINT:
        case OTHERS_OP_NOP:
            return;
        default:
            give_up_operation(o);
    }
}

void emit_thrown(const Operation &o) {
    const int reg = _set_rd_int_oprnd(o.ia, o.int1(), RM_EAX);
    _free_int_reg(o.ia, reg);
    _flush_fp_regs(o.ia);
    gen_raise_object(o.ia);
}

void emit_select(const Operation &o) {
    op_desc ops[4];
    set_operand_list(o.c, ops, 4);
    gen_cmove_II(o.ia, o.int_dst(), ops[0], ops[1], ops[2], ops[3], o.slot);
}

void emit_fill(const Operation &o) {
    op_desc ops[3];
    set_operand_list(o.c, ops, 3);
    gen_array_fill(o.ia, ops[0], ops[1], ops[2], o.slot);
}

// Everything that does not end in a conditional jump.
void emit_operation(const Operation &o) {
    inst_attr *ia = o.ia;
    switch (Get_OPC(o.c)) {
        case OPC_OTHERS:
            return emit_others(o);
        case OPC_ILOAD:
        case OPC_ICONST:
        case OPC_ISTORE:
        case OPC_IMOVE:
        case OPC_ALOAD:
        case OPC_ACONST:
        case OPC_ASTORE:
        case OPC_AMOVE:
        case OPC_ELOAD:
        case OPC_ESTORE:
            return gen_move_II(ia, o.int_dst(), o.int1(), true);
        case OPC_IOP2:
            if (is_done_later(ia, o.slot) || memop_will_be_used(ia, o.int_dst(), o.slot)) return;
            if (gen_joined_op2(ia, o.int_dst(), o.slot)) return;
            return gen_iop2(ia, o.subop(), o.int_dst(), o.int1(), o.int2(), o.slot);
        case OPC_IOP1:
            if (is_narrowed_by_store(ia, o.slot)) return gen_move_II(ia, o.int_dst(), o.int1(), true);
            return gen_iop1(ia, o.subop(), o.slot, o.int_dst(), o.int1());
        case OPC_LDCTABLE:
            return gen_ldctable(ia, o.int_dst(), o.int1(), o.slot);
        case OPC_PINDOWN:
            return gen_pindown(ia, o.int_dst(), o.int1());
        case OPC_ACMOVE_I:
        case OPC_ICMOVE_I:
            return emit_select(o);

        case OPC_LCONST:
            if (memop_will_be_used(ia, o.long_dst().low, o.slot)) return;
            [[fallthrough]];
        case OPC_LLOAD:
        case OPC_LSTORE:
        case OPC_LMOVE:
            return gen_move_LL(ia, o.long_dst(), o.long1());
        case OPC_LOP2:
            return gen_long_op2(ia, o.subop(), wanted_words(ia, o.slot), o.long1(), o.long2(), o.slot);
        case OPC_LOP15:
            return gen_long_shift(ia, o.subop(), wanted_words(ia, o.slot), o.long1(), o.int2(), o.slot);
        case OPC_LOP1:
            return gen_long_op1(ia, o.subop(), wanted_words(ia, o.slot), o.long1(), o.slot);
        case OPC_LCMP2:
            return gen_long_compare(ia, o.int_dst(), o.long1(), o.long2());

        case OPC_FLOAD:
        case OPC_FCONST:
        case OPC_FSTORE:
        case OPC_FMOVE:
        case OPC_DLOAD:
        case OPC_DCONST:
        case OPC_DSTORE:
        case OPC_DMOVE:
        case OPC_F2D:
        case OPC_D2F:
            return gen_fmove(ia, o.fp_dst(), o.fp1(), o.slot);
        case OPC_FOP2:
        case OPC_DOP2:
            return gen_fop2(ia, o.subop(), o.fp_dst(), o.fp1(), o.fp2(), o.slot);
        case OPC_FOP1:
        case OPC_DOP1:
            return gen_fop1(ia, o.subop(), o.fp_dst(), o.fp1(), o.slot);
        case OPC_FCMP2:
        case OPC_DCMP2:
            return gen_fcmp2(ia, o.c->index, o.int_dst(), o.fp1(), o.fp2(), o.slot);

        case OPC_I2L:
            if (memop_will_be_used(ia, o.long_dst().low, o.slot)) return;
            return gen_i2l(ia, o.long_dst(), o.int1());
        case OPC_L2I:
            return gen_l2i(ia, o.int_dst(), o.long1());
        case OPC_I2F:
        case OPC_I2D:
            return gen_i2fd(ia, o.fp_dst(), o.int1(), o.slot);
        case OPC_L2F:
        case OPC_L2D:
            return gen_l2fd(ia, o.fp_dst(), o.long1(), o.slot);
        case OPC_F2I:
        case OPC_D2I:
            return gen_f2i(ia, o.int_dst(), o.fp1(), o.slot);
        case OPC_F2L:
        case OPC_D2L:
            return gen_f2l(ia, o.long_dst(), o.fp1(), o.slot);

        case OPC_IALOAD:
        case OPC_LALOAD:
        case OPC_FALOAD:
        case OPC_DALOAD:
        case OPC_AALOAD:
        case OPC_EALOAD:
        case OPC_TARGETTYPELOAD:
            return emit_element_load(o);
        case OPC_IASTORE:
        case OPC_LASTORE:
        case OPC_FASTORE:
        case OPC_DASTORE:
        case OPC_AASTORE:
        case OPC_EASTORE:
            return emit_element_store(o);
        case OPC_EADDR:
            return gen_eaddr(ia, Get_TYPE(o.c), o.int_dst(), o.int1(), o.int2(), o.slot);
        case OPC_ARRAYLENGTH:
            return gen_arraylength(ia, o.int_dst(), o.int1(), o.slot);
        case OPC_SIZECHECK:
            return gen_sizecheck(ia, o.int1(), o.int2(), o.slot);
        case OPC_SIZECHECK_RANGE:
            return gen_sizecheck_range(ia, o.int1(), o.int2(), o.slot);
        case OPC_CLASSTYPECHECK:
            return gen_classtypecheck(ia, o.int1(), o.int2(), o.slot);
        case OPC_MEMSET:
            return emit_fill(o);
        case OPC_MEMCOPY:
            return gen_memcopy(ia, o.slot);

        case OPC_IGETFIELD:
        case OPC_LGETFIELD:
        case OPC_FGETFIELD:
        case OPC_DGETFIELD:
        case OPC_AGETFIELD:
            return gen_getfield(ia, o.any(dest_cattr(o.c)), o.int1(), o.slot);
        case OPC_IPUTFIELD:
        case OPC_LPUTFIELD:
        case OPC_FPUTFIELD:
        case OPC_DPUTFIELD:
        case OPC_APUTFIELD:
            return gen_putfield(ia, o.int1(), o.any(src2_cattr(o.c)), o.slot);
        case OPC_IGETSTATIC:
        case OPC_LGETSTATIC:
        case OPC_FGETSTATIC:
        case OPC_DGETSTATIC:
        case OPC_AGETSTATIC:
            return gen_getstatic(ia, o.any(dest_cattr(o.c)), o.slot);
        case OPC_IPUTSTATIC:
        case OPC_LPUTSTATIC:
        case OPC_FPUTSTATIC:
        case OPC_DPUTSTATIC:
        case OPC_APUTSTATIC:
            return gen_putstatic(ia, o.any(src1_cattr(o.c)), o.slot);

        case OPC_IINVOKE:
        case OPC_LINVOKE:
        case OPC_FINVOKE:
        case OPC_DINVOKE:
        case OPC_AINVOKE:
        case OPC_VINVOKE:
            return emit_invoke(o);
        case OPC_IARGCOPY:
        case OPC_LARGCOPY:
        case OPC_FARGCOPY:
        case OPC_DARGCOPY:
        case OPC_AARGCOPY:
            return emit_argument_copy(o);
        case OPC_ILOCALCOPY:
        case OPC_LLOCALCOPY:
        case OPC_ALOCALCOPY:
            return emit_received_argument(o);
        case OPC_NULLCHECK:
            return gen_null_check(ia, o.int1(), o.slot);
        case OPC_METHODTABLELOAD:
            return gen_methodtable_load(ia, o.int_dst(), o.int1(), o.slot);
        case OPC_METHODBLOCKLOAD:
            return gen_methodblock_load(ia, o.int_dst(), o.int1(), o.int2(), o.slot);

        case OPC_NEW:
            return gen_new(ia, o.int_dst(), o.slot);
        case OPC_NEWARRAY:
            return gen_newarray(ia, o.int_dst(), o.int1(), o.slot);
        case OPC_ANEWARRAY:
            return gen_anewarray(ia, o.int_dst(), o.int1(), o.slot);
        case OPC_MULTIANEWARRAY:
            return gen_multianewarray(ia, o.int_dst(), o.slot);
        case OPC_CHECKCAST:
            return gen_checkcast(ia, o.int1(), o.slot);
        case OPC_INSTANCEOF:
            return gen_instanceof(ia, o.int_dst(), o.int1(), o.slot);
        case OPC_MONITOR:
            return gen_monitor(ia, o.int1(), o.slot);
        case OPC_SYNCENTER:
            return gen_sync_enter(ia, o.slot);
        case OPC_SYNCEXIT:
            return gen_sync_exit(ia, o.slot);
        case OPC_SCONST:
            return gen_sconst(ia, o.int_dst(), o.slot);
        case OPC_CLSINITIALIZE:
            return gen_class_initialization(ia, o.slot);

        case OPC_OBJECTLINK:
            print_codefile_ia(ia, "-- catcher entry point\n");
            return gen_catch_receive(ia, o.int_dst());
        case OPC_ATHROW:
            return emit_thrown(o);
        case OPC_JSR:
            return emit_jsr(o);
        case OPC_GOTO:
        case OPC_SPSET:
            return;

        case OPC_IRETURN:
        case OPC_ARETURN:
            return gen_return_int(ia, o.int1(), o.slot);
        case OPC_LRETURN:
            return gen_return_long(ia, o.long1(), o.slot);
        case OPC_FRETURN:
        case OPC_DRETURN:
            return gen_return_fp(ia, o.fp1(), o.slot);
        default:
            give_up_operation(o);
    }
}

// ================ Ends of blocks

// The compare; the condition on which the branch is taken when `kind` holds.
int emit_compare(const Operation &o, int kind) {
    inst_attr *ia = o.ia;
    switch (Get_OPC(o.c)) {
        case OPC_ICMP1:
            if (gen_test_of_bits(ia, o.slot)) return kind;
            if (has_flags_of_operand(ia, o.slot)) {
#if KESTR_DEBUG  // foreseen from the operation, not from its code
                const int reg = query_int_oprnd(ia, o.int1());
                jit_assert(reg < 0 || ia->flags_of & ireg_mask(reg));
#endif
                invalidate_lastuse_oprnd(ia, o.int1());
                return kind == JMP_LT ? JMP_S : kind == JMP_GE ? JMP_NSIGN : kind;
            }
            [[fallthrough]];
        case OPC_ACMP1:
            gen_cmp_II(ia, o.int1(), int_constant(0), o.slot, true);
            return kind;
        case OPC_ICMP2:
        case OPC_ACMP2: {
            const op_desc op1 = o.int1(), op2 = o.int2();
            const bool exchanged = is_op_immediate(op1) && !is_op_immediate(op2);
            gen_cmp_II(ia, exchanged ? op2 : op1, exchanged ? op1 : op2, o.slot, true);
            return exchanged ? mirror_jmp_cond(kind) : kind;
        }
        case OPC_LCMP2_JMP:
            return gen_long_compare_jump(ia, kind, o.long1(), o.long2(), o.slot);
        case OPC_FCMP2_JMP:
        case OPC_DCMP2_JMP:
            return gen_fcmp2_jmp(ia, o.c->index2, kind, o.fp1(), o.fp2(), o.slot);
        case OPC_METHODBLOCKCHECK:
            gen_methodblock_check(ia, o.int1(), o.slot);
            return kind;
        default:  // OPC_MTADDRESSCHECK
            gen_mtaddress_check(ia, o.int1(), o.slot);
            return kind;
    }
}

// The branch goes to the successor that is not emitted next; the comparison is reversed for it beforehand,
// since an unordered result is on neither side. A branch that closes a loop would pass a stub in each round:
// the registers are brought into the state of the next round before the jump, or, where the way out needs
// what that drops, the branch leaves the loop instead and the next round is reached in line.
void emit_branch(const Operation &o, const bbattribute *bb, int next) {
    inst_attr *ia = o.ia;
    jit_assert(bb->n_fwd_entry == 2);
    int fall = bb->fwd_entry[0], target = bb->fwd_entry[1], kind = Get_COMPARE(o.c);
    if (target == next && fall != next) {
        std::swap(fall, target);
        kind = negate_jmp_cond(kind);
    }
    int cond = emit_compare(o, kind);
    const bool closes_loop = target == bb->bb_id || ia->BB_tbl[target]->attr & BBATTR_MARKED;
    if (closes_loop && !BB_set_register_info(ia, bb->bb_id, target) && !BB_go_over(ia, target, fall)) {
        std::swap(fall, target);
        cond = negate_jmp_cond(cond);
    }
    gen_jmp_to_bb(ia, cond, target);
    gen_go_on_in_bb(ia, fall, next);
}

// Behind the block the local is `value`: itself, or its copy.
bool ends_with_value(const bbattribute *bb, const dunit *local, const dunit *value) {
    if (is_same_value(local, value)) return true;
    for (int i = bb->n_code - 1; i >= 0; --i) {
        const cattr *c = bb->code[i];
        const LocalWords written = words_of(dest_cattr(c));
        if (Get_REMOVED(c) || !(written.overlap(words_of(local)) || written.overlap(words_of(value))))
            continue;
        return does(c, P_COPIES) && is_same_value(dest_cattr(c), local) &&
               is_same_value(src1_cattr(c), value);
    }
    return false;
}

// Null raises there as it does at the test, on the same line.
bool begins_with_test(const bbattribute *general, const bbattribute *bb, const cattr *test) {
    int i = 0;
    while (i < general->n_code && Get_REMOVED(general->code[i])) ++i;
    return i < general->n_code && Get_OPC(general->code[i]) == OPC_METHODTABLELOAD &&
           general->code[i]->bytecode_index == test->bytecode_index &&
           ends_with_value(bb, src1_cattr(general->code[i]), src1_cattr(test));
}

// The test for null before a guard, which makes it itself: one instruction is both. Once it is a jump to the
// general call, that has to find the null, so the test must be that of the call.
cattr *test_before_guard(const inst_attr *ia, const bbattribute *bb) {
    int i = bb->n_code - 1;
    if (Get_OPC(bb->code[i]) != OPC_CHA_PATCH) return nullptr;
    do --i;
    while (i >= 0 && Get_REMOVED(bb->code[i]));
    cattr *c = i < 0 ? nullptr : bb->code[i];
    if (!c || Get_OPC(c) != OPC_NULLCHECK || !(c->quadruple.quad_flags2 & QF2_NULLCHECK)) return nullptr;
    const dunit *receiver = src1_cattr(c);
    const bool is_kept = is_local_dunit(receiver) && !Get_lastuse_tag(tag_dunit(receiver));
    return is_kept && begins_with_test(ia->BB_tbl[bb->fwd_entry[1]], bb, c) ? c : nullptr;
}

void emit_guard(const Operation &o, const bbattribute *bb, cattr *test, int next) {
    jit_assert(bb->n_fwd_entry == 2);
    if (test) enter_line(o.ia, test);
    const op_desc receiver = test ? set_operand_int(test, src1_cattr(test)) : VACANT_OP;
    gen_cha_patch(o.ia, o.c, receiver, bb->fwd_entry[1]);
    gen_go_on_in_bb(o.ia, bb->fwd_entry[0], next);
}

void emit_switch(const Operation &o, int next) {
    if (Get_SWITCH_OP(o.c) == SWITCH_OP_TABLE)
        gen_tableswitch(o.ia, o.int1(), next, o.slot);
    else
        gen_lookupswitch(o.ia, o.int1(), next, o.slot);
}

// The operation has emitted every jump that leaves its block.
bool ends_with_jumps(const cattr *last) {
    return Is_branch_cattr(last) || Get_OPC(last) == OPC_SWITCH || Is_return_cattr(last) ||
           Is_athrow_cattr(last) || Is_ret_cattr(last) || Get_OPC(last) == OPC_JSR;
}

// What a sequence leaves behind shows up in another one; so it is found here.
void check_after(const Operation &o) {
#if KESTR_DEBUG
    const reg_info &r = *o.ia;
    if (r.curr_int_reg_status.hot || r.curr_fp_reg_status.hot)
        std::fprintf(stderr, "%s %s holds registers %02x, x87 %02x\n", opc_name_table[Get_OPC(o.c)],
                     subop_name_table[Get_SUBOP(o.c) < N_SUBOPS ? Get_SUBOP(o.c) : 0],
                     r.curr_int_reg_status.hot, r.curr_fp_reg_status.hot);
    const LocalWords made = words_of(dest_cattr(o.c));
    std::fill_n(o.ia->lost + made.first, made.n, 0);  // an operation that always throws makes nothing
#endif
    jit_assert(!o.ia->curr_int_reg_status.hot && !o.ia->curr_fp_reg_status.hot);
}

// ================ Blocks

// A stop for the debugger at the start of the blocks from VORL_SKIPBBFROM to VORL_SKIPBBUPTO; one alone names
// a single block.
bool stops_at(const inst_attr *ia, int bb) {
    const int option = ia->minfo->method_attrib & MATTR_SUBOPTION;
    if (option != SUBOPT_DEBUGTRAP && option != SUBOPT_DEBUGLOOP) return false;
    const char *from = std::getenv("VORL_SKIPBBFROM"), *upto = std::getenv("VORL_SKIPBBUPTO");
    if (!from || !*from) from = upto;
    if (!upto || !*upto) upto = from;
    return from && *from && std::atoi(from) <= bb && bb <= std::atoi(upto);
}

void gen_debug_stop(inst_attr *ia) {
    constexpr int BREAKPOINT = 0xCC, JUMP[] = {0xEB, 0xFE};  // to itself
    if ((ia->minfo->method_attrib & MATTR_SUBOPTION) == SUBOPT_DEBUGTRAP) {
        _gen_raw_byte(ia, BREAKPOINT);
    } else {
        for (int byte : JUMP) _gen_raw_byte(ia, byte);
    }
}

void begin_block(inst_attr *ia, const bbattribute *bb) {
    print_block(ia, bb);
    ia->current_bb = bb->bb_id;
    if ((bb->attr & BBATTR_ALIGN) && (bb->attr & BBATTR_WITHIN_INNERMOST_LOOP)) {
        print_codefile_ia(ia, "-- aligning loop entry point\n");
        _gen_align(ia, 0, 16);
    }
    ia->bb_address[bb->bb_id] = ia->pass == 1 ? ia->byte_count : reinterpret_cast<uintptr_t>(ia->CP);
    if (current_sp_offset_ia_md(ia) != bb->initial_sp_offset)
        continue_at_sp_offset(ia, bb->initial_sp_offset);
    enter_scope(ia, bb->scope);
    BB_reg_initialize(ia, bb->bb_id);
    if (bb->attr2 & BBATTR2_BUILDS_FRAME) gen_frame(ia);
    if ((bb->attr & BBATTR_SET_TRY_REGION_NO) && ia->mb->exception_table_length)
        gen_init_try_region(ia, bb->try_region_no);
    if (stops_at(ia, bb->bb_id)) gen_debug_stop(ia);
    open_CS_scope(ia);
}

// Gives the last operation that is left, or null.
const cattr *emit_operations(inst_attr *ia, const bbattribute *bb, int next) {
    cattr *const test = test_before_guard(ia, bb);
    const cattr *last = nullptr;
    for (ia->codeattr_idx = 0; ia->codeattr_idx < bb->n_code; ++ia->codeattr_idx) {
        cattr **slot = bb->code + ia->codeattr_idx;
        const Operation o = {ia, slot, *slot};
        if (Get_REMOVED(o.c) || o.c == test) continue;
        last = o.c;
        enter_line(ia, o.c);
        print_operation(ia, slot);
        if (Get_OPC(o.c) == OPC_CHA_PATCH)
            emit_guard(o, bb, test, next);
        else if (Is_branch_cattr(o.c))
            emit_branch(o, bb, next);
        else if (Get_OPC(o.c) == OPC_SWITCH)
            emit_switch(o, next);
        else
            emit_operation(o);
        check_after(o);
        update_local_next_use(ia, o.c);
    }
    return last;
}

// Where the rounds of an interpreter begin: a short block with a large switch, to which most cases come back.
// It must have its code, so that all ways out of it are settled.
bool is_dispatcher(const bbattribute *bb) {
    constexpr int MOST_OPERATIONS = 16, LEAST_CASES = 5, LEAST_WAYS = 4;
    if (!(bb->attr & BBATTR_MARKED) || !Is_inloop_bbattr(bb) || bb->n_code > MOST_OPERATIONS ||
        bb->n_fwd_entry <= LEAST_CASES || bb->n_bwd_entry < LEAST_WAYS)
        return false;
    const cattr *last = last_code_bbattr(bb);
    return Get_OPC(last) == OPC_SWITCH && Get_SWITCH_OP(last) == SWITCH_OP_TABLE;
}

// The one to which the block jumps, or null.
const bbattribute *dispatcher_behind(const inst_attr *ia, const bbattribute *bb, int next) {
    if (bb->n_fwd_entry != 1 || bb->fwd_entry[0] == next) return nullptr;
    const bbattribute *to = ia->BB_tbl[bb->fwd_entry[0]];
    return to->try_region_no == bb->try_region_no && is_dispatcher(to) ? to : nullptr;
}

void check_size(const inst_attr *ia, const bbattribute *bb, int written) {
    if (ia->pass == 1) return;
    if (written > ia->bb_bytes[bb->bb_id])
        print_file(fault_history(), "Block %d of %s.%s%s: %d bytes counted, %d written\n", bb->bb_id,
                   ia->mb->fb.clazz->name, ia->mb->fb.name, ia->mb->fb.signature, ia->bb_bytes[bb->bb_id],
                   written);
    jit_assert(written <= ia->bb_bytes[bb->bb_id]);
}

// The processor guesses where a jump through a table goes by what that very jump did before. So each case has
// one of its own, in place of a jump to the one for all.
void repeat_dispatcher(inst_attr *ia, const bbattribute *bb) {
    const uint8_t *const start = ia->CP;
    const int32_t counted = ia->bb_bytes[bb->bb_id];
    ia->current_bb = bb->bb_id;
    enter_scope(ia, bb->scope);
    BB_reg_initialize(ia, bb->bb_id);
    open_CS_scope(ia);
    emit_operations(ia, bb, -1);
    close_CS_scope(ia);
    ia->bb_bytes[bb->bb_id] = counted;  // of one copy: each is as long
    check_size(ia, bb, ia->CP - start);
}

void emit_block(inst_attr *ia, bbattribute *bb, int next) {
    const uint8_t *const start = ia->CP;
    const CodeOfBlock here(ia, bb->bb_id);
    begin_block(ia, bb);
    const cattr *last = emit_operations(ia, bb, next);
    const bbattribute *dispatcher = nullptr;
    if (!last || !ends_with_jumps(last)) {
        jit_assert(bb->n_fwd_entry == 1);
        dispatcher = dispatcher_behind(ia, bb, next);
        gen_go_on_in_bb(ia, bb->fwd_entry[0], dispatcher ? dispatcher->bb_id : next);
    }
    close_CS_scope(ia);
    bb->attr |= BBATTR_MARKED;
    check_size(ia, bb, ia->CP - start);
    if (dispatcher) repeat_dispatcher(ia, dispatcher);
}

bool waits_for_code(const bbattribute *bb) {
    return bb->n_code && !Is_unreach_bbattr(bb) && !(bb->attr & BBATTR_MARKED);
}

}  // namespace

void emit_blocks(inst_attr *ia, const int32_t *list, int n) {
    for (int i = 0; i < n; ++i) {
        bbattribute *bb = ia->BB_tbl[list[i]];
        if (!waits_for_code(bb)) continue;
        int j = i + 1;
        while (j < n && !waits_for_code(ia->BB_tbl[list[j]])) ++j;
        emit_block(ia, bb, j < n ? list[j] : -1);
    }
    ia->current_bb = 0;
}
