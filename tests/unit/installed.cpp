// What stays with the code of a compiled method: its patchable calls can be put back.

#include "host/execution.h"
#include "java_machine.h"
#include "unit.h"

static bool even(methodblock *mb, int n, ExecEnv *ee) {
    host::MethodResult result{};
    CHECK(host::call_java(mb, nullptr, &n, &result, ee));
    return result.i;
}

static int test(ExecEnv *ee) {
    ClassClass *cb = host::find_class("Calls", ee);
    methodblock *mb = host::find_method(cb, "even", "(I)Z");
    CHECK(host::init_class(cb, ee) && even(mb, 10, ee) && (mb->fb.access & ACC_MACHINE_COMPILED));

    rejit_list **place = static_cast<code_info *>(mb->code_info)->rejit;
    if (!CHECK(place && (*place)->n == 1)) return finish();  // the call of `odd`
    const auto &[operand, unpatched] = (*place)->calls[0];
    CHECK(find_committed_code_mb(operand) == mb);
    int32_t &distance = *static_cast<int32_t *>(operand);
    const int32_t patched = distance;
    CHECK(patched != unpatched);
    distance = unpatched;
    CHECK(!even(mb, 7, ee) && distance == patched);
    return finish();
}

int main() { run_in_machine<test>(); }
