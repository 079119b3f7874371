// Where Java begins: the program's `main`, and the life of a thread.

#include <cstring>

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

}  // namespace

methodblock *find_main(const char *class_name, ExecEnv *ee) {
    std::string name = class_name;
    for (char &c : name) {
        if (c == '.') c = '/';
    }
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
