// A machine for test programs: just enough of the link vector for the compiler's memory, registry and traces.
//
// `fake_machine fake;` binds it, makes the calling thread a compiling one with a compile frame, and sets up
// the memory. Methods and classes are made with `fake.add_method`.
#pragma once

#include <deque>
#include <mutex>

#include "machine/link_vector.h"
#include "memory/code.h"
#include "memory/committed_code.h"
#include "memory/compile_frame.h"

struct fake_machine {
    ExecEnv ee{};
    compile_frame frame{};
    std::deque<ClassClass> classes;
    std::deque<methodblock> methods;

    static inline std::recursive_mutex lock;
    static inline ExecEnv *current;

    fake_machine() {
        current = &ee;
        ee.compile_frames = &frame;
        ee.exec_mode = EXEC_COMPILING;
        vm.current_ee = []() VREG { return current; };
        vm.mon_init = [](void *) VREG {};
        vm.mon_enter = [](void *) VREG { lock.lock(); };
        vm.mon_exit = [](void *) VREG { lock.unlock(); };
        init_committed_code();
        init_jit_memory();
    }

    methodblock *add_method(const char *class_name, const char *name, const char *signature) {
        ClassClass &cb = classes.emplace_back();
        cb.name = class_name;
        cb.methods = &methods.emplace_back();
        cb.cbMethodsCount = 1;
        cb.methods->fb.clazz = &cb;
        cb.methods->fb.name = name;
        cb.methods->fb.signature = signature;
        return cb.methods;
    }
};
