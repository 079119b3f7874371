// checkcast, instanceof, and the test before a store into an array of references.
//
// The first two remember the kind of object that passed last, and instanceof the one that failed last, in
// data cells. An object of the same kind is recognised in line; any other goes to a stub behind the blocks,
// which asks the object's class what its objects were last found to be, and notes the answer. The stub goes
// through the superclasses itself, but for interfaces and classes of arrays it asks the runtime. Two tests do
// without a cell: while nothing extends a class its own objects are recognised, and an array of numbers by
// its type bits.
//
// What stands for an object's kind is its first word, the method table. That of an array is its length, so
// only tables above 2 GB are compared or remembered. Where arrays of references may pass, their kind is the
// class of their elements, and that of any other array its type bits.
//
// A store compares the object's class with that of the elements; its stub looks whether elements of that
// class took an object of this one last, and asks the runtime. Where values/ has found a class that takes the
// value, and to which the elements ought to belong, it is enough that they do; otherwise a stub does all
// this. While nothing extends that class, they must.

#include <initializer_list>

#include "hierarchy/hierarchy.h"
#include "machine/link_vector.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "x86/data_table.h"
#include "x86/line_map.h"
#include "x86/throws.h"
#include "sequences/late_binding.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

struct class_cache_site {
    class_cache_site *next;
    const ClassClass *clazz;
    bool is_cast;             // else instanceof
    uint32_t passed, failed;  // addresses of the cells; `failed` where instanceof may have to ask the runtime
    int32_t object, key;      // registers; `key` becomes the answer of instanceof
    bool takes_arrays;
    bool is_numbers;    // an array's type bits tell all
    bool is_own_class;  // only the class's own table has been asked for, and `key` is not loaded
    ForwardJump is_null, is_array, is_other;
    const uint8_t *compare;  // of the key with `passed`; where arrays may pass
    const uint8_t *fits;
    const uint8_t *behind;
    uint32_t x87_state;
    int32_t sp_offset;
    code_place place;
};

struct store_check_site {
    store_check_site *next;
    int32_t object, element_class, table;  // registers
    int32_t array;                         // or NO_REG. Then there is no `element_class`
    bool is_declared;                      // only `is_undeclared` has been asked, and there is no `table`
    ForwardJump is_array, is_other, is_undeclared;
    const uint8_t *behind;
    uint32_t x87_state;
    int32_t sp_offset;
    code_place place;
};

constexpr uint32_t NO_KIND = 0xDEADBEEF;

static ClassClass *class_of_test(const inst_attr *ia, const cattr *c) {
    const cp_item *cp = ia->BB_tbl[ia->current_bb]->mb->fb.clazz->constantpool;
    return c->index ? cp[c->index].clazz : static_cast<ClassClass *>(c->resolved);
}

static void load_word(inst_attr *ia, int reg, int base, int disp) {
    _gen_move_gr_mem(ia, reg, base, 0, 0, disp, SZ_DWORD, SEG_NONE);
}

// ================ In line

// Its objects, among them no arrays, are those with the class among their superclasses. With the RT channel
// open the runtime is asked all the same, and traces the test.
static bool is_plain_class(const inst_attr *ia, const ClassClass *cb) {
    return !ia->minfo->rt_file && !is_interface(cb) && !cb->element_type && cb != *vm.class_Object;
}

static bool takes_arrays(const ClassClass *cb) { return cb->element_type || cb == *vm.class_Object; }
static bool is_array_of_numbers(const inst_attr *ia, const ClassClass *cb) {
    return !ia->minfo->rt_file && cb->element_type && !cb->element;
}
static bool is_no_length(const methodtable *table) { return intptr_t(table) < 0; }

// The passes decide alike, whatever other threads load in between.
static bool has_own_objects_alone(inst_attr *ia, cattr *c, const ClassClass *cb) {
    const bool is_made = !(cb->access & ACC_ABSTRACT) && is_plain_class(ia, cb);
    if (ia->pass == 1 && is_made && is_no_length(cb->cbMethodTable)) {
        const uint32_t *n = count_of_subclasses(cb);
        if (n && *n == 0) c->quadruple.quad_flags2 |= QF2_NO_SUBCLASS;
    }
    return c->quadruple.quad_flags2 & QF2_NO_SUBCLASS;
}

