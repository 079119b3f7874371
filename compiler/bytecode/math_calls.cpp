// Methods of java/lang/Math that are operations of the intermediate form.

#include <cstring>

#include "bytecode/idioms.h"

static constexpr struct {
    const char *name, *signature;
    math_operation operation;
} rows[] = {
    {"abs", "(I)I", {OPC_IOP1, OP_ABS}},   {"max", "(II)I", {OPC_IOP2, OP_MAX}},
    {"min", "(II)I", {OPC_IOP2, OP_MIN}},  {"abs", "(J)J", {OPC_LOP1, OP_ABS}},
    {"max", "(JJ)J", {OPC_LOP2, OP_MAX}},  {"min", "(JJ)J", {OPC_LOP2, OP_MIN}},
    {"abs", "(F)F", {OPC_FOP1, OP_ABS}},   {"abs", "(D)D", {OPC_DOP1, OP_ABS}},
    {"cos", "(D)D", {OPC_DOP1, OP_COS}},   {"exp", "(D)D", {OPC_DOP1, OP_EXP}},
    {"log", "(D)D", {OPC_DOP1, OP_LOG}},   {"pow", "(DD)D", {OPC_DOP2, OP_POW}},
    {"rint", "(D)D", {OPC_DOP1, OP_RINT}}, {"sin", "(D)D", {OPC_DOP1, OP_SIN}},
    {"sqrt", "(D)D", {OPC_DOP1, OP_SQRT}}, {"tan", "(D)D", {OPC_DOP1, OP_TAN}},
};

math_operation find_math_operation(const member_names &method) {
    if (std::strcmp(method.class_name, "java/lang/Math") == 0) {
        for (const auto &row : rows) {
            if (std::strcmp(method.name, row.name) == 0 && std::strcmp(method.signature, row.signature) == 0)
                return row.operation;
        }
    }
    return {OPC_OTHERS, OP_NONE};
}
