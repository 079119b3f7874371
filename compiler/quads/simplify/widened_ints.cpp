// Products and sums of longs that are ints.
//
// `x & 0xFFFFFFFFL` and `x >>> 32` leave longs whose high word is 0, `(long) i` those whose high word repeats
// the sign of the low one. Where such a long gets on all ways, an operation takes the low word as an int,
// without or with sign: that makes one multiplication of three. `narrow_longs` runs afterwards and finds who
// still needs the high word.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "ir/block.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "quads/quads.h"
#include "quads/simplify/constants.h"

namespace {

// Which int a long is; an int that is not negative is both.
struct Widened {
    bool is_unsigned, is_signed;

    bool is_natural() const { return is_unsigned && is_signed; }
};

// A set has a bit for each local. Of a long, that of the high word says is_unsigned, that of the low one
// is_signed.
Widened widened(const cattr *c, const dunit *source, const uint32_t *known) {
    if (is_local_dunit(source)) {
        if (Get_type_dunit(source) != QTYPE_LONG) return {};
        return {get_bit(known, data_dunit(source)), get_bit(known, data_dunit(source) + 1)};
    }
    const Constant k = constant_source(c, source);
    return {k.kind && k.integer >> 32 == 0, k.kind && k.integer == int32_t(k.integer)};
}

Widened shifted(int subop, const Widened &x, const Constant &count) {
    const int distance = count.kind ? count.integer & 63 : 0;
    if (subop == OP_SHR) return {x.is_unsigned, x.is_signed || distance >= 32};
    if (subop == OP_USHR) return {x.is_unsigned || distance >= 32, x.is_natural() || distance > 32};
    return {};
}

Widened result_of(const cattr *c, const uint32_t *known) {
    if (Get_UD_MULTIPLEOPRND(c)) return {};
    const Widened x = widened(c, src1_cattr(c), known);
    switch (Get_OPC(c)) {
        case OPC_I2L:
            return {false, true};
        case OPC_LLOAD:
        case OPC_LSTORE:
        case OPC_LMOVE:
        case OPC_LCONST:
            return x;
        case OPC_LOP15:
            return shifted(Get_SUBOP(c), x, constant_source(c, src2_cattr(c)));
        case OPC_LOP2: {
            const Widened y = widened(c, src2_cattr(c), known),
                          both = {x.is_unsigned && y.is_unsigned, x.is_signed && y.is_signed};
            if (Get_SUBOP(c) == OP_OR || Get_SUBOP(c) == OP_XOR) return both;
            if (Get_SUBOP(c) != OP_AND) return {};
            if (x.is_natural() || y.is_natural()) return {true, true};
            return {x.is_unsigned || y.is_unsigned, both.is_signed};
        }
        default:
            return {};
    }
}

void note_result(const cattr *c, uint32_t *known) {
    const LocalWords written = words_of(dest_cattr(c));
    const Widened result = GET_TYPE_DEST(c) == QTYPE_LONG && written.n ? result_of(c, known) : Widened{};
    for (int i = written.first; i < written.end(); ++i) clear_bit(known, i);
    if (result.is_unsigned) set_bit(known, written.first);
    if (result.is_signed) set_bit(known, written.first + 1);
}

// False: it is a literal, which is as good.
bool take_low_word(dunit *source, uint16_t mark) {
    if (!is_local_dunit(source)) return false;
    set_unit(source->u, MC_LOCAL, QTYPE_INT, data_dunit(source) + 1);
    source->u.tag |= mark;
    return true;
}

// True: a source has changed.
bool take_ints(cattr *c, const uint32_t *known) {
    const int subop = Get_SUBOP(c);
    if (Get_OPC(c) != OPC_LOP2 || (subop != OP_ADD && subop != OP_SUB && subop != OP_MUL)) return false;
    dunit *a = src1_cattr(c), *b = src2_cattr(c);
    Widened x = widened(c, a, known), y = widened(c, b, known);
    if (subop == OP_MUL && x.is_signed && y.is_signed) return take_low_word(a, 0) | take_low_word(b, 0);
    if (x.is_unsigned && !y.is_unsigned && subop != OP_SUB) {
        if (!is_local_dunit(b)) return false;
        // The long comes first: its words become those of the result.
        std::swap(*a, *b);
        std::swap(x, y);
    }
    return (x.is_unsigned && take_low_word(a, TAG_UNSIGNED)) |
           (y.is_unsigned && take_low_word(b, TAG_UNSIGNED));
}

struct Flow {
    methodinformation *minfo;
    int n_words;        // of a set
    uint32_t *entries;  // by block: what is known at its start, on the ways that have been seen
    uint32_t *now;

    uint32_t *at_entry(int bb) const { return entries + std::abs(bb) * n_words; }

    // True: less is known at some block's start than was thought.
    bool hand_on(const bbattribute *bb) const {
        bool changed = false;
        for (int i = 0; i < bb->n_fwd_entry; ++i) {
            uint32_t *entry = at_entry(bb->fwd_entry[i]);
            for (int word = 0; word < n_words; ++word) {
                changed |= (entry[word] & ~now[word]) != 0;
                entry[word] &= now[word];
            }
        }
        return changed;
    }

    bool walk_all() const {
        bool changed = false;
        for (int i = 0; i < minfo->n_dfs_list; ++i) {
            const bbattribute *bb = minfo->bb_table[minfo->dfs_list[i]];
            std::copy_n(at_entry(bb->bb_id), n_words, now);
            for (const cattr *c : operations(bb)) note_result(c, now);
            changed |= hand_on(bb);
        }
        return changed;
    }
};

// A product of longs, or a long without high word.
bool may_gain(const methodinformation *minfo) {
    const uint32_t *const nothing_known =
        wmem_new<uint32_t>(minfo->wsid_local, bit_words(minfo->nlocals + 1));
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (const cattr *c : operations(bb))
            if ((Get_OPC(c) == OPC_LOP2 || Get_OPC(c) == OPC_LOP15) &&
                (Get_SUBOP(c) == OP_MUL || result_of(c, nothing_known).is_unsigned))
                return true;
    return false;
}

}  // namespace

int take_widened_ints(methodinformation *minfo, dfq_attr *dfq) {
    if (minfo->n_jsr_entry > 0 || is_set(minfo, B_NQDEADSTORE) || !may_gain(minfo)) return 0;
    const int n_words = bit_words(minfo->nlocals + 1);
    const Flow flow{minfo, n_words, wmem_new<uint32_t>(minfo->wsid_local, minfo->n_bb * n_words),
                    wmem_new<uint32_t>(minfo->wsid_local, n_words)};
    // All longs are taken for ints until a way shows otherwise; nothing is known where block 0 leads.
    std::fill_n(flow.entries + n_words, (minfo->n_bb - 1) * n_words, ~0u);
    while (flow.walk_all()) {
    }
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        uint32_t *now = flow.at_entry(bb->bb_id);
        for (cattr *c : operations(bb)) {
            if (take_ints(c, now)) dfq->flags |= DFQ_LONG_WORDS;
            note_result(c, now);
        }
    }
    return 0;
}
