// The link vector: one array through which machine and compiler hand each other their routines.
//
// Most slots hold a routine below, which brings a call in the compiler's convention to the machine's own
// routine. Where Java code may run on the way, a guard keeps what a call from compiled code must find again.

#include "host/link_vector.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "host/classes.h"
#include "host/execution.h"
#include "host/invokers.h"
#include "host/locks.h"
#include "host/threads.h"
#include "host/traces.h"

namespace host {

extern "C" void *hook_compile;
void *hook_compile;

namespace {

// A call that comes out of compiled code or the runtime and may run Java code.
struct JavaMayRun {
    explicit JavaMayRun(ExecEnv *ee) : ee(ee), mode(ee->exec_mode) { ee->exec_mode = EXEC_BYTECODE; }
    ~JavaMayRun() {
        ee->exec_mode = mode;
        close_zone_if_left();
    }
    ExecEnv *ee;
    int mode;
};

// ---- Routines, in the order of their slots

void *VREG link_alloc(int size) { return std::malloc(size); }
void VREG link_free(void *p) { std::free(p); }
void VREG link_classes_lock() { lock_classes(); }
void VREG link_classes_unlock() { unlock_classes(); }
ExecEnv *VREG link_current_ee() { return current_ee(); }
void VREG link_signal_error(ExecEnv *ee, const char *class_name, const char *text) {
    JavaMayRun guard(ee);
    throw_error(ee, class_name, text);
}
Object *VREG link_oom_object() { return oom_error(); }
const char *VREG link_catch_name(cp_item *cp, int index) { return catch_name(cp, index); }
int VREG link_resolve(cp_item *cp, int index, ExecEnv *ee, int, int, int, int mask) {
    JavaMayRun guard(ee);
    return resolve(cp, index, ee, mask);
}
int VREG link_may_access(ClassClass *from, ClassClass *to) { return may_access(from, to); }
ClassClass *VREG link_find_class(const char *name, ExecEnv *ee) {
    JavaMayRun guard(ee);
    return find_class(name, ee);
}
int VREG link_native1(methodblock *mb) { return link_library_native(mb); }
void link_call_jni(NativeArguments *call) { call_library_function(*reinterpret_cast<NativeCall *>(call)); }
int VREG link_jni(methodblock *mb) { return link_program_native(mb); }
int VREG link_no_native(methodblock *) { return 0; }
int VREG link_is_subclass(ClassClass *cb, ClassClass *of, ExecEnv *) { return is_subclass(cb, of); }
void VREG link_cp_lock(ClassClass *cb, ExecEnv *) { lock_constant_pool(cb); }
void VREG link_cp_unlock(ClassClass *cb, ExecEnv *) { unlock_constant_pool(cb); }
void VREG link_mon_enter(void *storage) { enter_monitor(storage); }
void VREG link_mon_exit(void *storage) { exit_monitor(storage); }
Object *VREG link_new_multi(int dimensions, ClassClass *cb, int *first) {
    ExecEnv *ee = current_ee();
    JavaMayRun guard(ee);
    return new_multi_array(cb, dimensions, first, -1, ee);
}
int VREG link_array_bytes(int type, int count) { return element_size(type) * (count + (type == T_OBJECT)); }
int VREG link_is_kind_of(ClassClass *cb, ClassClass *of, ExecEnv *) { return is_kind_of(cb, of); }
char *VREG link_class_text(const char *name, char *buf, int size) { return class_text(name, buf, size); }
const char *VREG link_id_text(void *, int, int) { return ""; }  // no entry is ever resolved to an id
int link_format(char *buf, int size, const char *format, ...) {
    va_list list;
    va_start(list, format);
    int n = std::vsnprintf(buf, size, format, list);
    va_end(list);
    return n;
}
int VREG link_init_class(ClassClass *cb, ExecEnv *ee) {
    JavaMayRun guard(ee);
    return init_class(cb, ee);
}
int VREG link_bound(void **) { return 0; }
void *VREG link_catch_search(const uint8_t *, methodblock *, ClassClass *, int, int, int, ExecEnv *,
                             int *use_object) {
    *use_object = 1;  // every frame of the machine takes the exception and searches its own table
    return host_catch_resume;
}
int VREG link_is_super_call(ClassClass *current, methodblock *mb) { return is_super_call(current, mb); }
char *VREG link_chars_text(Object *chars, char *buf, int size) { return chars_text(chars, buf, size); }
void VREG link_mon_init(void *storage) { make_monitor(storage); }

// ---- Allocation and monitors

Object *VREG link_new_object(ClassClass *cb, ExecEnv *ee) {
    JavaMayRun guard(ee);
    return new_object(cb, ee);
}
Object *VREG link_new_array(int type, int count, ExecEnv *ee) {
    JavaMayRun guard(ee);
    return type == T_OBJECT ? new_reference_array(nullptr, count, ee) : new_array(type, count, ee);
}

alignas(8) char finalization_storage[MONITOR_STORAGE];
void *finalization_monitor = finalization_storage;
void *finalization_list;

AllocationLink allocation{
    .reserved_0 = {},
    .finalization_monitor = &finalization_monitor,
    .finalization_list = &finalization_list,
    .new_object = link_new_object,
    .new_array = link_new_array,
    .reserved_12 = nullptr,
};

alignas(8) char code_generation_monitor[MONITOR_STORAGE];

void VREG link_enter(Object *key, ExecEnv *ee) {
    if (reinterpret_cast<uintptr_t>(key) == CODE_GENERATION_KEY)
        return enter_monitor(code_generation_monitor);
    monitor_enter(key, ee ? ee : current_ee());
}
void VREG link_exit(Object *key, ExecEnv *ee) {
    if (reinterpret_cast<uintptr_t>(key) == CODE_GENERATION_KEY) return exit_monitor(code_generation_monitor);
    monitor_exit(key, ee ? ee : current_ee());
}
void VREG link_enter_inflated(Object *o, ExecEnv *ee, uint32_t) { link_enter(o, ee); }
void VREG link_exit_inflated(Object *o, ExecEnv *ee, uint32_t) { link_exit(o, ee); }

// A compile runs on its caller's stack and can't be unwound: it may use the reserve. Where it is likely to
// get there, the zone opens now, for a fault inside a call of the system would only make that call fail.
constexpr int COMPILE_STACK = 128 << 10;

void VREG link_compile_lock(methodblock *mb, ExecEnv *) {
    KernelThread *thread = current_kernel_thread();
    if (static_cast<char *>(__builtin_frame_address(0)) - thread->zone_high < COMPILE_STACK)
        open_zone(thread);
    lock_compile(mb);
}
void VREG link_compile_unlock(methodblock *mb, ExecEnv *) {
    unlock_compile(mb);
    close_zone_if_left();
}

MonitorLink monitors{
    .reserved_0 = nullptr,
    .enter = link_enter,
    .exit = link_exit,
    .enter_inflated = link_enter_inflated,
    .exit_inflated = link_exit_inflated,
    .compile_lock = link_compile_lock,
    .compile_unlock = link_compile_unlock,
};

// ---- Variables that the compiler reads or writes

constexpr int COMPILER_INTERFACE = 4, JAVA_VERSION = 45, MINOR_VERSION = 3;
const char revision_text[] = "1.0";
const char release_text[] = "MORAV_G 1.0";
int version = COMPILER_INTERFACE << 24 | JAVA_VERSION << 16 | MINOR_VERSION;
int lossless = 1;
int written[16], written_72;
void *hooks[16], *transfer_entry;
void *nothing;  // behind slots that the compiler reads through and does not use
alignas(8) char name_table_storage[MONITOR_STORAGE];
void *name_table_monitor = name_table_storage;

void *vector[LINK_VECTOR_SIZE];

void fill_hooks() {
    for (int slot : {5, 11, 14}) vector[slot] = &written[slot];
    for (int slot : {7, 8, 9, 10, 12, 13}) vector[slot] = &hooks[slot];
    vector[LINK_revision] = const_cast<char *>(revision_text);
    vector[LINK_version] = &version;
    vector[LINK_hook_class_load] = &hook_class_load;
    vector[LINK_hook_compile] = &hook_compile;
    vector[LINK_hook_class_free] = &hook_class_free;
    vector[LINK_lossless] = &lossless;
}

MachineLink machine_link() {
    MachineLink m{};
#define LINK_INVOKER(slot, name) m.name = host_##name;
#include "machine/link_vector.def"
    m.alloc = link_alloc;
    m.free = link_free;
    m.classes = &classes;
    m.n_classes = &n_classes;
    m.classes_lock = link_classes_lock;
    m.classes_unlock = link_classes_unlock;
    m.class_Class = &class_Class;
    m.class_Object = &class_Object;
    m.class_String = &class_String;
    m.class_Throwable = &class_Throwable;
    m.class_Exception = &class_Exception;
    m.class_RuntimeException = &class_RuntimeException;
    m.current_ee = link_current_ee;
    m.signal_error = link_signal_error;
    m.oom_object = link_oom_object;
    m.catch_name = link_catch_name;
    m.resolve = link_resolve;
    m.may_access = link_may_access;
    m.find_class = link_find_class;
    m.link_native1 = link_native1;
    m.is_subclass = link_is_subclass;
    m.cp_lock = link_cp_lock;
    m.cp_unlock = link_cp_unlock;
    m.mon_enter = link_mon_enter;
    m.mon_exit = link_mon_exit;
    m.new_multi = link_new_multi;
    m.array_bytes = link_array_bytes;
    m.is_kind_of = link_is_kind_of;
    m.class_text = link_class_text;
    m.id_text = link_id_text;
    m.name_table = &nothing;
    m.plain_locks = &plain_locks;
    m.wanted_lock = &wanted_lock;
    m.value_71 = &nothing;
    m.written_72 = &written_72;
    m.format = link_format;
    m.link_jni = link_jni;
    m.call_jni = m.call_jni_sync = link_call_jni;
    m.name_table_monitor = &name_table_monitor;
    m.init_class = link_init_class;
    m.prepare_class = link_init_class;
    m.frame_table = frame_table;
    m.host_code_low = host_code_low;
    m.host_code_high = host_code_high;
    m.bound = link_bound;
    m.catch_search = link_catch_search;
    m.catch_resume = host_catch_resume;
    m.thread_handler = &thread_handler;
    m.frame_handler = &frame_handler;
    m.find_code = &find_code;
    m.transfer_entry = &transfer_entry;
    m.link_native2 = link_no_native;
    m.is_super_call = link_is_super_call;
    m.release = release_text;
    m.chars_text = link_chars_text;
    m.allocation = &allocation;
    m.monitors = &monitors;
    m.value_126 = &nothing;
    m.mon_init = link_mon_init;
    return m;
}

}  // namespace

void **link_vector() {
    constexpr int FIRST = 16, GAP = 116, GAP_END = 120;
    for (char *storage : {finalization_storage, code_generation_monitor, name_table_storage})
        make_monitor(storage);
    fill_hooks();
    MachineLink m = machine_link();
    auto *words = reinterpret_cast<void **>(&m);
    std::memcpy(vector + FIRST, words, sizeof(void *) * (GAP - FIRST));
    std::memcpy(vector + GAP_END, words + GAP - FIRST, sizeof(void *) * (LINK_VECTOR_SIZE - GAP_END));
    return vector;
}

bool can_leave_loop(methodblock *mb, const uint8_t *pc) {
    using Transfer = int VREG(methodblock *, const uint8_t *);
    return transfer_entry && reinterpret_cast<Transfer *>(transfer_entry)(mb, pc);
}

// The class-load hook of the compiler tells methods apart by these addresses.
void *invoker_for(const methodblock *mb) {
    bool synchronized = mb->fb.access & ACC_SYNCHRONIZED;
    if (mb->fb.access & ACC_ABSTRACT) return host_invoke_abstract;
    if (mb->fb.access & ACC_NATIVE) {
        if (find_native(mb)) return synchronized ? host_invoke_native1_sync : host_invoke_native1;
        return synchronized ? host_invoke_jni_sync : host_invoke_jni;
    }
    if (mb->exception_table_length) return synchronized ? host_invoke_table_sync : host_invoke_table;
    return synchronized ? host_invoke_sync : host_invoke_plain;
}

}  // namespace host
