/*
 * Defines the processor settings, starting from an unknown single processor without optional
 * features.
 */
#include "ir/processor.h"

int processor_type = PROCESSOR_UNKNOWN;
int IS_CMOV_SUPPORTED, is_mmx_supported;
bool has_fisttp;
int number_of_processors = 1;
