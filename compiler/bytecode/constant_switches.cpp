// A switch whose cases store a constant each in the same place, and go on together: the constants become a
// table, and one store remains.
//
// The default may be such a case, too, or the place where all go on. Then a number that no case uses stands
// in the gaps of the table. Stores that may fail must stand on one line.

#include <algorithm>
#include <climits>

#include "bytecode/idioms.h"
#include "ir/lines.h"
#include "ir/switches.h"

namespace {

constexpr int MIN_ENTRIES = 10;  // the default's included
constexpr int MAX_TABLE = 999;
constexpr int MIN_DENSITY = 20;  // percent

struct TableSwitch {
    methodinformation *minfo;
    bbattribute *bb;
    const cattr *c;
    int n_cases;
    const bbattribute *model;  // the first case
    int32_t behind;            // where the cases go on

    int32_t key(int i) const { return key_of_case(c, i); }
    const bbattribute *target(int i) const { return minfo->bb_table[bb->fwd_entry[1 + i]]; }
    const bbattribute *default_target() const { return minfo->bb_table[bb->fwd_entry[0]]; }
    bool is_only_entry_of(const bbattribute *to) const {
        return std::count(bb->fwd_entry, bb->fwd_entry + bb->n_fwd_entry, to->bb_id) == to->n_bwd_entry;
    }
};

int n_stored(const bbattribute *bb) {  // operations up to the store
    return bb->n_code - (Get_OPC(last_code_bbattr(bb)) == OPC_GOTO);
}
const cattr *constant_of(const bbattribute *bb) { return bb->code[n_stored(bb) - 2]; }

// Loads in front of the constant that a store needs; -1: no store of an int.
int n_loads_before(const cattr *store) {
    switch (Get_OPC(store)) {
        case OPC_ISTORE:
        case OPC_IPUTSTATIC:
            return 0;
        case OPC_IPUTFIELD:
            return 1;
        case OPC_IASTORE:
            return 2;
        default:
            return -1;
    }
}

bool stores_constant(const bbattribute *bb) {
    const int n = n_stored(bb);
    if (bb->n_fwd_entry != 1 || n < 2 || Get_OPC(constant_of(bb)) != OPC_ICONST) return false;
    if (n_loads_before(bb->code[n - 1]) != n - 2) return false;
    if (n > 2 && Get_OPC(bb->code[0]) != OPC_ALOAD) return false;
    return n < 4 || Get_OPC(bb->code[1]) == OPC_ILOAD || Get_OPC(bb->code[1]) == OPC_ICONST;
}

bool is_same_operation(const cattr *a, const cattr *b) {
    return a->attr == b->attr && a->op1 == b->op1 && a->index32 == b->index32 && a->resolved == b->resolved &&
           Get_IMM32(a) == Get_IMM32(b);
}

// The store may raise an exception, whose trace names its line.
bool may_fail(const TableSwitch &s, const bbattribute *bb) {
    const cattr *store = bb->code[n_stored(bb) - 1];
    const methodblock *mb = s.minfo->mb;
    if (Get_OPC(store) == OPC_ISTORE) return false;
    if (Get_OPC(store) == OPC_IASTORE || Is_UnResolve(store)) return true;
    const ClassClass *cb = static_cast<const fieldblock *>(store->resolved)->clazz;
    if (Get_OPC(store) == OPC_IPUTSTATIC) return cb != mb->fb.clazz && !is_initialized(cb);
    const bool has_this = !is_static(mb) && !Is_attr_minfo(s.minfo, Method_Attr_update_this_object);
    return !has_this || Get_XLOAD_INDEX(bb->code[0]) != 0;
}

int line_of_store(const TableSwitch &s, const bbattribute *bb) {
    return line_of(s.minfo->mb, bb->code[n_stored(bb) - 1]->bytecode_index);
}

bool is_case(const TableSwitch &s, const bbattribute *bb) {
    if (Is_intry_bbattr(bb) || bb->bb_id <= s.bb->bb_id || !s.is_only_entry_of(bb) || !stores_constant(bb))
        return false;
    const int n = n_stored(bb);
    if (n != n_stored(s.model) || past_goto(s.minfo, bb->fwd_entry[0]) != s.behind || s.behind <= bb->bb_id)
        return false;
    for (int i = 0; i < n; ++i) {
        if (i != n - 2 && !is_same_operation(bb->code[i], s.model->code[i])) return false;
    }
    return !may_fail(s, bb) || line_of_store(s, bb) == line_of_store(s, s.model);
}

// What stands for the default in the table when it stores nothing.
bool find_gap_value(const TableSwitch &s, int32_t *value) {
    int32_t least = INT32_MAX, greatest = INT32_MIN;
    for (int i = 0; i < s.n_cases; ++i) {
        if (s.target(i) == s.default_target()) continue;
        least = std::min(least, Get_IMM32(constant_of(s.target(i))));
        greatest = std::max(greatest, Get_IMM32(constant_of(s.target(i))));
    }
    *value = least < 0 && least != INT32_MIN ? INT32_MIN : INT32_MAX;
    return *value == INT32_MIN || greatest != INT32_MAX;
}

cattr *new_table_load(const TableSwitch &s, int32_t low, int n, int32_t gap) {
    auto *table = wmem_new<int32_t>(s.minfo->wsid, n);
    std::fill_n(table, n, gap);
    for (int i = 0; i < s.n_cases; ++i) {
        if (s.target(i) != s.default_target()) table[s.key(i) - low] = Get_IMM32(constant_of(s.target(i)));
    }
    cattr *load = new_operation(s.minfo, OPC_LDCTABLE);
    Set_TYPE(load, T_INT);
    load->op1 = reinterpret_cast<int32_t>(table);
    load->index32 = n;
    return load;
}

// The block ends with the test that the key lies within the table. Gives the local that holds its index.
int test_range(const TableSwitch &s, int32_t low, int n, int scratch) {
    methodinformation *minfo = s.minfo;
    int kept = s.bb->n_code - 1, key = scratch;
    if (low != 0) {
        replace_tail(minfo, s.bb, kept,
                     {new_int_constant(minfo, low), new_operation(minfo, OPC_IOP2, OP_SUB),
                      new_operation(minfo, OPC_ISTORE, scratch)});
    } else if (kept > 0 && Get_OPC(s.bb->code[kept - 1]) == OPC_ILOAD) {
        key = Get_XLOAD_INDEX(s.bb->code[--kept]);
        replace_tail(minfo, s.bb, kept, {});
    } else {
        replace_tail(minfo, s.bb, kept, {new_operation(minfo, OPC_ISTORE, scratch)});
    }
    cattr *branch = new_operation(minfo, OPC_ICMP2, JMP_AB);
    branch->op1 = s.bb->fwd_entry[0];
    replace_tail(minfo, s.bb, s.bb->n_code,
                 {new_operation(minfo, OPC_ILOAD, key), new_int_constant(minfo, n - 1), branch});
    return key;
}

// The block stores the value that `load` makes of the local, where the cases stored their constants.
void store_loaded(const TableSwitch &s, bbattribute *bb, int local, cattr *load) {
    const int n = n_stored(bb);
    cattr *store = bb->code[n - 1];
    replace_tail(s.minfo, bb, n - 2, {new_operation(s.minfo, OPC_ILOAD, local)});
    if (load) replace_tail(s.minfo, bb, bb->n_code, {load});
    cattr *jump = new_operation(s.minfo, OPC_GOTO);
    jump->op1 = bb->fwd_entry[0];
    replace_tail(s.minfo, bb, bb->n_code, {store, jump});
}

}  // namespace

