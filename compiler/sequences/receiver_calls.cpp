// Calls of methods of java/lang/Object: the receiver may be an array, which has no method table. A stub
// behind the blocks then names the method block and jumps back to the call.

#include "memory/pool.h"
#include "runtime/runtime.h"
#include "sequences/calls.h"
#include "sequences/direct_calls.h"
#include "sequences/sequences.h"

struct receiver_call {
    receiver_call *next;
    ForwardJump is_array;
    const uint8_t *call;  // the call instruction
    const methodblock *callee;
    int32_t method;  // register that it calls through
    int32_t sp_offset;
    code_place place;
};

void gen_invokevirtualobject_call(inst_attr *ia, int table, int method, const methodblock *callee) {
    jit_assert(callee->fb.u.offset < callee->fb.clazz->cbMethodTableSize);
    _gen_test_mm_i4(ia, EAX, offsetof(Object, lock), LOCK_IS_ARRAY);
    const ForwardJump is_array = gen_jcc_forward(ia, JMP_NE, true);
    _gen_move_gr_mem(ia, method, table, 0, 0, 4 * callee->fb.u.offset + 4, SZ_DWORD, SEG_NONE);
    auto *call = wmem_new<receiver_call>(ia->minfo->wsid);
    *call = {ia->virtualobject_calls,     is_array,    ia->CP, callee, method,
             current_sp_offset_ia_md(ia), ia->md.place};
    ia->virtualobject_calls = call;
    _gen_call_mreg(ia, method, offsetof(methodblock, CompiledCode));
}

static void gen_virtualobject_stubs(inst_attr *ia) {
    for (const receiver_call *call = ia->virtualobject_calls; call; call = call->next) {
        continue_at_sp_offset(ia, call->sp_offset);
        enter_place(ia, call->place);
        gen_land_here(ia, call->is_array);
        _gen_move_gr_i4(ia, call->method, intptr_t(call->callee));  // no array overrides it
        print_codefile_ia(ia, "go back to %x\n", unsigned(intptr_t(call->call)));
        _gen_jcc(ia, JMP_UNCOND, intptr_t(call->call), 2);
    }
}

void gen_invocation_jump_sections(inst_attr *ia) {
    // Calls through interfaces need nothing here.
    print_codefile_ia(ia, "========== INTERFACE INVOCATION JUMP SECTION =========\n");
    print_codefile_ia(ia, "========== VIRTUALOBJECT INVOCATION JUMP SECTION =========\n");
    gen_virtualobject_stubs(ia);
    print_codefile_ia(ia, "========== STATIC/SUPER INVOCATION JUMP SECTION =========\n");
    gen_static_super_jumps(ia);
}
