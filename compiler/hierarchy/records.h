// What the hierarchy keeps of each class. The records live until their class is unloaded; the monitor
// `cha_lock` guards all of them.
#pragma once

#include <algorithm>
#include <span>
#include <string_view>

#include "hierarchy/hierarchy.h"
#include "memory/code.h"
#include "memory/monitor.h"
#include "trace/assert.h"

extern Monitor cha_lock;

// An array that grows by half when it is full.
template <typename T>
struct cha_list {
    uint32_t max, n;
    T *entries;

    bool init(uint32_t size);  // false: no memory
    bool add(const T &entry);
    void remove(uint32_t i) { entries[i] = entries[--n]; }
    T *begin() const { return entries; }
    T *end() const { return entries + n; }
};

// A patch site in installed code.
struct cha_codeinfo {
    uint8_t *addr;
    const uint8_t *target;
    const methodblock *code_mb;
    const char *start;  // of the code, to tell it from a later one at the same place
};

// Code relies on it that no loaded class overrides the method.
struct cha_applies {
    cha_applies *next;
    bool valid;
    methodblock *mb;
    cha_list<cha_codeinfo> codeinfo;
};

struct cha_classinfo {
    bool has_other_loader;  // another loader has a class of the same name: nothing is bound any more
    cha_applies *ap_list;   // of the methods that the class declares
    ClassClass *cb;
    cha_list<cha_classinfo *> subclasses;  // of an interface: the classes and interfaces that name it
    uint32_t n_methods;
    uint32_t *mtable_bits;  // slots of the method table that the class fills itself, first slot highest
    uint32_t n_implements;  // of an interface: who carries it in its interface table
};

inline cha_classinfo *classinfo_of(const ClassClass *cb) {
    return static_cast<cha_classinfo *>(cb->cha_slot);
}
inline bool fills_slot(const cha_classinfo *cp, uint32_t slot) {
    jit_assert(slot < cp->n_methods);
    return cp->mtable_bits[slot / 32] << slot % 32 & 0x80000000;
}

// ---- classes.cpp
std::span<ClassClass *> classes_named(std::string_view name);  // one for each loader

// ---- binding.cpp
cha_applies *cha_find_applies(const methodblock *mb);
bool cha_register_codeinfo(const methodblock *mb, const cha_codeinfo &site);  // false: no memory
// Patches all code that relies on the record, and drops it. Gives the record that followed.
cha_applies *cha_remove_applies(ClassClass *cb, cha_applies *ap);
// The new class overrides methods of its superclass on which code relies: that code is patched.
void cha_check_by_current_hierarchy(const cha_classinfo *cp, ClassClass *super_cb);
// True when another loader has a class of this name. From now on nothing is bound to its methods.
bool cha_check_by_loaded_class(const ClassClass *cb);

// ---- only_targets.cpp
void cha_look_up_from_now_on(const methodblock *mb);  // a class overrides it

// ---- patch_sites.cpp
void cha_patch_code(const cha_codeinfo &site, const methodblock *callee);

template <typename T>
bool cha_list<T>::init(uint32_t size) {
    max = size;
    n = 0;
    entries = static_cast<T *>(jit_mem_alloc(size * sizeof(T), MEM_TABLE));
    return entries;
}

template <typename T>
bool cha_list<T>::add(const T &entry) {
    if (n == max) {
        const uint32_t larger = max * 3 / 2;
        auto *copy = static_cast<T *>(jit_mem_alloc(larger * sizeof(T), MEM_TABLE));
        if (!copy) return false;
        std::copy_n(entries, n, copy);
        jit_mem_free(entries);
        entries = copy;
        max = larger;
    }
    entries[n++] = entry;
    return true;
}
