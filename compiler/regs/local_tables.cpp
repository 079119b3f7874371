// Counts how often each block and loop uses each local.
//
// Needs the quadruple form and its live sets. Leaves in block 0 the table of the whole method, in every loop
// level its two sorted tables, the tiles, and in every block that uses locals a compact list of them.

#include "regs/local_tables.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "ir/local_set.h"
#include "ir/registers.h"
#include "memory/pool.h"
#include "regs/regs.h"
#include "trace/trace.h"

// ================ Uses in a block

namespace {

// A table for sums, with an entry for each local. All zero but while somebody adds up.
local_entry *sums(const methodinformation *minfo) {
    return minfo->bb_table[0]->local_var_tbl + minfo->nlocals;
}

struct Uses {
    methodinformation *minfo;
    local_entry *method, *block;
    int *used, n_used;  // locals of the block

    void count(int local, uint32_t kinds, uint32_t access, uint32_t first_access) {
        jit_assert(0 <= local && local < minfo->nlocals);
        if (block[local].cnt == 0) used[n_used++] = local;
        for (local_entry *table : {block, method}) {
            table[local].idx = local;
            table[local].cnt++;
            table[local].attrib |= kinds | access;
        }
        uint32_t &attrib = block[local].attrib;
        if (!(attrib & (LREG_FIRST_READ | LREG_FIRST_WRITE))) attrib |= first_access;
    }

