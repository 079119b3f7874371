// Lays out a class whose superclass and interfaces are loaded: fields, constants, method table, interface
// table.

#include <algorithm>
#include <cstring>
#include <mutex>
#include <unordered_map>
#include <vector>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

namespace {

interfacetable no_interfaces;

[[noreturn]] void refuse(const char *error, const ClassClass *cb, const std::string &why) {
    throw BadClass{error, std::string(cb->name) + ": " + why};
}

void check_parents(const ClassClass *cb, ClassClass **interfaces) {
    const ClassClass *super = cb->superclass;
    if (super && is_interface(super) && !is_interface(cb)) {
        refuse("java/lang/IncompatibleClassChangeError", cb,
               std::string("superclass ") + super->name + " is an interface");
    }
    if (super && (super->access & ACC_FINAL))
        refuse(VERIFY_ERROR, cb, std::string("superclass ") + super->name + " is final");
    if (super && !may_access(const_cast<ClassClass *>(cb), cb->superclass)) {
        refuse("java/lang/IllegalAccessError", cb,
               std::string("superclass ") + super->name + " is not accessible");
    }
    int depth = 0;
    for (const ClassClass *above = super; above; above = above->superclass) ++depth;
    if (depth > MOST_SUPERCLASSES) refuse("java/lang/StackOverflowError", cb, "too many superclasses");
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        if (!is_interface(interfaces[i])) {
            refuse("java/lang/IncompatibleClassChangeError", cb,
                   std::string(interfaces[i]->name) + " is no interface");
        }
    }
}

// The value of a string constant stays the index of the pool entry: initialisation makes the string, since
// the first classes are linked before there are any.
void set_constant(ClassClass *cb, fieldblock *fb, int64_t **wide) {
    int index = fb->u.static_value;
    if (is_wide(fb->signature)) {
        fb->u.static_address = *wide;
        if (index) memcpy(*wide, &cb->constantpool[index], 8);
        ++*wide;
    } else if (index && *fb->signature != 'L') {
        fb->u.static_value = cb->constantpool[index].i;
    }
}

void lay_out_fields(ClassClass *cb) {
    int size = cb->superclass ? cb->superclass->instance_size : 0;
    int n_wide = 0;
    for (fieldblock *fb = cb->fields; fb < cb->fields + cb->fields_count; ++fb) {
        if (fb->access & ACC_STATIC) {
            n_wide += is_wide(fb->signature);
        } else {
            if (is_wide(fb->signature) && fb->access & ACC_VOLATILE) size = (size + 7) & -8;  // goes at once
            fb->u.offset = size;
            size += is_wide(fb->signature) ? 8 : 4;
        }
    }
    cb->instance_size = size;
    int64_t *wide = allocate<int64_t>(n_wide);
    cb->statics = wide;
    for (fieldblock *fb = cb->fields; fb < cb->fields + cb->fields_count; ++fb) {
        if (fb->access & ACC_STATIC) set_constant(cb, fb, &wide);
    }
}

bool is_virtual(const methodblock *mb) {
    return !(mb->fb.access & (ACC_STATIC | ACC_PRIVATE)) && mb->fb.name[0] != '<';
}

// Every interface of the class with those that it extends, the superclass's first and in its order.
std::vector<ClassClass *> all_interfaces(const ClassClass *cb, ClassClass **interfaces) {
    std::vector<ClassClass *> all;
    auto add = [&](ClassClass *interface) {
        for (ClassClass *known : all) {
            if (known == interface) return;
        }
        all.push_back(interface);
    };
    auto add_table = [&](const ClassClass *of) {
        for (int i = 0; i < of->interfaces->count; ++i) add(of->interfaces->entries[i].interface);
    };
    if (cb->superclass) add_table(cb->superclass);
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        add_table(interfaces[i]);
        add(interfaces[i]);
    }
    return all;
}

// Slot of the class's table that holds this method, 0 = none.
int find_slot(const ClassClass *cb, uint32_t id) {
    for (int slot = cb->cbMethodTableSize - 1; slot > 0; --slot) {
        if (cb->cbMethodTable->methods[slot]->fb.ID == id) return slot;
    }
    return 0;
}

// Interface dispatch wants a slot for every interface method: what the class neither declares nor inherits
// becomes an abstract method of its own.
void add_undeclared_methods(ClassClass *cb, const std::vector<ClassClass *> &interfaces) {
    std::vector<methodblock> added;
    auto declared = [&](uint32_t id) {
        for (int i = 0; i < cb->cbMethodsCount; ++i) {
            if (cb->methods[i].fb.ID == id && is_virtual(&cb->methods[i])) return true;
        }
        for (const methodblock &mb : added) {
            if (mb.fb.ID == id) return true;
        }
        return cb->superclass && find_slot(cb->superclass, id) != 0;
    };
    size_t inherited = cb->superclass ? cb->superclass->interfaces->count : 0;
    for (size_t k = inherited; k < interfaces.size(); ++k) {
        for (int i = 0; i < interfaces[k]->cbMethodsCount; ++i) {
            const methodblock &mb = interfaces[k]->methods[i];
            if (!is_virtual(&mb) || declared(mb.fb.ID)) continue;
            // What the compiler keeps in the interface's stays there.
            methodblock &own = added.emplace_back();
            own.fb = mb.fb;
            own.fb.clazz = cb;
            own.args_size = mb.args_size;
            own.result_type = mb.result_type;
        }
    }
    if (added.empty()) return;
    if (cb->cbMethodsCount + added.size() > 65535) refuse(CLASS_FORMAT_ERROR, cb, "too many methods");
    methodblock *methods = allocate<methodblock>(cb->cbMethodsCount + added.size());
    std::copy_n(cb->methods, cb->cbMethodsCount, methods);
    std::copy(added.begin(), added.end(), methods + cb->cbMethodsCount);
    cb->methods = methods;
    cb->cbMethodsCount += added.size();
}

