// One operation, one line: where it stands, its quadruple operands, its text.

#include <algorithm>
#include <cstdarg>
#include <cstring>

#include "dump/text.h"
#include "ir/effects.h"

void text_line::add(const char *format, ...) {
    char buffer[1024];
    va_list args;
    va_start(args, format);
    const int n = std::vsnprintf(buffer, sizeof buffer, format, args);
    va_end(args);
    if (n < static_cast<int>(sizeof buffer)) {
        text += buffer;
        return;
    }
    const size_t end = text.size();
    text.resize(end + n + 1);
    va_start(args, format);
    std::vsnprintf(text.data() + end, n + 1, format, args);
    va_end(args);
    text.resize(end + n);
}

// ---- Quadruple operands

// Liveness or meantime results exist, so each operand shows them.
static bool has_use_marks(const methodinformation *minfo) {
    return !(Is_no_livevar_minfo(minfo) && Is_no_meantime_minfo(minfo));
}

static void add_use_marks(text_line &line, const methodinformation *minfo, const dunit *operand) {
    const MemClass memclass = Get_memclass_dunit(operand);
    const uint16_t tag = tag_dunit(operand);
    if (memclass == MC_LOCAL || memclass == MC_ARGUMENT) {
        char meantime[8] = "  ";
        if (Is_no_meantime_minfo(minfo)) {
        } else if (operand->next_use == MEANTIME_NONE) {
            std::strcpy(meantime, " -");
        } else if (operand->next_use == MEANTIME_FAR) {
            std::strcpy(meantime, " +");
        } else {
            std::snprintf(meantime, sizeof meantime, " %d", operand->next_use);
        }
        const char mark = Get_lastuse_tag(tag) ? 'L' : tag & TAG_CALLDOM ? 'C' : ' ';
        line.add("(%c%.2s)", mark, meantime);
    } else {
        line.add("     ");
    }
    if (memclass == MC_LOCAL) {
        line.add("(%c %02X)", tag & TAG_MASK_VALID ? 'D' : ' ', operand->reg_mask);
    } else {
        line.add("      ");
    }
}

static void add_value(text_line &line, const cattr *c, const dunit *operand) {
    const int data = data_dunit(operand), imm32 = Get_IMM32(c);
    switch (static_cast<int>(Get_memclass_dunit(operand))) {
        case 8:
            line.add("   ");
            break;
        case MC_NEG_LITERAL:
            line.add("%-3d", -data);
            break;
        case MC_ARGUMENT:
            line.add("%-3d", operand->u.d.data_pair.first);
            break;
        case MC_IdxLITERAL:
        case MC_IMM_LITERAL: {
            const QuadType type = Get_type_dunit(operand);
            if (type == QTYPE_INT) {
                line.add("%-3d", imm32);
            } else if (is_fp_type(type) && imm32 == 0) {
                line.add("???");
            } else if (type == QTYPE_DOUBLE) {
                line.add("%g", *reinterpret_cast<const double *>(imm32));
            } else if (type == QTYPE_FLOAT) {
                line.add("%g", *reinterpret_cast<const float *>(imm32));
            } else {
                line.add("%8x", imm32);
            }
            break;
        }
        default:
            line.add("%-3d", data);
    }
}

static std::string operand_text(const methodinformation *minfo, const cattr *c, const dunit *operand) {
    text_line line;
    const MemClass memclass = Get_memclass_dunit(operand);
    if (memclass == MC_NOT_USE) return {};
    const uint16_t tag = tag_dunit(operand);
    line.add(" %c", tag & TAG_FROM_MEMORY ? 'm' : ' ');
    if (has_use_marks(minfo)) add_use_marks(line, minfo, operand);
    char letter = "-LAPNCERGUT?S???"[memclass];
    const QuadType type = Get_type_dunit(operand);
    if (memclass == MC_ARGUMENT) {
        const int n = operand->u.d.data_pair.first;
        // Capital: passed on the stack; a long's says the opposite.
        letter = is_fp_type(type) || (type == QTYPE_LONG ? n < N_PASSED_INT_REG : n >= N_PASSED_INT_REG)
                     ? 'A'
                     : 'a';
    }
    line.add("%c%c", letter, tag & TAG_UNSIGNED ? 'U' : "-IOLDFES????????"[type]);
    add_value(line, c, operand);
    return line.text;
}

const char *unit_text(const methodinformation *minfo, const cattr *c, const dunit *operand) {
    static thread_local std::string text;
    text = operand_text(minfo, c, operand);
    return text.c_str();
}

