// The text of each operation: its mnemonic and the operands that the record itself holds.

#include <array>
#include <cstring>

#include "dump/text.h"
#include "machine/link_vector.h"

namespace {

struct context {
    text_line &line;
    const methodinformation *minfo;
    int bb;
    const cp_item *cp;
    const cattr *c;
    bool is_pre;
    bool quadruple;
    const char *name;
};

const char *dead_store_text(const cattr *c) { return c->attr & CATTR_DEAD_STORE ? "(dead store)" : ""; }

const char *compare_text(int kind) {
    static const char *const names[] = {"eq", "ne", "lt", "le", "gt", "ge", "ab", "ae", "b", "be"};
    static const char *const long_names[] = {"llt", "lle", "lgt", "lge"};
    if (kind >= JMP_EQ && kind <= JMP_BE) return names[kind - JMP_EQ];
    if (kind >= JMP_LLT && kind <= JMP_LGE) return long_names[kind - JMP_LLT];
    return "??";
}
const char *equality_text(int kind) { return kind == JMP_EQ || kind == JMP_NE ? compare_text(kind) : "??"; }

char mark(const cattr *c, uint32_t bit) { return c->attr & bit ? 'P' : 'X'; }

// ---- Constant-pool entries

const char *utf8(const cp_item *cp, int index) {
    jit_assert(cp_tag(cp, index) == CONSTANT_Utf8);
    return cp[index].text;
}

const char *class_name(const cp_item *cp, int index) {
    jit_assert(cp_tag(cp, index) == CONSTANT_Class);
    return cp_resolved(cp, index) ? cp[index].clazz->name : utf8(cp, cp[index].i);
}

void add_name_and_type(context &x, int index) {
    jit_assert(cp_tag(x.cp, index) == CONSTANT_NameAndType);
    const uint32_t both = x.cp[index].u;
    if (!cp_resolved(x.cp, index)) {
        x.line.add("%s %s ", utf8(x.cp, both >> 16), utf8(x.cp, both & 0xFFFF));
        return;
    }
    vm.mon_enter(*vm.name_table_monitor);
    x.line.add("%s ", vm.id_text(*vm.name_table, both >> 16, 0));
    x.line.add("%s ", vm.id_text(*vm.name_table, both & 0xFFFF, 0));
    vm.mon_exit(*vm.name_table_monitor);
}

// Name, type and class of a reference that the class has not resolved.
void add_unresolved_member(context &x, uint32_t entry) {
    add_name_and_type(x, entry & 0xFFFF);
    x.line.add("{%s}", class_name(x.cp, entry >> 16));
}

void add_field_block(context &x, char resolved_late, const fieldblock *fb) {
    jit_assert(fb != nullptr);
    x.line.add("    %c %s %s {%s}: 0x%08x", resolved_late, fb->name, fb->signature, fb->clazz->name,
               fb->access);
}

void add_field(context &x, int index) {
    if (!Is_UnResolve(x.c)) return add_field_block(x, ' ', static_cast<const fieldblock *>(x.c->resolved));
    jit_assert(cp_tag(x.cp, index) == CONSTANT_Fieldref);
    if (cp_resolved(x.cp, index)) return add_field_block(x, '#', x.cp[index].fb);
    x.line.add("    * ");
    add_unresolved_member(x, x.cp[index].u);
}

// ---- Operations with a text of their own

void add_invoke(context &x) {
    static const char *const kinds[] = {"",   "s",   "sq",  "n", "nq", nullptr, "v",
                                        "vq", "vqw", "voq", "i", "iq", "vd"};
    const cattr *c = x.c;
    const int kind = Get_INVOKE_OP(c), index = Get_INVOKE_INDEX(c);
    if (kind < INVOKE_OP_STATIC || kind > INVOKE_OP_ONLY_TARGET) {
        std::fprintf(stderr, "OP=%d\n", kind);
        assertion_failed("kind of an invocation", __FILE__, __LINE__);
    }
    if (kinds[kind]) {
        const bool marked =
            (c->attr & CATTR_ORIGINAL_CALL) && kind >= INVOKE_OP_VIRTUAL && kind <= INVOKE_OP_VIRTUAL_QUICK_W;
        const std::string text = std::string(kinds[kind]) + (marked ? "x" : "");
        const int tag = index ? cp_tag(x.cp, index) : int{CONSTANT_Methodref};
        if (tag == CONSTANT_NameAndType) {
            jit_assert(cp_resolved(x.cp, index));
            x.line.add("%-9s-%-3s    ", x.name, text.c_str());
            add_name_and_type(x, index);
            x.line.add("{?????}");
        } else if (index == 0 || cp_resolved(x.cp, index)) {
            jit_assert(tag == CONSTANT_Methodref || tag == CONSTANT_InterfaceMethodref);
            const methodblock *mb = index ? x.cp[index].mb : static_cast<const methodblock *>(c->resolved);
            const int access = mb->fb.access;
            x.line.add("%-9s-%-3s%c%c%c 0x%08x %s %s {%s}: %s", x.name, text.c_str(),
                       access & ACC_SYNCHRONIZED ? 'S' : ' ', access & ACC_NATIVE ? 'N' : ' ',
                       Is_UnResolve(c) ? '#' : ' ', mb->compile_status, mb->fb.name, mb->fb.signature,
                       mb->fb.clazz->name, access & ACC_NATIVE ? "Native Method " : "Java Method ");
            add_status_names(x.line, mb);
        } else {
            jit_assert(tag == CONSTANT_Methodref || tag == CONSTANT_InterfaceMethodref);
            x.line.add("%-9s-%-3s  %c ", x.name, text.c_str(), Is_UnResolve(c) ? '*' : ' ');
            add_unresolved_member(x, x.cp[index].u);
        }
    }
    if (c->attr & CATTR_INTEGER_INIT) x.line.add(" SYNCSAFE_FROM_NEW");
}

void add_fp_constant(context &x) {
    const cattr *c = x.c;
    const bool is_float = Get_OPC(c) == OPC_FCONST;
    const int imm32 = Get_IMM32(c);
    x.line.add("%-10s", x.name);
    if (GET_MEMCLASS_SRC1(c) == MC_POS_LITERAL || GET_MEMCLASS_SRC1(c) == MC_NEG_LITERAL) {
        x.line.add("      %f", GET_MEMCLASS_SRC1(c) == MC_POS_LITERAL ? GET_SRC1(c) : -1.0 * GET_SRC1(c));
    } else if (imm32 <= 0 && imm32 >= (is_float ? -2 : -1)) {
        x.line.add("      %.1f", double(-imm32));
    } else if (Is_UnResolve(c)) {
        x.line.add("      ???");
    } else {
        x.line.add("      %f", is_float ? *reinterpret_cast<const float *>(imm32)
                                        : *reinterpret_cast<const double *>(imm32));
    }
}

void add_string_constant(context &x) {
    x.line.add("%-10s", x.name);
    if (Is_UnResolve(x.c)) {
        x.line.add("  ???");
        return;
    }
    char text[512];
    const int address = Get_IMM32(x.c);
    x.line.add("  %s (0x%8x)",
               java_string_to_cstring(*reinterpret_cast<Object *const *>(address), text, sizeof text),
               address);
}

void add_new(context &x) {
    const int index = x.c->index;
    x.line.add("%-10s", x.name);
    jit_assert(index == 0 || cp_tag(x.cp, index) == CONSTANT_Class);
    if (index == 0 || cp_resolved(x.cp, index)) {
        const auto *cb = index ? x.cp[index].clazz : static_cast<const ClassClass *>(x.c->resolved);
        x.line.add("    %c {%s}: 0x%08x", Is_UnResolve(x.c) ? '#' : ' ', cb->name, cb->access);
    } else {
        x.line.add("    # {%s}", class_name(x.cp, index));
    }
}

void add_switch(context &x) {
    const cattr *c = x.c;
    const methodinformation *minfo = x.minfo;
    jit_assert(Get_SWITCH_OP(c) == SWITCH_OP_TABLE || Get_SWITCH_OP(c) == SWITCH_OP_LOOKUP);
    const bool is_table = Get_SWITCH_OP(c) == SWITCH_OP_TABLE;
    const int size =
        is_table ? Get_TBLSWITCH_HIGH(c) - Get_TBLSWITCH_LOW(c) + 2 : Get_LUPSWITCH_NPAIRS(c) + 1;
    const int target = Get_SWITCH_ENTRY(c);
    const bbattribute *bb = minfo->bb_table[x.bb];
    jit_assert(size > 0);
    jit_assert(x.is_pre || size == bb->n_fwd_entry);
    jit_assert(!x.is_pre || (0 < target && target + size <= minfo->n_jmp_table));
    x.line.add("%-7s%-3s   [%4d]:", x.name, is_table ? "tbl" : "lok", size);
    for (int i = 0; i < size && !x.is_pre; ++i) x.line.add(" %d", bb->fwd_entry[i]);
}

void add_constant_table(context &x) {
    const int n = x.c->index32, type = Get_TYPE(x.c);
    x.line.add("%-8s %4d type=%4d", x.name, n, type);
    jit_assert(type == T_INT || type == T_FLOAT || type == T_DOUBLE || type == T_LONG);
    const auto *values = reinterpret_cast<const char *>(x.c->op1);
    for (int i = 0; i < n; ++i) {
        if (type == T_INT) x.line.add(" %d", reinterpret_cast<const int32_t *>(values)[i]);
        if (type == T_FLOAT) x.line.add(" %f", reinterpret_cast<const float *>(values)[i]);
        if (type == T_DOUBLE) x.line.add(" %f", reinterpret_cast<const double *>(values)[i]);
    }
}

void add_jsr(context &x) {
    const methodinformation *minfo = x.minfo;
    const int target = Get_JSR_TARGET(x.c), entry = Get_JSR_JINDEX(x.c);
    jit_assert(x.is_pre || minfo->jsr_entry == nullptr || minfo->jsr_entry[entry].n_dfs_list == 0 ||
               minfo->jsr_entry[entry].dfs_list[0] == target);
    x.line.add("%-10s %4d (bb=%d,idx=%d)", x.name, x.is_pre ? 0 : code_count_before_bb(minfo, target), target,
               entry);
}

void add_goto(context &x) {
    static const char *const kinds[] = {"", "-v", "-i", "-l", "-f", "-d", "-a"};
    const int kind = Get_TYPE(x.c);
    x.line.add("%-4s%-6s %4d", x.name, kind <= GOTO_OP_REF ? kinds[kind] : "-?", Get_GOTO_TARGET(x.c));
    if (!x.quadruple) x.line.add(" (stack_base_bb=%d)", x.is_pre ? 0 : Get_GOTO_BASEBB(x.c));
}

const methodblock *method_at(int32_t word) { return reinterpret_cast<const methodblock *>(word); }

void add_method_check(context &x, const char *what) {
    const methodblock *mb = method_at(x.c->op2);
    x.line.add("%-8s%-2s %4d%s (%x %s %s %s)", x.name, equality_text(Get_COMPARE(x.c)), x.c->op1, what,
               static_cast<unsigned>(x.c->op2), mb->fb.name, mb->fb.signature, mb->fb.clazz->name);
}

void add_null_compare(context &x) {
    const int type = Get_TYPE(x.c);
    if (type != ACMP1_OP_NULL) {
        add_method_check(x, type == ACMP1_OP_METHOD ? " MB check" : " CB check");
        return;
    }
    x.line.add("%-8s%-2s %4d%s", x.name, equality_text(Get_COMPARE(x.c)), Get_XCMP_TARGET(x.c),
               x.quadruple ? "" : "  NULL check");
}

// "eaddr-a", "eaload-ub", ...
void add_element_operation(context &x) {
    static const char *const letters[] = {nullptr, nullptr, "a", nullptr, nullptr, "c", "f",
                                          "d",     "b",     "s", "i",     "l",     "ub"};
    const int type = Get_TYPE(x.c);
    const std::string name =
        x.name + (type <= ELEMENT_UBYTE && letters[type] ? letters[type] : std::to_string(type));
    x.line.add("%-10s", name.c_str());
    if (x.quadruple) return;
    if (Get_OPC(x.c) == OPC_EADDR) {
        x.line.add(" offset=[%4d,%4d]", static_cast<int8_t>(x.c->op1), static_cast<int8_t>(x.c->op1 >> 8));
    } else {
        x.line.add(" %4d %s offset=%4d", x.c->index, "", static_cast<int16_t>(x.c->index2));
    }
}

void add_others(context &x) {
    const cattr *c = x.c;
    switch (Get_OTHERS_OP(c)) {
        case OTHERS_OP_RETURN:
            x.line.add("%-10s ", "return");
            return;
        case OTHERS_OP_RET:
            x.line.add("%-10s", "ret");
            return;
        case OTHERS_OP_CHECKCLINITED: {
            const methodblock *target_mb = method_at(c->index32);
            jit_assert(target_mb != nullptr);
            x.line.add("%-10s %s %s {%s}", "checkclini", target_mb->fb.name, target_mb->fb.signature,
                       target_mb->fb.clazz->name);
            return;
        }
        case OTHERS_OP_BREAKPOINT:
            x.line.add("%-10s", "breakpoint");
            return;
        case OTHERS_OP_NOP:
            x.line.add("%-10s", "nop");
            return;
        case 6:
            x.line.add("%-14s top_idx=%d, n=%d", "change_nlocals", c->index2, static_cast<int16_t>(c->index));
            return;
    }
    std::fprintf(stderr, "Unknown OTHERS_OP=%d\n", Get_OTHERS_OP(c));
    assertion_failed("kind of OPC_OTHERS", __FILE__, __LINE__);
}

void add_sync_enter(context &x) {
    const cattr *c = x.c;
    x.line.add("%-10s %4d id=%d", x.name, c->index2, c->index);
    if (Get_TYPE(c) == SYNCENTER_OP_OBJECT) {
        x.line.add(" Object (%d)", c->op1);
    } else if (Get_TYPE(c) == SYNCENTER_OP_CLASS) {
        const methodblock *mb = method_at(c->op1);
        x.line.add(" Class  (mb= %s/%s%s)", mb->fb.clazz->name, mb->fb.name, mb->fb.signature);
    } else {
        x.line.add(" Unknown ");
    }
    if (x.quadruple && (c->quadruple.quad_flags2 & QF2_NULLCHECK)) x.line.add(" Need Nullcheck");
    if (x.quadruple && (c->quadruple.quad_flags2 & QF2_MAY_WAIT)) x.line.add(" May wait");
}

void add_size_check(context &x) {
    x.line.add("%-10s", x.name);
    if (GET_DEST(x.c) != 0xffff) x.line.add(" (%d)", GET_DEST(x.c));
    if (Get_OPC(x.c) == OPC_SIZECHECK_RANGE) {
        x.line.add(" offset=[%4d,%4d]", static_cast<int8_t>(x.c->op1), static_cast<int8_t>(x.c->op1 >> 8));
    }
}

void add_index_offset(context &x) {
    if (x.quadruple && does(x.c, P_INDEXES) && Get_INDEX_OFFSET(x.c))
        x.line.add("[%+d]", Get_INDEX_OFFSET(x.c));
}

void add_type_test(context &x) {
    const bool late = Is_UnResolve(x.c);
    x.line.add("%-10s    %c", x.name, late ? '*' : ' ');
    if (late || Get_OPC(x.c) == OPC_ANEWARRAY) return;
    jit_assert(cp_resolved(x.cp, x.c->index));
    x.line.add(" %s", x.cp[x.c->index].clazz->name);
}

void add_update(context &x, const char *place) {
    x.line.add("%cop2-%s-%s", array_type_letter(Get_TYPE(x.c)), subop_name_table[Get_SUBOP(x.c)], place);
    if (Get_OPC(x.c) != OPC_XOP2_ARRAY)
        add_field_block(x, ' ', static_cast<const fieldblock *>(x.c->resolved));
}

void add_class_hierarchy_patch(context &x) {
    const methodblock *mb = method_at(x.c->op2);
    x.line.add("%-10s %4d op=%d type=%d  %s %s %s", x.name, x.c->op1, x.c->index, x.c->index2,
               mb->fb.clazz->name, mb->fb.name, mb->fb.signature);
}

void add_memory_copy(context &x) {
    const cattr *c = x.c;
    x.line.add("%-10s type=%d%s  (%c%c%c)", x.name, Get_TYPE(c), c->index ? "  src1 != src3" : "",
               mark(c, CATTR_FROM_NOT_NEGATIVE), mark(c, CATTR_TO_NOT_NEGATIVE),
               mark(c, CATTR_LENGTH_NOT_NEGATIVE));
}

// ---- Arithmetic

template <typename... Op>
constexpr uint64_t subops(Op... op) {
    return (... | (uint64_t{1} << op));
}

uint64_t accepted_subops(int opc) {
    switch (opc) {
        case OPC_IOP1:
            return subops(OP_NEG, OP_I2B, OP_I2C, OP_I2S, OP_ABS, OP_NOT, OP_ROUND, OP_I2Z, OP_I2UB,
                          OP_BOOLNOT);
        case OPC_LOP2:
            return subops(OP_ADD, OP_SUB, OP_MUL, OP_AND, OP_OR, OP_XOR, OP_MAX, OP_MIN, OP_DIV, OP_REM,
                          OP_ROUND);
        case OPC_LOP15:
            return subops(OP_SHL, OP_SHR, OP_USHR);
        case OPC_LOP1:
            return subops(OP_NEG, OP_ABS, OP_ROUND);
        case OPC_FOP2:
            return subops(OP_ADD, OP_SUB, OP_MUL, OP_MAX, OP_MIN, OP_DIV, OP_REM);
        case OPC_FOP1:
            return subops(OP_NEG, OP_ABS);
        case OPC_DOP2:
            return subops(OP_ADD, OP_SUB, OP_MUL, OP_MAX, OP_MIN, OP_IEREM, OP_ATAN2, OP_POW, OP_DIV, OP_REM);
        case OPC_DOP1:
            return subops(OP_NEG, OP_ABS, OP_SIN, OP_COS, OP_TAN, OP_ASIN, OP_ACOS, OP_ATAN, OP_EXP, OP_LOG,
                          OP_SQRT, OP_CEIL, OP_FLOOR, OP_RINT, OP_ROUND);
        default:
            return ~uint64_t{1};
    }
}

void add_arithmetic(context &x) {
    const cattr *c = x.c;
    const int op = Get_SUBOP(c);
    jit_assert(op < N_SUBOPS && (accepted_subops(Get_OPC(c)) >> op & 1));
    x.line.add("%-4s-%-5s", x.name, subop_name_table[op]);
    if (Get_OPC(c) == OPC_IOP1) x.line.add(" (%c)", mark(c, CATTR_NOT_NEGATIVE));
    if (Get_OPC(c) == OPC_IOP2 && (c->attr & (CATTR_NOT_NEGATIVE | CATTR_SECOND_NOT_NEGATIVE))) {
        x.line.add(" (%c%c)", mark(c, CATTR_NOT_NEGATIVE), mark(c, CATTR_SECOND_NOT_NEGATIVE));
    }
}

// ---- By opcode

enum class Form : uint8_t {
    UNKNOWN,
    NAME,        // padded to ten
    NAME_BLANK,  // and a blank
    LOCAL,
    STORE,
    ARITHMETIC,
    INTEGER_ARRAY,
    FIELD,
    COMPARE,
    FP_COMPARE,
    FP_COMPARE_JUMP,
    INVOKE,
    MOVE,
    ARGUMENT_COPY,
    CONDITIONAL_MOVE,
    SPECIAL,
};

struct Row {
    Form form;
    const char *name;
};

const std::array<Row, N_OPCODES> rows = [] {
    std::array<Row, N_OPCODES> rows{};
    const auto set = [&](Form form, std::initializer_list<std::pair<int, const char *>> texts) {
        for (const auto &[opc, name] : texts) rows[opc] = {form, name};
    };
    set(Form::LOCAL, {{OPC_ILOAD, "iload"},
                      {OPC_LLOAD, "lload"},
                      {OPC_FLOAD, "fload"},
                      {OPC_DLOAD, "dload"},
                      {OPC_ALOAD, "aload"}});
    set(Form::STORE, {{OPC_ISTORE, "istore"},
                      {OPC_LSTORE, "lstore"},
                      {OPC_FSTORE, "fstore"},
                      {OPC_DSTORE, "dstore"},
                      {OPC_ASTORE, "astore"}});
    set(Form::ARITHMETIC, {{OPC_IOP2, "iop2"},
                           {OPC_IOP1, "iop1"},
                           {OPC_LOP2, "lop2"},
                           {OPC_LOP15, "lop15"},
                           {OPC_LOP1, "lop1"},
                           {OPC_FOP2, "fop2"},
                           {OPC_FOP1, "fop1"},
                           {OPC_DOP2, "dop2"},
                           {OPC_DOP1, "dop1"}});
    set(Form::INTEGER_ARRAY, {{OPC_IALOAD, "iaload"}, {OPC_IASTORE, "iastore"}});
    set(Form::NAME_BLANK, {{OPC_AALOAD, "aaload"},
                           {OPC_AASTORE, "aastore"},
                           {OPC_LALOAD, "laload"},
                           {OPC_LASTORE, "lastore"},
                           {OPC_FALOAD, "faload"},
                           {OPC_FASTORE, "fastore"},
                           {OPC_DALOAD, "daload"},
                           {OPC_DASTORE, "dastore"},
                           {OPC_ARRAYLENGTH, "ARRAYLENGTH"},
                           {OPC_I2L, "I2L"},
                           {OPC_IRETURN, "ireturn"},
                           {OPC_LRETURN, "lreturn"},
                           {OPC_FRETURN, "freturn"},
                           {OPC_DRETURN, "dreturn"},
                           {OPC_ARETURN, "areturn"}});
    set(Form::NAME,
        {{OPC_ACONST, "ACONST"}, {OPC_ATHROW, "ATHROW"}, {OPC_NEWARRAY, "NEWARRAY"}, {OPC_LCMP2, "LCMP2"},
         {OPC_F2L, "F2L"},       {OPC_D2I, "D2I"},       {OPC_I2F, "I2F"},           {OPC_I2D, "I2D"},
         {OPC_L2I, "L2I"},       {OPC_L2F, "L2F"},       {OPC_L2D, "L2D"},           {OPC_F2D, "F2D"},
         {OPC_D2F, "D2F"},       {OPC_POP, "POP"},       {OPC_POP2, "POP2"},         {OPC_DUP, "DUP"},
         {OPC_DUP2, "DUP2"},     {OPC_DUPX1, "DUPX1"},   {OPC_DUP2X1, "DUP2X1"},     {OPC_DUPX2, "DUPX2"},
         {OPC_DUP2X2, "DUP2X2"}, {OPC_SWAP, "SWAP"}});
    set(Form::NAME, {{OPC_ILOCALCOPY, "ILOCALCOPY"},
                     {OPC_LLOCALCOPY, "LLOCALCOPY"},
                     {OPC_FLOCALCOPY, "FLOCALCOPY"},
                     {OPC_DLOCALCOPY, "DLOCALCOPY"},
                     {OPC_ALOCALCOPY, "ALOCALCOPY"},
                     {OPC_SIZELOAD, "SIZELOAD"},
                     {OPC_TARGETTYPELOAD, "TARGETTYPELOAD"},
                     {OPC_OBJECTLINK, "OBJECTLINK"},
                     {OPC_CLASSTYPECHECK, "CLASSTYPECHECK"},
                     {OPC_SPSET, "SPSET"},
                     {OPC_PINDOWN, "PINDOWN"},
                     {OPC_BASELOAD, "BASELOAD"},
                     {OPC_METHODBLOCKLOAD, "MBLOAD"},
                     {OPC_METHODTABLELOAD, "MTLOAD"},
                     {OPC_AREGCOPY, "AREGCOPY"},
                     {OPC_IREGCOPY, "IREGCOPY"},
                     {OPC_LREGCOPY, "LREGCOPY"},
                     {OPC_FREGCOPY, "FREGCOPY"},
                     {OPC_DREGCOPY, "DREGCOPY"}});
    set(Form::FIELD,
        {{OPC_IGETFIELD, "igetfield"},   {OPC_LGETFIELD, "lgetfield"},   {OPC_FGETFIELD, "fgetfield"},
         {OPC_DGETFIELD, "dgetfield"},   {OPC_AGETFIELD, "agetfield"},   {OPC_IPUTFIELD, "iputfield"},
         {OPC_LPUTFIELD, "lputfield"},   {OPC_FPUTFIELD, "fputfield"},   {OPC_DPUTFIELD, "dputfield"},
         {OPC_APUTFIELD, "aputfield"},   {OPC_IGETSTATIC, "igetstatic"}, {OPC_LGETSTATIC, "lgetstatic"},
         {OPC_FGETSTATIC, "fgetstatic"}, {OPC_DGETSTATIC, "dgetstatic"}, {OPC_AGETSTATIC, "agetstatic"},
         {OPC_IPUTSTATIC, "iputstatic"}, {OPC_LPUTSTATIC, "lputstatic"}, {OPC_FPUTSTATIC, "fputstatic"},
         {OPC_DPUTSTATIC, "dputstatic"}, {OPC_APUTSTATIC, "aputstatic"}});
    set(Form::COMPARE, {{OPC_ICMP1, "ificmp1-"}, {OPC_ICMP2, "ificmp2-"}, {OPC_LCMP2_JMP, "ifLcmp2-"}});
    set(Form::FP_COMPARE, {{OPC_FCMP2, "fcmp2-"}, {OPC_DCMP2, "dcmp2-"}});
    set(Form::FP_COMPARE_JUMP, {{OPC_FCMP2_JMP, "ifFcmp2"}, {OPC_DCMP2_JMP, "ifDcmp2"}});
    set(Form::INVOKE, {{OPC_IINVOKE, "iinvoke"},
                       {OPC_LINVOKE, "linvoke"},
                       {OPC_FINVOKE, "finvoke"},
                       {OPC_DINVOKE, "dinvoke"},
                       {OPC_AINVOKE, "ainvoke"},
                       {OPC_VINVOKE, "vinvoke"},
                       {OPC_ANYINVOKE, "anyinvoke"}});
    set(Form::MOVE, {{OPC_AMOVE, "AMOVE"},
                     {OPC_IMOVE, "IMOVE"},
                     {OPC_FMOVE, "FMOVE"},
                     {OPC_LMOVE, "LMOVE"},
                     {OPC_DMOVE, "DMOVE"}});
    set(Form::ARGUMENT_COPY, {{OPC_IARGCOPY, "IARGCOPY"},
                              {OPC_FARGCOPY, "FARGCOPY"},
                              {OPC_LARGCOPY, "LARGCOPY"},
                              {OPC_DARGCOPY, "DARGCOPY"},
                              {OPC_AARGCOPY, "AARGCOPY"}});
    set(Form::CONDITIONAL_MOVE, {{OPC_ACMOVE_I, "acmove_i"},
                                 {OPC_ICMOVE_I, "icmove_i"},
                                 {OPC_LCMOVE_I, "lcmove_i"},
                                 {OPC_FCMOVE_I, "fcmove_i"},
                                 {OPC_DCMOVE_I, "dcmove_i"}});
    set(Form::SPECIAL, {{OPC_OTHERS, ""},
                        {OPC_ICONST, "iconst"},
                        {OPC_LCONST, "lconst"},
                        {OPC_SCONST, "sconst"},
                        {OPC_FCONST, "FCONST"},
                        {OPC_DCONST, "DCONST"},
                        {OPC_F2I, "f2i"},
                        {OPC_D2L, "d2l"},
                        {OPC_NEW, "new"},
                        {OPC_CHECKCAST, "CHECKCAST"},
                        {OPC_INSTANCEOF, "INSTANCEOF"},
                        {OPC_ANEWARRAY, "ANEWARRAY"},
                        {OPC_MONITOR, "MONITOR"},
                        {OPC_XOP2_FIELD, "field"},
                        {OPC_XOP2_STATIC, "static"},
                        {OPC_XOP2_ARRAY, "array"},
                        {OPC_POPN, "popn"},
                        {OPC_IINC, "iinc"},
                        {OPC_MULTIANEWARRAY, "multianewarray"},
                        {OPC_SWITCH, "switch-"},
                        {OPC_LDCTABLE, "ldctable"},
                        {OPC_JSR, "jsr"},
                        {OPC_ACMP1, "ifacmp1-"},
                        {OPC_ACMP2, "ifacmp2-"},
                        {OPC_GOTO, "goto"},
                        {OPC_ELOAD, "eload"},
                        {OPC_ESTORE, "estore"},
                        {OPC_EADDR, "eaddr-"},
                        {OPC_EALOAD, "eaload-"},
                        {OPC_EASTORE, "eastore-"},
                        {OPC_STLD, "stld"},
                        {OPC_MEMSET, "memset"},
                        {OPC_NULLCHECK, "NULLCHECK"},
                        {OPC_SIZECHECK, "SIZECHECK"},
                        {OPC_SIZECHECK_RANGE, "SIZECHECK_R"},
                        {OPC_MEMCOPY, "MEMCOPY"},
                        {OPC_CHA_PATCH, "cha_patch"},
                        {OPC_METHODBLOCKCHECK, "if check_mb-"},
                        {OPC_MTADDRESSCHECK, "if check_cb-"},
                        {OPC_SYNCENTER, "syncenter"},
                        {OPC_SYNCEXIT, "syncexit"},
                        {OPC_CLSINITIALIZE, "CLSINIT"},
                        {OPC_CLSRESOLVE, "CLSRESOLVE"}});
    return rows;
}();

void add_special(context &x) {
    const cattr *c = x.c;
    text_line &line = x.line;
    switch (Get_OPC(c)) {
        case OPC_OTHERS:
            return add_others(x);
        case OPC_ICONST:
            return line.add("%-10s %4d", x.name, Get_IMM32(c));
        case OPC_LCONST:
            return line.add("%-10s %8x ", x.name, Get_IMM32(c));
        case OPC_SCONST:
            return add_string_constant(x);
        case OPC_FCONST:
        case OPC_DCONST:
            return add_fp_constant(x);
        case OPC_F2I:
        case OPC_D2L:
            jit_assert(Get_SUBOP(c) == OP_ROUND || Get_SUBOP(c) == (Get_OPC(c) == OPC_F2I ? OP_F2I : OP_D2L));
            return line.add("%-10s", subop_name_table[Get_SUBOP(c)]);
        case OPC_NEW:
            return add_new(x);
        case OPC_CHECKCAST:
        case OPC_INSTANCEOF:
        case OPC_ANEWARRAY:
            return add_type_test(x);
        case OPC_MONITOR:
            jit_assert(Get_TYPE(c) <= MONITOR_OP_EXIT);
            return line.add("MONITOR-%s", Get_TYPE(c) == MONITOR_OP_ENTER ? "enter" : "exit");
        case OPC_XOP2_FIELD:
        case OPC_XOP2_STATIC:
        case OPC_XOP2_ARRAY:
            return add_update(x, x.name);
        case OPC_POPN:
            return line.add("%-10s %4d %c", x.name, c->index, Get_TYPE(c) ? 'c' : ' ');
        case OPC_IINC:
            return line.add("%-10s %4d %s %4d", x.name, Get_IINC_INDEX(c), dead_store_text(c),
                            Get_IINC_VALUE(c));
        case OPC_MULTIANEWARRAY:
            return line.add("%-10s %4d dim=%4d", x.name, c->index, c->index2);
        case OPC_SWITCH:
            return add_switch(x);
        case OPC_LDCTABLE:
            return add_constant_table(x);
        case OPC_JSR:
            return add_jsr(x);
        case OPC_ACMP1:
            return add_null_compare(x);
        case OPC_ACMP2:
            return line.add("%-8s%-2s %4d", x.name, equality_text(Get_COMPARE(c)), Get_XCMP_TARGET(c));
        case OPC_GOTO:
            return add_goto(x);
        case OPC_ELOAD:
            return line.add("%-10s %4d  offset=%4d", x.name, c->index2, static_cast<int16_t>(c->index));
        case OPC_ESTORE:
            return line.add("%-10s %4d %s", x.name, c->index2, dead_store_text(c));
        case OPC_EADDR:
        case OPC_EALOAD:
        case OPC_EASTORE:
            return add_element_operation(x);
        case OPC_STLD:
            return line.add("%-10s %4d type=%4d %s", x.name, c->index, Get_STLD_TYPE(c),
                            c->index2 & 1 ? "pindown" : "");
        case OPC_MEMSET:
            return line.add("%-10s val=%4d type=%4d", x.name, c->op1, Get_TYPE(c));
        case OPC_NULLCHECK:
            return line.add("%-10s%s", x.name, c->quadruple.quad_flags2 & QF2_NULLCHECK ? "c" : " ");
        case OPC_SIZECHECK:
        case OPC_SIZECHECK_RANGE:
            return add_size_check(x);
        case OPC_MEMCOPY:
            return add_memory_copy(x);
        case OPC_CHA_PATCH:
            return add_class_hierarchy_patch(x);
        case OPC_METHODBLOCKCHECK:
        case OPC_MTADDRESSCHECK:
            return add_method_check(x, "");
        case OPC_SYNCENTER:
            return add_sync_enter(x);
        case OPC_SYNCEXIT:
            return line.add("%-10s %4d id=%d", x.name, c->index2, c->index);
        case OPC_CLSINITIALIZE:
            return line.add("%-10s %s%s", x.name, reinterpret_cast<const ClassClass *>(Get_IMM32(c))->name,
                            c->quadruple.quad_flags2 & QF2_AFTER_ALLOCATION ? " (S)" : "");
        default:  // OPC_CLSRESOLVE
            return line.add("%-10s {%s}", x.name, reinterpret_cast<const char *>(Get_IMM32(c)));
    }
}

}  // namespace

