// Runs every operation of a block on a model of the operand stack.
//
// Needs the block's entry state. Leaves the stack tops before and after each operation, the range of both
// stacks in the block, and what the other files of the simulation note about locals, constants and
// invocations.

#include "slots/slots.h"

#include <cstring>

#include "ir/frame.h"
#include "slots/simulation.h"

// ---- The model

static bool is_integer_word(const trace_entry *e) { return e->attrib & LREG_INT_KINDS; }

static void push_word(StackSim &sim, uint32_t attrib, cattr **org, int local_idx) {
    jit_assert(sim.trace < sim.minfo->maxstack);
    sim.image[sim.trace++] = {attrib, local_idx, org, 0};
    sim.bb->max_trace_stack_index = std::max<int>(sim.bb->max_trace_stack_index, sim.trace);
}

static void push_slots(StackSim &sim, int ints, int fps) {
    sim.ints += ints;
    sim.fps += fps;
    sim.bb->max_int_stack_index = std::max<int>(sim.bb->max_int_stack_index, sim.ints);
    sim.bb->max_fp_stack_index = std::max<int>(sim.bb->max_fp_stack_index, sim.fps);
}

void sim_push(StackSim &sim, char kind, cattr **org, int local_idx) {
    switch (kind) {
        case 'I':
            push_word(sim, LREG_INT_TYPE, org, local_idx);
            return push_slots(sim, 1, 0);
        case 'A':
        case 'E':
            push_word(sim, LREG_REF_TYPE, org, local_idx);
            return push_slots(sim, 1, 0);
        case 'N':
            push_word(sim, LREG_REF_TYPE | LREG_OBJ_TYPE, org, local_idx);
            return push_slots(sim, 1, 0);
        case 'Y':
            push_word(sim, LREG_REF_TYPE | LREG_ARRAY_TYPE, org, local_idx);
            return push_slots(sim, 1, 0);
        case 'F':
            push_word(sim, LREG_FLOAT_TYPE, org, local_idx);
            return push_slots(sim, 0, 1);
        case 'J':
            push_word(sim, LREG_LONG1_TYPE, org, local_idx);
            push_word(sim, LREG_LONG2_TYPE, org, local_idx);
            return push_slots(sim, 2, 0);
        case 'D':
            push_word(sim, LREG_DOUBLE1_TYPE, org, local_idx);
            push_word(sim, LREG_DOUBLE2_TYPE, org, local_idx);
            sim.doubles[sim.fps] = 1;
            return push_slots(sim, 0, 1);
        default:
            jit_assert(!"kind of value");
    }
}

static void update_minima(StackSim &sim) {
    jit_assert(sim.trace >= 0 && sim.ints >= 0 && sim.fps >= 0);
    sim.bb->min_trace_stack_index = std::min<int>(sim.bb->min_trace_stack_index, sim.trace);
    sim.bb->min_int_stack_index = std::min<int>(sim.bb->min_int_stack_index, sim.ints);
    sim.bb->min_fp_stack_index = std::min<int>(sim.bb->min_fp_stack_index, sim.fps);
}

void sim_pop_words(StackSim &sim, int n) {
    jit_assert(n <= sim.trace);
    for (int i = 0; i < n; i++) {
        const trace_entry *e = &sim.image[--sim.trace];
        if (is_integer_word(e))
            --sim.ints;
        else if (!(e->attrib & LREG_DOUBLE2_TYPE))
            --sim.fps;
    }
    update_minima(sim);
}

void sim_pop(StackSim &sim, char kind) {
    const bool wide = kind == 'J' || kind == 'D';
    const bool integer = kind != 'F' && kind != 'D';
    jit_assert(sim.trace > wide && is_integer_word(sim_at_depth(sim, 1)) == integer);
    jit_assert(wide == !!(sim_at_depth(sim, 1)->attrib & (LREG_LONG2_TYPE | LREG_DOUBLE2_TYPE)));
    sim_pop_words(sim, 1 + wide);
}

