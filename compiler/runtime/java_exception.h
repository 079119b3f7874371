// Which Java exception an exception report stands for.
#pragma once

#include "runtime/runtime.h"

// False for faults outside compiled code and the machine's invokers: errors of a program, never Java's.
bool is_java_exception(const ExceptionReport *report);

// Makes the Java exception pending in `ee` and returns it. It is already pending for EXC_PENDING.
Object *make_java_exception(const ExceptionReport *report, const ExceptionContext *context, ExecEnv *ee);

const char *exception_name(uint32_t code);  // for traces

// Errors of resolution. A member is not what the calling code was compiled for: static, or not static.
void signal_changed_member(const fieldblock *member);
void signal_final_field(const fieldblock *fb);  // stored to from another class
