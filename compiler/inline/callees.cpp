// Whom an invocation in the bytecode reaches.

#include <sched.h>

#include "bytecode/bytecode.h"
#include "inline/callees.h"
#include "ir/bytecodes.h"
#include "machine/link_vector.h"

callee resolve_callee(ExecEnv *ee, const methodblock *caller, int pc) {
    const uint8_t *at = caller->code + pc;
    while (*const_cast<const volatile uint8_t *>(at) == opc_being_rewritten) sched_yield();
    const int opcode = *at;
    ClassClass *cb = caller->fb.clazz;
    const auto inherited = [cb](int slot) { return cb->superclass->cbMethodTable->methods[slot]; };
    if (opcode == opc_invokesuper_quick) return {inherited(read_u2(at + 1)), true};
    if (opcode == opc_invokeinterface || opcode == opc_invokeinterface_quick) return {nullptr, false};

    const bool by_byte = opcode == opc_invokevirtual_quick || opcode == opc_invokevirtualobject_quick;
    const int index = by_byte ? at[2] : read_u2(at + 1);
    cp_item *cp = cb->constantpool;
    if (!cp_resolved(cp, index) && !resolve_entry(ee, cp, index, CONSTANT_Methodref)) return {nullptr, true};
    methodblock *mb = cp[index].mb;
    if (opcode == opc_invokevirtual || opcode == opc_invokevirtual_quick_w || by_byte)
        return {mb, (mb->fb.access & (ACC_FINAL | ACC_PRIVATE)) || (mb->fb.clazz->access & ACC_FINAL)};
    if (opcode == opc_invokespecial && vm.is_super_call(cb, mb)) mb = inherited(mb->fb.u.offset);
    return {mb, true};
}
