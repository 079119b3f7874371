// A fast copy that only fills an array with a constant becomes one operation.
//
//     for (i = k; i < n; i++) a[i] = v;
//
// A loop goes round once even when its test fails at once, so the tests before it must say that it does not.

#include "loops/loops.h"
#include "memory/pool.h"
#include "quads/operations.h"
#include "quads/simplify/constants.h"
#include "quads/versions/versions.h"

// Matches a one-block loop that stores one literal at its counter, moving by one up to a fixed
// limit, and rewrites that block around a single range operation. find_fill changes nothing and
// gives an empty Fill on any mismatch. write_fill tests none of this again, so it needs a Fill
// that was found, and the block as it was then. The loop's one size check must be proved, since
// the new code has none.
Fill find_fill(const Round &round) {
    const bbattribute *bb = round.level->bwd_entry;
    if (round.level->n_bb != 1 || round.n_tests != 1 || round.n_checks != 1 || !round.checks->is_proved)
        return {};
    if (Get_OPC(branch_of(bb)) != OPC_ICMP2) return {};  // up to 0 there is nothing to fill
    const ExitTest *test = round.tests;
    const int counter = test->compared.local;
    // The test sees the counter after its step, the size check before it: in the round with i = 4,
    // 5 is compared and element 4 is stored.
    const RoundValue next{RoundValue::SUM, counter, 1, 1}, same{RoundValue::SUM, counter, 0, 0};
    if (counter < 0 || test->kind != JMP_LT || !(test->compared == next) || !(round.end[counter] == next) ||
        !is_fixed_limit(round, test->limit) || !(round.checks->index == same))
        return {};
    cattr *store = nullptr;
    // Any operation not listed here must write the counter after the store, so the store still
    // sees the round's first value and no other result is lost in the rewrite.
    for (cattr *c : operations(bb)) {
        if (Get_OPC(c) == OPC_IASTORE) {
            if (store) return {};
            store = c;
        } else if (Get_OPC(c) != OPC_NULLCHECK && Get_OPC(c) != OPC_ARRAYLENGTH &&
                   Get_OPC(c) != OPC_SIZECHECK && c != branch_of(bb) &&
                   !(words_of(dest_cattr(c)).has(counter) && store)) {
            return {};
        }
    }
    if (!store || !filled_type(store)) return {};
    const dunit *index = &srcs_cattr(store)->next->source, *value = &srcs_cattr(store)->next->next->source;
    if (!is_local_dunit(index) || data_dunit(index) != counter || !is_literal(value)) return {};
    return {store, counter, test->limit};
}

void write_fill(const Round &round, const Fill &fill) {
    methodinformation *minfo = round.minfo;
    bbattribute *bb = round.level->bwd_entry;
    const cattr *branch = branch_of(bb);
    const int exit = bb->fwd_entry[bb->fwd_entry[0] == bb->bb_id], end = minfo->nlocals++;
    // The branch may hold its operands in either order; the one that is not the counter is the
    // limit.
    dunit limit = *src2_cattr(const_cast<cattr *>(branch));
    if (is_local_dunit(&limit) && data_dunit(&limit) == fill.counter)
        limit = *src1_cattr(const_cast<cattr *>(branch));
    const qoperand *operands = srcs_cattr(fill.store);
    const dunit array = operands->source, value = operands->next->next->source;

    cattr *const *old = bb->code;
    const int n_old = bb->n_code;
    bb->code = wmem_new<cattr *>(minfo->wsid, n_old + 3);
    bb->n_code = 0;
    // The limit may be a length read in this block, so these must run before it is copied.
    for (int i = 0; i < n_old; ++i)
        if (Get_OPC(old[i]) == OPC_NULLCHECK || Get_OPC(old[i]) == OPC_ARRAYLENGTH)
            bb->code[bb->n_code++] = old[i];

    const auto append = [&](Opcode opcode) {
        cattr *c = bb->code[bb->n_code++] = new_operation(minfo, fill.store, opcode);
        c->bytecode_index = fill.store->bytecode_index;
        return c;
    };
    // A literal is taken from fill.limit, not from the operand, so the limit is the only literal
    // this can copy.
    const auto copy = [&](int to, const dunit &from) {
        cattr *c = append(is_literal(&from) ? OPC_ICONST : OPC_IMOVE);
        if (is_literal(&from))
            read_int(c, fill.limit.low);
        else
            read_local(c, data_dunit(&from));
        write_local(c, to);
    };
    copy(end, limit);
    cattr *memset = append(OPC_MEMSET);
    memset->attr |= CATTR_FILL_START_VALID | CATTR_FILL_END_VALID | CATTR_NO_NULLCHECK;
    Set_TYPE(memset, filled_type(fill.store));
    memset->op1 = constant_of({value.u, int32_t(Get_IMM32(fill.store))}).integer;
    Set_UD_FORM(memset, QF_LIST);
    auto *list = wmem_new<qoperand>(minfo->wsid, 3);
    for (int i = 0; i < 3; ++i) list[i].next = i < 2 ? list + i + 1 : nullptr;
    list[0].source.u = array.u;
    list[1].source = local_operand(fill.counter, QTYPE_INT);
    list[2].source = local_operand(end, QTYPE_INT);
    memset->quadruple.source.list = list;
    // From i = 2 with limit 5 the loop stores to 2, 3 and 4 and leaves 5 in the counter, which
    // later code may read.
    copy(fill.counter, local_operand(end, QTYPE_INT));
    set_successors(minfo, bb, {exit});
}
