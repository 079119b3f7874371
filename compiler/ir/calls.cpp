// Which operations call out.

#include "ir/method.h"

static bool is_literal(MemClass memclass) { return memclass >= MC_POS_LITERAL && memclass <= MC_IMM_LITERAL; }

bool Is_call_cattr(const cattr *c) {
    switch (Get_OPC(c)) {
        case OPC_NEW:
        case OPC_NEWARRAY:
        case OPC_ANEWARRAY:
        case OPC_MULTIANEWARRAY:
        case OPC_CLSINITIALIZE:
        case OPC_MEMCOPY:
            return true;
        case OPC_LOP2:
            return (Get_SUBOP(c) == OP_MUL || Get_SUBOP(c) == OP_DIV || Get_SUBOP(c) == OP_REM) &&
                   !(is_literal(GET_MEMCLASS_SRC1(c)) && is_literal(GET_MEMCLASS_SRC2(c)));
        case OPC_FOP2:
        case OPC_DOP2:
            return Get_SUBOP(c) == OP_POW;
        case OPC_FOP1:
        case OPC_DOP1:
            return Get_SUBOP(c) == OP_EXP || Get_SUBOP(c) == OP_LOG;
        default:
            return Is_invoke_cattr(c);
    }
}