void add_operation_text(text_line &line, const methodinformation *minfo, int bb, const cp_item *cp,
                        const cattr *c, bool is_pre) {
    const int opc = Get_OPC(c);
    const Row row = opc < N_OPCODES ? rows[opc] : Row{};
    context x{line, minfo, bb, cp, c, is_pre, Is_quadruple_minfo(minfo), row.name};
    switch (row.form) {
        case Form::UNKNOWN:
            std::fprintf(stderr, "Unknown OPC=%d\n", opc);
            assertion_failed("opcode with a text", __FILE__, __LINE__);
        case Form::NAME:
            return line.add("%-10s", row.name);
        case Form::NAME_BLANK:
            line.add("%-10s ", row.name);
            return add_index_offset(x);
        case Form::LOCAL:
            if (x.quadruple) return line.add("%-10s ", row.name);
            return line.add("%-10s %4d %s", row.name, Get_XLOAD_INDEX(c), opc == OPC_LLOAD ? " " : "");
        case Form::STORE:
            if (x.quadruple) return line.add("%-10s ", row.name);
            if (opc == OPC_LSTORE)
                return line.add("%-10s %4d%s", " lstore", Get_XSTORE_INDEX(c), dead_store_text(c));
            return line.add("%-10s %4d %s", row.name, Get_XSTORE_INDEX(c), dead_store_text(c));
        case Form::ARITHMETIC:
            return add_arithmetic(x);
        case Form::INTEGER_ARRAY: {
            static const char *const kinds[] = {"?", "i", "a", "b", "s", "c", "ub"};
            const int last = opc == OPC_IALOAD ? IALOAD_OP_UB : IALOAD_OP_C;
            jit_assert(Get_TYPE(c) >= IALOAD_OP_I && Get_TYPE(c) <= last);
            line.add("%-10s ", (std::string(row.name) + "-" + kinds[Get_TYPE(c)]).c_str());
            return add_index_offset(x);
        }
        case Form::FIELD:
            if (opc <= OPC_APUTFIELD) {
                line.add("%-10s ", row.name);
                return add_field(x, Get_XGETFIELD_INDEX(c));
            }
            line.add("%-10s", row.name);
            return add_field(x, Get_XGETSTATIC_INDEX(c));
        case Form::COMPARE:
            return line.add("%-8s%-3s %4d", row.name, compare_text(Get_COMPARE(c)), Get_XCMP_TARGET(c));
        case Form::FP_COMPARE:
            return line.add("%-6s%-2s", row.name,
                            Get_COMPARE(c) <= JMP_GE ? compare_text(Get_COMPARE(c)) : "??");
        case Form::FP_COMPARE_JUMP:
            return line.add("%-7s%c-%-3s %4d", row.name,
                            c->index2 == JMP_GT   ? 'g'
                            : c->index2 == JMP_LT ? 'l'
                                                  : '?',
                            compare_text(Get_COMPARE(c)), Get_XCMP_TARGET(c));
        case Form::INVOKE:
            return add_invoke(x);
        case Form::MOVE:
            return line.add("%-10s %d <- %d", row.name, GET_DEST(c), GET_SRC1(c));
        case Form::ARGUMENT_COPY:
            return line.add("%-10s    %d", row.name, dest_cattr(c)->u.d.data_pair.second);
        case Form::CONDITIONAL_MOVE:
            return line.add("%-8s-%-3s", row.name, compare_text(Get_COMPARE(c)));
        case Form::SPECIAL:
            return add_special(x);
    }
}