static class_cache_site *begin_test(inst_attr *ia, cattr *c, int object, int key) {
    auto *site = wmem_new<class_cache_site>(ia->minfo->wsid);
    site->next = ia->class_cache_sites;
    ia->class_cache_sites = site;
    site->clazz = class_of_test(ia, c);
    site->is_cast = Get_OPC(c) == OPC_CHECKCAST;
    site->passed = new_data_cell(ia, NO_KIND);
    if (!site->is_cast && !is_plain_class(ia, site->clazz)) site->failed = new_data_cell(ia, NO_KIND);
    site->object = object;
    site->key = key;
    site->is_numbers = is_array_of_numbers(ia, site->clazz);
    site->takes_arrays = takes_arrays(site->clazz) && !site->is_numbers;
    site->is_own_class = has_own_objects_alone(ia, c, site->clazz);
    site->x87_state = encode_hw_fp_stack(ia);
    site->sp_offset = current_sp_offset_ia_md(ia);
    site->place = ia->md.place;
    return site;
}

// Null faults on the line of the access that follows.
static void note_fault(inst_attr *ia, const cattr *cast) {
    cattr access = *cast;
    access.bytecode_index = Get_IMM32(cast);
    enter_line_of_access(ia, &access);
    note_line(ia, ia->md.lines.access_line);
}

static void gen_inline_test(inst_attr *ia, class_cache_site *site, const cattr *c) {
    if (site->is_numbers)
        _gen_cmp_xmm_i4(ia, site->object, 0, 0, offsetof(Object, lock),
                        array_low_byte(site->clazz->element_type), SZ_BYTE);
    else if (site->takes_arrays)
        _gen_test_mm_i4(ia, site->object, offsetof(Object, lock), LOCK_TYPE_MASK);
    else if (site->is_own_class)
        _gen_cmp_mm_i4(ia, site->object, offsetof(Object, methods), intptr_t(site->clazz->cbMethodTable));
    else
        load_word(ia, site->key, site->object, offsetof(Object, methods));
    if (c->quadruple.quad_flags2 & QF2_NULL_FAULTS) note_fault(ia, c);
    if (site->takes_arrays) {
        site->is_array = gen_jcc_forward(ia, JMP_NE, true);
        load_word(ia, site->key, site->object, offsetof(Object, methods));
    }
    site->compare = ia->CP;
    if (!site->is_own_class && !site->is_numbers) _gen_cmp_gr_mm(ia, site->key, site->passed, 0);
    site->is_other = gen_jcc_forward(ia, JMP_NE, true);
    site->fits = ia->CP;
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
        const bool null_faults = (*slot)->quadruple.quad_flags2 & QF2_NULL_FAULTS;
        ForwardJump is_null;
        if (!null_faults) {
            _gen_test_gr_gr(ia, reg, reg);
            is_null = gen_jcc_forward(ia, JMP_EQ);
        }
        gen_inline_test(ia, site, *slot);
        if (!null_faults) gen_land_here(ia, is_null);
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
        _gen_test_gr_gr(ia, reg, reg);
        site->is_null = gen_jcc_forward(ia, JMP_EQ, true);
        gen_inline_test(ia, site, *slot);
        _gen_move_gr_i4(ia, key, 1);
        site->behind = ia->CP;
    }
    release(ia, reg);
    bind_result(ia, dst, key);
    end_last_use(ia, object, dst);
}

struct StoreTests {
    ForwardJump takes_all, is_null, is_array, is_other;
};

// An array of java/lang/Object takes everything. `table` gets the object's method table.
static StoreTests gen_store_tests(inst_attr *ia, int object, int clazz, int table, bool far) {
    StoreTests tests;
    _gen_cmp_gr_i4(ia, clazz, intptr_t(*vm.class_Object));
    tests.takes_all = gen_jcc_forward(ia, JMP_EQ);
    _gen_test_gr_gr(ia, object, object);
    tests.is_null = gen_jcc_forward(ia, JMP_EQ);
    _gen_test_mm_i4(ia, object, offsetof(Object, lock), LOCK_TYPE_MASK);
    tests.is_array = gen_jcc_forward(ia, JMP_NE, far);
    _gen_move_gr_mem(ia, table, object, 0, 0, offsetof(Object, methods), SZ_DWORD, SEG_NONE);
    _gen_cmp_gr_mm(ia, clazz, table, offsetof(methodtable, classdescriptor));
    tests.is_other = gen_jcc_forward(ia, JMP_NE, far);
    return tests;
}

