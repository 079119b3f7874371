// Copies operations and blocks, also from the record of another method.
//
// What names something of the source is renamed on the way: locals, blocks, subroutines. Loops and counts are
// not copied: `put_blocks_in_order` finds them.

#include <algorithm>
#include <cstring>

#include "ir/block_numbers.h"
#include "memory/pool.h"
#include "graph/graph.h"
#include "trace/assert.h"

static void copy_codeattrs(cattr *const *to, cattr *const *from, int n) {
    for (int i = 0; i < n; ++i) *to[i] = *from[i];
}

// Passes mark single operands, so no two operations may share a list of them.
static void copy_operand_list(const methodinformation *minfo, cattr *c) {
    if (!Is_quadruple_minfo(minfo) || !Get_UD_MULTIPLEOPRND(c)) return;
    for (qoperand **node = &c->quadruple.source.list; *node; node = &(*node)->next) {
        auto *copy = wmem_new<qoperand>(minfo->wsid);
        *copy = **node;
        *node = copy;
    }
}

// ---- Operations

// The locals that the operation names, visit(uint16_t &).
template <typename Visit>
static void for_each_local(cattr *c, Visit visit) {
    switch (Get_OPC(c)) {
        case OPC_OTHERS:
            if (Is_ret_cattr(c)) visit(c->index);
            break;
        case OPC_ELOAD:
        case OPC_ESTORE:
        case OPC_SYNCEXIT:
        case OPC_SYNCENTER:
            visit(c->index2);
            break;
        case OPC_IINC:
        case OPC_STLD:
        case OPC_EALOAD:
        case OPC_EASTORE:
            visit(c->index);
            break;
        default:
            if (Is_load_cattr(c) || Is_store_cattr(c)) visit(c->index);
    }
}

static void rename_locals(cattr *c, const local_name *names) {
    if (!names) return;
    if (Is_load_cattr(c) && names[c->index].constant) {
        *c = *names[c->index].constant;
        return;
    }
    for_each_local(c, [&](uint16_t &local) {
        jit_assert(!names[local].constant);
        local = names[local].local;
    });
    if (Get_OPC(c) == OPC_SYNCENTER && Get_TYPE(c) == SYNCENTER_OP_OBJECT) c->op1 = names[c->op1].local;
}

// The constants lie in the work pool of the source.
static void copy_constant_table(const methodinformation *minfo, cattr *c) {
    const int type = Get_TYPE(c), size = type == T_LONG || type == T_DOUBLE ? 8 : 4;
    void *table = wmem_alloc(minfo->wsid, c->index32 * size);
    std::memcpy(table, reinterpret_cast<const void *>(c->op1), c->index32 * size);
    c->op1 = reinterpret_cast<int32_t>(table);
}

void duplicate_bb_codeattrs(const methodinformation *minfo, const copy_plan &plan, cattr *const *to,
                            cattr *const *from, int n) {
    copy_codeattrs(to, from, n);
    for (int i = 0; i < n; ++i) {
        cattr *c = to[i];
        copy_operand_list(minfo, c);
        rename_locals(c, plan.locals);
        if (Get_OPC(c) == OPC_LDCTABLE) copy_constant_table(minfo, c);
        if (Get_OPC(c) == OPC_SYNCENTER || Get_OPC(c) == OPC_SYNCEXIT) c->index += plan.first_sync_id;
    }
}

// ---- Blocks

namespace {

struct Copier {
    methodinformation *minfo;
    const copy_plan &plan;
    int32_t *numbers;  // of the copies, by the source's; 0: not copied
    int32_t base;      // where an inlined body begins

    bool is_inlined() const { return plan.return_to > 0; }
    int renamed(int number) const {
        if (number == plan.from->n_bb - 1) return minfo->n_bb - 1;
        if (numbers[number]) return numbers[number];
        jit_assert(plan.from == minfo);  // only within a method may a copy lead to what was not copied
        return number;
    }
};

}  // namespace

