// The machine as compiled code sees it: methods of the class library through their invokers, first calls, and
// the routines of the link vector.

#include <alloca.h>

#include <cstring>
#include <set>
#include <string>

#include "host/classes.h"
#include "host/invokers.h"
#include "host/link_vector.h"
#include "host/threads.h"
#include "tests/unit/unit.h"

using namespace host;

// call_as_compiled(mb, obj, nwords, args, is_static, result): calls the method's invoker as generated code
// does, with markers in the registers that have to survive. Answers how many did.
asm(R"(
    .intel_syntax noprefix
    .text
call_as_compiled:
    push ebp
    push ebx
    push esi
    push edi
    mov ebp, esp
    mov ecx, [ebp + 28]
    mov esi, [ebp + 32]
    test ecx, ecx
    jz 2f
1:  push dword ptr [esi]
    add esi, 4
    dec ecx
    jnz 1b
2:  mov eax, [ebp + 20]
    mov edx, [ebp + 24]
    mov ecx, [ebp + 28]
    mov ebx, [ebp + 36]
    mov esi, 0x51515151
    mov edi, 0xD1D1D1D1
    call [eax + 0x38]
    mov ecx, [ebp + 40]
    mov [ecx], eax
    mov [ecx + 4], edx
    xor eax, eax
    cmp ebx, [ebp + 36]
    jne 3f
    inc eax
3:  cmp esi, 0x51515151
    jne 4f
    inc eax
4:  cmp edi, 0xD1D1D1D1
    jne 5f
    inc eax
5:  mov esp, ebp
    pop edi
    pop esi
    pop ebx
    pop ebp
    ret

# A compile hook: puts the interpreter's invoker back and destroys what it may.
compile_hook:
    inc dword ptr [compile_hook_calls]
    lea edx, host_invoke_plain
    mov [eax + 0x38], edx
    xor ecx, ecx
    xor ebx, ebx
    ret
    .data
compile_hook_calls: .long 0
    .text
    .att_syntax
)");
struct RawResult {
    uint32_t eax, edx;
};
extern "C" int call_as_compiled(methodblock *, void *obj, int nwords, const int *args, int is_static,
                                RawResult *);
extern "C" char compile_hook[];
extern "C" int compile_hook_calls;
extern "C" void *hook_compile;

