// Type tests of compiled code: instanceof, checkcast, and stores into arrays of references.

#include <cstddef>
#include <cstdio>
#include <cstring>

#include "machine/link_vector.h"
#include "runtime/runtime.h"
#include "trace/trace.h"

// resolution_gates.S finds the channel and the tables of interfaces by these numbers.
static_assert(TRACE_RT * sizeof *trace_channel == 16);
static_assert(sizeof(interfaceentry) == 8 && offsetof(interfacetable, entries) == 4);

namespace {

bool array_is_kind_of(Object *array, const ClassClass *of) {
    if (of == *vm.class_Object) return true;
    if (!of->element_type) {
        return !std::strcmp(of->name, "java/lang/Cloneable") ||
               !std::strcmp(of->name, "java/io/Serializable");
    }
    if (array_type(array) != of->element_type) return false;
    return !of->element || vm.is_kind_of(element_class(array), of->element, vm.current_ee());
}

bool implements(const ClassClass *cb, const ClassClass *interface) {
    for (int i = 0; i < cb->interfaces->count; ++i)
        if (cb->interfaces->entries[i].interface == interface) return true;
    return cb == interface;
}

bool extends(const ClassClass *cb, const ClassClass *of) {
    while (cb && cb != of) cb = cb->superclass;
    return cb;
}

// The class keeps the answer in `note`, where compiled code looks first.
bool is_instance(Object *o, const ClassClass *of, const ClassClass *ClassClass::*note) {
    if (is_array(o)) return array_is_kind_of(o, of);
    ClassClass *cb = class_of(o);
    const bool fits = is_interface(of) ? implements(cb, of) : extends(cb, of);
    if (fits) cb->*note = of;
    return fits;
}

// Texts are composed out of line: compiled code has made sure of 8 KB of stack alone, and who goes on after a
// test must not have reached the guard zone.
[[gnu::noinline]] void print_test(const char *operation, bool answer, Object *o, const ClassClass *of) {
    char name[CLASS_NAME_SIZE];
    const char *kind = !o ? "NULL" : is_array(o) ? "ARRAY" : is_interface(of) ? "INTERFACE" : "NORMAL";
    print_rtfile("%s %s (%s) [= %s (%s)\n", operation, answer ? "SUCCESS" : "FAIL",
                 o ? class_name(o, name, sizeof name) : "NULL", kind, of->name);
}

[[gnu::noinline]] void signal_failed_cast(Object *o) {
    char name[CLASS_NAME_SIZE], text[CLASS_NAME_SIZE];
    vm.signal_error(vm.current_ee(), "java/lang/ClassCastException",
                    vm.class_text(class_name(o, name, sizeof name), text, sizeof text));
}

// Passes the answer on.
bool traced(const char *operation, bool answer, Object *o, const ClassClass *of) {
    if (trace_channel[TRACE_RT]) print_test(operation, answer, o, of);
    return answer;
}

}  // namespace

const char *class_name(Object *o, char *buf, int size) {
    if (!is_array(o)) return class_of(o)->name;
    if (array_type(o) != T_OBJECT) {
        std::snprintf(buf, size, "[%c", "ZCFDBSIJ"[array_type(o) - T_BOOLEAN]);
    } else {
        const char *element = element_class(o)->name;
        std::snprintf(buf, size, *element == '[' ? "[%s" : "[L%s;", element);
    }
    return buf;
}

extern "C" {

VREG int jit_is_instance_of(Object *o, ClassClass *of) {
    return traced("INSTANCEOF", o && is_instance(o, of, &ClassClass::found_as), o, of);
}

// `element`: the class of the array's elements.
VREG int jit_aastore_is_instance_of(Object *value, ClassClass *element) {
    const bool fits = !value || is_instance(value, element, &ClassClass::stored_as);
    return traced("AASTORE", fits, value, element);
}

// 0 with ClassCastException pending.
VREG int cast_object(Object *o, ClassClass *of) {
    const bool fits = traced("CHECKCAST", !o || is_instance(o, of, &ClassClass::found_as), o, of);
    if (!fits) signal_failed_cast(o);
    return fits;
}

// Whether the receiver has the method at its slot for which the call was compiled.
VREG void check_invokevirtual(const methodblock *expected, const Object *receiver) {
    const char *class_name = expected->fb.clazz->name;
    if (!receiver) {
        return print_codefile(
            "***** check_invokevirtual: a method %s/%s is going to be called, but the object reference is "
            "null.\n",
            class_name, expected->fb.name);
    }
    const methodblock *found = receiver->methods->methods[expected->fb.u.offset];
    if (!std::strcmp(found->fb.name, expected->fb.name)) return;
    std::fprintf(stderr, "illegal invokevirtual (caller=%s/%s, callee=%s/%s)\n", class_name,
                 expected->fb.name, found->fb.clazz->name, found->fb.name);
    jit_assert(!"validity");
}
}