void sim_set_depth(StackSim &sim, int trace, int ints, int fps) {
    sim.trace = trace;
    sim.ints = ints;
    sim.fps = fps;
}

void sim_empty(StackSim &sim) { sim_set_depth(sim, 0, 0, 0); }

// ---- Operations that only pop and push

static void apply(StackSim &sim, const OpcodeRow &op, cattr **org) {
    for (size_t i = std::strlen(op.pops); i-- > 0;) sim_pop(sim, op.pops[i]);
    for (const char *kind = op.pushes; *kind; kind++) sim_push(sim, *kind, org);
}

// Kind of a value by element type code, 0 for none.
static char element_kind(int type) {
    switch (type) {
        case T_OBJECT:
            return 'A';
        case T_CHAR:
        case T_BYTE:
        case T_SHORT:
        case T_INT:
        case ELEMENT_UBYTE:
            return 'I';
        case T_FLOAT:
            return 'F';
        case T_DOUBLE:
            return 'D';
        case T_LONG:
            return 'J';
        default:
            return 0;
    }
}

// ---- Hints for register allocation

// The test for a boolean is not a use that deserves a register.
static void discount_boolean_test(StackSim &sim, const cattr *c) {
    if (Get_OPC(c) != OPC_IOP1 || Get_SUBOP(c) != OP_I2Z) return;
    cattr **producer = sim_at_depth(sim, 1)->org_pc;
    if (producer != NO_ORG_PC && Get_OPC(*producer) == OPC_ILOAD)
        sim.method_locals[Get_XLOAD_INDEX(*producer)].cnt--;
}

// ---- Invocations

// Parameters are popped; references among them are marked at their producers.
static void pop_invoke_param(StackSim &sim, cattr *c, int n) {
    jit_assert(n <= sim.trace);
    for (int depth = 1; depth <= n; depth++) {
        const trace_entry *e = sim_at_depth(sim, depth);
        if (is_reference(e) && e->org_pc != NO_ORG_PC) (*e->org_pc)->attr |= CATTR_PASSED;
    }
    const bool has_receiver =
        Get_INVOKE_OP(c) != INVOKE_OP_STATIC && Get_INVOKE_OP(c) != INVOKE_OP_STATIC_QUICK;
    if (has_receiver && n > 0 && is_reference(sim_at_depth(sim, n)))
        note_dereference(sim, c, sim_at_depth(sim, n));
    sim_pop_words(sim, n);
}

static void kill_ref_local_links(StackSim &sim) {
    for (int i = 0; i < sim.trace; i++)
        if (sim.image[i].attrib == LREG_REF_TYPE) sim.image[i].local_idx = -1;
}

static void count_invocation(methodinformation *minfo, bbattribute *bb, const cattr *c) {
    minfo->n_invoke++;
    bb->n_invoke_bb++;
    if (Get_INVOKE_OP(c) == INVOKE_OP_INTERFACE || Get_INVOKE_OP(c) == INVOKE_OP_INTERFACE_QUICK)
        minfo->n_typed_invoke++;
}

static int simulate_invoke(StackSim &sim, cattr **slot) {
    cattr *c = *slot;
    count_invocation(sim.minfo, sim.bb, c);
    if (Get_OPC(c) == OPC_ANYINVOKE) {
        const int failed = Flush_Trace_Stack(sim.minfo, sim.image, sim.trace, sim.ints, sim.fps, slot);
        sim_empty(sim);
        return failed;
    }
    if (make_invoke_stackmap(sim.minfo, sim.bb, slot, sim.image, sim.trace)) return 1;
    pop_invoke_param(sim, c, Get_INVOKE_ARGS(c));
    kill_ref_local_links(sim);
    for (const char *kind = opcode_table[Get_OPC(c)].pushes; *kind; kind++) sim_push(sim, *kind, slot);
    return 0;
}

