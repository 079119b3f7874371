// The compile history: a line for each class and each compile, in a file of its own.

#include <cstring>
#include <ctime>

#include "trace/channels.h"

FILE *compile_history;

FILE *fault_history() {
#if KESTR_DEBUG
    return stderr;
#else
    return compile_history;
#endif
}

void open_compile_history(const char *name, bool with_title) {
    if (!name) return;
    bool append = *name == '+';
    if (append) ++name;
    if (!*name) return;
    if (std::strcmp(name, "stderr") == 0) {
        compile_history = stderr;
    } else if (std::strcmp(name, "stdout") == 0) {
        compile_history = stdout;
    } else if ((compile_history = open_trace_file(name, append)) && with_title) {
        std::time_t now = std::time(nullptr);
        std::fprintf(compile_history, "\n**** VORL Compile History **** %s\n",
                     std::asctime(std::localtime(&now)));
        std::fflush(compile_history);
    }
}
