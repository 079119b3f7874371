// Returns: the value in its registers, the registration record unlinked, the monitor left, the frame
// released.

#include <algorithm>
#include <initializer_list>

#include "regs/regs.h"
#include "sequences/fp_operands.h"
#include "sequences/sequences.h"
#include "sequences/sources.h"

// The result stays where it is: unlinking destroys ecx alone.
static void gen_epilogue(inst_attr *ia, char returned) {
    UnscheduledCode here(ia);
    if (ia->mb->exception_table_length) gen_sehr_unlink(ia);
    if (ia->mb->fb.access & ACC_SYNCHRONIZED) monitorExit(ia, returned);
    if (ia->pass == 1 || !ia->md.without_frame) {
        gen_restore_csr(ia);
        gen_frame_release(ia);
    }
    _gen_ret(ia);
}

// Locals are dead but for the ones that are returned; nobody needs to store them.
static void drop_all_but(inst_attr *ia, std::initializer_list<const op_desc *> returned) {
    uint32_t keep = 0;
    for (const op_desc *op : returned) {
        const int reg = query_int_oprnd(ia, *op);
        if (reg >= 0) keep |= ireg_mask(reg);
    }
    _invalidate_int_cache_regs(ia, keep);
}

void gen_return_void(inst_attr *ia) {
    drop_all_but(ia, {});
    pop_fp_cache_regs(ia, false);
    gen_epilogue(ia, 'V');
}

void gen_return_int(inst_attr *ia, const op_desc &value, cattr **slot) {
    const int loaded = memop_is_used(ia, value, slot) ? read_source(ia, value, slot, RM_EAX) : int{NO_REG};
    drop_all_but(ia, {&value});
    pop_fp_cache_regs(ia, false);
    release(ia, loaded ? loaded : read_operand(ia, value, RM_EAX));
    gen_epilogue(ia, 'I');
}

static void return_folded_long(inst_attr *ia, const op_pair &value, cattr **slot) {
    memop m;
    memop_from_operand(ia, &m, value.low, slot);
    const int low = memop_to_registers(ia, &m, RM_EAX | RM_EDX, true);
    if (low != EAX) gen_xchg(ia, EAX, EDX);
    release(ia, m.reg_high);
    release(ia, low);
    drop_all_but(ia, {});
    pop_fp_cache_regs(ia, false);
    gen_epilogue(ia, 'J');
}

void gen_return_long(inst_attr *ia, const op_pair &value, cattr **slot) {
    if (memop_is_used(ia, value.low, slot)) return return_folded_long(ia, value, slot);
    drop_all_but(ia, {&value.low, &value.high});
    pop_fp_cache_regs(ia, false);
    const int low = _set_rd_int_oprnd(ia, value.low, RM_EAX);
    const int high = _set_rd_int_oprnd(ia, value.high, RM_EDX);
    _free_int_reg(ia, high);
    _free_int_reg(ia, low);
    gen_epilogue(ia, 'J');
}

void gen_return_fp(inst_attr *ia, const op_desc &value, cattr **slot) {
    const int top = get_fp_src_oprnd(ia, value, slot);
    drop_all_but(ia, {});
    pop_fp_cache_regs(ia, true);
    _free_fp_reg(ia, std::min(top, ia->hw_fp_stack_top - 1));  // from now on above the window
    gen_epilogue(ia, 'D');
}
