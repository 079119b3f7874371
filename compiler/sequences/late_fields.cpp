// Fields and statics that were not resolved when the method was compiled.
//
// A site is a call, padded to the length of the finished instructions. It leads to a stub behind the blocks,
// which names the reference to the runtime and shows it the finished instructions, all but the address. The
// runtime writes them over the site and repeats it. Sites that are alike share a stub.

#include <initializer_list>

#include "memory/code.h"
#include "memory/pool.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "x86/instruction.h"
#include "x86/line_map.h"
#include "x86/shared_stubs.h"
#include "sequences/late_binding.h"
#include "sequences/fp_operands.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// What the finished instruction loads or stores, unless it is a float or double.
struct late_value {
    int32_t value;  // a register, or the constant that is stored
    bool is_constant;
    bool operator==(const late_value &) const = default;
};

struct late_access {
    uint8_t opcode;
    uint32_t index;  // constant-pool index and SiteIndexBits
    const methodblock *caller;
    uint32_t x87_state;
    int32_t base;       // register of the object, NO_REG for a static
    late_value value;   // of a long the register for the field's address; of a float or double nothing: it is
                        // on top of the x87 stack
    int32_t sp_offset;  // below the site's return address
    code_place place;
    bool operator==(const late_access &) const = default;
};

struct resolve_site {
    resolve_site *next;
    uint8_t *return_address;
    late_access access;
};

void keep_whole(inst_attr *ia, int lead, int size) {
    constexpr int DS_PREFIX = 0x3E;
    if (ia->pass == 1)
        count_bytes(ia, size - 1);
    else
        while (!is_fetched_at_once(ia->CP + lead, size)) _gen_raw_byte(ia, DS_PREFIX);
}

// ================ Sites

static bool is_store(const late_access &a) {
    return (a.opcode >= OPC_IPUTFIELD && a.opcode <= OPC_APUTFIELD) || a.opcode >= OPC_IPUTSTATIC;
}

// Opcodes come in groups, one for each of the types I, L, F, D, A.
static int type_of(const late_access &a) { return OPC_IGETFIELD + (a.opcode - OPC_IGETFIELD) % 5; }

static int site_size(const late_access &a) { return a.value.is_constant ? 10 : 6; }

static late_access new_access(const inst_attr *ia, const cattr *c, int index) {
    jit_assert(index > 0 && !(index & ~SITE_INDEX));
    return {uint8_t(Get_OPC(c)),
            uint32_t(index),
            ia->BB_tbl[ia->current_bb]->mb,
            encode_hw_fp_stack(ia),
            NO_REG,
            {},
            0,
            ia->md.place};
}

static void gen_site(inst_attr *ia, late_access access) {
    UnscheduledCode here(ia);
    access.sp_offset = current_sp_offset_ia_md(ia) - 4;
    keep_whole(ia, 0, CODE_HEAD);
    _gen_call(ia, TARGET_PATCHED_LATER);
    print_codefile_ia(ia, "  register_resolve_code_backpatch\n");
    auto *site = wmem_new<resolve_site>(ia->minfo->wsid);
    *site = {ia->resolve_sites, ia->CP, access};
    ia->resolve_sites = site;
    _gen_nop_padding(ia, site_size(access) - SITE_CALL);
    note_line(ia, ia->md.place.line);  // what takes the site's place may fault
}

// The field may be volatile, so the site gives its address, and both words go at once.
static memop gen_site_of_long(inst_attr *ia, late_access access) {
    access.value = {new_register(ia), false};
    gen_site(ia, access);
    return long_memop(access.value.value);
}

static void gen_late_load(inst_attr *ia, const op_pair &dst, late_access access) {
    if (is_op_vacant(dst.low)) {
        access.index |= SITE_VALUE_UNUSED;
        return gen_site(ia, access);
    }
    if (is_op_fp_kind(dst.low)) {
        const int top = _alloc_fp_reg(ia);
        gen_site(ia, access);
        return gen_set_fp_result(ia, dst.low, top, true);
    }
    if (!is_op_vacant(dst.high)) {
        const memop m = gen_site_of_long(ia, access);
        gen_load_long_at_once(ia, dst, m);
        return release(ia, m.breg);
    }
    if (type_of(access) == OPC_LGETFIELD)
        access.opcode -= OPC_LGETFIELD - OPC_IGETFIELD;  // the low word alone
    const int reg = ireg_to_reg(_get_rd_int_oprnd(ia, dst.low, true));
    access.value = {reg, false};
    gen_site(ia, access);
    bind_result(ia, dst.low, reg);
}

static late_value take_value(inst_attr *ia, const op_desc &value) {
    if (is_op_immediate(value)) return {get_int_immval(value), true};
    return {read_operand(ia, value), false};
}

