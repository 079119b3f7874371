// Calls between interpreted and compiled methods: every mix of argument and result types, through both ways.
//
// A compiled method passes all its arguments on to an interpreted one of the same signature, which must find
// what the machine has put in, and whose result must come back.

#include <alloca.h>

#include "control/driver.h"
#include "tests/unit/compiled_code.h"

namespace {

struct Seen {
    std::vector<int> words;
    Object *object;
} seen;

constexpr uint64_t RESULT = 0x4008'2000'1234'5678;  // an ordinary double, its halves ordinary ints and floats

int kind_of(char type) { return type == 'F' ? 1 : type == 'D' ? 2 : 0; }

uint64_t result_mask(char type) {
    return type == 'V' ? 0 : type == 'J' || type == 'D' ? ~0ull : 0xFFFFFFFFull;
}

void pass_on(Method *from, const Method *to) {
    CodeWriter code;
    code.entry(from);
    int n = from->args_size;
    if (argument_words(from).only) {
        code.call_method(to).ret();
    } else {
        for (int w = 0; w < n; ++w) code.push_from(4 * (n - w));
        code.call_method(to).add_esp(4 * n).ret();
    }
    code.install(from);
}

void test_signature(ExecEnv *ee, const std::string &arguments, char result, int access) {
    static std::deque<std::string> texts;
    std::string signature = "(";
    for (char c : arguments)
        signature += c == 'L' ? "Ljava/lang/Object;" : c == '[' ? "[J" : std::string(1, c);
    const char *text = texts.emplace_back(signature + ")" + result).c_str();
    Method *to = make_interpreted("to", text, access,
                                  {[n = count_words(text, access & ACC_STATIC)](
                                       ExecEnv *ee, Object *object, const int *word0, void *result) {
                                       CHECK(ee->exec_mode == EXEC_BYTECODE);
                                       for (int w = 0; w < n; ++w) seen.words.push_back(word0[-w]);
                                       seen.object = object;
                                       std::memcpy(result, &RESULT, 8);
                                   },
                                   kind_of(result)});
    Method *from = make_method("from", text, access);
    pass_on(from, to);

    std::vector<int> words;
    for (int w = 0; w < from->args_size; ++w) words.push_back(0x1000'0001 * (w + 1));
    for (int round = 0; round < 2; ++round) {
        if (round == 1) redirect_gate_to_vm_invoker(to);
        seen = {};
        uint64_t answer = call_method(ee, from, words, kind_of(result));
        CHECK_CASE(seen.words == words, text);
        CHECK_CASE(((answer ^ RESULT) & result_mask(result)) == 0, text);
        CHECK_CASE(seen.object == (access & ACC_STATIC ? reinterpret_cast<Object *>(object_class)
                                                       : reinterpret_cast<Object *>(words[0])),
                   text);
        CHECK(ee->exec_mode == EXEC_BYTECODE && !ee->last_frame);
    }
}

void test_all_mixes(ExecEnv *ee) {
    const std::string types = "IJFDL[";
    std::vector<std::string> lists = {""};
    for (size_t i = 0; i < lists.size(); ++i) {
        std::string list = lists[i];
        test_signature(ee, list, "VIJFD"[i % 5], i & 1 ? ACC_STATIC : 0);
        test_signature(ee, list, "VIJFD"[(i + 2) % 5], i & 1 ? 0 : ACC_STATIC);
        if (list.size() < 3) {
            for (char type : types) lists.push_back(list + type);
        }
    }
    test_signature(ee, "IIDIJFIL", 'J', 0);
}

// ---- First calls from compiled code: the gate has the method compiled, and all arguments arrive in its
// code.

int compiles;
bool refuse_compile;

bool write_sum(Attempt &a) {  // of three ints and the halves of a long
    ++compiles;
    if (refuse_compile) return false;
    auto *code = static_cast<char *>(alloc_committed_memory(&a.minfo->committed_chain, 64));
    static const uint8_t sum[] = {0x01, 0xD0, 0x01, 0xC8, 0x03, 0x44, 0x24, 4, 0x03, 0x44, 0x24, 8, 0xC3};
    static const uint8_t unpatched[] = {0xE8, 0, 0, 0, 0, 0xEB, 3, 0x90, 0x90, 0x90};
    char *body = code + sizeof unpatched;
    std::memcpy(code, unpatched, sizeof unpatched);
    uint32_t displacement = static_cast<const char *>(get_ofs_table()[ofs_backpatch_invocation]) - (code + 5);
    std::memcpy(code + 1, &displacement, 4);
    std::memcpy(body, sum, sizeof sum);
    compile_frame *frame = current_compile_frame();
    frame->code_start = frame->invoker = code;
    frame->code_end = code + 63;
    frame->entry = body;
    return true;
}

void test_first_calls(ExecEnv *ee) {
    static constexpr Pass passes[] = {{"code", CODE_GENERATION, write_sum}};
    compile_passes = passes;
    for (bool direct : {false, true}) {
        for (bool refuse : {false, true}) {
            const char *signature = "(IIIJ)I";
            Method *callee = make_interpreted("callee", signature, ACC_STATIC,
                                              {[](ExecEnv *, Object *, const int *word0, void *result) {
                                                  int sum = 0;
                                                  for (int w = 0; w < 5; ++w) sum += word0[-w];
                                                  std::memcpy(result, &sum, 4);
                                              }});
            callee->never_compile = 0;
            void *invoke_plain = vm.invoke_plain;
            vm.invoke_plain = callee->invoker;  // what a method gets back that cannot be compiled
            Method *caller = make_method("caller", signature);
            CodeWriter code;
            code.entry(caller);
            for (int w = 0; w < 5; ++w) code.push_from(4 * (5 - w));
            if (direct) {
                code.call(static_cast<char *>(callee->CompiledCode) - BACKPATCH_ENTRY_SIZE);
            } else {
                code.call_method(callee);
            }
            uint8_t *behind_call = code.here();
            code.add_esp(20).ret().install(caller);

            refuse_compile = refuse;
            compiles = 0;
            for (int round = 0; round < 3; ++round)
                CHECK(call_int(ee, caller, {1, 20, 300, 4000, 50000}) == 54321);
            CHECK(compiles == (refuse ? 3 : 1));  // at every level, or once
            if (direct && !refuse) {
                uint32_t displacement;
                std::memcpy(&displacement, behind_call - 4, 4);
                CHECK(behind_call + displacement == callee->CompiledCode);
            }
            vm.invoke_plain = invoke_plain;
        }
    }
}

// Another thread may compile the method while a caller is on the way through the gate, whose probe of the
// stack opens the guard zone where little room is left. The method finds it closed.
void test_gate_of_compiled_method(ExecEnv *ee) {
    char *const here = static_cast<char *>(__builtin_frame_address(0));
    constexpr int LEFT = 8 << 10;
    auto *taken =
        static_cast<volatile char *>(alloca(here - host::current_kernel_thread()->zone_high - LEFT));
    taken[0] = 0;
    for (int distance : {0, BACKPATCH_ENTRY_SIZE}) {
        Method *callee = make_method("callee", "()I"), *caller = make_method("caller", "()I");
        callee->never_compile = 0;
        const char *gate = static_cast<char *>(callee->CompiledCode) - distance;
        CodeWriter answer;                                        // whether the zone is open
        answer.entry(callee).bytes({0x64, 0x8B, 0x0D}).word(0u);  // mov ecx, fs:[0]
        answer.bytes({0x8B, 0x49, 0xFC});                         // mov ecx, [ecx - 4]
        answer.bytes({0x8B, 0x41, offsetof(ExecEnv, zone_open)}).ret().install(callee);
        CodeWriter().entry(caller).call(gate).ret().install(caller);
        CHECK(call_int(ee, caller, {}) == 0);
    }
}

void run_tests(ExecEnv *ee) {
    bind_runtime();
    test_first_calls(ee);
    test_gate_of_compiled_method(ee);
    test_all_mixes(ee);
    host::exit_machine(finish());
}

}  // namespace

int main() { host::run_first_thread(run_tests); }
