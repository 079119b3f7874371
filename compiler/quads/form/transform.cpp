// What the stack form leaves implicit becomes operations of its own: checks, argument copies, dispatch, moves
// in place of dup and swap, the arrival of parameters and of a caught exception.
//
// Needs the stack tops of the operand-stack simulation. Leaves every block with a new list of operations that
// name their stack slots, `n_invoke`, `max_nargments`, and in `n_expand_locals_by_arg` how many locals move
// to the places that the quadruple form keeps for register parameters.

#include <algorithm>

#include "dump/dump.h"
#include "ir/signature.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "quads/form/transform.h"
#include "trace/trace.h"

// ---- Emission

static void clear_quadruple(cattr *c) {
    // Cleared before expansion because emit_copy duplicates the whole record: whatever stood in
    // the operands here would reappear in each operation made from it.
    quadruple_t &q = c->quadruple;
    q.quad_flags = q.quad_flags2 = 0;
    q.work.tag = 0;
    for (dunit *operand : {&q.destination, &q.source.s.first, &q.source.s.second}) {
        operand->u.tag = 0;
        operand->reg_mask = 0;
        operand->chain = 0;
    }
}

// Appends the pointer, not a copy of the record, so later changes to `c` still reach the block.
// Growing replaces `x.code`; hold on to the operations, not to places in the list.
void emit(Expansion &x, cattr *c) {
    if (x.n == x.capacity) {
        cattr **larger = wmem_new<cattr *>(x.minfo->wsid_local, 2 * x.capacity);
        std::copy(x.code, x.code + x.n, larger);
        x.code = larger;
        x.capacity *= 2;
    }
    x.code[x.n++] = c;
}

// The copy inherits stack tops, bytecode index and attributes from `x.c`, so `x.c` must be set
// first. The caller then fills in the slots, and changes the tops where they differ.
cattr *emit_copy(Expansion &x, int opcode) {
    cattr *copy = wmem_new<cattr>(x.minfo->wsid);
    *copy = *x.c;
    Set_OPC(copy, opcode);
    emit(x, copy);
    return copy;
}

void make_nop_op(cattr *c) {
    Set_OPC(c, OPC_OTHERS);
    Set_TYPE(c, OTHERS_OP_NOP);
}

cattr *emit_nop(Expansion &x) {
    cattr *nop = emit_copy(x, OPC_OTHERS);
    make_nop_op(nop);
    return nop;
}

// `deepest` counts slots, so it is one more than the highest slot in use. With `deepest` 2, slot 4
// gives a growth of 3 and a new `deepest` of 5; a `maxstack` of 4 then becomes 7. That may exceed
// the need, but it suffices as long as `maxstack` was not below the old `deepest`.
static void need_slot(methodinformation *minfo, int16_t &deepest, int slot) {
    if (deepest > slot) return;
    const int growth = slot + 1 - deepest;
    deepest = slot + 1;
    if (minfo->maxstack < deepest) minfo->maxstack += growth;
    jit_assert(minfo->maxstack >= deepest);
}

void need_int_slot(Expansion &x, int slot) { need_slot(x.minfo, x.bb->max_int_stack_index, slot); }
void need_fp_slot(Expansion &x, int slot) { need_slot(x.minfo, x.bb->max_fp_stack_index, slot); }

// ---- Parameters

struct Parameters {
    int int_words;  // the receiver included
    int fp_values;
};

// Copies the parameters that arrive in registers into their locals. Those on the stack are there already.
static Parameters emit_entry_copies(Expansion &x) {
    // `slot` numbers locals and `int_words` numbers integer argument words; they part at the first
    // floating-point parameter. For a static method with (IDJ), the int is word 0 in local 0, the
    // double takes locals 1 and 2, and the long is word 1 in local 3.
    const methodblock *mb = x.minfo->mb;
    Parameters seen{};
    int slot = 0;
    auto copy = [&](int opcode, QuadType type) {
        // Only the first word is tested, so a long that begins in the last register is copied as
        // well.
        if (seen.int_words >= N_PASSED_INT_REG) return;
        cattr *c = emit_copy(x, opcode);
        dest_cattr(c)->u.tag = quad_tag(MC_LOCAL, type);
        set_dest_slot(c, slot);
        src1_cattr(c)->u.tag = quad_tag(MC_ARGUMENT, type);
        src1_cattr(c)->u.d.data_pair = {static_cast<uint8_t>(seen.int_words), static_cast<uint8_t>(slot)};
    };
    // Counts go on when the registers are used up, since count_moving_locals must see that there
    // were too many.
    auto integer = [&](int opcode, QuadType type, int words) {
        copy(opcode, type);
        seen.int_words += words;
        slot += words;
    };
    if (!is_static(mb)) integer(OPC_ALOCALCOPY, QTYPE_OBJECT, 1);
    for (char type : parameters(mb->fb.signature)) {
        switch (type) {
            case 'B':
            case 'C':
            case 'I':
            case 'S':
            case 'Z':
                integer(OPC_ILOCALCOPY, QTYPE_INT, 1);
                break;
            case 'J':
                integer(OPC_LLOCALCOPY, QTYPE_LONG, 2);
                break;
            case 'L':
            case '[':
                integer(OPC_ALOCALCOPY, QTYPE_OBJECT, 1);
                break;
            case 'F':
            case 'D':
                // No copy is made here; the value is counted, and its locals are skipped so that
                // later parameters get the right slot.
                seen.fp_values++;
                slot += is_wide_type(type) ? 2 : 1;
                break;
            default:
                print_genfile_minfo(x.minfo, "%c\n", type);
                jit_assert(!"character of a signature");
        }
    }
    return seen;
}

