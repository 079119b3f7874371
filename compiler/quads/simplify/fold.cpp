// Computes operations whose sources are constants, and simplifies those where one constant settles the
// result.
//
// What could come out different at run time stays: a division by zero, values that are not finite, too small
// to be normal, or -0.0.

#include "quads/simplify/fold.h"

#include <cmath>

#include "ir/effects.h"
#include "ir/int_fold.h"
#include "runtime/runtime.h"

namespace {

// ---- Results

void become_move(cattr *c, const dunit &source) {
    // The source may lie in one of the operands that are overwritten below, as when fold_op2
    // passes the second source of this very record. So it is copied first; with a mere reference,
    // the clearing of the second source would wipe the value being moved.
    const dunit kept = source;
    const int flags2 = c->quadruple.quad_flags2;
    const TypeOpcodes &opcodes = type_opcodes[GET_TYPE_DEST(c)];
    // The destination's type picks the opcode, so one routine serves ints, longs and floating
    // point. A literal needs the constant-loading form, and its value is also put in the immediate
    // at the end.
    Set_OPC(c, is_literal(&kept) ? opcodes.constant : opcodes.move);
    c->attr &= CATTR_OPCODE;
    c->index32 = 0;
    *src1_cattr(c) = kept;
    *src2_cattr(c) = {};
    clear_unit(src2_cattr(c)->u);
    // The old operation may have been one that can raise, such as x / 1; as a move it cannot, and
    // the flags are rebuilt to say so. The second set of flags is carried over unchanged.
    c->quadruple.quad_flags = 1 | QF_EXCEPTION_FREE;
    c->quadruple.quad_flags2 = flags2;
    if (is_literal(&kept)) Set_IMM32(c, constant_source(c, &kept).integer);
}

Constant integer(int64_t value) { return {Constant::INTEGER, value, 0}; }

// ---- Integers

// x + 0, x * 1 and the like; -1: nothing, else the source that is the result.
int identity(int op, bool first, int64_t c) {
    // `first` says that the constant is the first source, so the result can only be the other one:
    // 1 for the second source, 0 for the first. The caller turns the number back into an operand.
    const int other = first ? 1 : 0;
    switch (op) {
        case OP_ADD:
        case OP_OR:
            return c == 0 ? other : -1;
        case OP_MUL:
            return c == 1 ? other : -1;
        case OP_AND:
            return c == -1 ? other : -1;
        case OP_SUB:
            // The order of the sources counts here: x - 0 is x, but 0 - x is not. The same holds
            // for division and the shifts.
            return !first && c == 0 ? other : -1;
        case OP_DIV:
            return !first && c == 1 ? other : -1;
        case OP_SHL:
        case OP_SHR:
        case OP_USHR:
            // An int shift uses the low five bits of its count, so a count of 32 gives 32 & 31 = 0
            // and leaves x as it is.
            return !first && (c & 31) == 0 ? other : -1;
        default:
            return -1;
    }
}

// x * 0 and the like.
bool settles(int op, bool first, int64_t c, int32_t *result) {
    *result = op == OP_OR ? -1 : 0;
    // 0 / x and 0 % x are absent on purpose: x may be zero at run time, and then the operation has
    // to raise instead of giving 0. x % 1 has a divisor that is known, so it is settled.
    switch (op) {
        case OP_MUL:
        case OP_AND:
            return c == 0;
        case OP_OR:
            return c == -1;
        case OP_REM:
            return !first && c == 1;
        case OP_SHL:
        case OP_SHR:
        case OP_USHR:
            return first && c == 0;
        default:
            return false;
    }
}

// Ints and longs.
FoldResult fold_op2(methodinformation *minfo, cattr *c, const Constant &a, const Constant &b) {
    const int op = Get_SUBOP(c);
    int32_t result;
    // Longs with two constants need a 64-bit result and go first; the int path below would cut it
    // to 32 bits. With one constant, both types share the rest, as the -1 from settles widens to a
    // long -1.
    if (a.kind && b.kind && Get_OPC(c) == OPC_LOP2) {
        int64_t of_longs;
        return fold_plain_op2(op, a.integer, b.integer, &of_longs) &&
                       become_constant(minfo, c, integer(of_longs))
                   ? FOLD_DONE
                   : FOLD_NOTHING;
    }
    if (a.kind && b.kind)
        return fold_iop2_iconst(op, a.integer, b.integer, &result) &&
                       become_constant(minfo, c, integer(result))
                   ? FOLD_DONE
                   : FOLD_NOTHING;
    if (!a.kind && !b.kind) return FOLD_NOTHING;
    const bool first = a.kind;
    const int64_t value = first ? a.integer : b.integer;
    // Tried before identity, since a constant result is worth more than a move: x & 0 becomes 0
    // here, while x & -1 falls through and becomes x.
    if (settles(op, first, value, &result))
        return become_constant(minfo, c, integer(result)) ? FOLD_DONE : FOLD_NOTHING;
    const int kept = identity(op, first, value);
    if (kept < 0) return FOLD_NOTHING;
    // The operand comes from the record itself, as `values` may know no more of it than that it is
    // a local.
    become_move(c, kept == 0 ? *src1_cattr(c) : *src2_cattr(c));
    return FOLD_DONE;
}

bool fold_lop15(int op, int64_t value, int count, int64_t *result) {
    // A long shift uses the low six bits of its count: 65 shifts by 1. The mask also keeps the C++
    // shifts below within the 64 bits for which they are defined.
    count &= 63;
    switch (op) {
        case OP_SHL:
            return *result = static_cast<uint64_t>(value) << count, true;
        case OP_SHR:
            // The signed value makes this shift copy the sign, so -8 by 1 gives -4; the unsigned
            // cast in the next case fills with zeros instead.
            return *result = value >> count, true;
        case OP_USHR:
            return *result = static_cast<uint64_t>(value) >> count, true;
        default:
            return false;
    }
}

// ---- Branches

FoldResult fold_branch(int kind, int64_t a, int64_t b) {
    const auto way = [](bool taken) { return taken ? FOLD_JUMPS : FOLD_FALLS; };
    switch (kind) {
        case JMP_EQ:
            return way(a == b);
        case JMP_NE:
            return way(a != b);
        case JMP_LT:
            return way(a < b);
        case JMP_LE:
            return way(a <= b);
        case JMP_GT:
            return way(a > b);
        case JMP_GE:
            return way(a >= b);
        // The unsigned orders. Ints arrive widened with their sign, which keeps their unsigned
        // order in 64 bits: -1 becomes the largest value, so -1 against 5 is taken here, though
        // JMP_GT would fall through.
        case JMP_AB:
            return way(static_cast<uint64_t>(a) > static_cast<uint64_t>(b));
        case JMP_B:
            return way(static_cast<uint64_t>(a) < static_cast<uint64_t>(b));
        case JMP_AE:
            return way(static_cast<uint64_t>(a) >= static_cast<uint64_t>(b));
        default:
            return FOLD_NOTHING;
    }
}

// A local equals itself even when its value is unknown, so both sides naming the same one is
// enough to decide a comparison.
bool is_same_place(const Literal values[2]) {
    return Get_memclass(values[0].u) == MC_LOCAL && Get_memclass(values[1].u) == MC_LOCAL &&
           values[0].u.d.data == values[1].u.d.data;
}

FoldResult fold_compare(const cattr *c, const Literal values[2]) {
    const Constant a = constant_of(values[0]), b = constant_of(values[1]);
    if (a.kind && b.kind) return fold_branch(Get_COMPARE(c), a.integer, b.integer);
    // Any two equal numbers stand for the unknown value: with 0 and 0, x <= x jumps and x < x
    // falls.
    return is_same_place(values) ? fold_branch(Get_COMPARE(c), 0, 0) : FOLD_NOTHING;
}

// The results for yes and no stand behind the two values compared.
FoldResult fold_cmove(cattr *c, const Literal compared[2]) {
    const qoperand *yes = srcs_cattr(c)->next->next, *no = yes->next;
    const FoldResult way = fold_compare(c, compared);
    // If both results are the same operand, the comparison does not matter, and the move is right
    // even where fold_compare could decide nothing; `yes` is then taken for either.
    const bool equal =
        yes->source.u.tag == no->source.u.tag && data_dunit(&yes->source) == data_dunit(&no->source);
    if (way == FOLD_NOTHING && !equal) return FOLD_NOTHING;
    become_move(c, way == FOLD_FALLS ? no->source : yes->source);
    return FOLD_DONE;
}

// ---- Floating point

bool is_plain(double value, bool is_float) {
    // A float is judged in its own format: 1e-40 is normal as a double but too small to be normal
    // as a float, and 1e39 would be infinite.
    const bool normal = is_float ? std::isnormal(static_cast<float>(value)) : std::isnormal(value);
    return normal || (value == 0 && !std::signbit(value));
}

// What the routine that compiled code calls makes of the values on the x87 stack: the same to the last bit.
#define CHANGED_BY_LIBRARY "memory", "cc", "xmm0", "xmm1", "xmm2", "xmm3", "xmm4", "xmm5", "xmm6", "xmm7"

template <typename Routine>
double computed(Routine routine, double x) {
    // The argument goes in at the top of the x87 stack and the result comes back in the same
    // place. The clobbers tell the compiler what else the called routine may change.
    asm volatile("call *%1" : "+t"(x) : "r"(routine) : CHANGED_BY_LIBRARY);
    return x;
}

double power(double base, double exponent) {
    double result;
    // The exponent is at the top of the stack and the base below it. The routine leaves one value
    // for the two, so st(1) is listed as clobbered; otherwise the compiler would count one entry
    // too many on the stack.
    asm volatile("call *%3"
                 : "=t"(result)
                 : "0"(exponent), "u"(base), "r"(get_ofs_table()[ofs_powerof])
                 : "st(1)", CHANGED_BY_LIBRARY);
    return result;
}

// Both types: the caller rounds a float.
bool fold_fp2(int op, double a, double b, double *result) {
    switch (op) {
        case OP_ADD:
            return *result = a + b, true;
        case OP_SUB:
            return *result = a - b, true;
        case OP_MUL:
            return *result = a * b, true;
        case OP_DIV:
            // A zero divisor needs no test here: 1 / 0 gives infinity and 0 / 0 gives NaN, and
            // fold_fp refuses both as results.
            return *result = a / b, true;
        case OP_MAX:
            // fold_fp lets no NaN and no -0.0 through, so a simple comparison is enough for the
            // maximum and the minimum.
            return *result = a > b ? a : b, true;
        case OP_MIN:
            return *result = a < b ? a : b, true;
        case OP_POW:
            return *result = power(a, b), true;
        default:
            return false;
    }
}

bool fold_fp1(int op, double a, double *result) {
    switch (op) {
        case OP_NEG:
            // The negative of 0.0 is -0.0, which fold_fp then refuses, so that operation stays for
            // run time.
            return *result = -a, true;
        case OP_ABS:
            return *result = std::fabs(a), true;
        case OP_ROUND:
            return *result = a, true;
        case OP_SQRT:
            return *result = std::sqrt(a), true;
        case OP_CEIL:
            return *result = std::ceil(a), true;
        case OP_FLOOR:
            return *result = std::floor(a), true;
        case OP_SIN:
            return *result = computed(sineof, a), true;
        case OP_COS:
            return *result = computed(cosineof, a), true;
        case OP_TAN:
            return *result = computed(tangentof, a), true;
        case OP_EXP:
            return *result = computed(get_ofs_table()[ofs_expof], a), true;
        case OP_LOG:
            return *result = computed(get_ofs_table()[ofs_logof], a), true;
        default:
            return false;
    }
}

int32_t to_int(double value) {
    // Values beyond the int range stick at its ends, as Java demands, where the C++ cast would be
    // undefined. NaN passes both tests, so the caller must have excluded it, as fold_conversion
    // does with is_plain.
    if (value >= 2147483647.0) return INT32_MAX;
    if (value <= -2147483648.0) return INT32_MIN;
    return static_cast<int32_t>(value);
}

// One source is a constant.
FoldResult simplify_fp(cattr *c, const Constant &a, const Constant &b) {
    const int op = Get_SUBOP(c);
    const double constant = a.kind ? a.real : b.real;
    const dunit x = a.kind ? *src2_cattr(c) : *src1_cattr(c);
    // Only a constant exponent counts: pow(x, 2) becomes x * x, but pow(2, x) stays.
    if (op == OP_POW && b.kind && constant == 2) {  // java_pow does it alike
        c->index = OP_MUL;
        *src2_cattr(c) = x;
        return FOLD_DONE;
    }
    if (op == OP_MUL && constant == 2) {  // x + x
        c->index = OP_ADD;
        *src1_cattr(c) = *src2_cattr(c) = x;
        return FOLD_DONE;
    }
    // Division needs the constant as divisor: x / -1 is -x, but 1 / x is no copy of x.
    if ((op == OP_MUL || (op == OP_DIV && b.kind)) && std::fabs(constant) == 1) {  // x or -x
        become_move(c, x);
        // Must follow become_move, which sets the opcode of a plain move and clears the operation;
        // done earlier, the negation would be lost.
        if (constant < 0)
            Set_OPC(c, GET_TYPE_DEST(c) == QTYPE_FLOAT ? OPC_FOP1 : OPC_DOP1), c->index = OP_NEG;
        return FOLD_DONE;
    }
    return FOLD_NOTHING;
}

FoldResult fold_fp(methodinformation *minfo, cattr *c, const Constant &a, const Constant &b, bool is_float) {
    const bool two = !Get_UD_SINGLEOPRND(c);
    // Exactly one constant among two sources: no value can be computed, but the operation may
    // still become a cheaper one.
    if (two && !a.kind != !b.kind) return simplify_fp(c, a, b);
    if (!a.kind || !is_plain(a.real, is_float) || (two && (!b.kind || !is_plain(b.real, is_float))))
        return FOLD_NOTHING;
    double result = 0;
    if (!(two ? fold_fp2(Get_SUBOP(c), a.real, b.real, &result) : fold_fp1(Get_SUBOP(c), a.real, &result)))
        return FOLD_NOTHING;
    // Floats are computed as doubles, so the result is rounded before it is judged: 1e30f * 1e30f
    // is a fine double, but infinite as a float, and is left alone.
    if (is_float) result = static_cast<float>(result);
    if (!is_plain(result, is_float)) return FOLD_NOTHING;
    return become_constant(minfo, c, {is_float ? Constant::FLOAT : Constant::DOUBLE, 0, result})
               ? FOLD_DONE
               : FOLD_NOTHING;
}

// ---- Conversions

FoldResult fold_conversion(methodinformation *minfo, cattr *c, const Constant &from) {
    const QuadType to = GET_TYPE_DEST(c);
    const bool is_integer = from.kind == Constant::INTEGER;
    // Floating point to long is not folded. Sources that are not plain are refused too, which
    // keeps NaN away from to_int.
    if (!from.kind ||
        (!is_integer && (!is_plain(from.real, from.kind == Constant::FLOAT) || to == QTYPE_LONG)))
        return FOLD_NOTHING;
    Constant result{};
    if (to == QTYPE_INT)
        result = integer(is_integer ? static_cast<int32_t>(from.integer) : to_int(from.real));
    else if (to == QTYPE_LONG)
        result = from;
    else if (to == QTYPE_FLOAT)
        result = {Constant::FLOAT, 0,
                  is_integer ? static_cast<float>(from.integer) : static_cast<float>(from.real)};
    else
        result = {Constant::DOUBLE, 0, is_integer ? static_cast<double>(from.integer) : from.real};
    // Narrowing a double can overflow or become too small, as with 1e300 or 1e-40. Integers need
    // no such test: every long fits a float's range, and 0 gives +0.0.
    if (!is_integer && to == QTYPE_FLOAT && !is_plain(result.real, true)) return FOLD_NOTHING;
    return become_constant(minfo, c, result) ? FOLD_DONE : FOLD_NOTHING;
}

bool is_size_known(const cattr *c, int64_t index, int64_t length) {
    const bool range = Get_OPC(c) == OPC_SIZECHECK_RANGE;
    // A range check packs two signed bytes into op1, the lowest and highest offset from the index.
    // With -1 and 2, index 1 and length 4, it covers 0 to 3 and holds; index 0 would reach -1 and
    // fail. The sums are 64 bits wide, so they do not wrap.
    const int lower = range ? static_cast<int8_t>(c->op1) : 0,
              upper = range ? static_cast<int8_t>(c->op1 >> 8) : 0;
    return index + lower >= 0 && index + upper < length;
}

}  // namespace

