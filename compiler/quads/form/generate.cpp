// Gives every operation its operands: the operand stacks disappear, each of their slots becomes a local.
//
// Needs the stack tops and the slots that the transformation left in the operands. Leaves the form that
// quads/quads.h describes, and `nlocals` with all the new locals.

#include <algorithm>
#include <cstring>

#include "dump/dump.h"
#include "ir/effects.h"
#include "memory/pool.h"
#include "quads/form/operand_rules.h"
#include "quads/quads.h"
#include "trace/trace.h"

// The numbers that one block's operations share.
struct Generator {
    methodinformation *minfo;
    // The block and the operation below change while a method is converted; the other numbers stay
    // fixed, so each operand of one slot gets the same local.
    bbattribute *bb;
    int nlocals;       // of the method itself
    int new_nlocals;   // with a local for each stack slot
    bool has_doubles;  // on the operand stack
    cattr *c;
};

// A floating-point slot that ever holds a double takes two locals, so the slots above it shift.
static int double_index(const methodinformation *minfo, int slot) {
    // With double_vector {1, 0, 1}, slot 3 becomes 3 + 1 + 0 + 1 = 5. Slot 0 stays 0 even if it
    // holds a double, since only the slots below count.
    int index = slot;
    for (int i = 0; i < slot && i < minfo->double_vector_index; i++) index += minfo->double_vector[i];
    return index;
}

// Floating-point slots lie behind the method's own locals and the integer slots. With 4 locals,
// max_int_stack 3 and no doubles, slot 2 becomes local 4 + 3 + 2 = 9; a double in slot 0 makes it
// 10.
static int fp_local(const Generator &g, int slot) {
    int index = slot;
    if (g.has_doubles && slot >= 0) {
        // The slot is a number from before the doubles were widened, so the limit is the old stack
        // size and not max_fp_stack, which has already grown.
        jit_assert(slot < g.minfo->max_fp_stack_orig);
        index = double_index(g.minfo, slot);
        if (index != slot) print_debugfile_minfo(g.minfo, "FP_IN: use double index %d -> %d\n", slot, index);
    }
    return g.nlocals + g.minfo->max_int_stack + index;
}

// The first n_expand_locals_by_arg locals get a new number behind the stack slots, and the rest
// keep theirs. With new_nlocals 9 and 2 such locals, local 1 becomes 10 and local 3 stays 3.
// generate_local_copy must use the same mapping, or the parameter would be written to one local
// and read from another.
static int own_local(const Generator &g, int local) {
    return local < g.minfo->n_expand_locals_by_arg ? g.new_nlocals + local : local;
}

// ---- Operands

static void set_operand(const Generator &g, unit &u, const OperandRule &rule) {
    // The place in the rule decides where the operand's number comes from: a stack top, a field of
    // the operation, or what the transformation left in the unit.
    const cattr *c = g.c;
    const int int_in = g.nlocals + c->int_stack_top_in, int_out = g.nlocals + c->int_stack_top_out;
    MemClass memclass = MC_LOCAL;
    // Read before set_unit overwrites the unit: KEPT, KEPT_FP, ARGUMENT and LITERAL build on this
    // old value.
    int data = u.d.data;
    switch (rule.place) {
        case NOWHERE:
            return clear_unit(u);
        case E0:
        case E1:
        case E2:
        case E3:
        case E4:
        case E5:
            // E counts down from the top before the operation, R from the top after it. With 4
            // locals and a top of 2, E0 is local 6 and E1 is local 5.
            data = int_in - (rule.place - E0);
            break;
        case R0:
        case R1:
            data = int_out - (rule.place - R0);
            break;
        case X0:
        case X1:
            data = fp_local(g, c->fp_stack_top_in - (rule.place - X0));
            break;
        case Y0:
            data = fp_local(g, c->fp_stack_top_out);
            break;
        case OWN:
            data = own_local(g, c->index);
            break;
        // Unlike OWN, this takes the index as it is, without the renumbering of own_local.
        case OWN_FP:
            data = c->index;
            break;
        case OWN2:
            data = c->index2;
            break;
        case KEPT:
            // The unit holds a slot number of the integer stack; adding the method's locals turns
            // it into a local.
            data += g.nlocals;
            break;
        case KEPT_FP:
            data = fp_local(g, data);
            break;
        // The data passes through unchanged, so the pair of argument number and word that
        // emit_argument_copies stored is still there for generate_argument_copy.
        case ARGUMENT:
            memclass = MC_ARGUMENT;
            break;
        case LITERAL:
            memclass = MC_POS_LITERAL;
            break;
        case RETURNED:
            memclass = MC_RETURN;
            data = 0;
            break;
    }
    set_unit(u, memclass, rule.type, data);
}

