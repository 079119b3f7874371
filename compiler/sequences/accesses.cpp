// Loads and stores of values in the heap.

#include "sequences/accesses.h"

#include <initializer_list>

#include "ir/effects.h"
#include "ir/processor.h"
#include "trace/trace.h"
#include "sequences/fp_operands.h"
#include "sequences/late_binding.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// ================ Builders

static memop heap_memop(uint32_t mem_class, int size) {
    memop m = {};
    m.opm_type = OPM_MEMORY;
    m.size = size;
    m.is_signed = true;
    m.mem_class = mem_class;
    m.src1 = m.src2 = VACANT_OP;
    return m;
}

static void set_base(inst_attr *ia, memop *m, const op_desc &object, int offset) {
    m->breg = read_operand(ia, object);
    m->src1 = object;
    m->offset = offset;
}

memop element_memop(inst_attr *ia, const op_desc &array, const op_desc &index, ElementForm form) {
    memop m = heap_memop(ELEMENT_LOAD | MEM_MAY_FAULT, form.size);
    m.is_signed = form.is_signed;
    set_base(ia, &m, array, (form.by_address ? 0 : OBJECT_HEADER) + form.size * form.offset);
    if (is_op_immediate(index)) {
        m.offset += form.size * get_int_immval(index);
    } else {
        m.ireg = read_operand(ia, index);
        m.scale = form.size;
        m.src2 = index;
    }
    return m;
}

memop length_memop(inst_attr *ia, const op_desc &array) {
    memop m = heap_memop(MEM_MAY_FAULT, SZ_DWORD);  // never written: no kind
    set_base(ia, &m, array, offsetof(Object, length));
    return m;
}

memop word_memop(inst_attr *ia, const op_desc &object, int offset) {
    memop m = heap_memop(FIELD_LOAD | MEM_MAY_FAULT, SZ_DWORD);
    set_base(ia, &m, object, offset);
    return m;
}

static int size_of_field(const fieldblock *fb) {
    return *fb->signature == 'J' || *fb->signature == 'D' ? SZ_QWORD : SZ_DWORD;
}

memop method_memop(inst_attr *ia, const op_desc &table, const op_desc &index) {
    return word_memop(ia, table, offsetof(methodtable, methods) + 4 * get_int_immval(index));
}

memop address_memop(uint32_t address) {
    memop m = heap_memop(CONST_LOAD, SZ_DWORD);
    m.breg = address;
    return m;
}

memop long_memop(int address) {
    memop m = heap_memop(FIELD_LOAD | MEM_MAY_FAULT | MEM_VOLATILE, SZ_QWORD);  // it may be
    m.breg = address;
    return m;
}

bool tests_object(const cattr *c) {
    constexpr int LAST_FAULTING_OFFSET = 0xEFFF;  // within the first pages, which are never mapped
    return field_of(c)->u.offset > LAST_FAULTING_OFFSET && !(c->attr & CATTR_NO_NULLCHECK);
}

// What another thread has written before a volatile field is seen once that has been read.
static uint32_t order_of(const fieldblock *fb) {
    return fb->access & ACC_VOLATILE ? uint32_t{MEM_VOLATILE} : 0;
}

memop checked_field_memop(inst_attr *ia, const op_desc &object, const cattr *c) {
    const fieldblock *fb = field_of(c);
    if (tests_object(c)) gen_null_test(ia, object);
    memop m = word_memop(ia, object, OBJECT_HEADER + fb->u.offset);
    m.size = size_of_field(fb);
    m.mem_class |= order_of(fb);
    return m;
}

memop static_memop(const fieldblock *fb) {
    memop m = heap_memop(FIELD_LOAD | order_of(fb), size_of_field(fb));
    m.breg = m.size == SZ_QWORD ? intptr_t(fb->u.static_address) : intptr_t(&fb->u.static_value);
    return m;
}

const fieldblock *field_of(const cattr *c) {
    jit_assert(!Is_UnResolve(c) && c->resolved);
    return static_cast<const fieldblock *>(c->resolved);
}

// ================ Accesses

static void release_address(inst_attr *ia, const memop &m) {
    if (m.scale) release(ia, m.ireg);
    if (!is_op_vacant(m.src1)) release(ia, m.breg);
}

static void end_address(inst_attr *ia, const memop &m, const op_pair &dst) {
    for (const op_desc *op : {&m.src1, &m.src2})
        if (!is_same_op(*op, dst.low) && !is_same_op(*op, dst.high)) invalidate_lastuse_oprnd(ia, *op);
}

