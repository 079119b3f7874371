// Resolves constant-pool entries, with the checks of access that the language asks for.
//
// An entry is written once, its value before its type byte, under the pool's lock: the compiler reads
// unresolved entries under it.
//
// With MORAV_RESOLVE=late in the environment a running compile resolves nothing: compiled code then has to do
// it all itself, which is what its resolvers want tested.

#include <cstdlib>
#include <cstring>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

namespace {

// Copies the entry. False: it is resolved, perhaps by another thread just now.
bool read_unresolved(cp_item *cp, int index, cp_item *entry) {
    ClassClass *cb = pool_class(cp);
    lock_constant_pool(cb);
    bool resolved = cp_resolved(cp, index);
    *entry = cp[index];
    unlock_constant_pool(cb);
    return !resolved;
}

bool fail(ExecEnv *ee, const char *error, const std::string &text) {
    throw_error(ee, error, text.c_str());
    return false;
}

bool find_entry_class(cp_item *cp, int index, ExecEnv *ee, ClassClass **found) {
    cp_item entry;
    if (!read_unresolved(cp, index, &entry)) {
        *found = entry.clazz;
        return true;
    }
    *found = find_class(cp[entry.i].text, ee);
    if (!*found) return false;
    if (may_access(pool_class(cp), *found)) return true;
    return fail(ee, "java/lang/IllegalAccessError", dotted_name(*found));
}

// Private members only in their class, protected ones also in subclasses, others in the package.
bool may_use(ClassClass *from, const fieldblock *member) {
    ClassClass *of = member->clazz;
    if ((member->access & ACC_PUBLIC) || from == of) return true;
    if (member->access & ACC_PRIVATE) return false;
    return same_package(from, of) || ((member->access & ACC_PROTECTED) && is_subclass(from, of));
}

bool find_member(cp_item *cp, int index, uint32_t entry, ExecEnv *ee, void **found) {
    ClassClass *cb;
    if (!find_entry_class(cp, entry >> 16, ee, &cb)) return false;
    uint32_t name_type = cp[entry & 0xFFFF].u;
    const char *name = cp[name_type >> 16].text, *signature = cp[name_type & 0xFFFF].text;
    int tag = cp_tag(cp, index);
    std::string text = dotted_name(cb) + "." + name;
    fieldblock *member;
    if (tag == CONSTANT_Fieldref) {
        member = find_field(cb, name, signature);
        if (!member) return fail(ee, "java/lang/NoSuchFieldError", text);
    } else {
        if (tag == CONSTANT_InterfaceMethodref && !is_interface(cb)) {
            return fail(ee, "java/lang/IncompatibleClassChangeError", dotted_name(cb) + " is no interface");
        }
        methodblock *mb = find_method(cb, name, signature);
        // A constructor is not inherited.
        if (!mb || (*name == '<' && mb->fb.clazz != cb))
            return fail(ee, "java/lang/NoSuchMethodError", text + signature);
        if (tag == CONSTANT_Methodref && is_interface(mb->fb.clazz)) {
            return fail(ee, "java/lang/IncompatibleClassChangeError", dotted_name(cb) + " is an interface");
        }
        member = &mb->fb;
    }
    if (!may_use(pool_class(cp), member)) return fail(ee, "java/lang/IllegalAccessError", text);
    *found = member;
    return true;
}

bool refuses_compile(const ExecEnv *ee) {
    static const char *const when = getenv("MORAV_RESOLVE");
    return when && strcmp(when, "late") == 0 && ee->compile_frames;
}

}  // namespace

const char *catch_name(cp_item *cp, int index) {
    cp_item entry;
    return read_unresolved(cp, index, &entry) ? cp[entry.i].text : entry.clazz->name;
}

bool resolve(cp_item *cp, int index, ExecEnv *ee, int mask) {
    int tag = cp_tag(cp, index);
    if (!(mask >> tag & 1)) {
        return fail(
            ee, "java/lang/IncompatibleClassChangeError",
            dotted_name(pool_class(cp)) + ": constant " + std::to_string(index) + " is of another kind");
    }
    cp_item entry, value;
    if (cp_resolved(cp, index) || !read_unresolved(cp, index, &entry)) return true;
    if (refuses_compile(ee)) return fail(ee, "java/lang/NoClassDefFoundError", "not while compiling");
    switch (tag) {
        case CONSTANT_Class:
            if (!find_entry_class(cp, index, ee, &value.clazz)) return false;
            break;
        case CONSTANT_String:
            value.string = make_string(cp[entry.i].text, ee);
            if (value.string) value.string = intern_string(value.string, ee);
            if (!value.string) return false;
            break;
        case CONSTANT_Fieldref:
        case CONSTANT_Methodref:
        case CONSTANT_InterfaceMethodref:
            if (!find_member(cp, index, entry.u, ee, &value.p)) return false;
            break;
        default:
            return true;  // plain values
    }
    ClassClass *cb = pool_class(cp);
    lock_constant_pool(cb);
    if (!cp_resolved(cp, index)) {
        cp[index] = value;
        __atomic_or_fetch(&cp[0].types[index], CONSTANT_RESOLVED, __ATOMIC_SEQ_CST);
    }
    unlock_constant_pool(cb);
    return true;
}

}  // namespace host
