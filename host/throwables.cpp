// Makes exceptions without running Java code, and reports those that nobody caught.

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "host/loader.h"
#include "host/threads.h"

namespace host {

namespace {

Object *&reference_field(Object *o, const char *name, const char *signature) {
    fieldblock *fb = find_field(class_of(o), name, signature);
    return field_at<Object *>(o, fb->u.offset);
}

// Looked up once: every exception needs them.
Object *&message_of(Object *exception) {
    static const int offset = find_field(class_Throwable, "detailMessage", "Ljava/lang/String;")->u.offset;
    return field_at<Object *>(exception, offset);
}

}  // namespace

std::string exception_text(Object *exception) {
    Object *message = message_of(exception);
    return message ? string_utf8(message) : "";
}

Object *new_throwable(const char *class_name, const char *text, ExecEnv *ee) {
    if (!class_Throwable || !class_String) {  // the machine has not begun yet
        fprintf(stderr, "morav: %s: %s\n", class_name, text ? text : "");
        exit(1);
    }
    ClassClass *cb = find_class(class_name, ee);
    Object *exception = cb ? new_object(cb, ee) : nullptr;
    if (!exception) return take_exception(ee);  // what hindered it is thrown in its place
    if (text) {
        Object *message = make_string(text, ee);
        if (!message) return take_exception(ee);
        message_of(exception) = message;
    }
    set_backtrace(exception, ee);
    return exception;
}

Object *new_initializer_error(Object *cause, ExecEnv *ee) {
    Object *error = new_throwable("java/lang/ExceptionInInitializerError", nullptr, ee);
    if (strcmp(class_of(error)->name, "java/lang/ExceptionInInitializerError") == 0) {
        reference_field(error, "exception", "Ljava/lang/Throwable;") = cause;
    }
    return error;
}

void print_uncaught(Object *exception, ExecEnv *ee) {
    methodblock *report =
        find_method(find_class("java/lang/Thread", ee), "uncaught", "(Ljava/lang/Throwable;)V");
    int argument = reinterpret_cast<int>(exception);
    if (call_java(report, nullptr, &argument, nullptr, ee)) return;
    // Not even that works: without Java's help.
    take_exception(ee);
    const std::string text = exception_text(exception);
    fprintf(stderr, "Exception %s%s\n", dotted_name(class_of(exception)).c_str(),
            text.empty() ? "" : (": " + text).c_str());
}

}  // namespace host
