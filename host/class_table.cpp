// Finds classes: in the table of loaded ones, or as files on the class path, which it loads and publishes.

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

ClassClass **classes;
int n_classes;
ClassClass *class_Class, *class_Object, *class_String, *class_Throwable, *class_Exception,
    *class_RuntimeException;
int(VREG *hook_class_load)(ClassClass *);
void(VREG *hook_class_free)(ClassClass *);

namespace {

std::vector<std::string> class_path;
std::vector<const char *> loading;         // classes whose parents are being loaded; under the class lock
ClassClass *primitive_arrays[T_LONG + 1];  // under the class lock while one is missing
constexpr uint16_t ARRAY_FLAGS = CCF_LOADED | CCF_INITIALIZED;

struct ClassLock {
    ClassLock() { lock_classes(); }
    ~ClassLock() { unlock_classes(); }
};

// Position of the name in the table, or where it belongs.
int position(const char *name) {
    int low = 0, high = n_classes;
    while (low < high) {
        int middle = (low + high) / 2;
        if (strcmp(classes[middle]->name, name) < 0) {
            low = middle + 1;
        } else {
            high = middle;
        }
    }
    return low;
}

void publish(ClassClass *cb) {
    static int room;
    if (n_classes == room) {
        room = room ? 2 * room : 256;
        classes = static_cast<ClassClass **>(realloc(classes, room * sizeof(ClassClass *)));
    }
    cb->flags |= CCF_LOADED;
    int at = position(cb->name);
    memmove(classes + at + 1, classes + at, (n_classes - at) * sizeof(ClassClass *));
    classes[at] = cb;
    ++n_classes;
    if (hook_class_load && hook_class_load(cb) == 1) {
        fprintf(stderr, "morav: no memory to register class %s\n", cb->name);
        exit_machine(1);
    }
}

// Loads the superclass and the interfaces, then links and publishes.
ClassClass *define(ClassClass *cb, ExecEnv *ee) {
    if (cb->superclass_name && !(cb->superclass = find_class(cb->superclass_name, ee))) return nullptr;
    std::vector<ClassClass *> interfaces;
    for (int i = 0; i < cb->cbImplementsCount; ++i) {
        ClassClass *interface = find_class(catch_name(cb->constantpool, cb->implements[i]), ee);
        if (!interface) return nullptr;
        interfaces.push_back(interface);
    }
    link_class(cb, interfaces.data());
    skip_initializer(cb);
    if (class_Class) cb->object_methods = class_Class->cbMethodTable;
    publish(cb);
    return cb;
}

ClassClass *load(const char *name, ExecEnv *ee) {
    // Classes that lack a parent: each method that names one asks for it when it is compiled, and again when
    // it runs.
    static std::map<std::string, ClassClass *> orphans;
    const auto orphan = orphans.extract(name);
    std::vector<uint8_t> data;
    if (!orphan && (!is_class_name(name) || !read_class_file(name, data))) {
        throw_error(ee, "java/lang/NoClassDefFoundError", name);
        return nullptr;
    }
    for (const char *other : loading) {
        if (strcmp(other, name) == 0) {
            throw_error(ee, "java/lang/ClassCircularityError", name);
            return nullptr;
        }
    }
    if (loading.size() > MOST_SUPERCLASSES) {
        throw_error(ee, "java/lang/StackOverflowError", name);
        return nullptr;
    }
    loading.push_back(name);
    ClassClass *cb = nullptr;
    std::string text;
    const char *error = nullptr;
    try {
        ClassClass *read = orphan ? orphan.mapped() : parse_class(name, data.data(), data.size());
        cb = define(read, ee);
        if (!cb) orphans[name] = read;
    } catch (const BadClass &bad) {
        error = bad.error;
        text = bad.text;
    }
    loading.pop_back();
    if (error) throw_error(ee, error, text.c_str());
    return cb;
}

// Reads without the lock what is never changed once it is there.
template <typename Make>
ClassClass *made_once(ClassClass *&place, Make make) {
    std::atomic_ref published(place);
    if (ClassClass *cb = published.load(std::memory_order_acquire)) return cb;
    ClassLock lock;
    if (!place) published.store(make(), std::memory_order_release);
    return place;
}

// A class record for type tests and constant-pool entries. Its methods are java/lang/Object's.
ClassClass *make_array_class(const std::string &name, int type, ClassClass *element) {
    ClassClass *cb = allocate<ClassClass>();
    cb->object_methods = class_Class->cbMethodTable;
    cb->name = strdup(name.c_str());
    cb->superclass = class_Object;
    cb->superclass_name = class_Object->name;
    cb->cbMethodTable = class_Object->cbMethodTable;
    cb->cbMethodTableSize = class_Object->cbMethodTableSize;
    cb->interfaces = class_Object->interfaces;
    cb->element = element;
    cb->element_type = type;
    cb->array_dimensions = element ? element->array_dimensions + 1 : 1;
    cb->access = ACC_PUBLIC | ACC_FINAL | ACC_ABSTRACT;
    cb->flags = ARRAY_FLAGS;
    return cb;
}

ClassClass *find_array_class(const char *name, ExecEnv *ee) {
    static const char types[] = "ZCFDBSIJ";  // from T_BOOLEAN on
    if (!is_field_signature(name)) {
        throw_error(ee, "java/lang/NoClassDefFoundError", name);
        return nullptr;
    }
    if (name[1] != 'L' && name[1] != '[')
        return primitive_array_class(T_BOOLEAN + (strchr(types, name[1]) - types));
    std::string element = name + 1;
    if (name[1] == 'L') element = element.substr(1, element.size() - 2);
    ClassClass *cb = find_class(element.c_str(), ee);
    return cb ? array_class(cb, ee) : nullptr;
}

}  // namespace

