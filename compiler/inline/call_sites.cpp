// Which calls may disappear.

#include "inline/inline.h"
#include "machine/link_vector.h"

// A call that always reaches this method: the machine looks nothing up at run time.
static bool is_direct(const cattr *c) {
    switch (Get_INVOKE_OP(c)) {
        case INVOKE_OP_STATIC:
        case INVOKE_OP_STATIC_QUICK:
        case INVOKE_OP_NONVIRTUAL_QUICK:
        case INVOKE_OP_SUPER_QUICK:
            return true;
        default:
            return false;
    }
}

void check_invoke_trivial(const methodinformation *minfo, cattr *c, methodblock *callee) {
    if (minfo->option_a & A_NINLINING || minfo->option_b & B_NTRIVINLINING) return;
    if (!callee || !is_direct(c) || Is_inline_disable_mb(callee) || callee->fb.access & ACC_SYNCHRONIZED)
        return;
    trivial_body body;
    if (check_triv_method_inline(vm.current_ee(), callee, &body)) c->attr |= CATTR_TRIVIAL_CALL;
}
