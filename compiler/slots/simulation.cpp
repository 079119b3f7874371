// The first half of pass 3: the operand stack is simulated, and locals are split by kind.

#include "slots/slots.h"

#include <cstring>

#include "ir/signature.h"
#include "slots/simulation.h"

// Parameters may hold anything but 0 and 1, unless they are declared boolean.
static void init_local_var_tbl_from_sig(const methodinformation *minfo, local_entry *table) {
    local_entry *local = table + !is_static(minfo->mb);
    for (char type : parameters(minfo->mb->fb.signature)) {
        if (is_wide_type(type)) local++->attrib |= LREG_NOT_BOOLEAN;
        if (type == 'Z')
            local++->attrib &= ~LREG_NOT_BOOLEAN;
        else
            local++->attrib |= LREG_NOT_BOOLEAN;
    }
    // A running loop brings all locals along.
    for (int i = 0; i < minfo->nlocals && Is_transfer_point_minfo(minfo); i++)
        table[i].attrib |= LREG_NOT_BOOLEAN;
}

static void make_block_records(methodinformation *minfo, local_entry *method_table) {
    const int last = minfo->n_bb - 1;
    auto *constants = Is_no_bb_local_tbl_minfo(minfo)
                          ? nullptr
                          : wmem_new<const_entry>(minfo->wsid_local, last * N_CONST_ENTRIES);
    for (int i = 0; i < last; i++) {
        bbattribute *bb = minfo->bb_table[i];
        bb->entry_stack_image = nullptr;
        bb->entry_trace_index = bb->entry_int_index = bb->entry_fp_index = 0;
        bb->local_var_tbl = nullptr;
        bb->const_tbl = nullptr;
        bb->n_const = 0;
        if (Is_no_bb_local_tbl_minfo(minfo)) continue;
        if (i > 0 && bb->n_code > 0 && !Is_unreach_bbattr(bb))
            bb->local_var_tbl = wmem_new<local_entry>(minfo->wsid_localtbl, 2 * minfo->nlocals);
        bb->const_tbl = constants + i * N_CONST_ENTRIES;
    }
    minfo->bb_table[0]->local_var_tbl = method_table;
    minfo->bb_table[0]->n_invoke_bb = term_bb_minfo(minfo)->n_invoke_bb = 0;
    local_entry *first = minfo->bb_table[1]->local_var_tbl;
    if (first && !is_static(minfo->mb)) first[0].attrib |= LREG_DEREFERENCED;
}

// Every way into a block brings the same words.
void hand_on_state(const methodinformation *minfo, bbattribute *to, const trace_entry *image, int trace,
                   int ints, int fps) {
    if (trace > to->entry_trace_index || !to->entry_stack_image)
        to->entry_stack_image = wmem_new<trace_entry>(minfo->wsid, trace);
    std::copy(image, image + trace, to->entry_stack_image);
    to->entry_trace_index = trace;
    to->entry_int_index = ints;
    to->entry_fp_index = fps;
}

// Handlers start with the exception on the stack, subroutines with the return address.
static void seed_entries(methodinformation *minfo) {
    const bbattribute *entry = minfo->bb_table[0];
    const trace_entry reference{LREG_REF_TYPE, -1, NO_ORG_PC, 0};
    for (int i = 1; i < entry->n_fwd_entry; i++) {
        bbattribute *bb = minfo->bb_table[std::abs(entry->fwd_entry[i])];
        print_debugfile_minfo(minfo, "Exception handler entry BB number = %d\n", bb->bb_id);
        hand_on_state(minfo, bb, &reference, 1, 1, 0);
    }
}

static void hand_on_dereferences(const methodinformation *minfo, const bbattribute *from, bbattribute *to) {
    if (!from->local_var_tbl || !to->local_var_tbl) return;
    if (!is_static(minfo->mb) && !Is_attr_minfo(minfo, Method_Attr_update_this_object))
        to->local_var_tbl[0].attrib |= LREG_DEREFERENCED;
    // A subroutine between the two blocks may have stored into any local.
    if (to->n_bwd_entry != 1 || Get_OPC(last_code_bbattr(from)) == OPC_JSR) return;
    for (int i = 0; i < minfo->nlocals; i++)
        to->local_var_tbl[i].attrib |= from->local_var_tbl[i].attrib & LREG_DEREFERENCED;
}

