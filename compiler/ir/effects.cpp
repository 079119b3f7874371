#include "ir/effects.h"

// ---- Memory

static bool may_run_anything(const cattr *c) {
    if (Is_UnResolve(c) && does(c, P_NAMES_ENTRY)) return true;
    return Get_OPC(c) == OPC_OTHERS && Get_OTHERS_OP(c) == OTHERS_OP_CHECKCLINITED;
}

static bool is_volatile_access(const cattr *c) {
    if (!Is_getfield_cattr(c) && !Is_putfield_cattr(c) && !Is_getstatic_cattr(c) && !Is_putstatic_cattr(c))
        return false;
    const auto *fb = static_cast<const fieldblock *>(c->resolved);
    return fb && fb->access & ACC_VOLATILE;
}

static int memory_set(const cattr *c, OpProperty fields, OpProperty statics, OpProperty elements) {
    return does(c, fields) * MEMORY_FIELDS | does(c, statics) * MEMORY_STATICS |
           does(c, elements) * MEMORY_ELEMENTS;
}

int memory_read(const cattr *c) { return memory_set(c, P_READS_FIELDS, P_READS_STATICS, P_READS_ELEMENTS); }

int memory_changed(const cattr *c) {
    if (may_run_anything(c) || is_volatile_access(c)) return MEMORY_ALL;
    return memory_set(c, P_CHANGES_FIELDS, P_CHANGES_STATICS, P_CHANGES_ELEMENTS);
}

// ---- Exceptions

static bool is_division(const cattr *c) {
    return (Get_OPC(c) == OPC_IOP2 || Get_OPC(c) == OPC_LOP2) &&
           (Get_SUBOP(c) == OP_DIV || Get_SUBOP(c) == OP_REM);
}

Raises raises_of(const cattr *c) {
    if ((Get_OPC(c) == OPC_IOP2 || Get_OPC(c) == OPC_LOP2) && !is_division(c)) return RAISES_NOTHING;
    const int raises = opcode_table[Get_OPC(c)].raises;
    if (raises & RAISES_ANY_LATE && Is_UnResolve(c)) return RAISES_ANY;
    return static_cast<Raises>(raises & ~RAISES_ANY_LATE);
}

bool may_raise(const cattr *c) {
    if (Get_ALL_EXCEPTION_FREE(c)) return false;
    if (!is_division(c) || !is_literal(src2_cattr(c))) return true;
    return Get_memclass_dunit(src2_cattr(c)) <= MC_NEG_LITERAL && data_dunit(src2_cattr(c)) == 0;
}

// ---- Machine code

bool Is_call_cattr(const cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_LOP2:
            return (Get_SUBOP(c) == OP_MUL || is_division(c)) &&
                   !(is_literal(src1_cattr(c)) && is_literal(src2_cattr(c)));
        case OPC_FOP2:
        case OPC_DOP2:
            return Get_SUBOP(c) == OP_POW;
        case OPC_FOP1:
        case OPC_DOP1:
            return Get_SUBOP(c) == OP_EXP || Get_SUBOP(c) == OP_LOG;
        default:
            return does(c, P_CALLS | P_ENTERS_RUNTIME);
    }
}

bool loses_registers(const cattr *c) { return Get_OPC(c) != OPC_NEW && Is_call_cattr(c); }

static int place_of(const cattr *c, const dunit *source) {
    if (!Get_UD_MULTIPLEOPRND(c)) return source == src1_cattr(c) ? 0 : 1;
    int place = 0;
    for (const qoperand *node = c->quadruple.source.list; &node->source != source; node = node->next) ++place;
    return place;
}

bool takes_literal(const cattr *c, const dunit *source, const dunit *literal) {
    const int places = opcode_table[Get_OPC(c)].literals, place = place_of(c, source);
    if (place > 3 || !(places & LIT_1 << place)) return false;
    if (places & LIT_ONE) {
        const dunit *other = place == 0 ? src2_cattr(c) : src1_cattr(c);
        if (!is_local_dunit(other) || data_dunit(other) == data_dunit(source)) return false;
    }
    const bool is_small = Get_memclass_dunit(literal) <= MC_NEG_LITERAL;
    return is_small || !(places & LIT_SMALL || Get_IMM32_OCCUPIED(c));
}

bool works_in_memory(int subop) {
    return subop == OP_ADD || subop == OP_SUB || subop == OP_AND || subop == OP_OR || subop == OP_XOR;
}

// ---- Types

const TypeOpcodes type_opcodes[8] = {
    {},
    {OPC_IMOVE, OPC_IGETFIELD, OPC_IPUTFIELD, OPC_IGETSTATIC, OPC_IPUTSTATIC, OPC_ICONST, OPC_IALOAD},
    {OPC_AMOVE, OPC_AGETFIELD, OPC_APUTFIELD, OPC_AGETSTATIC, OPC_APUTSTATIC, OPC_ACONST, OPC_AALOAD},
    {OPC_LMOVE, OPC_LGETFIELD, OPC_LPUTFIELD, OPC_LGETSTATIC, OPC_LPUTSTATIC, OPC_LCONST, OPC_LALOAD},
    {OPC_DMOVE, OPC_DGETFIELD, OPC_DPUTFIELD, OPC_DGETSTATIC, OPC_DPUTSTATIC, OPC_DCONST, OPC_DALOAD},
    {OPC_FMOVE, OPC_FGETFIELD, OPC_FPUTFIELD, OPC_FGETSTATIC, OPC_FPUTSTATIC, OPC_FCONST, OPC_FALOAD},
    {OPC_AMOVE, OPC_OTHERS, OPC_OTHERS, OPC_OTHERS, OPC_OTHERS, OPC_OTHERS, OPC_EALOAD},
    {OPC_AMOVE, OPC_OTHERS, OPC_OTHERS, OPC_OTHERS, OPC_OTHERS, OPC_OTHERS, OPC_EALOAD},
};