// Bit n of the mask stands for register n, so several bits leave a choice. For a call's dispatch
// value, 0x78 leaves out registers 0 to 2, 0x7C leaves out 0 and 1, and 0x7E only 0. The callers
// fill the operand first and ask afterwards.
static void ask_for_register(dunit *operand, int mask) {
    operand->reg_mask = mask;
    operand->u.tag |= TAG_MASK_VALID;
}

// Appends operands to an operation's list.
struct OperandList {
    const Generator &g;
    // Points at the pointer that the next node goes into: first the list head, then the `next` of
    // the last node. Appending therefore needs no walk, and operands stay in the order in which
    // they are added.
    qoperand **tail;
    explicit OperandList(const Generator &generator)
        : g(generator), tail(&generator.c->quadruple.source.list) {
        *tail = nullptr;
    }
    qoperand *add() {
        // The node comes from the method's own memory pool, and nothing here frees it singly.
        qoperand *node = wmem_new<qoperand>(g.minfo->wsid);
        *tail = node;
        tail = &node->next;
        return node;
    }
    qoperand *add(const OperandRule &rule) {
        qoperand *node = add();
        set_operand(g, node->source.u, rule);
        return node;
    }
};

// Replaces just the exception bits and leaves the other flags alone, so a caller may call it again
// after a rule to correct what the rule said.
static void set_raises(cattr *c, int raises) {
    c->quadruple.quad_flags = (c->quadruple.quad_flags & ~QF_EXCEPTION_FREE) | raises;
}

static void set_sources(const Generator &g, const OperandRule *sources, int n) {
    // Up to two sources sit in the operation itself, more go into a list. List nodes are new and
    // hold nothing from the transformation, so a LITERAL among them has to be given its value
    // afterwards, as generate_element_access does.
    if (n > 2) {
        clear_unit(src1_cattr(g.c)->u);
        clear_unit(src2_cattr(g.c)->u);
        OperandList list(g);
        for (int i = 0; i < n; i++) list.add(sources[i]);
    } else {
        // A missing source is cleared by the empty rule, so that no slot number from the
        // transformation is left behind looking like an operand.
        set_operand(g, src1_cattr(g.c)->u, n > 0 ? sources[0] : OperandRule{});
        set_operand(g, src2_cattr(g.c)->u, n > 1 ? sources[1] : OperandRule{});
    }
    // The form is the number of sources, capped at QF_LIST. Code that appends to a list by itself
    // has to set QF_LIST afterwards, because an empty source list gives form 0 here.
    Set_UD_FORM(g.c, std::min(n, static_cast<int>(QF_LIST)));
}

// For operands chosen in code and not by a row of the table. It rewrites destination and sources,
// so whatever a caller still needs from them must be read before, and literal values must be set
// after.
static void set_quadruple(const Generator &g, const OperandRule &destination,
                          std::initializer_list<OperandRule> sources, int raises = RAISES_NOTHING) {
    clear_unit(g.c->quadruple.work);
    set_operand(g, dest_cattr(g.c)->u, destination);
    set_sources(g, sources.begin(), sources.size());
    set_raises(g.c, raises);
}

// The sources end at the first NOWHERE or after four. What the operation may raise comes from
// raises_of, which sees the operation as it is at this moment.
static void apply_rule(const Generator &g, const QuadRule &rule) {
    int n = 0;
    while (n < 4 && rule.sources[n].place != NOWHERE) n++;
    clear_unit(g.c->quadruple.work);
    set_operand(g, dest_cattr(g.c)->u, rule.destination);
    set_sources(g, rule.sources, n);
    set_raises(g.c, raises_of(g.c));
}

// ---- Constants

static void generate_long_constant(const Generator &g) {
    // The code is either one of the two small constants or the address of the eight bytes of the
    // value, which are copied out bytewise.
    const int32_t code = Get_IMM32(g.c);
    int64_t value = -code;  // 0 and -1 stand for 0 and 1
    if (code != 0 && code != -1)
        std::copy_n(reinterpret_cast<const char *>(code), 8, reinterpret_cast<char *>(&value));
    set_quadruple(g, {QTYPE_LONG, R1}, {{QTYPE_LONG, LITERAL}});
    unit &u = src1_cattr(g.c)->u;
    // A value in this range goes into the operand itself; a larger one is only marked as an
    // indexed literal. Either way it has to follow set_quadruple, which writes the source unit.
    if (value >= -65535 && value <= 65535)
        set_int_literal(g.c, src1_cattr(g.c), value);
    else
        set_unit(u, MC_IdxLITERAL, QTYPE_LONG, 0xFFFF);
}

