// What happens when an invariant is broken.

#include "trace/assert.h"

#include <cstdio>
#include <cstdlib>
#include <initializer_list>

#include "machine/link_vector.h"
#include "trace/trace.h"

bool compiling_here() {
    ExecEnv *ee = vm.current_ee ? vm.current_ee() : nullptr;
    return ee && ee->exec_mode == EXEC_COMPILING;
}

void assertion_failed(const char *expression, const char *file, int line) {
    const bool is_survived = compiling_here();
    for (FILE *stream : {is_survived ? fault_history() : stderr, trace_channel[TRACE_CODE]})
        print_file(stream, "Assertion failed: %s, file %s, line %d\n", expression, file, line);
    if (is_survived) throw AttemptAbandoned{expression};
    std::fflush(nullptr);
    std::abort();
}
