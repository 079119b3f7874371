// Start-up against a vector made here: which machines are refused, what is bound and hooked, what becomes of
// the classes that were loaded before.

#include "start/start.h"

#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "ir/options.h"
#include "ir/processor.h"
#include "memory/code.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "unit.h"

// Every slot leads somewhere: to a variable of its own, or to a routine that does nothing.
struct FakeVector {
    void *slots[LINK_VECTOR_SIZE];
    void *variables[LINK_VECTOR_SIZE];
    void *frames[FRAME_TABLE_SIZE] = {};
    MonitorLink monitors{};
    ClassClass **class_table = nullptr;
    int n_classes = 0;
    ClassClass *object = nullptr;

    static VREG int nothing() { return 0; }
    static VREG void no_monitor(Object *, ExecEnv *) {}
    template <typename T>
    void set(LinkSlot slot, T value) {
        slots[slot] = (void *)value;  // a routine, a variable or a text
    }

    FakeVector(int version, int lossless) {
        for (int i = 0; i < LINK_VECTOR_SIZE; ++i) {
            variables[i] = this;
            slots[i] = i < 16 ? static_cast<void *>(&variables[i]) : reinterpret_cast<void *>(nothing);
        }
        set(LINK_revision, "rev");
        variables[LINK_version] = reinterpret_cast<void *>(version);
        variables[LINK_lossless] = reinterpret_cast<void *>(lossless);
        for (LinkSlot slot :
             {LINK_written_72, LINK_thread_handler, LINK_frame_handler, LINK_find_code, LINK_transfer_entry})
            set(slot, &variables[slot]);
        monitors.enter = monitors.exit = no_monitor;
        set(LINK_monitors, &monitors);
        set(LINK_frame_table, frames);
        set(LINK_classes, &class_table);
        set(LINK_n_classes, &n_classes);
        set(LINK_class_Object, &object);
        set(LINK_release, "release");
    }
    bool hooked() const { return variables[LINK_hook_class_load] != this; }
    bool untouched() const {
        for (int i = 3; i < 15; ++i)
            if (variables[i] != this) return false;
        return true;
    }
};

// What `action` writes to standard error.
template <typename Action>
static std::string errors_of(Action action) {
    FILE *file = std::tmpfile();
    std::fflush(stderr);
    int old = dup(2);
    dup2(fileno(file), 2);
    action();
    std::fflush(stderr);
    dup2(old, 2);
    close(old);
    std::string text(4096, 0);
    std::rewind(file);
    text.resize(std::fread(text.data(), 1, text.size(), file));
    std::fclose(file);
    return text;
}

static void machines() {
    const struct {
        int version, lossless;
        const char *refusal;  // null: accepted
    } rows[] = {
        {0x042D0003, 1, nullptr},
        {0x052D0003, 1, nullptr},
        {0x062D0003, 1,
         "45-3-6-rev (UseLosslessQuickOpcodes is TRUE). The reason is vorl_compiler_version=6 is wrong.\n"},
        {0x042D0002, 1, "vorl_java_minor_version=2 must be 3.\n"},
        {0x042E0002, 1, "vorl_java_version=46 must be 45.\n"},
        {0x042D0003, 2, "(UseLosslessQuickOpcodes is TRUE). The reason is GET_UseLossLess=2 must be 1.\n"},
        {0x042D0003, 0, "(UseLosslessQuickOpcodes is FALSE). The reason is GET_UseLossLess=0 must be 1.\n"},
        {static_cast<int>(0x842D0003), 1, "vorl_compiler_version=-124 is wrong.\n"},
    };
    for (auto &row : rows) {
        FakeVector vector(row.version, row.lossless);
        int result = -1;
        std::string text = errors_of([&] { result = java_lang_Compiler_start(vector.slots); });
        const char *name = row.refusal ? row.refusal : "accepted";
        CHECK_CASE(result == (row.refusal ? 1 : 0), name);
        CHECK_CASE(row.refusal ? text.ends_with(row.refusal) : text.empty(), name);
        CHECK_CASE(row.refusal ? vector.untouched() : vector.hooked(), name);
        if (row.refusal) continue;
        CHECK(!vector.variables[LINK_written_5] && !vector.variables[LINK_written_11] &&
              !vector.variables[LINK_written_14]);
        CHECK(vector.variables[LINK_hook_compile] == reinterpret_cast<void *>(jit_fast_compile_stub));
        CHECK(vector.frames[FRAME_TABLE_SIZE - 1] == frame_operations[FRAME_TABLE_SIZE - 1]);
        CHECK(vm.monitors == &vector.monitors &&
              reinterpret_cast<void *>(vm.mon_init) == vector.slots[LINK_mon_init]);

        uint32_t a = option_word_a;  // a second start changes nothing
        setenv("VORL_COMPILEOPT", "NALL", 1);
        CHECK(java_lang_Compiler_start(vector.slots) == 0 && option_word_a == a);
        unsetenv("VORL_COMPILEOPT");
    }
}

