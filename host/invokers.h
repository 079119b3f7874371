// The hand-written entries of methods, for the link vector and the linker. See host/invokers.S.
#pragma once

#include <cstdint>

extern "C" {
extern char host_code_low[], host_code_high[];
extern char host_catch_resume[];    // where an exception goes on that a frame of the machine catches
extern char host_library_native[];  // natives of the class library: never compiled, in no slot of the vector
extern char host_uncaught[];        // an exception has passed all frames of its thread

#define LINK_HOOK(slot, name, type)
#define LINK_ROUTINE(slot, name, result, args)
#define LINK_CDECL(slot, name, result, args)
#define LINK_VALUE(slot, name, type)
#define LINK_INVOKER(slot, name) extern char host_##name[];
#define LINK_UNUSED(slot)
#include "machine/link_vector.def"
#undef LINK_HOOK
#undef LINK_ROUTINE
#undef LINK_CDECL
#undef LINK_VALUE
#undef LINK_INVOKER
#undef LINK_UNUSED
}
