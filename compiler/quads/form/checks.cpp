// The checks that Java asks for before an access become operations of their own, so that later passes can
// move, join or drop them.

#include "hierarchy/hierarchy.h"
#include "machine/link_vector.h"
#include "quads/form/transform.h"

void emit_null_check(Expansion &x, int slot, bool explicit_test) {
    if (x.c->attr & CATTR_NO_NULLCHECK) return;
    cattr *check = emit_copy(x, OPC_NULLCHECK);
    set_src1_slot(check, slot);
    if (explicit_test) check->quadruple.quad_flags2 |= QF2_NULLCHECK;
}

void emit_class_check(Expansion &x, ClassClass *cb, int flags2) {
    if (is_initialized(cb)) return;
    // What a loop of a static initialiser goes over into runs in that activation alone: within the
    // initialisation.
    if (Is_transfer_point_minfo(x.minfo) && cb == x.minfo->mb->fb.clazz) return;
    cattr *check = emit_copy(x, OPC_CLSINITIALIZE);
    check->quadruple.imm32 = reinterpret_cast<intptr_t>(cb);
    check->quadruple.quad_flags2 |= flags2;
}

// The array's length goes to the slot above the stack.
static void emit_size_load(Expansion &x, int array) {
    const int length = x.int_top() + 1;
    need_int_slot(x, length);
    cattr *load = emit_copy(x, OPC_SIZELOAD);
    set_dest_slot(load, length);
    set_src1_slot(load, array);
}

static void emit_size_check(Expansion &x, int opcode, int index) {
    cattr *check = emit_copy(x, opcode);
    set_src1_slot(check, index);
    set_src2_slot(check, x.int_top() + 1);
}

static void expand_element_access(Expansion &x, int array) {
    emit_null_check(x, array, false);
    if (!(x.c->attr & CATTR_NO_BOUNDSCHECK)) {
        emit_size_load(x, array);
        emit_size_check(x, Get_OPC(x.c) == OPC_EADDR ? OPC_SIZECHECK_RANGE : OPC_SIZECHECK, array + 1);
    }
    emit(x, x.c);
}

// Arrays of the declared class alone can come here, so far.
static bool has_no_subclass_yet(const ClassClass *declared) {
    while (declared && declared->element) declared = declared->element;
    const uint32_t *n = declared && !declared->element_type && !is_interface(declared)
                            ? count_of_subclasses(declared)
                            : nullptr;
    return n && *n == 0;
}

// A reference must fit the class of the elements, which stands behind the last one.
static void expand_reference_store(Expansion &x) {
    const int value = x.int_top(), array = value - 2, scratch = value + 1;
    const bool has_bounds_check = !(x.c->attr & CATTR_NO_BOUNDSCHECK), fits = x.c->attr & CATTR_NO_TYPECHECK;
    const bool is_guarded = !fits && has_no_subclass_yet(static_cast<const ClassClass *>(x.c->resolved));
    emit_null_check(x, array, false);
    if (has_bounds_check || !(fits || is_guarded)) emit_size_load(x, array);
    if (has_bounds_check) emit_size_check(x, OPC_SIZECHECK, array + 1);
    if (fits) return emit(x, x.c);
    if (is_guarded) {
        cattr *check = emit_copy(x, OPC_CLASSTYPECHECK);
        check->quadruple.quad_flags2 |= QF2_NO_SUBCLASS;
        set_src1_slot(check, array);
        set_src2_slot(check, value);
        return emit(x, x.c);
    }
    cattr *element_class = emit_copy(x, OPC_TARGETTYPELOAD);
    set_dest_slot(element_class, scratch);
    set_src1_slot(element_class, array);
    set_src2_slot(element_class, scratch);
    cattr *check = emit_copy(x, OPC_CLASSTYPECHECK);
    set_src1_slot(check, scratch);
    set_src2_slot(check, value);
    emit(x, x.c);
}

static void expand_access_through(Expansion &x, int reference, bool explicit_test = false) {
    emit_null_check(x, reference, explicit_test);
    emit(x, x.c);
}

static void expand_static_access(Expansion &x) {
    if (!Is_UnResolve(x.c)) {
        emit_class_check(x, static_cast<const fieldblock *>(x.c->resolved)->clazz, 0);
    }
    emit(x, x.c);
}

// The receiver's class or method decides between inlined code and a call.
static void expand_guard(Expansion &x, bool by_method) {
    const int object = x.int_top(), table = object + 1, method = object + 2;
    cattr *check = emit_copy(x, OPC_NULLCHECK);
    set_src1_slot(check, object);
    cattr *load = emit_copy(x, OPC_METHODTABLELOAD);
    need_int_slot(x, by_method ? method : table);
    set_dest_slot(load, table);
    set_src1_slot(load, object);
    if (by_method) {
        load = emit_copy(x, OPC_METHODBLOCKLOAD);
        set_dest_slot(load, method);
        set_src1_slot(load, table);
        set_src2_slot(load, reinterpret_cast<methodblock *>(x.c->op2)->fb.u.offset);
    }
    Set_OPC(x.c, by_method ? OPC_METHODBLOCKCHECK : OPC_MTADDRESSCHECK);
    set_src1_slot(x.c, by_method ? method : table);
    emit(x, x.c);
}

bool expand_checked(Expansion &x) {
    const int top = x.int_top();
    // There an access has its reference.
    const int lowest = top + 1 - int_slots(opcode_table[Get_OPC(x.c)].pops);
    if (does(x.c, P_INDEXES)) {
        Get_OPC(x.c) == OPC_AASTORE ? expand_reference_store(x) : expand_element_access(x, lowest);
        return true;
    }
    if (Is_getfield_cattr(x.c) || Is_putfield_cattr(x.c)) return expand_access_through(x, lowest), true;
    if (Is_getstatic_cattr(x.c) || Is_putstatic_cattr(x.c)) return expand_static_access(x), true;
    switch (Get_OPC(x.c)) {
        case OPC_MONITOR:
        case OPC_ARRAYLENGTH:
            return expand_access_through(x, top), true;
        case OPC_ATHROW:
            return expand_access_through(x, top, true), true;
        case OPC_NEW:  // arrays do not initialise the class of their elements
            emit(x, x.c);
            if (!Is_UnResolve(x.c))
                emit_class_check(x, x.bb->clazz->constantpool[x.c->index].clazz, QF2_AFTER_ALLOCATION);
            return true;
        case OPC_ACMP1:
            if (Get_TYPE(x.c) == ACMP1_OP_NULL) return false;
            return expand_guard(x, Get_TYPE(x.c) == ACMP1_OP_METHOD), true;
        default:
            return false;
    }
}
