// Copies of arrays in line. The program Copies checks itself; here its calls of System.arraycopy know the
// types of their arguments, as they do once the types of values are analysed.

#include <cstring>

#include "control/driver.h"
#include "host/classes.h"
#include "java_machine.h"
#include "unit.h"

static int n_copies;

// The method's first parameter is the array that it copies from.
static bool tell_types(Attempt &a) {
    const methodblock *mb = a.minfo->mb;
    if (std::strcmp(mb->fb.name, "copy") != 0 || std::strcmp(mb->fb.clazz->name, "Copies") != 0) return true;
    const char *type = mb->fb.signature + 1;
    const auto length = type[1] == 'L' ? std::strchr(type, ';') + 1 - type : 2;
    for (bbattribute *bb : reachable_blocks(a.minfo)) {
        for (int i = 0; i < bb->n_code; ++i) {
            cattr *c = bb->code[i];
            if (!Is_invoke_cattr(c)) continue;
            constexpr int N = 5;
            auto *map = static_cast<stackmap *>(
                wmem_alloc(a.minfo->wsid, offsetof(stackmap, entries) + N * sizeof(stackmap_entry)));
            map->n_entries = N;
            auto *info = wmem_new<stackmap_info>(a.minfo->wsid);
            info->kind = SMI_SIGNATURE;
            info->length = length;
            info->data = const_cast<char *>(type);
            map->entries[0].info = map->entries[2].info = info;
            c->op1 = reinterpret_cast<intptr_t>(map);
        }
    }
    return true;
}

static bool count_copies(Attempt &a) {
    for (bbattribute *bb : reachable_blocks(a.minfo))
        for (int i = 0; i < bb->n_code; ++i) n_copies += Get_OPC(bb->code[i]) == OPC_MEMCOPY;
    return true;
}

static int test(ExecEnv *ee) {
    std::vector<Pass> passes(compile_passes.begin(), compile_passes.end());
    passes.insert(passes.begin() + 1, {"types", 1, tell_types});
    passes.insert(passes.end() - 1, {"copies", 3, count_copies});
    compile_passes = passes;

    ClassClass *cb = host::find_class("Copies", ee);
    int32_t result[2];
    CHECK(host::call_java(host::find_method(cb, "main", "([Ljava/lang/String;)V"), nullptr,
                          std::vector<int32_t>{0}.data(), result, ee));
    CHECK(*reinterpret_cast<int32_t *>(&host::find_field(cb, "copies", "I")->u.static_value) > 0);
    CHECK(host::find_field(cb, "wrong", "I")->u.static_value == 0);
    CHECK(n_copies == 6);
    return finish();
}

int main() { run_in_machine<test>(); }
