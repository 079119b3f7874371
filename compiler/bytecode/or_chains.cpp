// a || b || c over int locals: one test of all their bits, where there was a branch for each.

#include <algorithm>

#include "bytecode/idioms.h"

// A block of its own that tests a local against 0 and jumps forward.
static bool is_test(const methodinformation *minfo, const bbattribute *bb) {
    if (bb->n_code != 2 || bb->n_bwd_entry != 1 || bb->n_fwd_entry != 2) return false;
    const int kind = Get_COMPARE(bb->code[1]);
    return Get_OPC(bb->code[0]) == OPC_ILOAD && Get_OPC(bb->code[1]) == OPC_ICMP1 &&
           (kind == JMP_NE || kind == JMP_EQ) && bb->fwd_entry[1] > bb->bb_id &&
           !(bb->attr & BBATTR_TRY_START) && minfo->bb_table[bb->fwd_entry[0]] != term_bb_minfo(minfo);
}

// The tests before the last jump to `then` when their local is not 0; the last one jumps past it when its
// local is.
bool short_circuit_or(methodinformation *minfo, bbattribute *top) {
    const int n = top->n_code;
    if (n < 2 || Get_OPC(top->code[n - 1]) != OPC_ICMP1 || Get_COMPARE(top->code[n - 1]) != JMP_NE ||
        Get_OPC(top->code[n - 2]) != OPC_ILOAD || top->fwd_entry[1] <= top->bb_id) {
        return false;
    }
    const int then = top->fwd_entry[1];
    int n_tests = 1;
    const bbattribute *test = minfo->bb_table[top->fwd_entry[0]];
    for (; is_test(minfo, test); test = minfo->bb_table[test->fwd_entry[0]], ++n_tests) {
        if (Get_COMPARE(test->code[1]) == JMP_EQ) break;
        if (test->fwd_entry[1] != then) return false;
    }
    const int behind = test->fwd_entry[0];
    if (!is_test(minfo, test) || past_goto(minfo, behind) != past_goto(minfo, then)) return false;

    // All at once: thousands of tests may stand in one condition.
    auto **code = wmem_new<cattr *>(minfo->wsid, n + 2 * n_tests);
    cattr **end = std::copy_n(top->code, n - 1, code);
    const bbattribute *next = minfo->bb_table[top->fwd_entry[0]];
    for (int i = 0; i < n_tests; ++i, next = minfo->bb_table[next->fwd_entry[0]]) {
        *end++ = next->code[0];
        *end++ = new_operation(minfo, OPC_IOP2, OP_OR);
    }
    cattr *branch = *end++ = new_operation(minfo, OPC_ICMP1, JMP_EQ);
    branch->op1 = test->fwd_entry[1];
    minfo->n_code += 2 * n_tests;
    top->code = code;
    top->n_code = end - code;
    top->attr &= ~BBATTR_PREFER_TARGET;
    lead_to(minfo, top, {behind, branch->op1});
    return true;
}
