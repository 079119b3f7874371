// One test for neighbouring elements.
//
//     s = a[k] + a[k + 1] + a[k + 2] + a[k + 3];
//
//     before:  -> check k, check k + 1, check k + 2, check k + 3
//     after:   -> check k, k + 3 < length -> the same without checks
//                                       \---> check k + 1, check k + 2, check k + 3
//
// Indexes that differ by small constants lie in the array when the least and the greatest do: ints wrap far
// behind the end of any array. The operations from the first check to the last have no way out but
// exceptions. So where the test fails one of the checks will, and a copy of them, a rare path, finds out
// which: with all done before it that comes before it. Nobody gets to the copy's end.
//
// Looks at single blocks, behind the versions of loops, which prove more.

#include <algorithm>
#include <cstdlib>
#include <span>

#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/quads.h"
#include "quads/simplify/constants.h"

namespace {

constexpr int MOST_CHECKS = 64;       // of a block that are looked at
constexpr int MOST_GROUPS = 100;      // of a method
constexpr int MOST_OPERATIONS = 120;  // of a copy
constexpr int FARTHEST = 1 << 16;     // from the first index of a group to another one

// What an int holds, or a reference: something that has a number, and a constant added to it, as ints are.
struct Value {
    static constexpr int CONSTANT = 0;  // nothing but the constant
    int number;
    uint32_t added;
    bool operator==(const Value &) const = default;
};

int distance(const Value &from, const Value &to) { return static_cast<int32_t>(to.added - from.added); }

struct Check {
    cattr *operation;
    int position, part;  // a copy lies within one part of the block
    Value index, length;
    bool is_done;  // proved by an earlier test
};

// ================ What the locals hold in the course of a block

struct Values {
    Value *of;  // by local
    int n_numbers;
    struct {
        Value array, length;
    } lengths[MOST_CHECKS] = {};
    int n_lengths = 0;

    Value next() { return {n_numbers++, 0}; }

    Value operand(const cattr *c, const dunit *source) {
        if (is_local_dunit(source) && words_of(source).n == 1) return of[data_dunit(source)];
        if (is_literal(source) && Get_type_dunit(source) == QTYPE_INT)
            return {Value::CONSTANT, static_cast<uint32_t>(constant_source(c, source).integer)};
        return next();
    }

    // A length never changes.
    Value length_of(const Value &array) {
        for (int i = 0; i < n_lengths; ++i)
            if (lengths[i].array == array) return lengths[i].length;
        const Value length = next();
        if (n_lengths < MOST_CHECKS) lengths[n_lengths++] = {array, length};
        return length;
    }

    Value result(const cattr *c) {
        const QuadType type = GET_TYPE_DEST(c);
        if (type != QTYPE_INT && type != QTYPE_OBJECT) return next();
        if (does(c, P_COPIES | P_MAKES_CONSTANT) && Get_UD_SINGLEOPRND(c)) return operand(c, src1_cattr(c));
        if (Get_OPC(c) == OPC_ARRAYLENGTH) return length_of(operand(c, src1_cattr(c)));
        if (Get_OPC(c) != OPC_IOP2 || (Get_SUBOP(c) != OP_ADD && Get_SUBOP(c) != OP_SUB)) return next();
        const Value a = operand(c, src1_cattr(c)), b = operand(c, src2_cattr(c));
        if (b.number == Value::CONSTANT)
            return {a.number, Get_SUBOP(c) == OP_ADD ? a.added + b.added : a.added - b.added};
        if (a.number == Value::CONSTANT && Get_SUBOP(c) == OP_ADD) return {b.number, a.added + b.added};
        return next();
    }

