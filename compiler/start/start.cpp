// The library's two exported entries.
//
// `java_lang_Compiler_start` runs once, on a thread of the machine, before any hook can be called. The order
// of its steps matters: whoever is initialised may use all who stand before.
//
// What the compiler reads from the environment, here and elsewhere. FILE may be "stderr".
//
//   VORL_COMPILING                FILE: loaded classes, compiled methods. +FILE appends
//   VORL_DEBUGFILE                FILE: what passes meet and decide; also what would go to GEN, CODE and RT
//   VORL_GENFILE                  FILE: the method between the passes, its frame, its maps; also CODE and RT
//   VORL_CODEFILE                 FILE: each operation and its machine code
//   VORL_RTFILE                   FILE: what runtime and compile control do while the program runs
//   VORL_ILFILE                   FILE: the method after each step; without one it goes to DEBUG or GEN
//   VORL_MAPFILE                  FILE: the bytecode and line behind each address
//   VORL_MTRACEFILE               FILE: nothing yet
//   VORL_MTRACEBFILE              FILE: nothing yet
//   VORL_FILECBNAME               the class to trace: java/util/Vector, or java/% for all that begin so
//   VORL_FILEMBNAME               the method to trace
//   VORL_FILETHNAME               the thread to trace
//   VORL_DEBUGPASS                1: traces the run of code generation that only counts, too
//   VORL_DEBUG_CONTROL_FILE       a file with settings for one method: trace/control_file.cpp
//   VORL_DEBUGSTATUS              for code under test: no pass asks for it
//   VORL_DEBUGLEVEL               for code under test: no pass asks for it
//
//   VORL_COMPILEOPT               optimisations to switch off: ir/options.def
//   VORL_SKIPSUBOPT               one of them, or a SubOption of ir/options.h, for some methods alone:
//   VORL_SKIPCBNAME               ... their class: java/util/Vector, or java/* for all that begin so
//   VORL_SKIPMBNAME               ... their name
//   VORL_STOPCBNAME               ... the class of further ones
//   VORL_STOPMBNAME               ... and the name
//   VORL_SKIPBBFROM               ... the first of their blocks, where it can be for some blocks alone
//   VORL_SKIPBBUPTO               ... the last one
//   DISABLE_NULLCHECK             1: known values remove no null checks
//   DISABLE_ARRAYCHECK            1: ... no bounds checks
//   DISABLE_TYPEFLOW              1: ... decide nothing about ints
//   DISABLE_CLASSFLOW             1: ... nothing about classes
//   DISABLE_CALC_CONST            1: copy propagation computes nothing
//   DISABLE_PROPAGATE_BETWEEN_BB  1: ... does not follow chains of blocks
//   DISABLE_COPYPROPA_FINAL       1: ... does without its second walk
//   DISABLE_PRIVATIZE             1: loops keep no fields in locals
//   PRIVATIZE_MASK                bits of the fields that they may keep: quads/common/expressions.cpp
//   COMMONING_MASK                bits of the values that are computed once: likewise
//   VORL_INLINEDEPTH              limits of the inliner: inline/callees.h
//   VORL_EMPTYDEPTH               ... likewise
//   VORL_SMCDEPTH                 ... likewise
//   VORL_SMCBCSIZE                ... likewise
//
//   VORL_BUFSIZE                  how much memory for code is taken at a time: 4M
//   VORL_PROCESSOR_TYPE           the family of processors to write code for: 4 to 7
//   VORL_INJECT                   steps that fail, in debug builds: dump/faults.cpp

#include "start/start.h"

#include <unistd.h>

#include <cstdlib>
#include <cstring>

#include "hierarchy/hierarchy.h"
#include "inline/inline.h"
#include "ir/options.h"
#include "ir/processor.h"
#include "memory/code.h"
#include "memory/committed_code.h"
#include "runtime/runtime.h"
#include "trace/channels.h"

extern "C" uint32_t jit_small_object, jit_small_array;  // runtime/allocation.S

int vorl_compiler_version, vorl_java_version, vorl_java_minor_version;

static void open_traces() {
    set_debug_pass(std::getenv("VORL_DEBUGPASS"));
    open_channel(TRACE_DEBUG, std::getenv("VORL_DEBUGFILE"));
    open_channel(TRACE_GEN, std::getenv("VORL_GENFILE"));
    open_channel(TRACE_IL, std::getenv("VORL_ILFILE"));
    open_channel(TRACE_CODE, std::getenv("VORL_CODEFILE"));
    open_channel(TRACE_RT, std::getenv("VORL_RTFILE"));
    open_channel(TRACE_MAP, std::getenv("VORL_MAPFILE"));
    set_trace_filters(std::getenv("VORL_FILECBNAME"), std::getenv("VORL_FILEMBNAME"),
                      std::getenv("VORL_FILETHNAME"), "KESTR-" BUILD_DATE);
    open_mtrace_files(std::getenv("VORL_MTRACEFILE"), std::getenv("VORL_MTRACEBFILE"));
}

