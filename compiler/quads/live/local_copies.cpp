// Takes away copies that a block makes for itself.
//
// Every value of the operand stack has become a local, so most operations are surrounded by copies: load,
// load, add, store. Within a block the readers of a copy read the original instead, or the constant, and an
// operation whose result is only stored writes where the store does. In `a[i++]` the old i is such a copy:
// the increment waits until it has been read. Where a copy must stay, who still reads the original reads the
// copy, so that one register will do. In `a[i + 1]` the constant becomes part of the address, so that the
// element is found by i itself. Last of all, what is wanted in a certain register, as a call wants its
// arguments, says so where it is made.
//
// Needs and keeps the marks of last uses and the live sets.

#include <algorithm>

#include "ir/block.h"
#include "ir/effects.h"
#include "ir/local_set.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/quads.h"
#include "quads/simplify/constants.h"
#include "trace/trace.h"

namespace {

constexpr int FARTHEST = 250;  // in operations: nobody looks further for the readers of a copy

bool is_copy(const cattr *c) {
    return does(c, P_COPIES | P_MAKES_CONSTANT) && !Get_REMOVED(c) && Get_UD_SINGLEOPRND(c) &&
           is_local_dunit(dest_cattr(c));
}

// The sum of a local and a constant.
bool is_offset(const cattr *c) {
    return Get_OPC(c) == OPC_IOP2 && !Get_REMOVED(c) && (Get_SUBOP(c) == OP_ADD || Get_SUBOP(c) == OP_SUB) &&
           is_local_dunit(src1_cattr(c)) && is_literal(src2_cattr(c)) && is_local_dunit(dest_cattr(c)) &&
           GET_DEST(c) != GET_SRC1(c);
}

// Both may name the same long, or one of them a word of it: what is true of that word need not be of the
// other.
bool covers(const dunit *a, const dunit *b) {
    return words_of(a).first <= words_of(b).first && words_of(b).end() <= words_of(a).end();
}

// `source` is an int that is one word of the long.
bool is_half(const dunit *value, const dunit *source) {
    return Get_type_dunit(value) == QTYPE_LONG && Get_type_dunit(source) == QTYPE_INT &&
           covers(value, source);
}

void mark_last_use(dunit *operand, bool last) {
    operand->u.tag = last ? operand->u.tag | TAG_LASTUSE : operand->u.tag & ~TAG_LASTUSE;
}

struct Block {
    const methodinformation *minfo;
    const bbattribute *bb;

    cattr *at(int i) const { return bb->code[i]; }
    int end_of_search(int copy) const { return std::min<int>(bb->n_code, copy + FARTHEST); }

    bool may_reach_handler(const cattr *c) const { return Is_intry_bbattr(bb) && may_raise(c); }
    bool is_handler_live(const dunit *local) const {
        return live_in_handlers(minfo).has_any(words_of(local));
    }

    // Whether the operation can read `other` wherever it reads `value`.
    static bool can_read(cattr *c, const dunit *value, const dunit *other) {
        bool fits = true;
        for_each_source(c, [&](const dunit *source) {
            LocalWords read = words_of(source);
            if (!read.overlap(words_of(value))) return;
            fits &= is_same_value(value, source) || (is_half(value, source) && words_of(other).n == 2);
            if (is_literal(other)) {
                fits &= takes_literal(c, source, other);
            } else {
                read.first += data_dunit(other) - data_dunit(value);
                fits &= !overlap_shifted(words_of(dest_cattr(c)), read);
            }
        });
        return fits;
    }

    static bool reads_as_index(cattr *c, const dunit *value) {
        const dunit *index = element_index(c);
        bool fits = true;
        for_each_source(c, [&](const dunit *source) {
            fits &= source == index || !words_of(source).overlap(words_of(value));
        });
        return fits;
    }

    // The last operation behind the copy that reads `value`, if all that do can read `other` instead; the
    // copy itself when there is none; or -1, also when somebody may read it behind the block.
    int last_reader(int copy, const dunit *value, const dunit *other) const {
        if (Get_lastuse_tag(tag_dunit(value))) return copy;
        const bool only_indexes = is_offset(at(copy));
        LocalWords rest = words_of(value);  // what somebody may still read
        const auto drop = [&](LocalWords words) {
            while (rest.n > 0 && words.has(rest.first)) ++rest.first, --rest.n;
            while (rest.n > 0 && words.has(rest.end() - 1)) --rest.n;
        };
        int reader = copy;
        bool has_changed = false;  // one of the two
        const int last_seen = end_of_search(copy);
        for (int i = copy + 1; i < last_seen; ++i) {
            cattr *c = at(i);
            if (Get_REMOVED(c)) continue;
            if (may_reach_handler(c) && live_in_handlers(minfo).has_any(rest)) return -1;
            for_each_source(c, [&](const dunit *source) {
                if (!words_of(source).overlap(rest)) return;
                reader = i;
                if (Get_lastuse_tag(tag_dunit(source))) drop(words_of(source));
            });
            if (reader == i &&
                (has_changed || !can_read(c, value, other) || (only_indexes && !reads_as_index(c, value))))
                return -1;
            const LocalWords written = words_of(dest_cattr(c));
            drop(written);
            if (rest.n == 0) return reader;
            has_changed |= written.overlap(words_of(value)) || written.overlap(words_of(other));
        }
        return last_seen == bb->n_code && !live_at_exit(minfo, bb).has_any(rest) ? reader : -1;
    }

