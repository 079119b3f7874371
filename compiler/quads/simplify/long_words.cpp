// Longs of which one word is enough become ints.
//
// `narrow_compares` looks at the branches: two longs that are ints, or whose high words are 0, compare as
// ints. That leaves longs whose high word nobody reads, as a conversion to int does, so `narrow_longs` asks
// which words of each long somebody needs, and makes an int operation of each that computes a single one.
// The words of a long are locals of their own: the low one is the second.

#include <algorithm>
#include <bit>
#include <cstdlib>

#include "dump/dump.h"
#include "ir/effects.h"
#include "memory/bits.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/simplify/constants.h"
#include "quads/dataflow.h"
#include "quads/quads.h"

namespace {

// ================ Operands and records

enum Words { NONE = 0, HIGH = 1, LOW = 2, BOTH = 3 };  // bit i: word i of the pair

dunit word_of(const dunit &operand, Words word) {
    const bool is_low_word = Get_type_dunit(&operand) == QTYPE_INT;
    jit_assert(word == LOW || !is_low_word);
    dunit result{};
    set_unit(result.u, MC_LOCAL, QTYPE_INT, data_dunit(&operand) + (word == LOW && !is_low_word ? 1 : 0));
    return result;
}

void become_int_operation(cattr *c, Opcode opc, int subop, int n_sources) {
    become(c, opc, n_sources);
    c->index = subop;
}

// ================ Compares

constexpr int NEAR = 16;  // how far a value is followed back

// The operation of the block that gave `operand`, or the long of which it is the low word, its value before
// position `at`; or -1.
int definition(const bbattribute *bb, int at, const dunit *operand) {
    const LocalWords words = words_of(operand);
    for (int i = at - 1; i >= 0 && i >= at - NEAR; --i) {
        const LocalWords written = words_of(dest_cattr(bb->code[i]));
        if (Get_REMOVED(bb->code[i]) || !written.overlap(words)) continue;
        return written.end() == words.end() && written.n >= words.n ? i : -1;
    }
    return -1;
}

struct Range {
    bool is_int;       // the high word repeats the low one's sign
    bool has_no_high;  // the high word is 0
};

Range range_of(const bbattribute *bb, int at, const dunit *operand) {
    const cattr *reader = bb->code[at];
    if (const Constant k = constant_source(reader, operand); k.kind)
        return {k.integer == int32_t(k.integer), k.integer >> 32 == 0};
    const int from = is_local_dunit(operand) ? definition(bb, at, operand) : -1;
    if (from < 0) return {};
    const cattr *c = bb->code[from];
    const dunit *src2 = src2_cattr(c);
    const Constant k = Get_UD_FORM(c) == 2 ? constant_source(c, src2) : Constant{};
    switch (Get_OPC(c)) {
        case OPC_I2L:
            return {true, false};
        case OPC_LLOAD:
        case OPC_LSTORE:
        case OPC_LMOVE:
        case OPC_LCONST:
            return range_of(bb, from, src1_cattr(c));
        case OPC_LOP2:
            if (Get_SUBOP(c) == OP_AND && k.kind && k.integer >> 32 == 0)
                return {k.integer <= INT32_MAX, true};
            if (Get_SUBOP(c) == OP_REM && k.kind) return {k.integer == int32_t(k.integer), false};
            return {};
        case OPC_LOP15:
            if (!k.kind || (k.integer & 63) < 32) return {};
            if (Get_SUBOP(c) == OP_USHR) return {(k.integer & 63) > 32, true};
            return {Get_SUBOP(c) == OP_SHR, false};
        default:
            return {};
    }
}

void set_int_source(cattr *c, dunit *source, const Constant &k) {
    if (k.kind)
        set_int_literal(c, source, k.integer);
    else
        *source = word_of(*source, LOW);
}

// `x & 8` is 8 or 0: asks for 0, whose answer the processor has in its flags.
bool compares_bit(const bbattribute *bb, int at, int32_t value) {
    const cattr *c = bb->code[at];
    const int from = std::has_single_bit(uint32_t(value)) ? definition(bb, at, src1_cattr(c)) : -1;
    if (from < 0 || (Get_COMPARE(c) != JMP_EQ && Get_COMPARE(c) != JMP_NE)) return false;
    const cattr *mask = bb->code[from];
    if ((Get_OPC(mask) != OPC_IOP2 && Get_OPC(mask) != OPC_LOP2) || Get_SUBOP(mask) != OP_AND) return false;
    const Constant k = constant_source(mask, src2_cattr(mask));
    return k.kind && k.integer == value;
}

void simplify_int_compare(const bbattribute *bb, int at) {
    cattr *c = bb->code[at];
    const Constant k = constant_source(c, src2_cattr(c));
    const bool bit = k.kind && compares_bit(bb, at, k.integer);
    if (!k.kind || (k.integer != 0 && !bit)) return;
    if (bit) c->index = Get_COMPARE(c) == JMP_EQ ? JMP_NE : JMP_EQ;
    Set_OPC(c, OPC_ICMP1);
    Set_UD_FORM(c, 1);
    clear_unit(src2_cattr(c)->u);
}

// n % 8 == 0 asks for three bits of n. The remainder itself stays for others.
bool test_bits_of_remainder(methodinformation *minfo, bbattribute *bb, int at) {
    cattr *compare = bb->code[at];
    const bool for_equality = Get_COMPARE(compare) == JMP_EQ || Get_COMPARE(compare) == JMP_NE;
    const Constant zero = constant_source(compare, src2_cattr(compare));
    if (!for_equality || !zero.kind || zero.integer != 0) return false;
    const int from = definition(bb, at, src1_cattr(compare));
    if (from < 0) return false;
    const cattr *rem = bb->code[from];
    if (Get_OPC(rem) != OPC_LOP2 || Get_SUBOP(rem) != OP_REM || !is_local_dunit(src1_cattr(rem)))
        return false;
    const Constant divisor = constant_source(rem, src2_cattr(rem));
    if (!divisor.kind || divisor.integer < 2 || divisor.integer > INT32_MAX ||
        !std::has_single_bit(uint32_t(divisor.integer)))
        return false;
    cattr *bits = wmem_copy(minfo->wsid, *rem);
    become_int_operation(bits, OPC_IOP2, OP_AND, 2);
    set_unit(dest_cattr(bits)->u, MC_LOCAL, QTYPE_INT, minfo->nlocals++);
    *src1_cattr(bits) = word_of(*src1_cattr(rem), LOW);
    set_int_literal(bits, src2_cattr(bits), divisor.integer - 1);
    Set_OPC(compare, OPC_ICMP1);
    Set_UD_FORM(compare, 1);
    *src1_cattr(compare) = *dest_cattr(bits);
    clear_unit(src2_cattr(compare)->u);

    cattr **code = wmem_new<cattr *>(minfo->wsid, bb->n_code + 1);
    std::copy_n(bb->code, from, code);
    code[from] = bits;  // before the remainder, which may take its dividend's place
    std::copy(bb->code + from, bb->code + bb->n_code, code + from + 1);
    bb->code = code;
    ++bb->n_code;
    ++minfo->n_code;
    return true;
}

bool narrow_long_compare(methodinformation *minfo, bbattribute *bb, int at) {
    if (test_bits_of_remainder(minfo, bb, at)) return true;
    cattr *c = bb->code[at];
    const Range a = range_of(bb, at, src1_cattr(c)), b = range_of(bb, at, src2_cattr(c));
    const bool for_equality = Get_COMPARE(c) == JMP_EQ || Get_COMPARE(c) == JMP_NE;
    if (!(a.is_int && b.is_int) && !(for_equality && a.has_no_high && b.has_no_high)) return false;
    const Constant k1 = constant_source(c, src1_cattr(c)), k2 = constant_source(c, src2_cattr(c));
    Set_OPC(c, OPC_ICMP2);
    set_int_source(c, src1_cattr(c), k1);
    set_int_source(c, src2_cattr(c), k2);
    return true;
}

// ================ Words that are needed

// Operations without other effects, whose words can be computed one at a time.
bool is_splittable(const cattr *c) {
    if (!is_local_dunit(dest_cattr(c)) || GET_TYPE_DEST(c) != QTYPE_LONG || Get_UD_MULTIPLEOPRND(c))
        return false;
    for (const dunit *source : {src1_cattr(c), src2_cattr(c)})
        if (!is_literal(source) && !is_local_dunit(source) && Get_memclass_dunit(source) != MC_NOT_USE)
            return false;
    switch (Get_OPC(c)) {
        case OPC_LLOAD:
        case OPC_LSTORE:
        case OPC_LMOVE:
        case OPC_LCONST:
        case OPC_I2L:
            return Get_UD_SINGLEOPRND(c);
        case OPC_LOP2:
            return Get_SUBOP(c) != OP_DIV && Get_SUBOP(c) != OP_REM && Get_SUBOP(c) != OP_MAX &&
                   Get_SUBOP(c) != OP_MIN;
        case OPC_LOP1:
            return Get_SUBOP(c) == OP_NEG;
        case OPC_LOP15:
            return is_literal(src2_cattr(c));
        default:
            return false;
    }
}

int shift_count(const cattr *c) { return constant_source(c, src2_cattr(c)).integer & 63; }

// Which words of its long sources a splittable operation reads for `wanted` words of the result.
int words_read(const cattr *c, int wanted) {
    if (wanted == NONE) return NONE;
    switch (Get_OPC(c)) {
        case OPC_LOP1:
            return wanted == LOW ? LOW : BOTH;
        case OPC_LOP2: {
            const int subop = Get_SUBOP(c);
            const bool is_bitwise = subop == OP_AND || subop == OP_OR || subop == OP_XOR;
            return is_bitwise || wanted == LOW ? wanted : BOTH;
        }
        case OPC_LOP15: {
            const int count = shift_count(c);
            if (count == 0) return wanted;
            if (wanted == BOTH) return BOTH;  // it stays an operation on longs
            const bool to_left = Get_SUBOP(c) == OP_SHL;
            if (count < 32) return wanted == (to_left ? LOW : HIGH) ? wanted : BOTH;
            return to_left ? LOW : HIGH;
        }
        default:
            return wanted;
    }
}

// x & 0xFFFFFFFFL leaves the low word as it is.
bool is_whole_mask(const cattr *c, Words word) {
    const Constant mask = constant_source(c, src2_cattr(c));
    return Get_SUBOP(c) == OP_AND && mask.kind &&
           int32_t(word == LOW ? mask.integer : mask.integer >> 32) == -1;
}

// The operation computes `word` of its result from now on, if one operation on ints can.
void compute_word(methodinformation *minfo, cattr *c, Words word) {
    const cattr old = *c;
    const int subop = Get_SUBOP(&old);
    const auto set_source = [&](dunit *source, const dunit *from, Words of) {
        if (const Constant k = constant_source(&old, from); k.kind)
            set_int_literal(c, source, of == LOW ? k.integer : k.integer >> 32);
        else
            *source = word_of(*from, of);
    };
    const auto become = [&](Opcode opc, int op, int n_sources) {
        become_int_operation(c, opc, op, n_sources);
        *dest_cattr(c) = word_of(*dest_cattr(&old), word);
    };
    const auto copy = [&] {
        become(OPC_IMOVE, 0, 1);
        set_source(src1_cattr(c), src1_cattr(&old), word);
    };
    const auto become_zero = [&] {
        become(OPC_ICONST, 0, 1);
        become_constant(minfo, c, {Constant::INTEGER, 0, 0});
    };
    const auto shift = [&](int op, Words from, int count) {
        if (count == 0) {
            become(OPC_IMOVE, 0, 1);
        } else {
            become(OPC_IOP2, op, 2);
            set_int_literal(c, src2_cattr(c), count);
        }
        *src1_cattr(c) = word_of(*src1_cattr(&old), from);
    };
    const Constant k = constant_source(&old, src1_cattr(&old));
    switch (Get_OPC(&old)) {
        case OPC_LOP2:
            if (is_whole_mask(&old, word)) return copy();
            become(OPC_IOP2, subop, 2);
            set_source(src1_cattr(c), src1_cattr(&old), word);
            set_source(src2_cattr(c), src2_cattr(&old), word);
            return;
        case OPC_LOP1:
            become(OPC_IOP1, OP_NEG, 1);
            return set_source(src1_cattr(c), src1_cattr(&old), LOW);
        case OPC_I2L:
            if (word == LOW) {
                become(OPC_IMOVE, 0, 1);
            } else {
                become(OPC_IOP2, OP_SHR, 2);
                set_int_literal(c, src2_cattr(c), 31);
            }
            *src1_cattr(c) = *src1_cattr(&old);
            return;
        case OPC_LOP15: {
            const int count = shift_count(&old);
            if (count < 32) return shift(subop, word, count);
            if (subop == OP_SHL) return word == HIGH ? shift(OP_SHL, LOW, count - 32) : become_zero();
            if (word == LOW) return shift(subop, HIGH, count - 32);
            return subop == OP_SHR ? shift(OP_SHR, HIGH, 31) : become_zero();
        }
        default:
            if (k.kind) {
                become(OPC_ICONST, 0, 1);
                become_constant(minfo, c,
                                {Constant::INTEGER, int32_t(word == LOW ? k.integer : k.integer >> 32), 0});
            } else {
                copy();
            }
    }
}

// Which of them take an int operation for a single word: none where a word needs bits of the other.
bool is_one_int_operation(const cattr *c, int wanted) {
    if (wanted != LOW && wanted != HIGH) return false;
    return Get_OPC(c) == OPC_I2L || words_read(c, wanted) != BOTH;
}

// Operations on longs that may have an int as their destination: it gets the low word.
bool gives_low_word(const cattr *c) {
    if (!is_local_dunit(dest_cattr(c)) || GET_TYPE_DEST(c) != QTYPE_LONG) return false;
    switch (Get_OPC(c)) {
        case OPC_LOP2:
        case OPC_LOP15:
        case OPC_LALOAD:
        case OPC_LGETFIELD:
        case OPC_LGETSTATIC:
            return true;
        default:
            return false;
    }
}

struct Need {
    methodinformation *minfo;
    int n_words;        // of a set: a bit for each local
    uint32_t *entries;  // by block: what is needed from its start on
    uint32_t *handlers;

