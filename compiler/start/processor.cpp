// Asks the processor what it can do.

#include "ir/processor.h"

#include <cpuid.h>

#include <cstdlib>

#include "machine/kernel.h"
#include "start/start.h"

static int cpuid_supported() { return __get_cpuid_max(0, nullptr) != 0; }

static constexpr uint32_t CPUID_SSE3 = 1, CPUID_CMOV = 0x8000, CPUID_MMX = 0x800000;
static uint32_t cpuid_features() {  // these three, and family and model in bits 4 to 11
    uint32_t eax, ebx, ecx, edx;
    __cpuid(1, eax, ebx, ecx, edx);
    return (eax & 0xFF0) | (edx & (CPUID_CMOV | CPUID_MMX)) | (ecx & CPUID_SSE3);
}

static int count_processors() {
    int n = 0;
    if (TskQuerySysInfo(SYSINFO_PROCESSORS, SYSINFO_PROCESSORS, &n, sizeof n) != 0 || n == 0) return 2;
    return n;
}

static ProcessorType type_of_family(uint32_t family) {
    switch (family & 7) {
        case 4:
            return I486;
        case 5:
            return PENTIUM;
        case 6:
        case 7:
            return PENTIUM_PRO;  // family 15 counts as 7
        default:
            return PROCESSOR_UNKNOWN;
    }
}

// VORL_PROCESSOR_TYPE names a family to generate code for.
static void pretend_family(int family) {
    processor_type = family >= 4 && family <= 7 ? type_of_family(family) : PROCESSOR_UNKNOWN;
    if (processor_type == I486) is_mmx_supported = 0;
    if (processor_type == I486 || processor_type == PENTIUM) IS_CMOV_SUPPORTED = has_fisttp = false;
}

void probe_processor() {
    number_of_processors = count_processors();
    if (!cpuid_supported()) {
        processor_type = PROCESSOR_NO_CPUID;
        return;
    }
    uint32_t features = cpuid_features();
    is_mmx_supported = (features & CPUID_MMX) != 0;
    IS_CMOV_SUPPORTED = (features & CPUID_CMOV) != 0;
    has_fisttp = (features & CPUID_SSE3) != 0;
    processor_type = type_of_family(features >> 8);
    if (const char *family = std::getenv("VORL_PROCESSOR_TYPE")) pretend_family(std::atoi(family));
}
