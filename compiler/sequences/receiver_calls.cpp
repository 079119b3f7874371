// Calls of methods of java/lang/Object and through interfaces: the common case in line, the rest in a stub
// behind the blocks that finds the method block and jumps back to the call.

#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/calls.h"
#include "sequences/direct_calls.h"
#include "sequences/sequences.h"

struct receiver_call {
    receiver_call *next;
    ForwardJump to_stub;
    const uint8_t *call;  // the call instruction
    const methodblock *callee;
    int32_t method, table;  // registers: what it calls through, a work register
    int32_t sp_offset;
    code_place place;
};

static void gen_call_through(inst_attr *ia, int method) {
    _gen_call_mreg(ia, method, offsetof(methodblock, CompiledCode));
}

// The call instruction follows.
static void remember(inst_attr *ia, receiver_call **list, const receiver_call &call) {
    auto *record = wmem_new<receiver_call>(ia->minfo->wsid);
    *record = call;
    record->next = *list;
    record->call = ia->CP;
    record->sp_offset = current_sp_offset_ia_md(ia);
    record->place = ia->md.place;
    *list = record;
}

// Moves to where a stub's jump comes from, and lets it arrive.
static void begin_stub(inst_attr *ia, const receiver_call *call) {
    continue_at_sp_offset(ia, call->sp_offset);
    enter_place(ia, call->place);
    gen_land_here(ia, call->to_stub);
}

static void return_to_call(inst_attr *ia, const receiver_call *call) {
    _gen_jcc(ia, JMP_UNCOND, intptr_t(call->call), 2);
}

// ================ Methods of java/lang/Object

void gen_invokevirtualobject_call(inst_attr *ia, int table, int method, const methodblock *callee) {
    jit_assert(callee->fb.u.offset < callee->fb.clazz->cbMethodTableSize);
    _gen_test_mm_i4(ia, EAX, offsetof(Object, lock), LOCK_IS_ARRAY);
    const ForwardJump is_array = gen_jcc_forward(ia, JMP_NE, true);
    _gen_move_gr_mem(ia, method, table, 0, 0, 4 * callee->fb.u.offset + 4, SZ_DWORD, SEG_NONE);
    remember(ia, &ia->virtualobject_calls, {nullptr, is_array, nullptr, callee, method, table, 0, {}});
    gen_call_through(ia, method);
}

static void gen_virtualobject_stubs(inst_attr *ia) {
    for (const receiver_call *call = ia->virtualobject_calls; call; call = call->next) {
        begin_stub(ia, call);
        _gen_move_gr_i4(ia, call->method, intptr_t(call->callee));  // no array overrides it
        print_codefile_ia(ia, "go back to %x\n", unsigned(intptr_t(call->call)));
        return_to_call(ia, call);
    }
}

// ================ Interfaces

// `method` lists the slots of the interface's methods in the method table.
static void gen_load_implementation(inst_attr *ia, int method, int table, const methodblock *callee) {
    _gen_move_gr_mem(ia, method, method, 0, 0, 4 * callee->fb.u.offset, SZ_DWORD, SEG_NONE);
    _gen_move_gr_mem(ia, method, table, method, 4, offsetof(methodtable, methods), SZ_DWORD, SEG_NONE);
}

// In line when the interface is the first of the class; else the stub searches the others.
void gen_interface_call(inst_attr *ia, int work1, int work2, const methodblock *callee) {
    const auto load = [ia](int reg, int base, int disp) {
        _gen_move_gr_mem(ia, reg, base, 0, 0, disp, SZ_DWORD, SEG_NONE);
    };
    constexpr int FIRST = offsetof(interfacetable, entries);
    const int table = work2, method = work1;
    load(table, EAX, offsetof(Object, methods));  // null faults
    load(method, table, offsetof(methodtable, classdescriptor));
    load(method, method, offsetof(ClassClass, interfaces));
    _gen_cmp_mm_i4(ia, method, FIRST + offsetof(interfaceentry, interface), intptr_t(callee->fb.clazz));
    const ForwardJump is_another = gen_jcc_forward(ia, JMP_NE, true);
    load(method, method, FIRST + offsetof(interfaceentry, slots));
    gen_load_implementation(ia, method, table, callee);
    remember(ia, &ia->interface_calls, {nullptr, is_another, nullptr, callee, method, table, 0, {}});
    gen_call_through(ia, method);
}

// `method` is the class's table of interfaces.
static void gen_interface_stub(inst_attr *ia, const receiver_call *call) {
    const int method = call->method, table = call->table;
    const methodblock *callee = call->callee;
    constexpr int ENTRIES = offsetof(interfacetable, entries), ENTRY = sizeof(interfaceentry);
    begin_stub(ia, call);
    _gen_move_gr_mem(ia, table, method, 0, 0, offsetof(interfacetable, count), SZ_DWORD, SEG_NONE);
    const uint8_t *const next = ia->CP;
    _gen_ARITHMETIC_gr_i4(ia, gen_sub, table, 1, SZ_DWORD);
    const ForwardJump is_missing = gen_jcc_forward(ia, JMP_S);
    _gen_cmp_xmm_i4(ia, method, table, ENTRY, ENTRIES + offsetof(interfaceentry, interface),
                    intptr_t(callee->fb.clazz), SZ_DWORD);
    _gen_jcc(ia, JMP_NE, intptr_t(next), 2);
    _gen_move_gr_mem(ia, method, method, table, ENTRY, ENTRIES + offsetof(interfaceentry, slots), SZ_DWORD,
                     SEG_NONE);
    _gen_move_gr_mem(ia, table, EAX, 0, 0, offsetof(Object, methods), SZ_DWORD, SEG_NONE);
    gen_load_implementation(ia, method, table, callee);
    return_to_call(ia, call);

    gen_land_here(ia, is_missing);
    _gen_move_gr_i4(ia, EDX, intptr_t(callee));
    _gen_move_gr_gr(ia, ECX, EDX);  // no guess: the routine finds nothing, and raises
    _gen_call_runtime(ia, ofs_get_invokeinterf_mb_and_set_guess);
}

void gen_invocation_jump_sections(inst_attr *ia) {
    print_codefile_ia(ia, "========== INTERFACE INVOCATION JUMP SECTION =========\n");
    for (const receiver_call *call = ia->interface_calls; call; call = call->next)
        gen_interface_stub(ia, call);
    print_codefile_ia(ia, "========== VIRTUALOBJECT INVOCATION JUMP SECTION =========\n");
    gen_virtualobject_stubs(ia);
    print_codefile_ia(ia, "========== STATIC/SUPER INVOCATION JUMP SECTION =========\n");
    gen_static_super_jumps(ia);
}
