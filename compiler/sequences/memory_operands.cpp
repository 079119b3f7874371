// Operands that an instruction reads from memory: locals in their slots, constants, and what folded loads
// would load.
//
// A folded load makes no code. The operation that uses its value reads the same place: it gets the address
// registers then, and ends their last use.

#include <bit>

#include "memory/bits.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/operands.h"
#include "sequences/sources.h"
#include "x86/line_map.h"
#include "x86/moves.h"

// ================ Folded loads

static bool is_marked(const dunit *source) { return source && tag_dunit(source) & TAG_FROM_MEMORY; }

static bool holds(const dunit *operand, int local) { return words_of(operand).has(local); }

// The load stands before the operation in the same block.
cattr **memop_is_used(inst_attr *ia, const op_desc &op, cattr **slot) {
    if (!is_op_local(op) || !is_marked(op.origin)) return nullptr;
    cattr **const first = ia->BB_tbl[ia->current_bb]->code;
    for (cattr **load = slot - 1; load >= first; --load)
        if (!Get_REMOVED(*load) && holds(dest_cattr(*load), op.value))
            return can_fold_load(*load, *slot) ? load : nullptr;
    return nullptr;
}

static bool is_left_to_reader(const inst_attr *ia, const op_desc &dst, cattr **slot) {
    const cattr *load = *slot;
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    while (is_op_local(dst) && ++slot < bb->code + bb->n_code) {
        if (Get_REMOVED(*slot)) continue;
        const dunit *reader = nullptr;
        for_each_source(*slot, [&](const dunit *source) {
            if (holds(source, dst.value)) reader = source;
        });
        if (reader) return is_marked(reader) && can_fold_load(load, *slot);
        if (holds(dest_cattr(*slot), dst.value)) return false;
    }
    return false;
}

bool memop_will_be_used(inst_attr *ia, const op_desc &dst, cattr **slot) {
    if (!is_left_to_reader(ia, dst, slot)) return false;
    print_codefile_ia(ia, "-- read from memory where it is used\n");
    // What the local held before is dead, though nothing takes its place.
    const int old = is_op_fp_kind(dst) ? query_fp_oprnd(ia, dst) : -1;
    if (old >= 0) {
        forget_fp_value(ia, old);
        drop_dead_fp_values(ia);
    }
    return true;
}

// Constants, and floats as doubles: the operand of the copy serves as well.
static bool is_copy(const cattr *load) {
    const int opc = Get_OPC(load);
    return opc == OPC_FCONST || opc == OPC_DCONST || opc == OPC_F2D;
}

op_desc folded_copy(inst_attr *ia, const op_desc &op, cattr **&slot) {
    cattr **load = memop_is_used(ia, op, slot);
    if (!load || !is_copy(*load)) return VACANT_OP;
    slot = load;
    return set_operand_fp(*load, src1_cattr(*load));
}

static memop memop_of_access(inst_attr *ia, const cattr *load) {
    const auto source = [load](const dunit *operand) { return set_operand_int(load, operand); };
    switch (Get_OPC(load)) {
        case OPC_ARRAYLENGTH:
            return length_memop(ia, source(src1_cattr(load)));
        case OPC_METHODTABLELOAD:
            return word_memop(ia, source(src1_cattr(load)), offsetof(Object, methods));
        case OPC_METHODBLOCKLOAD:
            return method_memop(ia, source(src1_cattr(load)), source(src2_cattr(load)));
        case OPC_SCONST:
            return address_memop(Get_IMM32(load));
        default:
            if (Is_getfield_cattr(load)) return checked_field_memop(ia, source(src1_cattr(load)), load);
            if (Is_getstatic_cattr(load)) return static_memop(field_of(load));
            return element_memop(ia, source(src1_cattr(load)), source(src2_cattr(load)),
                                 form_of_element(load));
    }
}

static memop memop_of_load(inst_attr *ia, const cattr *load) {
    enter_line_of_access(ia, load);
    memop m = memop_of_access(ia, load);
    if (m.size == SZ_QWORD && GET_TYPE_DEST(load) == QTYPE_INT) m.size = SZ_DWORD;  // the low word of a long
    return m;
}

