// Links the blocks: successors, predecessor counts, subroutines and exception ranges; then loops and order.

#include <algorithm>

#include "bytecode/front_end.h"
#include "bytecode/idioms.h"
#include "dump/dump.h"
#include "graph/graph.h"
#include "ir/method_status.h"

block_range blocks_of_range(const methodblock *mb, const exceptiontable *entry, const pc_entry *pc2bb) {
    const int end = std::min(entry->end_pc, mb->code_length - 1);
    int start = std::min(entry->start_pc, end);
    // Where the range begins with unreachable code, its first reachable block counts.
    while (start <= end && (pc2bb[start].bb_no == 0 || pc2bb[start].index != 0)) ++start;
    if (start > end) return {0, 0};
    return {pc2bb[start].bb_no, pc2bb[end].bb_no};
}

namespace {

void mark_try_ranges(methodinformation *minfo, const pc_entry *pc2bb) {
    const methodblock *mb = minfo->mb;
    for (int i = 0; i < mb->exception_table_length; ++i) {
        const block_range range = blocks_of_range(mb, mb->exception_table + i, pc2bb);
        if (range.first == 0) continue;
        minfo->bb_table[range.first]->attr |= BBATTR_TRY_START;
        for (int bb = range.first; bb <= range.last; ++bb)
            minfo->bb_table[bb]->attr |= BBATTR_WITHIN_TRY_RANGE;
    }
}

// Block 0 leads to block 1, to the handlers, and by negative numbers to the subroutines, which are added as
// their calls are met.
void link_entry(methodinformation *minfo, int n_jsr, const pc_entry *pc2bb) {
    const methodblock *mb = minfo->mb;
    bbattribute *entry = minfo->bb_table[0];
    entry->fwd_entry = wmem_new<int32_t>(minfo->wsid, 1 + mb->exception_table_length + n_jsr);
    entry->fwd_entry[entry->n_fwd_entry++] = 1;
    for (int i = 0; i < mb->exception_table_length; ++i) {
        const int handler = pc2bb[std::min(mb->exception_table[i].handler_pc, mb->code_length - 1)].bb_no;
        jit_assert(0 < handler && handler < minfo->n_bb - 1);
        entry->fwd_entry[entry->n_fwd_entry++] = handler;
    }
}

// The number of the subroutine that begins at the block; a new one when it has none.
int subroutine_of(methodinformation *minfo, int bb) {
    bbattribute *entry = minfo->bb_table[0], *target = minfo->bb_table[bb];
    const int first = 1 + minfo->mb->exception_table_length;
    if (!Is_attr_bbattr(target, BBATTR_JSR_ENTRY)) {
        target->attr |= BBATTR_JSR_ENTRY;
        entry->fwd_entry[entry->n_fwd_entry++] = -bb;
        return entry->n_fwd_entry - 1 - first;
    }
    int i = first;
    while (entry->fwd_entry[i] != -bb) {
        ++i;
        jit_assert(i < entry->n_fwd_entry);
    }
    return i - first;
}

void link_jsr(methodinformation *minfo, bbattribute *bb, cattr *jsr) {
    jsr->index32 = subroutine_of(minfo, jsr->op1);
    ++minfo->bb_table[jsr->op1]->n_bwd_entry;
    minfo->bb_table[bb->bb_id + 1]->attr2 |= BBATTR2_JSR_RETURN;
    set_successors(minfo, bb, {bb->bb_id + 1});
}

void link_switch(methodinformation *minfo, bbattribute *bb, cattr *sw) {
    const uint32_t cases = Get_SWITCH_OP(sw) == SWITCH_OP_TABLE
                               ? static_cast<uint32_t>(Get_TBLSWITCH_HIGH(sw)) - Get_TBLSWITCH_LOW(sw) + 1
                               : Get_LUPSWITCH_NPAIRS(sw);
    bb->n_fwd_entry = cases + 1;
    bb->fwd_entry = wmem_new<int32_t>(minfo->wsid, cases + 1);
    std::copy_n(minfo->jmp_table + Get_SWITCH_ENTRY(sw), cases + 1, bb->fwd_entry);
    if (cases == 0) {  // what always goes the same way is no switch
        const int pc = sw->bytecode_index;
        *sw = {};
        sw->attr = OPC_POP;
        sw->bytecode_index = pc;
    }
}

void link_block(methodinformation *minfo, bbattribute *bb) {
    cattr *last = last_code_bbattr(bb);
    const int next = bb->bb_id + 1, exit = minfo->n_bb - 1;
    if (Is_branch_cattr(last)) {
        if (Get_COMPARE(last) == JMP_NE && !(bb->attr2 & BBATTR2_NOT_TAKEN)) bb->attr |= BBATTR_PREFER_TARGET;
        set_successors(minfo, bb, {next, Get_XCMP_TARGET(last)});
    } else if (Get_OPC(last) == OPC_JSR) {
        link_jsr(minfo, bb, last);
    } else if (Get_OPC(last) == OPC_SWITCH) {
        link_switch(minfo, bb, last);
    } else if (Get_OPC(last) == OPC_GOTO) {
        set_successors(minfo, bb, {Get_GOTO_TARGET(last)});
    } else {
        const bool leaves = Is_return_cattr(last) || Is_athrow_cattr(last) || Is_ret_cattr(last);
        set_successors(minfo, bb, {leaves ? exit : next});
    }
    for (int i = 0; i < bb->n_fwd_entry; ++i) ++minfo->bb_table[bb->fwd_entry[i]]->n_bwd_entry;
}

void fast_gen_cfg(methodinformation *minfo, int n_jsr, const pc_entry *pc2bb) {
    bbattribute *entry = minfo->bb_table[0], *exit = term_bb_minfo(minfo);
    link_entry(minfo, n_jsr, pc2bb);
    for (int i = 1; i < minfo->n_bb - 1; ++i) link_block(minfo, minfo->bb_table[i]);
    for (int i = 0; i < entry->n_fwd_entry && entry->fwd_entry[i] > 0; ++i) {
        ++minfo->bb_table[entry->fwd_entry[i]]->n_bwd_entry;
    }
    // The walk lists the exit's predecessors there, and calls whose subroutine never returns.
    if (exit->n_bwd_entry + n_jsr > 0) {
        exit->fwd_entry = wmem_new<int32_t>(minfo->wsid, exit->n_bwd_entry + n_jsr);
    }
    minfo->n_jsr_entry = minfo->jsr_entry_size = entry->n_fwd_entry - 1 - minfo->mb->exception_table_length;
    minfo->jsr_entry =
        minfo->n_jsr_entry ? wmem_new<jsrinformation>(minfo->wsid, minfo->n_jsr_entry) : nullptr;
}

// ---- Subroutines that never return

struct ret_search {
    const methodinformation *minfo;
    const pc_entry *pc2bb;
    const block_range *ranges;  // by exception entry
    int32_t *seen;              // number of the last search that met the block
    int32_t *stack;
};

ret_search new_search(const methodinformation *minfo, const pc_entry *pc2bb) {
    const methodblock *mb = minfo->mb;
    auto *ranges = wmem_new<block_range>(minfo->wsid_local, mb->exception_table_length);
    for (int i = 0; i < mb->exception_table_length; ++i)
        ranges[i] = blocks_of_range(mb, mb->exception_table + i, pc2bb);
    return {minfo, pc2bb, ranges, wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb),
            wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb)};
}

