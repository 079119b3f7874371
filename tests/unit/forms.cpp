// The printed forms of methods of each shape, blocks and quadruples, against files that somebody has read.
//
// A text that differs is left beside this program, to be read before it replaces the file in forms/.

#include <fstream>
#include <sstream>

#include "bytecode/bytecode.h"
#include "dump/dump.h"
#include "quad_form.h"
#include "unit.h"

// Blocks, order, loops and subroutines, then the operations. The record before them holds addresses.
static std::string printed_form(const methodinformation *minfo) {
    char *text = nullptr;
    size_t size = 0;
    FILE *stream = open_memstream(&text, &size);
    dump_minfo(minfo, stream);
    dump_codeattr(minfo, stream);
    std::fclose(stream);
    const std::string all(text, size);
    std::free(text);
    return all.substr(all.find("bb_table[bb_num"));
}

static void compare_text(const methodinformation *minfo, const std::string &name) {
    const std::string actual = printed_form(minfo);
    std::ifstream file(std::filesystem::path(__FILE__).parent_path() / "forms" / name);
    std::stringstream expected;
    expected << file.rdbuf();
    CHECK_CASE(actual == expected.str(), name.c_str());
    if (actual != expected.str()) std::ofstream(build_folder() / "unit" / name) << actual;
}

static void compare(const char *class_name, const char *method, ExecEnv *ee) {
    ClassClass *cb = host::find_class(class_name, ee);
    methodblock *mb = cb->methods;
    while (std::strcmp(mb->fb.name, method) != 0) ++mb;
    {
        test_compile stack_form(mb, ee, 1);
        CHECK_CASE(JITTraverseNativeCode(&stack_form.minfo, ee, 0), method);
        compare_text(&stack_form.minfo, std::string(method) + ".txt");
    }
    test_compile quadruples(mb, ee, 1);  // no optimiser changes these files
    CHECK_CASE(quad_form::translate(quadruples), method);
    compare_text(&quadruples.minfo, std::string(method) + ".quads.txt");
}

static int test(ExecEnv *ee) {
    compare("Shapes", "nestedLoops", ee);
    compare("Shapes", "twoRegions", ee);
    compare("Shapes", "dense", ee);
    compare("Shapes", "sparse", ee);
    compare("Corners", "nestedSubroutines", ee);
    return finish();
}

int main() { run_in_machine<test>(); }
