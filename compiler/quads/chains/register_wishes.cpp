// Some operands want a certain register: arguments, results, counts of shifts. The wish is passed back to the
// operations that make the value, and from there to the operand that dies in them.
//
// Needs the marks of last uses.

#include <vector>

#include "graph/until_stable.h"
#include "ir/effects.h"
#include "memory/pool.h"
#include "quads/chains/chains.h"
#include "trace/trace.h"

namespace {

struct Wishes {
    methodinformation *minfo;
    uint8_t **passed;  // operations that have one

    void pass_back(const dunit *value, uint8_t registers) const {
        std::vector<Reference> open;
        const auto add = [&](const dunit *operand) {
            for_each_reference(operand, [&](Reference definition) { open.push_back(definition); });
        };
        add(value);
        while (!open.empty()) {
            const Reference at = open.back();
            open.pop_back();
            if (!is_operation(at) || passed[block_of(at)][position_of(at)]) continue;
            passed[block_of(at)][position_of(at)] = 1;
            cattr *c = operation_at(minfo, at);
            if (!take_wish(dest_cattr(c), registers) || Is_call_cattr(c)) continue;
            dunit *dying = nullptr;
            for_each_source(c, [&](dunit *source) {
                if (!dying && Get_lastuse_tag(tag_dunit(source)) && take_wish(source, registers))
                    dying = source;
            });
            if (dying) add(dying);
        }
    }
    static bool take_wish(dunit *operand, uint8_t registers) {
        if (!is_local_dunit(operand) || operand->u.tag & TAG_MASK_VALID) return false;
        operand->reg_mask = registers;
        operand->u.tag |= TAG_MASK_VALID;
        return true;
    }
};

void print_wishes(const methodinformation *minfo) {
    if (!minfo->il_file) return;
    const fieldblock &fb = minfo->mb->fb;
    for (const bbattribute *bb : from_the_end(minfo, minfo->dfs_list, minfo->n_dfs_list))
        for (int i = bb->n_code - 1; i >= 0; --i) {
            const dunit *made = dest_cattr(bb->code[i]);
            if (Get_REMOVED(bb->code[i]) || !(made->u.tag & TAG_MASK_VALID) || !made->reg_mask) continue;
            print_file(minfo->il_file, "%s %s %3d %3d dst_color=%08x\n", fb.clazz->name, fb.name, bb->bb_id,
                       i, made->reg_mask);
        }
}

}  // namespace

int pass_register_wishes(methodinformation *minfo) {
    if (!has_chains(minfo) || is_set(minfo, B_NQCONSTRAINTPROPA)) return 0;
    print_file_minfo(minfo, minfo->il_file, "===== REGISTER COLOR PROPAGATION =====\n");
    auto *marks = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_code + 1);
    const Wishes wishes{minfo, wmem_new<uint8_t *>(minfo->wsid_local, minfo->n_bb)};
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        wishes.passed[bb->bb_id] = marks;
        marks += bb->n_code;
    }
    for (int k = minfo->n_dfs_list - 2; k > 0; --k) {
        const bbattribute *bb = minfo->bb_table[minfo->dfs_list[k]];
        for (int i = bb->n_code - 1; i >= 0; --i) {
            if (Get_REMOVED(bb->code[i])) continue;
            for_each_source(bb->code[i], [&](const dunit *source) {
                if (is_local_dunit(source) && source->u.tag & TAG_MASK_VALID && source->reg_mask)
                    wishes.pass_back(source, source->reg_mask);
            });
        }
    }
    print_wishes(minfo);
    return 0;
}
