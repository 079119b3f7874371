// The steps from a class file to a published class, shared by the files of the loader and the natives.
#pragma once

#include <string>
#include <vector>

#include "host/classes.h"

namespace host {

// Why a class file is refused; caught where the class is loaded, never further out.
struct BadClass {
    const char *error;  // class of the exception
    std::string text;
};

// Loading and initialising go up the line of superclasses on the thread's own stack.
constexpr int MOST_SUPERCLASSES = 1000;

constexpr const char *CLASS_FORMAT_ERROR = "java/lang/ClassFormatError";
constexpr const char *VERIFY_ERROR = "java/lang/VerifyError";

// Cleared, and kept for good. Under the class lock.
void *allocate_bytes(size_t size);
template <typename T>
T *allocate(int count = 1) {
    return static_cast<T *>(allocate_bytes(count * sizeof(T)));
}
// Above 2 GB while there is memory: its address is then no array's length, so that the first word tells
// objects from arrays.
methodtable *allocate_method_table(int n_slots);

// Finds the file on the class path.
bool read_class_file(const char *name, std::vector<uint8_t> &data);

// Reads a class file into a class record whose superclass and interfaces are names still. Throws BadClass.
ClassClass *parse_class(const char *name, const uint8_t *data, size_t size);

// Refuses code that the interpreter or the compiler could not walk through: unknown instructions, operands,
// targets and locals out of range, a stack whose depth differs between ways to the same place, an end that is
// run over. Types of values are not looked at. Throws BadClass.
void check_code(const ClassClass *cb, const methodblock *mb);

// Lays out fields, tables and constants of a class whose superclass and interfaces are loaded. Throws
// BadClass.
void link_class(ClassClass *cb, ClassClass **interfaces);

// A class is initialised at once where nothing would run: compiled code need not ask then.
void skip_initializer(ClassClass *cb);

// ---- Descriptors
bool is_field_signature(const char *text);                 // a whole one
bool is_method_signature(const char *text, int *n_words);  // argument words, the receiver not counted
bool is_class_name(const char *text);                      // of a class or an array
inline bool is_wide(const char *signature) { return *signature == 'J' || *signature == 'D'; }
uint32_t member_id(const char *name, const char *signature);  // fb.ID

// The class whose constant pool this is: the word before the type table.
inline ClassClass *&pool_class(cp_item *cp) { return reinterpret_cast<ClassClass **>(cp[0].types)[-1]; }

// ---- Exceptions
// The frames of the current thread, newest first, as an int array that nobody may change; 0 without memory.
void set_backtrace(Object *exception, ExecEnv *ee);
std::string exception_text(Object *exception);  // its message, "" for none
Object *new_initializer_error(Object *cause, ExecEnv *ee);

std::string string_utf8(Object *string);
std::string dotted_name(const ClassClass *cb);  // as programs write and see it

bool same_package(const ClassClass *a, const ClassClass *b);

}  // namespace host