// ---- One operation

static void simulate_load(StackSim &sim, cattr **slot, char kind) {
    const int local = Get_XLOAD_INDEX(*slot);
    sim_push(sim, kind, slot, local);
    note_local(sim, local, kind, ACCESS_READ, kind == 'A' ? 2 : 1);
}

static void simulate_store(StackSim &sim, const cattr *c, char kind) {
    const int local = Get_XSTORE_INDEX(c);
    const trace_entry value = *sim_at_depth(sim, 1);
    sim_pop(sim, kind);
    note_store(sim, c, local, kind == 'J' || kind == 'D' ? 2 : 1);
    if (kind == 'A') {
        note_reference_store(sim, local, value.attrib & (LREG_REF_TYPE | LREG_OBJ_TYPE | LREG_ARRAY_TYPE));
    } else {
        if (kind == 'I') note_boolean_store(sim, local, &value);
        note_local(sim, local, kind, ACCESS_WRITE);
    }
}

static void simulate_constant(StackSim &sim, cattr **slot, char kind) {
    const int type = kind == 'J'   ? LREG_LONG1_TYPE
                     : kind == 'F' ? LREG_FLOAT_TYPE
                     : kind == 'D' ? LREG_DOUBLE1_TYPE
                                   : LREG_INT_TYPE;
    const int value = Get_IMM32(*slot);
    sim_push(sim, kind, slot, kind == 'A' ? -1 : value);
    note_constant(sim, type, value);
}

static void simulate_return(StackSim &sim, cattr **slot, char kind) {
    sim_empty(sim);
    sim_push(sim, kind, slot);
}

static void simulate_others(StackSim &sim, const cattr *c) {
    if (Get_OTHERS_OP(c) == OTHERS_OP_RET) note_local(sim, Get_RET_INDEX(c), 'A', ACCESS_READ);
}

static void simulate_typed_goto(StackSim &sim, cattr **slot) {
    static constexpr char results[] = {0, 0, 'I', 'J', 'F', 'D', 'A'};
    const int type = Get_TYPE(*slot);
    if (type == 0) return;
    const bbattribute *base = sim.minfo->bb_table[Get_GOTO_BASEBB(*slot)];
    sim_set_depth(sim, base->entry_trace_index, base->entry_int_index, base->entry_fp_index);
    if (type > GOTO_OP_VOID) sim_push(sim, results[type], slot);
}

static void simulate_stld(StackSim &sim, cattr **slot) {
    cattr *c = *slot;
    const char kind = element_kind(Get_STLD_TYPE(c));
    const int local = c->index;
    jit_assert(kind);
    sim_pop(sim, kind);
    note_store(sim, c, local, kind == 'J' || kind == 'D' ? 2 : 1);
    if (kind == 'I') note_boolean_store(sim, local, nullptr);
    note_local(sim, local, kind, ACCESS_BOTH, c->index2 & 1 ? 1 : 2);
    sim_push(sim, kind, slot);
}

// An access through a reference, which lies below the other operands.
static void note_handles(StackSim &sim, cattr *c) {
    const int depth = stack_words(opcode_table[Get_OPC(c)].pops);
    if (does(c, P_INDEXES))
        note_handle(sim, c, depth, HANDLE_ELEMENT);
    else if (Get_OPC(c) == OPC_ARRAYLENGTH || Get_OPC(c) == OPC_MEMSET)
        note_handle(sim, c, depth, HANDLE_ARRAY);
    else if (Is_getfield_cattr(c) || Is_putfield_cattr(c))
        note_handle(sim, c, depth, HANDLE_FIELD);
}

