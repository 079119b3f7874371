// A branch whose two sides only load a value, and go on at the same place: the operation that makes the value
// without a branch.
//
// Floating-point values keep their branches: -0.0 is neither less than 0.0 nor the same, and nothing compares
// with NaN.

#include <utility>

#include "bytecode/idioms.h"
#include "ir/processor.h"

namespace {

// One side: a constant or a local, perhaps negated, perhaps stored.
struct Arm {
    cattr *value, *store;
    bool negated;
};

bool read_arm(const methodinformation *minfo, const bbattribute *bb, Arm *arm) {
    if (bb->n_fwd_entry != 1 || bb->n_bwd_entry != 1 || bb->attr & BBATTR_TRY_START) return false;
    int n = bb->n_code;
    if (Get_OPC(bb->code[n - 1]) == OPC_GOTO) --n;
    *arm = {n > 0 ? bb->code[0] : nullptr, nullptr, false};
    if (!arm->value || Is_UnResolve(arm->value)) return false;
    const bool is_constant = does(arm->value, P_MAKES_CONSTANT) || Get_OPC(arm->value) == OPC_SCONST;
    if (!is_constant && !Is_load_cattr(arm->value)) return false;
    int i = 1;
    if (i < n && (Get_OPC(bb->code[i]) == OPC_IOP1 || Get_OPC(bb->code[i]) == OPC_LOP1) &&
        Get_SUBOP(bb->code[i]) == OP_NEG) {
        arm->negated = true;
        ++i;
    }
    if (i < n && Is_store_cattr(bb->code[i])) arm->store = bb->code[i++];
    return i == n && minfo->bb_table[bb->fwd_entry[0]] != term_bb_minfo(minfo);
}

bool is_same_value(const cattr *a, const cattr *b) {
    return Get_OPC(a) == Get_OPC(b) &&
           (Is_load_cattr(a) ? Get_XLOAD_INDEX(a) == Get_XLOAD_INDEX(b) : Get_IMM32(a) == Get_IMM32(b));
}

bool is_constant(const cattr *c, int32_t value) { return Get_OPC(c) == OPC_ICONST && Get_IMM32(c) == value; }
bool is_int_value(const cattr *c) { return Get_OPC(c) == OPC_ILOAD || Get_OPC(c) == OPC_ICONST; }
bool is_long_value(const cattr *c) { return Get_OPC(c) == OPC_LLOAD || Get_OPC(c) == OPC_LCONST; }
bool is_reference_value(const cattr *c) {
    return Get_OPC(c) == OPC_ALOAD || Get_OPC(c) == OPC_ACONST || Get_OPC(c) == OPC_SCONST;
}

struct Diamond {
    methodinformation *minfo;
    bbattribute *top;
    cattr *branch;
    int kind;          // of the compare that leads to `taken`
    Arm taken, other;  // `other` falls through

    cattr *before_branch(int i) const { return top->code[top->n_code - 1 - i]; }
    bool orders() const { return kind >= JMP_LT && kind <= JMP_GE; }
    bool on_less() const { return kind == JMP_LT || kind == JMP_LE; }
    bool compares_with_zero() const { return Get_OPC(branch) == OPC_ICMP1; }

