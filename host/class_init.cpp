// Runs static initialisers: once a class, superclass first, other threads waiting for the one that runs it.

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

bool run_initializer(ClassClass *cb, ExecEnv *ee) {
    if (!make_string_constants(cb, ee)) return false;  // first: the superclass's initialiser may read them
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
