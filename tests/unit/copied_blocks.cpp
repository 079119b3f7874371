// Runs a Java class as the machine does, but each method that is compiled is copied first, block by block, and
// entered in the copy:
//
//     test_copied_blocks [-cp PATH CLASS [ARG...]]
//
// Without arguments it runs one of the test programs. The random methods run here, too.

#include "control/driver.h"
#include "java_machine.h"
#include "stack/stack.h"

namespace {

std::vector<std::string> command;

// The handlers stay; they lead back into what was copied.
bool enter_copy(Attempt &a) {
    methodinformation *minfo = a.minfo;
    const bbattribute *first = minfo->bb_table[1];
    const int last = minfo->n_bb - 2;
    bbattribute *entry = add_entry_block(minfo);
    const int copy = duplicate_method(minfo, {.from = minfo, .place = first});
    set_successors(minfo, entry, {copy});
    add_cins_list(minfo, last, copy, minfo->n_bb - 2, a.minfo->mb->code_length & 1);
    put_blocks_in_order(minfo);
    return true;
}

int run_class(ExecEnv *ee) {
    std::vector<Pass> passes;
    for (const Pass &pass : compile_passes) {
        passes.push_back(pass);
        if (pass.number == 1) passes.push_back({"copy", 2, enter_copy});
    }
    compile_passes = passes;

    std::vector<const char *> arguments;
    for (size_t i = 1; i < command.size(); ++i) arguments.push_back(command[i].c_str());
    const bool returned = host::run_main(command[0].c_str(), arguments.size(), const_cast<char **>(arguments.data()), ee);
    if (Object *exception = host::take_exception(ee)) host::print_uncaught(exception, ee);
    return !returned;
}

}  // namespace

int main(int argc, char **argv) {
    std::string path;
    int i = 1;
    if (argc > 3 && !std::strcmp(argv[1], "-cp")) path = argv[2], i = 3;
    command.assign(argv + i, argv + argc);
    run_in_machine<run_class>(path);
}