    // Moves what increments the original behind the copy's last reader, if nobody can tell.
    void delay_increment(int copy) const {
        const dunit *value = dest_cattr(at(copy)), *original = src1_cattr(at(copy));
        if (is_literal(original)) return;
        cattr **const end = terminator_of(bb);
        int increment = 0;
        for (int i = copy + 1, last_seen = end_of_search(copy); i < last_seen; ++i) {
            cattr *c = at(i);
            if (Get_REMOVED(c)) continue;
            bool reads_original = false, last = false;
            for_each_source(c, [&](const dunit *source) {
                reads_original |= words_of(source).overlap(words_of(original));
                last |= is_same_value(value, source) && Get_lastuse_tag(tag_dunit(source));
            });
            const LocalWords written = words_of(dest_cattr(c));
            if (increment == 0) {
                if (last) return;
                if (!written.overlap(words_of(original))) continue;
                const bool steps = Get_OPC(c) == OPC_IOP2 && Get_SUBOP(c) == OP_ADD &&
                                   is_same_value(original, dest_cattr(c)) &&
                                   is_same_value(original, src1_cattr(c)) && is_literal(src2_cattr(c));
                if (!steps) return;
                increment = i;
                continue;
            }
            if (reads_original || written.overlap(words_of(original)) || &bb->code[i] == end ||
                (may_reach_handler(c) && is_handler_live(original)))
                return;
            if (!last) continue;
            std::rotate(bb->code + increment, bb->code + increment + 1, bb->code + i + 1);
            return;
        }
    }

    // From `first` to `last`, who reads `value` reads `original`. `dies`: nobody needs the original
    // afterwards.
    void rename(int first, int last, const dunit &value, const dunit &original, int32_t imm32,
                bool dies) const {
        const bool literal = is_literal(&original);
        dunit *latest = nullptr;
        for (int i = first; i <= last; ++i) {
            if (Get_REMOVED(at(i))) continue;
            for_each_source(at(i), [&](dunit *source) {
                if (!literal && is_local_dunit(source) && words_of(source).overlap(words_of(&original))) {
                    dies |= Get_lastuse_tag(tag_dunit(source)) && covers(source, &original);
                    mark_last_use(source, false);
                    latest = source;
                }
                if (!is_local_dunit(source)) return;
                if (is_same_value(&value, source)) {
                    set_memclass(source->u, Get_memclass_dunit(&original));
                    source->u.d = original.u.d;
                } else if (is_half(&value, source)) {
                    source->u.d.data += data_dunit(&original) - data_dunit(&value);
                } else {
                    return;
                }
                mark_last_use(source, false);
                latest = source;
                if (literal && Get_memclass_dunit(&original) > MC_NEG_LITERAL) Set_IMM32(at(i), imm32);
            });
        }
        if (latest && !literal) mark_last_use(latest, dies && covers(&original, latest));
        keep_overwritten(at(last));
    }

    // The readers up to `last` read the original.
    void forward(int copy, int last) const {
        cattr *c = at(copy);
        const dunit value = *dest_cattr(c), original = *src1_cattr(c);
        rename(copy + 1, last, value, original, Get_IMM32(c), Get_lastuse_tag(tag_dunit(&original)));
        remove_record(c);
    }

    // The accesses up to `last` find their elements from the local behind the sum.
    void add_to_addresses(int sum, int last) const {
        const cattr *c = at(sum);
        const int constant = constant_source(c, src2_cattr(c)).integer;
        for (int i = sum + 1; i <= last; ++i)
            if (!Get_REMOVED(at(i)) && element_index(at(i)) &&
                is_same_value(dest_cattr(c), element_index(at(i))))
                at(i)->op1 += Get_SUBOP(c) == OP_ADD ? constant : -constant;
        forward(sum, last);
    }

    // The operation that makes what the copy reads, if it can write where the copy does; or null.
    cattr *producer(int copy) const {
        const dunit *value = src1_cattr(at(copy)), *target = dest_cattr(at(copy));
        for (int i = copy - 1; i >= std::max(0, copy - FARTHEST); --i) {
            cattr *c = at(i);
            if (Get_REMOVED(c)) continue;
            const dunit *made = dest_cattr(c);
            if (words_of(made).overlap(words_of(value))) {
                bool fits = is_same_value(value, made) && Get_type_dunit(made) == Get_type_dunit(target);
                for_each_source(c, [&](const dunit *source) {
                    fits &= !overlap_shifted(words_of(target), words_of(source));
                });
                return fits && !receives_argument(c) ? c : nullptr;
            }
            if (words_of(made).overlap(words_of(target))) return nullptr;
            bool reads = false;
            for_each_source(c, [&](const dunit *source) {
                reads |=
                    words_of(source).overlap(words_of(value)) || words_of(source).overlap(words_of(target));
            });
            // A handler still finds the old value.
            if (reads || may_reach_handler(c)) return nullptr;
        }
        return nullptr;
    }

