// Switches: a chain of compares, a jump table, a binary search in line, or the runtime's search; and the
// table of constants that some switches become.
//
// Once the selector is in its register, the registers stay as they are: all jumps of the switch hand on the
// same.

#include <algorithm>

#include "ir/switches.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "x86/data_table.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// A table of blocks that a switch jumps through.
struct linked_table {
    const linked_table *next;
    const int32_t *blocks, *labels;
    const reg_info *state;  // of the registers at the switch
};

namespace {

constexpr int MAX_CHAIN_TABLE = 4;   // cases of a tableswitch that are compared one by one
constexpr int MAX_CHAIN_LOOKUP = 8;  // ... of a lookupswitch
constexpr int MAX_SEARCH = 99;       // cases that are searched in line
constexpr int DENSE = 67;            // percentage of used slots that makes a jump table worth its room

struct Case {
    int32_t key;
    int32_t bb;
};

struct Switch {
    inst_attr *ia;
    int reg;       // the selector
    bool is_copy;  // it may be changed
    int32_t default_bb;
    int next_bb;  // emitted behind the switch
};

// Only a table that does not begin at 0 changes the selector.
Switch begin_switch(inst_attr *ia, const op_desc &selector, bool changes, int default_bb, int next_bb) {
    const int reg = changes ? copy_operand(ia, selector, VACANT_OP) : read_operand(ia, selector);
    if (!changes) release(ia, reg);
    return {ia, reg, changes, default_bb, next_bb};
}
void end_switch(const Switch &s) {
    if (s.is_copy) discard(s.ia, s.reg);
}

void compare_one_by_one(const Switch &s, const Case *cases, int n) {
    for (int i = 0; i < n; ++i) {
        gen_cmp_gr_i4(s.ia, s.reg, cases[i].key);
        gen_jmp_to_bb(s.ia, JMP_EQ, cases[i].bb);
    }
}

void jump_through_chain(const Switch &s, const Case *cases, int n) {
    compare_one_by_one(s, cases, n);
    end_switch(s);
    gen_go_on_in_bb(s.ia, s.default_bb, s.next_bb);
}

// A repeated switch finds the registers as they were the first time, so the same labels lead to its blocks.
const int32_t *link_table(inst_attr *ia, const int32_t *blocks, int n) {
    for (const linked_table *table = ia->linked_tables; table; table = table->next)
        if (table->blocks == blocks && equal_register_info(ia, table->state)) return table->labels;
    auto *table = wmem_new<linked_table>(ia->minfo->wsid);
    *table = {ia->linked_tables, blocks, link_blocks(ia, blocks, n), save_register_info(ia)};
    ia->linked_tables = table;
    return table->labels;
}

// One unsigned compare finds keys on either side of the table.
void jump_through_table(const Switch &s, int32_t low, const int32_t *blocks, int n) {
    gen_alu_gr_i4(s.ia, gen_sub, s.reg, low);
    gen_cmp_gr_i4(s.ia, s.reg, n - 1);
    gen_jmp_to_bb(s.ia, JMP_AB, s.default_bb);
    _gen_jmp_mem(s.ia, ADDRESS_PATCHED_LATER, s.reg, 4, 0);
    add_block_table(s.ia, link_table(s.ia, blocks, n), n);
    end_switch(s);
}

void search(const Switch &s, const Case *cases, int lo, int hi) {
    if (hi - lo < 2) {
        compare_one_by_one(s, cases + lo, hi - lo + 1);
        return gen_jmp_to_bb(s.ia, JMP_UNCOND, s.default_bb);
    }
    const int mid = lo + (hi - lo) / 2;
    print_codefile_ia(s.ia, "lo: %d, hi: %d mid: %d [0]%d - %d, [1]%d - %d\n", lo, hi, mid, lo, mid - 1,
                      mid + 1, hi);
    gen_cmp_gr_i4(s.ia, s.reg, cases[mid].key);
    gen_jmp_to_bb(s.ia, JMP_EQ, cases[mid].bb);
    const ForwardJump above = gen_jcc_forward(s.ia, JMP_GT, true);
    search(s, cases, lo, mid - 1);
    gen_land_here(s.ia, above);
    search(s, cases, mid + 1, hi);
}

// The default's block, then that of each case.
const int32_t *targets(const inst_attr *ia, int n) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    jit_assert(bb->n_fwd_entry == n + 1);
    return bb->fwd_entry;
}

