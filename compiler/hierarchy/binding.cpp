// Whether a call has a single target, and which code relies on it.
//
// A positive answer leaves a record with the class that declares the method. Patch sites are hung on it, and
// it goes, with all of them patched, when a class is loaded that ends it.

#include "hierarchy/records.h"
#include "ir/options.h"
#include "memory/committed_code.h"
#include "trace/trace.h"

// Of a question that no compile asks nothing is traced.
#define trace(minfo, ...)                                   \
    do {                                                    \
        if (minfo) print_genfile_minfo(minfo, __VA_ARGS__); \
    } while (0)

// ================ Records of reliance

cha_applies *cha_find_applies(const methodblock *mb) {
    const cha_classinfo *cp = classinfo_of(mb->fb.clazz);
    cha_applies *ap = cp ? cp->ap_list : nullptr;
    while (ap && ap->mb->fb.ID != mb->fb.ID) ap = ap->next;
    if (ap && cp->has_other_loader) ap->valid = false;
    return ap;
}

static cha_applies *cha_new_applies(const methodinformation *minfo, methodblock *mb) {
    cha_classinfo *cp = classinfo_of(mb->fb.clazz);
    jit_assert(cp);
    auto *ap = static_cast<cha_applies *>(jit_mem_alloc(sizeof(cha_applies), MEM_TABLE));
    if (!ap) return nullptr;
    *ap = {cp->ap_list, true, mb, {}};
    if (!ap->codeinfo.init(8)) {
        jit_mem_free(ap);
        return nullptr;
    }
    cp->ap_list = ap;
    trace(minfo, "  add applies2set %s class to %s\n", mb->fb.name, mb->fb.clazz->name);
    return ap;
}

static cha_applies *have_applies(const methodinformation *minfo, methodblock *mb) {
    cha_applies *ap = cha_find_applies(mb);
    return ap ? ap : cha_new_applies(minfo, mb);
}

bool cha_register_codeinfo(const methodblock *mb, const cha_codeinfo &site) {
    cha_applies *ap = cha_find_applies(mb);
    jit_assert(ap && site.start);
    return ap->codeinfo.add(site);
}

// Code may be gone, and other code stand in its place.
static bool is_live(const cha_codeinfo &site) {
    const committed_code *code = find_committed_code(site.addr);
    return code && code->mb == site.code_mb && code->start == site.start;
}

static void cha_invalidate_codeinfo(cha_applies *ap) {
    static constexpr char banner[] = "############################################\n";
    print_genfile("%s", banner);
    for (const cha_codeinfo &site : ap->codeinfo) {
        if (!is_live(site)) continue;
        print_genfile("### INVALIDATE cp=0x%08x, [%08x] [%s/%s] ###\n", word(site.addr), word(site.target),
                      site.code_mb->fb.clazz->name, site.code_mb->fb.name);
        cha_patch_code(site, ap->mb);
    }
    print_genfile("%s", banner);
    jit_mem_free(ap->codeinfo.entries);
}

cha_applies *cha_remove_applies(ClassClass *cb, cha_applies *ap) {
    cha_applies **place = &classinfo_of(cb)->ap_list;
    while (*place && *place != ap) place = &(*place)->next;
    jit_assert(*place);
    cha_applies *next = *place = ap->next;
    cha_look_up_from_now_on(ap->mb);
    cha_invalidate_codeinfo(ap);
    jit_mem_free(ap);
    return next;
}

// ================ The questions

// What the classes below `cp` hold in the slot: the method that the class itself has there, or null.
static methodblock *search_override_method(const methodinformation *minfo, const cha_classinfo *cp,
                                           const methodblock *mb, int slot) {
    const ClassClass *cb = cp->cb;
    trace(minfo,
          "search_override_method: class=%s.%s (offset=%d, cb=%x, n_subclass=%d, has_other_loader=%d)\n",
          cb->name, mb->fb.name, slot, word(cb), cp->subclasses.n, cp->has_other_loader);
    if (cp->has_other_loader) return nullptr;
    jit_assert(!is_interface(cb) && slot < cb->cbMethodTableSize);
    for (const cha_classinfo *sub_cp : cp->subclasses) {
        trace(minfo, "  sub_class=%s\n", sub_cp->cb->name);
        if (fills_slot(sub_cp, slot) || !search_override_method(minfo, sub_cp, mb, slot)) return nullptr;
    }
    return cb->cbMethodTable->methods[slot];
}

methodblock *IsDirectBind(const methodinformation *minfo, methodblock *mb) {
    if (option_word_b & B_NCHA) return nullptr;
    jit_assert(mb);
    const fieldblock &fb = mb->fb;
    MonitorGuard guard(cha_lock);
    trace(minfo, "### IsDirectBind Class %s.%s (offset=%d, loader=%x)\n", fb.clazz->name, fb.name,
          fb.u.offset, word(fb.clazz->loader));
    if (const cha_applies *ap = cha_find_applies(mb)) {
        if (ap->valid)
            trace(minfo, "### Result: TRUE(0), mb=%s.%s\n", fb.clazz->name, fb.name);
        else
            trace(minfo, "### Result: FALSE(0)\n");
        return ap->valid ? mb : nullptr;
    }
    const cha_classinfo *cp = classinfo_of(fb.clazz);
    jit_assert(cp);
    methodblock *imb = search_override_method(minfo, cp, mb, fb.u.offset);
    if (!imb || !cha_new_applies(minfo, imb)) {
        trace(minfo, "### Result: FALSE(%d)\n", imb ? 2 : 1);
        return nullptr;
    }
    trace(minfo, "### Result: TRUE(1), imb=%s.%s\n", imb->fb.clazz->name, imb->fb.name);
    return imb;
}

