// The order of the quadruple phase.

#include <algorithm>

#include "bytecode/bytecode.h"
#include "dump/dump.h"
#include "memory/pool.h"
#include "quads/passes.h"
#include "regs/regs.h"
#include "stack/stack.h"
#include "trace/trace.h"

static int straighten(methodinformation *minfo, dfq_attr *) {
    int joined;
    minfo->method_attrib |= MATTR_CHAINS_STALE;
    return bb_straightening(minfo, 1, &joined);
}

// Joined blocks are unreachable by now; where there are any, order and loops are made anew.
static bool has_joined_blocks(const methodinformation *minfo) {
    auto is_gone = [&](int id) { return Is_unreach_bbattr(a_bb_minfo(minfo, id)); };
    return std::any_of(minfo->dfs_list, minfo->dfs_list + minfo->n_dfs_list, is_gone);
}

static int reorder_blocks(methodinformation *minfo, dfq_attr *) {
    minfo->after_bb_straightening = 1;
    return has_joined_blocks(minfo) && !regenerate_dfs(minfo);
}

static int find_loops_again(methodinformation *minfo, dfq_attr *) {
    if (minfo->n_loops > 0 && !regenerate_loop_info(minfo)) return 1;
    dump_minfo(minfo, minfo->debug_file);
    dump_codeattr(minfo, minfo->debug_file);
    return 0;
}

// A method too large for the analysis goes on without it.
static int find_live_locals(methodinformation *minfo, dfq_attr *dfq) {
    minfo->method_attrib &= ~MATTR_NO_LIVEVAR;
    dataflow_Q_livevar(minfo, dfq);
    return 0;
}

static int count_locals(methodinformation *minfo, dfq_attr *) {
    minfo->method_attrib |= MATTR_ATHROW_DONE;
    return Generate_Q_Lvar_Tbl(minfo);
}

static int compact_method_table(methodinformation *minfo, dfq_attr *) {
    return compact_BB_locals_tbl(minfo, a_bb_minfo(minfo, 0));
}

static int compact_block_tables(methodinformation *minfo, dfq_attr *) {
    for (int i = 1; i < nbb_minfo(minfo) - 1; i++)
        if (compact_BB_locals_tbl(minfo, a_bb_minfo(minfo, i))) return 1;
    return 0;
}

static const struct {
    int failure_code;
    int (*run)(methodinformation *minfo, dfq_attr *dfq);
} passes[] = {
    {11, [](methodinformation *minfo, dfq_attr *) { return generate_quadruple(minfo); }},
    {12, straighten},
    {13, reorder_blocks},
    {14, find_loops_again},
    {0, find_live_locals},
    {0, [](methodinformation *minfo, dfq_attr *) { return remove_local_copies(minfo); }},
    {27, dataflow_athrow},
    {30, count_locals},
    {31, compact_method_table},
    {32, compact_block_tables},
};

int Q_optimization_driver(methodinformation *minfo, int *failure) {
    dfq_attr dfq{};
    for (const auto &pass : passes) {
        if (pass.run(minfo, &dfq) != 1) {
#if KESTR_DEBUG
            check_quadruples(minfo);
#endif
            continue;
        }
        *failure = pass.failure_code;
        minfo->method_attrib &= ~MATTR_QUADRUPLE;
        return 1;
    }
    minfo->method_attrib |= MATTR_NO_MEANTIME;
    wmem_reset(minfo->wsid_local);
    dump_minfo(minfo, minfo->gen_file);
    dump_codeattr(minfo, minfo->gen_file);
    debug_hook_pass_end();
    return 0;
}

void get_new_dfs_list(methodinformation *minfo, dfq_attr *dfq, int32_t *n, int32_t **list) {
    if (!dfq->dfs_list) {
        dfq->ndfs = minfo->n_dfs_list;
        dfq->dfs_list = minfo->dfs_list;
        if (minfo->n_jsr_entry > 0) {
            dfq->dfs_list = wmem_new<int32_t>(minfo->wsid_local, nbb_minfo(minfo));
            int32_t *end = std::copy_n(minfo->dfs_list, minfo->n_dfs_list, dfq->dfs_list);
            for (int i = 0; i < minfo->n_jsr_entry; i++) {
                const jsrinformation &jsr = minfo->jsr_entry[i];
                jit_assert(end + jsr.n_dfs_list <= dfq->dfs_list + nbb_minfo(minfo));
                end = std::copy_n(jsr.dfs_list, jsr.n_dfs_list, end);
            }
            dfq->ndfs = end - dfq->dfs_list;
        }
    }
    *n = dfq->ndfs;
    *list = dfq->dfs_list;
}