static constexpr int QUADLEN = 1024;

static void add_quadruple(text_line &line, const methodinformation *minfo, const cattr *c) {
    const int flags = c->quadruple.quad_flags;
    line.add("%s", Is_call_cattr(c) ? "C" : " ");
    if (Get_ALL_EXCEPTION_FREE(c)) {
        line.add("   ");
    } else {
        line.add("%c%c ", flags & QF_NO_BOUNDS ? '-' : 'B', flags & QF_NO_NULL ? '-' : 'N');
    }

    const size_t width = has_use_marks(minfo) ? 18 : 7, column_width = has_use_marks(minfo) ? 61 : 28;
    std::string column;
    const auto add_operand = [&](const dunit *operand) {
        std::string text = operand_text(minfo, c, operand);
        text.resize(std::max(text.size(), width), ' ');
        column += text;
    };
    if (Get_REMOVED(c)) {
        column = "  --- removed ---";
    } else {
        add_operand(dest_cattr(c));
        column += GET_MEMCLASS_DEST(c) != MC_NOT_USE ? '=' : ' ';
        switch (Get_UD_FORM(c)) {
            case 0:
                column.append(19, ' ');
                break;
            case 1:
                add_operand(src1_cattr(c));
                break;
            case 2:
                add_operand(src1_cattr(c));
                column += ',';
                add_operand(src2_cattr(c));
                break;
            case QF_LIST:
                for (const qoperand *node = c->quadruple.source.list; node; node = node->next) {
                    add_operand(&node->source);
                    if (node->next) column += ',';
                    if (column.size() >= QUADLEN - 2 * width) {
                        column += ".....";
                        break;
                    }
                }
        }
    }
    jit_assert(column.size() < QUADLEN);
    column.resize(std::max(column.size(), column_width), ' ');
    line.text += column;
}

// ---- The line

void dump_one_codeattr(const methodinformation *minfo, FILE *stream, int bb, int in_block, int in_method,
                       uint32_t attr, const cp_item *cp, cattr *const *slot, bool is_pre) {
    const cattr *c = *slot;
    const bbattribute *bbattr = minfo->bb_table[bb];
    const char handler = bbattr->attr & BBATTR_WITHIN_EXCEPTION_HANDLE_CODE ? 'h' : ' ';
    const char in_try = Is_intry_bbattr(bbattr) ? 't' : ' ';
    text_line line;
    if (attr & BBATTR_WITHIN_LOOP) {
        line.add("%c%c[%2d] [%4d] [%2d]%4d(%4d):%c ", handler, in_try, bbattr->loop_id, bb, bbattr->tile_id,
                 in_block, in_method, ' ');
    } else {
        line.add("%c%c     [%4d] [%2d]%4d(%4d):%c ", handler, in_try, bb, bbattr->tile_id, in_block,
                 in_method, ' ');
    }
    if (Is_quadruple_minfo(minfo)) add_quadruple(line, minfo, c);
    add_operation_text(line, minfo, bb, cp, c, is_pre);
    if (Is_quadruple_minfo(minfo) && Get_REUSE_STACKTOP(c)) line.add(" REUSE STACKTOP");
    line.add("\n");
    line.print(stream);
}

// ---- Shared vocabulary

const char *compare_sign(int compare_kind) {
    static const char *const names[] = {"==", "!=", "<", "<=", ">", ">="};
    return compare_kind >= JMP_EQ && compare_kind <= JMP_GE ? names[compare_kind - JMP_EQ] : ".???.";
}

const char *operator_name(int subop) {
    return subop > 0 && subop <= OP_MASK ? subop_sign_table[subop] : ".???.";
}

char array_type_letter(int type) {
    jit_assert(type == T_OBJECT || (type >= T_BOOLEAN && type <= T_LONG));
    return "??o?zcfdbsil"[type];
}

char *java_string_to_cstring(const Object *string, char *buffer, int capacity) {
    const auto *s = static_cast<const StringObject *>(string);
    const int n = std::min(s->count, capacity - 1);
    const uint16_t *chars = elements<uint16_t>(s->value) + s->offset;
    for (int i = 0; i < n; ++i) buffer[i] = static_cast<char>(chars[i]);
    buffer[n] = 0;
    return buffer;
}

int code_count_before_bb(const methodinformation *minfo, int bb) {
    int n = 0;
    for (int i = 1; i < bb; ++i) {
        if (!Is_unreach_bbattr(minfo->bb_table[i])) n += minfo->bb_table[i]->n_code;
    }
    return n;
}
