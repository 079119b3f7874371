// checkcast and instanceof.
//
// Each test remembers the kind of object that passed last, and instanceof the one that failed last, in cells
// of the data table. An object of the same kind is recognised in line; any other goes to a stub behind the
// blocks, which asks the runtime and notes the answer. What stands for an object's kind is its method table,
// for an array of references the class of its elements, for any other array its type bits.

#include <initializer_list>

#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "x86/data_table.h"
#include "sequences/late_binding.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

struct class_cache_site {
    class_cache_site *next;
    const ClassClass *clazz;
    datatable_entry *passed, *failed;  // `failed` 0: checkcast
    int32_t object, key;               // registers; `key` becomes the answer of instanceof
    ForwardJump is_null, is_array, is_other;
    const uint8_t *compare;  // of the key with `passed`
    const uint8_t *behind;
    uint32_t x87_state;
    int32_t sp_offset;
};

constexpr uint32_t NO_KIND = 0xDEADBEEF;

static ClassClass *class_of_test(const inst_attr *ia, const cattr *c) {
    const cp_item *cp = mb_bbattr(ia->BB_tbl[ia->current_bb])->fb.clazz->constantpool;
    return c->index ? cp[c->index].clazz : static_cast<ClassClass *>(c->resolved);
}

// ================ In line

static void compare_with_cell(inst_attr *ia, int key, datatable_entry *cell) {
    _gen_cmp_gr_mm(ia, key, ADDRESS_PATCHED_LATER, 0);
    refer_to_entry(ia, cell);
}

static class_cache_site *begin_test(inst_attr *ia, const cattr *c, int object, int key) {
    auto *site = wmem_new<class_cache_site>(ia->minfo->wsid);
    site->next = ia->class_cache_sites;
    ia->class_cache_sites = site;
    site->clazz = class_of_test(ia, c);
    site->passed = new_data_cell(ia, NO_KIND);
    site->object = object;
    site->key = key;
    site->x87_state = encode_hw_fp_stack(ia);
    site->sp_offset = current_sp_offset_ia_md(ia);
    return site;
}

static void gen_inline_test(inst_attr *ia, class_cache_site *site) {
    _gen_test_mm_i4(ia, site->object, offsetof(Object, lock), LOCK_TYPE_MASK);
    site->is_array = gen_jcc_forward(ia, JMP_NE, true);
    _gen_move_gr_mem(ia, site->key, site->object, 0, 0, offsetof(Object, methods), SZ_DWORD, SEG_NONE);
    site->compare = ia->CP;
    compare_with_cell(ia, site->key, site->passed);
    site->is_other = gen_jcc_forward(ia, JMP_NE, true);
}

void gen_checkcast(inst_attr *ia, const op_desc &object, cattr **slot) {
    if (is_op_immediate(object)) return;  // null passes
    if (Is_UnResolve(*slot)) {
        const int copy = copy_operand(ia, object, VACANT_OP, RM_EAX);
        gen_call_gate(ia, ofs_checkcast, copy, (*slot)->index, VACANT_OP);
        return invalidate_lastuse_oprnd(ia, object);
    }
    const int reg = read_operand(ia, object), key = new_register(ia);
    {
        UnscheduledCode here(ia);
        class_cache_site *site = begin_test(ia, *slot, reg, key);
        _gen_test_gr_gr(ia, reg, reg);
        const ForwardJump is_null = gen_jcc_forward(ia, JMP_EQ);
        gen_inline_test(ia, site);
        gen_land_here(ia, is_null);
        site->behind = ia->CP;
    }
    discard(ia, key);
    release(ia, reg);
    invalidate_lastuse_oprnd(ia, object);
}

void gen_instanceof(inst_attr *ia, const op_desc &dst, const op_desc &object, cattr **slot) {
    if (Is_UnResolve(*slot) && !is_op_immediate(object)) {
        const int copy = copy_operand(ia, object, VACANT_OP, RM_EAX);
        gen_call_gate(ia, ofs_instanceof, copy, (*slot)->index, dst);
        return end_last_use(ia, object, dst);
    }
    if (is_op_vacant(dst)) return invalidate_lastuse_oprnd(ia, object);
    if (is_op_immediate(object)) return bind_result(ia, dst, load_constant(ia, 0));
    const int reg = read_operand(ia, object), key = new_register(ia);
    {
        UnscheduledCode here(ia);
        class_cache_site *site = begin_test(ia, *slot, reg, key);
        site->failed = new_data_cell(ia, NO_KIND);
        _gen_test_gr_gr(ia, reg, reg);
        site->is_null = gen_jcc_forward(ia, JMP_EQ, true);
        gen_inline_test(ia, site);
        _gen_move_gr_i4(ia, key, 1);
        site->behind = ia->CP;
    }
    release(ia, reg);
    bind_result(ia, dst, key);
    end_last_use(ia, object, dst);
}

