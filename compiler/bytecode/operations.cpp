// Translates the instructions that compute, move and jump. Those that name a constant-pool entry stand in
// references.cpp.
//
// Most instructions become one operation and are a row of a table. A few idioms are folded on the way:
// operators on two constants, additions of a constant to a local, `dup` of a value that can be loaded again.

#include <sched.h>

#include <array>

#include "bytecode/traversal.h"
#include "ir/int_fold.h"
#include "ir/signature.h"

namespace {

enum class Form : uint8_t {
    SPECIAL,        // see translate
    PLAIN,          // `type` and `index` as they stand in the table
    ARRAY,          // the same, an array access
    CONSTANT,       // `index` is the encoded constant
    LOCAL,          // load or store of local `index`
    LOCAL_OPERAND,  // the local stands behind the opcode
    INT_OPERATOR,
    COMPARE_JUMP,
};

struct Row {
    Form form = Form::SPECIAL;
    Opcode opc = OPC_OTHERS;
    uint8_t type = 0;
    int16_t index = 0;
};

constexpr std::array<Row, 256> make_rows() {
    std::array<Row, 256> rows{};
    const Opcode loads[] = {OPC_ILOAD, OPC_LLOAD, OPC_FLOAD, OPC_DLOAD, OPC_ALOAD};
    const Opcode stores[] = {OPC_ISTORE, OPC_LSTORE, OPC_FSTORE, OPC_DSTORE, OPC_ASTORE};
    for (int type = 0; type < 5; ++type) {
        rows[opc_iload + type] = {Form::LOCAL_OPERAND, loads[type]};
        rows[opc_istore + type] = {Form::LOCAL_OPERAND, stores[type]};
        for (int16_t local = 0; local < 4; ++local) {
            rows[opc_iload_0 + 4 * type + local] = {Form::LOCAL, loads[type], 0, local};
            rows[opc_istore_0 + 4 * type + local] = {Form::LOCAL, stores[type], 0, local};
        }
    }
    rows[opc_aload_0_quick] = {Form::LOCAL, OPC_ALOAD, 0, 0};

    for (int16_t value = -1; value <= 5; ++value) {
        rows[opc_iconst_0 + value] = {Form::CONSTANT, OPC_ICONST, 0, value};
    }
    rows[opc_aconst_null] = {Form::CONSTANT, OPC_ACONST};
    for (int16_t value = 0; value <= 1; ++value) {
        rows[opc_lconst_0 + value] = {Form::CONSTANT, OPC_LCONST, 0, static_cast<int16_t>(-value)};
        rows[opc_dconst_0 + value] = {Form::CONSTANT, OPC_DCONST, 0, static_cast<int16_t>(-value)};
    }
    for (int16_t value = 0; value <= 2; ++value) {
        rows[opc_fconst_0 + value] = {Form::CONSTANT, OPC_FCONST, 0, static_cast<int16_t>(-value)};
    }

    rows[opc_iaload] = {Form::ARRAY, OPC_IALOAD, IALOAD_OP_I};
    rows[opc_laload] = {Form::ARRAY, OPC_LALOAD};
    rows[opc_faload] = {Form::ARRAY, OPC_FALOAD};
    rows[opc_daload] = {Form::ARRAY, OPC_DALOAD};
    rows[opc_aaload] = {Form::ARRAY, OPC_AALOAD, IALOAD_OP_A};
    rows[opc_baload] = {Form::ARRAY, OPC_IALOAD, IALOAD_OP_B};
    rows[opc_caload] = {Form::ARRAY, OPC_IALOAD, IALOAD_OP_C};
    rows[opc_saload] = {Form::ARRAY, OPC_IALOAD, IALOAD_OP_S};
    rows[opc_iastore] = {Form::ARRAY, OPC_IASTORE, IALOAD_OP_I};
    rows[opc_lastore] = {Form::ARRAY, OPC_LASTORE};
    rows[opc_fastore] = {Form::ARRAY, OPC_FASTORE};
    rows[opc_dastore] = {Form::ARRAY, OPC_DASTORE};
    rows[opc_aastore] = {Form::ARRAY, OPC_AASTORE, IALOAD_OP_A};
    rows[opc_bastore] = {Form::ARRAY, OPC_IASTORE, IALOAD_OP_B};
    rows[opc_castore] = {Form::ARRAY, OPC_IASTORE, IALOAD_OP_C};
    rows[opc_sastore] = {Form::ARRAY, OPC_IASTORE, IALOAD_OP_S};

    rows[opc_nop] = {Form::PLAIN, OPC_OTHERS, OTHERS_OP_NOP};
    rows[opc_pop] = {Form::PLAIN, OPC_POP};
    rows[opc_pop2] = {Form::PLAIN, OPC_POP2};
    rows[opc_dup_x1] = {Form::PLAIN, OPC_DUPX1};
    rows[opc_dup_x2] = {Form::PLAIN, OPC_DUPX2};
    rows[opc_dup2] = {Form::PLAIN, OPC_DUP2};
    rows[opc_dup2_x1] = {Form::PLAIN, OPC_DUP2X1};
    rows[opc_dup2_x2] = {Form::PLAIN, OPC_DUP2X2};
    rows[opc_swap] = {Form::PLAIN, OPC_SWAP};

    const Opcode operators[] = {OPC_IOP2, OPC_LOP2, OPC_FOP2, OPC_DOP2};
    const SubOp arithmetic[] = {OP_ADD, OP_SUB, OP_MUL, OP_DIV, OP_REM};
    for (int op = 0; op < 5; ++op) {
        for (int type = 0; type < 4; ++type) {
            rows[opc_iadd + 4 * op + type] = {type == 0 ? Form::INT_OPERATOR : Form::PLAIN, operators[type],
                                              0, static_cast<int16_t>(arithmetic[op])};
        }
    }
    const SubOp bits[] = {OP_SHL, OP_SHR, OP_USHR, OP_AND, OP_OR, OP_XOR};
    for (int op = 0; op < 6; ++op) {
        const auto index = static_cast<int16_t>(bits[op]);
        rows[opc_ishl + 2 * op] = {Form::INT_OPERATOR, OPC_IOP2, 0, index};
        rows[opc_lshl + 2 * op] = {Form::PLAIN, op < 3 ? OPC_LOP15 : OPC_LOP2, 0, index};
    }
    rows[opc_ineg] = {Form::PLAIN, OPC_IOP1, 0, OP_NEG};
    rows[opc_lneg] = {Form::PLAIN, OPC_LOP1, 0, OP_NEG};
    rows[opc_fneg] = {Form::PLAIN, OPC_FOP1, 0, OP_NEG};
    rows[opc_dneg] = {Form::PLAIN, OPC_DOP1, 0, OP_NEG};

    for (int i = 0; i <= opc_d2f - opc_i2l; ++i) {
        rows[opc_i2l + i] = {Form::PLAIN, static_cast<Opcode>(OPC_I2L + i)};
    }
    rows[opc_f2i].index = OP_F2I;
    rows[opc_d2l].index = OP_D2L;
    rows[opc_i2b] = {Form::PLAIN, OPC_IOP1, 0, OP_I2B};
    rows[opc_i2c] = {Form::PLAIN, OPC_IOP1, 0, OP_I2C};
    rows[opc_i2s] = {Form::PLAIN, OPC_IOP1, 0, OP_I2S};
    // The compare kind says on which side an unordered comparison falls.
    rows[opc_lcmp] = {Form::PLAIN, OPC_LCMP2};
    rows[opc_fcmpl] = {Form::PLAIN, OPC_FCMP2, 0, JMP_LT};
    rows[opc_fcmpg] = {Form::PLAIN, OPC_FCMP2, 0, JMP_GT};
    rows[opc_dcmpl] = {Form::PLAIN, OPC_DCMP2, 0, JMP_LT};
    rows[opc_dcmpg] = {Form::PLAIN, OPC_DCMP2, 0, JMP_GT};

    const JumpKind kinds[] = {JMP_EQ, JMP_NE, JMP_LT, JMP_GE, JMP_GT, JMP_LE};
    for (int i = 0; i < 6; ++i) {
        const auto kind = static_cast<int16_t>(kinds[i]);
        const Row one{Form::COMPARE_JUMP, OPC_ICMP1, 0, kind}, two{Form::COMPARE_JUMP, OPC_ICMP2, 0, kind};
        rows[opc_ifeq + i] = rows[opc_ifeq_quick_taken + 2 * i] = rows[opc_ifeq_quick_nottaken + 2 * i] = one;
        rows[opc_if_icmpeq + i] = rows[opc_if_icmpeq_quick_taken + 2 * i] =
            rows[opc_if_icmpeq_quick_nottaken + 2 * i] = two;
    }
    rows[opc_if_acmpeq] = {Form::COMPARE_JUMP, OPC_ACMP2, 0, JMP_EQ};
    rows[opc_if_acmpne] = {Form::COMPARE_JUMP, OPC_ACMP2, 0, JMP_NE};
    rows[opc_ifnull] = {Form::COMPARE_JUMP, OPC_ACMP1, ACMP1_OP_NULL, JMP_EQ};
    rows[opc_ifnonnull] = {Form::COMPARE_JUMP, OPC_ACMP1, ACMP1_OP_NULL, JMP_NE};

    for (int type = 0; type < 5; ++type) {
        rows[opc_ireturn + type] = {Form::PLAIN, static_cast<Opcode>(OPC_IRETURN + type)};
    }
    rows[opc_return] = {Form::PLAIN, OPC_OTHERS, OTHERS_OP_RETURN};
    rows[opc_arraylength] = {Form::PLAIN, OPC_ARRAYLENGTH};
    rows[opc_monitorenter] = {Form::PLAIN, OPC_MONITOR, MONITOR_OP_ENTER};
    rows[opc_monitorexit] = {Form::PLAIN, OPC_MONITOR, MONITOR_OP_EXIT};
    rows[opc_breakpoint] = {Form::PLAIN, OPC_OTHERS, OTHERS_OP_BREAKPOINT};
    return rows;
}

constexpr std::array<Row, 256> rows = make_rows();

// ---- Locals

void note_local_written(const traversal &t, int local) {
    if (local == 0) t.minfo->method_attrib |= Method_Attr_update_this_object;
}

// References are words like integers.
char kind_of(char type) { return is_fp_type(type) || is_wide_type(type) ? type : 'I'; }

// The kind of the parameter that begins in the local, or 0.
char kind_of_parameter(const methodblock *mb, int local) {
    int word = !is_static(mb);
    if (local < word) return 'I';
    for (char type : parameters(mb->fb.signature)) {
        if (word >= local) return word == local ? kind_of(type) : 0;
        word += 1 + is_wide_type(type);
    }
    return 0;
}

// Where the operations find what the bytecode keeps in the local, as values of this kind. Parameters stay
// where they are, and behind the last one lies the return address: what takes their place later, and is of
// another kind, gets a place behind all locals. A running loop brings its floats and doubles there, since the
// interpreter's locals may hold an int now and a double later.
int place_of(traversal &t, int local, char kind) {
    const methodblock *mb = t.mb;
    const bool moves = Is_transfer_point_minfo(t.minfo)
                           ? is_fp_type(kind)
                           : local < mb->args_size && kind_of_parameter(mb, local) != kind;
    t.values_move |= moves;
    return moves ? mb->nlocals + local : local;
}

bool translate_local(traversal &t, int pc, Opcode opc, int local) {
    const char *pushed = opcode_table[opc].pushes;
    const char kind = kind_of(*pushed ? *pushed : *opcode_table[opc].pops);
    if (local + is_wide_type(kind) >= t.minfo->nlocals) return false;
    cattr *c = add_cattr(t, pc, opc);
    if (Is_store_cattr(c)) {
        const single_jsr_t &jsr = t.scan.single_jsr;
        if (jsr.convertible && pc == jsr.entry) {
            print_debugfile_minfo(t.minfo, "ASTORE -> NOP\n");
            Set_OPC(c, OPC_OTHERS);
            Set_TYPE(c, OTHERS_OP_NOP);
            return true;
        }
        note_local_written(t, local);
    }
    const int place = place_of(t, local, kind);
    c->index = place;
    return place + t.mb->args_size < UINT16_MAX;
}

void add_iinc(traversal &t, int pc, int local, int value) {
    cattr *c = add_cattr(t, pc, OPC_IINC);
    c->index = place_of(t, local, 'I');
    c->index2 = value;
    t.bb->attr |= BBATTR_INCREMENT;
    note_local_written(t, local);
}

// ---- Folding of integer operators

bool is_iconst(const cattr *c) { return Get_OPC(c) == OPC_ICONST; }
bool is_iload(const cattr *c) { return Get_OPC(c) == OPC_ILOAD; }

// Length of the instruction at pc when it stores into `local` and belongs to the same block, else 0. The
// longer form of a store that has a short one is not looked for.
int length_of_store(const traversal &t, int pc, int local) {
    if (pc >= t.mb->code_length || get_bit(t.scan.bv_bbstart, pc)) return 0;
    if (local < 4) return t.code[pc] == opc_istore_0 + local ? 1 : 0;
    return t.code[pc] == opc_istore && t.code[pc + 1] == local ? 2 : 0;
}

// local = local + constant. Returns the length of the operator and the store, or 0.
int fold_increment(traversal &t, int pc, int op) {
    const cattr *first = t.bb->code[t.idx - 2], *second = t.bb->code[t.idx - 1];
    int local, value;
    if (is_iload(first) && is_iconst(second) && (op == OP_ADD || op == OP_SUB)) {
        local = Get_XLOAD_INDEX(first);
        value = Get_IMM32(second);
        if (value < -0x7fff || value > 0x7fff) return 0;
    } else if (is_iconst(first) && is_iload(second) && op == OP_ADD) {
        local = Get_XLOAD_INDEX(second);
        value = Get_IMM32(first);
        if (value < -0x8000 || value > 0x7fff) return 0;
    } else {
        return 0;
    }
    const int store = length_of_store(t, pc + 1, local);
    if (store == 0) return 0;

    const int increment = op == OP_SUB ? -value : value;
    if (is_iload(first)) {
        print_debugfile_minfo(t.minfo, "ILOAD %d, ICONST %d %s ISTORE %d-> IINC %d %d\n", local, value,
                              subop_name_table[op], local, local, increment);
    } else {
        print_debugfile_minfo(t.minfo, "ICONST %d, ILOAD %d %s ISTORE %d-> IINC %d %d\n", value, local,
                              subop_name_table[op], local, local, increment);
    }
    const int start = first->bytecode_index;
    t.idx -= 2;
    add_iinc(t, start, local, increment);
    t.pc2bb[pc] = t.pc2bb[pc + 1] = {t.bb_no, t.idx - 1};  // an exception range may end at the store
    return 1 + store;
}

int translate_int_operator(traversal &t, int pc, int op) {
    if (t.idx >= 2) {
        cattr *first = t.bb->code[t.idx - 2];
        const cattr *second = t.bb->code[t.idx - 1];
        int32_t result;
        if (is_iconst(first) && is_iconst(second) &&
            fold_iop2_iconst(op, Get_IMM32(first), Get_IMM32(second), &result)) {
            print_debugfile_minfo(t.minfo, "ICONST %d, ICONST %d %s -> ICONST %d\n", Get_IMM32(first),
                                  Get_IMM32(second), subop_name_table[op], result);
            Set_IMM32(first, result);
            --t.idx;
            return 1;
        }
        if (const int length = fold_increment(t, pc, op)) return length;
    }
    add_cattr(t, pc, OPC_IOP2)->index = op;
    return 1;
}

// A value that the operation before has just loaded is loaded once more.
void translate_dup(traversal &t, int pc) {
    if (t.idx > 0) {
        const cattr *previous = t.bb->code[t.idx - 1];
        const int opc = Get_OPC(previous);
        if (opc == OPC_ILOAD || opc == OPC_ICONST || opc == OPC_FLOAD || opc == OPC_ALOAD ||
            opc == OPC_ACONST) {
            print_debugfile_minfo(t.minfo, "XXX DUP -> XXX XXX\n");
            *add_cattr(t, pc, OPC_DUP) = *previous;
            return;
        }
    }
    add_cattr(t, pc, OPC_DUP);
}

// ---- Jumps

// Gives the jump that has just been made its target.
void aim_jump(traversal &t, int pc, int32_t offset) {
    cattr *c = t.bb->code[t.idx - 1];
    const bool integer_compare = Get_OPC(c) == OPC_ICMP1 || Get_OPC(c) == OPC_ICMP2;
    const int target = pc + offset;
    if (offset > 0) {
        add_forward_jump(t, t.bb_no, t.idx - 1);
        c->op1 = target;
        if (!integer_compare) t.prefer_next = true;
        return;
    }
    c->op1 = t.pc2bb[target].bb_no;
    bbattribute *target_bb = t.minfo->bb_table[c->op1];
    if (!integer_compare) target_bb->attr |= BBATTR_PREFER_TARGET;
    const bool transfer_point = Is_transfer_point_minfo(t.minfo) && t.minfo->tpentry.code == t.code + pc;
    if (transfer_point) t.minfo->tpentry = {t.code + pc, t.bb, target_bb, 0, {0, 0}, -1};
    add_backward_branch(&t.regions, pc, target, transfer_point);
}

void translate_jsr(traversal &t, int pc, int32_t offset) {
    const bool convert = t.scan.single_jsr.convertible;
    if (convert)
        print_debugfile_minfo(t.minfo, t.code[pc] == opc_jsr ? "JSR -> GOTO %d\n" : "JSR_W -> GOTO %d\n",
                              pc + offset);
    add_cattr(t, pc, convert ? OPC_GOTO : OPC_JSR);
    aim_jump(t, pc, offset);
}

bool translate_ret(traversal &t, int pc, int local) {
    if (t.scan.single_jsr.convertible) {
        const int target = t.scan.single_jsr.return_point;
        print_debugfile_minfo(t.minfo, "RET -> GOTO %d\n", target);
        add_cattr(t, pc, OPC_GOTO)->op1 = target;
        add_forward_jump(t, t.bb_no, t.idx - 1);
        return true;
    }
    if (local >= t.minfo->nlocals) return false;
    add_cattr(t, pc, OPC_OTHERS, OTHERS_OP_RET)->index = place_of(t, local, 'I');
    return true;
}

void add_switch_entry(traversal &t, int pc, int32_t offset) {
    jit_assert(t.n_jmp_table < t.minfo->n_jmp_table);
    const int entry = t.n_jmp_table++;
    if (offset > 0) {
        add_forward_jump(t, -entry, 0);
        t.minfo->jmp_table[entry] = pc + offset;
    } else {
        t.minfo->jmp_table[entry] = t.pc2bb[pc + offset].bb_no;
        t.minfo->contents |= CONTENTS_SWITCH_BACK;
    }
}

void translate_switch(traversal &t, int pc) {
    const switch_operands sw = read_switch(t.code, pc);
    cattr *c = add_cattr(t, pc, OPC_SWITCH, sw.is_table ? SWITCH_OP_TABLE : SWITCH_OP_LOOKUP);
    if (sw.is_table) {
        c->op1 = sw.low;
        c->op2 = sw.high;
    } else {
        c->op1 = sw.n;
        c->op2 = reinterpret_cast<int32_t>(sw.base);
        print_debugfile_minfo(t.minfo, "target=%d, npairs=%d, bcode_len=%d\n", sw.default_offset(), c->op1,
                              static_cast<int>(bytecode_length(t.code, pc)));
    }
    c->index32 = t.n_jmp_table;
    add_switch_entry(t, pc, sw.default_offset());
    for (uint32_t i = 0; i < sw.n; ++i) add_switch_entry(t, pc, sw.offset(i));
}

int translate_wide(traversal &t, int pc) {
    const int modified = t.code[pc + 1], local = read_u2(t.code + pc + 2);
    if (modified == opc_iinc) {
        if (local >= t.minfo->nlocals) return 0;
        add_iinc(t, pc + 1, local, read_s2(t.code + pc + 4));
        return 6;
    }
    const bool done = modified == opc_ret ? translate_ret(t, pc + 1, local)
                                          : translate_local(t, pc + 1, rows[modified].opc, local);
    return done ? 4 : 0;
}

// ---- The table's rows

int translate_row(traversal &t, int pc, const Row &row) {
    const uint8_t *at = t.code + pc;
    const int length = bytecode_length_table[*at];
    switch (row.form) {
        case Form::LOCAL:
            return translate_local(t, pc, row.opc, row.index) ? length : 0;
        case Form::LOCAL_OPERAND:
            return translate_local(t, pc, row.opc, at[1]) ? length : 0;
        case Form::INT_OPERATOR:
            return translate_int_operator(t, pc, row.index);
        case Form::COMPARE_JUMP:
            add_cattr(t, pc, row.opc)->index = row.index;
            if (*at >= opc_ifeq_quick_taken && *at <= opc_if_icmple_quick_nottaken) {
                if ((*at - opc_ifeq_quick_taken) & 1) {
                    t.bb->attr2 |= BBATTR2_NOT_TAKEN;
                } else {
                    t.bb->attr |= BBATTR_PREFER_TARGET;
                }
            }
            aim_jump(t, pc, read_s2(at + 1));
            return length;
        case Form::CONSTANT: {
            cattr *c = add_cattr(t, pc, row.opc);
            Set_IMM32(c, row.index);
            if (row.opc == OPC_LCONST) Set_LCONST_INT(c);
            return length;
        }
        case Form::ARRAY:
            t.bb->attr |= BBATTR_ARRAY_ACCESS;
            if (row.opc == OPC_AASTORE) {
                ++t.n_type_checks;
                t.minfo->contents |= CONTENTS_REFERENCE_STORE;
            }
            [[fallthrough]];
        default:
            add_cattr(t, pc, row.opc, row.type)->index = row.index;
            return length;
    }
}

// Methods of such instructions alone have no effect at all.
bool may_be_useless(const traversal &t, int opcode) {
    const int opc = t.idx > 0 ? Get_OPC(t.bb->code[t.idx - 1]) : OPC_OTHERS;
    switch (rows[opcode].form) {
        case Form::LOCAL:
        case Form::LOCAL_OPERAND:
            return opc != OPC_OTHERS;  // not the store of a return address
        case Form::CONSTANT:
            return opc == OPC_ICONST || opc == OPC_LCONST;
        default:
            break;
    }
    if (opcode >= opc_bipush && opcode <= opc_ldc2_w) return opc == OPC_ICONST || opc == OPC_LCONST;
    return opcode == opc_lneg || opcode == opc_return;
}

int translate_special(traversal &t, int pc) {
    const uint8_t *at = t.code + pc;
    const int length = bytecode_length_table[*at];
    switch (*at) {
        case opc_bipush:
            Set_IMM32(add_cattr(t, pc, OPC_ICONST), static_cast<int8_t>(at[1]));
            return length;
        case opc_sipush:
            Set_IMM32(add_cattr(t, pc, OPC_ICONST), read_s2(at + 1));
            return length;
        case opc_dup:
            translate_dup(t, pc);
            return length;
        case opc_iinc:
            if (at[1] >= t.minfo->nlocals) return 0;
            add_iinc(t, pc, at[1], static_cast<int8_t>(at[2]));
            return length;
        case opc_goto:
        case opc_goto_w:
            add_cattr(t, pc, OPC_GOTO);
            aim_jump(t, pc, *at == opc_goto ? read_s2(at + 1) : read_s4(at + 1));
            return length;
        case opc_jsr:
        case opc_jsr_w:
            translate_jsr(t, pc, *at == opc_jsr ? read_s2(at + 1) : read_s4(at + 1));
            return length;
        case opc_ret:
            return translate_ret(t, pc, at[1]) ? length : 0;
        case opc_tableswitch:
        case opc_lookupswitch:
            translate_switch(t, pc);
            return bytecode_length(t.code, pc);
        case opc_wide:
            return translate_wide(t, pc);
        case opc_newarray:
            add_cattr(t, pc, OPC_NEWARRAY)->index = at[1];
            return length;
        case opc_athrow:
            add_cattr(t, pc, OPC_ATHROW);
            t.minfo->contents |= CONTENTS_ATHROW;
            t.regions.last_athrow = pc;
            return length;
        case opc_invokeignored_quick:
            add_cattr(t, pc, OPC_POPN, at[2] == 1)->index = at[1];
            return length;
        case opc_nonnull_quick:
            add_cattr(t, pc, OPC_POPN, 1)->index = 1;
            return length;
        default:
            return translate_reference(t, pc);
    }
}

}  // namespace

void add_forward_jump(traversal &t, int bb, int index) {
    jit_assert(t.n_forward < t.scan.n_fwd_jmp);
    t.forward[t.n_forward++] = {bb, index};
}

int translate(traversal &t, int pc) {
    while (t.code[pc] == opc_being_rewritten) sched_yield();
    const int opcode = t.code[pc];
    const Row &row = rows[opcode];
    const int length = row.form == Form::SPECIAL ? translate_special(t, pc) : translate_row(t, pc, row);
    t.useless = t.useless && may_be_useless(t, opcode);
    return length;
}