    void count(const dunit *operand, uint32_t access) {
        if (!is_local_dunit(operand)) return;
        const int local = data_dunit(operand);
        const uint32_t first = access & LREG_READ ? LREG_FIRST_READ : LREG_FIRST_WRITE;
        switch (Get_type_dunit(operand)) {
            case QTYPE_NONE:
                return;
            case QTYPE_INT:
                return count(local, LREG_INT_TYPE, access, first);
            case QTYPE_OBJECT:
                return count(local, LREG_REF_TYPE | LREG_OBJ_TYPE | LREG_ARRAY_TYPE, access, first);
            case QTYPE_LONG:
                count(local, LREG_LONG1_TYPE, access, first);
                return count(local + 1, LREG_LONG2_TYPE, access, first);
            case QTYPE_DOUBLE:
                count(local, LREG_DOUBLE1_TYPE, access, first);
                return count(local + 1, LREG_DOUBLE2_TYPE, access, first);
            case QTYPE_FLOAT:
                return count(local, LREG_FLOAT_TYPE, access, first);
            case QTYPE_EADDR:
            case QTYPE_VMPTR:
                return count(local, LREG_REF_TYPE, access & ~LREG_DEF_OUTSIDE_LOOP, first);
        }
        jit_assert(0);
    }
};

// Monitors change their records in memory.
uint32_t access_to(const cattr *c, const dunit *operand, uint32_t access) {
    const bool is_record =
        (Get_OPC(c) == OPC_SYNCENTER || Get_OPC(c) == OPC_SYNCEXIT) && Get_type_dunit(operand) == QTYPE_LONG;
    return is_record ? access | LREG_NOCACHE : access;
}

void count_uses(Uses &uses, bbattribute *bb) {
    const bool plain_loop = (bb->attr & (BBATTR_WITHIN_LOOP | BBATTR_OUTERMOST_GATE)) == BBATTR_WITHIN_LOOP;
    const uint32_t write = LREG_WRITTEN | (plain_loop ? 0u : LREG_DEF_OUTSIDE_LOOP);
    for (cattr *c : operations(bb)) {
        for_each_source(c, [&](const dunit *source) { uses.count(source, access_to(c, source, LREG_READ)); });
        uses.count(dest_cattr(c), access_to(c, dest_cattr(c), write));
    }
    local_entry *list = wmem_new<local_entry>(uses.minfo->wsid_localtbl, uses.n_used + 1);
    bb->local_var_tbl = list;
    while (uses.n_used > 0) *list++ = std::exchange(uses.block[uses.used[--uses.n_used]], {});
}

void dump_method_table(const methodinformation *minfo, const char *state) {
    const bbattribute *bb = minfo->bb_table[0];
    if (!minfo->debug_file) return;
    const char *loop = !Is_inloop_bbattr(bb) ? "" : Is_invalidloop_bbattr(bb) ? "IVLOOP" : "VLOOP";
    print_debugfile_minfo(minfo, "BB[%d]'s BB_locals_tbl(%s), %s\n", 0, state, loop);
    for (int i = 0; i < minfo->nlocals; i++) {
        const local_entry &e = bb->local_var_tbl[i];
        print_debugfile_minfo(minfo, "Var(%3d) idx=%3d, cnt=%3d, attr=%8x\n", i, e.idx, e.cnt, e.attrib);
    }
}

void count_all_uses(methodinformation *minfo) {
    const int n = minfo->nlocals;
    for (int i = 1; i < minfo->n_bb - 1; i++)
        minfo->bb_table[i]->local_var_tbl = nullptr;  // an unreachable one must not keep its old table
    local_entry *table = minfo->bb_table[0]->local_var_tbl = wmem_new<local_entry>(minfo->wsid, 2 * n);
    dump_method_table(minfo, "initial");
    Uses uses{minfo, table, sums(minfo), wmem_new<int>(minfo->wsid_local, n), 0};
    for (bbattribute *bb : reachable_blocks(minfo)) count_uses(uses, bb);
    dump_method_table(minfo, "final");
}

// ================ Loops

// How many registers the level's own values take beside those that live through all its rounds.
int count_inner_ints(const methodinformation *minfo, const loopattribute *level) {
    if (Is_no_livevar_minfo(minfo) || level->ent == 0) return NUMBER_OF_INT_WORK_REG;
    const LocalSet through = live_at_entry(minfo, minfo->bb_table[level->ent]);
    const int n_words = bit_words(n_set_members(minfo));
    LocalSet live = {wmem_new<uint32_t>(minfo->wsid_local, n_words)};
    const local_entry *ints = level->int_local_tbl;
    int most = 0;
    for (const bbattribute *bb : std::span(level->bb_table, level->n_bb)) {
        std::copy_n(live_at_entry(minfo, bb).words, n_words, live.words);
        int n = 0;
        for (int i = 0; i < level->n_int_local; i++) n += live.has(ints[i].idx) && !through.has(ints[i].idx);
        const auto change = [&](const dunit *operand, bool alive) {
            if (is_fp_type(Get_type_dunit(operand))) return;
            const LocalWords words = words_of(operand);
            for (int local = words.first; local < words.end(); local++) {
                if (through.has(local) || live.has(local) == alive) continue;
                alive ? live.add(local) : live.drop(local);
                n += alive ? 1 : -1;
            }
        };
        const auto end_last_uses = [&](cattr *c) {
            for_each_source(c, [&](const dunit *source) {
                if (Get_lastuse_tag(tag_dunit(source))) change(source, false);
            });
        };
        cattr *folded = nullptr;
        for (cattr *c : operations(bb)) {
            const uint32_t result = tag_dunit(dest_cattr(c));
            bool ends_fold = folded && result & TAG_FROM_MEMORY;
            for_each_source(c,
                            [&](const dunit *source) { ends_fold |= tag_dunit(source) & TAG_FROM_MEMORY; });
            if (ends_fold && folded) end_last_uses(folded);
            // A value that its reader takes from memory needs no register, but its address does until then.
            folded = result & TAG_FROM_MEMORY ? c : ends_fold ? nullptr : folded;
            if (folded == c) continue;
            end_last_uses(c);
            if (!Get_lastuse_tag(result)) change(dest_cattr(c), true);
            most = std::max(most, n);
        }
    }
    return most;
}

void make_level_tables(methodinformation *minfo, loopattribute *level) {
    const region_tables t = region_local_tbl(minfo, {level->bb_table, size_t(level->n_bb)}, true);
    level->int_local_tbl = t.ints;
    level->fp_local_tbl = t.fps;
    level->n_int_local = t.n_int;
    level->n_fp_local = t.n_fp;
    level->max_inner_ints = count_inner_ints(minfo, level);
    print_debugfile_minfo(minfo, "=========== local table dump loop(new), level %d =========== \n",
                          level->level);
    dump_region_tables(minfo, t);
}

void make_loop_tables(methodinformation *minfo) {
    print_debugfile_minfo(minfo, "--- split new lvar tbl loop ---\n");
    for (int i = 0; i < minfo->n_loops; i++) {
        loopinformation *loop = minfo->loop_table[i];
        if (Is_valid_loop(loop))
            for (int level = 0; level < loop->nest_level; level++)
                make_level_tables(minfo, loop->inner[level]);
        else
            make_level_tables(minfo, loop->outer);
        const loopattribute *outer = loop->outer;
        loop->int_local_tbl = outer->int_local_tbl;
        loop->fp_local_tbl = outer->fp_local_tbl;
        loop->n_int_local = outer->n_int_local;
        loop->n_fp_local = outer->n_fp_local;
        const local_entry &ints = outer->int_local_tbl[outer->n_int_local],
                          &fps = outer->fp_local_tbl[outer->n_fp_local];
        loop->loop_max_int_stack = ints.idx;
        loop->loop_min_int_stack = ints.attrib;
        loop->loop_max_fp_stack = fps.idx;
        loop->loop_min_fp_stack = fps.attrib;
    }
}

// ================ What remains

compact_locals *compact(methodinformation *minfo, std::span<const local_entry> table) {
    const int n = std::ranges::count_if(table, [](const local_entry &e) { return e.cnt > 0; });
    if (n == 0) return nullptr;
    auto *list = static_cast<compact_locals *>(wmem_alloc(minfo->wsid, (n + 1) * sizeof(compact_local)));
    for (const local_entry &e : table)
        if (e.cnt > 0) list->locals[list->count++] = {e.idx, e.attrib};
    return list;
}

}  // namespace

