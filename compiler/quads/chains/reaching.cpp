// Finds which definitions reach which uses.
//
// Of each block the last definition of a local counts, so there is a bit for each pair of block and local.
// Where the method may come from anywhere, in handlers and subroutines, every definition may hold; there
// those count, too, that an exception may have left behind in the middle of a block.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "dump/dump.h"
#include "graph/until_stable.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "quads/chains/chains.h"

namespace {

constexpr int MAX_BYTES = 0x100000;

struct Definition {
    Reference at;
    int next;  // of the same local; -1: none
};

struct Reaching {
    methodinformation *minfo;
    int n_variables, n;  // `n` definitions
    int *first;          // of each variable
    Definition *definitions;
    uint32_t **in;  // by block: those that reach its start

    // Locals, then the argument words of the call that is being prepared. -1: none.
    int variable(const dunit *operand) const {
        if (is_local_dunit(operand)) return data_dunit(operand);
        if (Get_memclass_dunit(operand) != MC_ARGUMENT) return -1;
        return minfo->nlocals + operand->u.d.data_pair.second;
    }
};

// Calls `visit(block, position, operation)` for all that count.
template <typename Visit>
void for_each_operation(const methodinformation *minfo, Visit visit) {
    for (bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i)
            if (!Get_REMOVED(bb->code[i])) visit(bb, i, bb->code[i]);
}

void list_definitions(Reaching &r) {
    const int n_entry = r.n_variables;  // what holds at the method's entry defines each variable, too
    r.definitions = wmem_new<Definition>(r.minfo->wsid_local, r.minfo->n_code + n_entry);
    r.first = wmem_new<int>(r.minfo->wsid_local, r.n_variables);
    for (r.n = 0; r.n < n_entry; ++r.n) {
        r.definitions[r.n] = {METHOD_ENTRY, -1};
        r.first[r.n] = r.n;
    }
    for_each_operation(r.minfo, [&](const bbattribute *bb, int i, const cattr *c) {
        const int v = r.variable(dest_cattr(c));
        if (v < 0) return;
        Definition &last = r.definitions[r.first[v]];
        if (is_operation(last.at) && block_of(last.at) == bb->bb_id && !Is_intry_bbattr(bb)) {
            last.at = reference_to(bb, i);
            return;
        }
        r.definitions[r.n] = {reference_to(bb, i), r.first[v]};
        r.first[v] = r.n++;
    });
}

// False: the sets would be too large.
bool solve(Reaching &r) {
    const methodinformation *minfo = r.minfo;
    const int words = bit_words(r.n);
    if (int64_t{12} * words * minfo->n_bb > MAX_BYTES) return false;
    auto *sets = wmem_new<uint32_t>(minfo->wsid_local, 3 * words * minfo->n_bb);
    r.in = wmem_new<uint32_t *>(minfo->wsid_local, minfo->n_bb);
    for (int i = 0; i < minfo->n_bb; ++i) r.in[i] = sets + 3 * words * i;
    const auto made = [&](int bb) { return r.in[bb] + words; };
    const auto ended = [&](int bb) { return r.in[bb] + 2 * words; };
    for (int v = 0; v < r.n_variables; ++v) set_bit(r.in[1], v);
    const bbattribute *entry = minfo->bb_table[0];
    for (int i = 1; i < entry->n_fwd_entry; ++i) std::fill_n(r.in[std::abs(entry->fwd_entry[i])], words, ~0u);
    for (const bbattribute *bb : reachable_blocks(minfo))
        if (bb->attr2 & BBATTR2_JSR_RETURN) std::fill_n(r.in[bb->bb_id], words, ~0u);
    for (int v = 0; v < r.n_variables; ++v) {
        for (int d = r.first[v], later = 0; d >= 0; d = r.definitions[d].next) {
            const int bb = block_of(r.definitions[d].at);
            if (!is_operation(r.definitions[d].at) || bb == std::exchange(later, bb)) continue;
            set_bit(made(bb), d);
            for (int e = r.first[v]; e >= 0; e = r.definitions[e].next) set_bit(ended(bb), e);
        }
    }
    auto *out = wmem_new<uint32_t>(minfo->wsid_local, words);
    until_stable(reachable_blocks(minfo), [&](const bbattribute *bb) {
        bool changed = false;
        for (int w = 0; w < words; ++w)
            out[w] = (r.in[bb->bb_id][w] & ~ended(bb->bb_id)[w]) | made(bb->bb_id)[w];
        for (int s = 0; s < bb->n_fwd_entry; ++s) {
            uint32_t *in = r.in[bb->fwd_entry[s]];
            for (int w = 0; w < words; ++w) {
                changed |= (out[w] & ~in[w]) != 0;
                in[w] |= out[w];
            }
        }
        return changed;
    });
    return true;
}

void clear_chain(dunit *operand) {
    operand->chain = NO_REFERENCE;
    operand->u.tag &= ~TAG_SINGLE_CHAIN;
}

void link(const Reaching &r) {
    methodinformation *minfo = r.minfo;
    for_each_operation(minfo, [&](const bbattribute *, int, cattr *c) {
        clear_chain(dest_cattr(c));
        for_each_source(c, clear_chain);
    });
    auto *here = wmem_new<Reference>(minfo->wsid_local, r.n_variables);  // defined last in this block
    for_each_operation(minfo, [&](const bbattribute *bb, int i, cattr *c) {
        const auto is_here = [&](int v) { return here[v] && block_of(here[v]) == bb->bb_id; };
        for_each_source(c, [&](dunit *source) {
            const int v = does(c, P_RECEIVES_ARGUMENT) ? -1 : r.variable(source);
            if (v < 0) return;
            jit_assert(v < r.n_variables);
            const auto connect = [&](Reference definition) {
                add_reference(minfo, source, definition);
                if (!is_operation(definition)) return;
                add_reference(minfo, dest_cattr(operation_at(minfo, definition)), reference_to(bb, i));
            };
            if (is_here(v)) return connect(here[v]);
            for (int d = r.first[v]; d >= 0; d = r.definitions[d].next)
                if (get_bit(r.in[bb->bb_id], d)) connect(r.definitions[d].at);
        });
        const int v = r.variable(dest_cattr(c));
        if (v >= 0) here[v] = reference_to(bb, i);
    });
}

}  // namespace

void build_chains(methodinformation *minfo) {
    minfo->method_attrib |= MATTR_CHAINS_STALE;
    if (minfo->maxstack == 0 || minfo->n_bb > UINT16_MAX || minfo->n_code > UINT16_MAX) return;
    Reaching r{};
    r.minfo = minfo;
    r.n_variables = minfo->nlocals + minfo->max_nargments;
    list_definitions(r);
    if (!solve(r)) return;
    link(r);
    minfo->method_attrib &= ~MATTR_CHAINS_STALE;
    dump_codeattr_ud_du(minfo, minfo->debug_file);
}