// The local in which the subroutine that begins at the block keeps its return address; -1: somewhere else.
int address_of_subroutine(const methodinformation *minfo, int start) {
    const cattr *first = minfo->bb_table[start]->code[0];
    return Get_OPC(first) == OPC_ASTORE ? first->index : -1;
}

// Whether a way leads from `start` to a ret that reads `address`, with what that holds at the start. Also by
// way of an exception that is caught, or of an inner subroutine that leaves for the outer one:
// `finally { while (true) try { ... } finally { if (done) break; } }`.
bool reaches_ret(const ret_search &s, int start, int address, int number) {
    const methodblock *mb = s.minfo->mb;
    int depth = 0;
    const auto visit = [&](int bb) {
        if (s.seen[bb] != number) s.stack[depth++] = bb;
        s.seen[bb] = number;
    };
    s.seen[s.minfo->n_bb - 1] = number;
    visit(start);
    while (depth > 0) {
        const bbattribute *bb = s.minfo->bb_table[s.stack[--depth]];
        const cattr *last = last_code_bbattr(bb);
        if (Is_ret_cattr(last) && (address < 0 || last->index == address)) return true;
        for (int i = 0; i < bb->n_fwd_entry; ++i) visit(bb->fwd_entry[i]);
        if (Get_OPC(last) == OPC_JSR && address >= 0 &&
            address_of_subroutine(s.minfo, Get_JSR_TARGET(last)) != address)
            visit(Get_JSR_TARGET(last));
        for (int i = 0; Is_intry_bbattr(bb) && i < mb->exception_table_length; ++i)
            if (s.ranges[i].first <= bb->bb_id && bb->bb_id <= s.ranges[i].last)  // none: {0, 0}
                visit(s.pc2bb[std::min(mb->exception_table[i].handler_pc, mb->code_length - 1)].bb_no);
    }
    return false;
}

