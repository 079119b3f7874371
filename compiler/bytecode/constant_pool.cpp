// What the constant pool says of fields and methods, read without loading a class.
//
// Other threads resolve entries meanwhile. An unresolved entry is read again under the class's lock; names
// that the machine keeps in its name table are read under that table's monitor, after the lock is released.

#include <cstring>

#include "bytecode/front_end.h"
#include "ir/signature.h"
#include "machine/link_vector.h"

namespace {

struct cp_guard {
    cp_guard(ClassClass *cb, ExecEnv *ee) : cb(cb), ee(ee) { vm.cp_lock(cb, ee); }
    ~cp_guard() { vm.cp_unlock(cb, ee); }
    ClassClass *cb;
    ExecEnv *ee;
};

const char *utf8(const cp_item *cp, int index) {
    jit_assert(cp_tag(cp, index) == CONSTANT_Utf8);
    return cp[index].text;
}

const char *name_table_text(int id) {
    struct monitor_guard {
        monitor_guard() { vm.mon_enter(*vm.name_table_monitor); }
        ~monitor_guard() { vm.mon_exit(*vm.name_table_monitor); }
    } guard;
    return vm.id_text(*vm.name_table, id, 0);
}

// Both texts of a name-and-type entry.
struct name_type {
    const char *name, *type;
};
name_type read_name_type(ClassClass *cb, ExecEnv *ee, int index) {
    const cp_item *cp = cb->constantpool;
    jit_assert(cp_tag(cp, index) == CONSTANT_NameAndType);
    uint32_t both;
    {
        const cp_guard guard(cb, ee);
        both = cp[index].u;
        if (!cp_resolved(cp, index)) return {utf8(cp, both >> 16), utf8(cp, both & 0xFFFF)};
    }
    return {name_table_text(both >> 16), name_table_text(both & 0xFFFF)};
}

const char *class_entry_name(const cp_item *cp, int index) {
    jit_assert(cp_tag(cp, index) == CONSTANT_Class);
    if (!cp_resolved(cp, index)) return utf8(cp, cp[index].i);
    jit_assert(cp[index].clazz != nullptr);
    return cp[index].clazz->name;
}

// The class that a link-vector variable holds, by its name.
ClassClass *well_known_class(const char *name) {
    static const char prefix[] = "java/lang/";
    jit_assert(name != nullptr);
    if (std::strncmp(name, prefix, sizeof prefix - 1) != 0) return nullptr;
    const struct {
        const char *name;
        ClassClass **variable;
    } known[] = {
        {"Class", vm.class_Class},   {"Exception", vm.class_Exception},
        {"Object", vm.class_Object}, {"RuntimeException", vm.class_RuntimeException},
        {"String", vm.class_String}, {"Throwable", vm.class_Throwable},
    };
    for (const auto &k : known) {
        if (std::strcmp(name + sizeof prefix - 1, k.name) == 0) return *k.variable;
    }
    return nullptr;
}

}  // namespace

member_names get_memberref_names(ClassClass *cb, ExecEnv *ee, int index) {
    const cp_item *cp = cb->constantpool;
    uint32_t both;
    const char *class_name = nullptr;
    if (!cp_resolved(cp, index)) {
        const cp_guard guard(cb, ee);
        both = cp[index].u;
        if (!cp_resolved(cp, index)) class_name = class_entry_name(cp, both >> 16);
    }
    if (!class_name) {
        const fieldblock *fb = cp[index].fb;  // a method block begins with one too
        return {fb->name, fb->signature, fb->clazz->name};
    }
    const name_type texts = read_name_type(cb, ee, both & 0xFFFF);
    return {texts.name, texts.type, class_name};
}

char fieldref_type(ClassClass *cb, ExecEnv *ee, int index) {
    const cp_item *cp = cb->constantpool;
    jit_assert(cp_tag(cp, index) == CONSTANT_Fieldref);
    const char type = *get_memberref_names(cb, ee, index).signature;
    print_debugfile("*** FIELD INFO: return_TYPR=%c\n", type);
    return type;
}

int resolve_java_lang_methodref(ClassClass *caller, int index, const char *class_name, const char *name,
                                const char *signature, ExecEnv *ee) {
    jit_assert(0 < index && index < caller->constantpool_count);
    cp_item *cp = caller->constantpool;
    if (cp_resolved(cp, index)) return 1;
    if (cp_tag(cp, index) != CONSTANT_Methodref) return 0;
    const ClassClass *cb = well_known_class(class_name);
    if (!cb) return 0;
    for (methodblock *mb = cb->methods; mb != cb->methods + cb->cbMethodsCount; ++mb) {
        if (std::strcmp(mb->fb.name, name) != 0 || std::strcmp(mb->fb.signature, signature) != 0) continue;
        const cp_guard guard(caller, ee);
        if (!cp_resolved(cp, index)) {
            cp[index].mb = mb;  // before its mark: readers look at the mark without the lock
            __atomic_or_fetch(&cp[0].types[index], CONSTANT_RESOLVED, __ATOMIC_SEQ_CST);
        }
        return 1;
    }
    return 0;
}

int is_superclass_of(const ClassClass *candidate, const ClassClass *cb) {
    if (candidate == cb) return 1;
    if (!cb->superclass_name) return 0;
    for (const ClassClass *q = cb->superclass; q && q->superclass; q = q->superclass) {
        if (q == candidate) return 1;
        if (q == cb) return 0;
    }
    return 0;
}

char sig_return_type(const char *signature) {
    jit_assert(signature != nullptr && *signature == '(');
    const char *end = std::strchr(signature, ')');
    jit_assert(end != nullptr);
    jit_assert(end[1] != 0 && std::strchr("BCDFIJLSVZ[", end[1]) != nullptr);
    return end[1];
}

int sig_args_size(const methodinformation *minfo, const char *signature) {
    print_debugfile_minfo(minfo, "sig=%s, ", signature);
    int size = 0;
    for (char type : parameters(signature)) size += 1 + is_wide_type(type);
    print_debugfile_minfo(minfo, "size=%d\n", size);
    return size;
}
