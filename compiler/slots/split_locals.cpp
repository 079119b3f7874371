// Gives floating-point uses of a local that also holds integers or references a local of their own.
//
// Registers are chosen by local number: an integer register must never be mistaken for the float that took
// over the slot. Needs the tables of the simulation; leaves them, and the operations, with the new numbers.
//
// Parameters have their slots for themselves already.

#include "slots/simulation.h"

static bool has_table(const bbattribute *bb) {
    return bb->n_code > 0 && !Is_unreach_bbattr(bb) && bb->local_var_tbl;
}

template <typename Visit>
static void for_each_table(methodinformation *minfo, Visit visit) {
    visit(minfo->bb_table[0]);
    if (Is_no_bb_local_tbl_minfo(minfo)) return;
    for (int i = 1; i < minfo->n_bb - 1; i++)
        if (has_table(minfo->bb_table[i])) visit(minfo->bb_table[i]);
}

static void renumber_fp_locals(methodinformation *minfo, const uint16_t *fp_map) {
    for (bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_code; i++) {
            cattr *c = bb->code[i];
            switch (Get_OPC(c)) {
                case OPC_FLOAD:
                case OPC_FSTORE:
                case OPC_DLOAD:
                case OPC_DSTORE:
                    c->index = fp_map[c->index];
                    break;
                case OPC_STLD:
                    if (Get_STLD_TYPE(c) == T_FLOAT || Get_STLD_TYPE(c) == T_DOUBLE)
                        c->index = fp_map[c->index];
                    break;
                default:
                    break;
            }
        }
    }
}

// Fills `map` with the local of each local's floating-point uses. Gives the number of new locals.
static int number_fp_locals(const methodinformation *minfo, const local_entry *table, uint16_t *map) {
    const int n = minfo->nlocals;
    auto holds_ints = [&](int i) { return table[i].attrib & LREG_INT_KINDS; };

    int next = n;
    bool second_half_moves = false;
    for (int i = 0; i < n; i++) {
        const uint32_t attrib = table[i].attrib;
        map[i] = i;
        if (!(attrib & LREG_FP_KINDS)) continue;
        const bool first_half = attrib & LREG_DOUBLE1_TYPE;
        if (!second_half_moves && !holds_ints(i) && !(first_half && holds_ints(i + 1))) continue;
        print_debugfile_minfo(minfo, "FPINDEX: old %d -> new %d\n", i, next);
        map[i] = next++;
        second_half_moves = first_half;
    }
    return next - n;
}

static local_entry *renumber_table(const methodinformation *minfo, wpc *pool, const local_entry *old,
                                   int n_old, const uint16_t *map) {
    local_entry *table = wmem_new<local_entry>(pool, minfo->nlocals);
    std::copy(old, old + n_old, table);
    for (int j = 0; j < n_old; j++) {
        if (!(old[j].attrib & LREG_FP_KINDS)) continue;
        local_entry *to = &table[map[j]];
        to->cnt = old[j].fp_cnt;
        to->idx = old[j].idx;
        if (map[j] == j) continue;
        to->attrib = old[j].attrib & ~(0xFFu & ~(LREG_BYTE_TYPE | LREG_S_TYPE));
        table[j].attrib &= ~LREG_FP_KINDS;
    }
    return table;
}

static void dump_method_table(const methodinformation *minfo) {
    const bbattribute *bb = minfo->bb_table[0];
    const char *loop = !Is_inloop_bbattr(bb) ? "" : Is_invalidloop_bbattr(bb) ? "IVLOOP" : "VLOOP";
    print_debugfile_minfo(minfo, "BB[%d]'s BB_locals_tbl, %s\n", 0, loop);
    for (int i = 0; i < minfo->nlocals; i++)
        print_debugfile_minfo(minfo, "Var(%3d) cnt=%3d, attr=%8x\n", i, bb->local_var_tbl[i].cnt,
                              bb->local_var_tbl[i].attrib);
}

int regenerate_locals_tbl(methodinformation *minfo) {
    print_debugfile_minfo(minfo, "----- regenerate_locals_tbl -----\n");
    const int n = minfo->nlocals;
    const local_entry *whole_local_var_tbl = minfo->bb_table[0]->local_var_tbl;
    jit_assert(whole_local_var_tbl);

    auto has_fp_uses = [](const local_entry &e) { return e.attrib & LREG_FP_KINDS; };
    uint16_t *fp_map = nullptr;
    int n_new = 0;
    if (std::any_of(whole_local_var_tbl, whole_local_var_tbl + n, has_fp_uses)) {
        fp_map = wmem_new<uint16_t>(minfo->wsid, n);
        n_new = number_fp_locals(minfo, whole_local_var_tbl, fp_map);
        if (n + n_new > UINT16_MAX) return 1;
    }
    minfo->fp_local_map = fp_map;
    minfo->int_local_map = wmem_new<uint16_t>(minfo->wsid, n);
    for (int i = 0; i < n; i++) minfo->int_local_map[i] = i;
    minfo->nlocals_before_split = n;
    minfo->nlocals = n + n_new;
    print_debugfile_minfo(minfo, "old n_locals %d  => new n_locals %d (obj=%d, fp=%d, arr=%d)\n", n,
                          minfo->nlocals, 0, n_new, 0);

    if (n_new > 0) {
        wpc *pool = wmem_create();
        if (!pool) {
            std::fprintf(stderr, "JIT ERROR:stack_regs.c,out of memory\n");
            return 1;
        }
        for_each_table(minfo, [&](bbattribute *bb) {
            bb->local_var_tbl =
                renumber_table(minfo, bb->bb_id == 0 ? minfo->wsid : pool, bb->local_var_tbl, n, fp_map);
        });
        if (minfo->wsid_localtbl != INVALID_WSID) wmem_free(minfo->wsid_localtbl);
        minfo->wsid_localtbl = pool;
    } else if (fp_map) {
        for_each_table(minfo, [&](bbattribute *bb) {
            for (int i = 0; i < n; i++)
                if (has_fp_uses(bb->local_var_tbl[i])) bb->local_var_tbl[i].cnt = bb->local_var_tbl[i].fp_cnt;
        });
    }
    dump_method_table(minfo);
    if (fp_map) renumber_fp_locals(minfo, fp_map);
    print_debugfile_minfo(minfo, "---------------------------------\n");
    return 0;
}