// Calls of such a subroutine lead to the exit block instead of the place behind them.
void redirect_endless_calls(methodinformation *minfo, const pc_entry *pc2bb) {
    const bbattribute *entry = minfo->bb_table[0];
    const int first = entry->n_fwd_entry - minfo->n_jsr_entry;
    if (minfo->n_jsr_entry == 0) return;
    const ret_search search = new_search(minfo, pc2bb);
    bool any = false;
    for (int i = 0; i < minfo->n_jsr_entry; ++i) {
        const int start = -entry->fwd_entry[first + i];
        if (reaches_ret(search, start, address_of_subroutine(minfo, start), i + 1)) continue;
        minfo->jsr_entry[i].attr |= JSR_NORET;
        forbid_inlining(minfo->mb);
        any = true;
    }
    if (!any) return;
    for (int i = 1; i < minfo->n_bb - 1; ++i) {
        bbattribute *bb = minfo->bb_table[i];
        const cattr *last = last_code_bbattr(bb);
        if (Get_OPC(last) != OPC_JSR || !Is_noret_jsr(minfo->jsr_entry + Get_JSR_JINDEX(last))) continue;
        jit_assert(bb->n_fwd_entry == 1 && bb->fwd_entry[0] == bb->bb_id + 1);
        --minfo->bb_table[bb->fwd_entry[0]]->n_bwd_entry;
        bb->fwd_entry[0] = minfo->n_bb - 1;
        ++term_bb_minfo(minfo)->n_bwd_entry;
    }
}

// ---- Transfer point of the interpreter

// A loop that is entered only at the transfer point, by a jump from an enclosing invalid loop, is marked.
void check_transfer_point(methodinformation *minfo) {
    const bbattribute *jump = minfo->tpentry.bwdj_bbattr, *target = minfo->tpentry.tp_bbattr;
    if (!Is_transfer_point_minfo(minfo) || !jump) return;
    const bool same_loop = Is_inloop_bbattr(jump) == Is_inloop_bbattr(target) &&
                           (!Is_inloop_bbattr(jump) || jump->loop_id == target->loop_id);
    if (!Is_invalidloop_bbattr(jump)) {
        jit_assert(same_loop);
    } else if (!same_loop && Is_inloop_bbattr(target)) {
        minfo->loop_table[target->loop_id]->attr |= LOOPINFO_MMI_TP_FROM_OUTER;
    }
}

