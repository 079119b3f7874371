// Runs a Java class as the machine does, but each method that is compiled is copied first, block by block,
// and entered in the copy:
//
//     test_copied_blocks [-cp PATH CLASS [ARG...]]
//
// Without arguments it runs a test program that fails by itself. Some of the random methods run here, too.

#include "control/driver.h"
#include "host/traces.h"
#include "java_machine.h"
#include "graph/graph.h"

namespace {

std::vector<std::string> command = {"Corners"};
bool is_test = true;

// The handlers stay; they lead back into what was copied.
bool enter_copy(Attempt &a) {
    methodinformation *minfo = a.minfo;
    const bbattribute *first = minfo->bb_table[1];
    const int last = minfo->n_bb - 2;
    bbattribute *entry = add_entry_block(minfo);
    const int copy = duplicate_method(minfo, {.from = minfo, .place = first});
    set_successors(minfo, entry, {copy});
    add_cins_list(minfo, last, copy, minfo->n_bb - 2, minfo->mb->code_length & 1);
    put_blocks_in_order(minfo);
    return true;
}

int run_class(ExecEnv *ee) {
    host::trace_routines = &jit_traces;
    std::vector<Pass> passes;
    for (const Pass &pass : compile_passes) {
        passes.push_back(pass);
        if (pass.number == 1) passes.push_back({"copy", 2, enter_copy});
    }
    compile_passes = passes;

    std::vector<const char *> arguments;
    for (size_t i = 1; i < command.size(); ++i) arguments.push_back(command[i].c_str());
    methodblock *main = host::find_main(command[0].c_str(), ee);
    const bool returned =
        main && host::run_main(main, arguments.size(), const_cast<char **>(arguments.data()), ee);
    if (Object *exception = host::take_exception(ee)) host::print_uncaught(exception, ee);
    if (!is_test) return !returned;
    CHECK(returned);
    return finish();
}

}  // namespace

int main(int argc, char **argv) {
    if (argc < 4 || std::strcmp(argv[1], "-cp")) run_in_machine<run_class>();
    is_test = false;
    command.assign(argv + 3, argv + argc);
    run_in_machine<run_class>(argv[2]);
}
