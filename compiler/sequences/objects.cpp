// New objects and arrays, string constants, and the initialisation of classes.
//
// `new` of a class that is known leaves all registers but that of the object as they are: values may wait for
// it anywhere. So do the gates that resolve references, but for the registers that say what is meant. The
// runtime's other routines need the volatile registers and an empty x87 stack; they answer null with an
// exception pending.

#include <initializer_list>

#include "ir/local_set.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/late_binding.h"
#include "sequences/sources.h"
#include "x86/throws.h"
#include "sequences/sequences.h"

static const methodblock *caller_of(const inst_attr *ia) { return ia->BB_tbl[ia->current_bb]->mb; }

static cp_item *pool_of(const inst_attr *ia) { return caller_of(ia)->fb.clazz->constantpool; }

static ClassClass *class_named_by(const inst_attr *ia, const cattr *c) {
    return c->index ? pool_of(ia)[c->index].clazz : static_cast<ClassClass *>(c->resolved);
}

// ================ Calls of the runtime

// The arguments are in eax, edx and ecx, `count` among them.
static void call_allocation(inst_attr *ia, int slot, const op_desc &dst, const op_desc &count,
                            std::initializer_list<int> arguments) {
    for (int reg : arguments) release(ia, reg);
    invalidate_lastuse_oprnd(ia, count);  // its value stays in the register, but needs no home
    _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
    _flush_fp_regs(ia);
    gen_call_runtime(ia, slot);
    gen_test_gr_gr(ia, EAX, EAX);
    gen_throw_if(ia, JMP_EQ, EXC_PENDING);
    bind_result(ia, dst, new_register(ia, RM_EAX));
}

// ================ From the thread's allocation cache (runtime/allocation.S), as long as it has room

constexpr int LARGE = 0x180;  // bytes of data
constexpr int ROOM = offsetof(ExecEnv, cache_room), NEXT = offsetof(ExecEnv, cache_next);

static int size_in_heap(int data_size) {
    return (data_size + OBJECT_HEADER + OBJECT_ALIGNMENT - 1) & -OBJECT_ALIGNMENT;
}

// With the RT channel open every allocation shows there.
static bool fits_cache(const inst_attr *ia, int data_size) {
    const bool is_rare = ia->BB_tbl[ia->current_bb]->attr2 & BBATTR2_RARE_PATH;
    return data_size < LARGE && !is_rare && !trace_channel[TRACE_RT];
}

struct HeaderWord {
    uint32_t offset, value;
};

// `arguments`: what the runtime's routine takes in eax, edx and ecx.
static void gen_take_from_cache(inst_attr *ia, const op_desc &dst, int data_size, int slot,
                                std::initializer_list<intptr_t> arguments,
                                std::initializer_list<HeaderWord> header) {
    const int size = size_in_heap(data_size);
    _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
    _flush_fp_regs(ia);
    {
        UnscheduledCode here(ia);
        _gen_move_gr_fs(ia, ECX, 0);
        _gen_move_gr_mem(ia, ECX, ECX, 0, 0, -4, SZ_DWORD, SEG_NONE);
        _gen_ARITHMETIC_xmm_i4(ia, gen_sub, ECX, 0, 0, ROOM, size, SZ_DWORD);
        const ForwardJump has_room = gen_jcc_forward(ia, JMP_AE);
        _gen_ARITHMETIC_xmm_i4(ia, gen_add, ECX, 0, 0, ROOM, size, SZ_DWORD);
        const Reg *reg = ARGUMENT_REGS;
        for (intptr_t value : arguments) _gen_move_gr_i4(ia, *reg++, value);
        _gen_call_runtime(ia, slot);
        _gen_test_gr_gr(ia, EAX, EAX);
        gen_throw_if(ia, JMP_EQ, EXC_PENDING);
        const ForwardJump made = gen_jcc_forward(ia, JMP_UNCOND);
        gen_land_here(ia, has_room);
        _gen_move_gr_mem(ia, EAX, ECX, 0, 0, NEXT, SZ_DWORD, SEG_NONE);
        _gen_ARITHMETIC_xmm_i4(ia, gen_add, ECX, 0, 0, NEXT, size, SZ_DWORD);
        for (const auto &[offset, value] : header) _gen_move_mm_i4(ia, EAX, 0, 0, offset, value, SZ_DWORD);
        gen_land_here(ia, made);
    }
    bind_result(ia, dst, new_register(ia, RM_EAX));
}

static bool is_small_count(const op_desc &count) {
    return is_op_const(count) && count.value >= 0 && count.value < LARGE;
}

struct new_object_site {
    new_object_site *next;
    const ClassClass *clazz;
    int32_t object, ee, size;  // registers, and what the cache has not got
    ForwardJump is_full;
    const uint8_t *behind;
    int32_t sp_offset;
    code_place place;
};

