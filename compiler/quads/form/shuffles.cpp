// dup and swap become moves between stack slots, a pop of several words becomes single ones.
//
// The two operand stacks are independent: what was one shuffle on the Java stack may be a shorter one on
// each, or none at all. What a dup moves stands in its `dup_desc` (ir/stackmap.h).

#include <cstdio>

#include "quads/form/transform.h"

// A value on one of the two stacks.
struct Value {
    int kind;
    int slot, size;  // the lower slot of a long
};

struct Group {
    Value values[2];
    int n, size;  // values and slots on this stack
};

static bool on_fp_stack(int kind) { return kind == DUP_FLOAT || kind == DUP_DOUBLE; }

// The values of a group of kinds that live on one stack, the deepest first. Slots are counted from the
// group's bottom.
static Group values_on_stack(int kinds, bool fp) {
    Group group{};
    const int upper = kinds & 0xF, lower = kinds >> 4;
    auto add = [&](int kind, int size) {
        if (on_fp_stack(kind) != fp) return;
        group.values[group.n++] = {kind, group.size, size};
        group.size += size;
    };
    if (lower == DUP_LONG) return add(DUP_LONG, 2), group;
    if (lower == DUP_DOUBLE) return add(DUP_DOUBLE, 1), group;
    if (lower) add(lower, 1);
    if (upper) add(upper, 1);
    return group;
}

static void emit_move(Expansion &x, int kind, int to, int from) {
    static constexpr int moves[] = {0, OPC_IMOVE, OPC_FMOVE, OPC_LMOVE, OPC_DMOVE, OPC_AMOVE};
    cattr *c = emit_copy(x, moves[kind]);
    set_dest_slot(c, to);
    set_src1_slot(c, from);
}

static void duplicate_on_stack(Expansion &x, int copied_kinds, int under_kinds, bool fp) {
    const Group copied = values_on_stack(copied_kinds, fp), under = values_on_stack(under_kinds, fp);
    const int top = fp ? x.fp_top() : x.int_top();
    const int copied_bottom = top + 1 - copied.size, under_bottom = copied_bottom - under.size;
    if (copied.n == 0) return;
    for (int i = 0; i < copied.n; i++) {
        const int slot = copied_bottom + copied.values[i].slot;
        emit_move(x, copied.values[i].kind, slot + copied.size, slot);
    }
    if (under.n == 0) return;
    for (int i = under.n - 1; i >= 0; i--) {
        const int slot = under_bottom + under.values[i].slot;
        emit_move(x, under.values[i].kind, slot + copied.size, slot);
    }
    for (int i = 0; i < copied.n; i++) {
        const int slot = copied_bottom + copied.values[i].slot;
        emit_move(x, copied.values[i].kind, slot - under.size, slot + copied.size);
    }
}

static int expand_swap(Expansion &x, int kinds) {
    const int upper = kinds & 0xF, lower = kinds >> 4;
    const bool fp = on_fp_stack(upper);
    if (fp != on_fp_stack(lower)) return make_nop_op(x.c), emit(x, x.c), 0;
    const int top = fp ? x.fp_top() : x.int_top();
    emit_move(x, upper, top + 1, top);
    emit_move(x, lower, top, top - 1);
    emit_move(x, upper, top - 1, top + 1);
    fp ? need_fp_slot(x, top + 1) : need_int_slot(x, top + 1);
    return 0;
}

// ---- What each instruction may move

static bool is_single(int kinds) { return kinds == DUP_INT || kinds == DUP_FLOAT || kinds == DUP_REF; }
static bool is_two_singles(int kinds) { return is_single(kinds & 0xF) && is_single(kinds >> 4); }
static bool is_two_words(int kinds) {
    return kinds == (DUP_LONG << 4 | DUP_LONG) || kinds == (DUP_DOUBLE << 4 | DUP_DOUBLE) ||
           is_two_singles(kinds);
}
static bool is_none(int kinds) { return kinds == 0; }

static const struct {
    int opcode;
    bool (*copied)(int kinds);
    bool (*under)(int kinds);
    const char *name;
} shuffles[] = {
    {OPC_DUP, is_single, is_none, "DUP"},
    {OPC_DUP2, is_two_words, is_none, "DUP2"},
    {OPC_DUPX1, is_single, is_single, "DUPX1"},
    {OPC_DUPX2, is_single, is_two_words, "DUP1X2"},
    {OPC_DUP2X1, is_two_words, is_single, "DUP2X1"},
    {OPC_DUP2X2, is_two_words, is_two_words, "DUP2X2"},
    {OPC_SWAP, is_two_singles, is_none, "SWAP"},
};

int expand_shuffle(Expansion &x) {
    const uint32_t desc = x.c->op1;
    const int copied = desc >> 16 & 0xFF, under = desc >> 24;
    for (const auto &shuffle : shuffles) {
        if (shuffle.opcode != Get_OPC(x.c)) continue;
        const int ints = values_on_stack(copied, false).size + values_on_stack(under, false).size;
        const int fps = values_on_stack(copied, true).size + values_on_stack(under, true).size;
        const bool counts_agree =
            shuffle.opcode == OPC_SWAP || (desc & 0xFFFF) == static_cast<uint32_t>(fps << 8 | ints);
        if (!shuffle.copied(copied) || !shuffle.under(under) || !counts_agree) {
            std::fprintf(stderr, "Illegal %s!!\n", shuffle.name);
            return 1;
        }
    }
    if (Get_OPC(x.c) == OPC_SWAP) return expand_swap(x, copied);
    duplicate_on_stack(x, copied, under, false);
    duplicate_on_stack(x, copied, under, true);
    return 0;
}

// The deepest popped word may be a reference that must not be null; its check is the last operation.
void expand_popn(Expansion &x) {
    const cattr *c = x.c;
    if (c->index == 0) return make_nop_op(x.c), emit(x, x.c);
    const bool checks = Get_TYPE(c) != 0;
    for (int h = c->fp_stack_top_in; h > c->fp_stack_top_out; h--) {
        cattr *pop = emit_copy(x, OPC_POP);
        pop->fp_stack_top_in = h;
        pop->fp_stack_top_out = h - 1;
    }
    for (int h = c->int_stack_top_in; h > c->int_stack_top_out; h--) {
        const bool last = h == c->int_stack_top_out + 1;
        cattr *pop = emit_copy(x, last && checks ? OPC_POPN : OPC_POP);
        pop->int_stack_top_in = h;
        pop->int_stack_top_out = h - 1;
    }
}
