// Which loads an operation can do itself: it reads memory instead of a register, and the load makes no code.

#include <iterator>
#include <span>

#include "ir/cattr.h"

namespace {

using Opcodes = std::span<const Opcode>;

constexpr Opcode INT_USERS[] = {OPC_IOP2,
                                OPC_IOP1,
                                OPC_ICMP2,
                                OPC_ICMP1,
                                OPC_IRETURN,
                                OPC_I2F,
                                OPC_I2D,
                                OPC_L2F,
                                OPC_L2D,
                                OPC_IARGCOPY,
                                OPC_CLASSTYPECHECK,
                                OPC_SIZECHECK,
                                OPC_LOP2,
                                OPC_LCMP2_JMP,
                                OPC_SIZECHECK_RANGE,
                                OPC_LRETURN};
constexpr Opcode OBJECT_USERS[] = {OPC_ACMP2, OPC_ACMP1, OPC_ARETURN, OPC_AARGCOPY, OPC_CLASSTYPECHECK};
constexpr Opcode TABLE_USERS[] = {OPC_MTADDRESSCHECK};
constexpr Opcode METHOD_USERS[] = {OPC_METHODBLOCKCHECK};
// An int is widened by who computes with it.
constexpr Opcode WIDENINGS[] = {OPC_I2L};
constexpr Opcode WIDENING_USERS[] = {OPC_LCMP2_JMP, OPC_LOP2, OPC_LOP15, OPC_L2F, OPC_L2D};
constexpr Opcode LONG_USERS[] = {OPC_LCMP2_JMP, OPC_LOP2, OPC_LRETURN, OPC_L2F, OPC_L2D};
// The users of doubles, then those of floats alone. A float in memory serves both.
constexpr Opcode FP_USERS[] = {OPC_DCMP2_JMP, OPC_DOP2, OPC_DRETURN, OPC_D2I, OPC_D2L, OPC_D2F, OPC_DARGCOPY,
                               OPC_FCMP2_JMP, OPC_FOP2, OPC_FRETURN, OPC_F2I, OPC_F2L, OPC_F2D, OPC_FARGCOPY};
constexpr Opcodes DOUBLE_USERS = Opcodes(FP_USERS).first(7);

constexpr Opcode INT_LOADS[] = {OPC_ARRAYLENGTH, OPC_TARGETTYPELOAD, OPC_IALOAD,
                                OPC_EALOAD,      OPC_IGETFIELD,      OPC_IGETSTATIC};
constexpr Opcode OBJECT_LOADS[] = {OPC_AALOAD, OPC_EALOAD, OPC_AGETFIELD, OPC_AGETSTATIC, OPC_SCONST};
constexpr Opcode TABLE_LOADS[] = {OPC_METHODTABLELOAD};
constexpr Opcode METHOD_LOADS[] = {OPC_METHODBLOCKLOAD};
constexpr Opcode LONG_LOADS[] = {OPC_LALOAD, OPC_EALOAD, OPC_LGETFIELD, OPC_LGETSTATIC};
// With an int as destination.
constexpr Opcode LOW_WORD_LOADS[] = {OPC_LALOAD, OPC_LGETFIELD, OPC_LGETSTATIC};
constexpr Opcode DOUBLE_LOADS[] = {OPC_DALOAD, OPC_EALOAD, OPC_DGETFIELD, OPC_DGETSTATIC};
constexpr Opcode FLOAT_LOADS[] = {OPC_FALOAD, OPC_EALOAD, OPC_FGETFIELD, OPC_FGETSTATIC};
// Copies that any user can leave out.
constexpr Opcode LONG_COPIES[] = {OPC_LCONST};
constexpr Opcode DOUBLE_COPIES[] = {OPC_DCONST, OPC_F2D};
constexpr Opcode FLOAT_COPIES[] = {OPC_FCONST};

// A copy from memory to memory: a float goes past the x87 unit.
constexpr Opcode COPIED_DOUBLES[] = {OPC_DALOAD, OPC_EALOAD, OPC_DGETFIELD, OPC_DGETSTATIC, OPC_DCONST},
                 COPIED_FLOATS[] = {OPC_FALOAD, OPC_EALOAD, OPC_FGETFIELD, OPC_FGETSTATIC, OPC_FCONST},
                 DOUBLE_STORES[] = {OPC_DASTORE, OPC_EASTORE, OPC_DPUTFIELD, OPC_DPUTSTATIC},
                 FLOAT_STORES[] = {OPC_FASTORE, OPC_EASTORE, OPC_FPUTFIELD, OPC_FPUTSTATIC};

// A store that changes what lies there.
constexpr Opcode INT_CHANGES[] = {OPC_IOP2};
constexpr Opcode INT_STORES[] = {OPC_IPUTFIELD, OPC_IPUTSTATIC, OPC_IASTORE};

constexpr struct {
    QuadType type;  // of the loaded value; classes and tables count as objects
    Opcodes loads, users;
} foldable[] = {
    {QTYPE_INT, INT_CHANGES, INT_STORES},        {QTYPE_INT, INT_LOADS, INT_USERS},
    {QTYPE_INT, LOW_WORD_LOADS, INT_USERS},      {QTYPE_OBJECT, OBJECT_LOADS, OBJECT_USERS},
    {QTYPE_OBJECT, TABLE_LOADS, TABLE_USERS},    {QTYPE_OBJECT, METHOD_LOADS, METHOD_USERS},
    {QTYPE_LONG, LONG_LOADS, LONG_USERS},        {QTYPE_LONG, LONG_COPIES, LONG_USERS},
    {QTYPE_LONG, WIDENINGS, WIDENING_USERS},     {QTYPE_DOUBLE, DOUBLE_LOADS, DOUBLE_USERS},
    {QTYPE_DOUBLE, DOUBLE_COPIES, DOUBLE_USERS}, {QTYPE_FLOAT, FLOAT_LOADS, FP_USERS},
    {QTYPE_FLOAT, FLOAT_COPIES, FP_USERS},       {QTYPE_DOUBLE, COPIED_DOUBLES, DOUBLE_STORES},
    {QTYPE_FLOAT, COPIED_FLOATS, FLOAT_STORES},
};

// The same by opcode: bit i for row i.
struct RowsOf {
    uint16_t load[N_OPCODES]{}, user[N_OPCODES]{}, type[16]{};
    constexpr RowsOf() {
        for (unsigned i = 0; i < std::size(foldable); ++i) {
            for (Opcode opc : foldable[i].loads) load[opc] |= 1 << i;
            for (Opcode opc : foldable[i].users) user[opc] |= 1 << i;
            type[foldable[i].type] |= 1 << i;
        }
    }
};
constexpr RowsOf rows_of;
static_assert(std::size(foldable) <= 16);

}  // namespace

bool can_fold_load(const cattr *load, const cattr *user) {
    if (Is_UnResolve(load) || load->attr & CATTR_FIRST_UNRESOLVED) return false;
    const QuadType type = GET_TYPE_DEST(load);
    const bool is_class = Get_OPC(load) == OPC_TARGETTYPELOAD;
    const QuadType group = is_class                                     ? QTYPE_INT
                           : type == QTYPE_EADDR || type == QTYPE_VMPTR ? QTYPE_OBJECT
                                                                        : type;
    return rows_of.load[Get_OPC(load)] & rows_of.user[Get_OPC(user)] & rows_of.type[group];
}
