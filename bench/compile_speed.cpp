// Compiles every method of the class library, and prints how long it takes for a byte of bytecode.
//
// All is compiled several times, each time from the state that the methods had before. As with the kernels,
// the first time does not count, and the median of the others does. No Java code runs once the compiler has
// started. Measured is the processor time of the compiling thread, so that other programs do not count.
// Under an emulator it is several times what the processor itself would need: about four times under
// qemu-i386.

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <vector>

#include "control/control.h"
#include "host/classes.h"
#include "host/link_vector.h"
#include "host/threads.h"
#include "memory/code.h"
#include "start/start.h"

namespace {

constexpr int TIMES = 5;

// A method, with all that a compile changes in its records.
struct Method {
    explicit Method(methodblock *mb)
        : mb(mb),
          block(*mb),
          info(*static_cast<code_info *>(mb->code_info)),
          handlers(mb->exception_table, mb->exception_table + mb->exception_table_length) {}

    void restore() const {
        *mb = block;
        *static_cast<code_info *>(mb->code_info) = info;
        std::copy(handlers.begin(), handlers.end(), mb->exception_table);
    }

    methodblock *mb;
    methodblock block;
    code_info info;
    std::vector<exceptiontable> handlers;
};

std::filesystem::path library() {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "classes";
}

// Initialised, as a class is whose methods are called.
std::vector<ClassClass *> load_classes(ExecEnv *ee) {
    std::vector<ClassClass *> classes;
    for (const auto &file : std::filesystem::recursive_directory_iterator(library())) {
        if (file.path().extension() != ".class") continue;
        const std::string name = file.path().lexically_relative(library()).replace_extension().string();
        ClassClass *cb = host::find_class(name.c_str(), ee);
        if (!cb || !host::init_class(cb, ee)) {
            std::fprintf(stderr, "compile_speed: class %s cannot be used\n", name.c_str());
            host::exit_machine(1);
        }
        classes.push_back(cb);
    }
    return classes;
}

std::vector<Method> methods_of(const std::vector<ClassClass *> &classes) {
    std::vector<Method> methods;
    for (ClassClass *cb : classes) {
        for (methodblock *mb = cb->methods; mb < cb->methods + cb->cbMethodsCount; ++mb) {
            const bool has_code_already = mb->fb.access & ACC_MACHINE_COMPILED;  // written by hand
            if (mb->code && !mb->never_compile && !has_code_already) methods.emplace_back(mb);
        }
    }
    return methods;
}

double processor_time() {  // in microseconds
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return now.tv_sec * 1e6 + now.tv_nsec / 1e3;
}

double compile_all(const std::vector<Method> &methods, ExecEnv *ee) {
    for (const Method &method : methods) method.restore();
    const double start = processor_time();
    for (const Method &method : methods) jit_fast_compile(method.mb, ee, nullptr, nullptr);
    return processor_time() - start;
}

void measure(ExecEnv *ee) {
    if (!host::load_base_classes(ee)) host::exit_machine(1);
    const std::vector<ClassClass *> classes = load_classes(ee);
    if (java_lang_Compiler_start(host::link_vector()) != 0) host::exit_machine(1);

    const std::vector<Method> methods = methods_of(classes);
    compile_all(methods, ee);
    std::vector<double> times;
    for (int i = 0; i < TIMES; ++i) times.push_back(compile_all(methods, ee));
    std::sort(times.begin(), times.end());

    int bytes = 0, interpreted = 0;
    for (const Method &method : methods) {
        bytes += method.mb->code_length;
        interpreted += method.mb->never_compile;
    }
    std::printf(
        "compiling: %.2f microseconds a byte of bytecode (class library, %d times: %d bytes in %d methods",
        times[TIMES / 2] / bytes, TIMES + 1, bytes, static_cast<int>(methods.size()));
    if (interpreted) std::printf(", %d of them left to the interpreter", interpreted);
    std::printf(")\n");
    host::exit_machine(0);
}

}  // namespace

int main() {
    host::set_class_path(library().c_str());
    host::run_first_thread(measure);
}