    uint32_t *at_entry(int bb) const { return entries + std::abs(bb) * n_words; }
    void add(uint32_t *to, const uint32_t *from) const {
        for (int i = 0; i < n_words; ++i) to[i] |= from[i];
    }
};

int needed_words(const uint32_t *needed, const dunit *pair) {
    const int first = data_dunit(pair);
    return (get_bit(needed, first) ? HIGH : NONE) | (get_bit(needed, first + 1) ? LOW : NONE);
}

void need_words(uint32_t *needed, const dunit *pair, int words) {
    if (words & HIGH) set_bit(needed, data_dunit(pair));
    if (words & LOW) set_bit(needed, data_dunit(pair) + 1);
}

// From what is needed after the operation to what is needed before it.
void step_back(cattr *c, uint32_t *needed) {
    const bool splits = is_splittable(c);
    const int read = Get_OPC(c) == OPC_L2I ? int{LOW}
                     : splits              ? words_read(c, needed_words(needed, dest_cattr(c)))
                                           : int{BOTH};
    const LocalWords written = words_of(dest_cattr(c));
    for (int i = written.first; i < written.end(); ++i) clear_bit(needed, i);
    for_each_source(c, [&](const dunit *source) {
        if (is_local_dunit(source) && Get_type_dunit(source) == QTYPE_LONG)
            return need_words(needed, source, read);
        const LocalWords words = words_of(source);
        for (int i = words.first; i < words.end(); ++i) set_bit(needed, i);
    });
}

// The operation with the words of its result that are needed after it.
void narrow(methodinformation *minfo, cattr *c, const uint32_t *needed) {
    if (Get_OPC(c) == OPC_L2I && is_local_dunit(src1_cattr(c))) {
        const dunit to = *dest_cattr(c), from = word_of(*src1_cattr(c), LOW);
        become_int_operation(c, OPC_IMOVE, 0, 1);
        *dest_cattr(c) = to;
        *src1_cattr(c) = from;
    } else if (is_splittable(c)) {
        const int wanted = needed_words(needed, dest_cattr(c));
        if (wanted == NONE) return remove_record(c);
        if (is_one_int_operation(c, wanted)) return compute_word(minfo, c, Words(wanted));
    }
    if (gives_low_word(c) && needed_words(needed, dest_cattr(c)) == LOW)
        *dest_cattr(c) = word_of(*dest_cattr(c), LOW);
}

// Leaves in `needed` what is needed at the block's start.
void walk(const Need &need, const bbattribute *bb, uint32_t *needed, bool changes) {
    std::fill_n(needed, need.n_words, 0);
    for (int i = 0; i < bb->n_fwd_entry; ++i) need.add(needed, need.at_entry(bb->fwd_entry[i]));
    for (int i = bb->n_code - 1; i >= 0; --i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        const bool raises = Is_intry_bbattr(bb) && may_raise(c);
        if (changes) narrow(need.minfo, c, needed);
        if (Get_REMOVED(c)) continue;
        step_back(c, needed);
        if (raises) need.add(needed, need.handlers);
    }
}

// False: nothing has changed.
bool walk_all(const Need &need, uint32_t *needed) {
    methodinformation *minfo = need.minfo;
    bool changed = false;
    for (int i = minfo->n_dfs_list - 1; i >= 0; --i) {
        const bbattribute *bb = minfo->bb_table[minfo->dfs_list[i]];
        if (bb->n_code == 0 && bb->n_fwd_entry == 0) continue;
        walk(need, bb, needed, false);
        uint32_t *entry = need.at_entry(bb->bb_id);
        if (std::equal(needed, needed + need.n_words, entry)) continue;
        std::copy_n(needed, need.n_words, entry);
        changed = true;
    }
    const bbattribute *start = minfo->bb_table[0];
    for (int i = 1; i < start->n_fwd_entry; ++i) need.add(need.handlers, need.at_entry(start->fwd_entry[i]));
    return changed;
}

bool has_conversion(const methodinformation *minfo) {
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (const cattr *c : operations(bb))
            if (Get_OPC(c) == OPC_L2I) return true;
    return false;
}

}  // namespace