static void generate_constant(const Generator &g) {
    const int32_t code = Get_IMM32(g.c);
    unit &u = src1_cattr(g.c)->u;
    switch (Get_OPC(g.c)) {
        case OPC_ICONST:
            set_quadruple(g, {QTYPE_INT, R0}, {{QTYPE_INT, LITERAL}});
            // As with the other constants, the rule only sets up a literal of the right type; its
            // value is put in afterwards.
            return set_int_literal(g.c, src1_cattr(g.c), code);
        case OPC_LCONST:
            return generate_long_constant(g);
        case OPC_FCONST:
            set_quadruple(g, {QTYPE_FLOAT, Y0}, {{QTYPE_FLOAT, LITERAL}});
            // The codes 0, -1 and -2 stand for 0, 1 and 2, so -2 gives the literal 2. Doubles have
            // only the first two of these.
            if (code <= 0 && code >= -2) return set_unit(u, MC_POS_LITERAL, QTYPE_FLOAT, -code);
            return set_unit(u, MC_IdxLITERAL, QTYPE_FLOAT, 0xFFFF);
        case OPC_DCONST:
            set_quadruple(g, {QTYPE_DOUBLE, Y0}, {{QTYPE_DOUBLE, LITERAL}});
            if (code == 0 || code == -1) return set_unit(u, MC_POS_LITERAL, QTYPE_DOUBLE, -code);
            return set_unit(u, MC_IdxLITERAL, QTYPE_DOUBLE, 0xFFFF);
        case OPC_ACONST:
            set_quadruple(g, {QTYPE_OBJECT, R0}, {{QTYPE_OBJECT, LITERAL}});
            return set_unit(u, MC_POS_LITERAL, QTYPE_OBJECT, 0);
        default:  // OPC_SCONST
            set_quadruple(g, {QTYPE_OBJECT, R0}, {{QTYPE_OBJECT, LITERAL}});
            return set_unit(u, MC_IdxLITERAL, QTYPE_OBJECT, 0xFFFF);
    }
}

// ---- Values of a type that the operation names

static OperandRule value_read(int element_type) {
    // A long takes two integer slots and is named by the lower one, hence E1 and not E0. Types
    // narrower than int fall into the default, since they are ints on the stack.
    switch (element_type) {
        case T_OBJECT:
            return {QTYPE_OBJECT, E0};
        case T_FLOAT:
            return {QTYPE_FLOAT, X0};
        case T_DOUBLE:
            return {QTYPE_DOUBLE, X0};
        case T_LONG:
            return {QTYPE_LONG, E1};
        default:
            return {QTYPE_INT, E0};
    }
}

static OperandRule value_made(int element_type) {
    // The mirror of value_read for a result: X0 becomes Y0, E1 becomes R1 and E0 becomes R0, while
    // the type stays.
    const OperandRule read = value_read(element_type);
    return {read.type, read.place == X0 ? Y0 : read.place == E1 ? R1 : R0};
}

static void generate_store_and_keep(const Generator &g) {
    const int type = Get_STLD_TYPE(g.c);
    const OperandRule value = value_read(type);
    // Bit 0 of index2 marks an object that becomes a PINDOWN instead of a plain store; it is also
    // the one case here that is taken to raise.
    if (g.c->index2 & 1) {
        jit_assert(type == T_OBJECT);
        Set_OPC(g.c, OPC_PINDOWN);
        return set_quadruple(g, {QTYPE_OBJECT, OWN}, {value}, RAISES_ANY);
    }
    const bool fp = is_fp_type(value.type);
    // References share ISTORE with ints; only the operand type tells them apart, so it must come
    // from value_read and not from the opcode.
    Set_OPC(g.c, type == T_FLOAT    ? OPC_FSTORE
                 : type == T_DOUBLE ? OPC_DSTORE
                 : type == T_LONG   ? OPC_LSTORE
                                    : OPC_ISTORE);
    set_quadruple(g, {value.type, fp ? OWN_FP : OWN}, {value});
}

static void generate_element_access(const Generator &g) {
    cattr *c = g.c;
    const OperandRule address{QTYPE_EADDR, OWN_FP}, offset{QTYPE_INT, LITERAL};
    // The low 16 bits of index2 are a signed byte displacement from the address: 0xFFFC gives -4.
    // Without the cast a negative displacement would come out as a large positive one.
    const int type = Get_TYPE(c), displacement = static_cast<int16_t>(c->index2);
    if (Get_OPC(c) == OPC_EALOAD) {
        set_quadruple(g, value_made(type), {address, offset});
        return set_int_literal(c, src2_cattr(c), displacement);
    }
    // A store has three sources and so uses the list, where the displacement is the second node. A
    // load has two, and its displacement sits in src2.
    set_quadruple(g, {}, {address, offset, value_read(type)});
    set_int_literal(c, &srcs_cattr(c)->next->source, displacement);
}

