// Operands: from the quadruple form to what code sequences work on, and whether in a register or in memory.

#include "sequences/operands.h"

#include "ir/processor.h"
#include "regs/regs.h"
#include "runtime/runtime.h"
#include "trace/trace.h"
#include "sequences/accesses.h"
#include "sequences/sources.h"
#include "sequences/sequences.h"

// ================ From the quadruple form

static int32_t literal_of(const cattr *c, const dunit *operand) {
    switch (Get_memclass_dunit(operand)) {
        case MC_POS_LITERAL:
            return data_dunit(operand);
        case MC_NEG_LITERAL:
            return -data_dunit(operand);
        default:
            return Get_IMM32(c);
    }
}

// Word `word` of the operand, the higher one first.
static op_desc operand_word(const dunit *operand, char type, int word) {
    const unit &u = operand->u;
    if (Get_memclass(u) == MC_LOCAL) return {OP_KIND_LOCAL, type, 0, u.d.data + word, operand};
    jit_assert(Get_memclass(u) == MC_ARGUMENT);
    return {OP_KIND_STACK, type, static_cast<int16_t>(u.d.data_pair.second + word),
            u.d.data_pair.first + word, operand};
}

static bool is_absent(const dunit *operand) {
    const MemClass memclass = Get_memclass_dunit(operand);
    return memclass == MC_NOT_USE || memclass == MC_RETURN;
}

op_desc set_operand_int(const cattr *c, const dunit *operand) {
    if (is_absent(operand)) return VACANT_OP;
    if (!is_literal(Get_memclass_dunit(operand))) return operand_word(operand, OP_TYPE_INT, 0);
    const bool is_string = Get_OPC(c) == OPC_SCONST;  // its reference lies in the constant pool
    return {is_string ? OP_KIND_CONST_ADDR : OP_KIND_CONST, OP_TYPE_INT, 0, literal_of(c, operand), operand};
}

op_pair set_operand_long(const cattr *c, const dunit *operand) {
    if (is_absent(operand)) return {VACANT_OP, VACANT_OP};
    if (!is_literal(Get_memclass_dunit(operand)))
        return {operand_word(operand, OP_TYPE_INT, 1), operand_word(operand, OP_TYPE_INT, 0)};
    int64_t value = literal_of(c, operand);
    if (Get_type_dunit(operand) == QTYPE_LONG && Get_memclass_dunit(operand) >= MC_IdxLITERAL)
        std::memcpy(&value, reinterpret_cast<const void *>(Get_IMM32(c)), sizeof value);
    return {int_constant(value), int_constant(value >> 32)};
}

op_desc set_operand_fp(const cattr *c, const dunit *operand) {
    if (is_absent(operand)) return VACANT_OP;
    const char type = Get_type_dunit(operand) == QTYPE_DOUBLE ? OP_TYPE_DOUBLE : OP_TYPE_FLOAT;
    const MemClass memclass = Get_memclass_dunit(operand);
    if (!is_literal(memclass)) return operand_word(operand, type, 0);
    const bool is_small = memclass <= MC_NEG_LITERAL;
    return {is_small ? OP_KIND_CONST : OP_KIND_CONST_ADDR, type, 0, literal_of(c, operand), operand};
}

int set_operand_list(const cattr *c, op_desc *operands, int room) {
    int n = 0;
    const auto add = [&](const op_desc &op) {
        jit_assert(n < room);
        operands[n++] = op;
    };
    for_each_source(const_cast<cattr *>(c), [&](const dunit *source) {
        const QuadType type = Get_type_dunit(source);
        if (type == QTYPE_LONG) {
            const op_pair pair = set_operand_long(c, source);
            add(pair.low);
            add(pair.high);
        } else {
            add(is_fp_type(type) ? set_operand_fp(c, source) : set_operand_int(c, source));
        }
    });
    for (int i = n; i < room; ++i) operands[i] = VACANT_OP;
    return n;
}

// ================ The last use

void invalidate_lastuse_oprnd(inst_attr *ia, const op_desc &op) {
    if (!is_lastuse_oprnd(op)) return;
    if (is_op_fp_kind(op)) {
        const int position = query_fp_oprnd(ia, op);
        if (position < 0) return;
        print_codefile_ia(ia, "INVALIDATE LASTUSE FP local idx=%d, lreg=%d\n", op.value, position);
        _invalidate_fp_cache_regs(ia, ~(1u << position % NUMBER_OF_FP_WORK_REG));
        drop_dead_fp_values(ia);
    } else {
        const int reg = query_int_oprnd(ia, op);
        if (reg < 0) return;
        print_codefile_ia(ia, "INVALIDATE LASTUSE INT local idx=%d, lreg=%d\n", op.value, reg);
        _invalidate_int_cache_regs(ia, ~ireg_mask(reg));
    }
}