static const uint32_t *count_of_subclasses_of_elements(const void *declared) {
    const auto *cb = static_cast<const ClassClass *>(declared);
    while (cb->element) cb = cb->element;
    return count_of_subclasses(cb);
}

// `element_class`: or the array, see QF2_NO_SUBCLASS.
void gen_classtypecheck(inst_attr *ia, const op_desc &element_class, const op_desc &value, cattr **slot) {
    if (is_op_immediate(value)) {
        jit_assert(get_int_immval(value) == 0);
        return invalidate_lastuse_oprnd(ia, element_class);
    }
    const void *const declared = (*slot)->resolved;
    const bool has_array = (*slot)->quadruple.quad_flags2 & QF2_NO_SUBCLASS;
    const int object = read_source(ia, value, slot), clazz = read_source(ia, element_class, slot),
              table = declared ? int{NO_REG} : new_register(ia);
    {
        UnscheduledCode here(ia);
        auto *site = wmem_new<store_check_site>(ia->minfo->wsid);
        site->next = ia->store_check_sites;
        site->object = object;
        site->element_class = clazz;
        site->table = table;
        site->is_declared = declared;
        site->array = has_array ? clazz : int{NO_REG};
        if (has_array) {
            _gen_cmp_mm_i4(ia, intptr_t(count_of_subclasses_of_elements(declared)), 0, 0);
            site->is_undeclared = gen_jcc_forward(ia, JMP_NE, true);
        } else if (declared) {
            _gen_cmp_gr_i4(ia, clazz, intptr_t(declared));
            site->is_undeclared = gen_jcc_forward(ia, JMP_NE, true);
        } else {
            const StoreTests tests = gen_store_tests(ia, object, clazz, table, true);
            gen_land_here(ia, tests.takes_all);
            gen_land_here(ia, tests.is_null);
            site->is_array = tests.is_array;
            site->is_other = tests.is_other;
        }
        site->behind = ia->CP;
        site->x87_state = encode_hw_fp_stack(ia);
        site->sp_offset = current_sp_offset_ia_md(ia);
        site->place = ia->md.place;
        ia->store_check_sites = site;
    }
    if (!declared) discard(ia, table);
    release(ia, clazz);
    release(ia, object);
    invalidate_lastuse_oprnd(ia, element_class);
    invalidate_lastuse_oprnd(ia, value);
}

// ================ Stubs

static void jump_back(inst_attr *ia, int cond, const uint8_t *to) { _gen_jcc(ia, cond, intptr_t(to), 2); }

static void store_in_cell(inst_attr *ia, uint32_t cell, int reg) {
    _gen_move_mm_gr(ia, cell, 0, 0, 0, reg, SZ_DWORD);
}

static void remember(inst_attr *ia, const class_cache_site *site, uint32_t cell, int key) {
    if (site->takes_arrays) return store_in_cell(ia, cell, key);
    _gen_test_gr_gr(ia, key, key);
    const ForwardJump may_be_length = gen_jcc_forward(ia, JMP_NSIGN);
    store_in_cell(ia, cell, key);
    gen_land_here(ia, may_be_length);
}

// Once a class extends that of the test, its objects come here first.
static void compare_with_cell(inst_attr *ia, const class_cache_site *site) {
    load_word(ia, site->key, site->object, offsetof(Object, methods));
    _gen_cmp_gr_mm(ia, site->key, site->passed, 0);
    jump_back(ia, JMP_EQ, site->fits);
}

// Objects of several classes may take turns here: each class knows what its objects were found to be last.
// `key` becomes the class. Gives the jump for arrays.
static ForwardJump ask_class(inst_attr *ia, const class_cache_site *site) {
    _gen_test_mm_i4(ia, site->object, offsetof(Object, lock), LOCK_TYPE_MASK);
    const ForwardJump is_array = gen_jcc_forward(ia, JMP_NE);
    load_word(ia, site->key, site->key, offsetof(methodtable, classdescriptor));
    _gen_cmp_mm_i4(ia, site->key, offsetof(ClassClass, found_as), intptr_t(site->clazz));
    jump_back(ia, JMP_EQ, site->fits);
    return is_array;
}

