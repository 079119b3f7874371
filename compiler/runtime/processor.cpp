// What kind of processor this is.

#include "runtime/runtime.h"

#include <cpuid.h>

int cpuid_supported() { return __get_cpuid_max(0, nullptr) != 0; }

uint32_t cpuid_features() {
    uint32_t eax, ebx, ecx, edx;
    __cpuid(1, eax, ebx, ecx, edx);
    return (eax & 0xFF0) | (edx & 0x808000);
}
