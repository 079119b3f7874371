// Edits of the graph: new blocks, and edges that go. `put_blocks_in_order` does the rest.

#include <algorithm>

#include "memory/pool.h"
#include "graph/graph.h"
#include "trace/assert.h"

// ---- Blocks

static void make_room(methodinformation *minfo, int n) {
    if (minfo->n_bb + n <= minfo->bb_table_size) return;
    const int size = std::max(2 * minfo->bb_table_size, minfo->n_bb + n);
    auto **table = wmem_new<bbattribute *>(minfo->wsid, size);
    std::copy_n(minfo->bb_table, minfo->n_bb, table);
    minfo->bb_table = table;
    minfo->bb_table_size = size;
}

void move_term_bb(methodinformation *minfo, bbattribute *exit, int number) {
    for (int i = 1; i < exit->bb_id; ++i) {
        bbattribute *bb = minfo->bb_table[i];
        std::replace(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, exit->bb_id, number);
    }
    minfo->bb_table[number] = exit;
    exit->bb_id = number;
}

void copy_stack_ranges(bbattribute *to, const bbattribute *from) {
    to->max_trace_stack_index = from->max_trace_stack_index;
    to->min_trace_stack_index = from->min_trace_stack_index;
    to->max_int_stack_index = from->max_int_stack_index;
    to->min_int_stack_index = from->min_int_stack_index;
    to->max_fp_stack_index = from->max_fp_stack_index;
    to->min_fp_stack_index = from->min_fp_stack_index;
}

int add_blocks(methodinformation *minfo, int n, const bbattribute *like) {
    constexpr uint32_t PLACE = BBATTR_WITHIN_TRY_RANGE | BBATTR_WITHIN_EXCEPTION_HANDLE_CODE;
    const int first = minfo->n_bb - 1;
    make_room(minfo, n);
    move_term_bb(minfo, term_bb_minfo(minfo), first + n);
    minfo->n_bb += n;
    for (int i = first; i < first + n; ++i) {
        auto *bb = minfo->bb_table[i] = wmem_new<bbattribute>(minfo->wsid);
        bb->bb_id = i;
        bb->attr = like->attr & PLACE;
        bb->attr2 = like->attr2 & BBATTR2_RARE_PATH;
        bb->try_region_no = like->try_region_no;
        bb->mb = like->mb;
        bb->scope = like->scope;
        bb->clazz = like->clazz;
        copy_stack_ranges(bb, like);
    }
    return first;
}

bbattribute *add_block(methodinformation *minfo, const bbattribute *like) {
    const int number = add_blocks(minfo, 1, like);  // may move the table
    return minfo->bb_table[number];
}

bbattribute *add_entry_block(methodinformation *minfo) {
    bbattribute *entry = minfo->bb_table[0], *bb = add_block(minfo, minfo->bb_table[1]);
    bb->attr = 0;
    bb->try_region_no = -1;
    bb->code = new_operations(minfo, bb->n_code = 1);
    remove_record(bb->code[0]);
    set_successors(minfo, bb, {entry->fwd_entry[0]});
    entry->fwd_entry[0] = bb->bb_id;
    add_cins_list(minfo, 0, bb->bb_id, bb->bb_id, 0);
    return bb;
}

// Bits that describe a block's beginning stay with the first half.
constexpr uint32_t OF_FIRST_HALF = BBATTR_LOOP_BITS | BBATTR_HANDLER_ENTRY | BBATTR_TRY_START |
                                   BBATTR_JSR_ENTRY | BBATTR_SET_TRY_REGION_NO | BBATTR_STACK_BASE |
                                   BBATTR_ALIGN;
constexpr uint32_t OF_SECOND_HALF = BBATTR2_NOT_TAKEN;

bbattribute *split_block(methodinformation *minfo, bbattribute *bb, int n) {
    bbattribute *rest = add_block(minfo, bb);
    rest->attr = bb->attr & ~OF_FIRST_HALF;
    rest->attr2 = bb->attr2 & (OF_SECOND_HALF | BBATTR2_RARE_PATH);
    bb->attr &= ~BBATTR_PREFER_TARGET;
    bb->attr2 &= ~OF_SECOND_HALF;
    if (minfo->tpentry.bwdj_bbattr == bb) minfo->tpentry.bwdj_bbattr = rest;
    rest->fwd_entry = bb->fwd_entry;
    rest->n_fwd_entry = bb->n_fwd_entry;
    rest->n_code = bb->n_code - n;
    rest->code = bb->code + n;
    if (rest->n_code == 0) {
        rest->n_code = 1;
        rest->code = new_operations(minfo, 1);
        remove_record(rest->code[0]);
    }
    bb->n_code = n;
    return rest;
}

void set_successors(methodinformation *minfo, bbattribute *bb, std::initializer_list<int> to) {
    bb->n_fwd_entry = to.size();
    bb->fwd_entry = wmem_new<int32_t>(minfo->wsid, to.size());
    std::copy(to.begin(), to.end(), bb->fwd_entry);
}

cattr **new_operations(methodinformation *minfo, int n) {
    auto **code = wmem_new<cattr *>(minfo->wsid, n);
    auto *records = wmem_new<cattr>(minfo->wsid, n);
    for (int i = 0; i < n; ++i) {
        code[i] = records + i;
        records[i].bytecode_index = -1;
    }
    return code;
}

// ---- Edges

// A path that is taken often now is no rare one any more.
static void clear_rare_path(methodinformation *minfo, bbattribute *bb) {
    if (!(bb->attr2 & BBATTR2_RARE_PATH)) return;
    bb->attr2 &= ~BBATTR2_RARE_PATH;
    for (int i = 0; i < bb->n_fwd_entry; ++i) clear_rare_path(minfo, minfo->bb_table[bb->fwd_entry[i]]);
}

// The branch goes, and takes its operands from the operand stack. The successors tell where the block goes.
static void drop_branch(const methodinformation *minfo, cattr *branch) {
    if (Is_quadruple_minfo(minfo) || Get_OPC(branch) == OPC_CHA_PATCH) return remove_record(branch);
    const int n_words = stack_words(opcode_table[Get_OPC(branch)].pops), pc = branch->bytecode_index;
    jit_assert(n_words == 1 || n_words == 2);
    *branch = {};
    branch->attr = n_words == 1 ? OPC_POP : OPC_POP2;
    branch->bytecode_index = pc;
}

void keep_edge(methodinformation *minfo, bbattribute *bb, int i) {
    cattr *branch = branch_of(bb);
    jit_assert(i < bb->n_fwd_entry && branch && (Is_branch_cattr(branch) || Get_OPC(branch) == OPC_SWITCH));
    const int to = bb->fwd_entry[i];
    drop_branch(minfo, branch);
    set_successors(minfo, bb, {to});
    bb->attr &= ~BBATTR_PREFER_TARGET;
    if (!(bb->attr2 & BBATTR2_RARE_PATH)) clear_rare_path(minfo, minfo->bb_table[to]);
}

void remove_edge(methodinformation *minfo, bbattribute *bb, int i) {
    jit_assert(bb->n_fwd_entry == 2 && (i == 0 || i == 1));
    keep_edge(minfo, bb, 1 - i);
}