void *allocate_bytes(size_t size) {
    constexpr size_t PART = 64 << 10, ALIGNMENT = 8;
    static char *next, *end;
    size = (size + ALIGNMENT - 1) & -ALIGNMENT;
    if (size > PART / 8) return calloc(size, 1);
    if (size > static_cast<size_t>(end - next)) {
        next = static_cast<char *>(calloc(PART, 1));
        end = next + PART;
    }
    return std::exchange(next, next + size);
}

methodtable *allocate_method_table(int n_slots) {
    constexpr size_t PART = 256 << 10;
    constexpr uintptr_t ABOVE_HEAP = 0xF0000000;  // where the system has less, it looks from the top down
    static char *next = reinterpret_cast<char *>(ABOVE_HEAP), *end = next;
    const size_t size = (1 + n_slots) * sizeof(void *);
    if (size > static_cast<size_t>(end - next)) {
        const size_t part = std::max(size, PART);
        next = static_cast<char *>(map_memory(part, end));
        end = next ? next + part : nullptr;
        if (!next) return static_cast<methodtable *>(allocate_bytes(size));
    }
    return reinterpret_cast<methodtable *>(std::exchange(next, next + size));
}

const std::vector<std::string> &class_folders() { return class_path; }

void set_class_path(const char *path) {
    class_path.clear();
    for (const char *p = path;; ++p) {
        size_t n = strcspn(p, ":");
        if (n) class_path.emplace_back(p, n);
        p += n;
        if (*p == 0) break;
    }
}

// Reads into the heap: the system refuses to write where the stack's guard zone lies, and a class may be
// needed right above it.
bool read_class_file(const char *name, std::vector<uint8_t> &data) {
    for (const std::string &folder : class_path) {
        const int file = open((folder + "/" + name + ".class").c_str(), O_RDONLY | O_CLOEXEC);
        if (file < 0) continue;
        constexpr size_t PART = 8192;
        size_t size = 0;
        ssize_t n;
        do {
            data.resize(size + PART);
            n = read(file, data.data() + size, PART);
            size += std::max<ssize_t>(n, 0);
        } while (n > 0 || (n < 0 && errno == EINTR));
        data.resize(size);
        close(file);
        return true;
    }
    return false;
}