// ================ Stubs

static void jump_back(inst_attr *ia, int cond, const uint8_t *to) { _gen_jcc(ia, cond, intptr_t(to), 2); }

static void find_kind_of_array(inst_attr *ia, const class_cache_site *site) {
    const int object = site->object, key = site->key;
    gen_land_here(ia, site->is_array);
    _gen_move_gr_mem(ia, key, object, 0, 0, offsetof(Object, lock), SZ_DWORD, SEG_NONE);
    _gen_ARITHMETIC_gr_i4(ia, gen_and, key, LOCK_TYPE_MASK, SZ_DWORD);
    _gen_cmp_gr_i4(ia, key, T_OBJECT << 3);
    jump_back(ia, JMP_NE, site->compare);
    _gen_move_gr_mem(ia, key, object, 0, 0, offsetof(Object, length), SZ_DWORD, SEG_NONE);
    _gen_move_gr_mem(ia, key, object, key, 4, OBJECT_HEADER, SZ_DWORD, SEG_NONE);
    jump_back(ia, JMP_UNCOND, site->compare);
}

static void store_in_cell(inst_attr *ia, datatable_entry *cell, int reg) {
    _gen_move_mm_gr(ia, ADDRESS_PATCHED_LATER, 0, 0, 0, reg, SZ_DWORD);
    refer_to_entry(ia, cell);
}

// The stub keeps every register but `key`, also that one for checkcast. While the runtime works the volatile
// ones lie on the stack.
static void ask_runtime(inst_attr *ia, const class_cache_site *site) {
    static constexpr Reg saved[] = {EAX, EDX, ECX};
    for (int reg : saved) _gen_push_gr(ia, reg);
    int place = -1;  // of the key among them
    for (int i = 0; i < 3; ++i)
        if (saved[i] == site->key) place = 4 * (2 - i);

    _gen_move_gr_gr(ia, EAX, site->object);
    _gen_move_gr_i4(ia, EDX, intptr_t(site->clazz));
    _gen_move_gr_i4(ia, ECX, site->x87_state);
    _gen_call_runtime(ia, site->failed ? ofs_instanceof_quick_quick : ofs_checkcast_quick_quick);

    int key = site->key;
    if (place >= 0) _gen_move_gr_mem(ia, key = EDX, ESP, 0, 0, place, SZ_DWORD, SEG_NONE);
    if (site->failed) {
        _gen_test_gr_gr(ia, EAX, EAX);
        const ForwardJump is_instance = gen_jcc_forward(ia, JMP_NE);
        store_in_cell(ia, site->failed, key);
        const ForwardJump noted = gen_jcc_forward(ia, JMP_UNCOND);
        gen_land_here(ia, is_instance);
        store_in_cell(ia, site->passed, key);
        gen_land_here(ia, noted);
        if (place >= 0)
            _gen_move_mm_gr(ia, ESP, 0, 0, place, EAX, SZ_DWORD);
        else
            _gen_move_gr_gr(ia, key, EAX);
    } else {
        store_in_cell(ia, site->passed, key);
    }
    for (int reg : {ECX, EDX, EAX}) _gen_pop_gr(ia, reg);
    jump_back(ia, JMP_UNCOND, site->behind);
}

void class_cache_miss(inst_attr *ia) {
    for (const class_cache_site *site = ia->class_cache_sites; site; site = site->next) {
        print_debugfile_minfo(ia->minfo, "class_cache_miss: opcode=%s cb=%s\n",
                              site->failed ? "instanceof" : "checkcast", site->clazz->name);
        continue_at_sp_offset(ia, site->sp_offset);
        find_kind_of_array(ia, site);
        gen_land_here(ia, site->is_other);
        if (site->failed) {
            compare_with_cell(ia, site->key, site->failed);
            const ForwardJump is_new = gen_jcc_forward(ia, JMP_NE);
            gen_land_here(ia, site->is_null);
            _gen_move_gr_i4(ia, site->key, 0);
            jump_back(ia, JMP_UNCOND, site->behind);
            gen_land_here(ia, is_new);
        }
        ask_runtime(ia, site);
    }
}
