#include "bytecode/bytecode.h"
#include "java_machine.h"
#include "quads/quads.h"
#include "regs/stack_regs.h"
#include "control/driver.h"
#include "trace/assert.h"
#include "unit.h"

static int n_methods;

static void translate(methodblock *mb, ExecEnv *ee) {
    if (is_refused(mb)) return;
    ++n_methods;
    const std::string name = std::string(mb->fb.clazz->name) + "." + mb->fb.name + mb->fb.signature;
    test_compile compile(mb, ee);
    methodinformation *minfo = &compile.minfo;
    minfo->method_attrib |= MATTR_NO_BB_LOCAL_TBL;
    minfo->option_b |= B_NINLINE_ARRAYCOPY;
    try {
        if (JITTraverseNativeCode(minfo, ee, 0) == 0) {  // only where exception ranges cross
            CHECK_CASE(name == "Corners.overlap(I)I", name.c_str());
            return;
        }
        CHECK_CASE(stack_regalloc_driver(minfo) == 0, name.c_str());
        Attempt a{minfo, ee, 0};
        measure_stacks(a);
        int failure = 0;
        CHECK_CASE(Q_optimization_driver(minfo, &failure) == 0, name.c_str());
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