static void take_object_from_cache(inst_attr *ia, const ClassClass *cb, int object) {
    const int ee = new_register(ia);
    {
        UnscheduledCode here(ia);
        auto *site = wmem_new<new_object_site>(ia->minfo->wsid);
        site->next = ia->new_object_sites;
        ia->new_object_sites = site;
        site->clazz = cb;
        site->object = object;
        site->ee = ee;
        site->size = size_in_heap(cb->instance_size);
        _gen_move_gr_fs(ia, ee, 0);
        _gen_move_gr_mem(ia, ee, ee, 0, 0, -4, SZ_DWORD, SEG_NONE);
        _gen_ARITHMETIC_xmm_i4(ia, gen_sub, ee, 0, 0, ROOM, site->size, SZ_DWORD);
        site->is_full = gen_jcc_forward(ia, JMP_B, true);
        _gen_move_gr_mem(ia, object, ee, 0, 0, NEXT, SZ_DWORD, SEG_NONE);
        _gen_ARITHMETIC_xmm_i4(ia, gen_add, ee, 0, 0, NEXT, site->size, SZ_DWORD);
        _gen_move_mm_i4(ia, object, 0, 0, offsetof(Object, methods), intptr_t(cb->cbMethodTable), SZ_DWORD);
        site->behind = ia->CP;
        site->sp_offset = current_sp_offset_ia_md(ia);
        site->place = ia->md.place;
    }
    discard(ia, ee);
}

// Those that did not fit.
void gen_new_object_section(inst_attr *ia) {
    for (const new_object_site *site = ia->new_object_sites; site; site = site->next) {
        continue_at_sp_offset(ia, site->sp_offset);
        enter_place(ia, site->place);
        gen_land_here(ia, site->is_full);
        _gen_ARITHMETIC_xmm_i4(ia, gen_add, site->ee, 0, 0, ROOM, site->size, SZ_DWORD);
        _gen_move_gr_i4(ia, site->object, intptr_t(site->clazz));
        if (site->object != EAX) _gen_xchg_gr_gr(ia, site->object, EAX);
        _gen_call_runtime(ia, ofs_jit_newobject);
        if (site->object != EAX) _gen_xchg_gr_gr(ia, site->object, EAX);
        _gen_jcc(ia, JMP_UNCOND, intptr_t(site->behind), 2);
    }
}

// An object that goes on living across calls belongs where they leave it.
static int register_for_object(inst_attr *ia, const op_desc &dst) {
    const methodinformation *minfo = ia->minfo;
    const bool lives_on = is_op_local(dst) && !Is_no_livevar_minfo(minfo) && minfo->non_volatile_locals &&
                          local_set(minfo, minfo->non_volatile_locals).has(dst.value);
    return result_register(
        ia, dst, lives_on && num_of_free_int_regs(ia, CALLEE_SAVED_REGS) > 0 ? CALLEE_SAVED_REGS : ANY_REG);
}

void gen_new(inst_attr *ia, const op_desc &dst, cattr **slot) {
    const cattr *c = *slot;
    if (Is_UnResolve(c)) return gen_call_gate(ia, ofs_new, new_register(ia, RM_EAX), c->index, dst);
    const ClassClass *cb = class_named_by(ia, c);
    if (fits_cache(ia, cb->instance_size)) {
        const int object = register_for_object(ia, dst);
        take_object_from_cache(ia, cb, object);
        return bind_result(ia, dst, object);
    }
    const int object = new_register(ia, RM_EAX);
    {
        UnscheduledCode here(ia);
        _gen_move_gr_i4(ia, object, intptr_t(cb));
        _gen_call_runtime(ia, ofs_jit_newobject);
    }
    bind_result(ia, dst, object);
}

void gen_newarray(inst_attr *ia, const op_desc &dst, const op_desc &count, cattr **slot) {
    const int type = (*slot)->index;
    const uint32_t length = count.value;
    if (is_small_count(count) && fits_cache(ia, count.value << (type & 3)))  // the size's logarithm
        return gen_take_from_cache(
            ia, dst, count.value << (type & 3), ofs_jit_newarray, {type, count.value},
            {{offsetof(Object, length), length}, {offsetof(Object, lock), array_low_byte(type)}});
    const int n = read_operand(ia, count, RM_EDX);
    call_allocation(ia, ofs_jit_newarray, dst, count, {load_constant(ia, type, RM_EAX), n});
}

// The routine takes the class from the constant pool. That of the elements lies behind the last.
void gen_anewarray(inst_attr *ia, const op_desc &dst, const op_desc &count, cattr **slot) {
    const cattr *c = *slot;
    jit_assert(c->index != 0);
    const uint32_t length = count.value, class_place = 4 * length;
    if (!Is_UnResolve(c) && is_small_count(count) && fits_cache(ia, class_place + 4))
        return gen_take_from_cache(ia, dst, class_place + 4, ofs_jit_anewarray_quick,
                                   {c->index, count.value, intptr_t(pool_of(ia))},
                                   {{offsetof(Object, length), length},
                                    {offsetof(Object, lock), array_low_byte(T_OBJECT)},
                                    {OBJECT_HEADER + class_place, uintptr_t(pool_of(ia)[c->index].clazz)}});
    const int n = read_operand(ia, count, RM_EDX);
    const int pool = load_constant(ia, intptr_t(pool_of(ia)), RM_ECX);
    call_allocation(ia, Is_UnResolve(c) ? ofs_jit_anewarray : ofs_jit_anewarray_quick, dst, count,
                    {load_constant(ia, c->index, RM_EAX), pool, n});
}

