// Fields and statics whose reference was resolved when the method was compiled. The others: late_fields.cpp.

#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/late_binding.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

void gen_getfield(inst_attr *ia, const op_pair &dst, const op_desc &object, cattr **slot) {
    if (throws_on_null(ia, object)) return;
    if (Is_UnResolve(*slot)) return gen_late_getfield(ia, dst, object, *slot);
    if (is_op_vacant(dst.low) && is_op_vacant(dst.high)) return invalidate_lastuse_oprnd(ia, object);
    if (memop_will_be_used(ia, dst.low, slot)) return;
    gen_load_value(ia, dst, checked_field_memop(ia, object, *slot), slot);
}

void gen_putfield(inst_attr *ia, const op_desc &object, const op_pair &value, cattr **slot) {
    if (throws_on_null(ia, object)) return;
    if (Is_UnResolve(*slot)) return gen_late_putfield(ia, object, value, *slot);
    const memop m = checked_field_memop(ia, object, *slot);
    gen_store_value(ia, value, m, slot);
}

void gen_getstatic(inst_attr *ia, const op_pair &dst, cattr **slot) {
    if (Is_UnResolve(*slot)) return gen_late_getstatic(ia, dst, *slot);
    if (is_op_vacant(dst.low) && is_op_vacant(dst.high)) return;
    if (memop_will_be_used(ia, dst.low, slot)) return;
    gen_load_value(ia, dst, static_memop(field_of(*slot)), slot);
}

void gen_putstatic(inst_attr *ia, const op_pair &value, cattr **slot) {
    if (Is_UnResolve(*slot)) return gen_late_putstatic(ia, value, *slot);
    const memop m = static_memop(field_of(*slot));
    gen_store_value(ia, value, m, slot);
}

// ================ Null

// The processor faults, and the fault becomes the exception.
void gen_null_test(inst_attr *ia, const op_desc &object) {
    const int reg = read_operand(ia, object);
    gen_cmp_gr_xmm(ia, reg, reg, 0, 0, 0, MEM_MAY_FAULT);
    release(ia, reg);
}

// Without the mark the next access through the reference is the test.
void gen_null_check(inst_attr *ia, const op_desc &object, cattr **slot) {
    if (throws_on_null(ia, object)) return;
    if ((*slot)->quadruple.quad_flags2 & QF2_NULLCHECK) gen_null_test(ia, object);
    invalidate_lastuse_oprnd(ia, object);
}