static void load_long(inst_attr *ia, const op_pair &dst, const memop &m) {
    const auto destination = [ia](const op_desc &op) {
        return is_op_vacant(op) ? new_register(ia) : ireg_to_reg(_get_rd_int_oprnd(ia, op, true));
    };
    const int low = destination(dst.low), high = is_op_vacant(dst.high) ? NO_REG : destination(dst.high);
    gen_load_long(ia, low, high, m);
    bind_result(ia, dst.low, low);
    if (high != NO_REG) bind_result(ia, dst.high, high);
}

static uint32_t store_class(const inst_attr *ia, const memop &m) {
    const bool in_try = Is_intry_bbattr(ia->BB_tbl[ia->current_bb]);
    return m.mem_class | Mem_Write_OP | (in_try ? uint32_t{MEM_WRITE_IN_TRY} : 0);
}

// Where word `i` of the access lies.
static void locate(const memop &m, int i, uint32_t *base, int *disp) {
    const bool is_address = uint32_t(m.breg) > EDI;
    *base = m.breg + (is_address ? 4 * i : 0);
    *disp = m.offset + (is_address ? 0 : 4 * i);
}

static int size_of_word(const memop &m) { return m.size == SZ_QWORD ? 4 : m.size; }

void gen_store_register(inst_attr *ia, const memop &m, int i, int reg) {
    uint32_t base;
    int disp;
    locate(m, i, &base, &disp);
    gen_move_mm_gr_cs(ia, base, m.ireg, m.scale, disp, reg, size_of_word(m), store_class(ia, m));
}

void gen_store_constant(inst_attr *ia, const memop &m, int i, int32_t value) {
    uint32_t base;
    int disp;
    locate(m, i, &base, &disp);
    gen_move_mm_i4_cs(ia, base, m.ireg, m.scale, disp, value, size_of_word(m), store_class(ia, m));
}

static void store_word(inst_attr *ia, const memop &m, int i, const op_desc &value) {
    if (is_op_immediate(value)) return gen_store_constant(ia, m, i, get_int_immval(value));
    const uint32_t held = ia->curr_int_reg_status.hot;
    const int reg = read_operand(ia, value, m.size == SZ_BYTE ? BYTE_REGS : ANY_REG);
    gen_store_register(ia, m, i, reg);
    release_taken(ia, reg, held);  // `a[(int) l] = l`: the other word needs the address, too
}

static void store_sign(inst_attr *ia, const memop &m, const op_desc &value) {
    const int reg = copy_operand(ia, value, VACANT_OP);
    gen_shift_gr_i4(ia, SHIFT_SAR, reg, 31);
    gen_store_register(ia, m, 1, reg);
    release(ia, reg);
}

static void store_long(inst_attr *ia, const op_pair &value, const memop &m) {
    store_word(ia, m, 0, value.low);
    if (is_op_vacant(value.high))
        store_sign(ia, m, value.low);
    else
        store_word(ia, m, 1, value.high);
}

// ---- Volatile fields: both words of a long go at once, through the x87 unit, which holds all of its bits,
// and other processors see a store before the thread reads on.

static bool is_volatile(cattr **slot) { return slot && memory_changed(*slot) == MEMORY_ALL; }

void gen_load_long_at_once(inst_attr *ia, const op_pair &dst, const memop &m) {
    const int disp = reserve_fp_spill(ia, SZ_QWORD), top = _alloc_fp_reg(ia);
    gen_fild_memop(ia, m);
    release_address(ia, m);
    gen_fistp_qword(ia, top, ESP, disp, STACK_STORE);
    _free_fp_reg(ia, top);
    memop copy = heap_memop(STACK_LOAD, SZ_QWORD);
    copy.breg = ESP;
    copy.offset = disp;
    load_long(ia, dst, copy);
}

void gen_store_long_at_once(inst_attr *ia, const op_pair &value, const memop &m) {
    memop copy = heap_memop(STACK_LOAD, SZ_QWORD);
    copy.breg = ESP;
    copy.offset = reserve_fp_spill(ia, SZ_QWORD);
    store_long(ia, value, copy);
    const int top = _alloc_fp_reg(ia);
    gen_fild_memop(ia, copy);
    gen_fistp_qword(ia, top, m.breg, m.offset, store_class(ia, m));
    _free_fp_reg(ia, top);
}

void gen_fence(inst_attr *ia) {
    if (number_of_processors <= 1) return;
    UnscheduledCode here(ia);
    _gen_lock_prefix(ia);
    _gen_ARITHMETIC_mm_i4(ia, gen_or, ESP, 0, 0);
}

