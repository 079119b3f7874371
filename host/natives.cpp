// The natives of the class library, by class, name and signature.

#include <unistd.h>

#include <algorithm>
#include <ctime>

#include "host/execution.h"
#include "host/natives.h"

namespace host {

namespace {

// ---- java/lang/Object

void get_class(NativeCall &c) { c.result->ref = reinterpret_cast<Object *>(class_of_object(c.self)); }

// The hash is the address shifted right by three, so 0x1000 gives 0x200 and null gives 0. It holds
// for the life of an object only as long as the object stays at its address.
int32_t identity_hash(const Object *o) { return static_cast<int32_t>(reinterpret_cast<uintptr_t>(o) >> 3); }

void hash_code(NativeCall &c) { c.result->i = identity_hash(c.self); }

// Makes a shallow copy: references are copied as they stand, so the clone shares what they point
// to. Arrays skip the Cloneable test. No constructor runs, and the result is set only after the
// copy is done.
void clone(NativeCall &c) {
    Object *from = c.self, *to;
    size_t size;
    if (!is_array(from)) {
        ClassClass *cb = class_of(from);
        ClassClass *cloneable = find_class("java/lang/Cloneable", c.ee);
        if (!cloneable) return;
        if (!is_kind_of(cb, cloneable))
            return c.fail("java/lang/CloneNotSupportedException", dotted_name(cb).c_str());
        to = new_object(cb, c.ee);
        // The size counts bytes from the place where an array would have its elements, since the
        // copy below addresses both kinds of object through elements<char>.
        size = cb->instance_size;
    } else {
        int type = array_type(from);
        to = type == T_OBJECT ? new_reference_array(element_class(from), from->length, c.ee)
                              : new_array(type, from->length, c.ee);
        size = static_cast<size_t>(from->length) * element_size(type);
    }
    if (!to) return;
    memcpy(elements<char>(to), elements<char>(from), size);
    c.result->ref = to;
}

// The bool is dropped: when the caller is not the owner, monitor_notify has already thrown.
void notify(NativeCall &c) { monitor_notify(c.self, false, c.ee); }
void notify_all(NativeCall &c) { monitor_notify(c.self, true, c.ee); }

// Zero passes the test and means no deadline in monitor_wait. Negative values must stop here, for
// there any value but zero is turned into a deadline.
void wait(NativeCall &c) {
    if (c.l(0) < 0) return c.fail("java/lang/IllegalArgumentException", "timeout value is negative");
    monitor_wait(c.self, c.l(0), c.ee);
}

// ---- java/lang/Class: the receiver is the class record

ClassClass *self_class(const NativeCall &c) { return reinterpret_cast<ClassClass *>(c.self); }

void for_name(NativeCall &c) {
    if (!c.ref(0)) return c.fail("java/lang/NullPointerException");
    std::string name = string_utf8(c.ref(0)), file_name = name;
    for (char &letter : file_name) {
        if (letter == '.') letter = '/';
    }
    // The slash is looked for in the name as given, because after the replacement it could not be
    // told from a dot: "java.lang.String" is looked up as "java/lang/String", while
    // "java/lang/String" itself is not found.
    bool possible = name.find('/') == std::string::npos && is_class_name(file_name.c_str());
    ClassClass *cb = possible ? find_class(file_name.c_str(), c.ee) : nullptr;
    if (!cb) {
        // Only the class itself, or that of an array's elements, counts as not found; one that it needs stays
        // the error that it is.
        if (Object *error = take_exception(c.ee)) {
            // With "[Lfoo.Bar;" the file name is "[Lfoo/Bar;" and the missing class "foo/Bar",
            // which matches the ending, so the array's class counts as not found. If foo/Bar
            // exists but needs a missing foo/Base, neither test matches and the error is thrown
            // again.
            const std::string missing = exception_text(error);
            if (strcmp(class_of(error)->name, "java/lang/NoClassDefFoundError") != 0 ||
                (missing != file_name && !file_name.ends_with("[L" + missing + ";"))) {
                return throw_object(c.ee, error);
            }
        }
        // Impossible names come straight here, with no lookup made. The message has the name as
        // the caller wrote it, with dots.
        return c.fail("java/lang/ClassNotFoundException", name.c_str());
    }
    // The class is initialized before it is handed out; if that fails, the result is not set.
    if (init_class(cb, c.ee)) c.result->ref = reinterpret_cast<Object *>(cb);
}

void get_name(NativeCall &c) { c.result->ref = make_string(dotted_name(self_class(c)).c_str(), c.ee); }

void new_instance(NativeCall &c) {
    ClassClass *cb = self_class(c);
    // Array classes have an element type and so never get a constructor, which makes them fail
    // below like abstract classes.
    methodblock *constructor = cb->element_type ? nullptr : find_method(cb, "<init>", "()V");
    // A constructor that belongs to another class does not count, as it would leave the fields of
    // this one without their setup.
    if ((cb->access & (ACC_ABSTRACT | ACC_INTERFACE)) || !constructor || constructor->fb.clazz != cb) {
        return c.fail("java/lang/InstantiationException", dotted_name(cb).c_str());
    }
    if (constructor->fb.access & ACC_PRIVATE)
        return c.fail("java/lang/IllegalAccessException", dotted_name(cb).c_str());
    if (!init_class(cb, c.ee)) return;
    Object *o = new_object(cb, c.ee);
    // The receiver is the only argument word of "()V". The cast needs references that fit an int.
    // The object becomes the result only if its constructor succeeds.
    int word = reinterpret_cast<int>(o);
    if (o && call_java(constructor, o, &word, nullptr, c.ee)) c.result->ref = o;
}

void get_superclass(NativeCall &c) {
    ClassClass *cb = self_class(c);
    // An interface answers null whatever superclass its record names.
    c.result->ref = is_interface(cb) ? nullptr : reinterpret_cast<Object *>(cb->superclass);
}

void class_is_interface(NativeCall &c) { c.result->i = is_interface(self_class(c)); }

void is_primitive(NativeCall &c) {
    const ClassClass *cb = self_class(c);
    // Tells primitives by their lack of a superclass, so the records of arrays and interfaces must
    // name one, or they would pass for primitives.
    c.result->i = !cb->superclass && cb != class_Object;
}

void is_instance(NativeCall &c) {
    c.result->i = c.ref(0) && is_kind_of(class_of_object(c.ref(0)), self_class(c));
}

// ---- java/lang/String, java/lang/StringBuffer

void intern(NativeCall &c) { c.result->ref = intern_string(c.self, c.ee); }
void enlarge(NativeCall &c) { c.result->ref = enlarge_array(c.ref(0), c.i(1), c.ee); }

// ---- java/lang/System

// References of another element type are copied one by one, up to the first that does not fit. Each is read
// once: another thread may put something else there behind the test.
void copy_references(NativeCall &c, Object **from, Object **to, int count, ClassClass *type) {
    // Going upwards is enough: an array copied onto itself has one element class and takes the
    // memmove in arraycopy instead. What was copied before a misfit stays.
    for (int i = 0; i < count; ++i) {
        Object *o = from[i];
        if (o && !is_kind_of(class_of_object(o), type)) return c.fail("java/lang/ArrayStoreException");
        to[i] = o;
    }
}

void arraycopy(NativeCall &c) {
    Object *from = c.ref(0), *to = c.ref(2);
    int from_index = c.i(1), to_index = c.i(3), count = c.i(4);
    if (!from || !to) return c.fail("java/lang/NullPointerException");
    if (!is_array(from) || !is_array(to) || array_type(from) != array_type(to)) {
        return c.fail("java/lang/ArrayStoreException");
    }
    // The count is subtracted from the length, since index plus count could overflow. With length
    // 10 and count 4 the highest index is 6; with count 12 the limit is -2 and even index 0 fails.
    // The test for a negative count must come first to keep the subtraction in range.
    if (from_index < 0 || to_index < 0 || count < 0 || from_index > from->length - count ||
        to_index > to->length - count) {
        return c.fail("java/lang/ArrayIndexOutOfBoundsException");
    }
    int type = array_type(from), size = element_size(type);
    if (type == T_OBJECT && !is_kind_of(element_class(from), element_class(to))) {
        return copy_references(c, elements<Object *>(from) + from_index, elements<Object *>(to) + to_index,
                               count, element_class(to));
    }
    // Source and target may be overlapping parts of one array, which memcpy does not allow.
    memmove(elements<char>(to) + to_index * size, elements<char>(from) + from_index * size, count * size);
}

void current_time_millis(NativeCall &c) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    // Widened before the multiplication, which would overflow a 32-bit time_t. Nanoseconds are
    // cut, not rounded: 5 s and 999,999,999 ns give 5999.
    c.result->l = int64_t{now.tv_sec} * 1000 + now.tv_nsec / 1'000'000;
}

void identity_hash_code(NativeCall &c) { c.result->i = identity_hash(c.ref(0)); }

void exit(NativeCall &c) { exit_machine(c.i(0)); }

void load_library(NativeCall &c) {
    if (!c.ref(0)) return c.fail("java/lang/NullPointerException");
    const std::string name = string_utf8(c.ref(0));
    // The qualifier is needed: the plain name would find the native that is being defined here.
    if (!host::load_library(name.c_str())) c.fail("java/lang/UnsatisfiedLinkError", name.c_str());
}

// Goes on after partial writes: if 4 of 10 bytes are taken, the next call offers the other 6. A
// call interrupted by a signal is repeated. False may come after some bytes have gone out.
bool write_all(int file, const char *next, int left) {
    while (left > 0) {
        ssize_t n = ::write(file, next, left);
        if (n < 0 && errno != EINTR) return false;
        if (n > 0) {
            next += n;
            left -= n;
        }
    }
    return true;
}

void write(NativeCall &c) {
    if (!write_all(c.i(0), elements<char>(c.ref(1)) + c.i(2), c.i(3))) c.fail("java/io/IOException");
}

// ---- java/io/PrintStream

bool is_plain(const std::string &text) {
    // Char is signed on x86, so this refuses every byte from 0x80 on, and zero too. Empty text is
    // plain.
    return std::all_of(text.begin(), text.end(), [](char letter) { return letter > 0; });
}

// Writes text straight to the console's file. A result of 0 means that nothing was written; 1
// means that the write was tried, even if it failed.
void show(NativeCall &c) {
    Object *out = c.ref(0);
    c.result->i = 0;
    if (strcmp(class_of(out)->name, "java/lang/Console") != 0) return;
    // The offsets are looked up once, on the first call that gets past the class test, and kept.
    // Neither lookup is tested, so both fields must exist with these names and signatures.
    static const int file = find_field(class_of(out), "file", "I")->u.offset,
                     trouble = find_field(c.mb->fb.clazz, "trouble", "Z")->u.offset;
    std::string text = c.ref(1) ? string_utf8(c.ref(1)) : "null";
    if (!is_plain(text)) return;
    if (c.i(2)) text += '\n';
    // A failed write raises no exception here; it only sets the stream's flag.
    if (!write_all(field_at<int>(out, file), text.data(), text.size())) field_at<int>(c.self, trouble) = 1;
    c.result->i = 1;
}

// ---- java/lang/Thread

void current_thread(NativeCall &c) { c.result->ref = c.ee->thread; }
void thread_yield(NativeCall &) { yield_thread(); }

void sleep(NativeCall &c) {
    if (c.l(0) < 0) return c.fail("java/lang/IllegalArgumentException", "timeout value is negative");
    sleep_thread(c.l(0), c.ee);
}

void thread_start(NativeCall &c) { start_thread(c.self, c.ee); }
void interrupt(NativeCall &c) { interrupt_thread(c.self); }
void thread_is_interrupted(NativeCall &c) { c.result->i = is_interrupted(c.self, false); }
// The method is static, so the thread asked about is the current one and not a receiver.
void interrupted(NativeCall &c) { c.result->i = is_interrupted(c.ee->thread, true); }

// ---- java/lang/Throwable

void fill_in_stack_trace(NativeCall &c) {
    c.result->ref = c.self;
    set_backtrace(c.self, c.ee);
}

void trace_frame(NativeCall &c) {
    const std::string line = trace_line(c.self, c.i(0));
    // Null tells the caller that there is no line for this index.
    c.result->ref = line.empty() ? nullptr : make_string(line.c_str(), c.ee);
}

// Each name must match the string that find_native builds, to the letter. A slip in a signature
// shows only when the lookup returns null.
const NativeEntry language_natives[] = {
    {"java/lang/Object.getClass()Ljava/lang/Class;", get_class},
    {"java/lang/Object.hashCode()I", hash_code},
    {"java/lang/Object.clone()Ljava/lang/Object;", clone},
    {"java/lang/Object.notify()V", notify},
    {"java/lang/Object.notifyAll()V", notify_all},
    {"java/lang/Object.wait(J)V", wait},
    {"java/lang/Class.forName(Ljava/lang/String;)Ljava/lang/Class;", for_name},
    {"java/lang/Class.getName()Ljava/lang/String;", get_name},
    {"java/lang/Class.newInstance()Ljava/lang/Object;", new_instance},
    {"java/lang/Class.getSuperclass()Ljava/lang/Class;", get_superclass},
    {"java/lang/Class.isInterface()Z", class_is_interface},
    {"java/lang/Class.isInstance(Ljava/lang/Object;)Z", is_instance},
    {"java/lang/Class.isPrimitive()Z", is_primitive},
    {"java/lang/String.intern()Ljava/lang/String;", intern},
    {"java/lang/StringBuffer.enlarge([CI)[C", enlarge},
    {"java/lang/System.arraycopy(Ljava/lang/Object;ILjava/lang/Object;II)V", arraycopy},
    {"java/lang/System.currentTimeMillis()J", current_time_millis},
    {"java/lang/System.identityHashCode(Ljava/lang/Object;)I", identity_hash_code},
    {"java/lang/System.exit(I)V", exit},
    {"java/lang/System.loadLibrary(Ljava/lang/String;)V", load_library},
    {"java/lang/System.write(I[BII)V", write},
    {"java/io/PrintStream.show(Ljava/io/OutputStream;Ljava/lang/String;Z)Z", show},
    {"java/lang/Thread.currentThread()Ljava/lang/Thread;", current_thread},
    {"java/lang/Thread.yield()V", thread_yield},
    {"java/lang/Thread.sleep(J)V", sleep},
    {"java/lang/Thread.startThread()V", thread_start},
    {"java/lang/Thread.interrupt()V", interrupt},
    {"java/lang/Thread.isInterrupted()Z", thread_is_interrupted},
    {"java/lang/Thread.interrupted()Z", interrupted},
    {"java/lang/Throwable.fillInStackTrace()Ljava/lang/Throwable;", fill_in_stack_trace},
    {"java/lang/Throwable.frame(I)Ljava/lang/String;", trace_frame},
    {nullptr, nullptr},
};

}  // namespace

// Builds a key such as "java/lang/Object.hashCode()I" and compares it with each row in turn, up to
// the row without a name. Null means that neither table has the method.
Native find_native(const methodblock *mb) {
    std::string name = std::string(mb->fb.clazz->name) + "." + mb->fb.name + mb->fb.signature;
    for (const NativeEntry *table : {language_natives, math_natives}) {
        for (const NativeEntry *entry = table; entry->name; ++entry) {
            if (name == entry->name) return entry->native;
        }
    }
    return nullptr;
}

}  // namespace host
