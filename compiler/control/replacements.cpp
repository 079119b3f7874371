// Gives methods of the class library hand-written code instead of compiled bytecode
// (runtime/replacement_bodies.S).
//
// The bodies rely on the places of the fields of String, Vector and Random.

#include <cstring>
#include <span>

#include "control/control.h"
#include "ir/options.h"
#include "ir/processor.h"
#include "machine/link_vector.h"
#include "runtime/runtime.h"

extern "C" {
extern uint32_t replacement_equals_place;
extern const methodblock *replacement_index_of, *replacement_remove_at;
#define BODY(name) extern char replacement_##name[], replacement_##name##_body[], replacement_##name##_end[];
BODY(string_equals)
BODY(random_next)
BODY(vector_element_at)
BODY(vector_index_of)
BODY(vector_index_of_from)
BODY(vector_remove_element_at)
BODY(vector_remove_element)
BODY(vector_contains)
#undef BODY
}

namespace {

struct Replacement {
    const char *class_name, *method_name, *signature;
    char *invoker, *body, *end;  // a map of esp with `n_changes` entries lies at the end
    int n_changes;
    int line;   // entry of the method's line table that stands in traces
    bool used;  // a second class of the name keeps its bytecode
};

#define BODY(name) replacement_##name, replacement_##name##_body, replacement_##name##_end
Replacement replacements[] = {
    {"java/lang/String", "equals", "(Ljava/lang/Object;)Z", BODY(string_equals), 0, 0, false},
    {"java/util/Random", "next", "(I)I", BODY(random_next), 1, 0, false},
    {"java/util/Vector", "elementAt", "(I)Ljava/lang/Object;", BODY(vector_element_at), 1, 0, false},
    {"java/util/Vector", "indexOf", "(Ljava/lang/Object;)I", BODY(vector_index_of), 1, 0, false},
    {"java/util/Vector", "indexOf", "(Ljava/lang/Object;I)I", BODY(vector_index_of_from), 1, 1, false},
    {"java/util/Vector", "removeElementAt", "(I)V", BODY(vector_remove_element_at), 1, 0, false},
    {"java/util/Vector", "removeElement", "(Ljava/lang/Object;)Z", BODY(vector_remove_element), 1, 0, false},
    {"java/util/Vector", "contains", "(Ljava/lang/Object;)Z", BODY(vector_contains), 1, 0, false},
};
#undef BODY

// The bodies' frame: saved registers at its low end, all four of them.
constexpr uint32_t VECTOR_FRAME_INFO = 0x78 << 24 | 24;

Replacement *find_replacement(const methodblock *mb) {
    for (Replacement &r : replacements) {
        if (!r.used && !std::strcmp(r.class_name, mb->fb.clazz->name) &&
            !std::strcmp(r.method_name, mb->fb.name) && !std::strcmp(r.signature, mb->fb.signature)) {
            return &r;
        }
    }
    return nullptr;
}

bool is_left_out(const Replacement &r, const methodblock *mb) {
    if (option_word_b & B_NBUILTIN) return true;
    if (sub_option == SUBOPT_NBUILTIN && match_skip_stop_method(mb->fb.clazz->name, mb->fb.name)) return true;
    if (r.body == replacement_string_equals_body) return false;
    // The bytecode of the others is inlined, and its monitors cost little.
    if (!(option_word_b & B_BUILTIN)) return true;
    const bool has_wide_exchange = processor_type == PENTIUM || processor_type == PENTIUM_PRO;
    return r.body == replacement_random_next_body && !has_wide_exchange;
}

// Where a call of `equals` finds its method. Object is the first class that the hook sees.
void note_place_of_equals() {
    const ClassClass *object = *vm.class_Object;
    for (int i = 0; i < object->cbMethodsCount; ++i) {
        if (!std::strcmp(object->methods[i].fb.name, "equals")) {
            replacement_equals_place = offsetof(methodtable, methods) + 4 * object->methods[i].fb.u.offset;
        }
    }
}

// The bodies of Vector call some of its other methods.
void note_called_methods(const ClassClass *vector) {
    for (const methodblock &mb : std::span(vector->methods, vector->cbMethodsCount)) {
        if (!std::strcmp(mb.fb.name, "indexOf") && !std::strcmp(mb.fb.signature, "(Ljava/lang/Object;I)I"))
            replacement_index_of = &mb;
        if (!std::strcmp(mb.fb.name, "removeElementAt")) replacement_remove_at = &mb;
    }
}

}  // namespace

bool install_replacement(methodblock *mb) {
    Replacement *r = find_replacement(mb);
    if (!r || is_left_out(*r, mb)) return false;
    if (!replacement_equals_place) note_place_of_equals();
    const bool is_vector = !std::strcmp(r->class_name, "java/util/Vector");
    if (is_vector) note_called_methods(mb->fb.clazz);
    return r->used = install_builtin_code(mb, r->invoker, r->end, r->body, r->n_changes, r->invoker,
                                          is_vector ? VECTOR_FRAME_INFO : 0, r->line);
}
