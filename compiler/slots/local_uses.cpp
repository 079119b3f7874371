// How a block uses its locals: kinds, reads and writes, weights; which references are known not to be null;
// which constants occur.
//
// Entry n of a table is local n; entry `nlocals` + n is what is reached through local n, an array or object.

#include <iterator>

#include "slots/simulation.h"

static uint32_t first_access(uint32_t attrib, LocalAccess access) {
    if (attrib & (LREG_FIRST_READ | LREG_FIRST_WRITE)) return 0;
    return access & ACCESS_READ ? LREG_FIRST_READ : LREG_FIRST_WRITE;
}

static void note_entry(StackSim &sim, int local, uint32_t kind, LocalAccess access, int weight) {
    jit_assert(local < sim.minfo->nlocals);
    const bool fp = kind & LREG_FP_KINDS;
    uint32_t attrib = kind;
    if (access & ACCESS_READ) attrib |= LREG_READ;
    if (access & ACCESS_WRITE) attrib |= LREG_WRITTEN;
    for (local_entry *table : {sim.block_locals, sim.method_locals}) {
        if (!table) continue;
        local_entry *e = &table[local];
        if (table == sim.block_locals) e->attrib |= first_access(e->attrib, access);
        e->attrib |= attrib;
        (fp ? e->fp_cnt : e->cnt) += weight;
    }
}

void note_local(StackSim &sim, int local, char kind, LocalAccess access, int weight) {
    switch (kind) {
        case 'I':
            return note_entry(sim, local, LREG_INT_TYPE, access, weight);
        case 'A':
            return note_entry(sim, local, LREG_REF_TYPE, access, weight);
        case 'F':
            return note_entry(sim, local, LREG_FLOAT_TYPE, access, weight);
        case 'J':
            note_entry(sim, local, LREG_LONG1_TYPE, access, weight);
            return note_entry(sim, local + 1, LREG_LONG2_TYPE, access, weight);
        case 'D':
            note_entry(sim, local, LREG_DOUBLE1_TYPE, access, weight);
            return note_entry(sim, local + 1, LREG_DOUBLE2_TYPE, access, weight);
    }
}

void note_reference_store(StackSim &sim, int local, uint32_t kind) {
    note_entry(sim, local, kind | LREG_REF_TYPE, ACCESS_WRITE, 1);
    if (!(kind & (LREG_OBJ_TYPE | LREG_ARRAY_TYPE))) return;
    for (local_entry *table : {sim.block_locals, sim.method_locals}) {
        if (!table) continue;
        table[sim.minfo->nlocals + local].cnt++;
        if (kind & LREG_ARRAY_TYPE) table[sim.minfo->nlocals + local].fp_cnt++;
    }
}

void note_store(StackSim &sim, const cattr *c, int local, int words) {
    for (int i = 0; i < sim.trace; i++) {
        trace_entry *e = &sim.image[i];
        if (is_reference(e) && e->local_idx >= local && e->local_idx < local + words) e->local_idx = -1;
    }
    for (int i = 0; sim.block_locals && i < words; i++)
        sim.block_locals[local + i].attrib &= ~LREG_DEREFERENCED;
    const bool plain_loop =
        (sim.bb->attr & (BBATTR_WITHIN_LOOP | BBATTR_OUTERMOST_GATE)) == BBATTR_WITHIN_LOOP;
    if (!(c->index2 & 2) || plain_loop || Get_OPC(c) == OPC_SYNCENTER) return;
    for (local_entry *table : {sim.block_locals, sim.method_locals})
        for (int i = 0; table && i < words; i++) table[local + i].attrib |= LREG_DEF_OUTSIDE_LOOP;
}

