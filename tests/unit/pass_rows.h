// Tests of single passes: a row is a method's bytecode and the operations that a pass leaves of it.
//
//     const PassRow rows[] = {{"x - 0 is x", "iload_0 iconst_0 isub ireturn", "..."}};
//     check_pass(QUADRUPLES, rows, ee, [](methodinformation *minfo) { fold(minfo); });
//
// The method is a static (II)I with eight locals. Operations are shown as dumps show them, without their
// marks; "|" stands between blocks. When a row fails, the message shows what is there.
#pragma once

#include <regex>
#include <span>
#include <sstream>

#include "dump/dump.h"
#include "ir/bytecodes.h"
#include "java_machine.h"
#include "quads/quads.h"
#include "slots/slots.h"
#include "unit.h"

struct PassRow {
    const char *what;
    const char *code;  // names of instructions and operand bytes
    const char *operations;
    int handler = 0;  // where the handler of all that stands before it begins
};

enum PassForm {
    STACK_FORM,  // as pass 1 leaves it
    QUADRUPLES,  // each slot of the operand stack is a local, and nothing is optimised
};

inline std::vector<uint8_t> assemble(const char *text) {
    std::vector<uint8_t> code;
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        const auto name = std::find_if(bytecode_name_table, bytecode_name_table + 256,
                                       [&](const char *name) { return name && word == name; });
        const bool is_name = name != bytecode_name_table + 256;
        code.push_back(is_name ? name - bytecode_name_table : std::stoi(word, nullptr, 0));
    }
    return code;
}

inline std::string text_of_operations(const methodinformation *minfo) {
    char *text = nullptr;
    size_t size = 0;
    FILE *stream = open_memstream(&text, &size);
    dump_codeattr(minfo, stream);
    std::fclose(stream);
    std::istringstream lines(std::string(text, size));
    std::free(text);
    static const std::regex place(R"(^.*\[ *(\d+)\] \[[ \d]+\] +\d+\( *\d+\):  )");
    static const std::regex marks(R"(^ *[-CBN]{2,3} |\([^()]{3,4}\)(?=[ (L]))");
    std::string all, block;
    std::smatch match;
    for (std::string line; std::getline(lines, line);) {
        if (!std::regex_search(line, match, place) || line.find("--- removed ---") != line.npos) continue;
        if (!all.empty()) all += block == match[1] ? ";" : " |";
        block = match[1];
        std::string rest = match.suffix();
        if (Is_quadruple_minfo(minfo)) rest = std::regex_replace(rest, marks, "");
        std::istringstream words(rest);
        for (std::string word; words >> word;) all += all.empty() || word == "," ? word : " " + word;
    }
    return all;
}

inline void make_quadruples(methodinformation *minfo) {
    CHECK(stack_regalloc_driver(minfo) == 0 && Bytecode_Transformation(minfo) == 0);
    Attempt attempt{minfo, nullptr, 2};
    measure_stacks(attempt);
    CHECK(generate_quadruple(minfo) == 0);
}

template <typename Pass>
void check_pass(PassForm form, std::span<const PassRow> rows, ExecEnv *ee, Pass pass) {
    for (const PassRow &row : rows) {
        std::vector<uint8_t> code = assemble(row.code);
        std::vector<exceptiontable> handlers;
        if (row.handler) handlers.push_back({0, row.handler - 1, row.handler, nullptr, 0, 0});
        bytecode_method mb(code, handlers, ee);
        mb.nlocals = 8;
        test_compile compile(&mb, ee);
        CHECK_CASE(JITTraverseNativeCode(&compile.minfo, ee, 0), row.what);
        if (form == QUADRUPLES) make_quadruples(&compile.minfo);
        pass(&compile.minfo);
        const std::string actual = text_of_operations(&compile.minfo);
        CHECK_CASE(actual == row.operations, (std::string(row.what) + ": " + actual).c_str());
    }
}
