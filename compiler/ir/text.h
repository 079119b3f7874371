// Strings, of which the compiler knows more than of other objects: their fields never change once the
// constructor is through, and the array that holds the characters is always there.
#pragma once

#include <cstddef>
#include <cstring>

#include "ir/cattr.h"
#include "machine/class.h"
#include "machine/object.h"

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"
constexpr int TEXT_VALUE = offsetof(StringObject, value), TEXT_OFFSET = offsetof(StringObject, offset),
              TEXT_COUNT = offsetof(StringObject, count);
#pragma GCC diagnostic pop

inline bool is_class_string(const ClassClass *cb) { return std::strcmp(cb->name, "java/lang/String") == 0; }

// The block of a field, and whether one is it.
inline fieldblock *text_field(const ClassClass *string, int field) {
    fieldblock *fb = string->fields;
    while (fb->access & ACC_STATIC || OBJECT_HEADER + fb->u.offset != field) ++fb;
    return fb;
}
inline bool is_text_field(const fieldblock *fb, int field) {
    return OBJECT_HEADER + fb->u.offset == field && is_class_string(fb->clazz);
}

inline bool reads_text(const cattr *c, int field) {
    return Is_getfield_cattr(c) && c->resolved &&
           is_text_field(static_cast<const fieldblock *>(c->resolved), field);
}

// Nobody else sees the fields change.
inline bool constructs_text(const methodblock *mb) {
    return std::strcmp(mb->fb.name, "<init>") == 0 && is_class_string(mb->fb.clazz);
}
