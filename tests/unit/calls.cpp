// Calls between interpreted and compiled methods: every mix of argument and result types, through both ways.
//
// A compiled method passes all its arguments on to an interpreted one of the same signature, which must find
// what the machine has put in, and whose result must come back.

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

void run_tests(ExecEnv *ee) {
    bind_runtime();
    test_all_mixes(ee);
    host::exit_machine(finish());
}

}  // namespace

int main() { host::run_first_thread(run_tests); }
