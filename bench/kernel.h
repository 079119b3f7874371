// A kernel in C: the same work as the Java class of its name, and the same checksum.
#pragma once

#include <stdbool.h>
#include <stdint.h>

int32_t run_round(void);
