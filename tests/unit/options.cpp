// Option words, name patterns and sub-options, as the environment gives them.

#include "ir/options.h"

#include <cstdio>
#include <cstring>
#include <string>

#include "trace/trace.h"
#include "unit.h"

static void option_words() {
    const struct {
        const char *text;
        uint32_t a, b;
    } rows[] = {
        {"", 0, 0},
        {"NINLINING", 2, 0},
        {";;NINLINING; NCHA;", 2, 1},
        {"NINLINING NCHA", 0, 0},  // one token
        {"NCHA ;", 0, 0},          // blanks belong to the token
        {"ninlining;NINLIN", 0, 0},
        {"NALL", 0x75FFFFFE, 0xFFEFFFFF},
        {"NQOPTIMIZE\n;COMPILING", 0x80000000, 0},
        {"NQOPTIMIZE;\tCOMPILING", 0x80000000, 0x0101F800},
        {"BBCOPYPROPA;UNWIND_STACK", 0, 0x01B1D000},
    };
    for (auto &row : rows) {
        option_word_a = option_word_b = 0;
        parse_option_words(row.text);
        CHECK_CASE(option_word_a == row.a && option_word_b == row.b, row.text);
    }
}

static void printed_list() {
    char text[8192] = "";
    trace_channel[TRACE_CODE] = std::tmpfile();
    option_word_a = option_word_b = 0;
    parse_option_words(nullptr);
    CHECK(std::ftell(trace_channel[TRACE_CODE]) == 0);
    parse_option_words("NALL");
    std::rewind(trace_channel[TRACE_CODE]);
    text[std::fread(text, 1, sizeof text - 1, trace_channel[TRACE_CODE])] = 0;
    CHECK(std::strstr(text,
                      "OPTIONS:              NALL: YES\n            NBCOPT: NO\n         NINLINING: YES\n") ==
          text);
    CHECK(std::strstr(text, "      UNWIND_STACK: NO\n"));
    std::fclose(trace_channel[TRACE_CODE]);
    trace_channel[TRACE_CODE] = nullptr;
}

static void patterns() {
    const struct {
        const char *pattern, *name;
        int matches;
    } rows[] = {
        {"run", "run", 1},
        {"run", "runAll", 0},
        {"run*", "run", 1},
        {"run*", "runAll", 1},
        {"run*", "ru", 0},
        {"*", "anything", 1},
        {"run[a-c]", "runa", 1},
        {"run[a-c]", "runcx", 1},
        {"run[a-c]", "rund", 0},
        {"run[a-c]", "run", 0},
        {"run[a-c]*", "runa", 0},
        {"run[a-c]*", "run[a-c]x", 1},
        {"[a-c]", "b", 1},
        {"[a-c]", "d", 0},
        {"", "", 1},
        {"", "x", 0},
    };
    for (auto &row : rows) {
        std::string what = std::string(row.pattern) + " with " + row.name;
        set_selection(nullptr, row.pattern, nullptr, nullptr, nullptr);
        CHECK_CASE(match_skip_stop_method("Any", row.name) == row.matches, what.c_str());
        set_selection(nullptr, nullptr, nullptr, row.pattern, nullptr);
        CHECK_CASE(match_skip_stop_method(row.name, "any") == row.matches, what.c_str());
    }
    set_selection(nullptr, nullptr, "OFF", nullptr, nullptr);
    CHECK(!match_skip_stop_method("Any", "any"));  // a pair without patterns selects nothing
    set_selection("A", "run", nullptr, "B", nullptr);
    CHECK(match_skip_stop_method("A", "run") && !match_skip_stop_method("A", "go") &&
          match_skip_stop_method("B", "go"));
}

static void sub_options() {
    const struct {
        const char *name;
        int value;
    } rows[] = {{"OFF", 4},        {"NBCOPT", 5},     {"NMMI2JIT", 1},       {"NBUILTIN", 2},
                {"DEBUGLOOP", 13}, {"NINLINING", 15}, {"NNINLINING", 22},    {"NEXTTAILREC", 23},
                {"COMPILING", 45}, {"NCHA", 46},      {"NINTFINLINING", 72}, {"NALL", 0},
                {"NQOPTIMIZE", 0}, {"off", 0}};
    for (auto &row : rows) {
        set_selection(nullptr, nullptr, row.name, nullptr, nullptr);
        CHECK_CASE(sub_option == row.value, row.name);
        if (row.value) CHECK_CASE(std::strcmp(sub_option_name(row.value), row.name) == 0, row.name);
    }
}

int main() {
    option_words();
    printed_list();
    patterns();
    sub_options();
    return finish();
}
