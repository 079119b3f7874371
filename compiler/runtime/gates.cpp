// Gates: the code that `CompiledCode` leads to before a method is compiled.
//
// The method's code-info record begins with two stubs, each of which pushes the method block and jumps:
//    0  to bp_gate_code: for direct calls, which are patched once the method is compiled
//   10  to gate_code: `CompiledCode` points here, for calls through the method block
// The same distance of 10 bytes lies between the two entries of compiled code.

#include "runtime/runtime.h"

#include <cstring>

#include "memory/code.h"
#include "trace/trace.h"

namespace {

constexpr int GATE_STUB = 10;
constexpr int Gate_Code_Size = 22;
constexpr int PUSH_SIZE = 5, JUMP_SIZE = 5;

extern "C" const char interpreted_call[];

void store_word(char *at, uint32_t word) { std::memcpy(at, &word, 4); }

char *write_push(char *at, const void *value) {
    *at = 0x68;
    store_word(at + 1, reinterpret_cast<uintptr_t>(value));
    return at + PUSH_SIZE;
}

// `at` is the jump itself.
void set_jump_target(char *at, const void *target) {
    store_word(at + 1, static_cast<const char *>(target) - (at + JUMP_SIZE));
}

char *write_jump(char *at, const void *target) {
    *at = static_cast<char>(0xE9);
    set_jump_target(at, target);
    return at + JUMP_SIZE;
}

}  // namespace

void gen_gate_routine(methodblock *mb) {
    auto *info = static_cast<code_info *>(mb->code_info);
    auto *gate = reinterpret_cast<char *>(info->gates);
    print_codefile("Generate Gate Routine for %s.%s%s\n", mb->fb.clazz->name, mb->fb.name, mb->fb.signature);
    if (mb->fb.access & (ACC_NATIVE | ACC_ABSTRACT)) {
        print_codefile("%s\n", mb->fb.access & ACC_NATIVE ? "ACC_NATIVE" : "ACC_ABSTRACT");
    }
    char *end = write_jump(write_push(gate, mb), get_ofs_table()[ofs_bp_gate_code]);
    print_codefile("padding %d bytes\n", static_cast<int>(gate + GATE_STUB - end));
    end = write_jump(write_push(gate + GATE_STUB, mb), get_ofs_table()[ofs_gate_code]);
    print_codefile("generated codesize = %d\n", static_cast<int>(end - gate));
    jit_assert(end - gate <= Gate_Code_Size);

    info->transfer_point = nullptr;
    mb->fb.access &= ~ACC_MACHINE_COMPILED;
    mb->CompiledCode = gate + GATE_STUB;
}

// Other threads may be running the gate. Where they could see half of a distance, since it is not fetched at
// once, the jump stays as it is: what it leads to looks at `never_compile` first.
static void redirect_jump(char *at, const void *target) {
    if (is_fetched_at_once(at + 1, 4))
        replace_word(at + 1, static_cast<const char *>(target) - (at + JUMP_SIZE));
}

void redirect_gate_to_vm_invoker(methodblock *mb) {
    auto *gate = static_cast<char *>(mb->code_info);
    redirect_jump(gate + PUSH_SIZE, interpreted_call);
    redirect_jump(gate + GATE_STUB + PUSH_SIZE, interpreted_call);
}