// Superclasses and interfaces first, whatever the order of the table.
static void loaded_classes() {
    FakeVector vector(0x042D0003, 1);
    static ClassClass object, face, child, grandchild;
    static uint16_t implements[] = {1};
    static cp_item pool[2];
    pool[1].clazz = &face;
    object.name = "java/lang/Object", face.name = "X", child.name = "M", grandchild.name = "A";
    face.access = ACC_INTERFACE;
    face.superclass = child.superclass = &object;
    grandchild.superclass = &child;
    child.constantpool = pool;
    child.implements = implements;
    child.cbImplementsCount = 1;
    static methodblock methods[5];
    const struct {
        const char *name;
        int access;
        LinkSlot before, after;
        int handlers;
    } kinds[] = {
        {"plain", 0, LINK_invoke_plain, LINK_first_call_plain, 0},
        {"both", ACC_SYNCHRONIZED, LINK_invoke_plain, LINK_first_call_table_sync, 1},
        {"<clinit>", ACC_STATIC, LINK_invoke_plain, LINK_invoke_plain, 0},
        {"native", ACC_NATIVE | ACC_SYNCHRONIZED, LINK_invoke_jni_sync, LINK_first_call_jni_sync, 0},
        {"unknown", ACC_NATIVE, LINK_oom_object, LINK_oom_object, 0},
    };
    // Invokers are told apart by their addresses.
    for (LinkSlot slot :
         {LINK_invoke_plain, LINK_invoke_jni_sync, LINK_first_call_plain, LINK_first_call_table_sync,
          LINK_first_call_jni_sync, LINK_invoke_abstract, LINK_invoke_native2, LINK_invoke_jni,
          LINK_invoke_native1, LINK_invoke_native2_sync, LINK_invoke_native1_sync})
        vector.set(slot, &vector.variables[slot]);
    for (int i = 0; i < 5; ++i) {
        methods[i].fb.clazz = &grandchild;
        methods[i].fb.name = kinds[i].name;
        methods[i].fb.signature = "()V";
        methods[i].fb.access = kinds[i].access;
        methods[i].exception_table_length = kinds[i].handlers;
        methods[i].invoker = vector.slots[kinds[i].before];
    }
    grandchild.methods = methods;
    grandchild.cbMethodsCount = 5;

    ClassClass *by_name[] = {&grandchild, &child, &face, &object};
    vector.class_table = by_name;
    vector.n_classes = 4;
    vector.object = &object;
    setenv("VORL_COMPILING", "stderr", 1);
    std::string history = errors_of([&] { CHECK(java_lang_Compiler_start(vector.slots) == 0); });
    unsetenv("VORL_COMPILING");
    compile_history = nullptr;
    std::vector<std::string> names;
    for (size_t at = 0; (at = history.find('[', at)) != std::string::npos;) {
        size_t end = history.find(']', at);
        names.push_back(history.substr(at + 1, end - at - 1));
        at = end;
    }
    CHECK((names == std::vector<std::string>{"java/lang/Object", "X", "M", "A"}));
    for (int i = 0; i < 5; ++i) {
        CHECK_CASE(methods[i].invoker == vector.slots[kinds[i].after], kinds[i].name);
        CHECK_CASE(methods[i].CompiledCode == static_cast<code_info *>(methods[i].code_info)->gates + 10,
                   kinds[i].name);
    }
}

static void processors() {
    const struct {
        const char *family;
        int type, keeps_cmov;
    } rows[] = {{"4", 3, 0}, {"5", 4, 0}, {"6", 5, 1}, {"7", 5, 1}, {"9", 0, 1}, {"-1", 0, 1}};
    unsetenv("VORL_PROCESSOR_TYPE");
    probe_processor();
    const int cmov = IS_CMOV_SUPPORTED;
    CHECK(processor_type == PENTIUM_PRO && cmov && number_of_processors > 0);
    for (auto &row : rows) {
        setenv("VORL_PROCESSOR_TYPE", row.family, 1);
        probe_processor();
        CHECK_CASE(processor_type == row.type && IS_CMOV_SUPPORTED == (cmov && row.keeps_cmov), row.family);
    }
    unsetenv("VORL_PROCESSOR_TYPE");
}

static void version_text() {
    const struct {
        int size;
        const char *text;
    } rows[] = {{0, ""},
                {14, "V3.5-KOLVEN1.1"},
                {15, "V3.5-KOLVEN1.1"},
                {16, "V3.5-KOLVEN1.1-2"},
                {40, "V3.5-KOLVEN1.1-" BUILD_DATE}};
    for (auto &row : rows) {
        char buf[64];
        std::memset(buf, '#', sizeof buf);
        jit_CompilerVersion(buf, row.size);
        char expected[64];
        std::memset(expected, '#', sizeof expected);
        std::memset(expected, 0, row.size);
        std::memcpy(expected, row.text, std::strlen(row.text));
        CHECK_CASE(std::memcmp(buf, expected, sizeof buf) == 0, row.text);
    }
}

int main() {
    machines();
    loaded_classes();
    processors();
    version_text();
    return finish();
}
