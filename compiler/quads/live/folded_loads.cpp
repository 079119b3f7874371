// Marks what operations can do in memory.
//
// The operation that alone uses a loaded value reads it where it lies. And when the result of `place op
// value` only goes back to the same place, the store does all three: the load and the operation make no code.
//
// Needs the marks of last uses and the live sets. The marks stand at both ends, TAG_FROM_MEMORY;
// can_fold_load (ir/cattr.h) says who understands them.

#include <algorithm>

#include "ir/effects.h"
#include "ir/local_set.h"
#include "quads/form/operand_rules.h"
#include "quads/quads.h"
#include "trace/trace.h"

namespace {

constexpr int FARTHEST = 2;  // operations that a load may pass

struct Block {
    const methodinformation *minfo;
    const bbattribute *bb;

    cattr *at(int i) const { return bb->code[i]; }
    bool is_read_by_handler(const dunit *local) const {
        return Is_intry_bbattr(bb) && live_in_handlers(minfo).has_any(words_of(local));
    }
};

bool overlap(const dunit *a, const dunit *b) { return words_of(a).overlap(words_of(b)); }

// The result takes the place of the value: that of a float its double, too.
bool is_overwritten(const dunit *value, const dunit *result) {
    const bool are_fp = is_fp_type(Get_type_dunit(value)) && is_fp_type(Get_type_dunit(result));
    return are_fp ? overlap(value, result) : is_same_value(value, result);
}

// The one source of `c` that reads any of `value`, if it reads just that; null when there are several.
dunit *only_reader(cattr *c, const dunit *value) {
    dunit *reader = nullptr;
    int n = 0;
    for_each_source(c, [&](dunit *source) {
        if (!overlap(source, value)) return;
        reader = source;
        ++n;
    });
    return n == 1 && is_same_value(value, reader) ? reader : nullptr;
}

bool has_folded_source(cattr *c) {
    bool found = false;
    for_each_source(c, [&](const dunit *source) { found |= tag_dunit(source) & TAG_FROM_MEMORY; });
    return found;
}

// The load's fault is what tells that its object is missing.
bool tests_object(const Block &block, int load) {
    const LocalWords object = words_of(reference_of(block.at(load)));
    for (int i = load - 1; i >= 0; --i) {
        cattr *other = block.at(i);
        if (!Get_REMOVED(other) && does(other, P_DEREFERENCES) &&
            words_of(reference_of(other)).overlap(object))
            return Get_OPC(other) == OPC_NULLCHECK && !(other->quadruple.quad_flags2 & QF2_NULLCHECK);
    }
    return false;
}

// What goes from memory to memory may also pass the check of the index that it is stored at.
bool passes_check(const Block &block, int position, cattr *c) {
    const cattr *load = block.at(position);
    return Get_OPC(c) == OPC_SIZECHECK && memory_read(load) & MEMORY_ELEMENTS &&
           is_fp_type(Get_type_dunit(dest_cattr(load))) && !tests_object(block, position);
}

// Both may access the same object, by two names, and it may be missing: its exception comes from the first.
bool must_fault_first(const Block &block, int position, const cattr *c) {
    return does(block.at(position), P_DEREFERENCES) && does(c, P_DEREFERENCES) &&
           tests_object(block, position);
}

// Whether the load at `position` may be done after `c` instead of before, if its address is still there.
bool may_wait(const Block &block, int position, cattr *c) {
    cattr *load = block.at(position);
    const dunit *result = dest_cattr(c), *value = dest_cattr(load);
    if (Is_intry_bbattr(block.bb) || Is_call_cattr(c) || memory_changed(c) || overlap(result, value))
        return false;
    if ((may_raise(c) || !is_local_dunit(result)) && !passes_check(block, position, c)) return false;
    if (must_fault_first(block, position, c)) return false;
    // A volatile one is read before all that stands behind it.
    if (memory_changed(load) && (memory_read(c) || has_folded_source(c))) return false;
    bool passes = true;
    for_each_source(c, [&](const dunit *source) { passes &= !overlap(source, value); });
    for_each_source(load, [&](const dunit *address) {
        for_each_source(c, [&](const dunit *source) {
            passes &= !overlap(source, address) || !Get_lastuse_tag(tag_dunit(source));
        });
    });
    return passes;
}

// Where the value of a source that the operation at `position` takes from memory is loaded.
int load_of(const Block &block, int position, const dunit *source) {
    do --position;
    while (Get_REMOVED(block.at(position)) || !overlap(dest_cattr(block.at(position)), source));
    return position;
}

// The same, and the address is still there. A float that becomes a double may be a load, too: `(double) f[i]`
// waits with both.
bool may_pass(const Block &block, int load, cattr *c) {
    bool passes = may_wait(block, load, c);
    for_each_source(block.at(load), [&](const dunit *address) {
        passes = passes && !overlap(dest_cattr(c), address);
        if (passes && tag_dunit(address) & TAG_FROM_MEMORY)
            passes = may_pass(block, load_of(block, load, address), c);
    });
    return passes;
}

// The source of `user` that may take the value of `load` from memory, since nobody else wants it; or null.
dunit *reader_of(const Block &block, cattr *load, cattr *user) {
    if (!is_local_dunit(dest_cattr(load)) || !can_fold_load(load, user)) return nullptr;
    if (IS_2WORD(Get_type_dunit(dest_cattr(load))) && memory_changed(load) == MEMORY_ALL)
        return nullptr;  // a volatile one: at once
    const bool is_copy = memory_changed(user) && is_fp_type(Get_type_dunit(dest_cattr(load)));
    if (is_copy && (memory_changed(user) | memory_changed(load)) == MEMORY_ALL)
        return nullptr;  // volatile, or late
    dunit *reader = only_reader(user, dest_cattr(load));
    // The first half of a long, wanted or not, would take the place of what the second half is found by.
    const bool has_halves = IS_2WORD(Get_type_dunit(dest_cattr(user))) || Get_OPC(user) == OPC_LOP2;
    bool loses_address = false;
    if (has_halves && Get_OPC(load) != OPC_I2L)
        for_each_source(load, [&](const dunit *address) {
            loses_address |= overlap(address, dest_cattr(user));
            for_each_source(user, [&](const dunit *source) {  // l + a[(int) l]
                const bool is_long = words_of(source).n > 1 || tag_dunit(source) & TAG_UNSIGNED;
                loses_address |= source != reader && is_long && overlap(address, source);
            });
        });
    if (loses_address) return nullptr;
    const bool dies = reader && !(tag_dunit(reader) & TAG_FROM_MEMORY) &&
                      (Get_lastuse_tag(tag_dunit(reader)) || is_overwritten(reader, dest_cattr(user)));
    return dies && !(may_raise(user) && block.is_read_by_handler(reader)) ? reader : nullptr;
}

// The closest operation before `position` that `fits` and that may be done there, or null.
template <class Fits>
cattr *find_before(const Block &block, int position, Fits fits) {
    cattr *between[FARTHEST];
    int n = 0;
    for (int i = position - 1; i >= 0; --i) {
        cattr *c = block.at(i);
        if (Get_REMOVED(c)) continue;
        if (fits(c)) {
            const auto lets_pass = [&](cattr *other) { return may_pass(block, i, other); };
            return std::all_of(between, between + n, lets_pass) ? c : nullptr;
        }
        if (n == FARTHEST) return nullptr;
        between[n++] = c;
    }
    return nullptr;
}

// Nothing is written where the load would have put the value: an address that lay there dies with the user.
void mark(cattr *load, cattr *user, dunit *reader) {
    reader->u.tag |= TAG_FROM_MEMORY;
    dest_cattr(load)->u.tag |= TAG_FROM_MEMORY;
    for_each_source(load, [&](dunit *address) {
        if (overlap(address, dest_cattr(load)) && !overlap(address, dest_cattr(user)))
            address->u.tag |= TAG_LASTUSE;
    });
}

// ---- `a[i + 1] ^ x + 2`: the slot of the index becomes that of the sum, too early for a load that waits

// The operation itself, or a load that it does in place: that may stand far before it.
bool reads(const Block &block, int position, const LocalWords &words) {
    bool found = false;
    for_each_source(block.at(position), [&](const dunit *source) {
        found |= words_of(source).overlap(words);
        if (tag_dunit(source) & TAG_FROM_MEMORY)
            found |= reads(block, load_of(block, position, source), words);
    });
    return found;
}

// Nobody reads what the slot holds between these operations, nor afterwards.
bool is_free(const Block &block, int slot, int first, int last) {
    const LocalWords words{slot, 1};
    for (int i = first; i < block.bb->n_code; ++i) {
        if (Get_REMOVED(block.at(i))) continue;
        if (reads(block, i, words)) return false;
        if (words_of(dest_cattr(block.at(i))).overlap(words)) return i > last;
    }
    return !live_at_exit(block.minfo, block.bb).has(slot);
}

// Gives the value that is made between load and user, in the local of the load's address, a free slot.
void make_way(const Block &block, int load, int user) {
    const dunit *value = nullptr;
    for_each_source(block.at(load), [&](const dunit *address) {
        for_each_source(block.at(user), [&](const dunit *source) {
            if (Get_lastuse_tag(tag_dunit(source)) && is_local_dunit(address) &&
                is_same_value(source, address))
                value = source;
        });
    });
    if (!value || words_of(value).n != 1 || is_fp_type(Get_type_dunit(value))) return;
    const int local = data_dunit(value);
    const auto is_half_of = [&](const dunit *operand) {  // two words would not fit into the slot
        const LocalWords words = words_of(operand);
        return words.n > 1 && words.has(local);
    };
    bool is_made = false;
    for (int i = load + 1; i <= user; ++i) {
        cattr *c = block.at(i);
        if (Get_REMOVED(c)) continue;
        bool is_read = false, is_long = i < user && is_half_of(dest_cattr(c));
        for_each_source(c, [&](const dunit *source) {
            is_read |= words_of(source).has(local);
            is_long |= is_half_of(source);
        });
        if (is_long || (is_read && !is_made)) return;
        is_made |= words_of(dest_cattr(c)).has(local);
    }
    int slot = block.minfo->nlocals_before_quad;
    const int end = slot + block.minfo->max_int_stack;
    while (slot < end && !is_free(block, slot, load, user)) ++slot;
    if (slot == end) return;
    for (int i = load + 1; i <= user; ++i) {
        cattr *c = block.at(i);
        if (Get_REMOVED(c)) continue;
        const auto rename = [&](dunit *operand) {
            if (is_local_dunit(operand) && data_dunit(operand) == local) operand->u.d.data = slot;
        };
        for_each_source(c, rename);
        if (i < user) rename(dest_cattr(c));
    }
}

// The load that the operation could take, but for what is written in between.
int find_hindered(const Block &block, int user) {
    cattr *between[FARTHEST];
    int n = 0;
    for (int i = user - 1; i >= 0; --i) {
        cattr *c = block.at(i);
        if (Get_REMOVED(c)) continue;
        if (reader_of(block, c, block.at(user))) {
            const auto lets_wait = [&](cattr *other) { return may_wait(block, i, other); };
            return n > 0 && std::all_of(between, between + n, lets_wait) ? i : -1;
        }
        if (n == FARTHEST) return -1;
        between[n++] = c;
    }
    return -1;
}

void fold_load(const Block &block, int user) {
    cattr *c = block.at(user);
    if (has_folded_source(c)) return;
    if (!Is_intry_bbattr(block.bb) && Get_UD_FORM(c) == 2)
        if (const int load = find_hindered(block, user); load >= 0) make_way(block, load, user);
    const auto fits = [&](cattr *load) { return Get_OPC(load) != OPC_IOP2 && reader_of(block, load, c); };
    cattr *load;
    do {
        load = find_before(block, user, fits);
        if (load) mark(load, c, reader_of(block, load, c));
    } while (load && Get_OPC(load) == OPC_I2L);  // (long) x * y: the other one may be folded, too
}

// ================ Changes in memory

bool is_same_place(const cattr *load, cattr *store) {
    const auto same = [](const dunit *a, const dunit *b) {
        return is_local_dunit(a)
                   ? is_local_dunit(b) && is_same_value(a, b)
                   : is_literal(a) && is_literal(b) && Get_memclass_dunit(a) == Get_memclass_dunit(b) &&
                         Get_memclass_dunit(a) <= MC_NEG_LITERAL && data_dunit(a) == data_dunit(b);
    };
    const bool same_field = load->resolved && load->resolved == store->resolved && !Is_UnResolve(store);
    switch (Get_OPC(store)) {
        case OPC_IPUTFIELD:
            return Get_OPC(load) == OPC_IGETFIELD && same_field && same(src1_cattr(load), src1_cattr(store));
        case OPC_IPUTSTATIC:
            return Get_OPC(load) == OPC_IGETSTATIC && same_field;
        case OPC_IASTORE: {
            qoperand *array = srcs_cattr(store);
            return Get_OPC(load) == OPC_IALOAD && Get_TYPE(load) == IALOAD_OP_I &&
                   Get_TYPE(store) == IALOAD_OP_I && Get_INDEX_OFFSET(load) == Get_INDEX_OFFSET(store) &&
                   same(src1_cattr(load), src_srcs(array)) && same(src2_cattr(load), src_srcs(array->next));
        }
        default:
            return false;
    }
}

void fold_change(const Block &block, int position) {
    cattr *store = block.at(position);
    int before = position - 1;
    while (before >= 0 && Get_REMOVED(block.at(before))) --before;
    cattr *change = before < 0 ? nullptr : block.at(before);
    if (!change || Get_OPC(change) != OPC_IOP2 || !works_in_memory(Get_SUBOP(change))) return;
    dunit *stored = reader_of(block, change, store), *value = nullptr;
    for_each_source(store, [&](dunit *source) { value = source; });
    if (!stored || stored != value) return;

    const auto fits = [&](cattr *load) {
        return is_same_place(load, store) && reader_of(block, load, change);
    };
    cattr *load = find_before(block, before, fits);
    if (!load) return;
    dunit *old = reader_of(block, load, change);
    if (Get_SUBOP(change) == OP_SUB && old != src1_cattr(change)) return;
    bool moves = false;  // the address
    for_each_source(load, [&](const dunit *address) { moves |= overlap(address, dest_cattr(change)); });
    if (moves) return;
    mark(load, change, old);
    mark(change, store, stored);
    store->bytecode_index = load->bytecode_index;  // a null is found where it would have been loaded from
}

}  // namespace

int fold_loads(methodinformation *minfo) {
    if (Is_no_livevar_minfo(minfo) || is_set(minfo, B_NQCOPYPROPA)) return 0;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        const Block block = {minfo, bb};
        for (int i = 0; i < bb->n_code; ++i)
            if (Is_putfield_cattr(block.at(i)) || Is_putstatic_cattr(block.at(i)) ||
                Get_OPC(block.at(i)) == OPC_IASTORE)
                fold_change(block, i);
        for (int i = 0; i < bb->n_code; ++i)
            if (!Get_REMOVED(block.at(i))) fold_load(block, i);
    }
    return 0;
}