static void gen_late_store(inst_attr *ia, const op_pair &value, late_access access) {
    if (is_op_fp_kind(value.low)) {
        const int top = get_loaded_fp_oprnd(ia, value.low);
        access.x87_state = encode_hw_fp_stack(ia);
        gen_site(ia, access);
        _free_fp_reg(ia, top);
    } else if (type_of(access) == OPC_LGETFIELD) {
        const memop m = gen_site_of_long(ia, access);
        gen_store_long_at_once(ia, value, m);
        release(ia, m.breg);
    } else {
        access.value = take_value(ia, value.low);
        gen_site(ia, access);
        if (!access.value.is_constant) release(ia, access.value.value);
    }
    gen_fence(ia);  // nobody knows yet whether the field is volatile
    invalidate_lastuse_oprnd(ia, value);
}

void gen_late_getfield(inst_attr *ia, const op_pair &dst, const op_desc &object, const cattr *c) {
    late_access access = new_access(ia, c, Get_XGETFIELD_INDEX(c));
    access.base = read_operand(ia, object);
    gen_late_load(ia, dst, access);
    release(ia, access.base);
    if (!is_same_op(object, dst.low) && !is_same_op(object, dst.high)) invalidate_lastuse_oprnd(ia, object);
}

void gen_late_putfield(inst_attr *ia, const op_desc &object, const op_pair &value, const cattr *c) {
    late_access access = new_access(ia, c, Get_XPUTFIELD_INDEX(c));
    access.base = read_operand(ia, object);
    gen_late_store(ia, value, access);
    release(ia, access.base);
    invalidate_lastuse_oprnd(ia, object);
}

void gen_late_getstatic(inst_attr *ia, const op_pair &dst, const cattr *c) {
    gen_late_load(ia, dst, new_access(ia, c, Get_XGETSTATIC_INDEX(c)));
}

void gen_late_putstatic(inst_attr *ia, const op_pair &value, const cattr *c) {
    gen_late_store(ia, value, new_access(ia, c, Get_XPUTSTATIC_INDEX(c)));
}

// ================ Stubs

static RuntimeSlot resolver_of(int opcode) {
    return opcode <= OPC_AGETFIELD    ? ofs_getfield
           : opcode <= OPC_APUTFIELD  ? ofs_putfield
           : opcode <= OPC_AGETSTATIC ? ofs_getstatic
                                      : ofs_putstatic;
}

// The finished instruction.
static void gen_template(inst_attr *ia, const late_access &a) {
    const uint32_t base = a.base == NO_REG ? ADDRESS_PATCHED_LATER : uint32_t(a.base);
    constexpr int disp = ADDRESS_PATCHED_LATER;
    const int type = type_of(a), reg = a.value.value;
    const bool is_float = type == OPC_FGETFIELD;
    if (type == OPC_LGETFIELD)
        _gen_lea_gr_mm(ia, reg, base, 0, 0, disp);
    else if (is_float || type == OPC_DGETFIELD)
        is_store(a) ? _gen_FST_mm(ia, base, 0, 0, disp, true, is_float)
                    : _gen_FLD_mm(ia, base, 0, 0, disp, is_float);
    else if (!is_store(a))
        _gen_move_gr_mem(ia, reg, base, 0, 0, disp, SZ_DWORD, SEG_NONE);
    else if (a.value.is_constant)
        _gen_move_mm_i4(ia, base, 0, 0, disp, reg, SZ_DWORD);
    else
        _gen_move_mm_gr(ia, base, 0, 0, disp, reg, SZ_DWORD);
}

static void gen_stub(inst_attr *ia, const late_access &a) {
    continue_at_sp_offset(ia, a.sp_offset);
    enter_place(ia, a.place);
    save_for_gate(ia, FIELD_STUB_SAVES);
    _gen_move_gr_i4(ia, EAX, a.index);
    _gen_move_gr_i4(ia, ECX, a.x87_state);
    _gen_move_gr_i4(ia, EBX, intptr_t(a.caller));
    _gen_call_runtime(ia, resolver_of(a.opcode));
    restore_after_gate(ia, FIELD_STUB_SAVES);
    _gen_ret(ia);
    if (!(a.index & SITE_VALUE_UNUSED)) gen_template(ia, a);
}

void gen_resolver_call_section(inst_attr *ia) {
    int n = 0;
    for (const resolve_site *site = ia->resolve_sites; site; site = site->next) ++n;
    SharedStubs<late_access> stubs(ia->minfo->wsid, n);
    for (const resolve_site *site = ia->resolve_sites; site; site = site->next) {
        const late_access &access = site->access;
        uintptr_t &stub = stubs.of(access, access.index + access.place.line + access.value.value);
        if (!stub) {
            stub = uintptr_t(ia->CP);
            gen_stub(ia, access);
        }
        if (ia->pass == 1) continue;
        const int32_t distance = stub - uintptr_t(site->return_address);
        std::memcpy(site->return_address - 4, &distance, 4);
    }
}
