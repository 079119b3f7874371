// What compiled code finds out only when it gets there: sites that the runtime resolves and then rewrites
// while other threads may be running them.
#pragma once

#include "ir/code_sites.h"
#include "sequences/operands.h"
#include "x86/encode.h"

// Moves the next instruction so that `size` bytes of it, from `lead` on, can be replaced at once: other
// processors see all of them or none. Prefixes without effect do that: they cost no instruction, and stay
// when the rest is replaced.
void keep_whole(inst_attr *ia, int lead, int size);

// Around a site's call of its gate.
template <size_t N>
void save_for_gate(inst_attr *ia, const Reg (&saves)[N]) {
    for (int i = 0; i < int(N); ++i) _gen_push_gr(ia, saves[i]);
}
template <size_t N>
void restore_after_gate(inst_attr *ia, const Reg (&saves)[N]) {
    for (int i = N; i-- > 0;) _gen_pop_gr(ia, saves[i]);
}

// Calls one of the gates that resolve a constant-pool entry and keep all registers but eax. `eax` is that
// register: a work value, or the object that a type test looks at. It becomes `dst`.
void gen_call_gate(inst_attr *ia, int slot, int eax, int index, const op_desc &dst);

void gen_null_test(inst_attr *ia, const op_desc &object);  // faults on null

// ---- Fields and statics that were not resolved when the method was compiled
void gen_late_getfield(inst_attr *ia, const op_pair &dst, const op_desc &object, const cattr *c);
void gen_late_putfield(inst_attr *ia, const op_desc &object, const op_pair &value, const cattr *c);
void gen_late_getstatic(inst_attr *ia, const op_pair &dst, const cattr *c);
void gen_late_putstatic(inst_attr *ia, const op_pair &value, const cattr *c);
