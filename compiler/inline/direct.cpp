// Bodies that may stand in the calling block: a few operations in a row.
//
// They have no frame there, so they must raise nothing, and no block of their own that would say whose
// constant pool they name. Accesses to fields go to the receiver, which the call has tested.

#include "inline/inliner.h"
#include "ir/method_status.h"
#include "machine/link_vector.h"

namespace {

constexpr int LARGEST_BODY = 24, DEEPEST_STACK = 32;

enum Verdict { FITS, NOT_YET, NEVER };

// Which words of the operand stack hold the receiver.
struct ReceiverStack {
    uint32_t is_receiver = 0;
    int height = 0;

    bool has_receiver_below(int n) const { return n > 0 && is_receiver >> (height - n) & 1; }
    void pop(int n) {
        height -= n;
        is_receiver &= (1u << height) - 1;
    }
};

bool is_initialised(const void *resolved) {
    return is_initialized(static_cast<const fieldblock *>(resolved)->clazz);
}

Verdict judge_call(const cattr *c, bool on_receiver) {
    const auto *mb = static_cast<const methodblock *>(c->resolved);
    if (!(c->attr & CATTR_TRIVIAL_CALLEE)) return NEVER;
    if (is_static(mb)) return is_initialized(mb->fb.clazz) ? FITS : NOT_YET;
    return on_receiver ? FITS : NEVER;
}

// `on_receiver`: the deepest value that the operation takes is the receiver.
Verdict judge(const cattr *c, bool on_receiver) {
    constexpr uint32_t FIELDS = P_READS_FIELDS | P_CHANGES_FIELDS,
                       STATICS = P_READS_STATICS | P_CHANGES_STATICS;
    const int opc = Get_OPC(c);
    if (Is_UnResolve(c) || (opc == OPC_OTHERS && Get_OTHERS_OP(c) == OTHERS_OP_CHECKCLINITED)) return NOT_YET;
    if (Is_invoke_cattr(c)) return judge_call(c, on_receiver);
    if (does(c, FIELDS) && !does(c, P_CALLS)) return on_receiver ? FITS : NEVER;
    if (does(c, STATICS)) return is_initialised(c->resolved) ? FITS : NOT_YET;
    if (opc == OPC_IOP2 || opc == OPC_LOP2) return c->index == OP_DIV || c->index == OP_REM ? NEVER : FITS;
    const bool is_harmless = does(c, P_MAKES_CONSTANT) || does(c, P_COPIES) || opc == OPC_IINC ||
                             Is_nop_cattr(c) || (does(c, P_FOLDS) && !does(c, P_ENDS_BLOCK)) ||
                             opc == OPC_FCMP2 || opc == OPC_DCMP2 || (opc >= OPC_POP && opc <= OPC_SWAP);
    return is_harmless ? FITS : NEVER;
}

Verdict judge_body(const methodinformation *callee) {
    const methodblock *mb = callee->mb;
    const bbattribute *bb = callee->bb_table[1];
    if (callee->n_bb != 3 || bb->n_code > LARGEST_BODY || mb->fb.access & ACC_SYNCHRONIZED ||
        !Is_return_cattr(last_code_bbattr(bb)))
        return NEVER;
    const bool has_receiver = !is_static(mb) && !writes_argument(callee, 0, false);
    ReceiverStack stack;
    for (int i = 0; i < bb->n_code - 1; ++i) {
        const cattr *c = bb->code[i];
        const StackEffect effect = stack_effect(c);
        if (effect.pops < 0 || effect.pops > stack.height) return NEVER;
        const Verdict verdict = judge(c, stack.has_receiver_below(effect.pops));
        if (verdict != FITS) return verdict;
        stack.pop(effect.pops);
        if (has_receiver && Get_OPC(c) == OPC_ALOAD && c->index == 0) stack.is_receiver |= 1u << stack.height;
        stack.height += effect.pushes;
        if (stack.height >= DEEPEST_STACK) return NEVER;
    }
    return stack.height == stack_effect(last_code_bbattr(bb)).pops ? FITS : NEVER;
}

}  // namespace

bool check_direct_inlinable(const methodinformation *callee) {
    const Verdict verdict = judge_body(callee);
    if (verdict == NEVER) callee->mb->compile_status |= MBSTATUS_NOT_DIRECTLY;
    return verdict == FITS;
}
