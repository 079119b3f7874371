// How operations change what is known, and what they gain by it.
//
// Here, and only here, the operand stack is followed. A store to a local makes void all that names it: words
// on the stack, and elements known to exist.

#include <iterator>
#include <span>

#include "ir/text.h"
#include "memory/pool.h"
#include "values/facts.h"
#include "trace/assert.h"

// Walks a block operation by operation and keeps what is known of locals and stack words: ranges
// of ints, references that are not null, their classes, and ints that are the length of a local.
// For a reference, the range is that of its length. A caller makes a value_walk with new_walk,
// enters a block with begin_block and hands the operations to run, which reads the operands, marks
// or rewrites the operation as far as profits allow, and then moves the stack. A word may name a
// local plus an offset, so stores go through forget_local or add_to_local to keep such names true.
known_facts new_facts(const methodinformation *minfo) {
    known_facts facts{};
    facts.locals = wmem_new<known_value>(minfo->wsid_local, minfo->nlocals);
    std::fill_n(facts.locals, minfo->nlocals, known_value{});
    return facts;
}

// The words of the operand stack are not copied. `to` needs an array of nlocals locals of its own,
// as the values are copied and not the pointer.
void copy_facts(const methodinformation *minfo, known_facts &to, const known_facts &from) {
    std::copy_n(from.locals, minfo->nlocals, to.locals);
    to.has_lengths = from.has_lengths;
    std::copy_n(from.checked, from.n_checked, to.checked);
    to.n_checked = from.n_checked;
}

static const value_class *common_class(const value_class *a, const value_class *b) {
    const auto is_null = [](const value_class *c) { return c->array.length == 0; };
    // A null pointer means that nothing is known, and then nothing is known of the two together. A
    // value_class with array.length 0 stands for null itself, which goes with whatever the other
    // side is.
    if (a == b || !a || !b) return a == b ? a : nullptr;
    if (is_null(b) || *a == *b) return a;  // the one that is known already, so that loops come to an end
    if (is_null(a)) return b;
    if (a->at_most != b->at_most || a->array != b->array) return nullptr;
    // Here the two differ in is_exact alone, and the weaker one holds for both.
    return a->is_exact ? b : a;
}

known_value common_value(const known_value &a, const known_value &b) {
    // Keeps what is true of both: ranges {0, 3} and {5, 9} become {0, 9}, and lengths of different
    // locals become -1.
    return {hull(a.range, b.range), a.not_null && b.not_null,
            a.length_of == b.length_of ? a.length_of : int16_t{-1}, common_class(a.type, b.type)};
}

int words_popped(const cattr *c) {
    if (Is_invoke_cattr(c)) return Get_INVOKE_ARGS(c);
    if (Get_OPC(c) == OPC_POPN) return c->index;
    if (Get_OPC(c) == OPC_MULTIANEWARRAY) return c->index2;
    return opcode_table[Get_OPC(c)].n_popped;
}

value_walk new_walk(const methodinformation *minfo) {
    return {minfo, 0, nullptr, new_facts(minfo), wmem_new<stack_word>(minfo->wsid_local, minfo->maxstack + 1),
            0};
}

// With for_good the walk swaps its locals for those of `facts` instead of copying them;
// `facts.locals` then holds the walk's old ones and must not be read as facts. The stack words are
// copied in both cases.
void value_walk::begin_block(const bbattribute *block, known_facts &facts, bool for_good) {
    bb = block;
    std::copy_n(facts.words, depth = facts.n_words, stack);
    if (!for_good) return copy_facts(minfo, now, facts);
    std::swap(now.locals, facts.locals);
    now.has_lengths = facts.has_lengths;
    std::copy_n(facts.checked, now.n_checked = facts.n_checked, now.checked);
}

