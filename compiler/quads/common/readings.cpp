// One reading of memory for all that is made of it.
//
// Another thread may write at any time, so who reads again may find something else. `b[o.i] = b[o.i] + 1`
// must write where it has tested the index: the test is at hand for the second access only if `o.i` is, too.
// What nobody else reads may be another reading's: `p.x * p.x` takes its fields where they lie.

#include <algorithm>
#include <utility>

#include "graph/until_stable.h"
#include "memory/pool.h"
#include "quads/common/common.h"

namespace {

// Calls `visit(number)` for each expression that stands in the entry itself. All have lower numbers.
template <typename Visit>
void for_each_part(const exprtable_entry &e, Visit visit) {
    for (const Value &value : e.src)
        if (value.kind == Value::EXPRESSION) visit(value.number);
}

bool may_differ(const exprtable_entry &e) { return e.n_places > 1 && is_load(e) && !is_settled(e); }

// ================ Results that are read several times, also by one operation: `(x = o.n) * x`

// In sets of slots. The last bit stands for all slots behind it, too.
constexpr int LAST_SLOT_BIT = 63;
constexpr uint64_t slot_bit(int slot) { return uint64_t{1} << std::min(slot, LAST_SLOT_BIT); }

template <typename Visit>
void for_each_slot(const Commoning &g, const dunit *operand, Visit visit) {
    const LocalWords words = words_of(operand);
    for (int i = words.first - g.first_slot; i < words.end() - g.first_slot; ++i)
        if (0 <= i && i < g.n_slots) visit(i);
}

// By block: the slots whose content is read behind it. Null: no block reads what another one has left.
const uint64_t *find_slots_read_behind(const Commoning &g) {
    if (std::none_of(g.crosses, g.crosses + g.n_slots, [](uint8_t crosses) { return crosses; }))
        return nullptr;
    wpc *pool = g.minfo->wsid_local;
    auto *read = wmem_new<uint64_t>(pool, g.minfo->n_bb), *written = wmem_new<uint64_t>(pool, g.minfo->n_bb),
         *behind = wmem_new<uint64_t>(pool, g.minfo->n_bb);
    for (const bbattribute *bb : in_order(g.minfo, g.order, g.n_order))
        for (cattr *c : operations(bb)) {
            uint64_t &own = written[bb->bb_id];
            for_each_source(c, [&](const dunit *source) {
                for_each_slot(g, source, [&](int i) { read[bb->bb_id] |= slot_bit(i) & ~own; });
            });
            for_each_slot(g, dest_cattr(c), [&](int i) { own |= i < LAST_SLOT_BIT ? slot_bit(i) : 0; });
            if (Get_OPC(c) == OPC_JSR || Is_ret_cattr(c)) behind[bb->bb_id] = ~uint64_t{0};
        }
    along_edges(from_the_end(g.minfo, g.order, g.n_order), [&](const bbattribute *bb) {
        uint64_t &out = behind[bb->bb_id], &in = read[bb->bb_id];
        for (int i = 0; i < bb->n_fwd_entry; ++i) out |= read[bb->fwd_entry[i]];
        return std::exchange(in, in | (out & ~written[bb->bb_id])) != in;
    });
    return behind;
}

void find_shared(const Commoning &g) {
    struct Content {
        int entry;  // -1: none
        bool is_read;
    };
    const uint64_t *behind = find_slots_read_behind(g);
    auto *slots = wmem_new<Content>(g.minfo->wsid_local, g.n_slots + 1);
    const auto note_reader = [&](int slot) {
        if (std::exchange(slots[slot].is_read, true) && slots[slot].entry >= 0)
            g.exprtable[slots[slot].entry].shared = true;
    };
    for (const bbattribute *bb : in_order(g.minfo, g.order, g.n_order)) {
        std::fill_n(slots, g.n_slots, Content{-1, false});
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            int entry = g.found[g.first_op[bb->bb_id] + i];
            for_each_source(c, [&](const dunit *source) {
                for_each_slot(g, source, [&](int slot) {
                    note_reader(slot);
                    if (does(c, P_COPIES)) entry = slots[slot].entry;
                });
            });
            for_each_slot(g, dest_cattr(c), [&](int slot) { slots[slot] = {entry, false}; });
        }
        for (int i = 0; behind && i < g.n_slots; ++i)
            if (behind[bb->bb_id] & slot_bit(i)) note_reader(i);
    }
}

// Something that is chosen is made of a load that is not.
bool has_loose_loads(const Commoning &g, const Choice *choices) {
    auto *is_loose = wmem_new<bool>(g.minfo->wsid_local, g.n_entries + 1);
    bool found = false;
    for (int i = 0; i < g.n_entries; ++i) {
        for_each_part(g.exprtable[i], [&](int part) {
            is_loose[i] |= !choices[part].chosen && (is_loose[part] || may_differ(g.exprtable[part]));
        });
        found |= is_loose[i] && choices[i].chosen;
    }
    return found;
}

}  // namespace

void choose_loads_within(const Commoning &g, Choice *choices) {
    if (!has_loose_loads(g, choices)) return;
    find_shared(g);
    struct Part {
        bool of_chosen, is_fixed;  // it must be the same wherever that is at hand
    };
    auto *parts = wmem_new<Part>(g.minfo->wsid_local, g.n_entries + 1);
    for (int i = g.n_entries - 1; i >= 0; --i) {
        const bool is_chosen = choices[i].chosen, is_fixed = parts[i].is_fixed && !is_chosen;
        if (!is_chosen && !parts[i].of_chosen) continue;
        for_each_part(g.exprtable[i], [&](int number) {
            const exprtable_entry &e = g.exprtable[number];
            Part &part = parts[number];
            part.of_chosen = true;
            part.is_fixed |= is_fixed || e.shared;
            choices[number].chosen |= part.is_fixed && choices[number].allowed && may_differ(e);
        });
    }
}

void leave_those_without_loads(const Commoning &g, Choice *choices) {
    if (!has_loose_loads(g, choices)) return;
    find_shared(g);
    struct Sameness {
        bool stays;  // computed again, it is the same
        bool fits;   // so are its parts, as far as others read them
    };
    auto *sameness = wmem_new<Sameness>(g.minfo->wsid_local, g.n_entries + 1);
    for (int i = 0; i < g.n_entries; ++i) {
        Sameness all{true, true};
        for_each_part(g.exprtable[i], [&](int part) {
            all.stays &= sameness[part].stays;
            all.fits &= g.exprtable[part].shared ? sameness[part].stays : sameness[part].fits;
        });
        choices[i].chosen &= all.fits;
        sameness[i] = {choices[i].chosen || (all.stays && !may_differ(g.exprtable[i])), all.fits};
    }
}

ExprSet with_all_made_of(const Commoning &g, ExprSet set) {
    auto *is_made = wmem_new<bool>(g.minfo->wsid_local, g.n_entries + 1);
    for (int i = 0; i < g.n_entries; ++i) {
        const exprtable_entry &e = g.exprtable[i];
        is_made[i] = e.bit >= 0 && set & expr_bit(e.bit);
        for_each_part(e, [&](int part) { is_made[i] |= is_made[part]; });
        if (is_made[i] && e.bit >= 0) set |= expr_bit(e.bit);
    }
    return set;
}
