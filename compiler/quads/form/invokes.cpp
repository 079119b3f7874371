// The steps of a call: initialisation of the callee's class, null check of the receiver, look-up of the
// method block, one copy for each argument, the call.

#include <algorithm>
#include <cstring>

#include "hierarchy/hierarchy.h"
#include "quads/form/transform.h"
#include "trace/assert.h"

static methodblock *callee_of(const Expansion &x) {
    return Is_UnResolve(x.c) ? nullptr : static_cast<methodblock *>(x.c->resolved);
}

// Loads what a virtual call dispatches on into the slots above the stack, and gives the slot.
static int emit_dispatch(Expansion &x, int receiver, const methodblock *callee) {
    const int table = x.int_top() + 1, method = table + 1;
    need_int_slot(x, callee ? method : table);
    cattr *load = emit_copy(x, OPC_METHODTABLELOAD);
    set_dest_slot(load, table);
    set_src1_slot(load, receiver);
    if (!callee) return table;
    load = emit_copy(x, OPC_METHODBLOCKLOAD);
    set_dest_slot(load, method);
    set_src1_slot(load, table);
    set_src2_slot(load, callee->fb.u.offset);
    return method;
}

// One operation for each argument word, from the top of the stack: a copy, or nothing for the upper word of a
// long or double.
static void emit_argument_copies(Expansion &x) {
    const int n = Get_INVOKE_ARGS(x.c);
    if (n == 0) return;
    const auto *map = static_cast<const stackmap *>(Get_INVOKE_STACKMAP(x.c));
    const stackmap_entry *top = &map->entries[map->n_entries - 1];
    int ints = 0, fps = 0;
    for (int i = 0; i < n; i++) {
        ints += !!(top[-i].attrib & LREG_INT_KINDS);
        fps += !!(top[-i].attrib & (LREG_FLOAT_TYPE | LREG_DOUBLE1_TYPE));
    }
    int int_slot = x.int_top(), fp_slot = x.fp_top();
    for (int i = 0; i < n; i++) {
        const uint32_t kind = top[-i].attrib;
        auto copy = [&](int opcode, int slot, int number) {
            cattr *c = emit_copy(x, opcode);
            set_src1_slot(c, slot);
            dest_cattr(c)->u.d.data_pair = {static_cast<uint8_t>(number), static_cast<uint8_t>(n - i - 1)};
        };
        if (kind == LREG_LONG2_TYPE || kind == LREG_DOUBLE2_TYPE)
            emit_nop(x);
        else if (kind == LREG_INT_TYPE)
            copy(OPC_IARGCOPY, int_slot, ints - 1);
        else if (kind == LREG_LONG1_TYPE)
            copy(OPC_LARGCOPY, int_slot, ints - 1);
        else if (kind & LREG_REF_TYPE)
            copy(OPC_AARGCOPY, int_slot, ints - 1);
        else
            copy(kind == LREG_FLOAT_TYPE ? OPC_FARGCOPY : OPC_DARGCOPY, fp_slot, fps - 1);
        if (kind & LREG_INT_KINDS) --int_slot, --ints;
        if (kind & (LREG_FLOAT_TYPE | LREG_DOUBLE1_TYPE)) --fp_slot, --fps;
    }
}

static int integer_argument_words(const cattr *c) {
    const auto *map = static_cast<const stackmap *>(Get_INVOKE_STACKMAP(c));
    int words = 0;
    for (int i = 0; i < Get_INVOKE_ARGS(c); i++)
        words += !!(map->entries[map->n_entries - 1 - i].attrib & LREG_INT_KINDS);
    return words;
}

// Calls that do nothing but make their result, so that they may go with it.
static bool is_removable(const methodblock *callee) {
    const ClassClass *cb = callee->fb.clazz;
    if (!(cb->access & ACC_FINAL) || std::strncmp(cb->name, "java/lang/String", 16) != 0) return false;
    const char *name = callee->fb.name, *signature = callee->fb.signature;
    if (std::strcmp(name, "<init>") == 0) return std::strcmp(signature, "(Ljava/lang/StringBuffer;)V") == 0;
    // The search for another string refuses null.
    return std::strcmp(name, "toString") == 0 || (std::strcmp(name, "indexOf") == 0 && signature[1] == 'I');
}

// A call that is kept beside inlined code is reached only when a class overrides the method.
static bool goes_to_only_target(const Expansion &x, methodblock *callee) {
    const int kind = Get_INVOKE_OP(x.c);
    return callee && kind >= INVOKE_OP_VIRTUAL && kind <= INVOKE_OP_VIRTUAL_QUICK_W &&
           !(x.c->attr & CATTR_ORIGINAL_CALL) && prepare_direct_calls(x.minfo, callee);
}

void expand_invoke(Expansion &x) {
    cattr *c = x.c;
    const int element_type = recognize_arraycopy(x.minfo, x.bb, c);
    if (element_type >= 0) {
        Set_OPC(c, OPC_MEMCOPY);
        Set_TYPE(c, element_type);
        c->resolved = const_cast<methodblock *>(callee_of(x));
        c->index = 0;
        return emit(x, c);
    }

    if (expand_trivial_call(x)) return;

    const int n = Get_INVOKE_ARGS(c);
    x.minfo->n_invoke++;
    x.minfo->max_nargments = std::max<int>(x.minfo->max_nargments, n);
    methodblock *callee = callee_of(x);
    if (goes_to_only_target(x, callee)) Set_TYPE(c, INVOKE_OP_ONLY_TARGET);
    const int receiver = n > 0 ? x.int_top() + 1 - integer_argument_words(c) : 0;
    int dispatch_slot = -1;
    switch (Get_INVOKE_OP(c)) {
        case INVOKE_OP_STATIC:
        case INVOKE_OP_STATIC_QUICK:
            if (callee) emit_class_check(x, callee->fb.clazz, 0);
            break;
        case INVOKE_OP_NONVIRTUAL:
        case INVOKE_OP_NONVIRTUAL_QUICK:
            emit_null_check(x, receiver, true);
            break;
        case INVOKE_OP_SUPER_QUICK:
            emit_null_check(x, receiver, false);
            break;
        case INVOKE_OP_INTERFACE_QUICK:
        case INVOKE_OP_ONLY_TARGET:
            emit_null_check(x, receiver, true);
            break;
        // A call that has yet to find its method tests the receiver itself, behind the errors of that.
        case INVOKE_OP_INTERFACE:
            break;
        case INVOKE_OP_VIRTUAL:
            if (!callee) break;
            [[fallthrough]];
        case INVOKE_OP_VIRTUAL_QUICK:
        case INVOKE_OP_VIRTUAL_QUICK_W:
            jit_assert(callee);
            emit_null_check(x, receiver, false);
            dispatch_slot = emit_dispatch(x, receiver, callee);
            break;
        case INVOKE_OP_VIRTUAL_OBJECT_QUICK:
            emit_null_check(x, receiver, false);
            dispatch_slot = emit_dispatch(x, receiver, nullptr);
            break;
        default:
            jit_assert(!"kind of invocation");
    }
    emit_argument_copies(x);
    if (dispatch_slot >= 0) set_src1_slot(c, dispatch_slot);
    if (Get_INVOKE_OP(c) == INVOKE_OP_NONVIRTUAL_QUICK && callee && is_removable(callee))
        c->quadruple.quad_flags2 |= QF2_REMOVABLE;
    emit(x, c);
}
