// Enters each class that is loaded, and takes out those that are unloaded.
//
// A class is entered before its first instance exists, so whoever relies on "nobody overrides this method"
// can be told in time.

#include <algorithm>

#include "hierarchy/records.h"
#include "ir/options.h"
#include "trace/trace.h"

Monitor cha_lock;

static const char *superclass_name(const ClassClass *cb) {
    return cb->superclass ? cb->superclass->name : "";
}
static const char *kind_of(const ClassClass *cb) { return is_interface(cb) ? "IClass" : "Class"; }

std::span<ClassClass *> classes_named(std::string_view name) {
    struct Order {
        bool operator()(const ClassClass *cb, std::string_view text) const { return cb->name < text; }
        bool operator()(std::string_view text, const ClassClass *cb) const { return text < cb->name; }
    };
    const auto range = std::equal_range(*vm.classes, *vm.classes + *vm.n_classes, name, Order());
    return {range.first, range.second};
}

ClassClass *loaded_class(const char *name, const char *end) {
    ClassClass *found = nullptr;
    vm.classes_lock();
    for (ClassClass *cb : classes_named({name, end}))
        if (!cb->loader) found = cb;
    vm.classes_unlock();
    return found;
}

static cha_classinfo *cha_new_classinfo(ClassClass *cb) {
    auto *cp = static_cast<cha_classinfo *>(jit_mem_alloc(sizeof(cha_classinfo), MEM_TABLE));
    if (!cp) return nullptr;
    *cp = {};
    cp->cb = cb;
    if (!cp->subclasses.init(4)) {
        jit_mem_free(cp);
        return nullptr;
    }
    cb->cha_slot = cp;
    return cp;
}

static cha_classinfo *have_classinfo(ClassClass *cb) {
    return cb->cha_slot ? classinfo_of(cb) : cha_new_classinfo(cb);
}

static bool cha_init_bitvec(cha_classinfo *cp) {
    cp->n_methods = cp->cb->cbMethodTableSize;
    const uint32_t words = (cp->n_methods + 31) / 32;
    if (words == 0) return true;
    cp->mtable_bits = static_cast<uint32_t *>(jit_mem_alloc(4 * words, MEM_TABLE));
    if (cp->mtable_bits) std::fill_n(cp->mtable_bits, words, ~0u);
    return cp->mtable_bits;
}

// Another implementation ends every binding to the one before.
static void count_implementation(ClassClass *interface) {
    cha_classinfo *cp = classinfo_of(interface);
    jit_assert(is_interface(interface) && cp);
    ++cp->n_implements;
    print_genfile("  inc implementation count %d of %s\n", cp->n_implements, interface->name);
    if (cp->n_implements <= 1) return;
    for (cha_applies *ap = cp->ap_list; ap;) {
        print_genfile("  INVALIDATE: ap->mb=%s.%s\n", ap->mb->fb.name, ap->mb->fb.signature);
        ap = cha_remove_applies(interface, ap);
    }
}

static bool cha_add_implementation(cha_classinfo *cp) {
    const ClassClass *cb = cp->cb;
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        const ClassClass *interface = cb->constantpool[cb->implements[i]].clazz;
        cha_classinfo *interface_cp = classinfo_of(interface);
        jit_assert(is_interface(interface) && interface_cp);
        if (!interface_cp->subclasses.add(cp)) return false;
        print_genfile(
            is_interface(cb) ? "  add interface class to %s\n" : "  add implmementation class to %s\n",
            interface->name);
    }
    for (int i = 0; i < cb->interfaces->count; ++i) {
        ClassClass *interface = cb->interfaces->entries[i].interface;
        if (interface != cb) count_implementation(interface);
    }
    return true;
}

// Which slots of the method table are the class's own.
static void compare_method_tables(cha_classinfo *cp) {
    const ClassClass *cb = cp->cb, *super = cb->superclass;
    const int tbl_size = cb->cbMethodTableSize, stbl_size = super->cbMethodTableSize;
    print_genfile("  tbl_size=%d, stbl_size=%d\n", tbl_size, stbl_size);
    jit_assert(stbl_size <= tbl_size);
    int n_overridden = 0;
    for (int i = 0; i < tbl_size; ++i) {
        const methodblock *mb = cb->cbMethodTable->methods[i];
        const methodblock *inherited = i < stbl_size ? super->cbMethodTable->methods[i] : nullptr;
        if (i < stbl_size && mb == inherited) {
            cp->mtable_bits[i / 32] &= ~(0x80000000 >> i % 32);
        } else if (inherited) {
            print_genfile("  @override method: %s.%s [%s]\n", mb->fb.name, mb->fb.signature,
                          inherited->fb.clazz->name);
            ++n_overridden;
        } else {
            print_genfile("  @define method: %s.%s\n", mb->fb.name, mb->fb.signature);
        }
    }
    print_genfile("  $%d methods is overridden. %d methods is defined. %d (%d) methods are included\n",
                  n_overridden, tbl_size - stbl_size, cb->cbMethodsCount, tbl_size);
}