namespace {

bool fits_a_byte(int offset) { return offset >= INT8_MIN && offset <= INT8_MAX; }

// ================ Elements that exist

void add_elements(known_facts &facts, int array, int index, int low, int high, bool may_be_negative) {
    if (!fits_a_byte(low) || !fits_a_byte(high)) return;
    // Says that the elements index + low to index + high of the array exist. With may_be_negative
    // only the upper side is known: they lie below the length.
    const checked_elements added{static_cast<uint16_t>(array), static_cast<uint16_t>(index),
                                 static_cast<int8_t>(low), static_cast<int8_t>(high), may_be_negative};
    for (int i = 0; i < facts.n_checked; ++i) {
        checked_elements &e = facts.checked[i];
        if (!e.is_same_pair(added)) continue;
        if (may_be_negative || e.may_be_negative) {
            // Entries known on the upper side alone are not widened but replaced. The old one
            // stays when the new one is such an entry and begins within its span: with 0 to 2
            // known, an added 1 changes nothing and an added 4 takes its place.
            if (!may_be_negative || low < e.low || e.high < low) e = added;
            return;
        }
        // All between two that exist do, too: an index that wraps between them is not below a length.
        e.low = std::min(e.low, added.low);
        e.high = std::max(e.high, added.high);
        return;
    }
    if (facts.n_checked == std::ssize(facts.checked))  // the oldest goes
        std::copy(facts.checked + 1, facts.checked + facts.n_checked--, facts.checked);
    facts.checked[facts.n_checked++] = added;
}

}  // namespace

// The local whose array or string is as long, or -1.
static int measured_by(const known_facts &facts, const stack_word &length) {
    return length.is_local() ? facts.locals[length.local].length_of : length.value.length_of;
}

// For a caller that has found index < length. After `i < n`, with n the length of a and i in {0,
// 9}, a[i] is recorded as existing; if i may be negative, only as below the length.
void note_below_length(known_facts &facts, const stack_word &index, int_range range,
                       const stack_word &length) {
    const int array = measured_by(facts, length);
    if (index.local >= 0 && array >= 0)
        add_elements(facts, array, index.local, index.offset, index.offset, !range.is_natural());
}

namespace {

// `may_be_negative` says that the upper side is enough for the caller, which knows that the index
// is not negative or asks for no more.
bool are_known(const known_facts &facts, int array, int index, int offset, bool may_be_negative) {
    for (int i = 0; i < facts.n_checked; ++i) {
        const checked_elements &e = facts.checked[i];
        if (e.array == array && e.index == index)
            return e.low <= offset && offset <= e.high && (may_be_negative || !e.may_be_negative);
    }
    return false;
}

}  // namespace

bool is_below_length(const known_facts &facts, const stack_word &index, const stack_word &length) {
    const int array = measured_by(facts, length);
    return index.local >= 0 && array >= 0 && are_known(facts, array, index.local, index.offset, true);
}