// Branches come back only as a verdict, FOLD_FALLS or FOLD_JUMPS, with the record unchanged: the
// caller has to redirect the edges. For the other operations the record itself is rewritten or
// removed.
FoldResult calc_const(methodinformation *minfo, cattr *c, const Literal values[2]) {
    const Constant a = constant_of(values[0]), b = constant_of(values[1]);
    const bool both = a.kind && b.kind;
    switch (Get_OPC(c)) {
        case OPC_IOP2:
        case OPC_LOP2:
            return fold_op2(minfo, c, a, b);
        case OPC_IOP1: {
            int32_t result;
            return a.kind && fold_iop1_iconst(Get_SUBOP(c), a.integer, &result) &&
                           become_constant(minfo, c, integer(result))
                       ? FOLD_DONE
                       : FOLD_NOTHING;
        }
        case OPC_LOP15: {
            int64_t result;
            return both && fold_lop15(Get_SUBOP(c), a.integer, b.integer, &result) &&
                           become_constant(minfo, c, integer(result))
                       ? FOLD_DONE
                       : FOLD_NOTHING;
        }
        case OPC_FOP1:
        case OPC_FOP2:
            return fold_fp(minfo, c, a, b, true);
        case OPC_DOP1:
        case OPC_DOP2:
            return fold_fp(minfo, c, a, b, false);
        case OPC_LCMP2:
            if (!both && !is_same_place(values)) return FOLD_NOTHING;
            // The two tests subtract to -1, 0 or 1: for 3 and 5 it is 0 - 1 = -1.
            return become_constant(minfo, c, integer((a.integer > b.integer) - (a.integer < b.integer)))
                       ? FOLD_DONE
                       : FOLD_NOTHING;
        case OPC_ICMP1:
        case OPC_ACMP1:
            // The single source is compared with zero, which for references is the test for null.
            return a.kind ? fold_branch(Get_COMPARE(c), a.integer, 0) : FOLD_NOTHING;
        case OPC_ICMP2:
        case OPC_ACMP2:
        case OPC_LCMP2_JMP:
            return fold_compare(c, values);
        case OPC_SIZECHECK:
        case OPC_SIZECHECK_RANGE:
            // Only a check that is sure to pass goes. One that is sure to fail stays, since it has
            // to raise at run time.
            if (!both || !is_size_known(c, a.integer, b.integer)) return FOLD_NOTHING;
            remove_record(c);
            return FOLD_DONE;
        case OPC_ACMOVE_I:
        case OPC_ICMOVE_I:
        case OPC_LCMOVE_I:
        case OPC_FCMOVE_I:
        case OPC_DCMOVE_I:
            return fold_cmove(c, values);
        default:
            // Conversions are recognised by their place in the order of opcodes, from OPC_I2L to
            // OPC_D2F, so an opcode added between the two would land here as well.
            if (!opc_within(c, OPC_I2L, OPC_D2F) || Get_SUBOP(c) == OP_ROUND) return FOLD_NOTHING;
            return fold_conversion(minfo, c, a);
    }
}