// With the RT channel open every allocation shows there.
static void choose_allocation() {
    if (trace_channel[TRACE_RT]) jit_small_object = jit_small_array = 0;
}

static void read_selection() {
    set_selection(std::getenv("VORL_SKIPCBNAME"), std::getenv("VORL_SKIPMBNAME"),
                  std::getenv("VORL_SKIPSUBOPT"), std::getenv("VORL_STOPCBNAME"),
                  std::getenv("VORL_STOPMBNAME"));
    parse_option_words(std::getenv("VORL_COMPILEOPT"));
    open_compile_history(std::getenv("VORL_COMPILING"), !(option_word_a & A_NTITLE));
}

static void split_version(int version) {
    vorl_compiler_version = version >> 24;
    vorl_java_version = version >> 16 & 0xFF;
    vorl_java_minor_version = version & 0xFFFF;
}

static void print_versions() {
    print_debugfile("\n@@@@@@@@@@@@@@@@ InitializeForCompiler @@@@@@@@@@@@@@@@\n");
    print_debugfile("    JAVA VERSION           : %d\n", vorl_java_version);
    print_debugfile("    JAVA MINOR VERSION     : %d\n", vorl_java_minor_version);
    print_debugfile("    COMPILER VERSION       : %d\n", vorl_compiler_version);
    print_debugfile("    JIT VERSION            : %s\n", JIT_VERSION);
}

static void print_processor() {
    static constexpr const char *names[] = {"Unknown", "No CPUID", "", "486", "Pentium", "Pentium Pro"};
    print_debugfile("    PROCESSOR TYPE         : %s\n", names[processor_type]);
    print_debugfile("    OS TYPE                : %s\n", "Tirsk");
    print_debugfile("    PAGE SIZE              : %d byte\n", getpagesize());
    print_debugfile("@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@@\n\n");
}

// The cache is filled with the eight-byte compare-and-exchange, which came with the Pentium. That of call
// sites is always in use, so both follow every change.
static void select_pc_lookup() {
    code_lookup.purge = pc_cache_purge;
    code_lookup.forget = pc_cache_forget;
    if (processor_type != PENTIUM && processor_type != PENTIUM_PRO) return;
    if (option_word_b & B_NSCC_CACHE) return;
    code_lookup.find = cached_find_committed_code;
    code_lookup.find_mb = cached_find_committed_code_mb;
}

extern "C" int java_lang_Compiler_start(void **vector) {
    void *hook = *static_cast<void **>(vector[LINK_hook_class_load]);
    if (hook == reinterpret_cast<void *>(class_load_hook)) {
        print_debugfile("***** Re-loading Compiler class. (0x%08x <-> 0x%08x) *****\n",
                        reinterpret_cast<uintptr_t>(hook), reinterpret_cast<uintptr_t>(class_load_hook));
        return 0;
    }
    open_traces();
    read_selection();
    split_version(*static_cast<int *>(vector[LINK_version]));
    print_versions();
    if (check_machine(vector) != 0) return 1;
    print_debugfile("    JVM RELEASE            : %s\n", vm.release);
    print_debugfile("    Compiler Revision    : %s\n", static_cast<const char *>(vector[LINK_revision]));
    init_debug_control(parse_option_words);
    debug_control_log(nullptr);
    choose_allocation();
    probe_processor();
    print_processor();
    init_committed_code();
    select_pc_lookup();
    init_jit_memory();
    cha_init_lock();
    init_interface_calls();
    init_inlining_limits();
    set_up_loaded_classes();
    unwind_stack = option_word_b & B_UNWIND_STACK;
    install_hooks(vector);
    return 0;
}

// Fills all `size` bytes: text that is longer has no terminator.
extern "C" void jit_CompilerVersion(char *buf, int size) {
    if (size <= 0) return;
    std::strncpy(buf, JIT_VERSION, size);
    constexpr int end = sizeof JIT_VERSION - 1;
    if (size <= end + 1) return;
    buf[end] = '-';
    std::strncpy(buf + end + 1, BUILD_DATE, size - end - 1);
}