void gen_load_value(inst_attr *ia, const op_pair &dst, const memop &m, cattr **slot) {
    if (is_volatile(slot) && m.size == SZ_QWORD && !is_op_fp_kind(dst.low) && !is_op_vacant(dst.low) &&
        !is_op_vacant(dst.high)) {
        gen_load_long_at_once(ia, dst, m);
    } else if (slot && gen_load_fp_into_frame(ia, dst.low, m, slot)) {
        release_address(ia, m);
    } else if (is_op_fp_kind(dst.low)) {
        const int top = _alloc_fp_reg(ia);
        gen_fld_memop(ia, m);
        release_address(ia, m);
        gen_set_fp_result(ia, dst.low, top, true);
    } else {
        // The destination may take a register of the address: the last load reads it first.
        release_address(ia, m);
        if (m.size == SZ_QWORD) {
            load_long(ia, dst, m);
        } else {
            end_address(ia, m, dst);
            const uint32_t base = is_op_vacant(m.src1) ? 0 : reg_mask(m.breg);
            make_room_for_argument(ia, dst.low, base | reg_mask(m.ireg));
            const int reg = ireg_to_reg(_get_rd_int_oprnd(ia, dst.low, true));
            gen_move_gr_memop(ia, reg, m);
            return bind_result(ia, dst.low, reg);
        }
    }
    end_address(ia, m, dst);
}

// Stores what is computed from the old value, by the operation that is folded into this one.
// False, and no code, for any other.
static bool gen_change_value(inst_attr *ia, const op_desc &value, const memop &m, cattr **slot) {
    cattr **change = memop_is_used(ia, value, slot);
    if (!change || Get_OPC(*change) != OPC_IOP2) return false;
    static constexpr struct {
        int subop, alu_op;
    } operations[] = {
        {OP_ADD, gen_add}, {OP_SUB, gen_sub}, {OP_AND, gen_and}, {OP_OR, gen_or}, {OP_XOR, gen_xor}};
    const auto *operation = std::begin(operations);
    while (operation->subop != Get_SUBOP(*change)) jit_assert(++operation < std::end(operations));

    const bool first_is_old = tag_dunit(src1_cattr(*change)) & TAG_FROM_MEMORY;
    const op_desc op = set_operand_int(*change, first_is_old ? src2_cattr(*change) : src1_cattr(*change));
    if (is_op_immediate(op)) {
        gen_alu_xmm_i4(ia, operation->alu_op, m.breg, m.ireg, m.scale, m.offset, get_int_immval(op), SZ_DWORD,
                       store_class(ia, m));
    } else {
        const int reg = read_operand(ia, op);
        gen_alu_xmm_gr(ia, operation->alu_op, m.breg, m.ireg, m.scale, m.offset, reg, SZ_DWORD,
                       store_class(ia, m));
        release(ia, reg);
    }
    release_address(ia, m);
    if (is_volatile(slot)) gen_fence(ia);
    end_address(ia, m, {VACANT_OP, VACANT_OP});
    invalidate_lastuse_oprnd(ia, op);
    return true;
}

void gen_store_value(inst_attr *ia, const op_pair &value, const memop &m, cattr **slot) {
    if (slot && gen_change_value(ia, value.low, m, slot)) return;
    const bool is_copied = slot && gen_copy_fp_value(ia, value.low, m, slot);
    if (is_op_fp_kind(value.low) && !is_copied) {
        const int top = slot ? get_fp_src_oprnd(ia, value.low, slot) : get_loaded_fp_oprnd(ia, value.low);
        const auto store = m.size == SZ_QWORD ? gen_fst_real8 : gen_fst_real4;
        store(ia, top, m.breg, m.ireg, m.scale, m.offset, true, store_class(ia, m));
        _free_fp_reg(ia, top);
    } else if (!is_copied) {
        if (m.size != SZ_QWORD)
            store_word(ia, m, 0, value.low);
        else
            is_volatile(slot) ? gen_store_long_at_once(ia, value, m) : store_long(ia, value, m);
    }
    release_address(ia, m);
    if (is_volatile(slot)) gen_fence(ia);
    end_address(ia, m, {VACANT_OP, VACANT_OP});
    invalidate_lastuse_oprnd(ia, value);
}

bool throws_on_null(inst_attr *ia, const op_desc &object) {
    if (!is_op_immediate(object)) return false;
    jit_assert(get_int_immval(object) == 0);
    gen_throw_if(ia, JMP_UNCOND, EXC_NULL_POINTER);
    return true;
}
