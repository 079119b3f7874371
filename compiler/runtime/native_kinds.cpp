// Which routine carries out a method without bytecode.

#include "machine/link_vector.h"
#include "machine/native.h"
#include "runtime/runtime.h"
#include "trace/trace.h"

static void signal(const NativeArguments *call, const char *class_name) {
    vm.signal_error(call->ee, class_name, call->mb->fb.name);
}

static void call_abstract(NativeArguments *call) { signal(call, "java/lang/AbstractMethodError"); }

// The program may have loaded the method's library since the glue was made.
static void call_unlinked(NativeArguments *call) {
    const NativeKind kind = native_kind(call->mb);
    if (kind.routine == call_unlinked)
        signal(call, "java/lang/UnsatisfiedLinkError");
    else
        kind.routine(call);
}

// With the RT channel open when the glue is made.
static void call_jni_traced(NativeArguments *call) {
    const fieldblock &fb = call->mb->fb;
    const char *name = fb.access & ACC_SYNCHRONIZED ? "_vorl_invokeJNISynchronizedNativeMethod"
                                                    : "_vorl_invokeJNINativeMethod";
    print_rtfile("%s: o=%x, mb=%s/%s, sig=%s, args_size=%d, ee=%x\n", name, word(call->self), fb.clazz->name,
                 fb.name, fb.signature, call->mb->args_size, word(call->ee));
    vm.call_jni(call);
    print_rtfile("%s: rc=%d\n", name, !call->ee->exception_pending);
}

NativeKind native_kind(methodblock *mb) {
    if (mb->fb.access & ACC_ABSTRACT) return {call_abstract, "ABSTRACT"};
    if (vm.link_native2(mb) || vm.link_native1(mb))
        return {reinterpret_cast<NativeRoutine>(mb->native_code), "JDK1.0 NATIVE"};
    if (vm.link_jni(mb)) return {trace_channel[TRACE_RT] ? call_jni_traced : vm.call_jni, "JNI NATIVE"};
    return {call_unlinked, "UnLinked"};
}