static void generate_typed_goto(const Generator &g) {
    cattr *c = g.c;
    // Indexed by type - GOTO_OP_INT, so the rows must keep the order of the GOTO_OP types.
    static constexpr struct {
        int opcode;
        OperandRule to, from;
    } moves[] = {{OPC_IMOVE, {QTYPE_INT, R0}, {QTYPE_INT, E0}},
                 {OPC_LMOVE, {QTYPE_LONG, R1}, {QTYPE_LONG, E1}},
                 {OPC_FMOVE, {QTYPE_FLOAT, Y0}, {QTYPE_FLOAT, X0}},
                 {OPC_DMOVE, {QTYPE_DOUBLE, Y0}, {QTYPE_DOUBLE, X0}},
                 {OPC_AMOVE, {QTYPE_OBJECT, R0}, {QTYPE_OBJECT, E0}}};
    const int type = Get_TYPE(c);
    if (type < GOTO_OP_INT) return set_quadruple(g, {}, {});
    const auto &move = moves[type - GOTO_OP_INT];
    const bool fp = is_fp_type(move.to.type);
    // If the stack top is the same before and after, the value already lies in its slot and no
    // move is needed. Otherwise, with 4 locals, a top of 2 before and 0 after, an int moves from
    // local 6 to local 4.
    const bool in_place =
        fp ? c->fp_stack_top_in == c->fp_stack_top_out : c->int_stack_top_in == c->int_stack_top_out;
    if (in_place) return set_quadruple(g, {}, {});
    Set_OPC(c, move.opcode);
    set_quadruple(g, move.to, {move.from});
}

// ---- Calls

static bool dispatches(const cattr *c) {
    // Has to agree with expand_invoke, which leaves a dispatch slot in src1 for these kinds. An
    // unresolved virtual call gets no such loads, so its src1 must not be taken for a slot.
    return Get_INVOKE_OP(c) >= INVOKE_OP_VIRTUAL && Get_INVOKE_OP(c) <= INVOKE_OP_VIRTUAL_OBJECT_QUICK &&
           !Is_UnResolve(c);
}

static void generate_invoke(const Generator &g) {
    cattr *c = g.c;
    static constexpr OperandRule results[] = {{QTYPE_INT, R0},    {QTYPE_LONG, R1},   {QTYPE_FLOAT, Y0},
                                              {QTYPE_DOUBLE, Y0}, {QTYPE_OBJECT, R0}, {}};
    // The slot is read here because the next statement clears src1.
    const int n = Get_INVOKE_ARGS(c), dispatch_slot = src1_cattr(c)->u.d.data;
    // The table follows the order of the invoke opcodes from IINVOKE on; its empty last entry is
    // for a call without result.
    set_quadruple(g, results[Get_OPC(c) - OPC_IINVOKE], {}, RAISES_OTHER);
    if (n == 0) return;

    OperandList list(g);
    qoperand *dispatch = nullptr;
    if (dispatches(c)) {
        // The dispatch value is the first node, ahead of the arguments, so a reader of the list
        // must ask whether the call dispatches before it counts arguments.
        dispatch = list.add();
        set_unit(dispatch->source.u, MC_LOCAL, QTYPE_VMPTR, g.nlocals + dispatch_slot);
    }
    const auto *map = static_cast<const stackmap *>(Get_INVOKE_STACKMAP(c));
    int ints = 0, fps = 0;
    for (int word = 0; word < n; word++) {
        // The arguments are the last n entries of the map, and word 0 is the deepest. With 5
        // entries and 3 words, entries 2 to 4 are read in that order.
        const uint32_t kind = map->entries[map->n_entries - n + word].attrib;
        const bool fp = kind & LREG_FP_KINDS;
        const QuadType type = kind & LREG_REF_TYPE        ? QTYPE_OBJECT
                              : kind == LREG_LONG1_TYPE   ? QTYPE_LONG
                              : kind == LREG_FLOAT_TYPE   ? QTYPE_FLOAT
                              : kind == LREG_DOUBLE1_TYPE ? QTYPE_DOUBLE
                                                          : QTYPE_INT;
        // The upper word of a long or double gets no operand, but still counts as a word.
        if (kind != LREG_LONG2_TYPE && kind != LREG_DOUBLE2_TYPE) {
            unit &u = list.add()->source.u;
            set_unit(u, MC_ARGUMENT, type, 0);
            // The pair is the number among arguments of its kind and the word, as
            // emit_argument_copies numbers them from the other end. For an object, a long and a
            // float the pairs are (0, 0), (1, 1) and (0, 3).
            u.d.data_pair = {static_cast<uint8_t>(fp ? fps : ints), static_cast<uint8_t>(word)};
        }
        // A long advances the integer count by two, one for each word, whereas a double advances
        // the floating-point count by one.
        ints += !fp;
        fps += fp && kind != LREG_DOUBLE2_TYPE;
    }
    // The dispatch value keeps out of the registers that carry arguments.
    if (dispatch) ask_for_register(&dispatch->source, ints >= 3 ? 0x78 : ints == 2 ? 0x7C : 0x7E);
    Set_UD_FORM(c, QF_LIST);
}

