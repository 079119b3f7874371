// The ways into a method: from invokers, from the machine itself, at the start of a program and of a thread.

#include <alloca.h>

#include "host/execution.h"

namespace host {

namespace {

void run_native(methodblock *mb, Object *obj, const int32_t *args, MethodResult *result, ExecEnv *ee) {
    if (!mb->native_code) mb->native_code = reinterpret_cast<void *>(find_native(mb));
    if (!mb->native_code) {
        throw_error(ee, "java/lang/UnsatisfiedLinkError", mb->fb.name);
        return;
    }
    NativeCall call{ee, obj, args + !is_static(mb), result};
    reinterpret_cast<Native>(mb->native_code)(call);
}

}  // namespace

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

bool call_java(methodblock *mb, Object *receiver, const int *args, void *result, ExecEnv *ee) {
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