    void follow(const cattr *c) {
        const LocalWords written = words_of(dest_cattr(c));
        if (written.n == 0) return;
        const Value value = result(c);
        for (int i = written.first; i < written.end(); ++i) of[i] = next();
        if (written.n == 1) of[written.first] = value;
    }
};

// Calls, locks and the like stand once, and an argument in the block of its call.
bool may_be_copied(const cattr *c) {
    return raises_of(c) != RAISES_ANY && memory_changed(c) != MEMORY_ALL &&
           !does(c, P_PASSES_ARGUMENT | P_CALLS | P_ENTERS_RUNTIME);
}

int find_checks(const methodinformation *minfo, const bbattribute *bb, Check *checks) {
    Values values{wmem_new<Value>(minfo->wsid_local, minfo->nlocals), Value::CONSTANT + 1};
    std::generate_n(values.of, minfo->nlocals, [&] { return values.next(); });
    int n = 0, part = 0;
    for (int i = 0; i < bb->n_code && n < MOST_CHECKS; ++i) {
        cattr *c = bb->code[i];
        if (Get_REMOVED(c)) continue;
        part += !may_be_copied(c);
        if (Get_OPC(c) == OPC_SIZECHECK)
            checks[n++] = {c,    i, part, values.operand(c, src1_cattr(c)), values.operand(c, src2_cattr(c)),
                           false};
        values.follow(c);
    }
    return n;
}

// ================ Checks that one test proves

struct Group {
    Check *first;
    int n = 0;                  // checks
    int last = 0;               // where the last one stands
    int low = 0, high = 0;      // the least and the greatest index, from the first one
    bool is_low_known = false;  // the least is not negative

    bool has(const Check &check) const {
        const Value &index = check.index;
        return &check >= first && !check.is_done && check.part == first->part &&
               check.length == first->length && index.number == first->index.number &&
               check.position - first->position < MOST_OPERATIONS &&
               std::abs(int64_t{distance(first->index, index)}) <= FARTHEST &&
               (index.number != Value::CONSTANT || static_cast<int32_t>(index.added) >= 0);
    }
    // The first check stays one if it is part of the test.
    bool first_stays() const { return high == 0 || (low == 0 && !is_low_known); }
    int n_tests() const { return 1 + (!is_low_known && low != high); }
};

// What has been an index, whatever of, is not negative, nor is what lies a little above it and below a
// length.
bool is_not_negative(std::span<const Check> checks, const Check *before, const Value &index) {
    return index.number == Value::CONSTANT ||
           std::any_of(checks.begin(), checks.end(), [&](const Check &check) {
               const int above = distance(check.index, index);
               return (&check < before || check.is_done) && check.index.number == index.number &&
                      above >= 0 && above <= FARTHEST;
           });
}

Group find_group(std::span<Check> checks, Check *first) {
    Group group{first};
    if (!group.has(*first) || !is_local_dunit(src2_cattr(first->operation))) return group;
    for (const Check &check : checks) {
        if (!group.has(check)) continue;
        const int from_first = distance(first->index, check.index);
        ++group.n;
        group.last = check.position;
        group.low = std::min(group.low, from_first);
        group.high = std::max(group.high, from_first);
    }
    const Value low{first->index.number, first->index.added + group.low};
    group.is_low_known = is_not_negative(checks, first, low);
    return group;
}

// ================ The test

struct Writer {
    methodinformation *minfo;
    const bbattribute *whole;  // the block as it was
    cattr **const code;        // ... and its operations
    bbattribute *bb;           // what remains of it
    int begin = 0;             // where that begins

    // The operations with checks of their own.
    int write_single(int first, int last) const {
        bbattribute *single = add_block(minfo, bb);
        single->attr2 |= BBATTR2_RARE_PATH;
        minfo->method_attrib |= MATTR_RARE_PATHS;
        const int n = last - first + 1;
        single->code = new_operations(minfo, single->n_code = n + 1);
        duplicate_bb_codeattrs(minfo, {.from = minfo, .place = bb}, single->code, code + first, n);
        cattr *end = single->code[n] = new_operation(minfo, code[last], OPC_ATHROW);
        set_unit(next_source(end)->u, MC_POS_LITERAL, QTYPE_OBJECT, 0);
        set_successors(minfo, single, {minfo->n_bb - 1});
        return single->bb_id;
    }

