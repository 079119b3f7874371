// The program Copies checks itself; here it must have copied in line, for each type of elements.

#include <cstring>

#include "control/driver.h"
#include "host/classes.h"
#include "java_machine.h"
#include "unit.h"

static int n_copies;

static bool count_copies(Attempt &a) {
    const methodblock *mb = a.minfo->mb;
    if (std::strcmp(mb->fb.name, "copy") != 0 || std::strcmp(mb->fb.clazz->name, "Copies") != 0) return true;
    for (bbattribute *bb : reachable_blocks(a.minfo))
        for (int i = 0; i < bb->n_code; ++i) n_copies += Get_OPC(bb->code[i]) == OPC_MEMCOPY;
    return true;
}

static int test(ExecEnv *ee) {
    std::vector<Pass> passes(compile_passes.begin(), compile_passes.end());
    passes.insert(passes.end() - 1, {"copies", 3, count_copies});
    compile_passes = passes;

    ClassClass *cb = host::find_class("Copies", ee);
    CHECK(host::call_java(host::find_method(cb, "main", "([Ljava/lang/String;)V"), nullptr,
                          std::vector<int32_t>{0}.data(), nullptr, ee));
    CHECK(*reinterpret_cast<int32_t *>(&host::find_field(cb, "copies", "I")->u.static_value) > 0);
    CHECK(host::find_field(cb, "wrong", "I")->u.static_value == 0);
    CHECK(n_copies == 6);
    return finish();
}

int main() { run_in_machine<test>(); }