// The cast's call never returns, but stack walks look for its return address: that must not be the next
// site's.
static void fail_test(inst_attr *ia, const class_cache_site *site) {
    if (site->is_cast) {
        _gen_move_gr_gr(ia, EAX, site->object);
        _gen_move_gr_i4(ia, EDX, intptr_t(site->clazz));
        _gen_move_gr_i4(ia, ECX, site->x87_state);
        _gen_call_runtime(ia, ofs_checkcast_quick_quick);
    } else {
        gen_land_here(ia, site->is_null);
        _gen_move_gr_i4(ia, site->key, 0);
    }
    jump_back(ia, JMP_UNCOND, site->behind);
}

static void search_superclasses(inst_attr *ia, const class_cache_site *site) {
    const int object = site->object, key = site->key;
    gen_land_here(ia, site->is_other);
    if (site->is_own_class) compare_with_cell(ia, site);
    const ForwardJump is_array = ask_class(ia, site);
    const uint8_t *const next = ia->CP;
    _gen_cmp_gr_i4(ia, key, intptr_t(site->clazz));
    const ForwardJump is_instance = gen_jcc_forward(ia, JMP_EQ);
    load_word(ia, key, key, offsetof(ClassClass, superclass));
    _gen_test_gr_gr(ia, key, key);
    jump_back(ia, JMP_NE, next);

    gen_land_here(ia, is_array);
    fail_test(ia, site);
    gen_land_here(ia, is_instance);
    load_word(ia, key, object, offsetof(Object, methods));
    remember(ia, site, site->passed, key);
    load_word(ia, key, key, offsetof(methodtable, classdescriptor));
    _gen_move_mm_i4(ia, key, 0, 0, offsetof(ClassClass, found_as), intptr_t(site->clazz), SZ_DWORD);
    jump_back(ia, JMP_UNCOND, site->fits);
}

static void find_kind_of_array(inst_attr *ia, const class_cache_site *site) {
    const int object = site->object, key = site->key;
    gen_land_here(ia, site->is_array);
    load_word(ia, key, object, offsetof(Object, lock));
    _gen_ARITHMETIC_gr_i4(ia, gen_and, key, LOCK_TYPE_MASK, SZ_DWORD);
    _gen_cmp_gr_i4(ia, key, T_OBJECT << 3);
    jump_back(ia, JMP_NE, site->compare);
    load_word(ia, key, object, offsetof(Object, length));
    _gen_move_gr_mem(ia, key, object, key, 4, OBJECT_HEADER, SZ_DWORD, SEG_NONE);
    jump_back(ia, JMP_UNCOND, site->compare);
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
    _gen_call_runtime(ia, site->is_cast ? ofs_checkcast_quick_quick : ofs_instanceof_quick_quick);

    int key = site->key;
    if (place >= 0) load_word(ia, key = EDX, ESP, place);
    if (!site->is_cast) {
        _gen_test_gr_gr(ia, EAX, EAX);
        const ForwardJump is_instance = gen_jcc_forward(ia, JMP_NE);
        remember(ia, site, site->failed, key);
        const ForwardJump noted = gen_jcc_forward(ia, JMP_UNCOND);
        gen_land_here(ia, is_instance);
        remember(ia, site, site->passed, key);
        gen_land_here(ia, noted);
        if (place >= 0)
            _gen_move_mm_gr(ia, ESP, 0, 0, place, EAX, SZ_DWORD);
        else
            _gen_move_gr_gr(ia, key, EAX);
    } else {
        remember(ia, site, site->passed, key);
    }
    for (int reg : {ECX, EDX, EAX}) _gen_pop_gr(ia, reg);
    jump_back(ia, JMP_UNCOND, site->behind);
}

// Whether elements of that class took an object of this one last.
static void look_at_last_store(inst_attr *ia, const store_check_site *site, int table) {
    load_word(ia, table, table, offsetof(methodtable, classdescriptor));
    _gen_cmp_gr_mm(ia, site->element_class, table, offsetof(ClassClass, stored_as));
}

// All that `gen_store_tests` asks, and the last store, with a register that belongs to somebody else.
static void test_undeclared_store(inst_attr *ia, const store_check_site *site) {
    int table = EAX;
    while (table == site->object || table == site->element_class) ++table;
    _gen_push_gr(ia, table);
    const StoreTests tests = gen_store_tests(ia, site->object, site->element_class, table, false);
    const ForwardJump is_same = gen_jcc_forward(ia, JMP_UNCOND);
    gen_land_here(ia, tests.is_other);
    look_at_last_store(ia, site, table);
    for (ForwardJump jump : {tests.takes_all, tests.is_null, tests.is_array, is_same})
        gen_land_here(ia, jump);
    _gen_pop_gr(ia, table);
    jump_back(ia, JMP_EQ, site->behind);
}

