// What the class hierarchy answers, and that compiled code obeys classes that are loaded while it runs.

#include "hierarchy/hierarchy.h"

#include <fstream>
#include <iterator>

#include "control/driver.h"
#include "java_machine.h"

namespace {

constexpr int COPIES = 200;

// ================ Answers

methodblock *method_of(const char *class_name, const char *name, const char *signature, ExecEnv *ee) {
    ClassClass *cb = host::find_class(class_name, ee);
    return cb ? host::find_method(cb, name, signature) : nullptr;
}

void answers(ExecEnv *ee) {
    methodblock *m = method_of("Guarded199", "m", "()I", ee);
    CHECK(IsDirectBind(nullptr, m) == m && IsDirectBind(nullptr, m) == m);
    host::find_class("Overrides199", ee);
    CHECK(!IsDirectBind(nullptr, m));
    methodblock *over = method_of("Overrides199", "m", "()I", ee);
    CHECK(IsDirectBind(nullptr, over) == over);

    int n = 0;
    methodblock *next = method_of("java/util/Enumeration", "nextElement", "()Ljava/lang/Object;", ee);
    const int before = (IsDirectBindIntf(nullptr, next, &n), n);
    host::find_class("java/util/StringTokenizer", ee);
    CHECK(!IsDirectBindIntf(nullptr, next, &n) || before == 0);
}

// ================ Guards

// Puts a guard in place of the test of `bound`: `bound == 0` leads to the call, which is the rare path now.
bool bind_calls(Attempt &a) {
    methodinformation *minfo = a.minfo;
    if (std::strncmp(minfo->mb->fb.name, "bound", 5) != 0) return true;
    methodblock *callee = nullptr;
    for (const bbattribute *bb : reachable_blocks(minfo))
        for (int i = 0; i < bb->n_code; ++i)
            if (Is_invoke_cattr(bb->code[i])) callee = static_cast<methodblock *>(bb->code[i]->resolved);
    if (!callee || IsDirectBind(minfo, callee) != callee) return true;
    for (bbattribute *bb : reachable_blocks(minfo)) {
        if (bb->n_code < 2) continue;
        cattr *load = bb->code[bb->n_code - 2], *test = bb->code[bb->n_code - 1];
        if (Get_OPC(load) != OPC_ILOAD || Get_OPC(test) != OPC_ICMP1 || Get_XLOAD_INDEX(load) != 1) continue;
        CHECK(Get_COMPARE(test) == JMP_EQ);
        Set_OPC(load, OPC_OTHERS);
        Set_TYPE(load, OTHERS_OP_NOP);
        Set_OPC(test, OPC_CHA_PATCH);
        test->op2 = reinterpret_cast<intptr_t>(callee);
        test->index32 = 0;
        minfo->bb_table[Get_CHAPATCH_TARGET(test)]->attr2 |= BBATTR2_RARE_PATH;
        minfo->method_attrib |= MATTR_RARE_PATHS;
    }
    return true;
}

// Class files of their own for every race: the names differ in three digits.
std::string make_copies() {
    char folder[] = "/tmp/guardsXXXXXX";
    CHECK(mkdtemp(folder));
    for (const char *name : {"Guarded", "Overrides", "Loops"}) {
        std::ifstream in(build_folder() / "programs" / (std::string(name) + "000.class"), std::ios::binary);
        const std::string original{std::istreambuf_iterator<char>(in), {}};
        for (int i = 0; i < COPIES; ++i) {
            const std::string digits = std::to_string(1000 + i).substr(1);
            std::string copy = original;
            for (size_t at = 0; (at = copy.find("000", at)) != std::string::npos; at += 3)
                copy.replace(at, 3, digits);
            std::ofstream(std::string(folder) + "/" + name + digits + ".class", std::ios::binary) << copy;
        }
    }
    return folder;
}

std::string folder;

int run_tests(ExecEnv *ee) {
    answers(ee);
    std::vector<Pass> passes(compile_passes.begin(), compile_passes.end());
    passes.insert(passes.begin() + 1, {"bind", 1, bind_calls});
    compile_passes = passes;

    methodblock *races = method_of("Guards", "races", "(I)I", ee);
    const int n = COPIES - 1;  // the last copy is for the answers
    host::MethodResult wrong;
    CHECK(host::init_class(races->fb.clazz, ee) && host::call_java(races, nullptr, &n, &wrong, ee));
    CHECK(wrong.i == 0);
    std::filesystem::remove_all(folder);
    return finish();
}

}  // namespace

int main() {
    folder = make_copies();
    run_in_machine<run_tests>(folder);
}
