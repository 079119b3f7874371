// A whole Java machine in the test's process, with the compiler bound to it.
#pragma once

#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <string>
#include <vector>

#include "bytecode/bytecode.h"
#include "memory/compile_frame.h"
#include "control/driver.h"
#include "host/classes.h"
#include "host/link_vector.h"
#include "host/threads.h"
#include "ir/frame.h"
#include "memory/code.h"
#include "memory/pool.h"
#include "start/start.h"
#include "trace/assert.h"
#include "unit.h"

// The folder of the build: programs/ and classes/ in it hold the class files of tests and library.
inline std::filesystem::path build_folder() {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
}

// Runs `test` on the machine's first thread and ends the process with its answer. Classes in `class_path`
// come first.
template <int (*test)(ExecEnv *)>
[[noreturn]] void run_in_machine(const std::string &class_path = "") {
    const std::string path = class_path + (class_path.empty() ? "" : ":") +
                             (build_folder() / "programs").string() + ":" +
                             (build_folder() / "classes").string();
    host::set_class_path(path.c_str());
    host::run_first_thread([](ExecEnv *ee) {
        if (!host::load_base_classes(ee) || java_lang_Compiler_start(host::link_vector()) != 0) _exit(2);
        host::exit_machine(test(ee));
    });
    _exit(2);
}

// What the compile of one method hangs on its thread. Failed assertions throw while it stands.
struct test_compile {
    explicit test_compile(methodblock *mb, ExecEnv *ee, int level = 2)
        : ee(ee), old_mode(ee->exec_mode), frame(mb, ee), level(level) {
        ee->exec_mode = EXEC_COMPILING;
        alloc_committed_memory(&minfo.committed_chain, sizeof(committed_code));
        methodinformation *record = &minfo;
        minfo.mb = mb;
        gencode_driver_setup(&record, mb, nullptr);
        set_options(&minfo, level);
    }
    ~test_compile() { ee->exec_mode = old_mode; }

    ExecEnv *ee;
    int old_mode;
    CompileFrame frame;
    int level;
    methodinformation minfo{};
};

// Pass 1 leaves these methods to the interpreter: exception ranges cross, or code jumps to a handler.
inline bool is_refused(const methodblock *mb) {
    if (std::strcmp(mb->fb.clazz->name, "Corners") != 0) return false;
    return std::strcmp(mb->fb.name, "overlap") == 0 || std::strcmp(mb->fb.name, "jumpToHandler") == 0;
}

// Pass 1. False: the method is given up for good.
inline bool passes_front_end(test_compile &compile, ExecEnv *ee) {
    try {
        CHECK_CASE(JITTraverseNativeCode(&compile.minfo, ee, 0), compile.minfo.mb->fb.name);
        return true;
    } catch (const AttemptAbandoned &abandoned) {
        if (!abandoned.for_good) throw;
        return false;
    }
}

// Its frame would be: the driver lets no pass see it.
inline bool is_too_large(const methodblock *mb) { return mb->nlocals - mb->args_size > MOST_LOCALS; }

// Calls `visit` (methodblock *) for every method with code of the class library, the test programs and the
// examples, but for those that are too large.
template <typename Visit>
void for_every_method(ExecEnv *ee, Visit visit) {
    for (const char *folder : {"classes", "programs"}) {
        const auto root = build_folder() / folder;
        for (const auto &file : std::filesystem::recursive_directory_iterator(root)) {
            if (file.path().extension() != ".class") continue;
            const std::string name = file.path().lexically_relative(root).replace_extension().string();
            ClassClass *cb = host::find_class(name.c_str(), ee);
            CHECK_CASE(cb != nullptr, name.c_str());
            host::take_exception(ee);
            for (int i = 0; cb && i < cb->cbMethodsCount; ++i) {
                if (cb->methods[i].code && !is_too_large(cb->methods + i)) visit(cb->methods + i);
            }
        }
    }
}

// A static method (II)I, which belongs to class Corners, with the given code and exception ranges.
struct bytecode_method : methodblock {
    bytecode_method(std::vector<uint8_t> &bytes, std::vector<exceptiontable> &handlers, ExecEnv *ee)
        : methodblock(*host::find_method(host::find_class("Corners", ee), "regionAfterSubroutine", "(II)I")) {
        code = bytes.data();
        code_length = bytes.size();
        exception_table = handlers.data();
        interpreter_table = handlers.data();
        exception_table_length = interpreter_table_length = handlers.size();
    }
};