// ================ Memory operands

static bool is_folded(const dunit *source) { return source && tag_dunit(source) & TAG_FROM_MEMORY; }

// The load stands before the operation in the same block.
cattr **memop_is_used(inst_attr *, const op_desc &op, cattr **slot) {
    if (!is_op_local(op) || !is_folded(op.origin)) return nullptr;
    do --slot;
    while (Get_REMOVED(*slot) || !is_local_dunit(dest_cattr(*slot)) || GET_DEST(*slot) != op.value);
    return slot;
}

bool memop_will_be_used(inst_attr *ia, const op_desc &dst, cattr **slot) {
    const bbattribute *bb = ia->BB_tbl[ia->current_bb];
    while (is_op_local(dst) && ++slot < bb->code + bb->n_code) {
        if (Get_REMOVED(*slot)) continue;
        const auto holds = [&dst](const dunit *operand) { return words_of(operand).has(dst.value); };
        const dunit *reader = nullptr;
        for_each_source(*slot, [&](const dunit *source) {
            if (holds(source)) reader = source;
        });
        if (reader || holds(dest_cattr(*slot))) return is_folded(reader);
    }
    return false;
}

// Address of a small constant among the runtime's: floats 0, 1, 2, then doubles 0, 1.
static uint32_t fp_constant_address(const op_desc &op) {
    const auto constants = reinterpret_cast<uintptr_t>(get_fp_constants());
    return is_op_double(op) ? constants + 12 + 8 * op.value : constants + 4 * op.value;
}

bool memop_from_operand(inst_attr *ia, memop *m, const op_desc &op, cattr **slot, uint32_t, uint32_t,
                        uint32_t, uint32_t) {
    if (cattr **load = memop_is_used(ia, op, slot)) {
        jit_assert(Get_OPC(*load) == OPC_ARRAYLENGTH);
        *m = length_memop(ia, set_operand_int(*load, src1_cattr(*load)));
        m->folded = true;
        return true;
    }
    *m = {};
    m->opm_type = OPM_MEMORY;
    m->size = is_op_double(op) ? SZ_QWORD : SZ_DWORD;
    m->type = is_op_double(op) ? QTYPE_DOUBLE : is_op_float(op) ? QTYPE_FLOAT : QTYPE_INT;
    m->src1 = op;
    m->src2 = VACANT_OP;
    const int reg = is_op_int_kind(op) ? query_int_oprnd(ia, op) : query_fp_oprnd(ia, op);
    if (reg >= 0) {
        m->opm_type = OPM_REGISTER;
        m->reg = is_op_int_kind(op) ? int{ireg_to_reg(reg)} : reg;
    } else if (is_op_local(op)) {
        m->breg = ESP;
        m->mem_class = LOCAL_LOAD;
    } else if (is_op_int_kind(op)) {
        m->opm_type = OPM_IMMEDIATE;
    } else {
        m->breg = is_op_const(op) ? fp_constant_address(op) : op.value;
        m->mem_class = CONST_LOAD;
    }
    return false;
}

void memop_local_offset(inst_attr *ia, memop *m) {
    if (!is_opm_memory(*m) || m->breg != ESP) return;
    m->offset = local_index_to_c_ofst(ia, m->src1.value, m->size == SZ_QWORD) - current_sp_offset_ia_md(ia);
}

int memop_to_registers(inst_attr *ia, memop *m, uint32_t reg_bit, uint32_t, uint32_t) {
    jit_assert(m->size <= SZ_DWORD && is_op_int_kind(m->src1));
    const int reg = _set_rd_int_oprnd(ia, m->src1, reg_bit);
    m->opm_type = OPM_REGISTER;
    m->reg = ireg_to_reg(reg);
    return reg;
}

void memop_release(inst_attr *ia, uint32_t, memop *m) {
    if (!m->folded) return;
    release(ia, m->breg);
    invalidate_lastuse_oprnd(ia, m->src1);
}
void memop_invalidate_sources(inst_attr *, const op_desc &, const op_desc &, memop *) {}
