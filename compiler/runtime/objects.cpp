// Creates objects and arrays for compiled code, and initialises classes.
//
// Each answers 0 with an exception pending. A constant pool is given by the address of its entries.

#include "runtime/gate_call.h"
#include "trace/trace.h"

bool resolve_entry(cp_item *cp, int index, CpTag kind) {
    return cp_resolved(cp, index) || vm.resolve(cp, index, vm.current_ee(), 0, 0, 0, 1 << kind);
}

bool make_initialized(ClassClass *cb) { return is_initialized(cb) || vm.init_class(cb, vm.current_ee()); }

namespace {

// The machine pends the error itself, but for an array of arrays.
Object *created(Object *o, const char *class_name, int count = -1) {
    ExecEnv *ee = vm.current_ee();
    if (!o && !ee->exception_pending) vm.signal_error(ee, "java/lang/OutOfMemoryError", class_name);
    if (count < 0)
        print_rtfile("\tnew %s => %p\n", class_name, static_cast<void *>(o));
    else
        print_rtfile("\tnewarray %s %d => %p\n", class_name, count, static_cast<void *>(o));
    return o;
}

bool is_negative(int count) {
    if (count >= 0) return false;
    vm.signal_error(vm.current_ee(), "java/lang/NegativeArraySizeException", nullptr);
    return true;
}

}  // namespace

extern "C" {

VREG Object *create_object(ClassClass *cb) {
    return created(vm.allocation->new_object(cb, vm.current_ee()), cb->name);
}

VREG Object *create_array(int type, int count) {
    jit_assert(type >= T_OBJECT && type <= T_LONG);
    if (is_negative(count)) return nullptr;
    static const char *const names[] = {"boolean", "char", "float", "double", "byte", "short", "int", "long"};
    return created(vm.allocation->new_array(type, count, vm.current_ee()),
                   type < T_BOOLEAN ? "array" : names[type - T_BOOLEAN], count);
}

VREG Object *create_reference_array(int index, int count, cp_item *cp) {
    ClassClass *element = cp[index].clazz;
    if (is_negative(count)) return nullptr;
    Object *array = created(vm.allocation->new_array(T_OBJECT, count, vm.current_ee()), element->name, count);
    if (array) element_class(array) = element;
    return array;
}

VREG Object *resolve_anewarray(int index, int count, cp_item *cp) {
    return resolve_entry(cp, index, CONSTANT_Class) ? create_reference_array(index, count, cp) : nullptr;
}

// `sizes`: that of the last dimension first.
VREG Object *create_multi_array(int index, int dimensions, cp_item *cp, int *sizes) {
    ClassClass *cb = cp[index].clazz;
    print_rtfile("\tmultianewarray(_quick) ee=%x, array_cb=%s, dim=%d, optop=%x\n\t", word(vm.current_ee()),
                 cb->name, dimensions, word(sizes));
    for (int i = dimensions - 1; i >= 0; --i) {
        print_rtfile("dim[%i]=%d,", dimensions - 1 - i, sizes[i]);
        if (is_negative(sizes[i])) return nullptr;
    }
    print_rtfile("\n");
    return created(vm.new_multi(dimensions, cb, sizes + dimensions - 1), cb->name);
}

VREG Object *resolve_multianewarray(int index, int dimensions, cp_item *cp, int *sizes) {
    return resolve_entry(cp, index, CONSTANT_Class) ? create_multi_array(index, dimensions, cp, sizes)
                                                    : nullptr;
}

VREG int initialize_class(ClassClass *cb) { return make_initialized(cb); }
}
