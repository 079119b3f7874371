// Operands: from the quadruple form to what code sequences work on, and whether in a register or in memory.

#include "sequences/operands.h"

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
    if (tag_dunit(operand) & TAG_UNSIGNED) return {set_operand_int(c, operand), int_constant(0)};
    if (is_local_dunit(operand) && Get_type_dunit(operand) == QTYPE_INT)
        return {set_operand_int(c, operand), VACANT_OP};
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
    // What a pass has computed lies in memory that the compile gives back.
    const OpKind kind = memclass <= MC_NEG_LITERAL   ? OP_KIND_CONST
                        : memclass == MC_IMM_LITERAL ? OP_KIND_CONST_TABLE
                                                     : OP_KIND_CONST_ADDR;
    return {kind, type, 0, literal_of(c, operand), operand};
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