void build_method_table(ClassClass *cb) {
    const ClassClass *super = cb->superclass;
    int inherited = super ? super->cbMethodTableSize : 1, size = inherited;
    methodtable *table = allocate_method_table(inherited + cb->cbMethodsCount);
    if (super) std::copy_n(super->cbMethodTable->methods, inherited, table->methods);
    table->classdescriptor = cb;
    for (methodblock *mb = cb->methods; mb < cb->methods + cb->cbMethodsCount; ++mb) {
        mb->fb.u.offset = 0;
        if (!is_virtual(mb)) continue;
        for (int slot = 1; slot < inherited; ++slot) {
            const methodblock *old = super->cbMethodTable->methods[slot];
            if (old->fb.ID != mb->fb.ID) continue;
            if (!(old->fb.access & (ACC_PUBLIC | ACC_PROTECTED)) && !same_package(cb, old->fb.clazz))
                continue;
            if (old->fb.access & ACC_FINAL) {
                refuse(VERIFY_ERROR, cb,
                       std::string("overrides the final method ") + mb->fb.name + mb->fb.signature);
            }
            table->methods[slot] = mb;
            mb->fb.u.offset = slot;
        }
        if (mb->fb.u.offset == 0) {
            table->methods[size] = mb;
            mb->fb.u.offset = size++;
        }
    }
    if (size > 65535) refuse(CLASS_FORMAT_ERROR, cb, "too many methods");
    cb->cbMethodTable = table;
    cb->cbMethodTableSize = size;
}

void number_interface_methods(ClassClass *cb) {
    int index = 0;
    for (methodblock *mb = cb->methods; mb < cb->methods + cb->cbMethodsCount; ++mb) {
        mb->fb.u.offset = is_virtual(mb) ? index++ : 0;
    }
    cb->cbMethodTable = allocate_method_table(1);
    cb->cbMethodTable->classdescriptor = cb;
}

void build_interface_table(ClassClass *cb, const std::vector<ClassClass *> &interfaces) {
    if (interfaces.empty()) {
        cb->interfaces = &no_interfaces;
        return;
    }
    char *memory = allocate<char>(sizeof(int32_t) + interfaces.size() * sizeof(interfaceentry));
    cb->interfaces = reinterpret_cast<interfacetable *>(memory);
    cb->interfaces->count = static_cast<int32_t>(interfaces.size());
    for (size_t k = 0; k < interfaces.size(); ++k) {
        ClassClass *interface = interfaces[k];
        int32_t *slots = allocate<int32_t>(interface->cbMethodsCount);
        cb->interfaces->entries[k] = {interface, slots};
        if (is_interface(cb)) continue;
        for (int i = 0; i < interface->cbMethodsCount; ++i) {
            const methodblock &mb = interface->methods[i];
            if (is_virtual(&mb)) slots[mb.fb.u.offset] = find_slot(cb, mb.fb.ID);
        }
    }
}

void finish_methods(ClassClass *cb) {
    for (methodblock *mb = cb->methods; mb < cb->methods + cb->cbMethodsCount; ++mb) {
        mb->interpreter_table_length = mb->exception_table_length;
        exceptiontable *copy = allocate<exceptiontable>(mb->exception_table_length);
        std::copy_n(mb->exception_table, mb->exception_table_length, copy);
        mb->interpreter_table = copy;
        mb->invoker = mb->host_data = invoker_for(mb);
    }
}

}  // namespace

uint32_t member_id(const char *name, const char *signature) {
    static std::mutex lock;
    static std::unordered_map<std::string, uint32_t> ids;
    std::lock_guard guard(lock);
    return ids.try_emplace(std::string(name) + ' ' + signature, static_cast<uint32_t>(ids.size() + 1))
        .first->second;
}

void link_class(ClassClass *cb, ClassClass **interfaces) {
    check_parents(cb, interfaces);
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        int index = cb->implements[i];
        cb->constantpool[index].clazz = interfaces[i];
        cb->constantpool[0].types[index] |= CONSTANT_RESOLVED;
    }
    lay_out_fields(cb);
    std::vector<ClassClass *> all = all_interfaces(cb, interfaces);
    if (is_interface(cb)) {
        number_interface_methods(cb);
    } else {
        add_undeclared_methods(cb, all);
        build_method_table(cb);
    }
    build_interface_table(cb, all);
    finish_methods(cb);
}

}  // namespace host