bool convert_switch_to_table(methodinformation *minfo, bbattribute *bb, int scratch) {
    const int n_cases = bb->n_fwd_entry - 1;
    if (n_cases + 1 < MIN_ENTRIES || Is_intry_bbattr(bb)) return false;
    TableSwitch s{minfo, bb, last_code_bbattr(bb), n_cases, nullptr, 0};
    const int32_t low = s.key(0);
    const int64_t range = int64_t{s.key(n_cases - 1)} - low + 1;
    if (range > MAX_TABLE || int64_t{100} * (n_cases + 1) / range < MIN_DENSITY) return false;

    const bbattribute *const fallback = s.default_target();
    int first = 0;
    while (first < n_cases && s.target(first) == fallback) ++first;
    if (first == n_cases || !stores_constant(s.target(first))) return false;
    s.model = s.target(first);
    s.behind = past_goto(minfo, s.model->fwd_entry[0]);
    const bool default_stores = is_case(s, fallback);
    if (!default_stores && past_goto(minfo, fallback->bb_id) != s.behind) return false;
    int second = -1;  // another block of a case, where the table may say "default"
    bool has_gaps = range > n_cases;
    for (int i = 0; i < n_cases; ++i) {
        const bbattribute *to = s.target(i);
        has_gaps |= to == fallback;
        if (to == fallback) continue;
        if (!is_case(s, to)) return false;
        if (to != s.model) second = to->bb_id;
    }
    int32_t gap = default_stores ? Get_IMM32(constant_of(fallback)) : 0;
    const bool tests_gaps = has_gaps && !default_stores;
    if (tests_gaps && (second < 0 || !find_gap_value(s, &gap))) return false;

    cattr *load = new_table_load(s, low, range, gap);
    const int key = test_range(s, low, range, scratch);
    bbattribute *reader = minfo->bb_table[s.model->bb_id];
    if (tests_gaps) {
        bbattribute *writer = minfo->bb_table[second];
        store_loaded(s, writer, scratch, nullptr);
        cattr *branch = new_operation(minfo, OPC_ICMP2, JMP_EQ);
        branch->op1 = s.behind;
        replace_tail(minfo, reader, 0,
                     {new_operation(minfo, OPC_ILOAD, key), load, new_operation(minfo, OPC_ISTORE, scratch),
                      new_operation(minfo, OPC_ILOAD, scratch), new_int_constant(minfo, gap), branch});
        lead_to(minfo, reader, {second, s.behind});
    } else {
        store_loaded(s, reader, key, load);
    }
    lead_to(minfo, bb, {reader->bb_id, fallback->bb_id});
    return true;
}
