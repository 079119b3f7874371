// Which routine carries out a method without bytecode.

#include "machine/link_vector.h"
#include "machine/native.h"
#include "runtime/runtime.h"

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

NativeKind native_kind(methodblock *mb) {
    if (mb->fb.access & ACC_ABSTRACT) return {call_abstract, "ABSTRACT"};
    if (vm.link_native2(mb) || vm.link_native1(mb))
        return {reinterpret_cast<NativeRoutine>(mb->native_code), "JDK1.0 NATIVE"};
    if (vm.link_jni(mb)) return {vm.call_jni, "JNI NATIVE"};
    return {call_unlinked, "UnLinked"};
}