static void generate_argument_copy(const Generator &g) {
    apply_rule(g, *quad_rule(Get_OPC(g.c)));
    // Can be read only because the rule passes the pair through. An integer argument with number 2
    // asks for register mask 4, so that its source may already be where the call wants it; later
    // arguments and floating-point ones ask for nothing.
    const int number = dest_cattr(g.c)->u.d.data_pair.first;
    if (!is_fp_type(GET_TYPE_DEST(g.c)) && number < N_PASSED_INT_REG)
        ask_for_register(src1_cattr(g.c), 1 << number);
}

// A parameter that arrives in a register; the source is complete.
static void generate_local_copy(const Generator &g) {
    cattr *c = g.c;
    // The transformation left the type and the local's number in the destination; both are read
    // here before set_unit replaces them.
    set_unit(dest_cattr(c)->u, MC_LOCAL, GET_TYPE_DEST(c), own_local(g, GET_DEST(c)));
    clear_unit(c->quadruple.work);
    clear_unit(src2_cattr(c)->u);
    Set_UD_FORM(c, 1);
    set_raises(c, RAISES_ANY);
}

// ---- The rest

// A compare and the branch on its result are one operation. Gives how many operations behind it are consumed.
static int generate_long_or_fp_compare(const Generator &g, cattr *next) {
    cattr *c = g.c;
    apply_rule(g, *quad_rule(Get_OPC(c)));
    // Only a branch directly behind the compare is merged. Otherwise the compare keeps its integer
    // result on the stack.
    if (!next || Get_OPC(next) != OPC_ICMP1) return 0;
    if (Get_OPC(c) == OPC_LCMP2) {
        Set_OPC(c, OPC_LCMP2_JMP);
    } else {
        Set_OPC(c, Get_OPC(c) == OPC_FCMP2 ? OPC_FCMP2_JMP : OPC_DCMP2_JMP);
        c->index2 = c->index;  // where an unordered result falls
    }
    // Must follow the copy to index2, since it overwrites the index that the floating-point
    // compare came with.
    c->index = next->index;
    c->op1 = next->op1;
    // The result went only to the branch, so the merged operation writes no stack slot.
    clear_unit(dest_cattr(c)->u);
    remove_record(next);
    return 1;
}

static bool is_boolean_local(const Generator &g, int local) {
    // The flags come from the table of the method's first block, whichever block the operation is
    // in.
    const local_entry *table = g.minfo->bb_table[0]->local_var_tbl;
    jit_assert(table);
    return !(table[local].attrib & LREG_NOT_BOOLEAN);
}

// Of a local that is a boolean already: to test for one and store it back is nothing to do, and NOT turns one
// bit.
static int generate_int_op1(const Generator &g, cattr *previous, cattr *next) {
    cattr *c = g.c;
    if (previous && Get_OPC(previous) == OPC_ILOAD && is_boolean_local(g, Get_XLOAD_INDEX(previous))) {
        // Load x, I2Z, store x: all three go. The load was handled in an earlier round, and the 1
        // returned makes generate_block skip the store, which would otherwise be given operands
        // again.
        if (Get_SUBOP(c) == OP_I2Z && next && Get_OPC(next) == OPC_ISTORE &&
            Get_XSTORE_INDEX(next) == Get_XLOAD_INDEX(previous)) {
            for (cattr *gone : {previous, c, next}) remove_record(gone);
            return 1;
        }
        if (Get_SUBOP(c) == OP_NOT) c->index = OP_BOOLNOT;
    }
    apply_rule(g, *quad_rule(OPC_IOP1));
    return 0;
}

static void generate_increment(const Generator &g) {
    const int increment = Get_IINC_VALUE(g.c);
    Set_OPC(g.c, OPC_IOP2);
    // Local 3 increased by -1 becomes local 3 = local 3 + literal -1. OWN reads the local's number
    // from c->index, so OP_ADD may only go into that field after this call.
    set_quadruple(g, {QTYPE_INT, OWN}, {{QTYPE_INT, OWN}, {QTYPE_INT, LITERAL}});
    set_int_literal(g.c, src2_cattr(g.c), increment);
    g.c->index = OP_ADD;
}

