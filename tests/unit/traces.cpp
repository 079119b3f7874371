// Which channel writes to which file, who may write, and what the control file sets.

#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <fstream>
#include <sstream>
#include <string>

#include "fake_machine.h"
#include "ir/options.h"
#include "trace/channels.h"
#include "unit.h"

static std::string folder;
static std::string in_folder(const char *name) { return folder + "/" + name; }

static std::string content(const char *name) {
    std::ifstream file(in_folder(name));
    std::stringstream text;
    text << file.rdbuf();
    return text.str();
}

// For each channel, in the order DEBUG, IL, CODE, GEN, RT, MAP: the letter of the file it writes to.
static void shared_streams() {
    const struct {
        const char *given;  // channels with a file of their own
        const char *expected;
    } rows[] = {
        {"D", "DDDDD-"},  {"DIM", "DIDDDM"}, {"GC", "-GGGG-"}, {"C", "--C---"},
        {"CR", "--C-R-"}, {"I", "-I----"},   {"", "------"},
    };
    constexpr TraceChannel order[] = {TRACE_DEBUG, TRACE_GEN, TRACE_IL, TRACE_CODE, TRACE_RT, TRACE_MAP};
    constexpr char letters[] = "DICGRM";  // by channel
    for (auto &row : rows) {
        for (TraceChannel c : order) {
            std::string name = in_folder(std::string(1, letters[c]).c_str());
            open_channel(c, std::strchr(row.given, letters[c]) ? name.c_str() : nullptr);
        }
        for (int c = 0; c < TRACE_CHANNELS; ++c) print_file(trace_channel[c], "%d", c);
        std::string writes(TRACE_CHANNELS, '-');
        for (char letter : std::string(row.given)) {
            for (char c : content(std::string(1, letter).c_str())) writes[c - '0'] = letter;
        }
        CHECK_CASE(writes == row.expected, row.given);
        for (char letter : std::string(letters)) unlink(in_folder(std::string(1, letter).c_str()).c_str());
    }
}

static void one_file_for_several() {
    std::string file = in_folder("together");
    for (TraceChannel c : {TRACE_DEBUG, TRACE_GEN}) open_channel(c, nullptr);
    for (TraceChannel c : {TRACE_IL, TRACE_CODE}) open_channel(c, file.c_str());
    print_file(trace_channel[TRACE_IL], "operations, ");
    open_compile_history(file.c_str(), false);
    print_codefile("instructions, ");
    print_file(compile_history, "method, ");
    print_file(trace_channel[TRACE_IL], "operations");
    CHECK(content("together") == "operations, instructions, method, operations");
}

static void filters(fake_machine &fake) {
    open_channel(TRACE_DEBUG, in_folder("filtered").c_str());
    std::string long_name(3000, 'x');
    set_trace_filters("java/lang/%", long_name.c_str(), nullptr, "");
    CHECK(!trace_channel[TRACE_DEBUG]);  // closed until a method passes
    set_trace_filters("java/lang/%", nullptr, nullptr, "");
    const struct {
        const char *class_name;
        bool passes;
    } rows[] = {{"java/lang/String", true}, {"java/util/Vector", false}, {"java/lang/Object", true}};
    for (auto &row : rows) {
        switch_channels_for_method(fake.add_method(row.class_name, "run", "()V"));
        CHECK_CASE((trace_channel[TRACE_DEBUG] != nullptr) == row.passes, row.class_name);
    }
    set_trace_filters(nullptr, nullptr, nullptr, "");
    CHECK(content("filtered").starts_with("VORL_FILECBNAME=java/lang/%\nVORL_FILEMBNAME=xxx"));
}

