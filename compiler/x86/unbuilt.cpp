// Code sequences that are not written yet. Each gives its method to the interpreter; the written one, in its
// own file, takes the place of the weak one here. Sections without anything to emit are empty.

#include "trace/assert.h"
#include "x86/x86.h"

#define UNBUILT(result, name, parameters) \
    __attribute__((weak)) result name parameters { give_up_method(#name " is not built"); }
#define EMPTY_SECTION(name) \
    __attribute__((weak)) void name(inst_attr *) {}

UNBUILT(void, gen_aload_int, (inst_attr *, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_aload_long, (inst_attr *, const op_pair &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_aload_fp, (inst_attr *, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_astore_int, (inst_attr *, int, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_astore_long,
        (inst_attr *, int, const op_desc &, const op_desc &, const op_pair &, cattr **))
UNBUILT(void, gen_astore_fp, (inst_attr *, int, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_eaddr, (inst_attr *, int, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_arraylength, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_sizecheck, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_sizecheck_range, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_classtypecheck, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_array_fill, (inst_attr *, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_getfield, (inst_attr *, const op_pair &, const op_desc &, cattr **))
UNBUILT(void, gen_putfield, (inst_attr *, const op_desc &, const op_pair &, cattr **))
UNBUILT(void, gen_getstatic, (inst_attr *, const op_pair &, cattr **))
UNBUILT(void, gen_putstatic, (inst_attr *, const op_pair &, cattr **))
UNBUILT(void, gen_argcopy, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_receive_argument, (inst_attr *, const op_desc &, const op_desc &))
UNBUILT(void, gen_null_check, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_methodtable_load, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_methodblock_load,
        (inst_attr *, const op_desc &, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_methodblock_check, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_mtaddress_check, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_unresolved_invoke, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_resolved_invoke, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_invoke_result, (inst_attr *, const op_pair &, cattr **))
UNBUILT(void, gen_new, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_newarray, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_anewarray, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_multianewarray, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_checkcast, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_instanceof, (inst_attr *, const op_desc &, const op_desc &, cattr **))
UNBUILT(void, gen_monitor, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_sync_enter, (inst_attr *, cattr **))
UNBUILT(void, gen_sync_exit, (inst_attr *, cattr **))
UNBUILT(void, gen_sconst, (inst_attr *, const op_desc &, cattr **))
UNBUILT(void, gen_class_initialization, (inst_attr *, cattr **))
UNBUILT(void, gen_tableswitch, (inst_attr *, const op_desc &, int, cattr **))
UNBUILT(void, gen_lookupswitch, (inst_attr *, const op_desc &, int, cattr **))
UNBUILT(void, gen_init_try_region, (inst_attr *, int))
UNBUILT(void, gen_sehr_unlink, (inst_attr *))
UNBUILT(void, gen_catch_receive, (inst_attr *, const op_desc &))
UNBUILT(void, add_datatable_entry, (inst_attr *, uint8_t *, const void *, int))

EMPTY_SECTION(gen_invocation_jump_sections)
EMPTY_SECTION(class_cache_miss)
EMPTY_SECTION(gen_resolver_call_section)
EMPTY_SECTION(gen_datatable_section)
EMPTY_SECTION(gen_sync_slow_paths)
