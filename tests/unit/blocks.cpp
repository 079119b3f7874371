// Pass 1 over every method of the class library, the test programs and the examples.

#include "bytecode/bytecode.h"
#include "java_machine.h"
#include "trace/assert.h"
#include "unit.h"

static int n_methods;

static void translate(methodblock *mb, ExecEnv *ee) {
    if (!mb->code) return;
    ++n_methods;
    const std::string name = std::string(mb->fb.clazz->name) + "." + mb->fb.name + mb->fb.signature;
    static FILE *const nowhere = std::fopen("/dev/null", "w");
    test_compile compile(mb, ee);
    compile.minfo.il_file = nowhere;  // the dumps have invariants of their own
    try {
        const bool refused = name == "Corners.overlap(I)I";  // its exception ranges cross
        CHECK_CASE((JITTraverseNativeCode(&compile.minfo, ee, 0) == 0) == refused, name.c_str());
    } catch (const AttemptAbandoned &abandoned) {
        CHECK_CASE(!abandoned.reason, name.c_str());
    }
}

static void translate_folder(const char *folder, ExecEnv *ee) {
    const auto root = build_folder() / folder;
    for (const auto &file : std::filesystem::recursive_directory_iterator(root)) {
        if (file.path().extension() != ".class") continue;
        const std::string name = file.path().lexically_relative(root).replace_extension().string();
        ClassClass *cb = host::find_class(name.c_str(), ee);
        CHECK_CASE(cb != nullptr, name.c_str());
        host::take_exception(ee);
        for (int i = 0; cb && i < cb->cbMethodsCount; ++i) translate(cb->methods + i, ee);
    }
}

static int test(ExecEnv *ee) {
    translate_folder("classes", ee);
    translate_folder("programs", ee);
    std::printf("%d methods\n", n_methods);
    return finish();
}

int main() { run_in_machine<test>(); }
