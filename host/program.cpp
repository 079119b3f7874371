// Where Java begins: the program's `main`, and the life of a thread.

#include <algorithm>
#include <iterator>

#include "host/execution.h"

namespace host {

namespace {

Object *make_arguments(int argc, char **argv, ExecEnv *ee) {
    Object *array = new_reference_array(class_String, argc, ee);
    for (int i = 0; array && i < argc; ++i) {
        Object *string = make_string(argv[i], ee);
        if (!string) return nullptr;
        elements<Object *>(array)[i] = string;
    }
    return array;
}

std::string with_slashes(const char *class_name) {
    std::string name = class_name;
    std::replace(name.begin(), name.end(), '.', '/');
    return name;
}

}  // namespace

bool names_threads(const char *class_name) {
    static constexpr char THREAD[] = "java/lang/Thread";
    std::vector<uint8_t> data;
    return read_class_file(with_slashes(class_name).c_str(), data) &&
           std::search(data.begin(), data.end(), THREAD, std::end(THREAD) - 1) != data.end();
}

methodblock *find_main(const char *class_name, ExecEnv *ee) {
    const std::string name = with_slashes(class_name);
    ClassClass *cb = find_class(name.c_str(), ee);
    if (!cb) return nullptr;
    methodblock *main = find_method(cb, "main", "([Ljava/lang/String;)V");
    if (main && is_static(main) && main->fb.access & ACC_PUBLIC) return main;
    throw_error(ee, "java/lang/NoSuchMethodError", (name + ": no public static void main(String[])").c_str());
    return nullptr;
}

bool run_main(methodblock *main, int argc, char **argv, ExecEnv *ee) {
    if (!init_class(main->fb.clazz, ee)) return false;
    Object *arguments = make_arguments(argc, argv, ee);
    int word = reinterpret_cast<int>(arguments);
    return arguments && call_java(main, nullptr, &word, nullptr, ee);
}

void run_thread(ExecEnv *ee) {
    methodblock *execute = find_method(find_class("java/lang/Thread", ee), "execute", "()V");
    int word = reinterpret_cast<int>(ee->thread);
    if (!call_java(execute, ee->thread, &word, nullptr, ee)) print_uncaught(take_exception(ee), ee);
}

}  // namespace host