static void generate_new(const Generator &g) {
    apply_rule(g, *quad_rule(OPC_NEW));
    // An unresolved class has no entry to look at in the constant pool, so it keeps what the rule
    // says about raising.
    if (Is_UnResolve(g.c)) return;
    const cp_item *cp = g.bb->mb->fb.clazz->constantpool;
    // A handler may want to know what happened before memory ran out.
    if (cp[g.c->index].clazz->cbFinalizer || Is_intry_bbattr(g.bb)) set_raises(g.c, RAISES_ANY);
}

static void generate_new_arrays(const Generator &g) {
    const int n = g.c->index2;
    set_quadruple(g, {QTYPE_OBJECT, R0}, {}, Is_UnResolve(g.c) ? RAISES_ANY : RAISES_OTHER);
    // Dimension 0 was pushed first and lies deepest: with n = 2, dimension 0 is E1 and dimension 1
    // is E0.
    auto dimension = [&](int i) { return OperandRule{QTYPE_INT, static_cast<Place>(E0 + n - 1 - i)}; };
    if (n <= 2) {
        const OperandRule sizes[] = {n > 0 ? dimension(0) : OperandRule{},
                                     n > 1 ? dimension(1) : OperandRule{}};
        return set_sources(g, sizes, n);
    }
    // The E places end at E5, too few for an array of many dimensions, so the locals are computed
    // directly. With 4 locals, n = 3 and a top of 2 they are 4, 5 and 6.
    OperandList list(g);
    for (int i = 0; i < n; i++)
        set_unit(list.add()->source.u, MC_LOCAL, QTYPE_INT, g.nlocals + g.c->int_stack_top_in - (n - 1 - i));
    Set_UD_FORM(g.c, QF_LIST);
}

static void generate_popped_check(const Generator &g) {
    // If the reference is known not to be null, there is nothing left to test and the operation
    // goes.
    if (g.c->attr & CATTR_NO_NULLCHECK) return remove_record(g.c);
    Set_OPC(g.c, OPC_NULLCHECK);
    set_quadruple(g, {}, {{QTYPE_OBJECT, E0}}, RAISES_NULLPOINTER);
    g.c->quadruple.quad_flags2 |= QF2_NULLCHECK;  // no access follows that could do the test
}

static void generate_fill(const Generator &g) {
    // Both ends must be known to be in range; one alone still leaves the bounds exception
    // possible.
    const bool safe_range = g.c->attr & CATTR_FILL_START_VALID && g.c->attr & CATTR_FILL_END_VALID;
    const bool safe_array = g.c->attr & CATTR_NO_NULLCHECK;
    const int raises = safe_array ? (safe_range ? RAISES_NOTHING : RAISES_BOUNDS)
                                  : (safe_range ? RAISES_NULLPOINTER : RAISES_ANY);
    set_quadruple(g, {}, {{QTYPE_OBJECT, E2}, {QTYPE_INT, E1}, {QTYPE_INT, E0}}, raises);
}

static void generate_copy(const Generator &g) {
    set_quadruple(g, {}, {}, RAISES_ANY);
    OperandList list(g);
    // Array, offset and array go to registers 0, 1 and 2 (masks 1, 2 and 4); the remaining two
    // operands may be anywhere.
    ask_for_register(&list.add({QTYPE_OBJECT, E4})->source, 1);
    ask_for_register(&list.add({QTYPE_INT, E3})->source, 2);
    ask_for_register(&list.add({QTYPE_OBJECT, E2})->source, 4);
    list.add({QTYPE_INT, E1});
    list.add({QTYPE_INT, E0});
    Set_UD_FORM(g.c, QF_LIST);
}

static void generate_lock(const Generator &g) {
    cattr *c = g.c;
    const int locked = c->op1;
    set_quadruple(g, {QTYPE_LONG, OWN2}, {{QTYPE_OBJECT, LITERAL}}, RAISES_ANY);
    // The source was set up as a literal only for the time being. An object to lock is in a local,
    // whose number goes through own_local; otherwise the value from op1 becomes the immediate of
    // an indexed literal.
    if (Get_TYPE(c) == SYNCENTER_OP_OBJECT)
        return set_unit(src1_cattr(c)->u, MC_LOCAL, QTYPE_OBJECT, own_local(g, locked));
    set_unit(src1_cattr(c)->u, MC_IdxLITERAL, QTYPE_VMPTR, 0xFFFF);
    Set_IMM32(c, locked);
}

static void generate_class_initialization(const Generator &g) {
    set_quadruple(g, {}, {}, RAISES_ANY);
    // The immediate is the address of the class block, so it must be in place before this function
    // is called.
    const auto *cb = reinterpret_cast<const ClassClass *>(Get_IMM32(g.c));
    if (std::strcmp(cb->name, "java/lang/Integer") == 0 && cb->access & ACC_FINAL)
        g.c->quadruple.quad_flags2 |= QF2_REMOVABLE;
}

