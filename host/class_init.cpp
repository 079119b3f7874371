// Runs static initialisers: once a class, superclass first, other threads waiting for the one that runs it.

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <mutex>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

namespace {

enum InitState : uint16_t { UNTOUCHED, RUNNING, DONE, FAILED };

// One lock for the states of all classes; it is never held while Java runs.
std::mutex states;
std::condition_variable state_changed;

void set_state(ClassClass *cb, InitState state) {
    std::lock_guard guard(states);
    cb->init_state = state;
    cb->initializing = nullptr;
    if (state == DONE) cb->flags |= CCF_INITIALIZED;
    state_changed.notify_all();
}

// The linker left the index of the pool entry in the field.
bool make_string_constants(ClassClass *cb, ExecEnv *ee) {
    for (fieldblock *fb = cb->fields; fb < cb->fields + cb->fields_count; ++fb) {
        if (!(fb->access & ACC_STATIC) || *fb->signature != 'L' || fb->u.static_value == 0) continue;
        int index = fb->u.static_value;
        if (!resolve(cb->constantpool, index, ee, 1 << CONSTANT_String)) return false;
        fb->u.static_value = cb->constantpool[index].i;
    }
    return true;
}

// int.class is what Integer.TYPE holds. An initialiser of Integer would run in nearly every program and, if
// the stack ends there, fail for good.
void set_primitive_type(ClassClass *cb) {
    static constexpr const char *types[][2] = {
        {"java/lang/Boolean", "boolean"}, {"java/lang/Byte", "byte"},   {"java/lang/Character", "char"},
        {"java/lang/Double", "double"},   {"java/lang/Float", "float"}, {"java/lang/Integer", "int"},
        {"java/lang/Long", "long"},       {"java/lang/Short", "short"}, {"java/lang/Void", "void"},
    };
    for (const auto &[holder, type] : types) {
        if (strcmp(cb->name, holder) != 0) continue;
        fieldblock *fb = find_field(cb, "TYPE", "Ljava/lang/Class;");
        if (fb) fb->u.static_value = reinterpret_cast<int32_t>(make_primitive_class(type));
    }
}

bool run_initializer(ClassClass *cb, ExecEnv *ee) {
    if (!make_string_constants(cb, ee)) return false;  // first: the superclass's initialiser may read them
    set_primitive_type(cb);
    if (!is_interface(cb) && cb->superclass && !init_class(cb->superclass, ee)) return false;
    for (methodblock *mb = cb->methods; mb < cb->methods + cb->cbMethodsCount; ++mb) {
        if (strcmp(mb->fb.name, "<clinit>") == 0) {
            if (call_java(mb, nullptr, nullptr, nullptr, ee)) return true;
            if (!is_subclass(class_of_object(ee->exception), find_class("java/lang/Error", ee))) {
                throw_object(ee, new_initializer_error(take_exception(ee), ee));
            }
            return false;
        }
    }
    return true;
}

}  // namespace

void skip_initializer(ClassClass *cb) {
    const auto is_string_constant = [](const fieldblock &fb) {
        return fb.access & ACC_STATIC && *fb.signature == 'L' && fb.u.static_value;
    };
    const auto runs = [](const methodblock &mb) { return strcmp(mb.fb.name, "<clinit>") == 0; };
    if (cb->superclass && !is_initialized(cb->superclass)) return;
    if (std::any_of(cb->fields, cb->fields + cb->fields_count, is_string_constant)) return;
    if (std::any_of(cb->methods, cb->methods + cb->cbMethodsCount, runs)) return;
    set_primitive_type(cb);
    cb->init_state = DONE;
    cb->flags |= CCF_INITIALIZED;
}

bool init_class(ClassClass *cb, ExecEnv *ee) {
    if (is_initialized(cb)) return true;
    {
        std::unique_lock guard(states);
        while (cb->init_state == RUNNING && cb->initializing != ee) state_changed.wait(guard);
        if (cb->init_state == RUNNING || cb->init_state == DONE) return true;
        if (cb->init_state == UNTOUCHED) {
            cb->init_state = RUNNING;
            cb->initializing = ee;
        }
    }
    if (cb->init_state == FAILED) {
        throw_error(ee, "java/lang/NoClassDefFoundError", cb->name);
        return false;
    }
    bool ok = run_initializer(cb, ee);
    set_state(cb, ok ? DONE : FAILED);
    return ok;
}

}  // namespace host
