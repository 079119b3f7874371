// The slow half of the way from an instruction's operands to members, and the errors on it.

#include "host/members.h"

namespace host {

namespace {

// The texts are those of compiled code: a program prints the same whoever runs it.

std::nullptr_t fail_kind(const fieldblock *member, ExecEnv *ee) {
    bool is_method = *member->signature == '(';
    std::string text = dotted_name(member->clazz) + (is_method ? ": method " : ": field ") + member->name +
                       (is_method ? member->signature : "") +
                       (member->access & ACC_STATIC ? " did not" : "") + " used to be static";
    throw_error(ee, "java/lang/IncompatibleClassChangeError", text.c_str());
    return nullptr;
}

std::nullptr_t fail_final(const fieldblock *fb, ExecEnv *ee) {
    std::string text = dotted_name(fb->clazz) + ": field " + fb->name + " is final";
    throw_error(ee, "java/lang/IllegalAccessError", text.c_str());
    return nullptr;
}

}  // namespace

fieldblock *prepare_field(ClassClass *cb, int index, bool want_static, bool store, ExecEnv *ee) {
    cp_item *cp = cb->constantpool;
    if (!resolve(cp, index, ee, 1 << CONSTANT_Fieldref)) return nullptr;
    fieldblock *fb = cp[index].fb;
    if (!(fb->access & ACC_STATIC) == want_static) return fail_kind(fb, ee);
    if (store && (fb->access & ACC_FINAL) && fb->clazz != cb) return fail_final(fb, ee);
    return !want_static || init_class(fb->clazz, ee) ? fb : nullptr;
}

methodblock *prepare_method(ClassClass *cb, int index, int tag, bool want_static, ExecEnv *ee) {
    cp_item *cp = cb->constantpool;
    if (!resolve(cp, index, ee, 1 << tag)) return nullptr;
    methodblock *mb = cp[index].mb;
    if (!is_static(mb) == want_static) return fail_kind(&mb->fb, ee);
    return !want_static || init_class(mb->fb.clazz, ee) ? mb : nullptr;
}

methodblock *find_implementation(const Object *receiver, methodblock *mb, ExecEnv *ee) {
    const ClassClass *interface = mb->fb.clazz;
    if (!is_interface(interface)) return find_virtual(receiver, mb);  // one of java/lang/Object's
    const ClassClass *cb = class_of_object(receiver);
    for (int i = 0; i < cb->interfaces->count; ++i) {
        const interfaceentry &entry = cb->interfaces->entries[i];
        if (entry.interface == interface) return cb->cbMethodTable->methods[entry.slots[mb->fb.u.offset]];
    }
    std::string text = "class " + dotted_name(cb) + " does not implement interface " + dotted_name(interface);
    throw_error(ee, "java/lang/IncompatibleClassChangeError", text.c_str());
    return nullptr;
}

Object *new_instance(ClassClass *cb, ExecEnv *ee) {
    if (cb->access & (ACC_ABSTRACT | ACC_INTERFACE)) {
        throw_error(ee, "java/lang/InstantiationError", dotted_name(cb).c_str());
        return nullptr;
    }
    return is_initialized(cb) || init_class(cb, ee) ? new_object(cb, ee) : nullptr;
}

const exceptiontable *find_handler(const methodblock *mb, int pc, ExecEnv *ee) {
    for (int i = 0; i < mb->interpreter_table_length; ++i) {
        const exceptiontable *e = mb->interpreter_table + i;
        if (pc < e->start_pc || pc > e->end_pc) continue;
        if (e->catchType == 0) return e;
        // A class that is not loaded yet cannot be one of the exception's.
        const char *name = catch_name(mb->fb.clazz->constantpool, e->catchType);
        for (ClassClass *cb = class_of_object(ee->exception); cb; cb = cb->superclass) {
            if (strcmp(cb->name, name) == 0) return e;
        }
    }
    return nullptr;
}

void fail_index(int index, ExecEnv *ee) {
    throw_error(ee, "java/lang/ArrayIndexOutOfBoundsException", std::to_string(index).c_str());
}

void fail_cast(const Object *o, ExecEnv *ee) {
    throw_error(ee, "java/lang/ClassCastException", dotted_name(class_of_object(o)).c_str());
}

}  // namespace host
