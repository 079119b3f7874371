// The processor that code is generated for. Set once at start-up, read-only afterwards.
#pragma once

enum ProcessorType {
    PROCESSOR_UNKNOWN = 0,
    PROCESSOR_NO_CPUID = 1,
    I486 = 3,
    PENTIUM = 4,
    PENTIUM_PRO = 5,  // and later
};

extern int processor_type;  // ProcessorType
extern int IS_CMOV_SUPPORTED, is_mmx_supported;
extern bool has_fisttp;           // stores an integer cut towards 0, whatever the control word says
extern int number_of_processors;  // above 1, locked instructions need their prefix