namespace {

MachineLink link;

methodblock *method(const char *class_name, const char *name, const char *signature, ExecEnv *ee) {
    ClassClass *cb = link.find_class(class_name, ee);
    CHECK(cb && link.init_class(cb, ee));
    return find_method(cb, name, signature);
}

int64_t call_static(methodblock *mb, std::initializer_list<int> args) {
    RawResult result{};
    CHECK(call_as_compiled(mb, mb->fb.clazz, args.size(), args.begin(), 1, &result) == 3);
    return static_cast<int64_t>(result.edx) << 32 | result.eax;
}

void test_interpreted_callee(ExecEnv *ee) {
    methodblock *parse = method("java/lang/Long", "parseLong", "(Ljava/lang/String;I)J", ee);
    int text = reinterpret_cast<int>(make_string("-123456789abc", ee));
    CHECK(call_static(parse, {text, 16}) == -0x123456789ABC);
    text = reinterpret_cast<int>(make_string("12x", ee));
    call_static(parse, {text, 10});
    Object *exception = take_exception(ee);
    CHECK(exception && !std::strcmp(class_of(exception)->name, "java/lang/NumberFormatException"));
}

void test_first_call(ExecEnv *ee) {
    methodblock *mb = method("java/lang/Integer", "toString", "(II)Ljava/lang/String;", ee);
    hook_compile = compile_hook;
    mb->invoker = host_first_call_plain;
    for (int round = 0; round < 2; ++round) {
        auto *text = reinterpret_cast<Object *>(static_cast<uint32_t>(call_static(mb, {-255, 16})));
        char buf[16];
        CHECK(!std::strcmp(string_text(text, buf, sizeof buf), "-ff"));
    }
    CHECK(compile_hook_calls == 1);
    hook_compile = nullptr;
}

// The class-load hook and its inverse know kinds of methods by these addresses.
void test_invokers_are_distinct(void **vector) {
    std::set<void *> seen;
    int n = 0;
#define LINK_INVOKER(slot, name)                                                                 \
    CHECK_CASE(vector[slot] >= link.host_code_low && vector[slot] < link.host_code_high, #name); \
    ++n, seen.insert(vector[slot]);
#include "machine/link_vector.def"
    CHECK(static_cast<int>(seen.size()) == n);
}

void test_errors(ExecEnv *ee) {
    ee->exec_mode = EXEC_COMPILED;
    link.signal_error(ee, "java/lang/ArrayIndexOutOfBoundsException", "17");
    Object *exception = take_exception(ee);
    CHECK(exception && !std::strcmp(class_of(exception)->name, "java/lang/ArrayIndexOutOfBoundsException"));
    CHECK(!link.find_class("no/such/Class", ee) && ee->exception_pending);
    take_exception(ee);
    CHECK(ee->exec_mode == EXEC_COMPILED);
    ee->exec_mode = EXEC_BYTECODE;
}

void test_arrays(ExecEnv *ee) {
    int sizes[] = {5, 4, 3};  // the first one stands last
    Object *cube = link.new_multi(3, link.find_class("[[[S", ee), &sizes[2]);
    CHECK(cube && cube->length == 3 && element_class(cube) == link.find_class("[[S", ee));
    Object *inner = elements<Object *>(elements<Object *>(cube)[2])[3];
    CHECK(inner->length == 5 && array_type(inner) == T_SHORT);
    Object *array = link.allocation->new_array(T_OBJECT, 3, ee);
    CHECK(array->length == 3 && !element_class(array) && (array->lock & LOCK_LOW_BYTE) == 0x12);
}

void test_monitors(ExecEnv *ee) {
    Object *o = link.allocation->new_object(*link.class_Object, ee);
    link.monitors->enter(o, nullptr);
    CHECK(o->lock == ee->lock_id);
    link.monitors->exit(o, nullptr);
    CHECK(o->lock == 0);
    link.monitors->exit(o, ee);
    CHECK(take_exception(ee));
    auto *key = reinterpret_cast<Object *>(CODE_GENERATION_KEY);
    link.monitors->enter(key, nullptr);
    link.monitors->enter(key, ee);
    link.monitors->exit(key, ee);
    link.monitors->exit(key, nullptr);
}

// A compile that starts near the guard zone finds it open, and may go on below.
void test_compile_lock(ExecEnv *ee) {
    methodblock *mb = method("java/lang/Math", "abs", "(I)I", ee);
    char *const here = static_cast<char *>(__builtin_frame_address(0));
    const int room = here - current_kernel_thread()->zone_high;
    auto *taken = static_cast<volatile char *>(alloca(room - STACK_MARGIN));
    taken[0] = 0;
    link.monitors->compile_lock(mb, ee);
    link.monitors->compile_lock(mb, ee);
    CHECK(ee->zone_open);
    link.monitors->compile_unlock(mb, ee);
    link.monitors->compile_unlock(mb, ee);
    CHECK(!ee->zone_open);
}

void run_tests(ExecEnv *ee) {
    if (!load_base_classes(ee)) exit_machine(1);
    void **vector = link_vector();
    std::memcpy(static_cast<void *>(&link), vector + 16, 100 * sizeof(void *));
    std::memcpy(reinterpret_cast<void **>(&link) + 100, vector + 120, 9 * sizeof(void *));
    test_invokers_are_distinct(vector);
    test_interpreted_callee(ee);
    test_first_call(ee);
    test_errors(ee);
    test_arrays(ee);
    test_monitors(ee);
    test_compile_lock(ee);
    exit_machine(finish());
}

}  // namespace

int main(int, char **argv) {
    std::string program = argv[0];
    set_class_path((program.substr(0, program.rfind('/') + 1) + "../classes").c_str());
    run_first_thread(run_tests);
}