namespace {

// remove_if keeps the order, so the entry at the front is still the oldest, the one that
// add_elements gives up when the table is full.
template <typename Dropped>
void drop_elements(known_facts &facts, Dropped dropped) {
    facts.n_checked = std::remove_if(facts.checked, facts.checked + facts.n_checked, dropped) - facts.checked;
}

// If element 4 exists, the length is at least 5. A negative index tells nothing, and INT32_MAX + 1
// would overflow.
void raise_length(known_value &array, int last_index) {
    if (last_index >= 0 && last_index < INT32_MAX)
        array.range.low = std::max(array.range.low, last_index + 1);
}

// What was checked with an index tells of the array's length, which stays when the index changes.
void keep_lengths(known_facts &facts, int index) {
    for (int i = 0; i < facts.n_checked; ++i) {
        const checked_elements &e = facts.checked[i];
        if (e.index != index) continue;
        // An index in {2, 9} with an entry up to 3 proves element 2 + 3 = 5, hence a length of at
        // least 6.
        raise_length(facts.locals[e.array], add(facts.locals[index].range, {e.high, e.high}).low);
    }
}

// ================ Locals that change

void forget_local(value_walk &walk, int local) {
    // First, because it needs the range and the entries that the lines below erase.
    keep_lengths(walk.now, local);
    // Words on the stack still hold the old value, so they keep what is known of it and lose only
    // the tie to the local.
    for (int i = 0; i < walk.depth; ++i) {
        if (walk.stack[i].local == local) walk.stack[i].local = -1;
        if (walk.stack[i].value.length_of == local) walk.stack[i].value.length_of = -1;
    }
    // has_lengths must be true whenever some local has a length_of, or a stale one would survive
    // here; store sets it.
    for (int i = 0; walk.now.has_lengths && i < walk.minfo->nlocals; ++i)
        if (walk.now.locals[i].length_of == local) walk.now.locals[i].length_of = -1;
    drop_elements(walk.now, [&](const checked_elements &e) { return e.array == local || e.index == local; });
    walk.now.locals[local] = {};
}

// The local grows by `step`: what names it stays true with other offsets.
void add_to_local(value_walk &walk, int local, int step) {
    known_facts &now = walk.now;
    const int_range range = add(now.locals[local].range, {step, step});
    if (!fits_a_byte(step)) {
        forget_local(walk, local);
        now.locals[local].range = range;
        return;
    }
    // Before the range changes, as the entries still count from the old value.
    keep_lengths(now, local);
    now.locals[local].range = range;
    now.locals[local].length_of = -1;
    for (int i = 0; i < walk.depth; ++i) {
        stack_word &word = walk.stack[i];
        if (word.local != local) continue;
        // After i += 1 a word that held i is i - 1: its offset goes from 0 to -1.
        word.offset -= step;
        if (!fits_a_byte(word.offset)) word.local = -1;
    }
    // Dropped before the shift below, since low and high are kept as int8_t and would not hold the
    // result.
    drop_elements(now, [&](const checked_elements &e) {
        return e.index == local && (!fits_a_byte(e.low - step) || !fits_a_byte(e.high - step));
    });
    for (checked_elements &e : std::span(now.checked, now.n_checked)) {
        if (e.index != local) continue;
        e.low -= step;
        e.high -= step;
    }
}

// The local becomes another one plus an offset, and takes over what is known with that one.
void copy_elements(known_facts &facts, int local, const stack_word &word) {
    // Works from a copy, since add_elements may move or drop entries of the table that is being
    // read.
    const int n = facts.n_checked;
    checked_elements old[std::size(facts.checked)];
    std::copy_n(facts.checked, n, old);
    for (int i = 0; i < n; ++i) {
        const checked_elements &e = old[i];
        // For j = i + 2, a checked a[i + 3] is a[j + 1]: 3 - 2 = 1.
        if (e.index == word.local)
            add_elements(facts, e.array, local, e.low - word.offset, e.high - word.offset, e.may_be_negative);
        if (e.array == word.local && word.offset == 0)
            add_elements(facts, local, e.index, e.low, e.high, e.may_be_negative);
    }
}

void store(value_walk &walk, int local, stack_word word) {
    // i = i + 1 done through the stack has the same effect as IINC; with offset 0 nothing changes.
    if (word.local == local) {
        if (word.offset) add_to_local(walk, local, word.offset);
        return;
    }
    // Read before forget_local erases facts that it may rest on. copy_elements must come after
    // forget_local, which would drop the new entries at once.
    known_value value = walk.value_of(word);
    // Such a value measures what the local held before, which the store replaces.
    if (value.length_of == local) value.length_of = -1;
    forget_local(walk, local);
    if (word.local >= 0) copy_elements(walk.now, local, word);
    walk.now.locals[local] = value;
    walk.now.has_lengths |= value.length_of >= 0;
}

// ================ The operand stack

void pop(value_walk &walk, int words) { walk.depth = std::max(0, walk.depth - words); }

void push(value_walk &walk, const stack_word &word = {}) {
    jit_assert(walk.depth < walk.minfo->maxstack);
    walk.stack[walk.depth++] = word;
}

// Words that are not known must be there to be moved.
void need_words(value_walk &walk, int words) {
    if (walk.depth >= words) return;
    const int missing = words - walk.depth;
    // The known words are the top ones, so they move up and unknown ones fill in below: if three
    // are needed and one is known, it goes from slot 0 to slot 2.
    std::copy_backward(walk.stack, walk.stack + walk.depth, walk.stack + words);
    std::fill_n(walk.stack, missing, stack_word{});
    walk.depth = words;
}

// Shifts the top copied + under words up by `copied`, then fills the gap with the copied ones:
// DUPX1 (1, 1) turns x y into y x y, and DUP2X1 (2, 1) turns x y z into y z x y z.
void duplicate(value_walk &walk, int copied, int under) {
    need_words(walk, copied + under);
    jit_assert(walk.depth + copied <= walk.minfo->maxstack);
    stack_word *end = walk.stack + walk.depth, *bottom = end - copied - under;
    std::copy_backward(bottom, end, end + copied);
    std::copy(end, end + copied, bottom);
    walk.depth += copied;
}

void swap(value_walk &walk) {
    need_words(walk, 2);
    std::swap(walk.stack[walk.depth - 1], walk.stack[walk.depth - 2]);
}

// ================ Accesses

// What is reached through a reference exists: from here on it is not null.
void dereference(value_walk &walk, cattr *c, int words_above) {
    const stack_word reference = walk.top(words_above);
    // Decided before the local is marked below, or the operation would take its own test as proof.
    // The profits control only the mark on the operation; the fact is kept either way.
    if (walk.value_of(reference).not_null && walk.profits & PROFIT_NO_NULLCHECK) {
        c->attr |= CATTR_NO_NULLCHECK;
        if (walk.minfo->il_file) print_tested(walk, c, reference);
    }
    if (reference.is_local()) walk.now.locals[reference.local].not_null = true;
}

void access_element(value_walk &walk, cattr *c, int words_above) {
    dereference(walk, c, words_above + 1);
    known_facts &now = walk.now;
    const stack_word index = walk.top(words_above), array = walk.top(words_above + 1);
    const int_range range = walk.value_of(index).range;
    const bool by_locals = array.is_local() && index.local >= 0;
    // Two proofs: by numbers, as with an index in {0, 3} and a length of at least 4, or by an
    // entry for the same two locals. If the index is known not to be negative, an entry for the
    // upper side alone will do.
    const bool exists =
        (range.is_natural() && range.high < walk.value_of(array).range.low) ||
        (by_locals && are_known(now, array.local, index.local, index.offset, range.is_natural()));
    if (walk.profits & PROFIT_NO_BOUNDSCHECK) {
        if (exists) c->attr |= CATTR_NO_BOUNDSCHECK;
        if (walk.minfo->il_file) print_element(walk, c, words_above, exists);
    }
    if (exists) return;
    // What follows runs only if the check succeeds, since a failing one throws. An index of at
    // least 2 proves a length of 3; one of unknown sign still proves 1.
    if (array.is_local()) raise_length(now.locals[array.local], std::max(range.low, 0));
    if (by_locals) add_elements(now, array.local, index.local, index.offset, index.offset, false);
    // The index is below a length, hence at most INT32_MAX - 1. With a negative `high` the access
    // cannot succeed, and the new range would be empty.
    if (index.is_local() && range.high >= 0)
        now.locals[index.local].range = {std::max(range.low, 0), std::min(range.high, INT32_MAX - 1)};
}

// ================ Operations

stack_word constant(int32_t value) { return {{{value, value}}}; }
stack_word of_range(int_range range) { return {{range}}; }
stack_word fresh(const value_class *type, int_range length = {}) { return {{length, true, -1, type}}; }

// 7 - (i & 7): the constant has all bits that the number may have, so that none is borrowed. Of a local the
// difference may be an index in step with a loop, which other passes understand.
bool turns_bits(int subop, int_range from, const stack_word &number, int_range range) {
    // A constant 7 passes because 7 & 8 is 0, and 7 - 5 = 7 ^ 5 = 2; 6 does not, as 6 & 7 is 6.
    return subop == OP_SUB && number.local < 0 && from.is_constant() && (from.low & (from.low + 1)) == 0 &&
           range.is_natural() && range.high <= from.low;
}

stack_word result_of_iop2(value_walk &walk, cattr *c) {
    const stack_word left = walk.top(1), right = walk.top();
    const int_range a = walk.value_of(left).range, b = walk.value_of(right).range;
    if (walk.profits & PROFIT_RANGES && turns_bits(Get_SUBOP(c), a, right, b)) c->index = OP_XOR;
    // Read again after the line above, which may have made the subtraction an exclusive or.
    const auto subop = static_cast<SubOp>(Get_SUBOP(c));
    if (walk.profits & PROFIT_RANGES)
        c->attr |= a.is_natural() * CATTR_NOT_NEGATIVE | b.is_natural() * CATTR_SECOND_NOT_NEGATIVE;
    stack_word result = of_range(range_of_result(subop, a, b));
    // The result is still the local plus an offset, which lets store see i = i + 1 as a step.
    // Callers form the offset in 64 bits, so that a large constant fails the test instead of
    // wrapping.
    const auto keep_name = [&](const stack_word &word, int64_t offset) {
        if (word.local < 0 || offset < INT8_MIN || offset > INT8_MAX) return;
        result.local = word.local;
        result.offset = offset;
    };
    if (subop == OP_ADD && b.is_constant())
        keep_name(left, int64_t{left.offset} + b.low);
    else if (subop == OP_ADD && a.is_constant())
        keep_name(right, int64_t{right.offset} + a.low);
    else if (subop == OP_SUB && b.is_constant())
        keep_name(left, int64_t{left.offset} - b.low);
    return result;
}

stack_word result_of_iop1(value_walk &walk, cattr *c) {
    const stack_word word = walk.top();
    const auto subop = static_cast<SubOp>(Get_SUBOP(c));
    const int_range range = walk.value_of(word).range, result = range_of_result(subop, range);
    const bool converts =
        subop == OP_I2B || subop == OP_I2S || subop == OP_I2C || subop == OP_I2UB || subop == OP_I2Z;
    // Converting {0, 100} to a byte changes nothing, so the word keeps its name and its facts;
    // otherwise only the new range is known.
    if (!converts || result != range) return of_range(result);
    if (walk.profits & PROFIT_RANGES) {  // the value fits already
        if (walk.minfo->il_file) print_fitting(walk, c, range);
        remove_record(c);
    }
    return word;
}

bool is_one_word(const char *kinds) { return kinds[0] && !kinds[1] && *kinds != 'J' && *kinds != 'D'; }

// What is not made here interests those alone who copy arrays or store references into them.
const value_class *class_made(const value_walk &walk, const cattr *c) {
    const bool makes_object = Get_OPC(c) == OPC_NEW && !Is_UnResolve(c);
    if (!makes_object && !(walk.minfo->contents & (CONTENTS_ARRAYCOPY | CONTENTS_REFERENCE_STORE)))
        return nullptr;
    const ClassClass *cb = class_pushed(walk, c);
    // Exact where NEW or ANEWARRAY makes the object; one that is loaded, returned or cast may be
    // of a subclass.
    const value_class made{array_made(walk.bb, c), cb, cb && (makes_object || Get_OPC(c) == OPC_ANEWARRAY)};
    if (!made.at_most && !made.array.text && made.array.length) return nullptr;
    auto *kept = wmem_new<value_class>(walk.minfo->wsid_local);
    return *kept = made, kept;
}

// Whoever copies arrays finds their type at the load.
stack_word loaded_reference(const value_walk &walk, cattr *c) {
    const known_value &value = walk.now.locals[Get_XLOAD_INDEX(c)];
    if (walk.profits & PROFIT_CLASSES && value.type && value.type->array.text) {
        c->resolved = const_cast<char *>(value.type->array.text);
        c->op1 = value.type->array.length;
    }
    return {value, Get_XLOAD_INDEX(c)};
}

// Of an array or a string.
stack_word length_of(const value_walk &walk) {
    const int_range length = walk.value_of(walk.top()).range;
    stack_word result = of_range({std::max(length.low, 0), length.high});
    // The result remembers its local, so that a later comparison with it tells about that array's
    // elements. length_of is an int16_t, hence the limit.
    if (walk.top().is_local() && walk.top().local < INT16_MAX) result.value.length_of = walk.top().local;
    return result;
}

bool asks_for_length(const value_walk &walk, const cattr *c) {
    if (Get_OPC(c) == OPC_IGETFIELD) return reads_text(c, TEXT_COUNT) && !constructs_text(walk.minfo->mb);
    const auto *mb = static_cast<const methodblock *>(c->resolved);
    return mb && std::strcmp(mb->fb.name, "length") == 0 && is_class_string(mb->fb.clazz);
}

stack_word loaded_int(const value_walk &walk, cattr *c) {
    const int local = Get_XLOAD_INDEX(c);
    const known_value &value = walk.now.locals[local];
    if (walk.profits & PROFIT_RANGES && value.range.is_constant()) {
        if (walk.minfo->il_file) print_constant(walk, c, value.range.low);
        load_constant(c, value.range.low);
    }
    // Still named after the local, even if the operation now loads a constant, so that entries for
    // the local apply.
    return {value, local};
}

stack_word result_of(value_walk &walk, cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_ICONST:
            return constant(Get_IMM32(c));
        case OPC_ILOAD:
            return loaded_int(walk, c);
        case OPC_ALOAD:
            return loaded_reference(walk, c);
        case OPC_IOP2:
            return result_of_iop2(walk, c);
        case OPC_IOP1:
            return result_of_iop1(walk, c);
        case OPC_IALOAD:
            return of_range(range_of_elements(Get_TYPE(c)));
        case OPC_ARRAYLENGTH:
            return length_of(walk);
        case OPC_IGETFIELD:
        case OPC_IINVOKE:
            if (asks_for_length(walk, c)) return length_of(walk);
            return of_range(reads_text(c, TEXT_OFFSET) ? int_range{0, INT32_MAX} : range_pushed(c));
        case OPC_IGETSTATIC:
            return of_range(range_pushed(c));
        case OPC_INSTANCEOF:
            return of_range({0, 1});
        case OPC_LCMP2:
        case OPC_FCMP2:
        case OPC_DCMP2:
            return of_range({-1, 1});
        case OPC_CHECKCAST: {
            stack_word word = walk.top();
            const value_class *known = walk.value_of(word).type, *type = class_made(walk, c);
            // A class known exactly already says more than the cast. Otherwise the local gains the
            // class, too, as the program goes on only if the cast succeeds.
            if (!type || (known && known->is_exact)) return word;
            word.value.type = type;
            if (word.is_local()) walk.now.locals[word.local].type = type;
            return word;
        }
        case OPC_AGETSTATIC:
            if (const Object *array = constant_array(c))
                return fresh(class_made(walk, c), {array->length, array->length});
            return {{{}, false, -1, class_made(walk, c)}};
        case OPC_ACONST:
        case OPC_AALOAD:
        case OPC_AGETFIELD:
        case OPC_AINVOKE:
            return {{{}, false, -1, class_made(walk, c)}};
        case OPC_NEWARRAY:
        case OPC_ANEWARRAY: {
            const int_range length = walk.value_of(walk.top()).range;
            return fresh(class_made(walk, c), {std::max(length.low, 0), std::max(length.high, 0)});
        }
        case OPC_NEW:
        case OPC_SCONST:
        case OPC_MULTIANEWARRAY:
            return fresh(class_made(walk, c));
        default:
            return {};
    }
}

