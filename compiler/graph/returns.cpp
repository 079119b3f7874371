// Gives each way to a common return a return of its own.
//
// What `return a ? b : c` leaves is a block that only returns, with a jump to it from each value. A copy
// costs less than the jump, and a path that returns alone may do without the method's frame
// (x86/late_frame.cpp).

#include <algorithm>

#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "graph/graph.h"

namespace {

constexpr int MOST_OPERATIONS = 3;

bool only_returns(const bbattribute *bb) {
    int n = 0;
    const cattr *last = nullptr;
    for (int i = 0; i < bb->n_code; ++i) {
        const cattr *c = bb->code[i];
        if (Is_nop_cattr(c)) continue;
        last = c;
        if (++n > MOST_OPERATIONS || !(Is_return_cattr(c) || does(c, P_COPIES | P_MAKES_CONSTANT)))
            return false;
    }
    return last && Is_return_cattr(last);
}

void lead_to(methodinformation *minfo, bbattribute *bb, int number) {
    if (cattr **last = terminator_of(bb)) *jump_target(*last) = number;
    set_successors(minfo, bb, {number});
}

}  // namespace

int copy_common_returns(methodinformation *minfo) {
    if (minfo->mb->exception_table_length || minfo->mb->fb.access & ACC_SYNCHRONIZED || minfo->n_jsr_entry)
        return 1;
    bool copied = false;
    const int n_bb = minfo->n_bb;
    auto **ways = wmem_new<bbattribute *>(minfo->wsid_local, n_bb);
    auto *same = wmem_new<int32_t>(minfo->wsid_local, n_bb);
    for (int r = 1; r < n_bb - 1; ++r) {
        const bbattribute *returning = minfo->bb_table[r];
        if (Is_unreach_bbattr(returning) || returning->n_bwd_entry < 2 || !only_returns(returning)) continue;
        int n = 0;
        for (int i = 1; i < n_bb - 1 && n < returning->n_bwd_entry - 1;
             ++i) {  // the last way keeps the original
            bbattribute *bb = minfo->bb_table[i];
            if (!Is_unreach_bbattr(bb) && bb->n_fwd_entry == 1 && bb->fwd_entry[0] == r) ways[n++] = bb;
        }
        if (n == 0) continue;
        std::fill_n(same, n, r);
        const int copies = duplicate_blocks(minfo, {minfo, returning}, same, n);
        for (int i = 0; i < n; ++i) lead_to(minfo, ways[i], copies + i);
        copied = true;
    }
    if (copied) put_blocks_in_order(minfo);
    return 1;
}
