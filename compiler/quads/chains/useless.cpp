// Drops operations that no effect depends on: values that nobody reads, even when they are computed from each
// other round after round; type checks of stores that always fit; strings made for nobody.
//
// An access that nobody needs stays: it may be what finds a null.

#include "bytecode/bytecode.h"
#include "ir/effects.h"
#include "machine/link_vector.h"
#include "memory/pool.h"
#include "quads/chains/chains.h"
#include "graph/graph.h"
#include "trace/trace.h"

namespace {

// The operation must stay even when nobody reads its result.
bool has_effect(const cattr *c) {
    const int opc = Get_OPC(c);
    return does(c, P_DEREFERENCES | P_RECEIVES_ARGUMENT) || may_raise(c) || !is_local_dunit(dest_cattr(c)) ||
           Is_call_cattr(c) || memory_changed(c) || opc == OPC_JSR || opc == OPC_OBJECTLINK ||
           opc == OPC_PINDOWN;
}

// The operation that made the value, past all copies; null when it is not just one.
cattr *origin_of(const methodinformation *minfo, const dunit *value, Reference *at) {
    for (;;) {
        *at = is_local_dunit(value) || Get_memclass_dunit(value) == MC_ARGUMENT ? only_reference(value)
                                                                                : NO_REFERENCE;
        if (!is_operation(*at)) return nullptr;
        cattr *c = operation_at(minfo, *at);
        const int opc = Get_OPC(c);
        if (opc != OPC_ALOAD && opc != OPC_ASTORE && opc != OPC_AMOVE && opc != OPC_AARGCOPY) return c;
        value = src1_cattr(c);
    }
}

// ---- Stores of references into an array that was made here

const ClassClass *class_made(const cattr *c) {
    if (c->attr & (CATTR_UNRESOLVED | CATTR_FIRST_UNRESOLVED)) return nullptr;
    if (Get_OPC(c) == OPC_SCONST) return *vm.class_String;
    return Get_OPC(c) == OPC_NEW ? static_cast<const ClassClass *>(c->resolved) : nullptr;
}

bool always_fits(const methodinformation *minfo, const cattr *check) {
    const dunit *stored = src2_cattr(check);
    if (Get_memclass_dunit(stored) == MC_POS_LITERAL) return true;  // null
    Reference at, array_at;
    const cattr *type = origin_of(minfo, src1_cattr(check), &at);
    if (!type || Get_OPC(type) != OPC_TARGETTYPELOAD) return false;
    const cattr *array = origin_of(minfo, src1_cattr(type), &array_at),
                *value = origin_of(minfo, stored, &at);
    if (!array || !value || Get_OPC(array) != OPC_ANEWARRAY ||
        array->attr & (CATTR_UNRESOLVED | CATTR_FIRST_UNRESOLVED))
        return false;
    const ClassClass *element = static_cast<const ClassClass *>(array->resolved), *made = class_made(value);
    return element && made && (element == *vm.class_Object || is_superclass_of(element, made));
}

// ---- Strings that are made and never read

// The new object that reaches `user` and, past all copies, nothing else. NO_REFERENCE: there is none.
Reference made_for(const methodinformation *minfo, const dunit *value, Reference user) {
    Reference at;
    const cattr *made = origin_of(minfo, value, &at);
    if (!made || Get_OPC(made) != OPC_NEW) return NO_REFERENCE;
    const Reference origin = at;
    while (is_operation(at) && at != user) at = only_reference(dest_cattr(operation_at(minfo, at)));
    return at == user ? origin : NO_REFERENCE;
}

// `new String(buffer)` goes with its object. A buffer that might be null stays, since the call would refuse
// it.
void drop_string(methodinformation *minfo, Reference call) {
    const cattr *c = operation_at(minfo, call);
    if (Get_OPC(c) != OPC_VINVOKE || !(c->quadruple.quad_flags2 & QF2_REMOVABLE)) return;
    const qoperand *string = c->quadruple.source.list, *buffer = string->next;
    Reference at;
    const cattr *made = origin_of(minfo, &buffer->source, &at);
    if (!made || Get_OPC(made) != OPC_NEW) return;
    const Reference passed = only_reference(&buffer->source);
    for (at = made_for(minfo, &string->source, call); is_operation(at);) {
        const Reference next =
            at == call ? NO_REFERENCE : only_reference(dest_cattr(operation_at(minfo, at)));
        print_file_minfo(minfo, minfo->il_file, "BB %2d %2d : DEADCODE\n", block_of(at), position_of(at));
        if (at == call) remove_with_chains(minfo, passed);
        remove_with_chains(minfo, at);
        at = next;
    }
}

}  // namespace

int drop_useless(methodinformation *minfo) {
    if (!has_chains(minfo)) return 0;
    print_debugfile_minfo(minfo, "===== DEADCODE ELIMINATION =====\n");
    auto *marks = wmem_new<uint8_t>(minfo->wsid_local, minfo->n_code + 1);
    auto **marked = wmem_new<uint8_t *>(minfo->wsid_local, minfo->n_bb);
    for (const bbattribute *bb : reachable_blocks(minfo)) {
        marked[bb->bb_id] = marks;
        marks += bb->n_code;
        for (int i = 0; i < bb->n_code; ++i) {
            const cattr *c = bb->code[i];
            if (Get_REMOVED(c)) continue;
            drop_string(minfo, reference_to(bb, i));
            if (Get_OPC(c) != OPC_CLASSTYPECHECK || !always_fits(minfo, c)) continue;
            print_file_minfo(minfo, minfo->il_file, "BB %2d %2d : DELETE CLASSTYPECHECK\n", bb->bb_id, i);
            remove_with_chains(minfo, reference_to(bb, i));
        }
    }
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i)
            if (!Get_REMOVED(bb->code[i]) && has_effect(bb->code[i]))
                mark_needed(minfo, marked, reference_to(bb, i));
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i)
            if (!Get_REMOVED(bb->code[i]) && !marked[bb->bb_id][i]) {
                print_file_minfo(minfo, minfo->il_file, "BB %2d %2d : DEADCODE\n", bb->bb_id, i);
                remove_with_chains(minfo, reference_to(bb, i));
            }
    return 0;
}
