// The program `morav`: loads the compiler and runs a Java class.

#include <dlfcn.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <string>

#include "host/classes.h"
#include "host/kernel/kernel.h"
#include "host/link_vector.h"
#include "host/threads.h"
#include "host/traces.h"

using namespace host;

namespace {

constexpr int UNCAUGHT = 1, WRONG_USAGE = 2;

struct {
    bool interpret_only = false;
    const char *class_path = ".";
    const char *class_name = nullptr;
    int argc = 0;
    char **argv = nullptr;
} options;

bool parse(int argc, char **argv) {
    int i = 1;
    for (; i < argc && argv[i][0] == '-'; ++i) {
        if (!std::strcmp(argv[i], "-int")) {
            options.interpret_only = true;
        } else if (!std::strcmp(argv[i], "-cp") && i + 1 < argc) {
            options.class_path = argv[++i];
        } else {
            return false;
        }
    }
    if (i == argc) return false;
    options.class_name = argv[i++];
    options.argc = argc - i;
    options.argv = argv + i;
    return true;
}

std::string program_folder() {
    char path[4096];
    ssize_t n = readlink("/proc/self/exe", path, sizeof path);
    std::string program(path, n > 0 ? n : 0);
    return program.substr(0, program.rfind('/') + 1);
}

// Without a compiler the program still runs.
void start_compiler() {
    std::string library = program_folder() + "KESTR_G.so";
    void *handle = dlopen(library.c_str(), RTLD_NOW | RTLD_GLOBAL);
    if (!handle) {
        std::fprintf(stderr, "morav: runs without compiler: %s\n", dlerror());
        return;
    }
    note_program_text();
    auto start = reinterpret_cast<int (*)(void **)>(dlsym(handle, "java_lang_Compiler_start"));
    auto *traces = static_cast<const TraceRoutines *>(dlsym(handle, "jit_traces"));
    if (start && traces && start(link_vector()) == 0)
        trace_routines = traces;
    else
        std::fprintf(stderr, "morav: runs without compiler: it did not start\n");
}

// Initialises a class and calls a static method of it that takes nothing.
bool call_static(const char *class_name, const char *name, const char *signature, MethodResult *result,
                 ExecEnv *ee) {
    ClassClass *cb = find_class(class_name, ee);
    return cb && init_class(cb, ee) &&
           call_java(find_method(cb, name, signature), nullptr, nullptr, result, ee);
}

// What every program needs, and its own class. 0: an exception is pending.
methodblock *prepare(ExecEnv *ee) {
    MethodResult thread;
    if (!call_static("java/lang/Thread", "attachMain", "()Ljava/lang/Thread;", &thread, ee)) return nullptr;
    ee->thread = thread.ref;
    ClassClass *system = find_class("java/lang/System", ee);
    return system && init_class(system, ee) ? find_main(options.class_name, ee) : nullptr;
}

void run_program(ExecEnv *ee) {
    if (names_threads(options.class_name)) expect_threads();
    if (!load_base_classes(ee)) exit_machine(UNCAUGHT);
    int status = UNCAUGHT;
    if (methodblock *main = prepare(ee)) {  // without the compiler: each method runs once
        if (!options.interpret_only) start_compiler();
        if (run_main(main, options.argc, options.argv, ee)) status = 0;
    }
    if (Object *exception = take_exception(ee)) print_uncaught(exception, ee);
    if (ee->thread && !plain_locks) call_static("java/lang/Thread", "awaitOthers", "()V", nullptr, ee);
    exit_machine(status);
}

}  // namespace

int main(int argc, char **argv) {
    if (!parse(argc, argv)) {
        std::fprintf(
            stderr,
            "usage: morav [-int] [-cp PATH] CLASS [ARG...]\n"
            "  -int      interpret only, leave the compiler out\n"
            "  -cp PATH  folders with class files, separated by ':'; the current one unless given\n");
        return WRONG_USAGE;
    }
    std::string path = std::string(options.class_path) + ":" + program_folder() + "classes";
    set_class_path(path.c_str());
    run_first_thread(run_program);
}
