// A loop that stores one constant into the elements of an array, up to its length, becomes one operation.
//
//     for (i = k; i < a.length; i++) a[i] = v;
//
// After the loops have been turned and their blocks joined, such a loop is one block of nine operations. It
// is replaced only where the test that guards it is known to have passed, with k not negative: then no store
// can raise an exception. The counter is left as the loop would leave it.

#include <algorithm>
#include <iterator>

#include "ir/compares.h"
#include "loops/loops.h"
#include "machine/object.h"
#include "graph/graph.h"
#include "trace/assert.h"

int filled_type(const cattr *store) {
    switch (Get_TYPE(store)) {
        case IALOAD_OP_I:
            return T_INT;
        case IALOAD_OP_B:
            return T_BYTE;
        case IALOAD_OP_S:
            return T_SHORT;
        case IALOAD_OP_C:
            return T_CHAR;
        default:
            return 0;
    }
}

namespace {

struct Fill {
    int array, counter;  // locals
    int value;
    int type;  // of the elements, T_
};

bool is_load(const cattr *c, Opcode opc, int local) {
    return Get_OPC(c) == opc && Get_XLOAD_INDEX(c) == local;
}

// The block ends in `counter < array.length`, and goes on at `target` when that holds.
bool passes_if_below_length(const bbattribute *bb, const Fill &fill, int target) {
    if (bb->n_code < 4 || bb->n_fwd_entry != 2 || bb->fwd_entry[0] == bb->fwd_entry[1]) return false;
    cattr *const *c = bb->code + bb->n_code - 4;
    if (Get_OPC(c[3]) != OPC_ICMP2) return false;
    const int taken = Get_COMPARE(c[3]), kind = bb->fwd_entry[1] == target ? taken : opposite(taken);
    const auto is_length = [&](cattr *const *at) {
        return is_load(at[0], OPC_ALOAD, fill.array) && Get_OPC(at[1]) == OPC_ARRAYLENGTH;
    };
    return (is_load(c[0], OPC_ILOAD, fill.counter) && is_length(c + 1) && kind == JMP_LT) ||
           (is_length(c) && is_load(c[2], OPC_ILOAD, fill.counter) && kind == JMP_GT);
}

bool is_fill(const bbattribute *body, Fill *fill) {
    cattr *const *c = body->code;
    if (body->n_code != 9 || Get_OPC(c[0]) != OPC_ALOAD || Get_OPC(c[1]) != OPC_ILOAD ||
        Get_OPC(c[2]) != OPC_ICONST || Get_OPC(c[3]) != OPC_IASTORE || Get_OPC(c[4]) != OPC_IINC)
        return false;
    *fill = {Get_XLOAD_INDEX(c[0]), Get_XLOAD_INDEX(c[1]), Get_IMM32(c[2]), filled_type(c[3])};
    return fill->type && Get_IINC_INDEX(c[4]) == fill->counter && Get_IINC_VALUE(c[4]) == 1 &&
           passes_if_below_length(body, *fill, body->bb_id);
}

// The only block that leads to `bb`, or null.
bbattribute *only_predecessor(const methodinformation *minfo, const bbattribute *bb) {
    if (bb->n_bwd_entry != 1 || bb->attr2 & BBATTR2_JSR_RETURN) return nullptr;
    for (bbattribute *from : reachable_blocks(minfo))
        if (std::find(from->fwd_entry, from->fwd_entry + from->n_fwd_entry, bb->bb_id) !=
            from->fwd_entry + from->n_fwd_entry)
            return from;
    return nullptr;
}

// The last operation before the end of `bb` that changes the local stores a constant that is not negative.
bool has_legal_start(const methodinformation *minfo, const bbattribute *bb, int local) {
    for (int n = 0; bb && n < 8; bb = only_predecessor(minfo, bb), ++n) {
        for (int i = bb->n_code - 1; i >= 0; --i) {
            const cattr *c = bb->code[i];
            if (Get_OPC(c) == OPC_IINC && Get_IINC_INDEX(c) == local) return false;
            if (!Is_store_cattr(c)) continue;
            const bool is_wide = Get_OPC(c) == OPC_LSTORE || Get_OPC(c) == OPC_DSTORE;
            if (is_wide && Get_XSTORE_INDEX(c) == local - 1) return false;
            if (Get_XSTORE_INDEX(c) != local) continue;
            return i > 0 && Get_OPC(c) == OPC_ISTORE && Get_OPC(bb->code[i - 1]) == OPC_ICONST &&
                   Get_IMM32(bb->code[i - 1]) >= 0;
        }
    }
    return false;
}

void rewrite(methodinformation *minfo, bbattribute *body, const Fill &fill) {
    const int exit = body->fwd_entry[body->fwd_entry[0] == body->bb_id];
    const int position = body->code[3]->bytecode_index;
    const struct {
        Opcode opc;
        int local;
    } operations[] = {{OPC_ALOAD, fill.array}, {OPC_ILOAD, fill.counter}, {OPC_ALOAD, fill.array},
                      {OPC_ARRAYLENGTH, 0},    {OPC_MEMSET, 0},           {OPC_ALOAD, fill.array},
                      {OPC_ARRAYLENGTH, 0},    {OPC_ISTORE, fill.counter}};
    body->code = new_operations(minfo, body->n_code = std::size(operations));
    for (int i = 0; i < body->n_code; ++i) {
        cattr *c = body->code[i];
        c->attr = operations[i].opc;
        c->index = operations[i].local;
        c->bytecode_index = position;
    }
    cattr *memset = body->code[4];
    Set_TYPE(memset, fill.type);
    memset->op1 = fill.value;
    set_successors(minfo, body, {exit});
}

// ---- Rows that have just been made
//
//     a[i] = new int[n];
//     for (j = 0; j < n; j++) a[i][j] = v;
//
// The row stays in a local of its own: another thread may put a shorter one in its place.

bool is_same(const cattr *a, const cattr *b) {
    return a->attr == b->attr && a->op1 == b->op1 && a->index32 == b->index32 && a->resolved == b->resolved &&
           !Is_UnResolve(a);
}

bool are_same(cattr *const *a, cattr *const *b, int n) { return std::equal(a, a + n, b, is_same); }

// Loads of a value that nothing changes meanwhile: a local, or a field of the object in one. Gives how many
// operations it takes, or 0.
int length_of_value(cattr *const *c, Opcode local, Opcode field) {
    if (Get_OPC(c[0]) == local) return 1;
    return Get_OPC(c[0]) == OPC_ALOAD && Get_OPC(c[1]) == field ? 2 : 0;
}

bool holds_type(const cattr *new_array, int type) {
    return new_array->index == type || (new_array->index == T_BOOLEAN && type == T_BYTE);
}

// The array's row `i`: a, i, AALOAD. Then the store, and the test of j against n in either order.
bool fill_row(methodinformation *minfo, bbattribute *body, bbattribute *guard, int pad) {
    cattr **c = body->code;
    const int n = body->n_code;
    if (n < 10 || n > 12) return false;
    const int array = Get_OPC(c[1]) == OPC_AGETFIELD ? 2 : 1;  // operations that load a
    cattr **store = c + array + 2, **test = store + 4;
    const int n_test = c + n - test;
    if (n_test < 3 || n_test > 4 || Get_OPC(c[0]) != OPC_ALOAD || Get_OPC(c[array]) != OPC_ILOAD ||
        Get_OPC(c[array + 1]) != OPC_AALOAD || Get_OPC(store[0]) != OPC_ILOAD ||
        Get_OPC(store[1]) != OPC_ICONST || Get_OPC(store[2]) != OPC_IASTORE || Get_OPC(store[3]) != OPC_IINC)
        return false;
    const int counter = Get_XLOAD_INDEX(store[0]), n_length = n_test - 2;
    const Fill fill{minfo->nlocals, counter, Get_IMM32(store[1]), filled_type(store[2])};
    const bool counter_first = is_load(test[0], OPC_ILOAD, counter);
    cattr **length = test + counter_first;
    const int kind = Get_COMPARE(c[n - 1]), wanted = counter_first ? JMP_LT : JMP_GT;
    if (!fill.type || Get_IINC_INDEX(store[3]) != counter || Get_IINC_VALUE(store[3]) != 1 ||
        Get_OPC(c[n - 1]) != OPC_ICMP2 || length_of_value(length, OPC_ILOAD, OPC_IGETFIELD) != n_length ||
        (!counter_first && !is_load(test[n_length], OPC_ILOAD, counter)) ||
        is_load(length[0], OPC_ILOAD, counter) || is_load(c[array], OPC_ILOAD, counter) ||
        (body->fwd_entry[1] == body->bb_id ? kind : opposite(kind)) != wanted)
        return false;

    // Before the loop: a, i, n, NEWARRAY, AASTORE, 0, ISTORE j, and the same test.
    const int before = guard->n_code - n_test - 4 - n_length - array - 1;
    if (before < 0 || guard->n_fwd_entry != 2) return false;
    cattr **g = guard->code + before, **made = g + array + 1 + n_length, **guard_test = made + 4;
    const int guard_kind = Get_COMPARE(guard_test[n_test - 1]);
    if (!are_same(g, c, array + 1) || !are_same(made - n_length, length, n_length) ||
        Get_OPC(made[0]) != OPC_NEWARRAY || !holds_type(made[0], fill.type) ||
        Get_OPC(made[1]) != OPC_AASTORE || Get_OPC(made[2]) != OPC_ICONST || Get_IMM32(made[2]) != 0 ||
        Get_OPC(made[3]) != OPC_ISTORE || Get_XSTORE_INDEX(made[3]) != counter ||
        !are_same(guard_test, test, n_test - 1) || Get_OPC(guard_test[n_test - 1]) != OPC_ICMP2 ||
        (guard->fwd_entry[1] == pad ? guard_kind : opposite(guard_kind)) != wanted)
        return false;

    ++minfo->nlocals;
    const int place = made + 1 - guard->code;
    cattr **code = new_operations(minfo, guard->n_code + 1);
    cattr *keep = code[place];
    std::copy_n(guard->code, place, code);
    std::copy(guard->code + place, guard->code + guard->n_code, code + place + 1);
    keep->attr = OPC_STLD | T_OBJECT << 16;
    keep->index = fill.array;
    code[place] = keep;
    guard->code = code;
    ++guard->n_code;
    rewrite(minfo, body, fill);
    return true;
}

bool fill_array(methodinformation *minfo, const loopinformation *loop) {
    const loopattribute *level = loop->inner[0];
    if (level->n_bb != 1 || !level->entry_pad) return false;
    bbattribute *body = level->bb_table[0];
    Fill fill;
    bbattribute *guard = only_predecessor(minfo, level->entry_pad);
    if (!guard || level->entry_pad->n_code != 1) return false;
    if (!is_fill(body, &fill)) return fill_row(minfo, body, guard, level->entry_pad->bb_id);
    if (!has_legal_start(minfo, guard, fill.counter) ||
        !passes_if_below_length(guard, fill, level->entry_pad->bb_id))
        return false;
    rewrite(minfo, body, fill);
    return true;
}

}  // namespace

int loop_optimization(methodinformation *minfo) {
    bool changed = false;
    for (int i = 0; i < minfo->n_loops; ++i) {
        const loopinformation *loop = minfo->loop_table[i];
        if (Is_valid_loop(loop)) changed |= fill_array(minfo, loop);
    }
    if (changed) put_blocks_in_order(minfo);
    return 1;
}
