// The range of an int, and the class that a reference must belong to, as fields, parameters and results
// declare them; and what stores into arrays of references gain by it.
//
// A byte is a byte: source compilers convert what is stored, passed or returned, and the machine what C code
// hands over.
//
// Whoever looks at the value again trusts the declared classes, too, but for interfaces: a class file may
// pass any object for one, so a value of one is tested.

#include <cstring>
#include <string>

#include "hierarchy/hierarchy.h"
#include "machine/link_vector.h"
#include "memory/pool.h"
#include "values/facts.h"

namespace {

const ClassClass *innermost_element(const ClassClass *cb) {
    while (cb->element) cb = cb->element;
    return cb;
}

// What stands in the signature of a member of `user`. Null: the class is not loaded, or a loader decides what
// the name means.
const ClassClass *class_in_signature(const char *signature, const ClassClass *user) {
    if (user->loader) return nullptr;
    const char *element = signature + std::strspn(signature, "["), *end = element + 1;
    if (*element == 'L') {
        end = std::strchr(element, ';') + 1;
        const ClassClass *cb = loaded_class(element + 1, end - 1);
        if (!cb || element == signature) return cb;
    }
    return vm.find_class(std::string(signature, end).c_str(), vm.current_ee());
}

const ClassClass *class_of_arrays(const ClassClass *element) {
    const std::string name = element->name;
    return class_in_signature((element->element_type ? "[" + name : "[L" + name + ";").c_str(), element);
}

const ClassClass *class_of_elements(const value_class *array) {
    return array && array->at_most ? array->at_most->element : nullptr;
}

// No other class's arrays can pass for arrays of this one.
bool has_no_subclass(const ClassClass *cb) {
    const ClassClass *element = innermost_element(cb);
    return element->access & ACC_FINAL;
}

}  // namespace

const ClassClass *class_pushed(const value_walk &walk, const cattr *c) {
    if (Is_UnResolve(c)) return nullptr;
    switch (Get_OPC(c)) {
        case OPC_NEW:
            return static_cast<const ClassClass *>(c->resolved);
        case OPC_SCONST:
            return *vm.class_String;
        case OPC_ANEWARRAY:
            return class_of_arrays(static_cast<const ClassClass *>(c->resolved));
        case OPC_NEWARRAY:
            return class_in_signature(array_made(walk.bb, c).text, walk.minfo->mb->fb.clazz);
        case OPC_MULTIANEWARRAY:
        case OPC_CHECKCAST:
            return walk.bb->mb->fb.clazz->constantpool[c->index].clazz;
        case OPC_AALOAD:
            return class_of_elements(walk.value_of(walk.top(1)).type);
        case OPC_AGETFIELD:
        case OPC_AGETSTATIC: {
            const auto *fb = static_cast<const fieldblock *>(c->resolved);
            return class_in_signature(fb->signature, fb->clazz);
        }
        case OPC_AINVOKE: {
            const fieldblock &fb = static_cast<const methodblock *>(c->resolved)->fb;
            return class_in_signature(std::strchr(fb.signature, ')') + 1, fb.clazz);
        }
        default:
            return nullptr;
    }
}

int_range range_pushed(const cattr *c) {
    if (!c->resolved) return {};
    return range_of_type(Get_OPC(c) == OPC_IINVOKE
                             ? static_cast<const methodblock *>(c->resolved)->result_type
                             : *static_cast<const fieldblock *>(c->resolved)->signature);
}

void enter_parameters(const methodinformation *minfo, known_facts &facts) {
    if (Is_transfer_point_minfo(minfo)) return;
    const ClassClass *user = minfo->mb->fb.clazz;
    const auto enter_class = [&](int local, const ClassClass *cb) {
        if (!cb) return;
        auto *type = wmem_new<value_class>(minfo->wsid_local);
        *type = {array_named(cb->name), cb, false};
        facts.locals[local].type = type;
    };
    const bool wants_classes = minfo->contents & CONTENTS_REFERENCE_STORE;
    int local = !is_static(minfo->mb);
    if (local == 1 && wants_classes) enter_class(0, user);
    for (const char *p = minfo->mb->fb.signature + 1; *p != ')'; ++p) {
        const bool is_wide = *p == 'J' || *p == 'D';
        facts.locals[local].range = range_of_type(*p);
        if (wants_classes && (*p == 'L' || *p == '[')) enter_class(local, class_in_signature(p, user));
        local += 1 + is_wide;
        p += std::strspn(p, "[");
        if (*p == 'L') p = std::strchr(p, ';');
    }
}

void note_element_class(const value_walk &walk, cattr *store) {
    const value_class *array = walk.value_of(walk.top(2)).type, *value = walk.value_of(walk.top()).type;
    const bool is_null = value && value->array.length == 0;
    const ClassClass *element = class_of_elements(array);
    if (is_null) store->attr |= CATTR_NO_TYPECHECK;
    if (is_null || !element) return;
    const auto takes_value = [&] {
        if (!value || !value->at_most || is_interface(innermost_element(value->at_most))) return false;
        return vm.is_kind_of(const_cast<ClassClass *>(value->at_most), const_cast<ClassClass *>(element),
                             vm.current_ee()) != 0;
    };
    if (element != *vm.class_Object && !takes_value()) return;
    store->resolved = const_cast<ClassClass *>(element);
    if (array->is_exact || has_no_subclass(element)) store->attr |= CATTR_NO_TYPECHECK;
}