// Rests on the order of the INVOKE_OP values: the kinds from the first to the second must be those
// with a receiver.
bool has_receiver(const cattr *c) {
    return Is_invoke_cattr(c) && Get_INVOKE_OP(c) >= INVOKE_OP_NONVIRTUAL &&
           Get_INVOKE_OP(c) <= INVOKE_OP_INTERFACE_QUICK;
}

// The reference lies lowest among the words popped, so popped - 1 are above it. An int array store
// pops array, index and value: 3 - 2 = 1 word is above the index, and access_element adds one for
// the array.
void follow_accesses(value_walk &walk, cattr *c, int popped) {
    const bool checks = Get_OPC(c) == OPC_POPN && Get_TYPE(c) != 0;
    if (does(c, P_INDEXES) && does(c, P_DEREFERENCES))
        access_element(walk, c, popped - 2);
    else if (checks || has_receiver(c) || Get_OPC(c) == OPC_MONITOR || Get_OPC(c) == OPC_ARRAYLENGTH ||
             Is_getfield_cattr(c) || Is_putfield_cattr(c))
        dereference(walk, c, popped - 1);
}

void follow_store(value_walk &walk, const cattr *c, const char *kinds) {
    const stack_word word = walk.top();
    const int local = Get_XSTORE_INDEX(c), words = stack_words(kinds);
    pop(walk, words);
    if (*kinds == 'I' || *kinds == 'A') return store(walk, local, word);
    // Of other kinds nothing is kept; a long stored to local 4 voids locals 4 and 5.
    for (int i = 0; i < words; ++i) forget_local(walk, local + i);
}

