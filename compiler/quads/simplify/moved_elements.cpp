// What was read from an array may be stored into it again: `a[j + 1] = a[j]` tests no type.
//
// The value is followed back from its store, past copies, through blocks into which one way leads.

#include <cstdlib>

#include "memory/pool.h"
#include "quads/quads.h"

namespace {

constexpr int FARTHEST = 100;  // operations from the load to the store

struct Moved {
    const dunit *value, *array;  // the locals that hold them where the search stands

    // Goes back over the operation. False: it ends here, and `fits` says how.
    bool pass(const cattr *c, bool &fits) {
        const dunit *written = dest_cattr(c);
        const auto writes = [&](const dunit *local) { return words_of(written).overlap(words_of(local)); };
        if (Get_OPC(c) == OPC_AALOAD && writes(value)) {
            fits = !writes(array) && is_same_value(array, src1_cattr(c));
            return false;
        }
        const bool is_copy = does(c, P_COPIES) && Get_UD_SINGLEOPRND(c) && is_local_dunit(src1_cattr(c));
        const bool copies_value = writes(value), copies_array = writes(array);
        if ((copies_value || copies_array) && !is_copy) return false;
        if (copies_value) value = src1_cattr(c);
        if (copies_array) array = src1_cattr(c);
        return true;
    }
};

bool is_entered_from_anywhere(const bbattribute *bb) {
    return Is_attr_bbattr(bb, BBATTR_HANDLER_ENTRY | BBATTR_JSR_ENTRY) ||
           bb->attr2 & BBATTR2_JSR_RETURN;
}

// The only block that leads to each one, where there is no other.
const bbattribute **find_only_ways(const methodinformation *minfo) {
    auto **from = wmem_new<const bbattribute *>(minfo->wsid_local, minfo->n_bb);
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            const bbattribute *next = minfo->bb_table[std::abs(bb->fwd_entry[i])];
            if (next->n_bwd_entry == 1 && !is_entered_from_anywhere(next)) from[next->bb_id] = bb;
        }
    return from;
}

bool comes_from_array(const bbattribute *const *from, const bbattribute *bb, int end, Moved moved) {
    int left = FARTHEST;
    for (; bb; bb = from[bb->bb_id], end = bb ? bb->n_code : 0)
        for (int i = end - 1; i >= 0; --i) {
            bool fits = false;
            if (left-- == 0 || (!Get_REMOVED(bb->code[i]) && !moved.pass(bb->code[i], fits))) return fits;
        }
    return false;
}

}  // namespace

int drop_type_tests(methodinformation *minfo, dfq_attr *dfq) {
    if (!(minfo->contents & CONTENTS_REFERENCE_STORE)) return 0;
    const bbattribute **from = nullptr;
    for (bbattribute *bb : reachable_blocks(minfo))
        for (int i = 1; i < bb->n_code; ++i) {
            cattr *check = bb->code[i], *type = bb->code[i - 1];
            if (Get_OPC(check) != OPC_CLASSTYPECHECK || !is_local_dunit(src2_cattr(check))) continue;
            const bool has_array = check->quadruple.quad_flags2 & QF2_NO_SUBCLASS;
            if (!has_array &&
                (Get_OPC(type) != OPC_TARGETTYPELOAD || !is_same_value(dest_cattr(type), src1_cattr(check))))
                continue;
            const dunit *array = src1_cattr(has_array ? check : type);
            if (!from) from = find_only_ways(minfo);
            if (!comes_from_array(from, bb, i - !has_array, {src2_cattr(check), array})) continue;
            remove_record(check);
            if (!has_array) dfq->flags |= DFQ_DEAD_STORES;  // nobody asks for the class
        }
    return 0;
}
