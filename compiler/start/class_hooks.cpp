// Prepares the methods of every class that the machine loads, so that a method's first call compiles it.

#include <cstdlib>
#include <cstring>
#include <vector>

#include "control/control.h"
#include "hierarchy/hierarchy.h"
#include "inline/inline.h"
#include "memory/code.h"
#include "memory/committed_code.h"
#include "memory/invokers.h"
#include "runtime/runtime.h"
#include "start/start.h"
#include "trace/trace.h"

static constexpr char SEPARATOR[] =
    "/* ============================================================================ */\n";

static void print_history(const char *what, const ClassClass *cb) {
    if (!compile_history) return;
    std::fprintf(compile_history, "%s %8.8x [%s] %4.4x/%4.4x\n", what,
                 static_cast<unsigned>(reinterpret_cast<uintptr_t>(cb)), cb->name, cb->access, cb->flags);
    std::fflush(compile_history);
}

// A method is reached from the machine through its invoker, from compiled code through its gate.
static void set_up_method(methodblock *mb) {
    mb->compile_status = 0;
    if (std::strcmp(mb->fb.name, "<clinit>") == 0)
        mb->never_compile = COMPILED_IN_LOOPS_ONLY;
    else
        set_first_call_invoker(mb);
    gen_gate_routine(mb);
    install_replacement(mb);
}

static bool set_up_class(ClassClass *cb) {
    auto *key = reinterpret_cast<Object *>(cb);
    vm.monitors->enter(key, nullptr);
    bool ok = alloc_nccb(cb);
    if (ok) {
        for (int i = 0; i < cb->cbMethodsCount; ++i) {
            check_break_at(&cb->methods[i], COMPCTRL_1);
            set_up_method(&cb->methods[i]);
        }
    }
    if (ok) set_triv_method_types(cb);
    vm.monitors->exit(key, nullptr);
    std::fflush(stdout);
    return ok && cha_load_class(cb) == 0;
}

VREG int class_load_hook(ClassClass *cb) {
    print_history("Resolving", cb);
    print_debugfile(SEPARATOR);
    print_debugfile("    CLASS: %s is entering into InitializeForCompiler\n", cb->name);
    print_debugfile(SEPARATOR);
    print_debugfile("Loaded class: %s, n_methods=%d\n", cb->name, cb->cbMethodsCount);
    return set_up_class(cb) ? 0 : 1;
}

VREG void class_free_hook(ClassClass *cb) {
    print_history("Unloading", cb);
    print_debugfile("GCGCGCGCGC FREECLASS: %s GCGCGCGCGCGCGCGCGCCGCGCGGCGC\n", cb->name);
    forget_caught_classes();
    forget_implementations(cb);
    if (!(cb->flags & CCF_VERIFIED)) return;
    print_debugfile("           cbJitMemoryBlock=%x, cbMethodsCount=%d\n", 0, cb->cbMethodsCount);
    print_debugfile("DEREGISTER CB: %s\n", cb->name);
    revoke_committed_codes(cb);
    cha_unload_class(cb);
    for (int i = 0; i < cb->cbMethodsCount; ++i) {
        cb->methods[i].CompiledCode = nullptr;
        cb->methods[i].code_info = nullptr;
    }
}

// ---- Classes that were there first

namespace {

enum State : uint8_t { NOT_VISITED, IN_PROGRESS, DONE };

struct LoadedClasses {
    ClassClass **classes;
    int n;
    std::vector<State> state;

    void visit(ClassClass *cb) {
        if (!cb) return;
        int i = index_of(cb);
        if (state[i] == DONE) return;
        if (state[i] == IN_PROGRESS) {
            std::fprintf(stderr, "JIT ERROR: class %s is its own superclass\n", cb->name);
            std::exit(-1);
        }
        state[i] = IN_PROGRESS;
        jit_assert(cb->superclass || cb == *vm.class_Object);
        visit(cb->superclass);
        for (int k = 0; k < cb->cbImplementsCount; ++k) {
            ClassClass *interface = cb->constantpool[cb->implements[k]].clazz;
            jit_assert(is_interface(interface));
            visit(interface);
        }
        state[i] = DONE;
        if (class_load_hook(cb) != 0) {
            std::fprintf(stderr, "JIT ERROR: no memory for the methods of class %s\n", cb->name);
            std::exit(1);
        }
    }

    int index_of(const ClassClass *cb) const {  // the table is sorted by name; loaders may share names
        int low = 0, high = n;
        while (low < high) {
            int middle = (low + high) / 2;
            (std::strcmp(classes[middle]->name, cb->name) < 0 ? low = middle + 1 : high = middle);
        }
        while (low < n && classes[low] != cb) ++low;
        jit_assert(low < n);
        return low;
    }
};

}  // namespace

void set_up_loaded_classes() {
    vm.classes_lock();
    LoadedClasses loaded{*vm.classes, *vm.n_classes, std::vector<State>(*vm.n_classes)};
    for (int i = 0; i < loaded.n; ++i) loaded.visit(loaded.classes[i]);
    vm.classes_unlock();
}
