// Which type of array a reference is, as far as its producer tells, for invocations that copy arrays.
//
// A local has a type when everything that the method ever stores there has it.

#include <algorithm>
#include <cstring>
#include <string>

#include "graph/until_stable.h"
#include "machine/object.h"
#include "slots/slots.h"
#include "slots/simulation.h"

constexpr array_name UNKNOWN = {nullptr, 1}, NOTHING = {nullptr, 0};

array_name array_named(const char *text) {
    if (*text != '[') return UNKNOWN;
    const char *end = text;
    while (*end == '[') ++end;
    return {text, static_cast<int>((*end == 'L' ? std::strchr(end, ';') : end) + 1 - text)};
}

array_name array_made(const bbattribute *bb, const cattr *c) {
    static constexpr const char *names[] = {"[Z", "[C", "[F", "[D", "[B", "[S", "[I", "[J"};
    if (Get_OPC(c) == OPC_ACONST) return NOTHING;
    if (Get_OPC(c) == OPC_NEWARRAY) return array_named(names[c->index - T_BOOLEAN]);
    if (Is_UnResolve(c)) return UNKNOWN;
    switch (Get_OPC(c)) {
        case OPC_AGETFIELD:
        case OPC_AGETSTATIC:
            return array_named(static_cast<const fieldblock *>(c->resolved)->signature);
        case OPC_AINVOKE:
            return array_named(std::strchr(static_cast<const methodblock *>(c->resolved)->fb.signature, ')') +
                               1);
        case OPC_MULTIANEWARRAY:
        case OPC_CHECKCAST:
            return array_named(bb->mb->fb.clazz->constantpool[c->index].clazz->name);
        default:
            return UNKNOWN;
    }
}

namespace {

array_name array_of(const methodinformation *minfo, const ClassClass *element) {
    const std::string name = element->name, text = name[0] == '[' ? "[" + name : "[L" + name + ";";
    auto *copy = static_cast<char *>(wmem_alloc(minfo->wsid, text.size() + 1));
    return array_named(std::strcpy(copy, text.c_str()));
}

// What the operation pushes.
array_name type_made(const methodinformation *minfo, const bbattribute *bb, const cattr *c,
                     const array_name *locals) {
    if (Get_OPC(c) == OPC_ALOAD) {
        const auto *known = static_cast<const char *>(c->resolved);
        return known ? array_name{known, c->op1} : locals[Get_XLOAD_INDEX(c)];
    }
    if (Get_OPC(c) == OPC_ANEWARRAY && !Is_UnResolve(c))
        return array_of(minfo, static_cast<const ClassClass *>(c->resolved));
    return array_made(bb, c);
}

void enter_parameters(const methodinformation *minfo, array_name *locals) {
    if (Is_transfer_point_minfo(minfo)) {  // a running loop brings all locals along
        std::fill_n(locals, minfo->nlocals, UNKNOWN);
        return;
    }
    int local = 0;
    if (!is_static(minfo->mb)) locals[local++] = UNKNOWN;
    for (const char *p = minfo->mb->fb.signature + 1; *p != ')'; ++p) {
        const bool wide = *p == 'J' || *p == 'D';
        locals[local++] = array_named(p);
        local += wide;
        while (*p == '[') ++p;
        if (*p == 'L') p = std::strchr(p, ';');
    }
}

// Gives whether the store changes what is known of its local.
bool note_store(const methodinformation *minfo, const bbattribute *bb, int store, array_name *locals) {
    int producer = store - 1;
    while (producer >= 0 && Get_OPC(bb->code[producer]) == OPC_DUP) --producer;
    const array_name made = producer < 0 ? UNKNOWN : type_made(minfo, bb, bb->code[producer], locals);
    array_name &known = locals[bb->code[store]->index];
    if (made == NOTHING || made == known || known == UNKNOWN) return false;
    known = known == NOTHING ? made : UNKNOWN;
    return true;
}

}  // namespace

void find_array_types(methodinformation *minfo) {
    minfo->array_types = nullptr;
    if (!(minfo->contents & CONTENTS_ARRAYCOPY) || minfo->option_b & B_NINLINE_ARRAYCOPY) return;
    auto *locals = wmem_new<array_name>(minfo->wsid, minfo->nlocals);
    enter_parameters(minfo, locals);
    until_stable(reachable_blocks(minfo), [&](const bbattribute *bb) {
        bool changed = false;
        for (int i = 0; i < bb->n_code; ++i) {
            const int opc = Get_OPC(bb->code[i]);
            if (opc == OPC_ASTORE || opc == OPC_STLD) changed |= note_store(minfo, bb, i, locals);
        }
        return changed;
    });
    minfo->array_types = locals;
}

void note_array_type(methodinformation *minfo, const bbattribute *bb, stackmap_entry *entry) {
    if (!minfo->array_types) return;
    // An entry of the constant pool means nothing in a block of another class.
    const cattr *producer = *entry->org_pc;
    const bool is_near = entry->org_pc >= bb->code && entry->org_pc < bb->code + bb->n_code;
    if (!is_near && (Get_OPC(producer) == OPC_CHECKCAST || Get_OPC(producer) == OPC_MULTIANEWARRAY)) return;
    const array_name type =
        type_made(minfo, bb, producer, static_cast<const array_name *>(minfo->array_types));
    if (!type.text) return;
    auto *info = wmem_new<stackmap_info>(minfo->wsid);
    info->kind = SMI_SIGNATURE;
    info->length = type.length;
    info->data = const_cast<char *>(type.text);
    entry->info = info;
}