    // Goes on at `otherwise` unless the index, `added` to that of the check, lies below the length.
    void end_block(bbattribute *tested, const Check &check, int added, int otherwise, int next) const {
        cattr *const *old = tested->code;
        tested->code = wmem_new<cattr *>(minfo->wsid, tested->n_code + 2);
        std::copy_n(old, tested->n_code, tested->code);
        const auto append = [&](Opcode opcode) {
            return tested->code[tested->n_code++] = new_operation(minfo, check.operation, opcode);
        };
        const int length = GET_SRC2(check.operation);
        cattr *branch;
        if (check.index.number == Value::CONSTANT) {
            branch = append(OPC_ICMP2);
            branch->index = JMP_LE;
            read_local(branch, length);
            read_int(branch, int64_t{check.index.added} + added);
        } else {
            int index = GET_SRC1(check.operation);
            if (added != 0) {
                cattr *sum = append(OPC_IOP2);
                sum->index = added > 0 ? OP_ADD : OP_SUB;
                read_local(sum, index);
                read_int(sum, std::abs(added));
                *dest_cattr(sum) = new_local(minfo, QTYPE_INT);
                index = GET_DEST(sum);
            }
            branch = append(OPC_ICMP2);
            branch->index = JMP_AE;
            read_local(branch, index);
            read_local(branch, length);
        }
        branch->op1 = otherwise;
        set_successors(minfo, tested, {next, otherwise});
    }

    // The copy may load the length once more, so that the test reads it where it lies.
    bool loads_length(const Check &first, int cut) const {
        const cattr *c = cut > 0 ? code[cut - 1] : nullptr;
        return c && Get_OPC(c) == OPC_ARRAYLENGTH &&
               is_same_value(dest_cattr(c), src2_cattr(first.operation)) &&
               !is_same_value(dest_cattr(c), src1_cattr(c));
    }

    void write_test(const Group &group) {
        const Check &first = *group.first;
        const int cut = first.position + group.first_stays();
        const int single = write_single(cut - loads_length(first, cut), group.last);
        const bool needs_low = !group.is_low_known && group.low != 0,
                   needs_high = group.high != 0 || !group.first_stays();
        bbattribute *between = needs_low && needs_high ? add_block(minfo, bb) : nullptr;
        bbattribute *rest = split_block(minfo, bb, cut - begin);
        if (between) end_block(between, first, group.low, single, rest->bb_id);
        end_block(bb, first, needs_high ? group.high : group.low, single,
                  between ? between->bb_id : rest->bb_id);
        add_cins_list(minfo, whole->bb_id, between ? between->bb_id : rest->bb_id, rest->bb_id, 0);
        bb = rest;
        begin = cut;
    }
};

}  // namespace

int join_neighbour_checks(methodinformation *minfo, dfq_attr *dfq) {
    if (is_set(minfo, B_NQCOMMONING)) return 0;
    const int n_bb = minfo->n_bb - 1;
    int n_groups = 0;
    for (int b = 1; b < n_bb; ++b) {
        bbattribute *bb = minfo->bb_table[b];
        if (Is_unreach_bbattr(bb) || bb->attr2 & BBATTR2_RARE_PATH ||
            std::count_if(bb->code, bb->code + bb->n_code,
                          [](const cattr *c) { return Get_OPC(c) == OPC_SIZECHECK; }) < 2)
            continue;
        const WorkScope analysis(minfo->wsid_local);
        auto *found = wmem_new<Check>(minfo->wsid_local, MOST_CHECKS);
        const std::span checks(found, find_checks(minfo, bb, found));
        Writer writer{minfo, bb, bb->code, bb};
        for (Check &check : checks) {
            if (check.is_done) continue;
            const Group group = find_group(checks, &check);
            if (group.n <= group.n_tests() || n_groups == MOST_GROUPS) continue;
            if (group.n_tests() > group.first_stays()) writer.write_test(group), ++n_groups;
            for (Check &other : checks) {
                if (!group.has(other)) continue;
                if (&other != &check || !group.first_stays()) remove_record(other.operation);
                other.is_done = true;
            }
        }
    }
    if (n_groups == 0) return 0;
    order_blocks_anew(minfo, dfq);
    dfq->flags |= DFQ_DEAD_STORES;
    return 0;
}
