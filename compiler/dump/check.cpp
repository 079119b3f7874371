// The invariants of both forms. A broken one fails an assertion; nothing is changed.

#include <algorithm>
#include <vector>

#include "dump/dump.h"
#include "ir/block_numbers.h"
#include "trace/trace.h"

void check_ncode_minfo(const methodinformation *minfo) {
    int n_code = 0;
    for (const bbattribute *bb : reachable_blocks(minfo)) n_code += bb->n_code;
    if (n_code == minfo->n_code) return;
    std::fprintf(stderr, "%s/%s: ncode=%d, ncode_minfo(minfo)=%d\n", minfo->mb->fb.clazz->name,
                 minfo->mb->fb.name, n_code, minfo->n_code);
    jit_assert(n_code == minfo->n_code);
}

// The last local that the operation touches, -1 when it touches none.
static int last_local(const cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_OTHERS:
            return Is_ret_cattr(c) ? Get_RET_INDEX(c) : -1;
        case OPC_ESTORE:
            return c->index2;
        case OPC_STLD:
            return c->index + (Get_STLD_TYPE(c) == T_DOUBLE || Get_STLD_TYPE(c) == T_LONG);
        case OPC_EALOAD:
        case OPC_EASTORE:
        case OPC_IINC:
            return c->index;
        default: {
            if (!does(c, P_READS_LOCAL | P_WRITES_LOCAL)) return -1;
            const OpcodeRow &op = opcode_table[Get_OPC(c)];
            return c->index + stack_words(Is_load_cattr(c) ? op.pushes : op.pops) - 1;
        }
    }
}

void check_lvar_index(const methodinformation *minfo) {
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_code; ++i) jit_assert(last_local(bb->code[i]) < minfo->nlocals);
    }
}

// ---- Block table

static void check_entry_bb(const methodinformation *minfo) {
    const bbattribute *entry = minfo->bb_table[0];
    const int n_handlers = minfo->mb->exception_table_length;
    jit_assert(entry != nullptr);
    jit_assert((entry->attr & ~BBATTR_SET_TRY_REGION_NO) == 0);
    jit_assert(entry->bb_id == 0 && entry->n_bwd_entry == 0 && entry->n_code == 0);
    jit_assert(entry->fwd_entry != nullptr && minfo->n_jsr_entry >= 0);
    jit_assert(entry->n_fwd_entry == 1 + n_handlers + minfo->n_jsr_entry);
    for (int i = 1; i < entry->n_fwd_entry; ++i) {
        const int bb = i <= n_handlers ? entry->fwd_entry[i] : -entry->fwd_entry[i];
        jit_assert(0 < bb && bb < minfo->n_bb - 1);
    }
}

static void check_bb_in_loop(const methodinformation *minfo, const bbattribute *bb) {
    jit_assert(0 < minfo->n_loops && minfo->n_loops <= minfo->loop_table_size &&
               minfo->loop_table != nullptr);
    jit_assert(0 <= bb->loop_id && bb->loop_id < minfo->n_loops);
    const loopinformation *loop = minfo->loop_table[bb->loop_id];
    jit_assert(loop != nullptr);
    jit_assert(Is_invalidloop_bbattr(bb) || (0 <= bb->nest_level && bb->nest_level < loop->nest_level));
    const loopattribute *outer = loop->outer;
    jit_assert(outer != nullptr && outer->bb_table != nullptr);
    jit_assert(0 < outer->n_bb && outer->n_bb <= outer->bb_table_size);
}

// Each loop lists each of its blocks once.
static void check_loop_lists(const methodinformation *minfo) {
    std::vector<int> listed_in(minfo->n_bb, -1);
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopattribute *outer = minfo->loop_table[i]->outer;
        for (int k = 0; k < outer->n_bb; ++k) {
            jit_assert(outer->bb_table[k] != nullptr);
            int &last = listed_in[outer->bb_table[k]->bb_id];
            jit_assert(last != i);
            last = i;
        }
    }
}

static bool calls_endless_subroutine(const methodinformation *minfo, const bbattribute *bb) {
    if (bb->n_code == 0) return false;
    const cattr *last = last_code_bbattr(bb);
    return Get_OPC(last) == OPC_JSR && Is_noret_jsr(minfo->jsr_entry + Get_JSR_JINDEX(last));
}