ClassClass *find_class(const char *name, ExecEnv *ee) {
    if (*name == '[') return find_array_class(name, ee);
    ClassLock lock;
    static ClassClass *latest;  // a program that throws asks for one class again and again
    if (latest && strcmp(latest->name, name) == 0) return latest;
    int at = position(name);
    if (at == n_classes || strcmp(classes[at]->name, name) != 0) return load(name, ee);
    return latest = classes[at];
}

ClassClass *array_class(ClassClass *element, ExecEnv *) {
    return made_once(reinterpret_cast<ClassClass *&>(element->host_data), [&] {
        std::string name = element->name;
        return make_array_class(*element->name == '[' ? "[" + name : "[L" + name + ";", T_OBJECT, element);
    });
}

ClassClass *primitive_array_class(int type) {
    static const char *const names[] = {"[Z", "[C", "[F", "[D", "[B", "[S", "[I", "[J"};
    return made_once(primitive_arrays[type],
                     [&] { return make_array_class(names[type - T_BOOLEAN], type, nullptr); });
}

ClassClass *make_primitive_class(const char *name) {
    ClassLock lock;
    ClassClass *cb = allocate<ClassClass>();
    cb->object_methods = class_Class->cbMethodTable;
    cb->name = name;
    cb->interfaces = class_Object->interfaces;
    cb->access = ACC_PUBLIC | ACC_FINAL | ACC_ABSTRACT;
    cb->flags = CCF_LOADED | CCF_INITIALIZED;
    return cb;
}

ClassClass *class_of_object(const Object *o) {
    if (!is_array(o)) return class_of(o);
    int type = array_type(o);
    return type == T_OBJECT ? array_class(element_class(const_cast<Object *>(o)), nullptr)
                            : primitive_array_class(type);
}

bool load_base_classes(ExecEnv *ee) {
    struct Base {
        ClassClass **variable;
        const char *name;
    };
    static const Base bases[] = {
        {&class_Object, "java/lang/Object"},       {&class_Class, "java/lang/Class"},
        {&class_String, "java/lang/String"},       {&class_Throwable, "java/lang/Throwable"},
        {&class_Exception, "java/lang/Exception"}, {&class_RuntimeException, "java/lang/RuntimeException"},
    };
    for (const Base &base : bases) {
        *base.variable = find_class(base.name, ee);
        if (!*base.variable) return false;
    }
    for (int i = 0; i < n_classes; ++i) classes[i]->object_methods = class_Class->cbMethodTable;

    // Whatever is pended on an exhausted stack or without memory must be there already.
    static const char *const errors[] = {
        "AbstractMethodError",
        "ArithmeticException",
        "ArrayIndexOutOfBoundsException",
        "ArrayStoreException",
        "ClassCastException",
        "ClassCircularityError",
        "ClassFormatError",
        "ExceptionInInitializerError",
        "IllegalAccessError",
        "IllegalMonitorStateException",
        "IncompatibleClassChangeError",
        "InstantiationError",
        "NegativeArraySizeException",
        "NoClassDefFoundError",
        "NoSuchFieldError",
        "NoSuchMethodError",
        "NullPointerException",
        "OutOfMemoryError",
        "StackOverflowError",
        "ThreadDeath",
        "UnknownError",
        "UnsatisfiedLinkError",
        "VerifyError",
    };
    for (const char *error : errors) {
        if (!find_class((std::string("java/lang/") + error).c_str(), ee)) return false;
    }
    set_oom_object(new_throwable("java/lang/OutOfMemoryError", nullptr, ee));
    return true;
}

}  // namespace host
