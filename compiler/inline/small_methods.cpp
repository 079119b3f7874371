// Methods that are small enough to be pasted into the calling block, and those that do nothing at all.

#include "inline/callees.h"
#include "ir/bytecodes.h"

static bool is_useless(const methodblock *mb) { return mb->compile_status & MBSTATUS_USELESS; }
static bool is_useful(const methodblock *mb) { return mb->compile_status & MBSTATUS_USEFUL; }
static void mark(methodblock *mb, uint32_t bits) { mb->compile_status |= bits; }

// Only calls that raise nothing: on the method's own receiver, or of a static method whose class is
// initialised.
static bool raises_nothing(const methodblock *caller, const methodblock *target) {
    if (is_static(target)) return is_initialized(target->fb.clazz);
    return !is_static(caller) && caller->code[0] == opc_aload_0;
}

static bool check_empty_invoke_chain(ExecEnv *ee, methodblock *mb, int depth) {
    const TrivialType type = Get_Triv_Method_Type_mb(mb);
    if (type == TRIVIAL_NOT) return false;
    if (mb->fb.access & ACC_SYNCHRONIZED) return mark(mb, MBSTATUS_USEFUL), false;  // it may have to wait
    if (type >= TRIVIAL_SMALL_CONSTANT && type < TRIVIAL_DELEGATES) return mark(mb, MBSTATUS_USEFUL), false;
    if (type != TRIVIAL_EMPTY) {
        const bool passes_one = type == TRIVIAL_DELEGATES || mb->code[0] == opc_aload_1;
        const callee target = resolve_callee(ee, mb, passes_one ? 1 : 1 + bytecode_length_table[mb->code[1]]);
        if (!target.is_bound) return mark(mb, MBSTATUS_USEFUL), false;
        if (!target.mb || target.mb == mb || !raises_nothing(mb, target.mb)) return false;
        if (!is_useless(target.mb)) {
            if (is_useful(target.mb)) return mark(mb, MBSTATUS_USEFUL), false;
            if (target.mb->fb.access & ACC_NATIVE || depth >= inlining_limit.empty_depth) return false;
            if (!check_empty_invoke_chain(ee, target.mb, depth + 1)) {
                if (is_useful(target.mb)) mark(mb, MBSTATUS_USEFUL);
                return false;
            }
        }
    }
    set_trivial_type(mb, TRIVIAL_EMPTY);
    mark(mb, MBSTATUS_USELESS);
    return true;
}

bool check_empty_method(ExecEnv *ee, methodblock *mb) {
    const TrivialType type = Get_Triv_Method_Type_mb(mb);
    if (type == TRIVIAL_NOT) {
        if (!is_useless(mb)) return false;
    } else if (type < TRIVIAL_DELEGATES) {
        mark(mb, MBSTATUS_USEFUL | (type >= TRIVIAL_GETSTATIC ? uint32_t{MBSTATUS_CP_ACCESS} : 0));
    } else {
        mark(mb, MBSTATUS_CP_ACCESS);
        if (is_useful(mb)) return false;
        if (!is_useless(mb) && !check_empty_invoke_chain(ee, mb, 0)) return mark(mb, MBSTATUS_USEFUL), false;
    }
    mark(mb, MBSTATUS_INLINABLE_DIRECTLY);
    return true;
}