// The running loop lies in a subroutine: its return address, which the interpreter has stored, means nothing
// to compiled code. A ret on the method's own list may be another subroutine's, but that is not looked at.
bool returns_to_interpreter(const methodinformation *minfo, const pc_entry *pc2bb) {
    if (!Is_transfer_point_minfo(minfo)) return false;
    const auto ends_in_ret = [&](int bb) {
        return minfo->bb_table[bb]->n_code > 0 && Is_ret_cattr(last_code_bbattr(minfo->bb_table[bb]));
    };
    if (std::any_of(minfo->dfs_list, minfo->dfs_list + minfo->n_dfs_list, ends_in_ret)) return true;
    const ret_search search = new_search(minfo, pc2bb);
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        if (!ends_in_ret(bb->bb_id)) continue;
        const int address = last_code_bbattr(bb)->index;
        if (reaches_ret(search, 1, address, 1 + address)) return true;  // looks once for each address
    }
    return false;
}

// ---- Traces

void trace_step(const methodinformation *minfo, const char *format) {
    const fieldblock &fb = minfo->mb->fb;
    print_file(minfo->il_file, format, fb.name, fb.signature, fb.clazz->name);
}

void dump_regions(const methodinformation *minfo, const loop_region *regions) {
    FILE *il = minfo->il_file;
    print_file(il, "ssssssssssssssssssssssssssssssssssssssssssssssssssssssssssss\n");
    print_file(il, "    loop_stack[n_loops=%d]:\n", minfo->n_loops);
    for (int i = 0; i < minfo->n_loops; ++i) {
        print_file(il, "        %4d: %08x %4d ", i, regions[i].attr, regions[i].n_levels);
        for (int level = 0; level < regions[i].n_levels; ++level) {
            print_file(il, "[%2d](%4d,%4d) ", level, regions[i].tops[level], regions[i].bottoms[level]);
        }
        print_file(il, "\n");
    }
}

void link_and_order(methodinformation *minfo, int n_jsr, const pc_entry *pc2bb, const loop_region *regions) {
    FILE *il = minfo->il_file;
    mark_try_ranges(minfo, pc2bb);
    fast_gen_cfg(minfo, n_jsr, pc2bb);
    redirect_endless_calls(minfo, pc2bb);
    trace_blocks(minfo, "\n2222222222 end of fast_gen_cfg [%s %s {%s}] 2222222222\n");

    replace_idioms(minfo);
    if (minfo->n_loops > 0) {
        minfo->loop_table = wmem_new<loopinformation *>(minfo->wsid, minfo->loop_table_size);
        fast_gen_loop(minfo, regions, pc2bb);
    }
    trace_blocks(minfo, "\n3333333333 end of fast_gen_loop [%s %s {%s}] 3333333333\n");
    check_transfer_point(minfo);
    trace_blocks(minfo,
                 "\n4444444444 end of Update basic block index to nccb list [%s %s {%s}] 4444444444\n");

    generate_dfs_list(minfo);
    if (returns_to_interpreter(minfo, pc2bb)) give_up_method("a running loop lies in a subroutine");
    invalidate_unclosed_loops(minfo);
    invalidate_loops_of_subroutines(minfo);
    trace_step(minfo, "\n5555555555 end of generate_dfs_list [%s %s {%s}] 5555555555\n");
    dump_minfo(minfo, il);
    dump_codeattr(minfo, il);
}

}  // namespace

void generate_bb_cfg(methodinformation *minfo, int n_jsr, const pc_entry *pc2bb, const loop_region *regions) {
    check_break_at(minfo->mb, GENCODE_FLANA_1);
    trace_step(minfo, "\n##### ENTRY: generate_bb_cfg (%s %s {%s}) #####\n");
    if (minfo->il_file) dump_regions(minfo, regions);
    dump_codeattr_pre(minfo->il_file, minfo, minfo->mb->fb.clazz->constantpool);
    link_and_order(minfo, n_jsr, pc2bb, regions);
    trace_step(minfo, "\n##### EXIT with SUCCESS: generate_bb_cfg (%s %s {%s}) #####\n\n");
}