static void generate_others(const Generator &g) {
    cattr *c = g.c;
    switch (Get_OTHERS_OP(c)) {
        case OTHERS_OP_RETURN:
        case OTHERS_OP_BREAKPOINT:
            return set_quadruple(g, {}, {});
        case OTHERS_OP_RET:
            return set_quadruple(g, {}, {{QTYPE_OBJECT, OWN}});
        case OTHERS_OP_CHECKCLINITED:
            Set_OPC(c, OPC_CLSINITIALIZE);
            // index32 holds the address of a word that contains the class block's address. It is
            // fetched once, now, and stored where generate_class_initialization looks for it.
            c->quadruple.imm32 = *reinterpret_cast<const int32_t *>(c->index32);
            return generate_class_initialization(g);
        case OTHERS_OP_NOP:
            set_quadruple(g, {}, {});
            // The operation stays in the block's array and is only marked, so the indices of the
            // others do not shift.
            c->quadruple.quad_flags |= QF_REMOVED;
            return;
        default:
            print_debugfile_minfo(g.minfo, "Bad SUBOPCODE for OPC_OTHERS no=%d\n", Get_OTHERS_OP(c));
            jit_assert(!"kind of OPC_OTHERS");
    }
}

// Gives the number of operations behind this one that need no rule any more.
static int generate_operation(const Generator &g, cattr *previous, cattr *next) {
    cattr *c = g.c;
    switch (Get_OPC(c)) {
        case OPC_OTHERS:
            return generate_others(g), 0;
        case OPC_ICONST:
        case OPC_LCONST:
        case OPC_FCONST:
        case OPC_DCONST:
        case OPC_ACONST:
        case OPC_SCONST:
            return generate_constant(g), 0;
        case OPC_IOP1:
            return generate_int_op1(g, previous, next);
        case OPC_LCMP2:
        case OPC_FCMP2:
        case OPC_DCMP2:
            return generate_long_or_fp_compare(g, next);
        case OPC_IINC:
            return generate_increment(g), 0;
        case OPC_IRETURN:
        case OPC_LRETURN:
        case OPC_ARETURN:
            apply_rule(g, *quad_rule(Get_OPC(c)));
            // Mask 1 is register 0, where integer, long and object results are returned.
            return ask_for_register(src1_cattr(c), 1), 0;
        case OPC_NEW:
            return generate_new(g), 0;
        case OPC_MULTIANEWARRAY:
            return generate_new_arrays(g), 0;
        case OPC_CHECKCAST:
            apply_rule(g, *quad_rule(OPC_CHECKCAST));
            // Without a possible null pointer, what the rule assumed about raising is narrowed.
            if (c->attr & CATTR_NO_NULLCHECK) set_raises(c, RAISES_OTHER);
            return 0;
        case OPC_IINVOKE:
        case OPC_LINVOKE:
        case OPC_FINVOKE:
        case OPC_DINVOKE:
        case OPC_AINVOKE:
        case OPC_VINVOKE:
            return generate_invoke(g), 0;
        case OPC_POP:
        case OPC_POP2:
            return remove_record(c), 0;
        case OPC_POPN:
            return generate_popped_check(g), 0;
        case OPC_JSR:
            set_quadruple(g, {}, {});
            // The return address is pushed on top of the stack as it was before: with 4 locals and
            // a top of 1 it goes to local 4 + 1 + 1 = 6.
            set_unit(dest_cattr(c)->u, MC_LOCAL, QTYPE_OBJECT, g.nlocals + c->int_stack_top_in + 1);
            return 0;
        case OPC_GOTO:
            return generate_typed_goto(g), 0;
        case OPC_EALOAD:
        case OPC_EASTORE:
            return generate_element_access(g), 0;
        case OPC_STLD:
            return generate_store_and_keep(g), 0;
        case OPC_LDCTABLE:
            return set_quadruple(g, value_made(Get_TYPE(c)), {{QTYPE_INT, E0}}), 0;
        case OPC_MEMSET:
            return generate_fill(g), 0;
        case OPC_MEMCOPY:
            return generate_copy(g), 0;
        case OPC_IARGCOPY:
        case OPC_LARGCOPY:
        case OPC_AARGCOPY:
        case OPC_FARGCOPY:
        case OPC_DARGCOPY:
            return generate_argument_copy(g), 0;
        case OPC_ILOCALCOPY:
        case OPC_LLOCALCOPY:
        case OPC_ALOCALCOPY:
            return generate_local_copy(g), 0;
        case OPC_SIZELOAD:
            apply_rule(g, *quad_rule(OPC_SIZELOAD));
            // The operands come from the row of SIZELOAD, so the opcode may change only after the
            // rule has been applied.
            return Set_OPC(c, OPC_ARRAYLENGTH), 0;
        case OPC_SIZECHECK:
        case OPC_SIZECHECK_RANGE:
            apply_rule(g, *quad_rule(Get_OPC(c)));
            // The rule clears the destination, so the type has to be set after it; no local is
            // written.
            return set_type(dest_cattr(c)->u, QTYPE_OBJECT), 0;
        case OPC_SYNCENTER:
            return generate_lock(g), 0;
        case OPC_CLSINITIALIZE:
            return generate_class_initialization(g), 0;
        default: {
            const QuadRule *rule = quad_rule(Get_OPC(c));
            // An opcode that has neither a case above nor a rule ends here.
            jit_assert(rule);
            return apply_rule(g, *rule), 0;
        }
    }
}

