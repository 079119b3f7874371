// Joins chains of blocks with one way through into their first block, so that later passes see fewer, longer
// ones.
//
// A chain is a run of the depth-first list: each block's only successor is the next one and has no other
// predecessor. It never crosses the border of a loop, of a try region or of an inlined method. Joined blocks
// stay in the table as unreachable ones; order and loops must be made anew.

#include <algorithm>

#include "dump/dump.h"
#include "graph/graph.h"
#include "memory/pool.h"
#include "trace/trace.h"

namespace {

struct Straightening {
    methodinformation *minfo;
    bool quadruple_form;
    int32_t *map;  // block to the block that holds its operations
};

bool is_entry_or_exit(const methodinformation *minfo, int id) { return id == 0 || id == minfo->n_bb - 1; }

// Why `next`, which follows `bb` in the list, does not join its chain; null when it does.
const char *reason_to_end(const Straightening &s, const bbattribute *bb, const bbattribute *next) {
    const cattr *last = bb->n_code > 0 ? last_code_bbattr(bb) : nullptr;
    const bool any_in_loop = Is_inloop_bbattr(bb) || Is_inloop_bbattr(next);
    if (last && Get_OPC(last) == OPC_JSR) return " (ended by JSR)\n";
    if (!s.quadruple_form && last && Get_OPC(last) == OPC_GOTO && Get_TYPE(last) != 0)
        return " (ended by abnormal GOTO)\n";
    if (bb->n_fwd_entry != 1 || bb->fwd_entry[0] != next->bb_id || next->n_bwd_entry != 1)
        return " (not straight!!)\n";
    if (is_entry_or_exit(s.minfo, next->bb_id)) return " (top or bottom) \n";
    if (Is_attr_bbattr(next, BBATTR_SET_TRY_REGION_NO)) return " (try reigon boundary)\n";
    if (bb->mb != next->mb || bb->scope != next->scope) return " (with different method blocks)\n";
    if (Is_inloop_bbattr(bb) != Is_inloop_bbattr(next)) return " (tiles/loops)\n";
    if ((any_in_loop || bb->tile_id != next->tile_id) && bb->loop_id != next->loop_id)
        return " (in different loops)\n";
    if (!s.quadruple_form && Is_attr_bbattr(next, BBATTR_STACK_BASE)) return " (target is stack base)\n";
    if (any_in_loop && bb->nest_level != next->nest_level &&
        !(Is_invalidloop_bbattr(bb) && Is_invalidloop_bbattr(next)))
        return " (with different loop nests)\n";
    if (next == s.minfo->tpentry.tp_bbattr) return " (MMI Transference point)\n";
    return nullptr;
}

// The length of the chain that begins at position `first` of the list.
int chain_length(const Straightening &s, int first) {
    const methodinformation *minfo = s.minfo;
    const int32_t *list = minfo->dfs_list;
    const int head = list[first];
    auto show = [&](int id) {
        const bbattribute *bb = minfo->bb_table[id];
        print_debugfile_minfo(minfo, " BB[%d]: <-%d %d-> ", id, bb->n_bwd_entry, bb->n_fwd_entry);
    };
    if (is_entry_or_exit(minfo, head)) return show(head), print_debugfile_minfo(minfo, "(top or bottom)"), 1;
    if (head == 1) return print_debugfile_minfo(minfo, " (BB[1] is special block) \n"), 1;
    for (int i = first;; i++) {
        show(list[i]);
        s.map[list[i]] = head;
        const char *reason = reason_to_end(s, minfo->bb_table[list[i]], minfo->bb_table[list[i + 1]]);
        if (!reason) continue;
        print_debugfile_minfo(minfo, "%s", reason);
        return i + 1 - first;
    }
}

// ---- Joining

constexpr uint32_t INHERITED = BBATTR_LOOP_ENTRY_POINT | BBATTR_LOOP_EXIT_POINT | BBATTR_LOOP_REGION_TOP |
                               BBATTR_LOOP_REGION_BOTTOM | BBATTR_LOOP_INNERMOST_ENTRY_POINT |
                               BBATTR_LOOP_INNERMOST_EXIT_POINT | BBATTR_ALIGN;

void check_joinable(const bbattribute *head, const bbattribute *bb) {
    uint32_t same = BBATTR_WITHIN_LOOP | BBATTR_WITHIN_EXCEPTION_HANDLE_CODE | BBATTR_WITHIN_TRY_RANGE;
    if (Is_inloop_bbattr(head)) same |= BBATTR_WITHIN_INVALID_LOOP;
    if (Is_inloop_bbattr(head) && !Is_invalidloop_bbattr(head)) same |= BBATTR_WITHIN_INNERMOST_LOOP;
    jit_assert(!Is_unreach_bbattr(bb));
    jit_assert(((head->attr ^ bb->attr) & same) == 0);
}

void join_stack_ranges(bbattribute *head, const bbattribute *bb) {
    head->max_trace_stack_index = std::max(head->max_trace_stack_index, bb->max_trace_stack_index);
    head->min_trace_stack_index = std::min(head->min_trace_stack_index, bb->min_trace_stack_index);
    head->max_int_stack_index = std::max(head->max_int_stack_index, bb->max_int_stack_index);
    head->min_int_stack_index = std::min(head->min_int_stack_index, bb->min_int_stack_index);
    head->max_fp_stack_index = std::max(head->max_fp_stack_index, bb->max_fp_stack_index);
    head->min_fp_stack_index = std::min(head->min_fp_stack_index, bb->min_fp_stack_index);
    head->n_invoke_bb += bb->n_invoke_bb;
    head->n_inlinable += bb->n_inlinable;
}

void merge_bb_chain(methodinformation *minfo, const int32_t *chain, int length) {
    bbattribute *head = minfo->bb_table[chain[0]], *end = minfo->bb_table[chain[length - 1]];
    int n_code = 0;
    for (int i = 0; i < length; i++) n_code += minfo->bb_table[chain[i]]->n_code;
    cattr **code = wmem_new<cattr *>(minfo->wsid, n_code);

    int n = 0;
    for (int i = 0; i < length; i++) {
        bbattribute *bb = minfo->bb_table[chain[i]];
        check_joinable(head, bb);
        for (int j = 0; j < bb->n_code; j++) {
            cattr *c = bb->code[j];
            const int opc = Get_OPC(c);
            jit_assert((opc != OPC_GOTO && opc != OPC_JSR) || j == bb->n_code - 1);
            if (opc == OPC_GOTO && bb != end) continue;
            if (opc == OPC_GOTO) {  // the successors tell where the block goes
                Set_OPC(c, OPC_OTHERS);
                Set_TYPE(c, OTHERS_OP_NOP);
            }
            code[n++] = c;
        }
        if (bb == head) continue;
        head->attr |= bb->attr & INHERITED;
        join_stack_ranges(head, bb);
    }
    head->attr = (head->attr & ~BBATTR_PREFER_TARGET) | (end->attr & BBATTR_PREFER_TARGET);
    head->attr2 = (head->attr2 & ~BBATTR2_NOT_TAKEN) | (end->attr2 & BBATTR2_NOT_TAKEN);
    head->n_fwd_entry = end->n_fwd_entry;
    head->fwd_entry = end->fwd_entry;
    head->code = code;
    head->n_code = n;
    for (int i = 1; i < length; i++) {
        bbattribute *bb = minfo->bb_table[chain[i]];
        bb->attr |= BBATTR_UNREACHABLE_CODE;
        bb->n_fwd_entry = bb->n_bwd_entry = bb->n_code = 0;
    }
    minfo->n_code -= n_code - n;
    jit_assert(head->n_code > 0);
}

// ---- Loops name blocks that may have been joined

void map_level(const Straightening &s, loopattribute *level, bool valid) {
    auto mapped = [&](bbattribute *bb) { return bb ? s.minfo->bb_table[s.map[bb->bb_id]] : nullptr; };
    level->top_index = s.map[level->top_index];
    level->bot_index = s.map[level->bot_index];
    for (bblist *node = level->pre_entry; node; node = node->next) node->bb = mapped(node->bb);
    if (!valid) return;
    level->ent = s.map[level->ent];
    level->entry_pad = mapped(level->entry_pad);
    level->bwd_entry = mapped(level->bwd_entry);
}

void map_loops(const Straightening &s) {
    print_debugfile_minfo(s.minfo, "Rewriting Loop Info\n");
    for (int i = 0; i < s.minfo->n_loops; i++) {
        loopinformation *loop = s.minfo->loop_table[i];
        jit_assert(loop->outer != NULL && loop->id == i);
        const bool valid = Is_valid_loop(loop);
        map_level(s, loop->outer, valid);
        for (int j = loop->nest_level - 2; valid && j >= 0; j--) map_level(s, loop->inner[j], true);
    }
    print_debugfile_minfo(s.minfo, "Rewriting Loop Info end\n");
}

void show_map(const Straightening &s) {
    const int n = s.minfo->n_bb;
    print_debugfile_minfo(s.minfo, "\nShowing the BB-Merging MAP\n");
    for (int i = 0; i < n; i++) print_debugfile_minfo(s.minfo, "%4d", i);
    print_debugfile_minfo(s.minfo, "\n");
    for (int i = 0; i < n; i++) print_debugfile_minfo(s.minfo, "%4d", s.map[i]);
    print_debugfile_minfo(s.minfo, "\n");
}

}  // namespace

