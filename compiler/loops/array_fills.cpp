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
// The local is read as an int there, so no wider value lies across it.
bool has_legal_start(const methodinformation *minfo, const bbattribute *bb, int local) {
    for (int n = 0; bb && n < 8; bb = only_predecessor(minfo, bb), ++n) {
        for (int i = bb->n_code - 1; i >= 0; --i) {
            const cattr *c = bb->code[i];
            if (Get_OPC(c) == OPC_IINC && Get_IINC_INDEX(c) == local) return false;
            if (!Is_store_cattr(c) || Get_XSTORE_INDEX(c) != local) continue;
            return i > 0 && Get_OPC(bb->code[i - 1]) == OPC_ICONST && Get_IMM32(bb->code[i - 1]) >= 0;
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

bool is_empty(const bbattribute *bb) { return std::all_of(bb->code, bb->code + bb->n_code, Is_nop_cattr); }

bool fill_array(methodinformation *minfo, const loopinformation *loop) {
    const loopattribute *level = loop->inner[0];
    if (level->n_bb != 1 || !level->entry_pad) return false;
    bbattribute *body = level->bb_table[0];
    Fill fill;
    bbattribute *guard = only_predecessor(minfo, level->entry_pad);
    if (!guard || !is_empty(level->entry_pad) || !is_fill(body, &fill) ||
        !has_legal_start(minfo, guard, fill.counter) ||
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