// Keeps all registers.
static void test_store(inst_attr *ia, const store_check_site *site) {
    if (site->is_declared) {
        test_undeclared_store(ia, site);
    } else {
        gen_land_here(ia, site->is_other);
        if (!ia->minfo->rt_file) {
            look_at_last_store(ia, site, site->table);
            jump_back(ia, JMP_EQ, site->behind);
        }
        gen_land_here(ia, site->is_array);
    }
    for (int reg : {EAX, EDX, ECX, Reg(site->object), Reg(site->element_class)}) _gen_push_gr(ia, reg);
    for (int reg : {EDX, EAX}) _gen_pop_gr(ia, reg);
    _gen_move_gr_i4(ia, ECX, site->x87_state);
    const bool has_x87_values = site->x87_state & 0xFF00;
    _gen_call_runtime(ia, has_x87_values ? ofs_instanceof_quick_quick : ofs_jit_aastore_is_instance_of);
    _gen_test_gr_gr(ia, EAX, EAX);
    for (int reg : {ECX, EDX, EAX}) _gen_pop_gr(ia, reg);
    gen_throw_if(ia, JMP_EQ, EXC_ARRAY_STORE);
    jump_back(ia, JMP_UNCOND, site->behind);
}

// The class of the elements is loaded into a register that belongs to somebody else.
static void test_store_into_array(inst_attr *ia, const store_check_site *site) {
    store_check_site with_class = *site;
    int &clazz = with_class.element_class = EAX;
    while (clazz == site->object || clazz == site->array) ++clazz;
    with_class.behind = ia->CP;
    continue_at_sp_offset(ia, site->sp_offset - 4);
    _gen_pop_gr(ia, clazz);
    jump_back(ia, JMP_UNCOND, site->behind);

    gen_land_here(ia, site->is_undeclared);
    _gen_push_gr(ia, clazz);
    load_word(ia, clazz, site->array, offsetof(Object, length));
    _gen_move_gr_mem(ia, clazz, site->array, clazz, 4, OBJECT_HEADER, SZ_DWORD, SEG_NONE);
    test_store(ia, &with_class);
}

static void check_store(inst_attr *ia, const store_check_site *site) {
    continue_at_sp_offset(ia, site->sp_offset);
    enter_place(ia, site->place);
    if (site->array) return test_store_into_array(ia, site);
    if (site->is_declared) gen_land_here(ia, site->is_undeclared);
    test_store(ia, site);
}

static void ask_for_kind(inst_attr *ia, const class_cache_site *site) {
    if (site->takes_arrays) find_kind_of_array(ia, site);
    gen_land_here(ia, site->is_other);
    if (!site->is_cast) {
        _gen_cmp_gr_mm(ia, site->key, site->failed, 0);
        const ForwardJump is_new = gen_jcc_forward(ia, JMP_NE);
        gen_land_here(ia, site->is_null);
        _gen_move_gr_i4(ia, site->key, 0);
        jump_back(ia, JMP_UNCOND, site->behind);
        gen_land_here(ia, is_new);
    }
    if (!site->takes_arrays && !ia->minfo->rt_file) {
        const ForwardJump is_array = ask_class(ia, site);
        load_word(ia, site->key, site->object, offsetof(Object, methods));
        gen_land_here(ia, is_array);
    }
    ask_runtime(ia, site);
}

void class_cache_miss(inst_attr *ia) {
    for (const store_check_site *site = ia->store_check_sites; site; site = site->next) check_store(ia, site);
    for (const class_cache_site *site = ia->class_cache_sites; site; site = site->next) {
        print_debugfile_minfo(ia->minfo, "class_cache_miss: opcode=%s cb=%s\n",
                              site->is_cast ? "checkcast" : "instanceof", site->clazz->name);
        continue_at_sp_offset(ia, site->sp_offset);
        enter_place(ia, site->place);
        if (site->is_numbers) {
            gen_land_here(ia, site->is_other);
            fail_test(ia, site);
        } else {
            (is_plain_class(ia, site->clazz) ? search_superclasses : ask_for_kind)(ia, site);
        }
    }
}