// The stored value keeps a local a boolean only if it is certain to be 0 or 1. What another local holds can
// change after this block has been seen.
void note_boolean_store(StackSim &sim, int local, const trace_entry *value) {
    if (!sim.method_locals) return;
    bool is_boolean = false;
    if (value && value->org_pc != NO_ORG_PC) {
        const cattr *producer = *value->org_pc;
        switch (Get_OPC(producer)) {
            case OPC_ILOAD:
                is_boolean = Get_XLOAD_INDEX(producer) == local;
                break;
            case OPC_ICONST:
                is_boolean = Get_IMM32(producer) == 0 || Get_IMM32(producer) == 1;
                break;
            case OPC_IOP1:
                is_boolean = Get_SUBOP(producer) == OP_NOT || Get_SUBOP(producer) == OP_I2Z;
                break;
            default:
                break;
        }
    }
    if (!is_boolean) sim.method_locals[local].attrib |= LREG_NOT_BOOLEAN;
}

// ---- References through which memory is reached

int handle_local(StackSim &sim, trace_entry *reference) {
    cattr **first = sim.bb->code;
    if (reference->org_pc < first || reference->org_pc >= first + sim.bb->n_code) {
        reference->local_idx = -1;
        reference->org_pc = NO_ORG_PC;
    }
    return reference->local_idx;
}

void note_dereference(StackSim &sim, cattr *c, trace_entry *reference) {
    const int local = handle_local(sim, reference);
    if (local < 0 || !sim.block_locals) return;
    local_entry *e = &sim.block_locals[local];
    if (e->attrib & LREG_DEREFERENCED) c->attr |= CATTR_NO_NULLCHECK;
    e->attrib |= LREG_DEREFERENCED;
}

void note_handle(StackSim &sim, cattr *c, int depth, HandleUse use) {
    const bool char_access =
        (Get_OPC(c) == OPC_IALOAD || Get_OPC(c) == OPC_IASTORE) && Get_TYPE(c) == IALOAD_OP_C;
    if (char_access && sim.is_string_class) c->attr |= CATTR_NO_BOUNDSCHECK;

    trace_entry *reference = sim_at_depth(sim, depth);
    jit_assert(is_reference(reference));
    const int local = handle_local(sim, reference);
    if (local < 0) return;
    (*reference->org_pc)->attr |= use == HANDLE_ELEMENT ? CATTR_HANDLE | CATTR_ARRAY_HANDLE : CATTR_HANDLE;
    const uint32_t kind = use == HANDLE_FIELD ? LREG_OBJ_TYPE : LREG_ARRAY_TYPE;
    const bool counts_checks =
        use != HANDLE_FIELD && (Get_OPC(c) == OPC_AASTORE || !(c->attr & CATTR_NO_BOUNDSCHECK));
    for (local_entry *table : {sim.block_locals, sim.method_locals}) {
        if (!table) continue;
        local_entry *companion = &table[sim.minfo->nlocals + local];
        table[local].attrib |= kind;
        companion->attrib |= kind;
        companion->cnt++;
        companion->fp_cnt += counts_checks;
    }
    note_dereference(sim, c, reference);
}

// ---- Constants

int put_const_table(const methodinformation *minfo, int n, const_entry *table, int type, int value,
                    int weight, int bbidx) {
    print_debugfile_minfo(minfo, "Enter Put Const Table -------------\n        # of constants = %d\n", n);
    if (!table) return n;
    for (const_entry *e = table; e != table + n; e++) {
        if (e->type != type || e->value != value) continue;
        print_debugfile_minfo(minfo, "        Not Count Up \n");
        e->count += weight;
        return n;
    }
    if (n == N_CONST_ENTRIES) {
        print_debugfile_minfo(minfo, "        Too many constants \n");
        return n;
    }
    table[n] = {type, weight, value, bbidx};
    print_debugfile_minfo(minfo, "        Create New entry %d\n", n + 1);
    return n + 1;
}

void note_constant(StackSim &sim, int type, int value) {
    for (bbattribute *bb : {sim.bb, sim.minfo->bb_table[0]})
        bb->n_const = put_const_table(sim.minfo, bb->n_const, bb->const_tbl, type, value, 1, sim.bbidx);
}
