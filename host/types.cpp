// Questions about classes and their members: kinship, access, look-up by name and signature.

#include <cstring>

#include "host/loader.h"

namespace host {

// Kinship is settled by walking superclass links and scanning each class's flat interface table.
// This chain walk, where a class counts as its own subclass and null as nobody's, also serves
// is_kind_of and is_super_call. The two look-ups turn name and signature into one number and
// compare only that.
bool is_subclass(ClassClass *cb, ClassClass *of) {
    for (; cb; cb = cb->superclass) {
        if (cb == of) return true;
    }
    return false;
}

bool is_kind_of(ClassClass *cb, ClassClass *of) {
    if (cb == of || of == class_Object) return true;
    if (cb->element_type) {
        if (of->element_type) {
            // Each call strips one dimension: String[][] is an Object[] because String[] is an
            // Object. Primitive arrays have element 0, so int[] matches int[] only through the
            // identity test above.
            return cb->element && of->element && is_kind_of(cb->element, of->element);
        }
        return strcmp(of->name, "java/lang/Cloneable") == 0 || strcmp(of->name, "java/io/Serializable") == 0;
    }
    if (!is_interface(of)) return is_subclass(cb, of);
    const interfacetable *table = cb->interfaces;
    for (int i = 0; i < table->count; ++i) {
        if (table->entries[i].interface == of) return true;
    }
    return false;
}

bool same_package(const ClassClass *a, const ClassClass *b) {
    const char *end_a = strrchr(a->name, '/'), *end_b = strrchr(b->name, '/');
    // For java/lang/String the length is 9. Comparing lengths first keeps java/lang from matching
    // the start of java/language; without a slash it is 0.
    size_t length = end_a ? end_a - a->name : 0;
    return length == static_cast<size_t>(end_b ? end_b - b->name : 0) &&
           memcmp(a->name, b->name, length) == 0;
}

// An array is judged by its innermost element class; a primitive array has none, so its own record
// decides.
bool may_access(ClassClass *from, ClassClass *to) {
    while (to->element) to = to->element;
    return (to->access & ACC_PUBLIC) || from == to || same_package(from, to);
}

bool is_super_call(ClassClass *current, methodblock *mb) {
    return !(mb->fb.access & (ACC_PRIVATE | ACC_STATIC)) && mb->fb.name[0] != '<' &&
           current != mb->fb.clazz && is_subclass(current, mb->fb.clazz);
}

fieldblock *find_field(ClassClass *cb, const char *name, const char *signature) {
    uint32_t id = member_id(name, signature);
    auto own = [id](ClassClass *c) -> fieldblock * {
        for (fieldblock *fb = c->fields; fb < c->fields + c->fields_count; ++fb) {
            if (fb->ID == id) return fb;
        }
        return nullptr;
    };
    for (ClassClass *c = cb; c; c = c->superclass) {
        if (fieldblock *fb = own(c)) return fb;
        // Those of its own interfaces hide the superclass's. Each interface stands behind those it extends.
        const int inherited = c->superclass ? c->superclass->interfaces->count : 0;
        // The table begins with the superclass's entries: with 2 inherited of 5, this visits 4, 3,
        // 2 and leaves the rest to the superclass's turn.
        for (int i = c->interfaces->count - 1; i >= inherited; --i) {
            if (fieldblock *fb = own(c->interfaces->entries[i].interface)) return fb;
        }
    }
    return nullptr;
}

methodblock *find_method(ClassClass *cb, const char *name, const char *signature) {
    uint32_t id = member_id(name, signature);
    auto own = [id](ClassClass *c) -> methodblock * {
        for (methodblock *mb = c->methods; mb < c->methods + c->cbMethodsCount; ++mb) {
            if (mb->fb.ID == id) return mb;
        }
        return nullptr;
    };
    for (ClassClass *c = cb; c; c = c->superclass) {
        if (methodblock *mb = own(c)) return mb;
    }
    // Interface tables are searched only when cb is itself an interface, and after its superclass
    // chain.
    for (int i = 0; is_interface(cb) && i < cb->interfaces->count; ++i) {
        if (methodblock *mb = own(cb->interfaces->entries[i].interface)) return mb;
    }
    return nullptr;
}

}  // namespace host