int Generate_Q_Lvar_Tbl(methodinformation *minfo) {
    print_debugfile_minfo(minfo, "Entering Generate Q Lvar Tbl\n");
    wmem_reset(minfo->wsid_localtbl);  // the tables of the stack form
    if (minfo->maxstack == 0) minfo->method_attrib |= MATTR_NO_BB_LOCAL_TBL;
    if (Is_no_bb_local_tbl_minfo(minfo)) {
        minfo->bb_table[0]->local_var_tbl = nullptr;  // the stack form's ends before the locals made since
    } else {
        count_all_uses(minfo);
        make_loop_tables(minfo);
    }
    tile_reg_alloc(minfo, minfo->bb_table[0]->local_var_tbl);
    minfo->bb_table[1]->tile_id = NON_TILE_ID;
    print_debugfile_minfo(minfo, "Leaving Generate Q Lvar Tbl\n");
    return 0;
}

int compact_BB_locals_tbl(methodinformation *minfo, bbattribute *bb) {
    jit_assert(bb);
    const local_entry *table = bb->local_var_tbl;
    int n = table && bb->bb_id == 0 ? minfo->nlocals : 0;
    while (table && bb->bb_id != 0 && table[n].cnt > 0) n++;
    bb->compact_locals = compact(minfo, {table, size_t(n)});
    if (bb->bb_id != 0) bb->local_var_tbl = nullptr;  // its pool is emptied for the next user
    bb->const_tbl = nullptr;
    return 0;
}

// ================ Sorted tables

// Of equals the lower local comes first, so the words of a long stay neighbours.
static bool comes_first(const local_entry &a, const local_entry &b) {
    return a.cnt != b.cnt ? a.cnt > b.cnt : a.idx < b.idx;
}

region_tables region_local_tbl(methodinformation *minfo, std::span<bbattribute *const> blocks,
                               bool weighted) {
    local_entry *sum = sums(minfo);
    const bbattribute *first = blocks.front();
    local_entry ints = {first->max_int_stack_index, uint32_t(first->min_int_stack_index), 0, 0};
    local_entry fps = {first->max_fp_stack_index, uint32_t(first->min_fp_stack_index), 0, 0};
    const auto widen = [](local_entry &range, int max, int min) {
        range.idx = std::max(range.idx, max);
        range.attrib = std::min(int(range.attrib), min);
    };
    int most = 0;
    for (const bbattribute *bb : blocks) {
        widen(ints, bb->max_int_stack_index, bb->min_int_stack_index);
        widen(fps, bb->max_fp_stack_index, bb->min_fp_stack_index);
        const int64_t weight = weighted ? bb->attr & (BBATTR_WITHIN_LOOP | BBATTR_WITHIN_INNERMOST_LOOP) : 1;
        for (const local_entry *e = bb->local_var_tbl; e && e->cnt > 0; e++, most++) {
            sum[e->idx].attrib |= e->attrib;
            sum[e->idx].cnt = std::min<int64_t>(sum[e->idx].cnt + weight * e->cnt, INT_MAX);
        }
    }
    most = std::min<int>(most, minfo->nlocals) + 1;
    region_tables t = {wmem_new<local_entry>(minfo->wsid, most), wmem_new<local_entry>(minfo->wsid, most), 0,
                       0};
    for (const bbattribute *bb : blocks) {
        for (const local_entry *use = bb->local_var_tbl; use && use->cnt > 0; use++) {
            const local_entry e = std::exchange(sum[use->idx], {});
            if (e.cnt <= 0 || e.attrib & LREG_NOCACHE) continue;
            jit_assert(e.attrib & (LREG_INT_KINDS | LREG_FP_KINDS));
            local_entry &to = e.attrib & LREG_INT_KINDS ? t.ints[t.n_int++] : t.fps[t.n_fp++];
            to = {use->idx, e.attrib, e.cnt, 0};
        }
    }
    std::sort(t.ints, t.ints + t.n_int, comes_first);
    std::sort(t.fps, t.fps + t.n_fp, comes_first);
    t.ints[t.n_int] = ints;
    t.fps[t.n_fp] = fps;
    return t;
}

void dump_region_tables(const methodinformation *minfo, const region_tables &t) {
    if (!minfo->debug_file) return;
    const auto dump = [minfo](const char *kind, const local_entry *table, int n) {
        for (int i = 0; i < n; i++)
            print_debugfile_minfo(minfo, "Var(%2d) cnt=%3d, attrib=%8x\n", table[i].idx, table[i].cnt,
                                  table[i].attrib);
        const local_entry &range = table[n];
        print_debugfile_minfo(minfo, "=========== use of %s stack from %d to %d ===========\n", kind,
                              int(range.attrib), range.idx);
    };
    dump("int", t.ints, t.n_int);
    dump("fp ", t.fps, t.n_fp);
}
