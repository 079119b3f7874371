// Bad class files are refused by name, and no change of bytes brings the loader down.

#include <unistd.h>

#include <array>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>
#include <vector>

#include "host/loader.h"
#include "host/threads.h"
#include "tests/unit/unit.h"

using namespace host;

namespace {

using Bytes = std::vector<uint8_t>;

void u2(Bytes &out, int value) { out.insert(out.end(), {uint8_t(value >> 8), uint8_t(value)}); }
void u4(Bytes &out, int value) { u2(out, value >> 16), u2(out, value); }
void text(Bytes &out, const char *value) {
    out.push_back(CONSTANT_Utf8);
    u2(out, static_cast<int>(strlen(value)));
    out.insert(out.end(), value, value + strlen(value));
}

struct Method {
    const char *what;
    const char *message;  // part of the refusal, 0 = accepted
    const char *signature;
    int max_stack, max_locals;
    Bytes code;
    std::vector<std::array<int, 4>> handlers = {};  // start, end, handler, type
};

// Constants: 2 class T, 4 class java/lang/Object, 9 an int, 10 a long, 12 a method m()V, 15 the class [[I,
// 17 a field of type J, 20 an interface method m()V.
Bytes class_with(const Method &method) {
    Bytes out;
    u4(out, 0xCAFEBABE), u2(out, 3), u2(out, 45), u2(out, 21);
    text(out, "T"), out.push_back(CONSTANT_Class), u2(out, 1);
    text(out, "java/lang/Object"), out.push_back(CONSTANT_Class), u2(out, 3);
    text(out, "m"), text(out, method.signature), text(out, "Code"), text(out, "()V");
    out.push_back(CONSTANT_Integer), u4(out, 1);
    out.push_back(CONSTANT_Long), u4(out, 0), u4(out, 1);
    out.push_back(CONSTANT_Methodref), u2(out, 2), u2(out, 13);
    out.push_back(CONSTANT_NameAndType), u2(out, 5), u2(out, 8);
    text(out, "[[I"), out.push_back(CONSTANT_Class), u2(out, 14);
    text(out, "J"), out.push_back(CONSTANT_Fieldref), u2(out, 2), u2(out, 18);
    out.push_back(CONSTANT_NameAndType), u2(out, 5), u2(out, 16);
    text(out, "unused"), out.push_back(CONSTANT_InterfaceMethodref), u2(out, 2), u2(out, 13);
    u2(out, ACC_PUBLIC), u2(out, 2), u2(out, 4), u2(out, 0), u2(out, 0);
    u2(out, 1), u2(out, ACC_STATIC), u2(out, 5), u2(out, 6), u2(out, 1), u2(out, 7);
    u4(out, static_cast<int>(12 + method.code.size() + 8 * method.handlers.size()));
    u2(out, method.max_stack), u2(out, method.max_locals), u4(out, static_cast<int>(method.code.size()));
    out.insert(out.end(), method.code.begin(), method.code.end());
    u2(out, static_cast<int>(method.handlers.size()));
    for (const auto &handler : method.handlers) {
        for (int word : handler) u2(out, word);
    }
    u2(out, 0), u2(out, 0);
    return out;
}

const Method methods[] = {
    {"empty method", nullptr, "()V", 0, 0, {177}},
    {"opcode 186", "illegal instruction 186", "()V", 0, 0, {186, 0, 0, 0, 0, 177}},
    {"opcode 202", "illegal instruction 202", "()V", 0, 0, {202, 177}},
    {"opcode 255 behind the end", "illegal instruction 255", "()V", 0, 0, {177, 255}},
    {"runs off the end", "off the end", "()V", 0, 0, {0}},
    {"branch runs off the end", "off the end", "()V", 1, 0, {3, 153, 0, 4, 177, 3, 87}},
    {"operand cut short", "cut short", "()V", 1, 0, {17, 1}},
    {"switch cut short", "cut short", "()V", 1, 0, {3, 170, 0, 0, 0, 0, 0, 3, 0, 0, 0, 0, 0, 0, 0, 9}},
    {"switch of four thousand million cases",
     "malformed switch",
     "()V",
     1,
     0,
     {3, 170, 0, 0, 0, 0, 0, 3, 0x80, 0, 0, 0, 0x7F, 0xFF, 0xFF, 0xFF, 177}},
    {"switch whose keys are not sorted", "unsorted", "()V", 1, 0, {3, 171, 0, 0, 0, 0, 0, 27, 0,  0,
                                                                   0, 2,   0, 0, 0, 5, 0, 0,  0,  27,
                                                                   0, 0,   0, 5, 0, 0, 0, 27, 177}},
    {"branch before the code", "branch to -1", "()V", 0, 0, {167, 255, 255, 177}},
    {"branch into an instruction", "branch to 4", "()V", 1, 0, {167, 0, 4, 16, 177, 87, 177}},
    {"local out of range", "local 1", "(I)V", 1, 1, {27, 87, 177}},
    {"second half of a long out of range", "local 1", "(J)V", 2, 2, {31, 88, 177}},
    {"wide local out of range", "local 256", "()V", 1, 2, {196, 21, 1, 0, 87, 177}},
    {"more arguments than locals", "fewer locals", "(JJ)V", 0, 3, {177}},
    {"stack longer than declared", "too long", "()V", 1, 0, {3, 3, 88, 177}},
    {"pop of an empty stack", "too short", "()V", 1, 0, {87, 177}},
    {"call without its receiver", "too short", "()V", 1, 0, {182, 0, 12, 177}},
    {"two depths at one place", "two stack depths", "()V", 2, 0, {3, 153, 0, 4, 3, 177}},
    {"a loop that piles up", "two stack depths", "()V", 9, 0, {3, 167, 255, 255}},
    {"load of a long as int", "wrong constant 10", "()V", 2, 0, {18, 10, 88, 177}},
    {"half of a long", "wrong constant 11", "()V", 2, 0, {20, 0, 11, 88, 177}},
    {"constant behind the pool", "wrong constant 21", "()V", 1, 0, {19, 0, 21, 87, 177}},
    {"call of a field", "wrong constant 17", "()V", 1, 0, {184, 0, 17, 177}},
    {"a field's width counts", "too long", "()V", 1, 0, {178, 0, 17, 87, 177}},
    {"new array by the wrong instruction", "new array", "()V", 1, 0, {187, 0, 15, 87, 177}},
    {"more dimensions than the class has",
     "too many dimensions",
     "()V",
     3,
     0,
     {3, 3, 3, 197, 0, 15, 3, 87, 177}},
    {"array of type 12", "unknown type", "()V", 1, 0, {3, 188, 12, 87, 177}},
    {"interface call with a wrong count", "malformed call", "()V", 1, 0, {1, 185, 0, 20, 2, 0, 177}},
    {"class whose name ends the arguments", "malformed", "(La)b;)V", 0, 1, {177}},
    {"return of another type", "return of the wrong type", "()J", 1, 0, {3, 172}},
    {"wide before add", "wide before", "()V", 2, 0, {196, 96, 0, 0, 177}},
    {"handler out of range", "exception range", "()V", 1, 0, {0, 177}, {{0, 1, 2, 0}}},
    {"empty exception range", "exception range", "()V", 1, 0, {0, 177}, {{1, 1, 0, 0}}},
    {"catch of something that is no class", "no class", "()V", 1, 0, {0, 177}, {{0, 1, 1, 9}}},
    {"handler with one word on the stack", nullptr, "()V", 1, 0, {0, 177, 191}, {{0, 2, 2, 2}}},
    {"subroutine that returns", nullptr, "()V", 1, 1, {168, 0, 4, 177, 75, 169, 0}},
    {"subroutine that piles up",
     "another stack depth",
     "()V",
     2,
     1,
     {168, 0, 6, 167, 255, 253, 75, 3, 169, 0}},
    {"subroutine whose caller has nothing to return to",
     "off the end",
     "()V",
     1,
     1,
     {167, 0, 6, 75, 169, 0, 168, 255, 253}},
    {"subroutine that never returns: what stands behind the call is not reached",
     nullptr,
     "()V",
     1,
     1,
     {168, 0, 4, 87, 75, 177}},
};

// Superclass and interfaces come from the library.
void link(ClassClass *cb, ExecEnv *ee) {
    if (cb->superclass_name && !(cb->superclass = find_class(cb->superclass_name, ee))) return;
    std::vector<ClassClass *> interfaces;
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        interfaces.push_back(find_class(catch_name(cb->constantpool, cb->implements[i]), ee));
        if (!interfaces.back()) return;
    }
    link_class(cb, interfaces.data());
}