static int simulate(StackSim &sim, cattr **slot) {
    cattr *c = *slot;
    const OpcodeRow &op = opcode_table[Get_OPC(c)];
    if (Is_invoke_cattr(c)) return simulate_invoke(sim, slot);
    if (Is_load_cattr(c)) return simulate_load(sim, slot, *op.pushes), 0;
    if (Is_store_cattr(c)) return simulate_store(sim, c, *op.pops), 0;
    if (does(c, P_MAKES_CONSTANT)) return simulate_constant(sim, slot, *op.pushes), 0;
    switch (Get_OPC(c)) {
        case OPC_ELOAD:
            sim_push(sim, 'A', slot, c->index2);
            note_local(sim, c->index2, 'A', ACCESS_READ);
            return 0;
        case OPC_ESTORE:
            sim_pop(sim, 'A');
            note_local(sim, c->index2, 'A', ACCESS_WRITE);
            return 0;
        case OPC_STLD:
            return simulate_stld(sim, slot), 0;
        case OPC_IINC:
            note_boolean_store(sim, Get_IINC_INDEX(c), nullptr);
            note_local(sim, Get_IINC_INDEX(c), 'I', ACCESS_BOTH, 3);
            return 0;
        case OPC_SYNCENTER:
            note_store(sim, c, c->index2, 2);
            note_local(sim, c->index2, 'J', ACCESS_WRITE);
            return 0;
        case OPC_SYNCEXIT:
            note_local(sim, c->index2, 'J', ACCESS_READ);
            return 0;
        case OPC_SCONST:
            sim_push(sim, 'A', slot);
            if (!Is_UnResolve(c)) note_constant(sim, LREG_S_TYPE, Get_IMM32(c));
            return 0;
        case OPC_IRETURN:
        case OPC_LRETURN:
        case OPC_FRETURN:
        case OPC_DRETURN:
        case OPC_ARETURN:
            return simulate_return(sim, slot, *op.pops), 0;
        case OPC_ATHROW: {
            const int failed = make_invoke_stackmap(sim.minfo, sim.bb, slot, sim.image, sim.trace);
            return sim_empty(sim), failed;
        }
        case OPC_POP:
            return sim_pop_words(sim, 1), 0;
        case OPC_POP2:
            return sim_pop_words(sim, 2), 0;
        case OPC_POPN:
            return sim_popn(sim, slot), 0;
        case OPC_DUP:
            return sim_duplicate(sim, c, 1, 0), 0;
        case OPC_DUP2:
            return sim_duplicate(sim, c, 2, 0), 0;
        case OPC_DUPX1:
            return sim_duplicate(sim, c, 1, 1), 0;
        case OPC_DUPX2:
            return sim_duplicate(sim, c, 1, 2), 0;
        case OPC_DUP2X1:
            return sim_duplicate(sim, c, 2, 1), 0;
        case OPC_DUP2X2:
            return sim_duplicate(sim, c, 2, 2), 0;
        case OPC_SWAP:
            return sim_swap(sim, c), 0;
        case OPC_MULTIANEWARRAY:
            sim_pop_words(sim, c->index2);
            sim_push(sim, 'Y', slot);
            return 0;
        case OPC_LDCTABLE:
            sim_pop(sim, 'I');
            if (char kind = element_kind(Get_TYPE(c))) sim_push(sim, kind, slot);
            return 0;
        case OPC_EALOAD:
            note_local(sim, c->index, 'A', ACCESS_READ);
            if (char kind = element_kind(Get_TYPE(c))) sim_push(sim, kind, slot);
            return 0;
        case OPC_EASTORE:
            note_local(sim, c->index, 'A', ACCESS_READ);
            if (char kind = element_kind(Get_TYPE(c))) sim_pop(sim, kind);
            return 0;
        case OPC_GOTO:
            return simulate_typed_goto(sim, slot), 0;
        case OPC_JSR:
            sim_push(sim, 'A', slot);
            return simulate_jsr(sim, slot);
        case OPC_OTHERS:
            return simulate_others(sim, c), 0;
        case OPC_CHA_PATCH:
            return 0;
        default:
            break;
    }
    if (*op.pops == '?' || *op.pushes == '?') {
        print_debugfile_minfo(sim.minfo, "Other Instruction \nWOWOWOWOW-- Unknown opcode--- %d\n",
                              Get_OPC(c));
        return 0;
    }
    note_handles(sim, c);
    discount_boolean_test(sim, c);
    apply(sim, op, slot);
    return 0;
}