// The routine reads the keys where the bytecode has them.
void search_at_run_time(inst_attr *ia, const op_desc &selector, const cattr *c, const int32_t *blocks) {
    const int n = Get_LUPSWITCH_NPAIRS(c);
    const int key = copy_operand(ia, selector, VACANT_OP, RM_ECX);
    const int pairs = load_constant(ia, intptr_t(bytecode_pairs(c)), RM_EAX),
              last = load_constant(ia, n - 1, RM_EDX);
    const int32_t *labels = link_blocks(ia, blocks, n + 1);
    UnscheduledCode here(ia);
    _gen_call_runtime(ia, ofs_lookupswitch);
    for (int i = 0; i <= n; ++i) gen_block_address_data(ia, labels[i]);
    for (int reg : {last, pairs, key}) discard(ia, reg);
}

}  // namespace

void gen_tableswitch(inst_attr *ia, const op_desc &selector, int next_bb, cattr **slot) {
    const cattr *c = *slot;
    const int32_t low = Get_TBLSWITCH_LOW(c);
    const int n = Get_TBLSWITCH_HIGH(c) - low + 1;
    const int32_t *blocks = targets(ia, n);
    const Switch s = begin_switch(ia, selector, n > MAX_CHAIN_TABLE && low != 0, blocks[0], next_bb);
    UnscheduledCode here(ia);
    if (n > MAX_CHAIN_TABLE) return jump_through_table(s, low, blocks + 1, n);
    Case cases[MAX_CHAIN_TABLE];
    for (int i = 0; i < n; ++i) cases[i] = {low + i, blocks[1 + i]};
    jump_through_chain(s, cases, n);
}

void gen_lookupswitch(inst_attr *ia, const op_desc &selector, int next_bb, cattr **slot) {
    const cattr *c = *slot;
    const int n = Get_LUPSWITCH_NPAIRS(c);
    const int32_t *blocks = targets(ia, n);
    auto *cases = wmem_new<Case>(ia->minfo->wsid, n);
    for (int i = 0; i < n; ++i) cases[i] = {key_of_case(c, i), blocks[1 + i]};
    const int64_t range = n ? int64_t{cases[n - 1].key} - cases[0].key + 1 : 1;
    const int density = 100 * int64_t{n} / range;
    print_codefile_ia(ia, "Ratio of lookupswitch number[%d]/(high-low+1)[%d]: %d%%\n", n, int(range),
                      density);
    if (n > MAX_SEARCH && density < DENSE) return search_at_run_time(ia, selector, c, blocks);

    const bool has_table = n > MAX_CHAIN_LOOKUP && density >= DENSE;
    const Switch s = begin_switch(ia, selector, has_table && cases[0].key != 0, blocks[0], next_bb);
    UnscheduledCode here(ia);
    if (n <= MAX_CHAIN_LOOKUP) return jump_through_chain(s, cases, n);
    if (has_table) {
        auto *table = wmem_new<int32_t>(ia->minfo->wsid, range);
        std::fill_n(table, range, s.default_bb);
        for (int i = 0; i < n; ++i) table[cases[i].key - cases[0].key] = cases[i].bb;
        return jump_through_table(s, cases[0].key, table, range);
    }
    search(s, cases, 0, n - 1);
    end_switch(s);
}

void gen_ldctable(inst_attr *ia, const op_desc &dst, const op_desc &index, cattr **slot) {
    const int at = read_operand(ia, index), reg = new_register(ia);
    {
        UnscheduledCode here(ia);
        _gen_move_gr_mm(ia, reg, ADDRESS_PATCHED_LATER, at, 4, 0);
        add_word_table(ia, Get_LDCTABLE_TABLE(*slot), Get_LDCTABLE_NPAIRS(*slot));
    }
    release(ia, at);
    bind_result(ia, dst, reg);
    end_last_use(ia, index, dst);
}
