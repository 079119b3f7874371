// Pass 1 over every method of the class library, the test programs and the examples.

#include "java_machine.h"
#include "trace/assert.h"
#include "unit.h"

static int n_methods;

static void translate(methodblock *mb, ExecEnv *ee) {
    ++n_methods;
    const std::string name = std::string(mb->fb.clazz->name) + "." + mb->fb.name + mb->fb.signature;
    static FILE *const nowhere = std::fopen("/dev/null", "w");
    test_compile compile(mb, ee);
    compile.minfo.il_file = nowhere;  // the dumps have invariants of their own
    try {
        CHECK_CASE(passes_front_end(compile, ee) == !is_refused(mb), name.c_str());
    } catch (const AttemptAbandoned &abandoned) {
        CHECK_CASE(!abandoned.reason, name.c_str());
    }
}

static int test(ExecEnv *ee) {
    for_every_method(ee, [ee](methodblock *mb) { translate(mb, ee); });
    std::printf("%d methods\n", n_methods);
    return finish();
}

int main() { run_in_machine<test>(); }