int narrow_compares(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, B_NQDEADSTORE)) return 0;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        const int last = bb->n_code - 1;
        if (last < 0) continue;
        if (Get_OPC(bb->code[last]) == OPC_LCMP2_JMP && narrow_long_compare(minfo, bb, last))
            dfq->flags |= DFQ_DEAD_STORES | DFQ_LONG_WORDS;
        const int now = bb->n_code - 1;
        if (Get_OPC(bb->code[now]) == OPC_ICMP2) simplify_int_compare(bb, now);
    }
    return 0;
}

int narrow_longs(methodinformation *minfo, dfq_attr *dfq) {
    if (minfo->n_jsr_entry > 0 || is_set(minfo, B_NQDEADSTORE)) return 0;
    if (!(dfq->flags & DFQ_LONG_WORDS) && !has_conversion(minfo)) return 0;
    Need need{minfo, bit_words(minfo->nlocals + 1), nullptr, nullptr};
    need.entries = wmem_new<uint32_t>(minfo->wsid_local, minfo->n_bb * need.n_words);
    need.handlers = wmem_new<uint32_t>(minfo->wsid_local, need.n_words);
    uint32_t *needed = wmem_new<uint32_t>(minfo->wsid_local, need.n_words);
    while (walk_all(need, needed)) {
    }
    for (const bbattribute *bb : reachable_blocks(minfo)) walk(need, bb, needed, true);
    return 0;
}