// Returns the number of edges into the exit block.
static int check_successors(const methodinformation *minfo) {
    int n_exits = 0;
    for (int i = 1; i < minfo->n_bb - 1; ++i) {
        const bbattribute *bb = minfo->bb_table[i];
        jit_assert(bb != nullptr);
        jit_assert(bb->n_fwd_entry > 0 || Is_unreach_bbattr(bb) || calls_endless_subroutine(minfo, bb));
        jit_assert(bb->fwd_entry != nullptr || bb->n_fwd_entry == 0);
        for (int s = 0; s < bb->n_fwd_entry; ++s) {
            jit_assert(1 <= bb->fwd_entry[s] && bb->fwd_entry[s] < minfo->n_bb);
            n_exits += !Is_unreach_bbattr(bb) && bb->fwd_entry[s] == minfo->n_bb - 1;
        }
    }
    return n_exits;
}

static void check_exit_bb(const methodinformation *minfo, int n_exits) {
    const bbattribute *exit = term_bb_minfo(minfo);
    jit_assert((exit->attr & ~BBATTR_SET_TRY_REGION_NO) == 0);
    jit_assert(exit->bb_id == minfo->n_bb - 1 && exit->n_fwd_entry == 0 && exit->n_code == 0);
    jit_assert(exit->n_bwd_entry == n_exits);
    jit_assert(n_exits == 0 || exit->fwd_entry != nullptr);
    for (int i = 0; i < n_exits; ++i) {
        jit_assert(0 < exit->fwd_entry[i] && exit->fwd_entry[i] < minfo->n_bb - 1);
        const bbattribute *from = minfo->bb_table[exit->fwd_entry[i]];
        int32_t *end = from->fwd_entry + from->n_fwd_entry;
        jit_assert(std::find(from->fwd_entry, end, exit->bb_id) != end);
    }
}

void check_bb_table(const methodinformation *minfo) {
    jit_assert(minfo != nullptr && minfo->wsid != nullptr && minfo->n_code > 0);
    jit_assert(minfo->n_bb >= 3 && minfo->bb_table != nullptr);
    check_entry_bb(minfo);
    for (int i = 0; i < minfo->n_dfs_list; ++i) {
        const int id = minfo->dfs_list[i];
        if (id == 0 || id == minfo->n_bb - 1) continue;
        const bbattribute *bb = minfo->bb_table[id];
        jit_assert(bb != nullptr);
        if (!Is_unreach_bbattr(bb) && Is_inloop_bbattr(bb)) check_bb_in_loop(minfo, bb);
    }
    check_loop_lists(minfo);
    for_each_block_number(const_cast<methodinformation *>(minfo), [minfo](const int32_t &number) {
        jit_assert(0 <= number && number < minfo->n_bb);
    });
    check_exit_bb(minfo, check_successors(minfo));
}

// ---- Quadruple form

static void check_operand(const methodinformation *minfo, const dunit *operand) {
    jit_assert(!is_local_dunit(operand) || Get_type_dunit(operand) != QTYPE_NONE);
    jit_assert(words_of(operand).end() <= minfo->nlocals);
}

static void check_operations(const methodinformation *minfo, const bbattribute *bb) {
    const cattr *last = nullptr;
    for (cattr *c : operations(bb)) {
        jit_assert(!last || !Is_branch_cattr(last));  // nothing stands behind a branch
        last = c;
        check_operand(minfo, dest_cattr(c));
        for_each_source(c, [minfo](const dunit *source) {
            jit_assert(Get_memclass_dunit(source) != MC_NOT_USE);
            check_operand(minfo, source);
        });
    }
    if (last && Is_branch_cattr(last))
        jit_assert(bb->n_fwd_entry == 2 && bb->fwd_entry[1] == Get_XCMP_TARGET(last));
}

// A subroutine's first block counts its calls, every other block the edges that lead to it.
static void check_predecessors(const methodinformation *minfo) {
    std::vector<int> n(minfo->n_bb);
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = 0; i < entry->n_fwd_entry; ++i)
        if (entry->fwd_entry[i] > 0) ++n[entry->fwd_entry[i]];
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        for (int i = 0; i < bb->n_fwd_entry; ++i) ++n[bb->fwd_entry[i]];
        if (bb->n_code > 0 && Get_OPC(last_code_bbattr(bb)) == OPC_JSR)
            ++n[Get_JSR_TARGET(last_code_bbattr(bb))];
    }
    for (const bbattribute *bb : reachable_blocks(minfo)) jit_assert(n[bb->bb_id] == bb->n_bwd_entry);
}

void check_quadruples(const methodinformation *minfo) {
    check_ncode_minfo(minfo);
    check_bb_table(minfo);
    check_predecessors(minfo);
    for (const bbattribute *bb : reachable_blocks(minfo)) check_operations(minfo, bb);
}