// ================ Any operand

// Small constants lie among the runtime's: floats 0, 1, 2, then doubles 0, 1.
const void *fp_constant(const op_desc &op) {
    if (!is_op_const(op)) return reinterpret_cast<const void *>(op.value);
    const auto *constants = static_cast<const char *>(get_fp_constants());
    return is_op_double(op) ? constants + 12 + 8 * op.value : constants + 4 * op.value;
}

static memop memop_of_value(inst_attr *ia, const op_desc &op) {
    memop m = {};
    m.opm_type = OPM_MEMORY;
    m.size = is_op_double(op) ? SZ_QWORD : SZ_DWORD;
    m.type = is_op_double(op) ? QTYPE_DOUBLE : is_op_float(op) ? QTYPE_FLOAT : QTYPE_INT;
    m.src1 = op;
    m.src2 = VACANT_OP;
    const int reg = is_op_int_kind(op) ? query_int_oprnd(ia, op) : query_fp_oprnd(ia, op);
    if (reg >= 0) {
        m.opm_type = OPM_REGISTER;
        m.reg = is_op_int_kind(op) ? int{ireg_to_reg(reg)} : reg;
    } else if (is_op_local(op)) {
        jit_assert(!ia->lost || !is_op_int_kind(op) || !ia->lost[op.value]);
        m.breg = ESP;
        m.mem_class = LOCAL_LOAD;
    } else if (is_op_int_kind(op)) {
        m.opm_type = OPM_IMMEDIATE;
    } else {
        m.breg = reinterpret_cast<intptr_t>(fp_constant(op));
        m.mem_class = CONST_LOAD;
    }
    return m;
}

bool memop_from_operand(inst_attr *ia, memop *m, const op_desc &op, cattr **slot) {
    cattr **load = memop_is_used(ia, op, slot);
    const uint32_t held = ia->curr_int_reg_status.hot;
    *m = load ? memop_of_load(ia, *load) : memop_of_value(ia, op);
    m->shared = held;  // `i < a[i]`: the comparison still wants i
    m->folded = load != nullptr;
    return m->folded;
}

void memop_local_offset(inst_attr *ia, memop *m) {
    if (!is_opm_memory(*m) || m->breg != ESP) return;
    m->offset = local_index_to_c_ofst(ia, m->src1.value, m->size == SZ_QWORD) - current_sp_offset_ia_md(ia);
}

// ================ Into registers

static uint32_t address_registers(const memop &m) {
    if (!m.folded) return 0;
    return (is_op_vacant(m.src1) ? 0 : reg_mask(m.breg)) | (m.scale ? reg_mask(m.ireg) : 0);
}

// The value may take the place of its address, but what has to make room may not.
int memop_to_registers(inst_attr *ia, memop *m, uint32_t regs, bool both_words) {
    if (!m->folded) {
        jit_assert(m->size <= SZ_DWORD && is_op_int_kind(m->src1));
        m->reg = read_operand(ia, m->src1, regs);
    } else {
        const uint32_t busy = address_registers(*m) | (std::has_single_bit(regs) ? uint32_t{ESCAPE_REGS} : 0);
        memop_release(ia, m);
        m->reg = ireg_to_reg(_alloc_int_reg(ia, regs, busy));
        if (both_words) m->reg_high = ireg_to_reg(_alloc_int_reg(ia, regs, busy));
        gen_load_long(ia, m->reg, both_words ? m->reg_high : int{NO_REG}, *m);
        m->folded = false;
    }
    m->opm_type = OPM_REGISTER;
    return m->reg;
}

void memop_release(inst_attr *ia, memop *m, uint32_t keep) {
    if (!m->folded) return;
    for (int reg : set_bits(address_registers(*m) & ~keep)) release_taken(ia, ireg_to_reg(reg), m->shared);
    invalidate_lastuse_oprnd(ia, m->src1);
    invalidate_lastuse_oprnd(ia, m->src2);
}