static void generate_block(Generator &g) {
    bbattribute *bb = g.bb;
    if (g.has_doubles) {
        // If two of the slots below index 2 hold doubles, the block's index 2 becomes 4. maxstack
        // grows by the same 2, but only if the new index exceeds it.
        const int old = bb->max_fp_stack_index, with_doubles = double_index(g.minfo, old);
        bb->max_fp_stack_index = with_doubles;
        if (with_doubles > g.minfo->maxstack) g.minfo->maxstack += with_doubles - old;
        jit_assert(g.minfo->maxstack >= bb->max_fp_stack_index);
    }
    for (int i = 0; i < bb->n_code; i++) {
        g.c = bb->code[i];
        cattr *previous = i > 0 ? bb->code[i - 1] : nullptr,
              *next = i + 1 < bb->n_code ? bb->code[i + 1] : nullptr;
        // Skips what the operation consumed, such as a branch merged into its compare; handling it
        // again would give a removed record operands.
        i += generate_operation(g, previous, next);
    }
}

// Returns 0 on success and 1 if the locals would no longer fit into 16 bits. MATTR_QUADRUPLE is
// set only on success.
int generate_quadruple(methodinformation *minfo) {
    jit_assert(minfo->n_expand_locals_by_arg <= N_PASSED_INT_REG + N_PASSED_FP_REG);
    int n_doubles = 0;
    if (minfo->double_vector) {
        n_doubles = std::count(minfo->double_vector, minfo->double_vector + minfo->double_vector_index, 1);
        // The old size is kept for the check in fp_local. With 3 slots of which one holds a
        // double, max_fp_stack becomes 4 and max_fp_stack_orig stays 3.
        minfo->max_fp_stack_orig = minfo->max_fp_stack;
        minfo->max_fp_stack += n_doubles;
    }
    print_debugfile_minfo(minfo, "Entering Generate Quadruple\n");
    dump_codeattr(minfo, minfo->debug_file);

    const int n_expand_locals = minfo->max_int_stack + minfo->max_fp_stack;
    const int new_nlocals = minfo->nlocals + n_expand_locals;
    // Checked before any block is rewritten, since the operands store these numbers.
    if (new_nlocals > UINT16_MAX) {
        print_genfile_minfo(minfo, "new_nlocals=%d, USHRT_MAX=%d\n", new_nlocals, UINT16_MAX);
        return 1;
    }
    minfo->n_scratch_locals[0] = minfo->n_scratch_locals[1] = 0;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        // minfo->nlocals keeps its old value until the blocks are done. Raising it earlier would
        // shift the slots of the later blocks.
        Generator g{minfo, bb, minfo->nlocals, new_nlocals, n_doubles > 0, nullptr};
        generate_block(g);
    }

    print_genfile_minfo(minfo, "+++++ n_expand_locals=%d, n_expand_locals_by_args=%d\n", n_expand_locals,
                        minfo->n_expand_locals_by_arg);
    print_debugfile_minfo(minfo, "+++++ %d\n", minfo->nlocals);
    minfo->nlocals_before_quad = minfo->nlocals;
    // The order of the locals is the method's own, the stack slots, the renumbered parameters,
    // then the scratch locals. With 4 + 5 + 2 + 1 + 0 the total is 12.
    const int total =
        new_nlocals + minfo->n_expand_locals_by_arg + minfo->n_scratch_locals[0] + minfo->n_scratch_locals[1];
    if (total > UINT16_MAX) return 1;
    minfo->nlocals = total;
    print_debugfile_minfo(minfo, "+++++ %d\n", minfo->nlocals);
    minfo->method_attrib |= MATTR_QUADRUPLE;
    dump_minfo(minfo, minfo->debug_file);
    dump_codeattr(minfo, minfo->debug_file);
    print_debugfile_minfo(minfo, "Leaving Generate Quadruple\n");
    return 0;
}