    // The block loses its last operations, `n` of them, and makes the value instead.
    void make(int n, std::initializer_list<cattr *> value) const {
        replace_tail(minfo, top, top->n_code - n, value);
        if (taken.store) replace_tail(minfo, top, top->n_code, {taken.store});
    }
};

// x < 0 ? -x : x
bool make_abs(const Diamond &d) {
    if (d.taken.negated == d.other.negated || !is_same_value(d.taken.value, d.other.value) || !d.orders() ||
        !d.compares_with_zero())
        return false;
    cattr *x = d.taken.value;
    const int n = d.top->n_code;
    bool less = d.on_less();
    if (Get_OPC(x) == OPC_ILOAD) {
        if (n < 2 || !is_same_value(d.before_branch(1), x) || less != d.taken.negated) return false;
        d.make(1, {new_operation(d.minfo, OPC_IOP1, OP_ABS)});
        return true;
    }
    if (Get_OPC(x) != OPC_LLOAD || n < 4 || Get_OPC(d.before_branch(1)) != OPC_LCMP2) return false;
    const cattr *left = d.before_branch(3), *right = d.before_branch(2);
    if (is_same_value(right, x)) {
        std::swap(left, right);
        less = !less;
    }
    const bool with_zero = Get_OPC(right) == OPC_LCONST && Get_IMM32(right) == 0;
    if (!with_zero || !is_same_value(left, x) || less != d.taken.negated) return false;
    d.make(4, {x, new_operation(d.minfo, OPC_LOP1, OP_ABS)});
    return true;
}

// a < b ? b : a
bool make_extreme(const Diamond &d) {
    const int n = d.top->n_code;
    if (!d.orders() || n < 3) return false;
    const bool longs = Get_OPC(d.before_branch(1)) == OPC_LCMP2;
    if (d.compares_with_zero() != longs || n < 3 + longs) return false;
    const cattr *a = d.before_branch(longs ? 3 : 2), *b = d.before_branch(longs ? 2 : 1);
    const auto fits = longs ? is_long_value : is_int_value;
    if (!fits(a) || !fits(b)) return false;
    bool greater = d.on_less();
    if (is_same_value(d.taken.value, a) && is_same_value(d.other.value, b)) {
        greater = !greater;
    } else if (!is_same_value(d.taken.value, b) || !is_same_value(d.other.value, a)) {
        return false;
    }
    d.make(longs ? 2 : 1, {new_operation(d.minfo, longs ? OPC_LOP2 : OPC_IOP2, greater ? OP_MAX : OP_MIN)});
    return true;
}

// x == 0 ? 1 : 0, or x != 0 ? 0 : 1
bool make_not(const Diamond &d) {
    if (!d.compares_with_zero() || (d.kind != JMP_EQ && d.kind != JMP_NE)) return false;
    const int on_zero = d.kind == JMP_EQ;
    if (!is_constant(d.taken.value, on_zero) || !is_constant(d.other.value, !on_zero)) return false;
    d.make(1, {new_operation(d.minfo, OPC_IOP1, OP_NOT)});
    return true;
}

bool compares_wide_values(const Diamond &d) {
    const int opc = d.top->n_code > 1 ? Get_OPC(d.before_branch(1)) : OPC_OTHERS;
    return opc == OPC_LCMP2 || opc == OPC_FCMP2 || opc == OPC_DCMP2;
}

// Any two ints or references. The compare of wide values and its branch are one operation later, which is
// better than a compare with three results before a select.
bool make_select(const Diamond &d) {
    const bool ints = is_int_value(d.taken.value) && is_int_value(d.other.value);
    if (!ints && !(is_reference_value(d.taken.value) && is_reference_value(d.other.value))) return false;
    const bool constants = Get_OPC(d.taken.value) == OPC_ICONST && Get_OPC(d.other.value) == OPC_ICONST;
    if ((!IS_CMOV_SUPPORTED && !constants) || compares_wide_values(d)) return false;
    cattr *select = new_operation(d.minfo, ints ? OPC_ICMOVE_I : OPC_ACMOVE_I, d.kind);
    switch (Get_OPC(d.branch)) {
        case OPC_ICMP1:
            return d.make(1, {new_int_constant(d.minfo, 0), d.taken.value, d.other.value, select}), true;
        case OPC_ACMP1: {
            cattr *null = new_operation(d.minfo, OPC_ACONST);
            Set_IMM32(null, 0);
            return d.make(1, {null, d.taken.value, d.other.value, select}), true;
        }
        case OPC_ICMP2:
        case OPC_ACMP2:
            return d.make(1, {d.taken.value, d.other.value, select}), true;
        default:
            return false;
    }
}

}  // namespace

bool convert_diamond(methodinformation *minfo, bbattribute *top) {
    const bbattribute *other = minfo->bb_table[top->fwd_entry[0]],
                      *taken = minfo->bb_table[top->fwd_entry[1]];
    // No side may be where a loop closes.
    if (other->bb_id <= top->bb_id || taken->bb_id <= top->bb_id || other == taken) return false;
    cattr *branch = last_code_bbattr(top);
    Diamond d{minfo, top, branch, Get_COMPARE(branch), {}, {}};
    if (!read_arm(minfo, other, &d.other) || !read_arm(minfo, taken, &d.taken)) return false;
    const int behind = taken->fwd_entry[0];
    if (other->fwd_entry[0] != behind || behind <= taken->bb_id || behind <= other->bb_id) return false;
    if (!d.taken.store != !d.other.store) return false;
    if (d.taken.store && (Get_OPC(d.taken.store) != Get_OPC(d.other.store) ||
                          Get_XSTORE_INDEX(d.taken.store) != Get_XSTORE_INDEX(d.other.store)))
        return false;
    const bool negated = d.taken.negated || d.other.negated;
    if (negated ? !make_abs(d) : !make_extreme(d) && !make_not(d) && !make_select(d)) return false;
    top->attr &= ~BBATTR_PREFER_TARGET;
    lead_to(minfo, top, {behind});
    return true;
}
