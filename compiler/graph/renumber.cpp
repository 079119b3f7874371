// Lays the block table out in the order of the code: groups of new blocks move to their places, unreachable
// blocks go, the exit block stays last.
//
// New blocks stand at the end of the table, before the exit block, until then.

#include <algorithm>

#include "dump/dump.h"
#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "graph/graph.h"
#include "trace/assert.h"

int add_cins_list(methodinformation *minfo, int position, int first, int last, int before) {
    auto *group = wmem_new<cins>(minfo->wsid);
    *group = {minfo->cins_list, before, position, first, last};
    minfo->cins_list = group;
    return 1;
}

// Groups for one place: those before it, those after it, each in the order of their blocks.
static bool comes_first(const cins &a, const cins &b) {
    if (a.position != b.position) return a.position < b.position;
    if (a.before != b.before) return a.before;
    return a.first < b.first;
}

// Copies the groups into an array, in the order of their places. Returns their number.
static int sort_cins_list(const methodinformation *minfo, cins **groups) {
    int n = 0;
    for (const cins *group = minfo->cins_list; group; group = group->next) ++n;
    *groups = wmem_new<cins>(minfo->wsid_local, n);
    cins *end = *groups;
    for (const cins *group = minfo->cins_list; group; group = group->next) *end++ = *group;
    std::sort(*groups, end, comes_first);
    return n;
}

namespace {

struct Layout {
    const methodinformation *minfo;
    bbattribute **table;
    int32_t *numbers;  // by old number; an unreachable block has that of the one kept before it
    int32_t n;

    void take(int first, int last) {
        for (int i = first; i <= last; ++i) {
            bbattribute *bb = minfo->bb_table[i];
            const bool kept = i == 0 || !Is_unreach_bbattr(bb);
            if (kept) table[n++] = bb;
            numbers[i] = n - 1;
        }
    }
};

}  // namespace

void bb_renumbering(methodinformation *minfo) {
    jit_assert(minfo->cins_list != nullptr);
    cins *groups;
    const int n_groups = sort_cins_list(minfo, &groups);
    int first_new = minfo->n_bb - 1;
    for (int i = 0; i < n_groups; ++i) first_new = std::min(first_new, groups[i].first);

    Layout layout{minfo, wmem_new<bbattribute *>(minfo->wsid, minfo->bb_table_size),
                  wmem_new<int32_t>(minfo->wsid_local, minfo->n_bb), 0};
    std::fill_n(layout.numbers, minfo->n_bb, -1);
    int next = 0;
    for (int i = 0; i < n_groups; ++i) {
        const int end = groups[i].position + !groups[i].before;  // the existing blocks before the group
        jit_assert(end <= first_new);
        layout.take(next, end - 1);
        next = std::max(next, end);
        layout.take(groups[i].first, groups[i].last);
    }
    layout.take(next, first_new - 1);
    for (int i = first_new; i < minfo->n_bb - 1; ++i)  // nobody has said where they belong
        if (layout.numbers[i] < 0) layout.take(i, i);
    layout.take(minfo->n_bb - 1, minfo->n_bb - 1);

    for_each_block_number(minfo, [&](int32_t &number) { number = layout.numbers[number]; });
    for (int i = 0; i < minfo->n_bb; ++i) minfo->bb_table[i]->bb_id = layout.numbers[i];
    dump_bb_renumbering_table(minfo, layout.n, minfo->il_file);
    minfo->bb_table = layout.table;
    minfo->n_bb = layout.n;
    minfo->cins_list = nullptr;
}