// The reason of the refusal, "" when the class is accepted.
std::string refusal(const char *name, const Bytes &file, ExecEnv *ee) {
    try {
        link(parse_class(name, file.data(), file.size()), ee);
        take_exception(ee);
        return "";
    } catch (const BadClass &bad) {
        return bad.text;
    }
}

void test_methods(ExecEnv *ee) {
    for (const Method &method : methods) {
        std::string why = refusal("T", class_with(method), ee);
        if (method.message) {
            CHECK_CASE(why.find(method.message) != std::string::npos,
                       (std::string(method.what) + ": " + why).c_str());
            CHECK_CASE(why.rfind("T", 0) == 0 && why.find("m(") != std::string::npos, method.what);
        } else {
            CHECK_CASE(why.empty(), (std::string(method.what) + ": " + why).c_str());
        }
    }
}

// The assembler knows no jsr_w, so it is run from here.
void test_long_subroutine_call(ExecEnv *ee) {
    Bytes file = class_with({"jsr_w", nullptr, "()I", 1, 1, {201, 0, 0, 0, 7, 8, 172, 75, 169, 0}});
    ClassClass *cb = parse_class("T", file.data(), file.size());
    link(cb, ee);
    MethodResult result;
    CHECK(call_java(find_method(cb, "m", "()I"), nullptr, nullptr, &result, ee));
    CHECK(result.i == 5);
}

