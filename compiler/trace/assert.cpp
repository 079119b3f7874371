// What happens when an invariant is broken.

#include "trace/assert.h"

#include <cstdio>
#include <cstdlib>

#include "machine/link_vector.h"
#include "trace/trace.h"

bool compiling_here() {
    ExecEnv *ee = vm.current_ee ? vm.current_ee() : nullptr;
    return ee && ee->exec_mode == EXEC_COMPILING;
}

void assertion_failed(const char *expression, const char *file, int line) {
    std::fprintf(stderr, "Assertion failed: %s, file %s, line %d\n", expression, file, line);
    print_codefile("Assertion failed: %s, file %s, line %d\n", expression, file, line);
    if (compiling_here()) throw AttemptAbandoned{expression};
    std::fflush(nullptr);
    std::abort();
}