static int cha_add_class(ClassClass *cb) {
    const bool is_verified = cb->flags & CCF_VERIFIED;
    print_genfile("### Add %s%s : %s (->%s), cb=%x, cbLoader=%x\n", kind_of(cb), is_verified ? "" : " *",
                  cb->name, superclass_name(cb), word(cb), word(cb->loader));
    if (!is_verified) return 0;
    cha_classinfo *cp = have_classinfo(cb);
    if (!cp || !cha_init_bitvec(cp)) return 1;
    if (cb->superclass) {
        cha_classinfo *super_cp = have_classinfo(cb->superclass);
        if (!super_cp) return 1;
        if (!is_interface(cb) && !super_cp->subclasses.add(cp)) return 1;
        if (!cha_add_implementation(cp)) return 1;
        if (!is_interface(cb)) compare_method_tables(cp);
    } else {
        jit_assert(cb == *vm.class_Object);
    }
    if (!is_interface(cb)) {
        print_genfile("  ----- check by current hierachy -----\n");
        for (ClassClass *super = cb->superclass; super; super = super->superclass)
            cha_check_by_current_hierarchy(cp, super);
    }
    print_genfile("  ----- check by loaded class -----\n");
    if (cha_check_by_loaded_class(cb)) cp->has_other_loader = true;
    return 0;
}

const uint32_t *count_of_subclasses(const ClassClass *cb) {
    if (option_word_b & B_NCHA) return nullptr;
    MonitorGuard guard(cha_lock);
    return cb->cha_slot ? &classinfo_of(cb)->subclasses.n : nullptr;
}

// ---- The end of a class

static void remove_subclass(cha_classinfo *from, const cha_classinfo *cp) {
    cha_list<cha_classinfo *> &list = from->subclasses;
    print_genfile("  n_subclass=%d\n", list.n);
    jit_assert(list.n > 0);
    const uint32_t i = std::find(list.begin(), list.end(), cp) - list.begin();
    if (i == list.n) return;
    print_genfile("  found index=%d\n", i);
    list.remove(i);
}

// How many classes implement its interfaces stays as it was: too high a number only keeps calls from being
// bound.
static void cha_delete_class(ClassClass *cb) {
    print_genfile("### Delete %s : %s (->%s)\n", kind_of(cb), cb->name, superclass_name(cb));
    cha_classinfo *cp = classinfo_of(cb);
    if (!cp) return;
    for (cha_applies *ap = cp->ap_list, *next; ap; ap = next) {
        next = ap->next;
        jit_mem_free(ap->codeinfo.entries);
        jit_mem_free(ap);
    }
    if (cb->superclass && cb->superclass->cha_slot && !is_interface(cb))
        remove_subclass(classinfo_of(cb->superclass), cp);
    print_genfile("  cbImplementsCount(cb)=%d\n", cb->cbImplementsCount);
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        const ClassClass *interface = cb->constantpool[cb->implements[i]].clazz;
        if (!interface->cha_slot) continue;
        print_genfile("  ### Delete %s : %s (->%s)\n", kind_of(cb), cb->name, interface->name);
        remove_subclass(classinfo_of(interface), cp);
    }
    jit_mem_free(cp->subclasses.entries);
    jit_mem_free(cp->mtable_bits);
    jit_mem_free(cp);
    cb->cha_slot = nullptr;
}

// ---- The hooks

void cha_init_lock() { cha_lock.init(); }

int cha_load_class(ClassClass *cb) {
    if (option_word_b & B_NCHA) return 0;
    MonitorGuard guard(cha_lock);
    return cha_add_class(cb);
}

void cha_unload_class(ClassClass *cb) {
    if (option_word_b & B_NCHA) return;
    MonitorGuard guard(cha_lock);
    cha_delete_class(cb);
}
