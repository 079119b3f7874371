// Resolves classes and strings at their first use. The calls of the first use then go to the quick form,
// which takes the class as resolved.

#include "ir/code_sites.h"
#include "runtime/gate_call.h"
#include "runtime/runtime.h"
#include "trace/trace.h"

extern "C" {
VREG Object *create_object(ClassClass *cb);
VREG int cast_object(Object *o, ClassClass *of);
VREG int jit_is_instance_of(Object *o, ClassClass *of);
}

namespace {

cp_item *pool(const GateCall *call) { return reinterpret_cast<cp_item *>(call->ecx); }
Object *object(const GateCall *call) { return reinterpret_cast<Object *>(call->eax); }

void use_quick_form(GateCall *call, RuntimeSlot slot) {
    redirect_call(call->return_address, get_ofs_table()[slot]);
}

bool can_be_created(ClassClass *cb, ClassClass *by) {
    const char *error = cb->access & (ACC_INTERFACE | ACC_ABSTRACT) ? "java/lang/InstantiationError"
                        : !vm.may_access(by, cb)                    ? "java/lang/IllegalAccessError"
                                                                    : nullptr;
    char name[CLASS_NAME_SIZE];
    if (error) vm.signal_error(vm.current_ee(), error, vm.class_text(cb->name, name, sizeof name));
    return !error;
}

}  // namespace

extern "C" {

// eax index, ebx caller
VREG Object *resolve_string(GateCall *call) {
    cp_item *cp = call->caller_class()->constantpool;
    int index = call->eax;
    return resolve_entry(cp, index, CONSTANT_String) ? cp[index].string : nullptr;
}

// eax index, ecx constant pool, ebx caller
VREG Object *resolve_new(GateCall *call) {
    if (!resolve_entry(pool(call), call->eax, CONSTANT_Class)) return nullptr;
    ClassClass *cb = pool(call)[call->eax].clazz;
    if (!can_be_created(cb, call->caller_class()) || !make_initialized(cb)) return nullptr;
    // While this thread runs the initialiser, others must still wait here.
    if (is_initialized(cb)) use_quick_form(call, ofs_new_quick);
    return create_object(cb);
}
VREG Object *repeat_new(GateCall *call) { return create_object(pool(call)[call->eax].clazz); }
// eax class
VREG Object *create_at_site(GateCall *call) {
    return create_object(reinterpret_cast<ClassClass *>(call->eax));
}

// eax object, edx index, ecx constant pool
VREG int repeat_checkcast(GateCall *call) { return cast_object(object(call), pool(call)[call->edx].clazz); }
VREG int resolve_checkcast(GateCall *call) {
    if (!object(call)) return 1;  // passes without a look at the class
    if (!resolve_entry(pool(call), call->edx, CONSTANT_Class)) return 0;
    use_quick_form(call, ofs_checkcast_quick);
    return repeat_checkcast(call);
}

VREG int repeat_instanceof(GateCall *call) {
    return jit_is_instance_of(object(call), pool(call)[call->edx].clazz);
}
VREG int resolve_instanceof(GateCall *call) {
    if (!object(call)) return 0;
    if (!resolve_entry(pool(call), call->edx, CONSTANT_Class)) return 0;
    use_quick_form(call, ofs_instanceof_quick);
    return repeat_instanceof(call);
}

// eax object, edx class
VREG int cast_at_site(GateCall *call) {
    return cast_object(object(call), reinterpret_cast<ClassClass *>(call->edx));
}
VREG int test_at_site(GateCall *call) {
    return jit_is_instance_of(object(call), reinterpret_cast<ClassClass *>(call->edx));
}

// eax class. The site begins with a short jump over nothing, which comes to lead over the whole site. Not
// before the initialiser has ended, though: until then other threads must wait here.
VREG void initialize_at_site(GateCall *call) {
    constexpr int TO_JUMP = back_to_jump(CLASS_SITE_SAVES, CLASS_SITE_ARGUMENTS);
    constexpr int REST_OF_SITE = length_after_jump(CLASS_SITE_SAVES, CLASS_SITE_ARGUMENTS);
    auto *cb = reinterpret_cast<ClassClass *>(call->eax);
    if (make_initialized(cb) && is_initialized(cb)) call->return_address[-TO_JUMP] = REST_OF_SITE;
}
}
