// The ways into a method: from invokers, from the machine itself, at the start of a program and of a thread.

#include <alloca.h>

#include "host/execution.h"
#include "host/invokers.h"

namespace host {

namespace {

bool is_program_native(const methodblock *mb) {
    return mb->host_data == host_invoke_jni || mb->host_data == host_invoke_jni_sync;
}

void run_native(methodblock *mb, Object *obj, const int32_t *args, MethodResult *result, ExecEnv *ee) {
    NativeCall call{mb, ee, obj, args + !is_static(mb), result};
    if (link_library_native(mb))
        reinterpret_cast<Native>(mb->native_code)(call);
    else if (link_program_native(mb))
        call_library_function(call);
    else
        throw_error(ee, "java/lang/UnsatisfiedLinkError", mb->fb.name);
}

}  // namespace

// The invoker tells the two sorts apart: it was chosen when the class was linked.
bool link_library_native(methodblock *mb) {
    if (is_program_native(mb)) return false;
    if (!mb->native_code) mb->native_code = reinterpret_cast<void *>(find_native(mb));
    return mb->native_code;
}

bool link_program_native(methodblock *mb) {
    if (!is_program_native(mb)) return false;
    if (!mb->native_code) mb->native_code = find_library_function(mb);
    return mb->native_code;
}

void run_method(methodblock *mb, Object *obj, const int32_t *args, MethodResult *result, ExecEnv *ee) {
    bool synchronized = mb->fb.access & ACC_SYNCHRONIZED;
    if (synchronized) monitor_enter(obj, ee);
    if (mb->fb.access & ACC_NATIVE) {
        run_native(mb, obj, args, result, ee);
    } else if (mb->fb.access & ACC_ABSTRACT) {
        throw_error(ee, "java/lang/AbstractMethodError", mb->fb.name);
    } else {
        interpret(mb, args, result, ee);
    }
    if (synchronized) {
        Object *exception = take_exception(ee);
        if (monitor_exit(obj, ee) && exception) throw_object(ee, exception);
    }
}

extern "C" int host_interpret(methodblock *mb, Object *obj, const int *word0, void *result) {
    auto args = static_cast<int32_t *>(alloca(4 * mb->args_size + 4));
    for (int i = 0; i < mb->args_size; ++i) args[i] = word0[-i];
    run_method(mb, obj, args, static_cast<MethodResult *>(result), current_ee());
    return result_kind(mb);
}

bool call_java(methodblock *mb, Object *receiver, const int *args, MethodResult *result, ExecEnv *ee) {
    MethodResult unused;
    int mode = ee->exec_mode;
    ee->exec_mode = EXEC_BYTECODE;
    HostFrame frame;
    push_frame(&frame, ee, &machine_method);
    Object *obj = is_static(mb) ? reinterpret_cast<Object *>(mb->fb.clazz) : receiver;
    host_call(&frame, mb, obj, mb->args_size, args, is_static(mb) != 0, result_kind(mb),
              result ? result : &unused);
    pop_frame(&frame);
    ee->exec_mode = mode;
    return !ee->exception_pending;
}

}  // namespace host