// An inlined method goes on in its caller, and leaves there on the operand stack what it returns.
static void turn_return_into_goto(const Copier &copier, bbattribute *bb) {
    cattr *c = last_code_bbattr(bb);
    constexpr GotoOp types[] = {GOTO_OP_INT, GOTO_OP_LONG, GOTO_OP_FLOAT, GOTO_OP_DOUBLE, GOTO_OP_REF};
    const int type = Get_OPC(c) == OPC_OTHERS ? int{GOTO_OP_VOID} : int{types[Get_OPC(c) - OPC_IRETURN]};
    Set_OPC(c, OPC_GOTO);
    Set_TYPE(c, type);
    c->op1 = copier.plan.return_to;
    c->index32 = copier.base;
    copier.minfo->bb_table[copier.base]->attr |= BBATTR_STACK_BASE;
    set_successors(copier.minfo, bb, {copier.plan.return_to});
}

// The frames of calls that had been inlined into the source stand on that of the source itself.
static const inline_scope *rename_scope(const Copier &copier, const inline_scope *scope) {
    if (copier.plan.from == copier.minfo) return scope;
    if (!scope) return copier.plan.scope;
    auto *copy = wmem_new<inline_scope>(copier.minfo->wsid);
    *copy = {scope->mb, rename_scope(copier, scope->outer), scope->bytecode_index};
    return copy;
}

static void duplicate_bbattr(const Copier &copier, const bbattribute *from, bbattribute *bb) {
    constexpr uint32_t NOT_COPIED = BBATTR_LOOP_BITS | BBATTR_HANDLER_ENTRY | BBATTR_TRY_START |
                                    BBATTR_WITHIN_TRY_RANGE | BBATTR_SET_TRY_REGION_NO;
    methodinformation *minfo = copier.minfo;
    bb->attr |= from->attr & ~NOT_COPIED;
    bb->attr2 |= from->attr2;
    bb->mb = from->mb;
    bb->clazz = from->clazz;
    bb->scope = rename_scope(copier, from->scope);
    if (copier.plan.from == minfo) {
        bb->attr |= from->attr & BBATTR_WITHIN_TRY_RANGE;
        bb->try_region_no = from->try_region_no;
        bb->n_invoke_bb = from->n_invoke_bb;
        copy_stack_ranges(bb, from);
    }
    bb->n_code = from->n_code;
    bb->code = new_operations(minfo, from->n_code);
    duplicate_bb_codeattrs(minfo, copier.plan, bb->code, from->code, from->n_code);
    bb->n_fwd_entry = from->n_fwd_entry;
    bb->fwd_entry = wmem_new<int32_t>(minfo->wsid, from->n_fwd_entry);
    std::copy_n(from->fwd_entry, from->n_fwd_entry, bb->fwd_entry);
    for_each_number_in_block(bb, [&](int32_t &number) { number = copier.renamed(number); });
    if (copier.is_inlined() && Is_return_cattr(last_code_bbattr(bb))) turn_return_into_goto(copier, bb);
}

int duplicate_blocks(methodinformation *minfo, const copy_plan &plan, const int32_t *blocks, int n) {
    const int first = add_blocks(minfo, n, plan.place);
    const WorkScope work(minfo->wsid_local);
    const Copier copier{minfo, plan, wmem_new<int32_t>(minfo->wsid_local, plan.from->n_bb), first};
    minfo->contents |= plan.from->contents;
    minfo->method_attrib |= plan.from->method_attrib & MATTR_RARE_PATHS;
    for (int i = 0; i < n; ++i) copier.numbers[blocks[i]] = first + i;
    for (int i = 0; i < n; ++i)
        duplicate_bbattr(copier, plan.from->bb_table[blocks[i]], minfo->bb_table[first + i]);
    return first;
}

int duplicate_method(methodinformation *minfo, const copy_plan &plan) {
    auto *blocks = wmem_new<int32_t>(minfo->wsid_local, plan.from->n_bb);
    int n = 0;
    for (const bbattribute *bb : reachable_blocks(plan.from)) blocks[n++] = bb->bb_id;
    return duplicate_blocks(minfo, plan, blocks, n);
}
