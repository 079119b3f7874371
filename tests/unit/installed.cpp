// What stays with the code of a compiled method, and what becomes of the method without it.

#include "host/execution.h"
#include "java_machine.h"
#include "unit.h"

static bool even(methodblock *mb, int n, ExecEnv *ee) {
    host::MethodResult result{};
    CHECK(host::call_java(mb, nullptr, &n, &result, ee));
    return result.i;
}

static void patchable_calls(ExecEnv *ee) {
    option_word_a |= A_NINLINING;  // the call stays a call
    ClassClass *cb = host::find_class("Calls", ee);
    methodblock *mb = host::find_method(cb, "even", "(I)Z");
    CHECK(host::init_class(cb, ee) && even(mb, 10, ee) && (mb->fb.access & ACC_MACHINE_COMPILED));

    rejit_list **place = static_cast<code_info *>(mb->code_info)->rejit;
    if (!CHECK(place && (*place)->n == 1)) return;  // the call of `odd`
    const auto &[operand, unpatched] = (*place)->calls[0];
    CHECK(find_committed_code_mb(operand) == mb);
    int32_t &distance = *static_cast<int32_t *>(operand);
    const int32_t patched = distance;
    CHECK(patched != unpatched);
    CHECK(static_cast<char *>(operand) + 4 + patched == host::find_method(cb, "odd", "(I)Z")->CompiledCode);
    distance = unpatched;
    CHECK(!even(mb, 7, ee) && distance == patched);
}

// Methods of the machine and of the program, which the next call compiles once more.
static void without_code(ExecEnv *ee) {
    const struct {
        const char *class_name, *name, *signature;
        void *invoker;
    } rows[] = {
        {"Calls", "even", "(I)Z", vm.first_call_plain},
        {"java/lang/System", "currentTimeMillis", "()J", vm.first_call_native1},
    };
    for (auto &row : rows) {
        methodblock *mb = host::find_method(host::find_class(row.class_name, ee), row.name, row.signature);
        for (int round = 0; round < 2; ++round) {
            host::MethodResult result{};
            const int argument = 0;
            CHECK_CASE(host::call_java(mb, nullptr, &argument, &result, ee) && result.i, row.name);
            CHECK_CASE(mb->fb.access & ACC_MACHINE_COMPILED, row.name);
            committed_code *record = find_committed_code(mb->CompiledCode);
            deregister_committed_code(&record, 1);
            CHECK_CASE(mb->invoker == row.invoker && !(mb->fb.access & ACC_MACHINE_COMPILED), row.name);
        }
    }
}

static int test(ExecEnv *ee) {
    patchable_calls(ee);
    without_code(ee);
    return finish();
}

int main() { run_in_machine<test>(); }