// When all parameters come in registers the caller keeps no room for them: their locals move to a place in
// this frame.
static int count_moving_locals(Parameters parameters) {
    // Floating-point parameters only decide whether the locals move; the number returned is that
    // of the integer words alone.
    const int words = parameters.int_words;
    return words <= N_PASSED_INT_REG && parameters.fp_values <= N_PASSED_FP_REG ? words : 0;
}

// ---- Blocks

static int expand(Expansion &x) {
    // The range test relies on the dup opcodes and swap being numbered without a gap. Only a
    // shuffle can fail; the other ways end in 0.
    const int opc = Get_OPC(x.c);
    if (opc >= OPC_DUP && opc <= OPC_SWAP) return expand_shuffle(x);
    if (opc == OPC_POPN)
        expand_popn(x);
    else if (Is_invoke_cattr(x.c))
        expand_invoke(x);
    else if (!expand_checked(x))
        emit(x, x.c);
    return 0;
}

// Made from scratch rather than with emit_copy, because `x.c` is not set yet. Equal tops before
// and after say that it leaves the stack heights alone.
static void emit_object_link(Expansion &x, const cattr *first) {
    cattr *c = wmem_new<cattr>(x.minfo->wsid);
    Set_OPC(c, OPC_OBJECTLINK);
    c->int_stack_top_in = c->int_stack_top_out = first->int_stack_top_in;
    c->fp_stack_top_in = c->fp_stack_top_out = first->fp_stack_top_in;
    c->bytecode_index = first->bytecode_index;
    emit(x, c);
}

static int transform_block(methodinformation *minfo, bbattribute *bb) {
    Expansion x{};
    x.minfo = minfo;
    x.bb = bb;
    // The added 8 keeps the capacity above zero for an empty block; doubling zero would never make
    // room.
    x.capacity = 2 * bb->n_code + 8;
    x.code = wmem_new<cattr *>(minfo->wsid_local, x.capacity);
    print_debugfile_minfo(minfo, "enter BB [%d]: max_int_stack %d max_fp_stack %d\n", bb->bb_id,
                          bb->max_int_stack_index, bb->max_fp_stack_index);

    if (Is_attr_bbattr(bb, BBATTR_HANDLER_ENTRY) && bb->n_code > 0) emit_object_link(x, bb->code[0]);
    // The entry block is the first successor of block 0. Its first operation serves as the pattern
    // for the parameter copies, which must precede it, and is cleared here because the loop below
    // has not reached it.
    if (bb->bb_id == minfo->bb_table[0]->fwd_entry[0] && bb->n_code > 0) {
        x.c = bb->code[0];
        clear_quadruple(x.c);
        minfo->n_expand_locals_by_arg = count_moving_locals(emit_entry_copies(x));
    }
    for (int i = 0; i < bb->n_code; i++) {
        x.c = bb->code[i];
        clear_quadruple(x.c);
        if (expand(x)) return 1;
    }
    print_debugfile_minfo(minfo, "exit BB [%d]: max_int_stack %d max_fp_stack %d\n", bb->bb_id,
                          bb->max_int_stack_index, bb->max_fp_stack_index);

    // The old array is reused unless the list grew. From 10 operations to 13, a new array is taken
    // and the method's total rises by 3; that sum needs the old `n_code`, so it comes before the
    // assignment.
    if (x.n > bb->n_code) bb->code = wmem_new<cattr *>(minfo->wsid, x.n);
    std::copy(x.code, x.code + x.n, bb->code);
    minfo->n_code += x.n - bb->n_code;
    bb->n_code = x.n;
    return 0;
}

int Bytecode_Transformation(methodinformation *minfo) {
    print_debugfile_minfo(minfo, "Entering Bytecode Transformation\n");
    dump_minfo(minfo, minfo->debug_file);
    dump_codeattr(minfo, minfo->debug_file);
    // Reset before the blocks are visited: the entry block sets `n_expand_locals_by_arg` in
    // passing, and no other block touches it here.
    minfo->n_invoke = 0;
    minfo->max_nargments = 0;
    minfo->n_expand_locals_by_arg = 0;
    for (bbattribute *bb : reachable_blocks(minfo))
        if (transform_block(minfo, bb)) return 1;
    dump_minfo(minfo, minfo->debug_file);
    dump_codeattr(minfo, minfo->debug_file);
    print_debugfile_minfo(minfo, "Leaving Bytecode Transformation\n");
    return 0;
}