// The class that alone implements the interface, by itself or through an interface that extends it.
static const cha_classinfo *search_implementation(const methodinformation *minfo, const cha_classinfo *cp,
                                                  int *n_impl) {
    while (true) {
        trace(minfo, "IClass=%s, n_impl=%d\n", cp->cb->name, cp->n_implements);
        const cha_classinfo *found = nullptr;
        for (const cha_classinfo *sub_cp : cp->subclasses) {
            const bool is_iclass = is_interface(sub_cp->cb);
            trace(minfo, "  %s=%s, n_impl=%d\n", is_iclass ? "sub_iclass" : "sub_class", sub_cp->cb->name,
                  sub_cp->n_implements);
            if (!is_iclass) return sub_cp;
            if (sub_cp->n_implements == 0) continue;
            if (sub_cp->n_implements > 1) return *n_impl = 2, nullptr;
            jit_assert(!found);
            found = sub_cp;
        }
        if (!found) return *n_impl = 0, nullptr;
        cp = found;
    }
}

static methodblock *search_implemetation_method(const methodinformation *minfo, const cha_classinfo *cp,
                                                const methodblock *intf_mb, int *n_impl) {
    jit_assert(is_interface(cp->cb) && cp->n_implements == 1);
    const cha_classinfo *impl_cp = search_implementation(minfo, cp, n_impl);
    if (!impl_cp) return nullptr;
    const ClassClass *cb = impl_cp->cb;
    trace(minfo, "  found implementation class = %s\n", cb->name);
    const interfaceentry *entry = cb->interfaces->entries, *end = entry + cb->interfaces->count;
    while (entry != end && entry->interface != intf_mb->fb.clazz) ++entry;
    jit_assert(entry != end);
    const int slot = entry->slots[intf_mb->fb.u.offset];
    jit_assert(slot >= 0 && slot < cb->cbMethodTableSize);
    methodblock *impl_mb = cb->cbMethodTable->methods[slot];
    jit_assert(impl_mb);
    trace(minfo, "  implementation class=%s, mb=%s[offset=%d]\n", cb->name, impl_mb->fb.name, slot);
    return impl_mb;
}

methodblock *IsDirectBindIntf(const methodinformation *minfo, methodblock *intf_mb, int *n_impl) {
    if (option_word_b & B_NCHA) return *n_impl = 2, nullptr;
    jit_assert(intf_mb);
    const ClassClass *interface = intf_mb->fb.clazz;
    MonitorGuard guard(cha_lock);
    const cha_classinfo *intf_cp = classinfo_of(interface);
    jit_assert(is_interface(interface) && intf_cp);
    *n_impl = intf_cp->n_implements;
    trace(minfo, "### IsDirectBindIntf Class %s.%s (intf_offset=%d, loader=%x, n_impl=%d)\n", interface->name,
          intf_mb->fb.name, intf_mb->fb.u.offset, word(interface->loader), *n_impl);
    if (*n_impl != 1) {
        trace(minfo, "### Result: FALSE(0)\n");
        return nullptr;
    }
    methodblock *impl = search_implemetation_method(minfo, intf_cp, intf_mb, n_impl);
    if (!impl) return nullptr;
    methodblock *omb = search_override_method(minfo, classinfo_of(impl->fb.clazz), impl, impl->fb.u.offset);
    cha_applies *ap = omb ? have_applies(minfo, omb) : nullptr;
    if (omb && !ap) {
        trace(minfo, "### Result: FALSE(2)\n");
        return nullptr;
    }
    if (!have_applies(minfo, intf_mb)) {
        trace(minfo, "### Result: FALSE(3)\n");
        if (ap) ap->valid = false;
        return nullptr;
    }
    if (omb)
        trace(minfo, "### Result: TRUE(4), imb=%s.%s\n", omb->fb.clazz->name, omb->fb.name);
    else
        trace(minfo, "### Result: FALSE(4)\n");
    return omb;
}

// ================ A class was loaded

void cha_check_by_current_hierarchy(const cha_classinfo *curr_cp, ClassClass *super_cb) {
    const cha_classinfo *super_cp = classinfo_of(super_cb);
    if (!super_cp) return;
    print_genfile("  curr_cb=%s, super_cb=%s, super_cp=%x, super_ap=%x\n", curr_cp->cb->name, super_cb->name,
                  word(super_cp), word(super_cp->ap_list));
    for (cha_applies *ap = super_cp->ap_list; ap;) {
        const fieldblock &fb = ap->mb->fb;
        print_genfile("    ap=%x, mb=%x, ap->mb=%s.%s\n", word(ap), word(ap->mb), fb.name, fb.signature);
        jit_assert(fb.u.offset != 0);
        if (!fills_slot(curr_cp, fb.u.offset)) {
            ap = ap->next;
            continue;
        }
        print_genfile("    INVALIDATE[%d]: ap->mb=%s/%s.%s\n", fb.u.offset, fb.clazz->name, fb.name,
                      fb.signature);
        ap = cha_remove_applies(super_cb, ap);
    }
}

bool cha_check_by_loaded_class(const ClassClass *cb) {
    bool found = false;
    for (const ClassClass *other : classes_named(cb->name)) {
        if (other->loader == cb->loader) continue;
        found = true;
        cha_classinfo *cp = classinfo_of(other);
        if (!cp) continue;
        if (!is_interface(other))
            for (ClassClass *c = cp->cb; c; c = c->superclass) cha_check_by_current_hierarchy(cp, c);
        cp->has_other_loader = true;
    }
    return found;
}