void test_cut_files(ExecEnv *ee) {
    Bytes file = class_with(methods[0]);
    for (size_t size = 0; size < file.size(); ++size) {
        CHECK(refusal("T", Bytes(file.begin(), file.begin() + size), ee).find("cut short") !=
              std::string::npos);
    }
    CHECK(refusal("U", file, ee).find("holds class T") != std::string::npos);
}

// Most changes hit names and numbers and leave a class that loads: both ways are taken often.
void test_random_changes(const std::string &folder, ExecEnv *ee) {
    static const char *const names[] = {"java/lang/Object",   "java/lang/Runnable", "java/lang/Throwable",
                                        "java/util/Stack",    "java/util/Random",   "java/lang/Integer",
                                        "java/io/PrintStream"};
    std::mt19937 random(4711);
    int refused = 0, accepted = 0;
    for (const char *name : names) {
        std::ifstream in(folder + name + ".class", std::ios::binary);
        Bytes original((std::istreambuf_iterator<char>(in)), {});
        CHECK_CASE(refusal(name, original, ee).empty(), name);
        for (int i = 0; i < 1000; ++i) {
            Bytes file = original;
            for (int n = 1 + random() % 3; n > 0; --n) {
                uint8_t &byte = file[random() % file.size()];
                byte = random() % 2 ? random() : byte ^ 1 << random() % 8;
            }
            ++(refusal(name, file, ee).empty() ? accepted : refused);
        }
    }
    CHECK(refused > 1000 && accepted > 1000);
}

void write_class(const std::string &folder, const std::string &name, const std::string &parent) {
    Bytes out;
    u4(out, 0xCAFEBABE), u2(out, 3), u2(out, 45), u2(out, 5);
    text(out, name.c_str()), out.push_back(CONSTANT_Class), u2(out, 1);
    text(out, parent.c_str()), out.push_back(CONSTANT_Class), u2(out, 3);
    u2(out, ACC_PUBLIC), u2(out, 2), u2(out, 4), u4(out, 0), u4(out, 0);
    std::ofstream(folder + "/" + name + ".class", std::ios::binary)
        .write(reinterpret_cast<const char *>(out.data()), out.size());
}

bool ends_with(ClassClass *cb, const char *error_class, ExecEnv *ee) {
    Object *error = take_exception(ee);
    return !cb && error && !strcmp(class_of(error)->name, error_class);
}

// Loading the first class goes up the whole line; loading from the top makes one class after the other.
void test_long_line_of_superclasses(const std::string &folder, ExecEnv *ee) {
    constexpr int COUNT = 5000;
    auto name = [](int i) { return i < COUNT ? "K" + std::to_string(i) : "java/lang/Object"; };
    for (int i = 0; i < COUNT; ++i) write_class(folder, name(i), name(i + 1));
    auto overflows = [ee](ClassClass *cb) { return ends_with(cb, "java/lang/StackOverflowError", ee); };
    CHECK(overflows(find_class("K0", ee)));
    int i = COUNT;
    ClassClass *lowest = nullptr;
    while (i > 0) {
        ClassClass *cb = find_class(name(--i).c_str(), ee);
        if (!cb) break;
        lowest = cb;
    }
    CHECK(i > 0 && i < COUNT - 900 && overflows(nullptr));
    CHECK(init_class(lowest, ee));
}

// The class is read once, its parent looked for each time.
void test_late_parent(const std::string &folder, ExecEnv *ee) {
    write_class(folder, "Child", "Parent");
    for (int i = 0; i < 2; ++i) {
        CHECK(ends_with(find_class("Child", ee), "java/lang/NoClassDefFoundError", ee));
        std::filesystem::remove(folder + "/Child.class");
    }
    write_class(folder, "Parent", "java/lang/Object");
    ClassClass *child = find_class("Child", ee);
    CHECK(child && child->superclass == find_class("Parent", ee) && init_class(child, ee));
}

void run(ExecEnv *ee) {
    char path[4096];
    ssize_t n = readlink("/proc/self/exe", path, sizeof path);
    std::string folder(path, n > 0 ? n : 0);
    folder = folder.substr(0, folder.rfind('/')) + "/../classes/";
    set_class_path(folder.c_str());
    CHECK(load_base_classes(ee));
    test_methods(ee);
    test_long_subroutine_call(ee);
    test_cut_files(ee);
    test_random_changes(folder, ee);
    char classes[] = "/tmp/classes.XXXXXX";
    CHECK(mkdtemp(classes));
    set_class_path((folder + ":" + classes).c_str());
    test_long_line_of_superclasses(classes, ee);
    test_late_parent(classes, ee);
    std::filesystem::remove_all(classes);
    exit_machine(finish());
}

}  // namespace

int main() { run_first_thread(run); }
