// Compiles every method of library, test programs and examples, with all that the machine can resolve
// meanwhile and with nothing resolved: each must get its code at the first attempt, though most are never
// called here.

#include <sys/wait.h>

#include "control/driver.h"
#include "java_machine.h"
#include "quad_form.h"
#include "unit.h"

namespace {

int first_attempts, later_attempts;

bool count_attempt(Attempt &a) {
    ++(a.level == 2 ? first_attempts : later_attempts);
    return true;
}

// Other threads may be fetching the call while it is led to its method: a processor takes eight aligned bytes
// at once.
void check_calls(const methodblock *mb, const char *name) {
    rejit_list **calls = static_cast<code_info *>(mb->code_info)->rejit;
    for (int i = 0; calls && i < (*calls)->n; ++i)
        CHECK_CASE(reinterpret_cast<uintptr_t>((*calls)->calls[i].operand) % 8 <= 4, name);
}

pid_t late_process;

int test(ExecEnv *ee) {
    std::vector<Pass> passes = {{"count", 0, count_attempt}};
    passes.insert(passes.end(), quad_form::passes.begin(), quad_form::passes.end());
    compile_passes = passes;
    for_every_method(ee, [ee](methodblock *mb) {
        if (mb->fb.access & ACC_MACHINE_COMPILED || mb->never_compile)
            return;  // initialisers stay interpreted
        const std::string name = std::string(mb->fb.clazz->name) + "." + mb->fb.name + mb->fb.signature;
        const bool refused = is_refused(mb);
        CHECK_CASE((jit_fast_compile(mb, ee, nullptr, nullptr) != 0) == refused, name.c_str());
        CHECK_CASE(refused || later_attempts == 0, name.c_str());
        check_calls(mb, name.c_str());
        later_attempts = 0;
        host::take_exception(ee);
    });
    CHECK(first_attempts > 1000);
    int status = 0;
    if (late_process) CHECK(waitpid(late_process, &status, 0) == late_process && status == 0);
    return finish();
}

}  // namespace

int main() {
    late_process = fork();
    if (!late_process) setenv("MORAV_RESOLVE", "late", 1);
    run_in_machine<test>();
}
