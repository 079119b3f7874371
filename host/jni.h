// What a library of native methods sees of the machine.
//
// Method `m` of class `a/B` is the function `Java_a_B_m`, cdecl, with the environment and the receiver or
// class before its own arguments; `_` in a name is written `_1`. System.loadLibrary("x") looks for libx.so in
// the folders of the class path.
#pragma once

#include <cstdint>

struct Object;
struct JniFunctions;
struct JniEnv {
    const JniFunctions *functions;
};
struct methodblock;

union JniValue {
    int32_t i;
    int64_t j;
    float f;
    double d;
    Object *l;
};

// What fails answers 0 and leaves an exception pending.
struct JniFunctions {
    Object *(*FindClass)(JniEnv *, const char *name);
    int (*ThrowNew)(JniEnv *, Object *clazz, const char *text);  // 0: done
    methodblock *(*GetStaticMethodID)(JniEnv *, Object *clazz, const char *name, const char *signature);
    int32_t (*CallStaticIntMethodA)(JniEnv *, Object *clazz, methodblock *, const JniValue *arguments);
    Object *(*NewStringUTF)(JniEnv *, const char *text);
    int32_t (*GetArrayLength)(JniEnv *, Object *array);
    int32_t *(*GetIntArrayElements)(JniEnv *, Object *array);  // the elements themselves: nothing moves
};
