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

struct Operations {
    cattr *const *first;
    int n;
};

// Reads operations one after the other. Once another one stands there than is asked for, nothing fits any
// more.
struct Matcher {
    cattr *const *at, *const *end;
    bool fits = true;

    const cattr *take(Opcode opc) {
        static const cattr nothing{};
        fits = fits && at < end && Get_OPC(*at) == opc;
        return fits ? *at++ : &nothing;
    }
    void take_again(const Operations &known) {
        fits = fits && end - at >= known.n && std::equal(known.first, known.first + known.n, at, is_same);
        if (fits) at += known.n;
    }
    // What nothing changes meanwhile: a local, or a field of the object in one.
    Operations take_value(Opcode local, Opcode field) {
        cattr *const *first = at;
        const bool is_field = end - at > 1 && Get_OPC(at[0]) == OPC_ALOAD && Get_OPC(at[1]) == field;
        take(is_field ? OPC_ALOAD : local);
        if (is_field) take(field);
        return {first, int(at - first)};
    }
    void take_local(Opcode load, int local) { fits = Get_XLOAD_INDEX(take(load)) == local && fits; }
};

// `target` is reached when the two that the block compares last are in this order.
bool leads_to_if(const bbattribute *bb, int target, int order) {
    const int taken = Get_COMPARE(bb->code[bb->n_code - 1]);
    return (bb->fwd_entry[1] == target ? taken : opposite(taken)) == order;
}

struct RowLoop {
    Operations row;     // a, i
    Operations length;  // n
    Operations test;    // j < n, or n > j, but for the branch
    int order;          // JMP_LT or JMP_GT: how the test compares
    Fill fill;
};

// a[i][j] = v; j++; while (j < n)
bool read_loop(const bbattribute *body, RowLoop *loop) {
    Matcher c{body->code, body->code + body->n_code};
    loop->row = c.take_value(OPC_ALOAD, OPC_AGETFIELD);
    const int row = Get_XLOAD_INDEX(c.take(OPC_ILOAD));
    ++loop->row.n;
    c.take(OPC_AALOAD);
    const int counter = Get_XLOAD_INDEX(c.take(OPC_ILOAD)), value = Get_IMM32(c.take(OPC_ICONST));
    loop->fill = {0, counter, value, filled_type(c.take(OPC_IASTORE))};
    const cattr *step = c.take(OPC_IINC);
    if (!c.fits || row == counter || Get_IINC_INDEX(step) != counter || Get_IINC_VALUE(step) != 1)
        return false;

    loop->test = {c.at, int(c.end - c.at) - 1};
    const bool counter_first = loop->test.n > 0 && is_load(*c.at, OPC_ILOAD, counter);
    loop->order = counter_first ? JMP_LT : JMP_GT;
    if (counter_first) c.take(OPC_ILOAD);
    loop->length = c.take_value(OPC_ILOAD, OPC_IGETFIELD);
    if (!counter_first) c.take_local(OPC_ILOAD, counter);
    c.take(OPC_ICMP2);
    return c.fits && c.at == c.end && loop->fill.type && !is_load(*loop->length.first, OPC_ILOAD, counter) &&
           leads_to_if(body, body->bb_id, loop->order);
}

// a[i] = new int[n]; j = 0; if (j < n). Gives the place behind the new array, or 0: something else stands
// there.
int find_new_row(const bbattribute *guard, int pad, const RowLoop &loop) {
    const int first = guard->n_code - (loop.row.n + loop.length.n + 4 + loop.test.n + 1);
    if (first < 0 || guard->n_fwd_entry != 2) return 0;
    Matcher c{guard->code + first, guard->code + guard->n_code};
    c.take_again(loop.row);
    c.take_again(loop.length);
    const int type = c.take(OPC_NEWARRAY)->index;
    const int place = c.at - guard->code;
    c.take(OPC_AASTORE);
    const int start = Get_IMM32(c.take(OPC_ICONST));
    c.take_local(OPC_ISTORE, loop.fill.counter);
    c.take_again(loop.test);
    c.take(OPC_ICMP2);
    const bool holds_type = type == loop.fill.type || (type == T_BOOLEAN && loop.fill.type == T_BYTE);
    return c.fits && holds_type && start == 0 && leads_to_if(guard, pad, loop.order) ? place : 0;
}

bool fill_row(methodinformation *minfo, bbattribute *body, bbattribute *guard, int pad) {
    RowLoop loop;
    if (!read_loop(body, &loop)) return false;
    const int place = find_new_row(guard, pad, loop);
    if (place == 0) return false;
    loop.fill.array = minfo->nlocals++;
    cattr **code = new_operations(minfo, guard->n_code + 1);
    cattr *keep = code[place];
    std::copy_n(guard->code, place, code);
    std::copy(guard->code + place, guard->code + guard->n_code, code + place + 1);
    keep->attr = OPC_STLD | T_OBJECT << 16;
    keep->index = loop.fill.array;
    code[place] = keep;
    guard->code = code;
    ++guard->n_code;
    rewrite(minfo, body, loop.fill);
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