    // Whether a copy that the readers up to `last` read gets the register of what it copies: a call between
    // them would take it away, and the original's next value keeps it.
    bool gets_register(int copy, int last) const {
        const cattr *c = at(copy);
        return last > copy && GET_TYPE_SRC1(c) == GET_TYPE_DEST(c) &&
               !words_of(dest_cattr(at(last))).overlap(words_of(src1_cattr(c))) &&
               std::none_of(bb->code + copy + 1, bb->code + last,
                            [](const cattr *other) { return !Get_REMOVED(other) && Is_call_cattr(other); });
    }

    // A local that an operation reads and writes goes on living.
    static void keep_overwritten(cattr *c) {
        const LocalWords written = words_of(dest_cattr(c));
        for_each_source(c, [&](dunit *source) {
            if (written.overlap(words_of(source))) mark_last_use(source, false);
        });
    }

    static bool receives_argument(const cattr *c) { return does(c, P_RECEIVES_ARGUMENT); }

    // The producer writes where the copy does. Who reads its result besides, up to `last`, reads that.
    void write_at_once(cattr *producer, int copy, int last) const {
        const dunit old = *dest_cattr(producer), stored = *dest_cattr(at(copy));
        *dest_cattr(producer) = stored;
        if (last > copy) rename(copy + 1, last, old, stored, 0, false);
        dunit *latest = nullptr;
        for_each_source(producer, [&](dunit *source) {
            if (is_local_dunit(source) && is_same_value(&old, source)) latest = source;
        });
        if (latest) mark_last_use(latest, true);
        keep_overwritten(producer);
        remove_record(at(copy));
    }

    // The readers up to `last` read the copy, so that it gets the register of what it copies.
    void take_over(int copy, int last) const {
        cattr *c = at(copy);
        const dunit value = *src1_cattr(c), copied = *dest_cattr(c);
        rename(copy + 1, last, value, copied, 0, false);
        mark_last_use(src1_cattr(c), true);
    }
};

// An operand that dies here and wants a certain register tells so where its value is made, unless a call lies
// between.
void pass_wishes_back(const bbattribute *bb, uint8_t *wishes) {
    constexpr int MOST = 8;
    int wanted[MOST], n = 0;  // those that have a wish
    for (int i = bb->n_code - 1; i >= 0; --i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        dunit *made = dest_cattr(c);
        const LocalWords written = words_of(made);
        if (written.n == 1 && wishes[written.first]) {
            made->reg_mask = wishes[written.first];
            made->u.tag |= TAG_MASK_VALID;
        }
        std::fill_n(wishes + written.first, written.n, 0);
        if (Is_call_cattr(c))
            while (n > 0) wishes[wanted[--n]] = 0;
        for_each_source(c, [&](const dunit *source) {
            if (n == MOST || !is_local_dunit(source) || !(tag_dunit(source) & TAG_MASK_VALID) ||
                !Get_lastuse_tag(tag_dunit(source)))
                return;
            wanted[n++] = data_dunit(source);
            wishes[data_dunit(source)] = source->reg_mask;
        });
    }
    while (n > 0) wishes[wanted[--n]] = 0;
}

}  // namespace

int remove_local_copies(methodinformation *minfo) {
    if (Is_no_livevar_minfo(minfo) || is_set(minfo, B_NQCOPYPROPA)) return 0;
    uint8_t *wishes = wmem_new<uint8_t>(minfo->wsid_local, minfo->nlocals);
    for (bbattribute *bb : reachable_blocks(minfo)) {
        const Block block = {minfo, bb};
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (!is_copy(c)) continue;
            block.delay_increment(i);
            const dunit *value = src1_cattr(c), *copied = dest_cattr(c);
            if (const int last = block.last_reader(i, copied, value); last >= 0) {
                block.forward(i, last);
                continue;
            }
            // Of two that share a word, the value loses it to the copy.
            if (!is_local_dunit(value) || words_of(value).overlap(words_of(copied))) continue;
            const int beside = block.last_reader(i, value, copied);
            if (beside < 0) continue;
            if (cattr *producer = block.producer(i))
                block.write_at_once(producer, i, beside);
            else if (block.gets_register(i, beside))
                block.take_over(i, beside);
        }
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (!is_offset(c)) continue;
            const int last = block.last_reader(i, dest_cattr(c), src1_cattr(c));
            if (last > i) block.add_to_addresses(i, last);
        }
        pass_wishes_back(bb, wishes);
    }
    return 0;
}