int bb_straightening(methodinformation *minfo, int quadruple_form, int *joined) {
    const int n = minfo->n_bb;
    *joined = 0;
    print_debugfile_minfo(minfo, "Entering Basic Block Straightening\n");
    dump_minfo(minfo, minfo->debug_file);
    dump_codeattr(minfo, minfo->debug_file);
    if (n < 4) {
        print_debugfile_minfo(
            minfo, "Only One Basic Block. Nothing To Be Done\nLeaving Basic Block Straightening\n");
        return 0;
    }
    print_debugfile_minfo(minfo, "#bb %d\n", n - 1);

    Straightening s{minfo, quadruple_form != 0, wmem_new<int32_t>(minfo->wsid_local, n)};
    int32_t *lengths = wmem_new<int32_t>(minfo->wsid_local, minfo->n_dfs_list);
    for (int i = 0; i < n; i++) s.map[i] = i;
    for (int i = 0; i < minfo->n_dfs_list; i += lengths[i]) lengths[i] = chain_length(s, i);
    bbattribute *exit = term_bb_minfo(minfo);  // lists its predecessors
    for (int i = 0; exit->fwd_entry && i < exit->n_bwd_entry; i++)
        exit->fwd_entry[i] = s.map[exit->fwd_entry[i]];
    show_map(s);

    for (int i = 0; i < minfo->n_dfs_list; i += lengths[i]) {
        if (lengths[i] == 1) continue;
        const int32_t *chain = minfo->dfs_list + i;
        print_debugfile_minfo(minfo, "merging (  ");
        for (int j = 0; j < lengths[i]; j++) print_debugfile_minfo(minfo, "BB[%d] ", chain[j]);
        print_debugfile_minfo(minfo, ")\n");
        merge_bb_chain(minfo, chain, lengths[i]);
        *joined = 1;
    }
    if (*joined && minfo->n_loops > 0) map_loops(s);
    print_debugfile_minfo(minfo, "Leaving Basic Block Straightening\n");
    return 0;
}