static void thread_filter(fake_machine &fake) {
    fieldblock name{nullptr, "[C", "name", 1, 0, 0, {0}};
    ClassClass thread_class{};
    thread_class.name = "java/lang/Thread";
    thread_class.fields = &name;
    thread_class.fields_count = 1;
    methodtable methods{&thread_class, {}};
    struct {
        Object header;
        Object *name;
    } thread{};
    thread.header.methods = &methods;
    thread.name =
        reinterpret_cast<Object *>(const_cast<char *>("worker"));  // the fake machine's "char array"
    vm.chars_text = [](Object *chars, char *, int) VREG { return reinterpret_cast<char *>(chars); };
    fake.ee.thread = &thread.header;

    open_channel(TRACE_DEBUG, in_folder("threads").c_str());
    for (const char *wanted : {"worker", "work", "main"}) {
        set_trace_filters(nullptr, nullptr, wanted, "");
        print_debugfile("for %s\n", wanted);
    }
    set_trace_filters(nullptr, nullptr, nullptr, "");
    CHECK(content("threads") == "for worker\n");
}

static void control_file(fake_machine &fake) {
    for (int c = 0; c < TRACE_CHANNELS; ++c) trace_channel[c] = nullptr;
    std::string old_file = in_folder("old"), new_file = in_folder("new");
    open_channel(TRACE_DEBUG, old_file.c_str());
    open_channel(TRACE_GEN, nullptr);
    open_channel(TRACE_IL, nullptr);
    std::ofstream(in_folder("control")) << "# DO_LOG_A_CHECK_METHOD_ONLY\n"
                                        << "  DO_LOG_ENABLE\n"
                                        << "DO_LOG_CONTROL_BY_CHECK\n"
                                        << "DO_MB_CHECK_ENABLE\n"
                                        << "CHECK_MB_NAME = main more\n"
                                        << "CHECK_MB_SIG=()V\n"  // no blank before '=': no value
                                        << "CHECK_CB_NAME = Hello\n"
                                        << "VORL_DEBUGFILE = " << new_file << " more\n"
                                        << "VORL_COMPILEOPT = NINLINING;NCHA\n"
                                        << "VORL_DEBUGLEVEL = 7\n"
                                        << "VORL_DEBUGSTATUS = TRVS;FLAN\n"
                                        << "VORL_DEBUGPASS = 1\n"
                                        << "BREAK_AT = GENCODE_FLANA_1;COMPCTRL_1 GENCODE_OPTDRV_4\n"
                                        << "UNKNOWN = 1\n";
    setenv("VORL_DEBUG_CONTROL_FILE", in_folder("control").c_str(), 1);
    setenv("VORL_DEBUGSTATUS", "TREC FLAN", 1);  // one item that is no name
    option_word_a = option_word_b = 0;
    init_debug_control(parse_option_words);
    unsetenv("VORL_DEBUG_CONTROL_FILE");

    CHECK(option_word_a == A_NINLINING && option_word_b == B_NCHA);
    CHECK(DebugLevel == 7 && DEBUG_STATUS == 0x80000003 && debug_pass == 1);
    print_genfile("shared\n");
    CHECK(content("new").ends_with("shared\n"));  // whoever shared the old file writes to the new one
    CHECK(trace_channel[TRACE_IL] == trace_channel[TRACE_DEBUG]);

    methodblock *chosen = fake.add_method("Hello", "main", "([Ljava/lang/String;)V");
    methodblock *other = fake.add_method("Other", "main", "()V");
    CHECK(check_method(chosen) && !check_method(other));
    CHECK(!debug_control_log(nullptr) && !trace_channel[TRACE_DEBUG] && DebugLevel == 0);
    CHECK(!debug_control_log(other));
    CHECK(debug_control_log(chosen) && trace_channel[TRACE_DEBUG] && DebugLevel == 7);
    CHECK(debug_control_log(other));  // once begun, tracing goes on
}

int main() {
    char name[] = "/tmp/traces-XXXXXX";
    folder = mkdtemp(name);
    fake_machine fake;
    shared_streams();
    one_file_for_several();
    filters(fake);
    thread_filter(fake);
    control_file(fake);
    std::system(("rm -r " + folder).c_str());
    std::puts("");  // the log gate leaves its line open
    return finish();
}