// The value stays on the stack.
void follow_kept_store(value_walk &walk, const cattr *c) {
    const int type = Get_STLD_TYPE(c);
    if (type != T_INT && type != T_OBJECT) {
        forget_local(walk, c->index);
        if (type == T_LONG || type == T_DOUBLE) forget_local(walk, c->index + 1);
        return;
    }
    need_words(walk, 1);
    store(walk, c->index, walk.top());
    // store may have cut or shifted the word's tie to the local, but the top now equals it.
    walk.stack[walk.depth - 1].local = c->index;
    walk.stack[walk.depth - 1].offset = 0;
}

}  // namespace

const Object *constant_array(const cattr *load) {
    const auto *fb = static_cast<const fieldblock *>(load->resolved);
    // Until its class is initialized, a final field may still be given its value, so it does not
    // count as constant before.
    if (Is_UnResolve(load) || !fb || !(fb->access & ACC_FINAL) || !is_initialized(fb->clazz)) return nullptr;
    const auto *object = reinterpret_cast<const Object *>(fb->u.static_value);
    return object && is_array(object) ? object : nullptr;
}

void value_walk::run(cattr *c) {
    // Taken now, because result_of can rewrite the operation: a load may become a constant, and a
    // conversion may be removed.
    const OpcodeRow &op = opcode_table[Get_OPC(c)];
    switch (Get_OPC(c)) {
        case OPC_IINC:
            return add_to_local(*this, Get_IINC_INDEX(c), Get_IINC_VALUE(c));
        case OPC_STLD:
            return follow_kept_store(*this, c);
        case OPC_SYNCENTER:  // keeps the monitor's record there
            forget_local(*this, c->index2);
            return forget_local(*this, c->index2 + 1);
        case OPC_DUP:
            return duplicate(*this, 1, 0);
        case OPC_DUP2:
            return duplicate(*this, 2, 0);
        case OPC_DUPX1:
            return duplicate(*this, 1, 1);
        case OPC_DUPX2:
            return duplicate(*this, 1, 2);
        case OPC_DUP2X1:
            return duplicate(*this, 2, 1);
        case OPC_DUP2X2:
            return duplicate(*this, 2, 2);
        case OPC_SWAP:
            return swap(*this);
        case OPC_ESTORE:
            forget_local(*this, c->index2);
            return pop(*this, 1);
        case OPC_OTHERS:
        case OPC_GOTO:
            return;
        default:
            break;
    }
    if (Is_store_cattr(c)) return follow_store(*this, c, op.pops);
    const int popped = words_popped(c);
    if (popped < 0 || *op.pushes == '?') {
        depth = 0;  // whatever is there now
        return;
    }
    // Accesses, element classes and results are all read from the operands on the stack, so pop
    // must come after them.
    follow_accesses(*this, c, popped);
    if (Get_OPC(c) == OPC_AASTORE && profits & PROFIT_CLASSES) note_element_class(*this, c);
    const stack_word result = result_of(*this, c);
    pop(*this, popped);
    if (is_one_word(op.pushes)) return push(*this, result);
    for (int i = stack_words(op.pushes); i > 0; --i) push(*this);
}