static int stack_register_allocation(methodinformation *minfo, local_entry *method_table) {
    print_debugfile_minfo(minfo, "Entering stack register allocation : %s\n    Number of Basic Block = %d\n",
                          minfo->mb->fb.name, minfo->n_bb);
    minfo->double_vector = wmem_new<uint8_t>(minfo->wsid, minfo->maxstack);
    minfo->double_vector_index = minfo->maxstack;
    uint8_t *doubles = wmem_new<uint8_t>(minfo->wsid, minfo->maxstack);
    trace_entry *image = wmem_new<trace_entry>(minfo->wsid, minfo->maxstack);
    make_block_records(minfo, method_table);
    seed_entries(minfo);
    for (int i = 0; i < minfo->n_jsr_entry; i++) minfo->jsr_entry[i].visited = 0;

    for (int i = 1; i < minfo->n_dfs_list; i++) {
        const int id = minfo->dfs_list[i];
        bbattribute *bb = minfo->bb_table[id];
        if (bb == term_bb_minfo(minfo)) continue;
        print_debugfile_minfo(minfo, "Target BB number = %d\n", id);
        int trace = bb->entry_trace_index, ints = bb->entry_int_index, fps = bb->entry_fp_index;
        for (int j = 0; j < trace; j++) {
            image[j] = bb->entry_stack_image[j];
            if (bb->n_bwd_entry != 1) image[j] = {image[j].attrib, -1, NO_ORG_PC, 0};
        }
        if (stack_trace_bb(minfo, minfo->bb_table, id, &trace, &ints, &fps, doubles, image)) return 1;
        for (int j = 0; j < bb->n_fwd_entry; j++) {
            bbattribute *next = minfo->bb_table[bb->fwd_entry[j]];
            if (next == term_bb_minfo(minfo)) continue;
            print_debugfile_minfo(minfo, "...Forward linked BB is = %d\n...Set Trace:%d  Int:%d  FP:%d \n",
                                  next->bb_id, trace, ints, fps);
            hand_on_state(minfo, next, image, trace, ints, fps);
            if (!Is_no_bb_local_tbl_minfo(minfo) && bb->n_code > 0) hand_on_dereferences(minfo, bb, next);
        }
    }
    return 0;
}

// Without an operand stack there is nothing to simulate.
static void set_empty_stacks(methodinformation *minfo) {
    for (bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; i++) {
            cattr *c = bb->code[i];
            c->int_stack_top_in = c->int_stack_top_out = c->fp_stack_top_in = c->fp_stack_top_out = -1;
        }
}

static void scan_invokes_nostack(methodinformation *minfo) {
    minfo->n_invoke = minfo->n_typed_invoke = 0;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        bb->n_invoke_bb = 0;
        for (int i = 0; i < bb->n_code; i++) {
            const cattr *c = bb->code[i];
            if (!Is_invoke_cattr(c)) continue;
            minfo->n_invoke++;
            bb->n_invoke_bb++;
            minfo->n_typed_invoke +=
                Get_INVOKE_OP(c) == INVOKE_OP_INTERFACE || Get_INVOKE_OP(c) == INVOKE_OP_INTERFACE_QUICK;
        }
    }
}

int stack_regalloc_driver(methodinformation *minfo) {
    minfo->n_invoke = minfo->n_typed_invoke = 0;
    if (minfo->nlocals == 0) minfo->nlocals = 1;
    if (minfo->maxstack == 0) {
        bbattribute *entry = minfo->bb_table[0];
        entry->local_var_tbl = nullptr;
        entry->const_tbl = nullptr;
        set_empty_stacks(minfo);
        scan_invokes_nostack(minfo);
        return 0;
    }
    local_entry *table = wmem_new<local_entry>(minfo->wsid, 2 * minfo->nlocals);
    init_local_var_tbl_from_sig(minfo, table);
    find_array_types(minfo);
    if (stack_register_allocation(minfo, table)) return 1;
    return regenerate_locals_tbl(minfo);
}

void free_stack_regalloc(const methodinformation *minfo) {
    print_debugfile_minfo(minfo,
                          "Entering free routine for stack register allocation : %s\n"
                          "    Number of Basic Block = %d\n",
                          minfo->mb->fb.name, minfo->n_bb);
}
