// Code sequences that are not written yet. Each gives its method to the interpreter; the written one, in its
// own file, takes the place of the weak one here. Sections without anything to emit are empty.

#include "trace/assert.h"
#include "x86/x86.h"

#define UNBUILT(result, name, parameters) \
    __attribute__((weak)) result name parameters { give_up_method(#name " is not built"); }
#define EMPTY_SECTION(name) \
    __attribute__((weak)) void name(inst_attr *) {}

UNBUILT(void, gen_array_fill, (inst_attr *, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_sync_enter, (inst_attr *, cattr **))
UNBUILT(void, gen_sync_exit, (inst_attr *, cattr **))

EMPTY_SECTION(gen_sync_slow_paths)
