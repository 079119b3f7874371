// The door of the machine's classes: loading, linking, resolution, initialisation, types, strings, execution.
//
// Failure is a 0 answer (or a false one) with an exception pending in `ee`. Every routine may be called on a
// Java thread only. Those that may run Java code leave `ee->exec_mode` as it was.
#pragma once

#include <string>
#include <vector>

#include "machine/link_vector.h"

namespace host {

// ---- Class table
extern ClassClass **classes;  // loaded classes but for arrays, sorted by name, bytes compared unsigned
extern int n_classes;
extern ClassClass *class_Class, *class_Object, *class_String, *class_Throwable, *class_Exception,
    *class_RuntimeException;

// Variables behind the vector's slots 3 and 6; the compiler writes them. 0 = no compiler.
extern int(VREG *hook_class_load)(ClassClass *);
extern void(VREG *hook_class_free)(ClassClass *);

// Folders separated by ':', searched in this order. Before the first class is loaded.
void set_class_path(const char *path);
const std::vector<std::string> &class_folders();  // of the class path

// Loads java/lang/Object, Class, String, the exceptions that runtime and kernel pend, and what the machine
// itself uses. Answers false after printing what is missing.
bool load_base_classes(ExecEnv *ee);

// Finds or loads, links and publishes; does not initialise. Array names as in class files ("[I",
// "[Ljava/lang/String;"). A class that is missing pends NoClassDefFoundError.
ClassClass *find_class(const char *name, ExecEnv *ee);

ClassClass *array_class(ClassClass *element, ExecEnv *ee);  // class of arrays of these elements
ClassClass *primitive_array_class(int type);                // T_BOOLEAN to T_LONG
ClassClass *class_of_object(const Object *o);               // arrays included
ClassClass *make_primitive_class(const char *name);         // "int", which must last: what int.class is

// Runs the static initialisers by the language's rules. True: done, or running on this thread.
bool init_class(ClassClass *cb, ExecEnv *ee);

// ---- Constant pool. `mask` is 1 << tag of each accepted kind. May load classes, never initialises them.
bool resolve(cp_item *cp, int index, ExecEnv *ee, int mask);
const char *catch_name(cp_item *cp, int index);  // name of a class entry, loads nothing

// ---- Members. Names and signatures as in class files; searched in the class and its superclasses and, for
// fields, interfaces. 0 = none, nothing pending.
fieldblock *find_field(ClassClass *cb, const char *name, const char *signature);
methodblock *find_method(ClassClass *cb, const char *name, const char *signature);

// ---- Types
bool is_subclass(ClassClass *cb, ClassClass *of);   // superclasses only; a class is its own subclass
bool is_kind_of(ClassClass *cb, ClassClass *of);    // as checkcast: superclasses, interfaces, arrays
bool may_access(ClassClass *from, ClassClass *to);  // public or same package
bool is_super_call(ClassClass *current, methodblock *mb);

// ---- Strings
Object *make_string(const char *utf8, ExecEnv *ee);             // a new one
Object *intern_string(Object *string, ExecEnv *ee);             // the one string of this content
char *string_text(Object *string, char *buf, int size);         // as UTF-8, cut to fit; "null" for 0
char *chars_text(Object *chars, char *buf, int size);           // the same of a char array
char *class_text(const char *class_name, char *buf, int size);  // a class name for messages: dots for slashes

// ---- Exceptions. An object of the class with message (may be 0) and stack trace; runs no Java code. The
// class is loaded if need be. `throw_error` of the kernel pends it.
Object *new_throwable(const char *class_name, const char *text, ExecEnv *ee);
void print_uncaught(Object *exception, ExecEnv *ee);  // with stack trace, on standard error

// ---- Execution

// What a method leaves: the word, or the 8 bytes of a long or double.
union MethodResult {
    int32_t i;
    float f;
    double d;
    int64_t l;
    Object *ref;
};

// What the invokers of the machine call, whatever the kind of the method: bytecode, native, abstract,
// synchronized. `word0` is argument word 0, the next ones lie below it; `obj` the receiver or class record.
// Answers the kind of the result: 0 int, reference, long, void; 1 float; 2 double.
extern "C" int host_interpret(methodblock *mb, Object *obj, const int *word0, void *result);

// Calls a Java method from the machine itself. `args` ascends, the receiver included, the high half of a long
// or double first. True: returned; false: an exception is pending. `result` may be 0.
bool call_java(methodblock *mb, Object *receiver, const int *args, MethodResult *result, ExecEnv *ee);

// Whether the class's own code, which is not loaded yet, mentions threads.
bool names_threads(const char *class_name);
// Loads the class and finds its main(String[]). 0: an exception is pending.
methodblock *find_main(const char *class_name, ExecEnv *ee);
// Initialises its class and calls it. False: an exception is pending.
bool run_main(methodblock *main, int argc, char **argv, ExecEnv *ee);

// Calls run() of the thread object of `ee`, the way a new Java thread begins. Reports an uncaught exception.
void run_thread(ExecEnv *ee);

}  // namespace host