static void trace_operation(const StackSim &sim, const cattr *c) {
    const char *name = opc_name_table[Get_OPC(c)] + 4;
    char text[24] = {};
    for (int i = 0; name[i] && i < 20; i++)
        text[i] = i > 0 && name[i] >= 'A' && name[i] <= 'Z' ? name[i] + ('a' - 'A') : name[i];
    if (Is_load_cattr(c) || Is_store_cattr(c))
        print_debugfile_minfo(sim.minfo, "%s  %d\t", text, c->index);
    else
        print_debugfile_minfo(sim.minfo, "%s\t", text);
    print_debugfile_minfo(sim.minfo, "stack( %d : %d : %d )\n", sim.trace, sim.ints, sim.fps);
}

int stack_trace_bb(methodinformation *minfo, bbattribute **bb_table, int bbidx, int *trace, int *ints,
                   int *fps, uint8_t *doubles, trace_entry *image) {
    bbattribute *bb = bb_table[bbidx];
    StackSim sim{};
    sim.minfo = minfo;
    sim.bb = bb;
    sim.bbidx = bbidx;
    sim_set_depth(sim, *trace, *ints, *fps);
    sim.image = image;
    sim.doubles = doubles;
    sim.block_locals = Is_no_bb_local_tbl_minfo(minfo) ? nullptr : bb->local_var_tbl;
    sim.method_locals = bb_table[0]->local_var_tbl;
    sim.is_string_class = std::strcmp(bb->mb->fb.clazz->name, "java/lang/String") == 0;

    print_debugfile_minfo(minfo, "Enter stack trace in Basic Block \n  Stack Top Trace:%d, Int:%d, Fp:%d\n",
                          *trace, *ints, *fps);
    bb->n_invoke_bb = 0;
    std::memset(doubles, 0, minfo->maxstack);
    bb->min_trace_stack_index = bb->max_trace_stack_index = sim.trace;
    bb->min_int_stack_index = bb->max_int_stack_index = sim.ints;
    bb->min_fp_stack_index = bb->max_fp_stack_index = sim.fps;

    for (int i = 0; i < bb->n_code; i++) {
        cattr *c = bb->code[i];
        c->int_stack_top_in = sim.ints - 1;
        c->fp_stack_top_in = sim.fps - 1;
        jit_assert(sim.trace >= 0 && sim.ints >= 0 && sim.fps >= 0 && sim.trace <= minfo->maxstack);
        if (simulate(sim, &bb->code[i])) return 1;
        if (sim.trace > MOST_LOCALS) give_up_method("frame beyond 32 KB");  // each word becomes a local
        c->int_stack_top_out = sim.ints - 1;
        c->fp_stack_top_out = sim.fps - 1;
        if (minfo->debug_file) trace_operation(sim, c);
    }

    print_debugfile_minfo(
        minfo,
        "trace stack     Max=%3d, Min=%3d in the BB\nint trace stack Max=%3d, Min=%3d in the BB\n"
        "fp trace stack  Max=%3d, Min=%3d in the BB\n",
        bb->max_trace_stack_index, bb->min_trace_stack_index, bb->max_int_stack_index,
        bb->min_int_stack_index, bb->max_fp_stack_index, bb->min_fp_stack_index);
    for (int i = 0; i < minfo->double_vector_index; i++) minfo->double_vector[i] |= doubles[i];
    *trace = sim.trace;
    *ints = sim.ints;
    *fps = sim.fps;
    return 0;
}
