// The hand-written entries of methods, for the link vector and the linker. See host/invokers.S.
#pragma once

#include <cstdint>

extern "C" {
extern char host_code_low[], host_code_high[];
extern char host_catch_resume[];  // where an exception goes on that a frame of the machine catches
extern char host_uncaught[];      // an exception has passed all frames of its thread

#define LINK_INVOKER(slot, name) extern char host_##name[];
#include "machine/link_vector.def"
}
