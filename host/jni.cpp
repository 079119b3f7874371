// Native methods in libraries that a program brings along.

#include "host/jni.h"

#include <dlfcn.h>

#include <mutex>
#include <string>
#include <vector>

#include "host/classes.h"
#include "host/natives.h"

namespace host {

extern "C" {  // jni_call.S
int32_t call_library_int(void *function, const uint32_t *words, int n);
int64_t call_library_long(void *function, const uint32_t *words, int n);
float call_library_float(void *function, const uint32_t *words, int n);
double call_library_double(void *function, const uint32_t *words, int n);
}

namespace {

std::mutex libraries_lock;
std::vector<void *> libraries;  // guarded by libraries_lock

// ---- The environment

ClassClass *class_record(Object *clazz) { return reinterpret_cast<ClassClass *>(clazz); }

Object *find_class_by_name(JniEnv *, const char *name) {
    return reinterpret_cast<Object *>(find_class(name, current_ee()));
}

int throw_new(JniEnv *, Object *clazz, const char *text) {
    throw_error(current_ee(), class_record(clazz)->name, text);
    return 0;
}

methodblock *static_method(JniEnv *, Object *clazz, const char *name, const char *signature) {
    methodblock *mb = find_method(class_record(clazz), name, signature);
    if (mb && is_static(mb)) return mb;
    throw_error(current_ee(), "java/lang/NoSuchMethodError", name);
    return nullptr;
}

// Calls `visit(type letter)` for each argument.
template <typename Visit>
void each_argument(const methodblock *mb, Visit visit) {
    for (const char *p = mb->fb.signature + 1; *p != ')'; ++p) {
        visit(*p);
        while (*p == '[') ++p;
        if (*p == 'L') {
            while (*p != ';') ++p;
        }
    }
}

// C widens no small value, and takes any number but 0 for true.
int32_t widened(char type, int32_t word) {
    switch (type) {
        case 'Z':
            return static_cast<uint8_t>(word) != 0;
        case 'B':
            return static_cast<int8_t>(word);
        case 'C':
            return static_cast<uint16_t>(word);
        case 'S':
            return static_cast<int16_t>(word);
        default:
            return word;
    }
}

int32_t call_static_int(JniEnv *, Object *, methodblock *mb, const JniValue *arguments) {
    std::vector<int32_t> words;
    each_argument(mb, [&](char type) {
        if (type == 'J' || type == 'D') {
            words.resize(words.size() + 2);
            put_long(&words.back() - 1, arguments->j);
        } else {
            words.push_back(widened(type, arguments->i));
        }
        ++arguments;
    });
    MethodResult result{};
    return call_java(mb, nullptr, words.data(), &result, current_ee()) ? result.i : 0;
}

Object *new_string(JniEnv *, const char *text) { return make_string(text, current_ee()); }
int32_t array_length(JniEnv *, Object *array) { return array->length; }
int32_t *int_elements(JniEnv *, Object *array) { return elements<int32_t>(array); }

const JniFunctions functions = {find_class_by_name, throw_new,    static_method, call_static_int,
                                new_string,         array_length, int_elements};
JniEnv environment = {&functions};

// ---- Names

std::string escaped(const char *name) {
    std::string text;
    for (; *name; ++name) {
        if (*name == '/')
            text += '_';
        else if (*name == '_')
            text += "_1";
        else
            text += *name;
    }
    return text;
}

}  // namespace

bool load_library(const char *name) {
    void *library = nullptr;
    for (const std::string &folder : class_folders()) {
        library = dlopen((folder + "/lib" + name + ".so").c_str(), RTLD_NOW);
        if (library) break;
    }
    if (!library) return false;
    std::lock_guard guard(libraries_lock);
    libraries.push_back(library);
    return true;
}

void *find_library_function(const methodblock *mb) {
    const std::string name = "Java_" + escaped(mb->fb.clazz->name) + "_" + escaped(mb->fb.name);
    std::lock_guard guard(libraries_lock);
    for (void *library : libraries) {
        if (void *function = dlsym(library, name.c_str())) return function;
    }
    return nullptr;
}

// ---- Calls: a C function wants its first argument at the lowest address.

void call_library_function(NativeCall &c) {
    std::vector<uint32_t> words = {reinterpret_cast<uint32_t>(&environment),
                                   reinterpret_cast<uint32_t>(c.self)};
    const int32_t *next = c.args;
    each_argument(c.mb, [&](char type) {
        if (type == 'J' || type == 'D') {
            words.push_back(next[1]);
            words.push_back(*next++);
        } else {
            words.push_back(*next);
        }
        ++next;
    });
    void *const function = c.mb->native_code;
    const int n = words.size();
    switch (c.mb->result_type) {
        case 'F':
            c.result->f = call_library_float(function, words.data(), n);
            return;
        case 'D':
            c.result->d = call_library_double(function, words.data(), n);
            return;
        case 'J':
            c.result->l = call_library_long(function, words.data(), n);
            return;
    }
    c.result->i = widened(c.mb->result_type, call_library_int(function, words.data(), n));
}

}  // namespace host
