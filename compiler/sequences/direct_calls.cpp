// Direct calls and the stubs of those that do not know their target yet.
//
// The call of a method without code leads to a stub, which hands the method block to the runtime; when the
// method has been compiled the call is patched to go straight to it. All such calls of one method share a
// stub.

#include "sequences/direct_calls.h"

#include "memory/code.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/late_binding.h"
#include "sequences/sequences.h"
#include "x86/shared_stubs.h"

struct direct_call {
    direct_call *next;
    uint8_t *return_address;    // second pass
    const methodblock *callee;  // 0: unresolved
    const methodblock *caller;  // of an unresolved call, in whose class ...
    uint32_t index;             // ... this is the entry, with a mark for static methods
    int32_t sp_offset;          // current_sp_offset at the call
    code_place place;           // of the call
};

constexpr uint32_t UNKNOWN_METHOD = 0xCAFEBA7A;  // the resolver replaces it

static void call_stub(inst_attr *ia, const direct_call &call) {
    auto *record = wmem_new<direct_call>(ia->minfo->wsid);
    *record = call;
    record->next = ia->direct_calls;
    record->sp_offset = current_sp_offset_ia_md(ia);
    record->place = ia->md.place;
    ia->direct_calls = record;
    keep_whole(ia, 1, 4);
    _gen_call(ia, TARGET_PATCHED_LATER);
    record->return_address = ia->CP;
}

void gen_direct_call(inst_attr *ia, const methodblock *callee) {
    if (callee->fb.access & ACC_MACHINE_COMPILED)
        _gen_call(ia, intptr_t(callee->CompiledCode));
    else
        call_stub(ia, {nullptr, nullptr, callee, nullptr, 0, 0, {}});
}

void gen_unresolved_direct_call(inst_attr *ia, const methodblock *caller, int index, bool is_static) {
    jit_assert((index & SITE_STATIC_CALL) == 0);
    const uint32_t entry = index | (is_static ? uint32_t{SITE_STATIC_CALL} : 0);
    call_stub(ia, {nullptr, nullptr, nullptr, caller, entry, 0, {}});
}

// ================ Stubs

static void set_target(const inst_attr *ia, const direct_call *call, uintptr_t target) {
    if (ia->pass == 1) return;
    const int32_t distance = target - uintptr_t(call->return_address);
    std::memcpy(call->return_address - 4, &distance, 4);
}

static void gen_first_target(inst_attr *ia, uint32_t callee) {
    _gen_push_i4(ia, callee);
    _gen_jcc(ia, JMP_UNCOND, intptr_t(get_ofs_table()[ofs_invokestatic_initial_target]), 2);
}

// The resolver patches the call, sends it to the method or to what stands behind the return here, and repeats
// it.
static void gen_resolver(inst_attr *ia, const direct_call *call) {
    save_for_gate(ia, CALL_STUB_SAVES);
    _gen_move_gr_i4(ia, EAX, call->index);
    _gen_move_gr_i4(ia, EBX, intptr_t(call->caller));
    _gen_call_runtime(ia, ofs_invokestatic);
    restore_after_gate(ia, CALL_STUB_SAVES);
    _gen_ret(ia);
    gen_first_target(ia, UNKNOWN_METHOD);
}

// Where the calls are and how they look before they are patched.
static void list_calls(const inst_attr *ia, int n) {
    methodinformation *minfo = ia->minfo;
    if (ia->pass == 1 || n == 0 || !minfo->rejit_new) return;
    auto *list = static_cast<rejit_list *>(wmem_alloc(minfo->wsid, rejit_list_size(n)));
    for (const direct_call *call = ia->direct_calls; call; call = call->next) {
        uint8_t *operand = call->return_address - 4;
        list->calls[list->n].operand = operand;
        std::memcpy(&list->calls[list->n++].unpatched, operand, 4);
    }
    *minfo->rejit_info = list;
}

void gen_static_super_jumps(inst_attr *ia) {
    int n = 0;
    for (const direct_call *call = ia->direct_calls; call; call = call->next) ++n;
    SharedStubs<const methodblock *> stubs(ia->minfo->wsid, n);
    for (const direct_call *call = ia->direct_calls; call; call = call->next) {
        const methodblock *callee = call->callee;
        uintptr_t own = 0, &stub = callee ? stubs.of(callee, uintptr_t(callee) / sizeof *callee) : own;
        if (!stub) {
            stub = uintptr_t(ia->CP);
            continue_at_sp_offset(ia, call->sp_offset - 4);  // below the call's return address
            enter_place(ia, call->place);
            if (callee)
                gen_first_target(ia, intptr_t(callee));
            else
                gen_resolver(ia, call);
        }
        set_target(ia, call, stub);
    }
    list_calls(ia, n);
}
