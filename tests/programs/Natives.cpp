// The native methods of Natives.java.

#include "host/jni.h"

extern "C" {

// Every argument leaves its mark, so that none can be missing, twice or in another's place.
double Java_Natives_mix(JniEnv *, Object *, int8_t b, int64_t l, float f, int32_t c, double d, int32_t i,
                        int64_t m) {
    return b + 10.0 * l + 100.0 * f + 1000.0 * c + 10000.0 * d + 100000.0 * i + 1000000.0 * m;
}
int64_t Java_Natives_wide(JniEnv *, Object *, int64_t a, int64_t b) { return a - b; }
float Java_Natives_half(JniEnv *, Object *, float f) { return f / 2; }
int8_t Java_Natives_low(JniEnv *, Object *, int32_t i) { return i; }
uint16_t Java_Natives_letter(JniEnv *, Object *, int32_t i) { return i; }
uint8_t Java_Natives_is_1odd(JniEnv *, Object *, int32_t i) { return i & 1 ? i : 0; }
Object *Java_Natives_me(JniEnv *, Object *self) { return self; }

int32_t Java_Natives_sum(JniEnv *env, Object *, Object *array) {
    const int32_t *elements = env->functions->GetIntArrayElements(env, array);
    int32_t sum = 0;
    for (int i = 0; i < env->functions->GetArrayLength(env, array); ++i) sum += elements[i];
    return sum;
}

void Java_Natives_fail(JniEnv *env, Object *, int32_t) {
    env->functions->ThrowNew(env, env->functions->FindClass(env, "java/lang/IllegalStateException"),
                             "native");
}

// Calls Natives.back(n), which may call here again, or throw.
int32_t Java_Natives_callBack(JniEnv *env, Object *clazz, int32_t n) {
    methodblock *back = env->functions->GetStaticMethodID(env, clazz, "back", "(JIB)I");
    JniValue arguments[3] = {};
    arguments[0].j = int64_t{n} << 32;
    arguments[1].i = n;
    arguments[2].i = n + 256;
    return env->functions->CallStaticIntMethodA(env, clazz, back, arguments) + 1;
}
}