void gen_multianewarray(inst_attr *ia, const op_desc &dst, cattr **slot) {
    cattr *c = *slot;
    jit_assert(c->index != 0);
    constexpr int ROOM = 12;  // of the first three arguments
    _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
    _flush_fp_regs(ia);
    UnscheduledCode here(ia);
    int n = 0;
    for_each_source(c, [&](const dunit *source) {
        const op_desc size = set_operand_int(c, source);
        const int reg = read_operand(ia, size);
        _gen_push_gr(ia, reg);
        release(ia, reg);
        ++n;
    });
    _flush_int_regs(ia, ESCAPE_REGS, ALL_REGS);
    _gen_push_gr(ia, ESP);  // the address of the last size
    _gen_ARITHMETIC_gr_i4(ia, gen_sub, ESP, ROOM, SZ_DWORD);
    _gen_move_gr_i4(ia, EAX, c->index);
    _gen_move_gr_i4(ia, EDX, n);
    _gen_move_gr_i4(ia, ECX, intptr_t(pool_of(ia)));
    _gen_call_runtime(ia, Is_UnResolve(c) ? ofs_jit_multianewarray : ofs_jit_multianewarray_quick);
    _gen_ARITHMETIC_gr_i4(ia, gen_add, ESP, ROOM + 4 + 4 * n, SZ_DWORD);
    _gen_test_gr_gr(ia, EAX, EAX);
    gen_throw_if(ia, JMP_EQ, EXC_PENDING);
    bind_result(ia, dst, new_register(ia, RM_EAX));
    for_each_source(c, [&](const dunit *source) {
        const op_desc size = set_operand_int(c, source);
        if (!is_same_op(size, dst)) invalidate_lastuse_oprnd(ia, size);
    });
}

// ================ References resolved at run time

// `eax` holds an argument, or gets `index`; then edx gets the index when it is an object. Whatever the gate
// answers comes in eax.
void gen_call_gate(inst_attr *ia, int slot, int eax, int index, const op_desc &dst) {
    const bool has_object = slot != ofs_new && slot != ofs_ldc;
    const int pool = load_constant(ia, intptr_t(pool_of(ia)), RM_ECX);
    const int caller = load_constant(ia, intptr_t(caller_of(ia)), RM_EBX);
    const int named = has_object ? load_constant(ia, index, RM_EDX) : NO_REG;
    {
        UnscheduledCode here(ia);
        if (!has_object) _gen_move_gr_i4(ia, eax, index);
        keep_whole(ia, 1, 4);  // the call is redirected after its first use
        _gen_call_runtime(ia, slot);
    }
    if (has_object) discard(ia, named);
    discard(ia, caller);
    discard(ia, pool);
    bind_result(ia, dst, eax);
}

void gen_sconst(inst_attr *ia, const op_desc &dst, cattr **slot) {
    const cattr *c = *slot;
    if (Is_UnResolve(c)) return gen_call_gate(ia, ofs_ldc, new_register(ia, RM_EAX), c->op1, dst);
    if (is_op_vacant(dst) || memop_will_be_used(ia, dst, slot)) return;
    const int reg = ireg_to_reg(_get_rd_int_oprnd(ia, dst, true));
    gen_move_gr_mm_cs(ia, reg, Get_IMM32(c), 0, 0, 0, SZ_DWORD, CONST_LOAD);
    bind_result(ia, dst, reg);
}

// ================ Initialisation of classes

static bool was_initialized_before(const inst_attr *ia, const ClassClass *cb) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    for (int i = 0; i < ia->codeattr_idx; ++i) {
        const cattr *c = bb->code[i];
        if (Get_OPC(c) == OPC_CLSINITIALIZE && !Get_REMOVED(c) && Get_IMM32(c) == intptr_t(cb)) return true;
    }
    return false;
}

// Once the initialiser has ended, the runtime lets the first jump lead over the rest.
void gen_class_initialization(inst_attr *ia, cattr **slot) {
    const auto *cb = reinterpret_cast<const ClassClass *>(Get_IMM32(*slot));
    if (is_initialized(cb)) return;
    if (was_initialized_before(ia, cb)) {
        print_codefile_ia(ia, "static initializer call for 0x%x is already generated.\n",
                          unsigned(intptr_t(cb)));
        return;
    }
    UnscheduledCode here(ia);
    const ForwardJump over = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, over);
    save_for_gate(ia, CLASS_SITE_SAVES);
    _gen_move_gr_i4(ia, EAX, intptr_t(cb));
    _gen_move_gr_i4(ia, EDX, intptr_t(caller_of(ia)));
    _gen_move_gr_i4(ia, ECX, encode_hw_fp_stack(ia));
    _gen_call_runtime(ia, ofs_execute_clinit);
    restore_after_gate(ia, CLASS_SITE_SAVES);
}
